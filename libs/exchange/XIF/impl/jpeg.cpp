/*
 * Splices the EXIF block of a rewritten copy into the original bytes of a JPEG, so that the
 * library's other changes never reach the file. Both files are cut into segments up to the first
 * picture, and the block, or the empty place where it belongs, is looked up in each. The range
 * found in the original is then replaced by that of the copy, unless this would shift pictures
 * that an index in front of it points to.
 */
#include "XIF/impl/jpeg.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace xif::impl {

namespace {

using namespace std::string_view_literals;

// A segment is a marker, the length of what follows the marker (big-endian), and the content.
constexpr std::size_t cMarkerSize = 2;
constexpr std::size_t cLengthSize = 2;

constexpr char cStartOfPicture = '\xDA';
constexpr char cEndOfPicture = '\xD9';
constexpr char cJfifBlock = '\xE0';
constexpr char cExifBlock = '\xE1';
constexpr char cIndexOfPictures = '\xE2';

struct Segment_t {
    bool Is(char wantedMarker, std::string_view name) const {
        return marker == wantedMarker && content.starts_with(name);
    }
    bool IsExif() const { return Is(cExifBlock, "Exif\0\0"sv); }
    std::size_t End() const { return start + size; }

    char marker;
    std::size_t start;
    std::size_t size;
    std::string_view content;
};

// Those before the first picture. There may be other bytes between them.
std::vector<Segment_t> SegmentsOf(std::string_view jpeg) {
    std::vector<Segment_t> segments;
    for (std::size_t next = cMarkerSize;;) {
        // A marker may have several filling 0xFF bytes before it. The last of them counts as the
        // start of the segment, hence marker - 1 below.
        const std::size_t marker = jpeg.find_first_not_of('\xFF', jpeg.find('\xFF', next));
        if (marker == jpeg.npos || jpeg[marker] == cStartOfPicture ||
            jpeg[marker] == cEndOfPicture || jpeg.size() - marker <= cLengthSize) {
            return segments;
        }
        // The length counts its own two bytes but not the marker: 00 0A means 8 bytes of content
        // and a segment of 12 bytes.
        const std::size_t length = static_cast<unsigned char>(jpeg[marker + 1]) << 8 |
                                   static_cast<unsigned char>(jpeg[marker + 2]);
        if (length < cLengthSize || length >= jpeg.size() - marker) {
            throw std::runtime_error("a segment is longer than the file");
        }
        segments.push_back({jpeg[marker], marker - 1, cMarkerSize + length,
                            jpeg.substr(marker + 1 + cLengthSize, length - cLengthSize)});
        next = segments.back().End();
    }
}

// Where the EXIF block stands, or belongs: then it is empty.
Segment_t PlaceOfExif(const std::vector<Segment_t>& segments) {
    const auto exif = std::ranges::find_if(segments, &Segment_t::IsExif);
    if (exif != segments.end()) {
        return *exif;
    }
    // A new block goes behind the leading JFIF segments, or straight behind the two bytes that
    // open the file if there are none.
    std::size_t start = cMarkerSize;
    for (const Segment_t& segment : segments) {
        if (segment.marker != cJfifBlock) {
            break;
        }
        start = segment.End();
    }
    return {cExifBlock, start, 0, {}};
}

}  // namespace

std::string WithExifBlockOf(std::string_view copy, const std::string& jpeg) {
    const Segment_t written = PlaceOfExif(SegmentsOf(copy));
    const std::vector<Segment_t> segments = SegmentsOf(jpeg);
    const Segment_t old = PlaceOfExif(segments);
    const bool hasIndexBefore = std::ranges::any_of(segments, [&](const Segment_t& segment) {
        return segment.start < old.start && segment.Is(cIndexOfPictures, "MPF\0"sv);
    });
    // A block of the same size moves nothing, so the distances in the index still hold.
    if (hasIndexBefore && written.size != old.size) {
        throw std::runtime_error("further pictures would not be found any more");
    }
    std::string result = jpeg;
    return result.replace(old.start, old.size, copy.substr(written.start, written.size));
}

}  // namespace xif::impl
