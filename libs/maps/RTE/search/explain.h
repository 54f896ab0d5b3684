#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "RTE/assembly/find_route.h"

// Why the search takes a move or doesn't, for whoever looks into a route.
namespace unt {

struct MoveReport_t {
    struct Term_t {
        std::string_view name;
        std::int64_t cost = 0;
    };

    scposn_type far_end{};
    std::string_view refused_by{};  // the rule's name; empty for a move that is taken
    std::uint32_t cost = 0;
    std::vector<Term_t> terms{};  // those that are not 0
};

// Sets the attempt up, and expands the node `at` of the start's map as if the forward search had
// come there from its neighbour `from` at no cost. NotFound when that is no neighbour.
Status_t ExplainMoves(const RouteAttempt_t& attempt, std::uint32_t from, std::uint32_t at,
                      std::vector<MoveReport_t>& moves);

}  // namespace unt
