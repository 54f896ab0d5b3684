/*
 * Calculates one leg with the engine, either between two positions or along a line, and returns
 * its nodes with directions. Both ways copy the configuration, fix the node bits, fill a request
 * and give it to Run(), which repeats the search with more memory where needed. The route in the
 * request is read after Run() has returned true; otherwise the leg is empty. Nodes are made first
 * and directions second, since the directions are written into the nodes.
 */
#include "ART/engine/calc_route.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "ART/directions/directions.h"
#include "ART/engine/work_area.h"
#include "ART/nodes/route_nodes.h"
#include "MPL/exception.h"
#include "RTE/calculation/calculation.h"
#include "RTE/tracks/conversion.h"
#include "RTE/tracks/points.h"
#include "TDB/product_dir.h"

namespace art {

namespace {

using unt::RouteCode_t;

constexpr std::size_t gcMiB = 1 << 20;
constexpr std::uint32_t gcWrongSidePenalty = 45;  // seconds

enum class Outcome_t { Found, None, TooLittleMemory };

Outcome_t OutcomeOf(RouteCode_t code) {
    switch (code) {
        case RouteCode_t::Ok:
            return Outcome_t::Found;
        case RouteCode_t::Full:
        case RouteCode_t::OutOfMemory:
            return Outcome_t::TooLittleMemory;
        // No road near one of the ends is treated like no way between them: the leg stays empty
        // and nothing is thrown.
        case RouteCode_t::NotFound:
        case RouteCode_t::NoRoadAtStart:
        case RouteCode_t::NoRoadAtDestination:
        case RouteCode_t::NoRoute:
            return Outcome_t::None;
        default:
            throw mpl::MdbException_t(__FILE__, __LINE__, static_cast<unt::Status_t>(code), {});
    }
}

// Following a line, the traveller takes whatever lies there.
void AdaptToTrack(unt::MDB_rte_cfg_type& config) {
    config.dyn_cost_ped = false;
    // What the configuration avoids or forbids could otherwise lead the search away from the line,
    // for example where it crosses water on a ferry.
    config.avoid_carpool = config.forbid_ferries = false;
    config.allow_u_turns = true;
    config.toll_level = config.unpaved_level = 1;
    config.ped_restrictions = config.seasonal_allowed = true;
    config.road_class_levels.fill(unt::avoidance::gcTriple);
}

}  // namespace

NodeList_t RouteCalculator_t::CalcRoute(const geo::Position_t& start, const geo::Position_t& goal,
                                        std::uint32_t radius, const RouteConfig_t& config,
                                        Links_t& links) {
    // The request keeps a pointer to this copy, so it must live until Run() is done. The caller's
    // configuration stays as it was.
    Config_t ownConfig = config;
    SetMaxNodeBits(ownConfig);
    Request_t request = RequestFor(ownConfig);
    request.start_info.posn = scposn_type::cvt(start);
    request.start_info.max_dist = radius;
    request.goal_posn = scposn_type::cvt(goal);
    const auto search = [](Request_t& asked, const void*) { return MDB_calc_route(asked); };
    if (!Run(request, search, nullptr)) {
        return {};
    }
    NodeList_t nodes = NodesOfRoute(*request.route, request.start_goal, request.goal_goal, links);
    WriteDirections(nodes, config.vehicle_type, links);
    return nodes;
}

NodeList_t RouteCalculator_t::CalcRoute(const geo::Polyline_t& track, const RouteConfig_t& config,
                                        Links_t& links) {
    constexpr std::uint32_t cRadius = 50;  // metres
    Config_t ownConfig = config;
    SetMaxNodeBits(ownConfig);
    AdaptToTrack(ownConfig);
    Request_t request = RequestFor(ownConfig);
    request.start_info.posn = scposn_type::cvt(track.front());
    request.start_info.max_dist = cRadius;
    request.start_info.pref_label = unt::gcNone;
    request.goal_posn = scposn_type::cvt(track.back());

    std::vector<scposn_type> points;
    std::ranges::transform(track, std::back_inserter(points), [](const geo::Position_t& point) {
        return unt::trk::PointAt(scposn_type::cvt(point));
    });
    // Run() takes a plain function, so the lambda can't capture the points and gets them through
    // `input`. They must outlive Run(), which may search more than once.
    const auto search = [](Request_t& asked, const void* input) {
        const auto& line = *static_cast<const std::vector<scposn_type>*>(input);
        return MDB_trk_2_arte_opt(asked, line.data(), static_cast<std::uint32_t>(line.size()));
    };
    if (!Run(request, search, &points)) {
        return {};
    }
    NodeList_t nodes = NodesOfTrack(*request.route, links);
    WriteDirections(nodes, config.vehicle_type, links);
    return nodes;
}

// The engine keeps a map's number in the bits that node ids leave free, so these are to be few.
void RouteCalculator_t::SetMaxNodeBits(Config_t& config) const {
    constexpr int cMostBits = 31;
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(mBaseMap.ProductId());
    if (product.IsCardProduct() || product.RouteNodeBits() == 0) {
        return;
    }
    // The product's number is the least. It holds by itself when the base map has no roads to
    // measure.
    config.node_id_bits = product.RouteNodeBits();
    if (!mBaseMap.IsRouteable()) {
        return;
    }
    unt::MDB_rte_nod_wa_type roads;
    OpenRteNodWorkArea(mBaseMap, roads, false);
    const unt::MDB_nod_wa_type& graph = roads.nod_wa;
    const std::uint32_t size = graph.IsFormat2() ? graph.nod2_len : graph.nod1_len;
    // The base map may need more bits than the product states. For a size of 0x50000 and a shift
    // of 1 the largest value is 0x28000, which takes 18 bits; a product with 16 is raised to 18,
    // one with 20 keeps 20.
    const int bits =
        std::max<int>(product.RouteNodeBits(), std::bit_width(size >> graph.node_shift));
    mpl::MdbAssert(bits <= cMostBits, __FILE__, __LINE__, mBaseMap.Id());
    config.node_id_bits = static_cast<std::uint8_t>(bits);
}

RouteCalculator_t::Request_t RouteCalculator_t::RequestFor(Config_t& config) const {
    Request_t request;
    request.start_info.snap_flag = true;
    request.start_info.side_value = gcWrongSidePenalty;
    request.cfg = &config;
    request.map_enum_cb = mHooks.maps;
    request.map_open_cb = mHooks.neighbours;
    request.jcv_cb = {mHooks.junctionViews, mHooks.user};
    request.notify_cb = mHooks.progress;
    request.map_enum_user = request.map_caching = request.notify_user = mHooks.user;
    request.allow_level_memory_retry = true;
    return request;
}

// Each attempt has more memory than the last. One on foot keeps to no routing levels, so it needs
// much at once.
bool RouteCalculator_t::Run(Request_t& request, Search_t* search, const void* input) {
    constexpr std::size_t cFirstSize = 2 * gcMiB, cLargestSize = 16 * gcMiB;
    constexpr std::size_t cSizeWithoutLevels = 64 * gcMiB;
    const Config_t config = *request.cfg;  // a search changes it
    const bool usesLevels = config.hierarchy_level != 0;
    // With routing levels the sizes are 2, 4, 8 and 16 MiB. Without them there is a single attempt
    // with 64 MiB, as that is already above cLargestSize.
    for (std::size_t size = usesLevels ? cFirstSize : cSizeWithoutLevels;; size *= 2) {
        request.buffer = mBuffer.Get(size);
        // Without a buffer the leg ends as if there were no way.
        if (request.buffer.empty()) {
            return false;
        }
        *request.cfg = config;
        // A buffer smaller than asked for means that a larger one is not to be had, so this
        // attempt is the last.
        request.has_more_memory = size < cLargestSize && request.buffer.size() == size;
        const Outcome_t outcome = OutcomeOf(search(request, input));
        // Lack of memory leads to another round only while more is to be had. After the last
        // attempt it gives false, just like a missing route.
        if (outcome != Outcome_t::TooLittleMemory || !request.has_more_memory) {
            return outcome == Outcome_t::Found;
        }
    }
}

}  // namespace art
