#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <vector>

#include "MIC/TRF/impl/reader.h"

// The records of a country: its locations (points), roads and areas. Each consists of a short one
// in a table, sorted by location id, and a longer one in the information table, to which the short
// one refers. Here the two are one object.
namespace trf {

// A name in the label table, by its place in the source's. In two languages it counts twice.
struct LabelLang_t {
    std::uint32_t offset = 0;
    std::uint8_t language = 0;

    auto operator<=>(const LabelLang_t&) const = default;
};

struct LabelList_t {
    std::uint8_t languageWidth = 0;  // in units of two bits
    std::vector<LabelLang_t> labels;
};

template <typename Record>
struct Reference_t {
    bool isSet = false;
    std::uint32_t index = 0;         // in the source's table
    const Record* record = nullptr;  // the kept one, once it is found
};

struct LocationBase_t {
    std::uint16_t id = 0;
    std::uint8_t flags = 0;
    std::uint32_t newIndex = 0;
    std::uint32_t newInfoOffset = 0;  // in the whole information table
};

struct AreaRecord_t : LocationBase_t {
    static constexpr std::uint8_t cLabels = 0x01, cParent = 0x02;

    std::array<std::uint32_t, 4> corners{};
    LabelList_t labels;
    std::uint32_t parent = 0;  // an index, which stays as it is
};

struct LocationRecord_t;

struct RoadRecord_t : LocationBase_t {
    static constexpr std::uint8_t cMainLabels = 0x01, cSecondLabels = 0x02, cThirdLabels = 0x04,
                                  cPositiveRoad = 0x08, cNegativeRoad = 0x10, cLocation = 0x20,
                                  cExtended = 0x40, cOptions = 0x80;
    static constexpr unsigned cExtendedFlagBits = 3;
    static constexpr std::uint8_t cParent = 0x1, cFourthLabels = 0x2, cFifthLabels = 0x4;
    static constexpr std::uint32_t cTwoPartLabels = 0x1;

    bool HasTwoPartLabels() const { return (options & cTwoPartLabels) != 0; }

    Reference_t<RoadRecord_t> positive, negative, parent;
    Reference_t<LocationRecord_t> location;
    LabelList_t mainLabels, secondLabels, thirdLabels, fourthLabels, fifthLabels;
    std::uint8_t extendedFlags = 0;
    std::uint32_t options = 0;
};

// A stretch of a link on one map.
struct MapInfo_t {
    std::uint32_t map = 0;  // its place in the table of maps: the source's, later the new one's
    bool direction = false;
    std::uint32_t link = 0;
    std::array<std::uint32_t, 2> segments{};
    std::array<std::uint32_t, 4> box{};
};

// What all stretches of a location have in common:
//
//     bit 0       whether each states its map; else it is the one whose range holds the record
//     bits 1-5    the width of a segment, less 1
//     bits 6-10   the width of a value of the box, less 1
//     bits 11-14  the size of a stretch, less 1; for 16 bytes or more 15, and a byte follows
struct MapInfoWord_t {
    static constexpr unsigned cSizeAt = 11, cSizeBits = 4;
    static constexpr std::uint32_t cLongSize = 16;  // from here on a byte states the rest

    bool StatesMap() const { return unt::Bit(word, 0); }
    unsigned SegmentBits() const { return unt::Bits(word, 1, 5) + 1; }
    unsigned BoxBits() const { return unt::Bits(word, 6, 5) + 1; }
    std::uint32_t StoredSize() const { return unt::Bits(word, cSizeAt, cSizeBits) + 1; }
    void ImplyMap() { word &= ~1; }
    void SetStoredSize(std::uint32_t size) {
        word = unt::WithBits(word, cSizeAt, cSizeBits, std::min(size, cLongSize) - 1);
    }
    // The bytes of a stretch in a file with so many maps.
    std::uint32_t GetMapInfoSize(unsigned linkBits, std::uint32_t mapCount) const;

    std::uint16_t word = 0;
};

struct LocationRecord_t : LocationBase_t {
    static constexpr std::uint8_t cLabels = 0x01, cMapInfos = 0x02, cArea = 0x04, cRoad = 0x08,
                                  cPositive = 0x10, cNegative = 0x20;

    std::array<std::uint32_t, 2> positions{};
    Reference_t<AreaRecord_t> area;
    Reference_t<RoadRecord_t> road;
    Reference_t<LocationRecord_t> positive, negative;
    LabelList_t labels;
    MapInfoWord_t mapInfoWord;
    std::vector<MapInfo_t> mapInfos;
};

// Reads the records of the source. The countries are those of ReadCountryRec().
class RecordReader_t {
public:
    using Country_t = unt::trf_cntry_tbl_rec_type;

    explicit RecordReader_t(const unt::TRF_wa_type& source)
        : mSource(source), mMaps(ReadMapRanges(source)) {}

    const std::vector<MapRange_t>& Maps() const { return mMaps; }

    LocationRecord_t ReadLocation(const Country_t& country, std::uint32_t index) const;
    RoadRecord_t ReadRoad(const Country_t& country, std::uint32_t index) const;
    AreaRecord_t ReadArea(const Country_t& country, std::uint32_t index) const;

private:
    struct Table_t;

    TRF_Reader_t OpenRecord(const Table_t& table, std::uint32_t index) const;
    TRF_Reader_t OpenInfo(const Table_t& table, std::uint32_t infoOffset) const;
    void CheckLongLists(std::size_t length) const;
    LabelList_t ReadLabelLangRecords(TRF_Reader_t& in) const;
    LabelList_t ReadPaddedLabels(TRF_Reader_t& in) const;
    void ReadExtendedPart(TRF_Reader_t& in, const Country_t& country, RoadRecord_t& road) const;
    void ReadMapInfoRecords(TRF_Reader_t& in, std::uint32_t infoOffset,
                            LocationRecord_t& location) const;
    std::uint32_t ReadMapInfoSize(TRF_Reader_t& in, const MapInfoWord_t& word) const;
    MapInfo_t ReadMapInfo(TRF_Reader_t& in, const MapInfoWord_t& word,
                          std::uint32_t impliedMap) const;
    std::uint32_t MapOfRecordAt(std::uint32_t infoOffset) const;

    const unt::TRF_wa_type& mSource;
    std::vector<MapRange_t> mMaps;
    mutable std::uint64_t mLongListEntries = 0;
};

}  // namespace trf
