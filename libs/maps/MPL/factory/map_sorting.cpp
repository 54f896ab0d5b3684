/*
 * Determines the sort order of a product's texts and opens the table that describes it. Find()
 * answers from a cache under a mutex and calls Load() when it holds nothing current. Load()
 * prefers the map directory and falls back on the base map. The flag isFromMapDirectory records
 * which of them answered, and OpenSortWorkArea() goes back to the matching database by it, so an
 * info belongs with the product id it was found for.
 */
#include "MPL/factory/map_sorting.h"

#include <algorithm>

#include "MPL/exception.h"
#include "MPL/impl/products.h"
#include "MPL/impl/reason.h"
#include "MPL/map/map.h"
#include "MPL/search/map_directory.h"
#include "MPL/sources/data_factory.h"
#include "TDB/product_dir.h"
#include "THR/cancel.h"
#include "UNT/core/text/sort_table.h"
#include "plat/utf8.h"

namespace mpl {
namespace {

using unt::Status_t;

// Bits 0 to 14 hold the number, so a stored 0x8003 gives version 3.
constexpr unsigned cVersionBits = 15;  // the top one is a flag

MapsDatabase_t DatabaseWithSortFile(std::uint32_t productId, const MapSortInfo_t& info) {
    const tdb::ProductDir_t& directory = tdb::ProductDir();
    if (info.isFromMapDirectory) {
        return MapsDataFactory().OpenMdrDatabase(directory.FindFamily(tdb::FamilyIdOf(productId)),
                                                 thr::CancelRequestedFunctor_t());
    }
    return MapsDataFactory().OpenBaseMapDatabase(directory.FindProduct(productId), {});
}

}  // namespace

MapSortInfo_t::MapSortInfo_t(const MapDirectory_t& directory)
    : sortId(directory.WorkArea().sort_id),
      sortVersion(
          static_cast<std::uint16_t>(unt::Bits(directory.WorkArea().sort_vrsn, 0, cVersionBits))),
      isFromMapDirectory(true),
      sortName(directory.WorkArea().srt_name),
      encoding(directory.Encoding()) {}

MapSortInfo_t::MapSortInfo_t(const Map_t& map, const std::string& sortName)
    : sortId(map.WorkArea().sort_id1),
      sortVersion(static_cast<std::uint16_t>(unt::Bits(map.WorkArea().sort_id2, 0, cVersionBits))),
      sortName(sortName),
      encoding(map.Encoding()) {}

MapSortInfo_t MapSorting_t::Find(std::uint32_t productId) {
    const std::scoped_lock lock(mMutex);
    const tdb::Family_t* family = impl::FamilyIfAny(tdb::FamilyIdOf(productId));
    auto known = mByProduct.find(productId);
    // An entry counts only while the family pointer is the one it was stored with. Load() runs
    // before the map is changed, so if it throws, nothing new is stored and the next call tries
    // again. The lock is held meanwhile, which makes other threads wait instead of loading the
    // same product twice.
    if (known == mByProduct.end() || known->second.family != family) {
        known = mByProduct.insert_or_assign(productId, Entry_t{family, Load(productId)}).first;
    }
    return known->second.info;
}

// Of the base map's sort files the first counts, if a map has its name.
MapSortInfo_t MapSorting_t::Load(std::uint32_t productId) {
    if (const auto directory = MapDirectoryOfProduct(productId); directory->IsOpen()) {
        return MapSortInfo_t(*directory);
    }
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(productId);
    if (product.BaseMapName().empty()) {
        throw MapException_t(__FILE__, __LINE__,
                             impl::Reason("No base map.\nProduct id: ", productId, "\n"));
    }
    const MapsDatabase_t database = MapsDataFactory().OpenBaseMapDatabase(product, {});
    const Names_t maps = database.FindAllMaps();
    const Names_t sorts = database.FindAllSort();
    // With sorts {"A"} and maps {"B", "A"} the name is "A" and map A is opened below. With maps
    // {"B"} alone the name stays empty and B is opened.
    const bool isSorted = !sorts.empty() && std::ranges::count(maps, sorts.front()) != 0;
    const std::wstring sortName = isSorted ? sorts.front() : L"";
    const Map_t map(productId, database, isSorted ? sortName : maps.front(), sortName);
    return {map, plat::ReadableUtf8(sortName)};
}

MapSorting_t& MapSorting() {
    // Never deleted, so it can still be used while other statics are destroyed at exit.
    static auto& sorting = *new MapSorting_t;
    return sorting;
}

unt::MDB_srt_wa_tag_type OpenSortWorkArea(std::uint32_t productId, const MapSortInfo_t& info) {
    MDB_user_hndl_type_struct host;
    host.database = DatabaseWithSortFile(productId, info);
    unt::MDB_srt_wa_tag_type order;
    // The work area needs the open file, hence the order. An empty sortName would ask for ".SRT",
    // so callers check the name first.
    if (mdb_fopen(host, order.srt_file, info.sortName + ".SRT") != Status_t::Ok ||
        MDB_open_srt_work_area(order, info.sortId, info.sortVersion) != Status_t::Ok) {
        // This has the first say; the general error below is thrown only if it returns.
        host.ThrowOutage();
        throw MapException_t(__FILE__, __LINE__,
                             L"Error opening sort file in database: " + host.database.Path());
    }
    // Should this fail, the table is read from the file.
    const auto size = static_cast<std::uint32_t>(order.srt_file.Size());
    static_cast<void>(LoadShared(order.srt_file, 0, size, order.srt_image));
    return order;
}

}  // namespace mpl
