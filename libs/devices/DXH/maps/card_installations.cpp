/*
 * Looks up map counts by product and category, in one table for the whole program.
 */
#include "DXH/maps/card_installations.h"

namespace dxh::Card {

std::size_t Installations_t::MapCount(std::uint32_t productId,
                                      mpl::ContentCategory_t category) const {
    const auto product = mProducts.find(productId);
    if (product == mProducts.end()) {
        return 0;
    }
    const auto count = product->second.find(category);
    return count == product->second.end() ? 0 : count->second;
}

Installations_t& Installations() {
    // Never deleted, so it can still be used while other static objects are destroyed at exit.
    static auto& installations = *new Installations_t;
    return installations;
}

}  // namespace dxh::Card
