/*
 * Writes the list of an image's contents record by record: each is filled by itself and then
 * appended to mOut, which Bytes() hands out. The constructor first looks up the products of the
 * chosen maps, and the methods that follow take code pages, reminder groups and series names from
 * there.
 */
#include "MIC/product_list.h"

#include "TDB/product_dir.h"
#include "UDB/database/database.h"
#include "WIN/encoding.h"

namespace mic {

ProductList_t::ProductList_t(const udb::Database_t& maps) : mMaps(maps) {
    for (const udb::Map_t& map : maps.Maps()) {
        if (!mProducts.contains(map.ProductId())) {
            mProducts[map.ProductId()] = &tdb::ProductDir().FindProduct(map.ProductId());
        }
    }
}

void ProductList_t::AddMap(const udb::Map_t& map, const TileIds_t& tiles) {
    constexpr std::uint32_t cEnd = 0;
    bin::oldrecord_t record('L');
    record.encodingp(mProducts.at(map.ProductId())->Encoding());
    record << map.ProductId() << map.MapId();
    record << map.ProductName() << map.Name().Str() << map.RegionName();
    for (const TileId_t tile : tiles) {
        record << static_cast<std::uint32_t>(tile);
    }
    record << cEnd;
    mOut << record;
}

void ProductList_t::AddProduct(std::uint32_t productId, bool isWholeFamily) {
    bin::oldrecord_t record('P');
    // A bare bool takes one byte, as in the V record, so it is widened to the four that a P record
    // has.
    record << productId << mProducts.at(productId)->UpdateReminderGroup().value_or(0)
           << std::uint32_t{isWholeFamily};
    mOut << record;
}

void ProductList_t::AddVolumeAndSeries() {
    bin::oldrecord_t volume('V');
    volume.encodingp(win::SystemEncoding());
    volume << mMaps.Volume().Label() << mMaps.Volume().IsAutoLabel();
    mOut << volume;
    for (const auto& [id, product] : mProducts) {
        bin::oldrecord_t series('F');
        series.encodingp(product->Encoding());
        series << id << product->SeriesName();
        mOut << series;
    }
}

}  // namespace mic
