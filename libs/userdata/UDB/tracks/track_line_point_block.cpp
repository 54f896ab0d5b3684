/*
 * Stores a block as its box and then its points, an order that reading and writing share.
 */
#include "UDB/tracks/track_line_point_block.h"

#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

void TrackLinePointBlock_t::Read(doc::Input_t& in) {
    TrackLinePointBlock_t read;
    in >> read.box >> read.points;
    in.Deliver(std::move(read), *this);
}

void TrackLinePointBlock_t::Write(doc::Output_t& out) const {
    out << box << points;
}

}  // namespace udb
