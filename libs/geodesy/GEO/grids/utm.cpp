/*
 * Writes and reads UTM coordinates as text and labels the lines of the grid. The conversions come
 * from UtmGridBase_t. For grid lines, GridLines brings the box into the datum and hands it to
 * LinesWithin, which cuts it into cells and calls AddGridLines back for each of them.
 */
#include "GEO/grids/utm.h"

#include "GEO/grids/fields.h"
#include "GEO/radians.h"

namespace geo {

double Utm_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const auto [latitude, longitude] = InRadians(position);
    const int zone = ZoneNumber(longitude, ZoneLetter(latitude));
    return UtmConvergence(longitude - CentralMeridian(zone), latitude, datum.spheroid);
}

GridLines_t Utm_t::GridLines(const Box_t& box, const Semidiff_t& spacing,
                             const Datum_t& datum) const {
    return LinesWithin(InDatum(box, datum), spacing, datum);
}

void Utm_t::AddGridLines(const Cell_t& cell, int spacing, const Datum_t& datum,
                         GridLines_t& lines) const {
    const std::wstring zone = std::to_wstring(cell.zone) + L" ";
    const std::wstring band = zone + cell.letter + L" ";
    for (int easting = FirstMultiple(spacing, cell.minEasting); easting <= cell.maxEasting;
         easting += spacing) {
        // An easting means the same in all bands of a zone, so its label goes without the letter:
        // "31 448000", but "31 U 5411000" for a northing.
        AddEastingLine(cell, easting, cell.minNorthing, cell.maxNorthing,
                       zone + std::to_wstring(easting), datum, lines);
    }
    // Starts one metre above the lower edge, so a line right on it is left out. In a cell that
    // begins at the equator, northing 0 gets no line.
    for (int northing = FirstMultiple(spacing, cell.minNorthing + 1); northing <= cell.maxNorthing;
         northing += spacing) {
        AddNorthingLine(cell, northing, cell.minEasting, cell.maxEasting,
                        band + std::to_wstring(northing), datum, lines);
    }
}

std::wstring Utm_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const UtmCoords_t coords = FromLatLon(place, datum.spheroid);
    return std::to_wstring(coords.zone) + L" " + coords.letter + L" " +
           std::to_wstring(coords.easting) + L" " + std::to_wstring(coords.northing);
}

FloatPosition_t Utm_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    const int zone = fields.Integer("IDS_GEO_169");
    if (zone < 1 || zone > 60) {
        impl::Refuse("IDS_GEO_202");
    }
    const std::wstring band = fields.Word("IDS_GEO_171");
    if (band.size() != 1) {
        impl::Refuse("IDS_GEO_203");
    }
    // Compares strings, which works because the length is known to be 1 by now; "CC" would lie
    // between the two as well.
    if (band < L"C" || band > L"X") {
        impl::Refuse("IDS_GEO_204");
    }
    const double easting = fields.First();
    const double northing = fields.Second();
    return ToLatLon(datum.spheroid, band.front(), zone, easting, northing);
}

const Utm_t& Utm() {
    // Made at the first call and never destroyed, so that it can still be used while other static
    // objects are being destroyed at exit.
    static const auto& grid = *new Utm_t;
    return grid;
}

}  // namespace geo
