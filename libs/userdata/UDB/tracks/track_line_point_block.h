#pragma once

#include "DOC/fwd.h"
#include "GEO/box.h"
#include "GEO/polyline.h"

namespace udb {

// A piece of the line that a track is drawn with, and the box around it.
struct TrackLinePointBlock_t {
    TrackLinePointBlock_t() = default;
    explicit TrackLinePointBlock_t(const geo::Polyline_t& points) : box(points), points(points) {}
    // A block that begins with this position. Its box stays empty: more positions are to come.
    explicit TrackLinePointBlock_t(const geo::Position_t& first) { points.push_back(first); }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    geo::Box_t box;
    geo::Polyline_t points;
};

}  // namespace udb
