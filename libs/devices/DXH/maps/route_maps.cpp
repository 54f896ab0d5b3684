#include "DXH/maps/route_maps.h"

#include <algorithm>

#include "DXH/maps/card_installations.h"

namespace dxh {

std::uint32_t RecommendedDeviceMapForRouteRecalc(const std::vector<std::uint32_t>& productIds) {
    const auto richest = std::ranges::max_element(productIds, {}, [](std::uint32_t productId) {
        return Card::Installations().MapCount(productId, mpl::ContentCategory_t::Maps);
    });
    return richest == productIds.end() ? 0 : *richest;
}

}  // namespace dxh
