/*
 * Cuts a run of positions into small blocks with a box each, and joins blocks and segments back
 * into plain positions. Neighbouring blocks share a position: InBlocks() puts that repeat in and
 * Positions() takes it out again. Writing demands a version with segments, while a whole line can
 * also be read from an older document, whose blocks then become a single segment.
 */
#include "UDB/tracks/track_line.h"

#include "DOC/list.h"

namespace udb {

namespace {

using Blocks_t = std::vector<TrackLinePointBlock_t>;
using Segments_t = std::vector<TrackLineSegment_t>;

// The repeat counts too: 250 positions make blocks of 100, 100 and 52.
constexpr std::size_t cBlockSize = 100;

}  // namespace

TrackLineSegment_t TrackLineSegment_t::InBlocks(const geo::Polyline_t& positions) {
    TrackLineSegment_t segment;
    // Makes back() valid from the start; no positions at all give one empty block.
    segment.CreatePointBlock();
    for (const geo::Position_t& position : positions) {
        if (segment.back().points.size() == cBlockSize) {
            const geo::Position_t last = segment.back().points.back();
            segment.CreatePointBlock(last);
        }
        segment.back().points.push_back(position);
    }
    // Only now, since adding to a block's points leaves its box as it was.
    for (TrackLinePointBlock_t& block : segment) {
        block.box = geo::Box_t(block.points);
    }
    return segment;
}

geo::Polyline_t TrackLineSegment_t::Positions() const {
    geo::Polyline_t positions;
    for (const TrackLinePointBlock_t& block : *this) {
        // An empty block has no repeat to step over, and begin() + 1 would pass its end.
        const bool hasRepeat = !positions.empty() && !block.points.empty();
        positions.insert(positions.end(), block.points.begin() + hasRepeat, block.points.end());
    }
    return positions;
}

void TrackLineSegment_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcFirstVersionWithTrackSegments);
    in >> static_cast<Blocks_t&>(*this);
}

void TrackLineSegment_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcFirstVersionWithTrackSegments);
    out << static_cast<const Blocks_t&>(*this);
}

geo::Polyline_t TrackLine_t::Positions() const {
    geo::Polyline_t positions;
    for (const TrackLineSegment_t& segment : *this) {
        positions += segment.Positions();
    }
    return positions;
}

void TrackLine_t::Read(doc::Input_t& in) {
    if (in.DataVersion() >= gcFirstVersionWithTrackSegments) {
        in >> static_cast<Segments_t&>(*this);
        return;
    }
    TrackLine_t read;
    in >> static_cast<Blocks_t&>(read.emplace_back());
    in.Deliver(std::move(read), *this);
}

void TrackLine_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcFirstVersionWithTrackSegments);
    out << static_cast<const Segments_t&>(*this);
}

}  // namespace udb
