#pragma once

#include <cstdint>
#include <vector>

#include "DXH/maps/image_room.h"
#include "TDB/versioned_product.h"
#include "UDB/database/database.h"

namespace dxh {

// What brings the maps of a device up to date.
struct MapUpdate_t {
    std::vector<std::uint32_t> productIds;  // to be sent as a whole
    udb::Database_t maps;                   // theirs
    ImgFileInfos_t toRemove;                // before that
};

// Plans for the device to hold the latest version of all these products. Its images, those on its
// card included, are removed when they are outdated or lack maps of the latest version. These stay:
// images that came with the device, that hold several products or one that is not installed, and
// those on a volume without an entry in `freeSpaces`. Maps and images that `update` has already
// stay in it.
//
// Editions whose names differ by more than a version count as two products, and the plan also sends
// an older one that the device lacks. So `products` holds only what the user wants there.
//
// Only a device with Capability_t::SeveralMapImages keeps what stays: on others, the image that is
// sent replaces all maps (see Device_t::SendMapImage).
//
// Afterwards `freeSpaces` tells what will be free. False when the maps and their additional files
// don't fit. Throws tdb::ProductDir_t::ProductNotFound_t for a version that is not installed.
bool BuildTransferDbForLatestDeviceProducts(std::uint32_t unitId, const Device_t& device,
                                            const ImgFileInfos_t& images,
                                            const tdb::VersionedProducts_t& products,
                                            mic::FreeSpaces_t& freeSpaces, MapUpdate_t& update);

}  // namespace dxh
