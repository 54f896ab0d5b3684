#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "probe/maps/tile_words.h"
#include "support/route_request.h"

namespace probe {

// A request over the tiles of a folder, as the SETTINGs of a command ask for it.
class RouteQuery_t {
public:
    RouteQuery_t(const std::string& folderWord, std::span<const std::string> settings,
                 std::uint32_t usualRadius = 1000);

    FolderHost_t host;
    RoutableMaps_t maps;
    RouteRequest_t request;

private:
    void Apply(const std::string& setting);

    std::vector<unt::MDB_rte_shape_point_type> mVias;
    std::vector<unt::MDB_bbox_type> mAvoided;
    unt::Moment_t mDeparture;
};

}  // namespace probe
