#pragma once

#include <vector>

#include "UDB/tracks/track_line_point_block.h"

namespace udb {

// Older documents have no segments. Their lines, and so their tracks, are read but not written.
inline constexpr unsigned short gcFirstVersionWithTrackSegments = 155;

// The positions of one segment of a track, in blocks of at most 100. Every block but the first
// begins with the last position of the one before.
struct TrackLineSegment_t : std::vector<TrackLinePointBlock_t> {
    TrackLineSegment_t() = default;
    explicit TrackLineSegment_t(const geo::Polyline_t& polyline) {
        emplace_back(polyline);
    }  // one block
    static TrackLineSegment_t InBlocks(const geo::Polyline_t& positions);

    void CreatePointBlock() { emplace_back(); }
    void CreatePointBlock(const geo::Position_t& position) { emplace_back(position); }

    geo::Polyline_t Positions() const;  // each once

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;
};

// What a track is drawn with. In documents it is also the only place of its points' positions.
struct TrackLine_t : std::vector<TrackLineSegment_t> {
    geo::Polyline_t Positions() const;  // of all segments, each once

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;
};

}  // namespace udb
