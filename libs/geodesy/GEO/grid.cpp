#include "GEO/grid.h"

#include <cmath>

#include "GEO/box.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr double cPole = Radians(90) + 1e-9;  // less than a centimetre further, for rounding

}  // namespace

PosDescriptor_t Grid_t::PosToDesc(const Position_t& position, glo::Optional_t<double> altitude,
                                  const Datum_t& datum) const {
    const FloatPosition_t place = InDatum(position, altitude, datum);
    return {Write(place, datum), altitude};
}

std::pair<Position_t, glo::Optional_t<double>> Grid_t::DescToPos(const PosDescriptor_t& descriptor,
                                                                 glo::Optional_t<double> altitude,
                                                                 const Datum_t& datum) const {
    FloatPosition_t place = Read(descriptor.text, datum);
    // A number with a digit too many can lead round the earth, to a place that looks right.
    if (!(std::abs(place.latitude) <= cPole)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    datum.ConvertToWGS84(place, altitude);
    return {place.RadToSemi(), altitude};
}

FloatPosition_t Grid_t::InDatum(const Position_t& position, glo::Optional_t<double>& altitude,
                                const Datum_t& datum) {
    FloatPosition_t place = InRadians(position);
    datum.ConvertFromWGS84(place, altitude);
    if (!std::isfinite(place.latitude) || !std::isfinite(place.longitude)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return place;
}

// The shift at its centre serves the whole box: only where that is too large to see a shift does it
// vary. One that reaches around the earth stays as it is, so that its edges don't pass each other.
Box_t Grid_t::InDatum(const Box_t& box, const Datum_t& datum) {
    constexpr std::uint32_t cHalfTurn = 1u << 31;
    if (box.empty() || box.Width() >= cHalfTurn || datum.id == Datums_t::WGS84) {
        return box;
    }
    glo::Optional_t<double> noAltitude;
    return {InDatum(box.Center(), noAltitude, datum).RadToSemi(), Semidiff_t((box.Width() + 1) / 2),
            Semidiff_t((box.Height() + 1) / 2)};
}

std::wstring Grid_t::PosToLatDesc(const Position_t&, const Datum_t&) const {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

std::wstring Grid_t::PosToLonDesc(const Position_t&, const Datum_t&) const {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

GridLines_t Grid_t::GridLines(const Box_t&, const Semidiff_t&, const Datum_t&) const {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

Position_t::Position_t(const PosDescriptor_t& descriptor, const Datum_t& datum, const Grid_t& grid)
    : Position_t(grid.DescToPos(descriptor, {}, datum).first) {}

PosDescriptor_t Position_t::Descriptor(const Datum_t& datum, const Grid_t& grid) const {
    return grid.PosToDesc(*this, {}, datum);
}

}  // namespace geo
