#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <vector>

#include "MIC/tile_id.h"
#include "UNT/index/file/work_area.h"

// Which records of an index stay, and how they are numbered anew. Records count from 1, and those
// that stay keep their order.
namespace mdr {

// For each map, the index lists its records of these kinds.
enum class RecordKind_t : std::uint8_t {
    Features = 0,
    FeatureGroups = 1,
    Streets = 2,
    Cities = 3,
    PostalCodes = 4,
    CityStreets = 5,
    StateStreets = 6,
    CountryStreets = 7,  // and zones'
    PostalFinders = 8,
};
inline constexpr std::size_t gcRecordKindCount = 9;

// Of the table of maps: its records lead to those lists.
inline constexpr std::uint32_t gcMapsHaveLists = 0x1;

// The kept records of a table: a bit for each record of the source, and the count of those before.
// So each question takes the same short time, however many records there are.
class KeptRecords_t {
public:
    KeptRecords_t() = default;
    explicit KeptRecords_t(std::uint32_t sourceCount);

    // Counts in the end; nothing may be asked before, or added after it.
    void Add(std::uint32_t source);  // throws Exception_t for one that the source does not have
    void Count();

    std::uint32_t size() const { return mKeptBefore.empty() ? 0 : mKeptBefore.back(); }
    bool empty() const { return size() == 0; }

    bool contains(std::uint32_t source) const {
        return source < mSourceEnd && (mBits[source / 64] >> source % 64 & 1) != 0;
    }
    // The record's new number; 0 for a dropped one.
    std::uint32_t find_old_rnum_idx(std::uint32_t source) const {
        return contains(source) ? FirstFrom(source) : 0;
    }
    // The new number of the first kept record from `source` on; size() + 1 when there is none.
    std::uint32_t FirstFrom(std::uint32_t source) const;

    // Calls `use` with the number that each kept record has in the source, in rising order.
    template <typename Use>
    void ForEach(Use use) const {
        for (std::size_t word = 0; word < mBits.size(); ++word) {
            for (std::uint64_t bits = mBits[word]; bits != 0; bits &= bits - 1) {
                use(static_cast<std::uint32_t>(64 * word + std::countr_zero(bits)));
            }
        }
    }

private:
    std::uint64_t mSourceEnd = 0;
    std::vector<std::uint64_t> mBits;
    std::vector<std::uint32_t> mKeptBefore;  // each word, and at last all
};

class KeptMaps_t {
public:
    // Throws Assert_t for an id that the index lacks or that comes twice, and for an index that
    // does not list its records by map.
    KeptMaps_t(const unt::MDB_mdr_work_area_type& source, std::span<const mic::TileId_t> ids);

    std::uint32_t size() const { return static_cast<std::uint32_t>(mMaps.size()); }
    bool AreAll() const { return size() == mNewNumbers.size() - 1; }
    // The width of a reference to a map, in bytes.
    unsigned Width() const { return unt::mdb_mdr_get_rnum_fld_sz(size()); }

    // The map's new number; 0 for a dropped one.
    std::uint32_t Find(std::uint32_t source) const {
        return source < mNewNumbers.size() ? mNewNumbers[source] : 0;
    }
    // The new number of the map of a kept record. That must be kept too: Exception_t.
    std::uint32_t Renumber(std::uint32_t source) const;

    // The ids of the kept maps, by their new numbers.
    std::vector<std::uint32_t> Ids() const;

    // How many records the index lists for the kept maps, without reading the lists.
    std::uint64_t CountOf(RecordKind_t kind) const;

    // The records that the index lists for the kept maps.
    KeptRecords_t fetch_rnums(const unt::MDB_mdr_work_area_type& source, RecordKind_t kind) const;

private:
    struct List_t {
        unt::FilePos_t pos = 0;
        std::uint32_t count = 0;
    };
    struct Map_t {
        std::uint32_t id = 0;
        std::array<List_t, gcRecordKindCount> lists = {};
        List_t zoneStreets = {};
    };

    static Map_t ReadMap(const unt::MDB_mdr_work_area_type& source, std::uint32_t number);
    static void ReadLists(const unt::File_t& file, unt::FilePos_t pos, Map_t& map);

    std::vector<Map_t> mMaps;
    std::vector<std::uint32_t> mNewNumbers;  // by the number in the source, from 0 on
};

// An empty selection of a table's records. The table must be all in the file: Exception_t. With
// `isPacked` its size counts bits.
KeptRecords_t NoRecordsOf(const unt::MDB_mdr_work_area_type& source, const unt::Table_t& table,
                          bool isPacked = false);

// The table that records of a kind stand in.
const unt::Table_t& TableOf(const unt::IndexTables_t& index, RecordKind_t kind);

}  // namespace mdr
