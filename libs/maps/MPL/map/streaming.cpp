/*
 * Writes and reads positions, boxes and areas in binary form, with the operators for larger
 * records built on those for smaller ones. Fields must be read in the order in which they were
 * written, as nothing in the stream marks them.
 */
#include "MPL/map/streaming.h"

#include <utility>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "base/except.h"

namespace bin {

ostream& operator<<(ostream& out, const scposn_type& position) {
    return out << position.lat << position.lon;
}

istream& operator>>(istream& in, scposn_type& position) {
    return in >> position.lat >> position.lon;
}

ostream& operator<<(ostream& out, const unt::MDB_bbox_type& box) {
    return out << box.NE() << box.SW();
}

istream& operator>>(istream& in, unt::MDB_bbox_type& box) {
    return in >> box.north >> box.east >> box.south >> box.west;
}

ostream& operator<<(ostream& out, const std::vector<scposn_type>& positions) {
    // Checked before anything is written, so a list that is too long leaves no partial record.
    if (!std::in_range<std::uint32_t>(positions.size())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    out << static_cast<std::uint32_t>(positions.size());
    for (const scposn_type& position : positions) {
        out << position;
    }
    return out;
}

istream& operator>>(istream& in, std::vector<scposn_type>& positions) {
    std::uint32_t count = 0;
    in >> count;
    // If the count promises more than the stream holds, the first failed read ends the loop and
    // the positions before it stay.
    for (scposn_type position{}; count > 0 && !(in >> position).fail(); --count) {
        positions.push_back(position);
    }
    return in;
}

ostream& operator<<(ostream& out, const unt::mdb_ual_type_tag& area) {
    return out << area.type << area.subtype << area.feature_ref << area.label_ref << area.bbox
               << area.points;
}

istream& operator>>(istream& in, unt::mdb_ual_type_tag& area) {
    unt::mdb_ual_type_tag read;
    in >> read.type >> read.subtype >> read.feature_ref >> read.label_ref >> area.bbox >>
        area.points;
    if (!in.fail()) {
        read.bbox = area.bbox;
        read.points = std::move(area.points);
        // Replacing the whole record resets the fields that the stream doesn't carry.
        area = std::move(read);
    }
    return in;
}

}  // namespace bin
