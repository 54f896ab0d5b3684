/*
 * Finds which records of an index stay when only some of its maps do, and gives maps and records
 * their new numbers. Constructing KeptMaps_t reads where the lists of each wanted map lie;
 * fetch_rnums() later reads the lists of one kind into a set of bits sized for that kind's table.
 * The set has to be counted after the last addition, because new numbers come from the totals that
 * Count() makes.
 */
#include "MIC/MDR/kept_maps.h"

#include <algorithm>
#include <numeric>

#include "MIC/MDR/exception.h"
#include "UNT/index/file/records.h"
#include "UNT/index/record_reader.h"

namespace mdr {
namespace {

using Source_t = unt::MDB_mdr_work_area_type;

// From this length on, a record has a second block offset behind its id and first offset, four
// bytes each.
constexpr unsigned cRecordWithMoreLists = 12;  // bytes

std::uint32_t IdOf(const Source_t& source, std::uint32_t map) {
    std::uint32_t id = 0;
    Check(MDB_mdr_map_rnum_to_id(source, map, id));
    return id;
}

// The words of a block that begins with its length, as far as it holds them.
template <std::size_t count>
std::array<std::uint32_t, count> ReadWords(const unt::File_t& file, unt::FilePos_t pos) {
    // Zeros at first, so that words which a short block lacks read as 0. The words begin behind
    // the two bytes of the length: a length of 10 yields two of them.
    std::array<std::uint8_t, 2 + 4 * count> bytes{};
    std::uint16_t length = 0;
    Check(mdb_fread_number(file, pos, length));
    Check(
        mdb_fread(file, pos, std::span(bytes).first(std::min<std::size_t>(length, bytes.size()))));
    std::array<std::uint32_t, count> words;
    for (std::size_t i = 0; i < count; ++i) {
        words[i] = unt::U32At(bytes, 2 + 4 * i);
    }
    return words;
}

void ReadList(const unt::File_t& file, unt::FilePos_t pos, std::uint32_t count, unsigned width,
              KeptRecords_t& records) {
    constexpr std::size_t cReadAtOnce = 4096;
    // Testing the whole range first makes a false count fail before any record is added. The
    // product is 64 bits wide so that it can't wrap.
    Check(file.Holds(pos, std::uint64_t{count} * width), L"a map's list of records is cut short");
    std::array<std::uint8_t, cReadAtOnce> bytes;
    while (count > 0) {
        // Takes only whole numbers into the buffer: with a width of 3, 4096 / 3 = 1365 of them, or
        // 4095 bytes.
        const std::uint32_t part = std::min<std::uint32_t>(count, bytes.size() / width);
        Check(mdb_fread(file, pos, std::span(bytes).first(part * width)));
        for (std::uint32_t i = 0; i < part; ++i) {
            records.Add(unt::LittleEndian(unt::Bytes_t(bytes).subspan(i * width, width)));
        }
        pos += part * width;
        count -= part;
    }
}

}  // namespace

const unt::Table_t& TableOf(const unt::IndexTables_t& index, RecordKind_t kind) {
    switch (kind) {
        case RecordKind_t::Features:
        case RecordKind_t::FeatureGroups:  // a record for each feature
            return index.features;
        case RecordKind_t::Streets:
            return index.streets;
        case RecordKind_t::Cities:
            return index.cities;
        case RecordKind_t::PostalCodes:
            return index.pcodes;
        case RecordKind_t::CityStreets:
            return index.city_lloc;
        case RecordKind_t::StateStreets:
            return index.state_lloc;
        case RecordKind_t::CountryStreets:
            return index.cntry_lloc;
        case RecordKind_t::PostalFinders:
            return index.pcode_fndrs;
    }
    base::Unreachable();
}

KeptRecords_t NoRecordsOf(const Source_t& source, const unt::Table_t& table, bool isPacked) {
    Check(source.mdr_file.Holds(table.ofs, table.sz / (isPacked ? 8 : 1)),
          L"a table ends beyond the index");
    return KeptRecords_t(table.cnt);
}

// The end is one past the last record number, in 64 bits so that the largest count can't wrap. For
// 64 records it is 65, which makes 65 / 64 + 1 = 2 words, and record 64 has its bit in the second.
KeptRecords_t::KeptRecords_t(std::uint32_t sourceCount)
    : mSourceEnd(std::uint64_t{sourceCount} + 1), mBits(mSourceEnd / 64 + 1) {}

void KeptRecords_t::Add(std::uint32_t source) {
    Check(source != 0 && source < mSourceEnd, L"a map lists a record that does not exist");
    // Setting a bit again changes nothing, so a record that several maps list is kept once.
    mBits[source / 64] |= std::uint64_t{1} << source % 64;
}

void KeptRecords_t::Count() {
    // One entry more than there are words: entry 0 stays 0, each later one holds the kept records
    // of all words before it, and the last is the total for size().
    mKeptBefore.assign(mBits.size() + 1, 0);
    std::transform_inclusive_scan(
        mBits.begin(), mBits.end(), mKeptBefore.begin() + 1, std::plus(),
        [](std::uint64_t bits) { return static_cast<std::uint32_t>(std::popcount(bits)); });
}

std::uint32_t KeptRecords_t::FirstFrom(std::uint32_t source) const {
    if (source >= mSourceEnd) {
        return size() + 1;
    }
    // Leaves only the bits below `source` in its word. With 3, 5 and 70 kept, FirstFrom(5) counts
    // one bit and gives 2; FirstFrom(70) takes 2 from the word before, finds none in its own, and
    // gives 3.
    const std::uint64_t before = mBits[source / 64] & ((std::uint64_t{1} << source % 64) - 1);
    return mKeptBefore[source / 64] + std::popcount(before) + 1;
}

// The new numbers begin with an entry for 0, so that a source number is its own index and 0 finds
// no map. Kept maps are numbered in the order of the source, not in that of `ids`.
KeptMaps_t::KeptMaps_t(const Source_t& source, std::span<const mic::TileId_t> ids)
    : mNewNumbers(1) {
    const unt::Table_t& maps = source.maps;
    Check(source.mdr_file.Holds(maps.ofs, maps.sz), L"the table of maps is cut short");
    if ((maps.flags & gcMapsHaveLists) == 0) {
        throw Assert_t(__FILE__, __LINE__, L"the index does not list its records by map");
    }
    std::vector<std::uint32_t> wanted;
    for (const mic::TileId_t id : ids) {
        wanted.push_back(static_cast<std::uint32_t>(id));
    }
    std::ranges::sort(wanted);
    mNewNumbers.reserve(maps.cnt + 1);
    for (std::uint32_t number = 1; number <= maps.cnt; ++number) {
        const bool isKept = std::ranges::binary_search(wanted, IdOf(source, number));
        if (isKept) {
            mMaps.push_back(ReadMap(source, number));
        }
        // Read after the push, size() is the new number itself: if maps 2 and 5 stay, they become
        // 1 and 2, and the others get 0.
        mNewNumbers.push_back(isKept ? size() : 0);
    }
    // An id given twice still matches its map just once, so the counts differ as they do for an
    // absent one.
    if (size() != ids.size()) {
        throw Assert_t(__FILE__, __LINE__, L"a map is not in the index, or was asked for twice");
    }
}

std::uint32_t KeptMaps_t::Renumber(std::uint32_t source) const {
    const std::uint32_t number = Find(source);
    Check(number != 0, L"a record is listed for another map than its own");
    return number;
}

std::vector<std::uint32_t> KeptMaps_t::Ids() const {
    std::vector<std::uint32_t> ids;
    std::ranges::transform(mMaps, std::back_inserter(ids), &Map_t::id);
    return ids;
}

// Adds up the lengths of the lists, so a record that two maps list counts twice, and the zones'
// streets are left out. The result can therefore differ from the size of what fetch_rnums()
// returns.
std::uint64_t KeptMaps_t::CountOf(RecordKind_t kind) const {
    std::uint64_t count = 0;
    for (const Map_t& map : mMaps) {
        count += map.lists[static_cast<std::size_t>(kind)].count;
    }
    return count;
}

KeptRecords_t KeptMaps_t::fetch_rnums(const Source_t& source, RecordKind_t kind) const {
    const unt::Table_t& table = TableOf(source, kind);
    if (table.cnt == 0) {
        return {};
    }
    // List entries are as wide as the source's record count demands, however few records stay.
    const unsigned width = unt::mdb_mdr_get_rnum_fld_sz(table.cnt);
    KeptRecords_t records = NoRecordsOf(source, table, kind == RecordKind_t::PostalFinders);
    for (const Map_t& map : mMaps) {
        const List_t& list = map.lists[static_cast<std::size_t>(kind)];
        ReadList(source.mdr_file, list.pos, list.count, width, records);
        if (kind == RecordKind_t::CountryStreets) {
            ReadList(source.mdr_file, map.zoneStreets.pos, map.zoneStreets.count, width, records);
        }
    }
    records.Count();
    return records;
}

// A record has the map's id, and the places of one or two blocks that tell of its lists.
KeptMaps_t::Map_t KeptMaps_t::ReadMap(const Source_t& source, std::uint32_t number) {
    unt::RecordReader_t in(source.mdr_file, source.maps, number);
    Map_t map{in.Take(4)};
    const std::uint32_t lists = in.Take(4);
    const std::uint32_t moreLists = in.TakeIf(source.maps.rec_sz >= cRecordWithMoreLists, 4);
    Check(in.Status());
    ReadLists(source.mdr_file, lists, map);
    // Otherwise zoneStreets keeps its count of 0, and fetch_rnums() reads nothing for it.
    if (moreLists != 0) {
        const auto [offset, count] = ReadWords<2>(source.mdr_file, moreLists);
        map.zoneStreets = {unt::FilePos_t{moreLists} + offset, count};
    }
    return map;
}

// Offsets count from the block. The two lists of features are equally long.
void KeptMaps_t::ReadLists(const unt::File_t& file, unt::FilePos_t pos, Map_t& map) {
    constexpr std::size_t cWords = 17;
    const auto words = ReadWords<cWords>(file, pos);
    map.lists[0] = {pos + words[0], words[1]};
    map.lists[1] = {pos + words[2], words[1]};
    // Words 0 to 2 served the two feature lists. From here each kind has an offset and a count:
    // kind 2 takes words 3 and 4, kind 8 words 15 and 16, the last of the 17.
    for (std::size_t kind = 2, word = 3; kind < gcRecordKindCount; ++kind, word += 2) {
        map.lists[kind] = {pos + words[word], words[word + 1]};
    }
}

}  // namespace mdr
