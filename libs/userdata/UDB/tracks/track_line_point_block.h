#pragma once

#include "DOC/fwd.h"
#include "GEO/box.h"
#include "GEO/polyline.h"

namespace udb {

// A piece of the line that a track is drawn with, and the box around it.
struct TrackLinePointBlock_t {
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    geo::Box_t box;
    geo::Polyline_t points;
};

}  // namespace udb
