#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "UNT/nearest/points.h"
#include "UNT/tile/extended/aliases.h"

// Whether a point is called what a search asks for. Without a sort file, letter case counts.
namespace unt {

struct NameMatch_t {
    mdb_lcl_alias_type name;
    std::size_t index = 0;  // among the point's names; 0 is its own
};

// Looks for the input's pattern in the point's own name and its aliases. Of several that have it,
// one in the user's language counts, and otherwise the first.
Status_t compare_substrings(MDB_work_area_type& wa, MDB_upnt_type point,
                            const MDB_nrst_pnt_input_type& input,
                            std::optional<NameMatch_t>& match);

// Whether the characters of the pattern occur in the text in their order.
bool mdb_chr_partial_match(const MDB_work_area_type& wa, std::string_view text,
                           std::string_view pattern);

}  // namespace unt
