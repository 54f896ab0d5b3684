#pragma once

#include <cstddef>
#include <cstdint>
#include <map>

#include "MPL/sources/data_factory.h"

// The map products on the memory cards in attached devices.
namespace dxh::Card {

// A table in memory. Whoever looks at the cards fills it.
class Installations_t {
public:
    using MapCounts_t = std::map<mpl::ContentCategory_t, std::size_t>;

    // From then on the product is active, with so many maps of each category.
    void Set(std::uint32_t productId, MapCounts_t maps) {
        mProducts.insert_or_assign(productId, std::move(maps));
    }
    void Remove(std::uint32_t productId) { mProducts.erase(productId); }

    bool CardProductIsActive(std::uint32_t productId) const {
        return mProducts.contains(productId);
    }
    // 0 for a product that is not active.
    std::size_t MapCount(std::uint32_t productId, mpl::ContentCategory_t category) const;

private:
    std::map<std::uint32_t, MapCounts_t> mProducts;
};

Installations_t& Installations();

}  // namespace dxh::Card
