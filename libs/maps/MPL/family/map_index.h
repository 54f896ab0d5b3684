#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace tdb {
class Family_t;
}

namespace mpl {

// Where a map lies.
struct ProductMap_t {
    std::uint32_t productId = 0;
    std::uint32_t regionId = 0;

    bool operator==(const ProductMap_t&) const = default;
    bool operator<(const ProductMap_t& other) const { return regionId < other.regionId; }
};

// A family's map index: for the id by which its search index names a map, the product and region
// that hold it. Entries are sorted by map id and then by region; several may have one id.
//
//      0   4  "Midx"
//      4  u16  version, 100
//      6  u32  size of a record, 12
//     10  u32  number of records
//     14       records to the end of the file: u32 map id, u32 product id, u32 region id
class MapIndex_t {
public:
    using Entry_t = std::pair<std::uint32_t, ProductMap_t>;
    using const_iterator = std::vector<Entry_t>::const_iterator;

    // Throws tdb::BadProductInstallation_t, and is empty then.
    void Open(const tdb::Family_t& family);
    void Close() { mEntries.clear(); }
    bool IsOpen() const { return !mEntries.empty(); }

    const_iterator begin() const { return mEntries.begin(); }
    const_iterator end() const { return mEntries.end(); }
    const_iterator find(std::uint32_t mapId) const;  // the first that has it
    const_iterator find_by_mapped(const_iterator first, const_iterator last,
                                  const ProductMap_t& place) const;

    void insert(const Entry_t& entry);

    // Throws the errors of files, and then leaves an old one as it was.
    void WriteMdxFile(const std::wstring& path) const;

private:
    std::vector<Entry_t> mEntries;
};

// The index of an installed family, read once and shared by all threads. It is empty for family 0
// and for one that has no such file. Throws tdb::Exception_t for an unknown family.
std::shared_ptr<const MapIndex_t> MapIndex(std::uint16_t familyId);

}  // namespace mpl
