/*
 * Turns the packed records of a country into objects. Each read opens the short record by its
 * index, takes the id and the reference from it, and follows the reference into the information
 * table, where a byte of flags tells which fields come next. Fields have no marks of their own, so
 * they must be taken in exactly the stored order and with widths worked out from counts and sizes
 * of the source. References are left as indices here. The readers share the sorted list of maps
 * and a running count of long list entries.
 */
#include "MIC/TRF/impl/records.h"

#include <algorithm>

#include "MIC/TRF/error.h"

namespace trf {
namespace {

constexpr unsigned cIdBits = 16;
constexpr unsigned cFlagBits = 8;

constexpr wchar_t cCantInit[] =
    L"Failed to initialize bit buffer while reading location info record";
constexpr wchar_t cCantReadLabels[] = L"Failed to read in labels for location info record";

}  // namespace

// One of a country's three tables.
struct RecordReader_t::Table_t {
    // `offset` counts from the start of the record section, as ReadCountryRec() leaves it.
    std::uint32_t offset, count;
    std::uint16_t recordSize;
    std::uint32_t infoBase;  // what the references of its records count from
    unsigned infoBytes;      // the width of these
    unsigned furtherBits;    // what a record has besides its id and its reference
    const wchar_t* outOfRange;
    const wchar_t* cantRead;
    const wchar_t* infoOutOfRange;

    // Only a location has further bits in its short record: two positions of `posn_bits` each.
    static Table_t Locations(const Country_t& c) {
        return {c.pnt_tbl_ofs,
                c.pnt_cnt,
                c.pnt_rec_sz,
                c.pnt_info_ofs,
                InfoBytes(c, PointInfoWidth),
                2u * c.posn_bits,
                L"Offset out of range while reading point location record",
                L"Failed to initialize bit buffer while reading location record",
                L"Offset out of range while reading info table record"};
    }
    static Table_t Roads(const Country_t& c) {
        return {c.road_tbl_ofs,
                c.road_cnt,
                c.road_rec_sz,
                c.road_info_ofs,
                InfoBytes(c, RoadInfoWidth),
                0,
                L"Offset out of range while reading road record",
                L"Failed to initialize bit buffer while reading location record",
                L"Offset out of range while reading in road info record"};
    }
    static Table_t Areas(const Country_t& c) {
        return {c.area_tbl_ofs,
                c.area_cnt,
                c.area_rec_sz,
                c.area_info_ofs,
                InfoBytes(c, AreaInfoWidth),
                0,
                L"Country record offset is out of range",
                L"Failed to initialize bit buffer while reading area loc record",
                L"Invalid offset while reading in area info record"};
    }
};

// The bit that marks the last stretch is counted too, as it is stored within the stretch. With
// links of 20 bits, segments of 7, box values of 10 and no stated map that is 2 + 0 + 20 + 14 + 40
// = 76 bits, so 10 bytes. If the map is stated and there are 40 maps, 6 more bits make 82, so 11
// bytes.
std::uint32_t MapInfoWord_t::GetMapInfoSize(unsigned linkBits, std::uint32_t mapCount) const {
    constexpr unsigned cIsLastAndDirection = 2;
    const unsigned mapBits = StatesMap() ? GetRequiredBits(mapCount) : 0;
    const unsigned bits =
        cIsLastAndDirection + mapBits + linkBits + 2 * SegmentBits() + 4 * BoxBits();
    return (bits + 7) / 8;
}

TRF_Reader_t RecordReader_t::OpenRecord(const Table_t& table, std::uint32_t index) const {
    const unsigned bits = cIdBits + 8 * table.infoBytes + table.furtherBits;
    // Besides the index, this checks that the fields fit into the record, so that reading them
    // doesn't run on into the next one. An id, a reference of 2 bytes and two positions of 24 bits
    // take 16 + 16 + 48 = 80 bits, which needs records of 10 bytes or more.
    Check(index < table.count && bits <= 8u * table.recordSize, table.outOfRange);
    return {
        mSource,
        unt::FilePos_t{mSource.loc_ofs} + table.offset + unt::FilePos_t{index} * table.recordSize,
        table.cantRead};
}

TRF_Reader_t RecordReader_t::OpenInfo(const Table_t& table, std::uint32_t infoOffset) const {
    // Added in 64 bits, since a sum of two 32-bit numbers could wrap round and then pass the check
    // below.
    const std::uint64_t offset = std::uint64_t{table.infoBase} + infoOffset;
    Check(offset < mSource.info_sz, table.infoOutOfRange);
    return {mSource, mSource.info_ofs + offset, cCantInit};
}

LocationRecord_t RecordReader_t::ReadLocation(const Country_t& country, std::uint32_t index) const {
    const Table_t table = Table_t::Locations(country);
    LocationRecord_t location;
    TRF_Reader_t record = OpenRecord(table, index);
    location.id = record.Take(cIdBits, L"Can't get location id for location record");
    const std::uint32_t infoOffset =
        record.Take(8 * table.infoBytes, L"Can't get info_offset for location record");
    for (std::uint32_t& position : location.positions) {
        position = record.Take(country.posn_bits, L"Can't get position for location record");
    }

    TRF_Reader_t info = OpenInfo(table, infoOffset);
    location.flags = info.Take(cFlagBits, L"Can't read flags for location info record");
    // Reads a reference only if its flag is set; otherwise the field keeps its default and takes
    // no room in the file. The object that the index refers to isn't looked up here, so `record`
    // stays null.
    const auto read = [&](std::uint8_t flag, std::uint32_t count, auto& reference) {
        if ((location.flags & flag) != 0) {
            reference = {true, info.ReadVariableLengthRecordNum(count)};
        }
    };
    // The order of these reads is that of the fields in the file, not that of the flag bits:
    // labels have the lowest bit but come after the four references. AppendInfo() in the writer
    // keeps the same order.
    read(LocationRecord_t::cArea, country.area_cnt, location.area);
    read(LocationRecord_t::cRoad, country.road_cnt, location.road);
    read(LocationRecord_t::cPositive, country.pnt_cnt, location.positive);
    read(LocationRecord_t::cNegative, country.pnt_cnt, location.negative);
    if ((location.flags & LocationRecord_t::cLabels) != 0) {
        location.labels = ReadPaddedLabels(info);
    }
    if ((location.flags & LocationRecord_t::cMapInfos) != 0) {
        // Passes the place in the whole information table, because the maps' ranges count from
        // there and not from the country's base. OpenInfo() has already checked this sum against
        // the size of the table.
        ReadMapInfoRecords(info, table.infoBase + infoOffset, location);
    }
    return location;
}

RoadRecord_t RecordReader_t::ReadRoad(const Country_t& country, std::uint32_t index) const {
    constexpr std::uint32_t cOlderSurplus = 2;
    const Table_t table = Table_t::Roads(country);
    RoadRecord_t road;
    TRF_Reader_t record = OpenRecord(table, index);
    road.id = record.Take(cIdBits, L"Can't get location id for location record");
    TRF_Reader_t info = OpenInfo(
        table, record.Take(8 * table.infoBytes, L"Can't get info_offset for location record"));
    road.flags = info.Take(cFlagBits, L"Can't read flags for road info record");

    const bool isPlain = (mSource.trf_flags & gcPlainRoadReferences) != 0;
    const auto read = [&](std::uint8_t flag, std::uint32_t count, auto& reference) {
        if ((road.flags & flag) != 0) {
            const std::uint32_t stored = info.ReadVariableLengthRecordNum(count);
            // In an older file a stored 5 means index 3. A stored 1 wraps round to 4294967295, an
            // index that OpenRecord() can't accept. The parent in the extended part is stored
            // without this surplus.
            reference = {true, isPlain ? stored : stored - cOlderSurplus};
        }
    };
    read(RoadRecord_t::cPositiveRoad, country.road_cnt, road.positive);
    read(RoadRecord_t::cNegativeRoad, country.road_cnt, road.negative);
    read(RoadRecord_t::cLocation, country.pnt_cnt, road.location);
    for (const auto& [flag, labels] : {std::pair{RoadRecord_t::cMainLabels, &road.mainLabels},
                                       {RoadRecord_t::cSecondLabels, &road.secondLabels},
                                       {RoadRecord_t::cThirdLabels, &road.thirdLabels}}) {
        if ((road.flags & flag) != 0) {
            *labels = ReadPaddedLabels(info);
        }
    }
    // The options are part of the extended part, so their flag has no effect on a road without
    // one.
    if ((road.flags & RoadRecord_t::cExtended) != 0) {
        ReadExtendedPart(info, country, road);
    }
    return road;
}

void RecordReader_t::ReadExtendedPart(TRF_Reader_t& in, const Country_t& country,
                                      RoadRecord_t& road) const {
    // From here on the fields follow each other bit by bit, with no padding between them, not even
    // after a list of labels. That is why the lists below are read without skipping to a byte.
    road.extendedFlags = in.Take(RoadRecord_t::cExtendedFlagBits,
                                 L"Can't read extended info flags for road info record");
    if ((road.extendedFlags & RoadRecord_t::cParent) != 0) {
        // As wide as the highest index needs, not in whole bytes: 256 roads take 8 bits, 257 take
        // 9. There is at least one road, the one being read, so the subtraction can't wrap.
        road.parent = {true, in.Take(GetRequiredBits(country.road_cnt - 1),
                                     L"Can't get parent reference for road info record")};
    }
    if ((road.extendedFlags & RoadRecord_t::cFourthLabels) != 0) {
        road.fourthLabels = ReadLabelLangRecords(in);
    }
    if ((road.extendedFlags & RoadRecord_t::cFifthLabels) != 0) {
        road.fifthLabels = ReadLabelLangRecords(in);
    }
    if ((road.flags & RoadRecord_t::cOptions) != 0) {
        road.options =
            in.Take(RoadOptionBits(mSource), L"Can't get ex2 flags for road info record");
    }
}

AreaRecord_t RecordReader_t::ReadArea(const Country_t& country, std::uint32_t index) const {
    constexpr const wchar_t* cCantGet[] = {L"Can't get NEC latitude for area info record",
                                           L"Can't get NEC longitude for area info record",
                                           L"Can't get SEC latitude for area info record",
                                           L"Can't get SEC longitude for area info record"};
    const Table_t table = Table_t::Areas(country);
    AreaRecord_t area;
    TRF_Reader_t record = OpenRecord(table, index);
    area.id = record.Take(cIdBits, L"Can't get location id for location record");
    TRF_Reader_t info = OpenInfo(
        table, record.Take(8 * table.infoBytes, L"Can't get info_offset for location record"));
    area.flags = info.Take(cFlagBits, L"Can't read flags for area info record");
    for (std::size_t i = 0; i < area.corners.size(); ++i) {
        area.corners[i] = info.Take(country.posn_bits, cCantGet[i]);
    }
    // The corners are packed and the labels start on a byte. With 21 bits each the corners take 84
    // bits, and 4 more are skipped.
    info.SkipToByte();
    if ((area.flags & AreaRecord_t::cLabels) != 0) {
        area.labels = ReadPaddedLabels(info);
    }
    if ((area.flags & AreaRecord_t::cParent) != 0) {
        // Kept as a plain index and not as a Reference_t. With a single area the highest index is
        // 0, which still takes one bit.
        area.parent = info.Take(GetRequiredBits(country.area_cnt - 1),
                                L"Can't get parent reference for area info record");
    }
    return area;
}

// Called with each new length of a list. Lists are short, and the few long ones are read a few
// times each. In a damaged file all records may share a long one, which would take memory and time
// beyond measure.
void RecordReader_t::CheckLongLists(std::size_t length) const {
    constexpr std::size_t cLong = 64;
    constexpr std::uint64_t cMostEntriesPerByte = 8;
    // Counts entries from the 65th on, so a list of 100 adds 36. The sum runs over all records
    // that this reader reads, which is why it is a member and `mutable`.
    mLongListEntries += length > cLong;
    Check(mLongListEntries <= cMostEntriesPerByte * mSource.info_sz,
          L"Too many records of the TRF file share a list");
}

LabelList_t RecordReader_t::ReadLabelLangRecords(TRF_Reader_t& in) const {
    // An offset is as wide as the size of the whole label table needs, so a table of 1000 bytes
    // gives 10 bits.
    const unsigned offsetBits = GetRequiredBits(mSource.trf_lbl_sz);
    LabelList_t list;
    list.languageWidth = in.Take(2, cCantReadLabels);
    bool isLast = false;
    // The bit that ends the list comes after each label, so a list has at least one. A language
    // takes twice `languageWidth` bits; with a width of 0 it takes none.
    while (!isLast) {
        LabelLang_t label;
        label.language = in.Take(2 * list.languageWidth, cCantReadLabels);
        label.offset = in.Take(offsetBits, cCantReadLabels);
        list.labels.push_back(label);
        CheckLongLists(list.labels.size());
        isLast = in.TakeBit(cCantReadLabels);
    }
    return list;
}

LabelList_t RecordReader_t::ReadPaddedLabels(TRF_Reader_t& in) const {
    LabelList_t list = ReadLabelLangRecords(in);
    in.SkipToByte();
    return list;
}

void RecordReader_t::ReadMapInfoRecords(TRF_Reader_t& in, std::uint32_t infoOffset,
                                        LocationRecord_t& location) const {
    MapInfoWord_t& word = location.mapInfoWord;
    word.word = in.Take(16, L"Can't read map info flags in location info record");
    const std::uint32_t size = ReadMapInfoSize(in, word);
    // Worked out once for all stretches, as they share the record whose place tells the map.
    const std::uint32_t impliedMap = word.StatesMap() ? 0 : MapOfRecordAt(infoOffset);
    // Taken before the first termination bit, which belongs to the size of a stretch. The word and
    // its size byte are whole bytes, so this is a byte border.
    unt::FilePos_t start = in.Position();
    // Here the bit comes before the stretch and is set on the last one, which is therefore read
    // after the loop. The list is never empty.
    while (!in.TakeBit(L"Can't read termination bit for map info record")) {
        location.mapInfos.push_back(ReadMapInfo(in, word, impliedMap));
        CheckLongLists(location.mapInfos.size());
        // Moves by the stated size instead of reading on, since a stretch may be longer than its
        // fields.
        start += size;
        in.MoveTo(start, L"Can't move to next map info record");
    }
    location.mapInfos.push_back(ReadMapInfo(in, word, impliedMap));
}

std::uint32_t RecordReader_t::ReadMapInfoSize(TRF_Reader_t& in, const MapInfoWord_t& word) const {
    // The map count must be the source's, since it sets the width of a stated map.
    const std::uint32_t needed = word.GetMapInfoSize(LinkBits(mSource), mMaps.size());
    const bool isStated = (mSource.trf_flags & gcStatedMapInfoSizes) != 0;
    // Sizes up to 15 are stored as they are. 20 is stored as 16 and a byte of 4; an older file
    // with 16 has no byte.
    std::uint32_t size = word.StoredSize();
    // Older files spare the byte where the size is just the one that would need it.
    if (size == MapInfoWord_t::cLongSize && (isStated || needed != size)) {
        size += in.Take(8, isStated ? L"Can't read extra map info size byte in location info record"
                                    : L"Failed to read map info size");
    }
    // Where sizes are stated, a stretch may have room to spare, but it must hold its fields. In
    // older files the size has to be exactly the computed one.
    Check(isStated ? size >= needed : size == needed, L"Invalid map info size in source TRF file");
    return size;
}

MapInfo_t RecordReader_t::ReadMapInfo(TRF_Reader_t& in, const MapInfoWord_t& word,
                                      std::uint32_t impliedMap) const {
    MapInfo_t info;
    // The caller has already taken the termination bit. The fields from here on are those that
    // GetMapInfoSize() adds up, so a change to one needs a change to the other.
    info.map = word.StatesMap() ? in.Take(GetRequiredBits(mMaps.size()),
                                          L"Can't read map index in map info record")
                                : impliedMap;
    info.direction = in.TakeBit(L"Can't read direction bit in map info record");
    info.link = in.Take(LinkBits(mSource), L"Can't read link id in map info record");
    info.segments[0] =
        in.Take(word.SegmentBits(), L"Can't get starting aseg idx for map info record");
    info.segments[1] = in.Take(word.SegmentBits(), L"Can't get ending aseg for map info record");
    for (std::uint32_t& value : info.box) {
        value = in.Take(word.BoxBits(), L"Can't get bounding box value for map info");
    }
    return info;
}

// Maps without records have empty ranges, which hold nothing.
std::uint32_t RecordReader_t::MapOfRecordAt(std::uint32_t infoOffset) const {
    // Finds the first map that begins behind the record; the one before it holds the record. With
    // offsets 0, 50, 50 and 90, a record at 60 gives index 2: the map at index 1 is empty and is
    // passed over.
    const auto next = std::ranges::upper_bound(mMaps, infoOffset, {}, &MapRange_t::infoOffset);
    // Fails if the record lies before the first map, or if there are no maps at all.
    Check(next != mMaps.begin(), L"Problem locating map id by binary search");
    return next - mMaps.begin() - 1;
}

}  // namespace trf
