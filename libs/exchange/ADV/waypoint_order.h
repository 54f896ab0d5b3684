#pragma once

#include <boost/multi_index/member.hpp>
#include <boost/multi_index/ordered_index.hpp>
#include <boost/multi_index_container.hpp>
#include <cstdint>

#include "UDB/waypoints/waypoint_id.h"

namespace adv {

struct WaypointOrderItem_t {
    std::uint64_t mOrder;  // metres along the main track
    udb::WaypointId_t mWptId;
};

struct WaypointOrderByIndexTag_t {};
struct WaypointOrderByIdTag_t {};

// Waypoints in the order in which they are met; those at one place in the order in which they were
// inserted. Each is there once, and can be found by its key.
using WaypointOrder_t = boost::multi_index_container<
    WaypointOrderItem_t, boost::multi_index::indexed_by<
                             boost::multi_index::ordered_non_unique<
                                 boost::multi_index::tag<WaypointOrderByIndexTag_t>,
                                 boost::multi_index::member<WaypointOrderItem_t, std::uint64_t,
                                                            &WaypointOrderItem_t::mOrder>>,
                             boost::multi_index::ordered_unique<
                                 boost::multi_index::tag<WaypointOrderByIdTag_t>,
                                 boost::multi_index::member<WaypointOrderItem_t, udb::WaypointId_t,
                                                            &WaypointOrderItem_t::mWptId>>>>;

using WaypointOrderById_t = WaypointOrder_t::index<WaypointOrderByIdTag_t>::type;

}  // namespace adv
