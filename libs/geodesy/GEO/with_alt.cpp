/*
 * Converts positions, boxes and lines between the forms with and without altitude, and reads and
 * writes those with it. Going to the plain form drops altitudes, and coming back leaves them
 * unknown. The readers of positions and lines fill local objects first and assign the target only
 * if the stream has not failed. Boxes go through templates that serve both kinds of stream and get
 * the test for failure as a lambda, since each kind reports it in its own way.
 */
#include "GEO/with_alt.h"

#include "DOC/optional.h"
#include "GEO/impl/box_stream.h"

namespace geo {

Position_t::Position_t(const PositionWithAlt_t& position) : Position_t(position.Position()) {}

Box_t::Box_t(const BoxWithAlt_t& box) {
    // The corners of an empty box cannot be asked for, since NE() throws, so the new box just
    // keeps its default, empty state.
    if (!box.empty()) {
        *this = {box.NE().Position(), box.SW().Position()};
    }
}

Polyline_t::Polyline_t(const PolylineWithAlt_t& polyline) {
    mPoints.reserve(polyline.size());
    for (const PositionWithAlt_t& point : polyline) {
        mPoints.push_back(point.Position());
    }
}

BoxWithAlt_t::BoxWithAlt_t(const Box_t& box) {
    if (!box.empty()) {
        *this = {PositionWithAlt_t(box.NE()), PositionWithAlt_t(box.SW())};
    }
}

const BoxWithAlt_t& BoxWithAlt_t::Existing() const {
    if (mIsEmpty) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return *this;
}

PolylineWithAlt_t::PolylineWithAlt_t(const Polyline_t& polyline) {
    mPoints.reserve(polyline.size());
    for (const Position_t& point : polyline) {
        mPoints.emplace_back(point);
    }
}

bin::ostream& operator<<(bin::ostream& out, const PositionWithAlt_t& position) {
    // The altitude follows only if it is known, so a position takes 8 + 1 + 8 = 17 bytes with one
    // and 9 without.
    out << position.Position() << position.Altitude().IsKnown();
    return position.Altitude().IsKnown() ? out << position.Altitude().GetValue() : out;
}

bin::istream& operator>>(bin::istream& in, PositionWithAlt_t& position) {
    Position_t place;
    bool hasAltitude = false;
    double altitude = 0;
    in >> place >> hasAltitude;
    if (hasAltitude) {
        in >> altitude;
    }
    // When the data ends inside the altitude, the place read before it is dropped too, so the
    // caller never gets half a position.
    if (!in.fail()) {
        position = PositionWithAlt_t(
            place, hasAltitude ? glo::Optional_t<double>(altitude) : glo::Optional_t<double>());
    }
    return in;
}

doc::Output_t& operator<<(doc::Output_t& out, const PositionWithAlt_t& position) {
    return out << position.Position() << position.Altitude();
}

doc::Input_t& operator>>(doc::Input_t& in, PositionWithAlt_t& position) {
    Position_t place;
    glo::Optional_t<double> altitude;
    in >> place >> altitude;
    if (!in.Stream().fail()) {
        position = PositionWithAlt_t(place, altitude);
    }
    return in;
}

bin::ostream& operator<<(bin::ostream& out, const BoxWithAlt_t& box) {
    return impl::WriteBox(out, box);
}

bin::istream& operator>>(bin::istream& in, BoxWithAlt_t& box) {
    return impl::ReadBox<PositionWithAlt_t>(in, box, [&] { return in.fail(); });
}

doc::Output_t& operator<<(doc::Output_t& out, const BoxWithAlt_t& box) {
    return impl::WriteBox(out, box);
}

doc::Input_t& operator>>(doc::Input_t& in, BoxWithAlt_t& box) {
    return impl::ReadBox<PositionWithAlt_t>(in, box, [&] { return in.Stream().fail(); });
}

doc::Output_t& operator<<(doc::Output_t& out, const PolylineWithAlt_t& polyline) {
    out << bin::impl::StoredCount(polyline.size());
    for (const PositionWithAlt_t& point : polyline) {
        out << point;
    }
    return out;
}

doc::Input_t& operator>>(doc::Input_t& in, PolylineWithAlt_t& polyline) {
    PolylineWithAlt_t read;
    unsigned int count = 0;
    // The check for failure ends the loop at the first point that cannot be read, so a count
    // larger than the data does not keep it running.
    for (in >> count; count > 0 && !in.Stream().fail(); --count) {
        PositionWithAlt_t point;
        in >> point;
        read.push_back(point);
    }
    if (!in.Stream().fail()) {
        polyline = std::move(read);
    }
    return in;
}

}  // namespace geo
