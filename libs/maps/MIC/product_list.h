#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "BIN/record.h"
#include "MIC/tile_id.h"

namespace udb {
class Database_t;
class Map_t;
}  // namespace udb
namespace tdb {
class Product_t;
}

namespace mic {

inline constexpr wchar_t gcProductListName[] = L"KORVENDA.KVX";

// The list of what a map image holds, from which devices and we ourselves learn it. Its records are
// a letter, a length of 16 bits and the content:
//
//     L  a map: u32 product, u32 region, the names of product, map and the region above it; the u32
//        ids of its tiles, and a 0
//     P  a product with maps in the image: u32 id, u16 update reminder group or 0, u32 1 if the
//        image holds all maps of the family
//     V  the volume: its label, and a byte that tells whether it was made up
//     F  a product with chosen maps: u32 id, and the name of its series
//
// The texts of L and F are in the product's code page, that of V in the system's.
class ProductList_t {
public:
    // Throws tdb::ProductDir_t::ProductNotFound_t for a map that is not installed.
    explicit ProductList_t(const udb::Database_t& maps);

    // Call AddMap(), AddProduct() and AddVolumeAndSeries() in this order. They throw
    // base::except::OutOfRange_t for more than a record holds.
    void AddMap(const udb::Map_t& map, const TileIds_t& tiles);
    void AddProduct(std::uint32_t productId, bool isWholeFamily);
    void AddVolumeAndSeries();

    const std::vector<char>& Bytes() const { return mOut.Buffer(); }

private:
    const udb::Database_t& mMaps;
    std::map<std::uint32_t, const tdb::Product_t*> mProducts;  // by id
    bin::stringstream mOut;
};

}  // namespace mic
