#include "UNT/tile/shapes.h"

#include <algorithm>
#include <array>

#include "UNT/core/bits/bit_reader.h"

namespace unt {

namespace {

constexpr unsigned cCoordinateBits = 32;

// The bits of a coordinate below the 24 that a record stores.
constexpr unsigned cLowBits = 8;

// The bits of one stream, lowest first. Reads answer false from the first that doesn't fit.
class BitStream_t {
public:
    BitStream_t(const File_t& file, FilePos_t pos, std::uint32_t size)
        : mReader{.file = file, .memory = {}, .file_pos = pos},
          mBitsLeft(std::uint64_t{size} * 8),
          mIsUnreadable(!file.Holds(pos, size)) {}

    bool Take(unsigned width, std::uint32_t& value) {
        if (width > mBitsLeft) {
            mBitsLeft = 0;
            return false;
        }
        mBitsLeft -= width;
        if (mdb_fbitbuf_fetch(mReader, value, width) != Status_t::Ok) {
            mIsUnreadable = true;
            return false;
        }
        return true;
    }

    bool Take(bool& flag) {
        std::uint32_t bit = 0;
        const bool isThere = Take(1, bit);
        flag = bit != 0;
        return isThere;
    }

    // Tells a file that failed from a stream that ended.
    Status_t Status() const { return mIsUnreadable ? Status_t::Failure : Status_t::Ok; }

private:
    mdb_fbitbuf_tag_type mReader;
    std::uint64_t mBitsLeft;
    bool mIsUnreadable;
};

// How the differences of one coordinate are stored.
struct Coding_t {
    unsigned width = 0;
    bool hasFixedSign = false;
    bool isNegative = false;
};

struct ExtraBits_t {
    unsigned width = 0;  // 0: the stream has none
    bool isOptional = false;
};

// The start of a stream:
//
//     4 bits    size of a longitude difference, as an index
//     4         the same for latitudes
//     1 or 2    longitudes: 1 if all have one sign, which follows (1: negative)
//     1 or 2    the same for latitudes
//     1 or 5    with gcExtraBitsDescribed: 1 if there are extra values; then 1 if each has a bit
//               before it that says whether it is there, and 3 bits for their width less one
//     ...       the extra value of the first position
struct Header_t {
    Coding_t lon, lat;
    ExtraBits_t extra;
    std::uint32_t firstExtraValue = 0;
};

bool TakeCoding(BitStream_t& stream, std::uint32_t sizeIndex, Coding_t& coding) {
    static constexpr std::array<std::uint8_t, 16> dsz_tbl{2,  3,  4,  5,  6,  7,  8,  9,
                                                          10, 11, 13, 15, 17, 19, 21, 23};
    if (!stream.Take(coding.hasFixedSign)) {
        return false;
    }
    coding.width = dsz_tbl[sizeIndex] + (coding.hasFixedSign ? 0 : 1);
    return !coding.hasFixedSign || stream.Take(coding.isNegative);
}

bool TakeExtraBits(BitStream_t& stream, std::uint8_t flags, ExtraBits_t& extra) {
    bool isDescribed = false;
    if ((flags & dlt_flag::gcExtraBitsDescribed) != 0 && !stream.Take(isDescribed)) {
        return false;
    }
    if (!isDescribed) {
        extra.width = (flags & dlt_flag::gcOneExtraBit) != 0 ? 1 : 0;
        return true;
    }
    std::uint32_t widthLessOne = 0;
    if (!stream.Take(extra.isOptional) || !stream.Take(3, widthLessOne)) {
        return false;
    }
    extra.width = widthLessOne + 1;
    return true;
}

bool TakeExtraValue(BitStream_t& stream, const ExtraBits_t& extra, std::uint32_t& value) {
    bool isThere = true;
    if (extra.isOptional && !stream.Take(isThere)) {
        return false;
    }
    return stream.Take(isThere ? extra.width : 0, value);
}

bool TakeHeader(BitStream_t& stream, std::uint8_t flags, Header_t& header) {
    std::uint32_t sizes = 0;
    return stream.Take(8, sizes) && TakeCoding(stream, Bits(sizes, 0, 4), header.lon) &&
           TakeCoding(stream, Bits(sizes, 4, 4), header.lat) &&
           TakeExtraBits(stream, flags, header.extra) &&
           TakeExtraValue(stream, header.extra, header.firstExtraValue);
}

// Where signs vary, the lowest number of a field is an escape: it makes the next field reach
// further from 0 by the highest number.
inline bool get_dlt(BitStream_t& stream, const Coding_t& coding, std::int32_t& difference) {
    std::uint32_t field = 0;
    if (!stream.Take(coding.width, field)) {
        return false;
    }
    if (coding.hasFixedSign) {
        difference = static_cast<std::int32_t>(coding.isNegative ? -field : field);
        return true;
    }
    const std::uint32_t escape = 1u << (coding.width - 1);
    std::int32_t reserve = 0;
    while (field == escape) {
        reserve += static_cast<std::int32_t>(escape - 1);
        if (!stream.Take(coding.width, field)) {
            return false;
        }
    }
    const std::int32_t value = SignExtended(field, coding.width);
    difference = value < 0 ? value - reserve : value + reserve;
    return true;
}

// Leaves `position` as it was when the stream ends.
inline bool AddDifferences(BitStream_t& stream, const Header_t& header, unsigned rsltn,
                           scposn_type& position) {
    std::int32_t east = 0;
    std::int32_t north = 0;
    if (!get_dlt(stream, header.lon, east) || !get_dlt(stream, header.lat, north)) {
        return false;
    }
    position.lon += east << (cCoordinateBits - rsltn);
    position.lat += north << (cCoordinateBits - rsltn);
    return true;
}

// The lowest number of a field ends the stream.
bool get_er_dlt(BitStream_t& stream, unsigned erBits, std::int32_t& refinement) {
    std::uint32_t field = 0;
    if (!stream.Take(erBits + 1, field) || field == 1u << erBits) {
        return false;
    }
    refinement = SignExtended(field, erBits + 1) << (cLowBits - erBits);
    return true;
}

// The box around the positions of a shape. Longitudes are measured from its start, so that the
// 180° meridian doesn't matter.
class Bounds_t {
public:
    explicit Bounds_t(const scposn_type& start)
        : mStartLon(start.lon), mBox{start.lat, 0, start.lat, 0} {}

    void Add(const scposn_type& position) {
        const std::int32_t east = position.lon - mStartLon;
        mBox = {std::max(mBox.north, position.lat), std::max(mBox.east, east),
                std::min(mBox.south, position.lat), std::min(mBox.west, east)};
    }

    MDB_bbox_type Box() const {
        return {mBox.north, mBox.east + mStartLon, mBox.south, mBox.west + mStartLon};
    }

private:
    std::int32_t mStartLon;
    MDB_bbox_type mBox;
};

Status_t CheckBeforeDecoding(const BitStream_t& stream, const MDB_unpck_dlts_ws_type& ws) {
    return ws.rsltn == 0 || ws.rsltn > cCoordinateBits ? Status_t::Failure : stream.Status();
}

}  // namespace

MDB_bbox_type BoxAround(std::span<const scposn_type> points) {
    if (points.empty()) {
        return {};
    }
    Bounds_t bounds(points.front());
    for (const scposn_type& point : points) {
        bounds.Add(point);
    }
    return bounds.Box();
}

Status_t mdb_unpck_dlts(const File_t& file, MDB_unpck_dlts_ws_type& ws,
                        std::vector<scposn_type>* points) {
    BitStream_t stream(file, ws.stream_pos, ws.stream_size);
    ws.count = 0;
    if (points) {
        points->clear();
    }
    UNT_TRY(CheckBeforeDecoding(stream, ws));

    Header_t header;
    const bool hasHeader = TakeHeader(stream, ws.dlt_flags, header);
    const std::uint32_t keptBits = (ws.dlt_flags & dlt_flag::gcKeepExtraBits) != 0 ? ~0u : 0;
    ws.has_xbits = header.extra.width != 0;

    Bounds_t bounds(ws.start);
    scposn_type position = ws.start;
    std::uint32_t extraValue = header.firstExtraValue;
    for (;;) {
        ++ws.count;
        if (points) {
            const auto extra = static_cast<std::int32_t>(extraValue & keptBits);
            points->push_back({position.lat + extra, position.lon});
        }
        if (!hasHeader || !AddDifferences(stream, header, ws.rsltn, position)) {
            break;
        }
        if (ws.has_xbits) {
            position.lat &= -1 << cLowBits;
            if (!TakeExtraValue(stream, header.extra, extraValue)) {
                break;
            }
        }
        bounds.Add(position);
    }
    ws.bbox = bounds.Box();
    return stream.Status();
}

Status_t mdb_unpck_dlt_er_dlts_pl(const File_t& file, MDB_unpck_dlts_ws_type& ws,
                                  std::vector<scposn_type>& points) {
    BitStream_t stream(file, ws.stream_pos, ws.stream_size);
    ws.count = 0;
    UNT_TRY(CheckBeforeDecoding(stream, ws));

    Header_t header;
    if (TakeHeader(stream, ws.dlt_flags, header)) {
        while (ws.count < points.size() &&
               AddDifferences(stream, header, ws.rsltn, points[ws.count])) {
            ++ws.count;
        }
    }
    ws.has_xbits = header.extra.width != 0;
    ws.bbox = BoxAround(std::span(points).first(ws.count));
    return stream.Status();
}

Status_t mdb_unpck_nbit_er_dlts(const File_t& file, MDB_unpck_er_dlts_ws_type& ws,
                                std::vector<scposn_type>& points) {
    BitStream_t stream(file, ws.stream_pos, ws.stream_size);
    UNT_TRY(ws.er_bits > cLowBits ? Status_t::Failure : stream.Status());

    std::size_t count = 0;
    std::int32_t east = 0;
    std::int32_t north = 0;
    while (count < points.size() && get_er_dlt(stream, ws.er_bits, east) &&
           get_er_dlt(stream, ws.er_bits, north)) {
        points[count].lon += east;
        points[count].lat += north;
        ++count;
    }
    points.resize(count);
    ws.bbox = BoxAround(points);
    return stream.Status();
}

}  // namespace unt
