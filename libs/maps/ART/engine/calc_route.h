#pragma once

#include <cstdint>

#include "ART/engine/result_buffer.h"
#include "ART/engine/route_config.h"
#include "ART/nodes/links.h"
#include "ART/nodes/node.h"
#include "GEO/polyline.h"
#include "RTE/calculation/request.h"

namespace art {

// What the engine asks for while it searches. All get `user`.
struct SearchHooks_t {
    unt::MapEnumerator_t maps = nullptr;
    unt::MapProvider_t neighbours = nullptr;
    unt::Status_t (*junctionViews)(bool first, unt::MDB_jcv_wa_type& file, void* user) = nullptr;
    unt::RouteProgress_t progress = nullptr;
    void* user = nullptr;
};

// Calculates single legs, one after the other in the same buffer. The base map must be open, and
// the links' cache hold the maps that the hooks hand out.
//
// A leg comes with its directions. It has no points when there is no way, or no memory to find it.
// Throws AutoRoutingMapException_t for a map that the cache lacks, and mpl::MdbException_t for
// whatever else fails; the engine also fails when the user cancels.
class RouteCalculator_t {
public:
    RouteCalculator_t(const mpl::Map_t& baseMap, const SearchHooks_t& hooks, ResultBuffer_t& buffer)
        : mBaseMap(baseMap), mHooks(hooks), mBuffer(buffer) {}

    // Both ends are put on roads at most `radius` metres away.
    NodeList_t CalcRoute(const geo::Position_t& start, const geo::Position_t& goal,
                         std::uint32_t radius, const RouteConfig_t& config, Links_t& links);
    // Along a line of two points or more, on the roads that are near it.
    NodeList_t CalcRoute(const geo::Polyline_t& track, const RouteConfig_t& config, Links_t& links);

private:
    using Config_t = unt::MDB_rte_cfg_type;
    using Request_t = unt::MDB_rte_srch_wa_type;
    using Search_t = unt::RouteCode_t(Request_t& request, const void* input);

    void SetMaxNodeBits(Config_t& config) const;
    Request_t RequestFor(Config_t& config) const;
    bool Run(Request_t& request, Search_t* search, const void* input);

    mpl::Map_t mBaseMap;
    SearchHooks_t mHooks;
    ResultBuffer_t& mBuffer;
};

}  // namespace art
