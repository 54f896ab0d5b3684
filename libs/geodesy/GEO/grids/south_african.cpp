/*
 * Writes and reads coordinates that count west from a zone's meridian and south from the equator.
 * The projection works with eastings and northings, so both signs are turned on the way out and
 * again on the way in. Writing picks the zone from the longitude, while reading takes it from the
 * text and checks nothing but its range.
 */
#include "GEO/grids/south_african.h"

#include <cmath>

#include "GEO/grids/fields.h"
#include "GEO/grids/meridian_grid.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr int cFirstZone = 15;
constexpr int cLastZone = 33;

// A zone has the number of its meridian. Even ones are never written, but they can be read.
impl::MeridianGrid_t Projection(int zone) {
    return {static_cast<double>(zone), 1, 0, 0};
}

int ZoneOf(double longitude) {
    // The cast cuts off the fraction, and an even degree moves up to the odd meridian east of it:
    // 28.5° gives 28 and then 29, and 29.7° stays at 29. Thus longitudes from 14° to just below
    // 34° find a zone.
    const int degrees = static_cast<int>(longitude * gcDegreesPerRadian);
    const int zone = degrees % 2 == 0 ? degrees + 1 : degrees;
    if (zone < cFirstZone || zone > cLastZone) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return zone;
}

// A letter and its number, without a blank between them.
double ReadMarked(impl::Fields_t& fields, wchar_t mark, const char* missing,
                  const char* otherMark) {
    const std::wstring field = fields.Word(missing);
    if (field[0] != mark && field[0] != mark + (L'a' - L'A')) {
        impl::Refuse(otherMark);
    }
    impl::Fields_t number(field.substr(1));
    const double value = number.Number(missing);
    number.RefuseGroups(number.WholeDigits());
    return value;
}

}  // namespace

double SouthAfrican_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    return Projection(ZoneOf(position.LonRadians())).Convergence(position, datum);
}

std::wstring SouthAfrican_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const int zone = ZoneOf(place.longitude);
    const auto [easting, northing] = Projection(zone).FromLatLon(place, datum.spheroid);
    // The number after X counts southwards and has no sign, so places north of the equator are
    // refused.
    if (northing > 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    // The minus sign takes one of the seven places: an easting of -12345 becomes "0012345", and
    // 12345 becomes "-012345".
    const std::wstring westing =
        easting > 0 ? L"-" + impl::Fixed(easting, 0, 6) : impl::Fixed(-easting, 0, 7);
    return std::to_wstring(zone) + L" Y" + westing + L" X" + std::to_wstring(-northing);
}

FloatPosition_t SouthAfrican_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    const int zone = fields.Integer("IDS_GEO_148");
    if (zone < cFirstZone || zone > cLastZone) {
        impl::Refuse("IDS_GEO_266");
    }
    const double westing = ReadMarked(fields, L'Y', "IDS_GEO_150", "IDS_GEO_269");
    if (std::abs(westing) > 999999) {
        impl::Refuse("IDS_GEO_267");
    }
    const double southing = ReadMarked(fields, L'X', "IDS_GEO_152", "IDS_GEO_270");
    fields.RefuseGroups(fields.WholeDigits());
    // Tested before the upper limit, so that a negative number gets a message of its own.
    if (southing < 0) {
        impl::Refuse("IDS_GEO_153");
    }
    if (southing > 9999999) {
        impl::Refuse("IDS_GEO_268");
    }
    return Projection(zone).ToLatLon(datum.spheroid, -westing, -southing);
}

}  // namespace geo
