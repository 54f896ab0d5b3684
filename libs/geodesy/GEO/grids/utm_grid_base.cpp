/*
 * Assigns places to the zones and bands of UTM, converts them, and prepares grid lines for a map.
 * A box is first split at the equator and at the 180th meridian, then cut into bands and these
 * into zones. Each remaining piece becomes a cell with its range of coordinates, which goes to the
 * derived class's AddGridLines. That can call AddEastingLine and AddNorthingLine, which draw in
 * points and convert them to WGS84. ZoneNumber and ZoneEdges both hold the exceptions to the
 * regular zones and have to agree.
 */
#include "GEO/grids/utm_grid_base.h"

#include <algorithm>
#include <cmath>

#include "GEO/radians.h"

namespace geo {

namespace {

constexpr double cZoneWidth = 6;  // degrees
constexpr double cBandHeight = 8;
constexpr int cZones = 60;
constexpr int cFirstBand = -10;  // counted from the equator
constexpr int cLastBand = 9;
constexpr Semicircle_t cJustSouth = -107;  // a metre from the equator, which gets no line

bool IsNorthern(wchar_t letter) {
    return letter > L'M';
}

wchar_t BandLetter(int band) {
    // Band 0 begins at the equator and is N, the 13th letter without I; band -10 is C and band 9
    // is X.
    return UtmBase_t::GridLetter(band + 13);
}

// Some zones give way to a neighbour: on the west coast of Norway, and around Svalbard, where three
// of them have no room at all.
bool IsMissing(int zone, wchar_t letter) {
    return letter == L'X' && (zone == 32 || zone == 34 || zone == 36);
}

// In degrees, from west to east.
std::pair<double, double> ZoneEdges(int zone, wchar_t letter) {
    double west = (zone - 31) * cZoneWidth;
    double east = west + cZoneWidth;
    // Zone 31 then reaches from 0° to 3° and zone 32 from 3° to 12°.
    if (letter == L'V' && (zone == 31 || zone == 32)) {
        (zone == 31 ? east : west) = 3;
    }
    if (letter == L'X') {
        // The neighbours share the room of a missing zone: without 32, which would be 6° to 12°,
        // zone 31 ends at 9° and zone 33 begins there. The missing zones still get edges, so
        // callers have to skip them.
        west -= IsMissing(zone - 1, letter) ? cZoneWidth / 2 : 0;
        east += IsMissing(zone + 1, letter) ? cZoneWidth / 2 : 0;
    }
    return {west, east};
}

// Wide enough for 180° east.
std::int64_t Truncated(double degrees) {
    // 180° is 2147483648 semicircles, one more than a signed number of 32 bits holds.
    return static_cast<std::int64_t>(degrees * gcSemicirclesPerDegree);
}

constexpr int cSteps = 30;  // in which a line is drawn

// Leaves out what lies further outside of the cell than the margin, in radians.
class LineDrawer_t {
public:
    LineDrawer_t(const Box_t& box, double margin, const Datum_t& datum)
        : mWest(RadiansFromSemicircles(box.West()) - margin),
          mEast(RadiansFromSemicircles(box.East()) + margin),
          mDatum(datum) {}

    void Add(FloatPosition_t place) {
        // Has to come before the conversion, as the edges are in the grid's datum and the place is
        // in WGS84 afterwards. Latitudes are not tested.
        if (place.longitude < mWest || place.longitude > mEast) {
            return;
        }
        glo::Optional_t<double> noAltitude;
        mDatum.ConvertToWGS84(place, noAltitude);
        try {
            mLine.push_back(place.RadToSemi());
        } catch (const base::except::OutOfRange_t&) {  // the rest of the line is still good
        }
    }
    void Finish(const std::wstring& label, GridLines_t& lines) const {
        if (!mLine.empty()) {
            lines.emplace_back(mLine, label);
        }
    }

private:
    double mWest;
    double mEast;
    // A reference, so the datum has to outlive the drawer.
    const Datum_t& mDatum;
    Polyline_t mLine;
};

double Width(const Box_t& box) {
    return box.Width() / gcSemicirclesPerRadian;
}

}  // namespace

wchar_t UtmGridBase_t::ZoneLetter(double latitude) {
    // Written as a negation, so that NaN is refused as well.
    if (!(latitude >= Radians(mcMinLat) && latitude <= Radians(mcMaxLat))) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    // The cast cuts towards zero. Counting from the first band keeps the number positive, so that
    // it rounds down: -1° gives 9.875, then 9, and so band -1, which is M. Without this, it would
    // land in band 0.
    const int band = static_cast<int>(latitude / Radians(cBandHeight) - cFirstBand) + cFirstBand;
    return BandLetter(std::min(band, cLastBand));  // the last one is half as high again
}

int UtmGridBase_t::ZoneNumber(double longitude, wchar_t letter) {
    // -180° gives zone 1, but 180° gives 61 and is refused, so longitudes have to be wrapped
    // before.
    const int zone = static_cast<int>(longitude / Radians(cZoneWidth) + 31);
    if (zone < 1 || zone > cZones) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    if (letter == L'V' && zone == 31) {
        return longitude >= Radians(3) ? 32 : 31;
    }
    if (IsMissing(zone, letter)) {
        // In zone 32, places west of 9° go to zone 31 and the others to 33, just as ZoneEdges
        // divides them.
        return longitude < CentralMeridian(zone) ? zone - 1 : zone + 1;
    }
    return zone;
}

double UtmGridBase_t::CentralMeridian(int zone) {
    return Radians(cZoneWidth * zone - 183);
}

UtmCoords_t UtmGridBase_t::FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) {
    const wchar_t letter = ZoneLetter(place.latitude);
    const UtmCoords_t coords =
        FromLatLonGivenZone(place, spheroid, ZoneNumber(place.longitude, letter), letter);
    if (coords.easting < 0 || coords.northing < 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return coords;
}

UtmCoords_t UtmGridBase_t::FromLatLonGivenZone(const FloatPosition_t& place,
                                               const Spheroid_t& spheroid, int zone,
                                               wchar_t letter) {
    int x = 0;
    int y = 0;
    // Wrapping matters near 180°: seen from zone 60, whose meridian is 177°, a place at -179° lies
    // 4° east.
    TrueCoords(spheroid, mcK0,
               {place.latitude, WrapLongitude(place.longitude - CentralMeridian(zone))}, x, y);
    // South of the equator y is negative, and the false northing lifts it. The letter decides
    // about that, not the latitude, so a place on the equator can be given in either way.
    return {zone, letter, x + mcFalseEasting, IsNorthern(letter) ? y : y + mcFalseNorthing};
}

FloatPosition_t UtmGridBase_t::ToLatLon(const Spheroid_t& spheroid, wchar_t letter, int zone,
                                        double easting, double northing) {
    const double y = IsNorthern(letter) ? northing : northing - mcFalseNorthing;
    const FloatPosition_t place = LatDeltaLon(spheroid, mcK0, easting - mcFalseEasting, y);
    return {place.latitude, WrapLongitude(CentralMeridian(zone) + place.longitude)};
}

int UtmGridBase_t::CalculateSpacing(const Semidiff_t& distance) {
    // Looks for a step that is not below the wanted distance: 60 goes past 25 and 50 to 100, and
    // 240 goes past 100 to 250.
    const double wanted = std::floor(distance.Meters());
    int spacing = 25;  // 25, 50, 100, 250 ...
    for (; spacing < wanted; spacing *= 10) {
        for (const int factor : {2, 4}) {
            if (wanted < factor * spacing) {
                return factor * spacing;
            }
        }
    }
    return spacing;
}

GridLines_t UtmGridBase_t::LinesWithin(const Box_t& box, const Semidiff_t& distance,
                                       const Datum_t& datum) const {
    const int spacing = CalculateSpacing(distance);
    GridLines_t lines;
    // Lines that would be too far apart are not drawn at all, and the result is empty.
    if (spacing <= mcMaxSpacingMeters && !box.empty()) {
        AddBoxLines(spacing, box, datum, lines);
    }
    return lines;
}

void UtmGridBase_t::AddBoxLines(int spacing, const Box_t& box, const Datum_t& datum,
                                GridLines_t& lines) const {
    // Northings start anew at the equator, so no cell may cross it. Neither half meets this
    // condition again, which ends the recursion; each can still be split at the 180th meridian
    // below, into four parts at most.
    if (box.North() > 0 && box.South() < 0) {
        AddBoxLines(spacing, {box.NE(), {0, box.West()}}, datum, lines);
        AddBoxLines(spacing, {{cJustSouth, box.East()}, box.SW()}, datum, lines);
        return;
    }
    if (box.East() < box.West()) {
        if (box.East() != gcMinLon) {  // otherwise it ends at the meridian
            AddBoxLines(spacing, {box.NE(), {box.South(), gcMinLon + 1}}, datum, lines);
        }
        AddBoxLines(spacing, {{box.North(), gcMaxLon}, box.SW()}, datum, lines);
        return;
    }
    for (int band = cFirstBand; band <= cLastBand; ++band) {
        AddBandLines(band, spacing, box, datum, lines);
    }
}

void UtmGridBase_t::AddBandLines(int band, int spacing, const Box_t& box, const Datum_t& datum,
                                 GridLines_t& lines) const {
    const double top = band == cLastBand ? mcMaxLat : (band + 1) * cBandHeight;
    const auto north = std::min(Truncated(top), std::int64_t{box.North()});
    const auto south = std::max(Truncated(band * cBandHeight), std::int64_t{box.South()});
    // The box does not touch this band.
    if (north <= south) {
        return;
    }
    const wchar_t letter = BandLetter(band);
    for (int zone = 1; zone <= cZones; ++zone) {
        const auto [westEdge, eastEdge] = ZoneEdges(zone, letter);
        const auto west = std::max(Truncated(westEdge), std::int64_t{box.West()});
        // One semicircle less, so that neighbouring zones do not share their edge, and so that the
        // edge of zone 60 at 180° fits into 32 bits.
        const auto east = std::min(Truncated(eastEdge) - 1, std::int64_t{box.East()});
        if (IsMissing(zone, letter) || east <= west) {
            continue;
        }
        const Box_t part({static_cast<Semicircle_t>(north), static_cast<Semicircle_t>(east)},
                         {static_cast<Semicircle_t>(south), static_cast<Semicircle_t>(west)});
        AddGridLines(MakeCell(zone, letter, part, datum.spheroid), spacing, datum, lines);
    }
}

UtmGridBase_t::Cell_t UtmGridBase_t::MakeCell(int zone, wchar_t letter, const Box_t& box,
                                              const Spheroid_t& spheroid) {
    const auto corner = [&](Semicircle_t latitude, Semicircle_t longitude) {
        // Zone and letter are given, since a corner on the northern edge can already belong to the
        // next band, and the coordinates of one cell have to be comparable.
        return FromLatLonGivenZone(InRadians({latitude, longitude}), spheroid, zone, letter);
    };
    const UtmCoords_t ne = corner(box.North(), box.East());
    const UtmCoords_t nw = corner(box.North(), box.West());
    const UtmCoords_t se = corner(box.South(), box.East());
    const UtmCoords_t sw = corner(box.South(), box.West());
    return {zone,
            letter,
            box,
            std::min(sw.easting, nw.easting),
            std::max(se.easting, ne.easting),
            std::min(sw.northing, se.northing),
            std::max(nw.northing, ne.northing)};
}

void UtmGridBase_t::AddEastingLine(const Cell_t& cell, int easting, int fromNorthing,
                                   int toNorthing, const std::wstring& label, const Datum_t& datum,
                                   GridLines_t& lines) {
    if (toNorthing < fromNorthing) {
        return;
    }
    LineDrawer_t line(cell.box, Width(cell.box) / cSteps, datum);
    // Divided as doubles; whole numbers would lose the rest, and the last point would miss the end
    // of the line.
    const double step = static_cast<double>(toNorthing - fromNorthing) / cSteps;
    for (int i = 0; i <= cSteps; ++i) {
        line.Add(
            ToLatLon(datum.spheroid, cell.letter, cell.zone, easting, fromNorthing + i * step));
    }
    line.Finish(label, lines);
}

void UtmGridBase_t::AddNorthingLine(const Cell_t& cell, int northing, int fromEasting,
                                    int toEasting, const std::wstring& label, const Datum_t& datum,
                                    GridLines_t& lines) {
    // The central meridian has the false easting, so twice that is as far to the east of it as 0
    // is to the west.
    if (toEasting < fromEasting || fromEasting >= 2 * mcFalseEasting) {
        return;
    }
    // The eastings of a cell can reach beyond its box at some latitudes, so points are dropped at
    // the ends. The wider margin keeps those just outside, so that the line does not stop short of
    // the edge.
    LineDrawer_t line(cell.box, 2 * Width(cell.box) / cSteps, datum);
    const double step = static_cast<double>(toEasting - fromEasting) / cSteps;
    for (int i = 0; i <= cSteps; ++i) {
        line.Add(
            ToLatLon(datum.spheroid, cell.letter, cell.zone, fromEasting + i * step, northing));
    }
    line.Finish(label, lines);
}

}  // namespace geo
