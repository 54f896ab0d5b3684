#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

#include "GLO/smart_ptr.h"
#include "UDB/database/database.h"

namespace tdb {
class Product_t;
}

// Before maps go to a device: which of them make up an image together, and how large that will be.
namespace mic {

// The size of an image that can't be made, since none holds so much.
inline constexpr std::uint64_t gcFitsNoImage = 0xFFFFFFFF;

// The maps of one image. Copies share the database.
class MapImgDatabase_t : public udb::StdObserver_t {
public:
    MapImgDatabase_t();  // an empty database
    // Without a database, the size is 0.
    explicit MapImgDatabase_t(const glo::SmartPtr_t<udb::Database_t>& maps);
    MapImgDatabase_t(const MapImgDatabase_t& other);
    MapImgDatabase_t& operator=(const MapImgDatabase_t& other);
    ~MapImgDatabase_t() override;

    const glo::SmartPtr_t<udb::Database_t>& Database() const { return mMaps; }
    std::size_t MapCount() const { return mMaps ? mMaps->Maps().size() : 0; }

    // In bytes, or gcFitsNoImage. Takes long when the maps have changed. Throws what
    // GetSizeEstimate() throws.
    std::uint64_t MapImgSize() const;

    // The memory that the image goes to, by its place in the caller's list.
    std::optional<unsigned int> targetIdx;

private:
    void map_insert(const udb::Map_t& map) override;
    void map_erase(const udb::Map_t& map) override;
    void map_clear() override;

    void Watch();
    void Unwatch();

    glo::SmartPtr_t<udb::Database_t> mMaps;
    mutable bool mIsSizeStale = false;
    mutable std::uint64_t mSize = 0;
};

using MapImgDatabases_t = std::vector<MapImgDatabase_t>;
using MemorySizes_t = std::vector<std::uint64_t>;  // their free space in bytes

// Divides maps among images: each has maps of one product, and no more than 1,500. Then the
// memories are filled in their order; an image that is too large for what is left of one is cut, if
// that is more than a fifth of it. Images that get no target fit into none of them.
//
// False when the size of an image can't be told, or a single map fits no image. `images` then holds
// what was found so far.
bool SplitNMapDatabase(const udb::Database_t& maps, const MemorySizes_t& memories,
                       MapImgDatabases_t& images);
// The size of these images, together with the room that stays free in all memories but the last.
bool NMapDatabaseSizeEstimate(const udb::Database_t& maps, const MemorySizes_t& memories,
                              std::uint64_t& total);

// All maps of a product. Throws udb::KeyExists_t for one that is in the database already.
void AddMapsInProductToDb(const tdb::Product_t& product, udb::Database_t& maps);
// Adds the maps of these regions that exist, and are not in the database already.
void AddMapsInPartialProductToDb(const tdb::Product_t& product,
                                 const std::set<std::uint32_t>& regionIds, udb::Database_t& maps);
void RemoveMapsInProductFromDb(const tdb::Product_t& product, udb::Database_t& maps);

}  // namespace mic
