/*
 * Serves a route kept in a vector through the callbacks of RouteNodeIterator, with the index as
 * handle.
 */
#pragma once

#include <vector>

#include "RTE/existing/iterators.h"

namespace unt::testing {

// For tests only: a caller's route.
struct KeptRoute_t {
    // The iterator points to this object, which must stay in place while it is used.
    Mdb::RouteNodeIterator At(std::uint32_t index) { return {index, Step, this, Info, this}; }

    std::vector<MDB_rte_node_iter_info_tag_type> nodes;

private:
    static Status_t Step(std::uint32_t& at, bool backward, void* route) {
        // For index 0, `at - 1` wraps to the highest number, so one comparison covers both ends.
        const std::uint32_t next = backward ? at - 1 : at + 1;
        if (next >= static_cast<KeptRoute_t*>(route)->nodes.size()) {
            return Status_t::NotFound;
        }
        at = next;
        return Status_t::Ok;
    }
    static Status_t Info(const std::uint32_t& at, MDB_rte_node_iter_info_tag_type& info,
                         void* route) {
        info = static_cast<KeptRoute_t*>(route)->nodes.at(at);
        return Status_t::Ok;
    }
};

}  // namespace unt::testing
