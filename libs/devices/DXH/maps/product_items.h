#pragma once

#include <vector>

#include "DXH/maps/product_item.h"
#include "TDB/versioned_product.h"

namespace mic {

using MapProductItems_t = std::vector<MapProductItem_t>;

// The map products from which the user may choose for a device, and its images and those of its
// card, if it has one. What is on the device comes first, then they go by name.
//
// A device that reports its unit id is offered the latest version of each of `products`, and any
// other all that are installed. Damaged ones are left out.
MapProductItems_t CreateMapProductItemList(const tdb::VersionedProducts_t& products,
                                           const dxh::Device_t& device, const dxh::Device_t* card);

}  // namespace mic
