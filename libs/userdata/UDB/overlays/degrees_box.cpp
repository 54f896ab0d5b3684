/*
 * Turns four edges in degrees and a rotation into a box and four corners in semicircles.
 * UpdatePosition unwraps the longitudes so that east is never below west, turns the corners on a
 * Mercator plane if needed, and only then wraps and truncates them to integers. The box is taken
 * from the corners while they are still unwrapped, because wrapped longitudes no longer tell which
 * side lies further east. Documents from version 138 on hold box and corners; for older ones Read
 * derives them.
 */
#include "UDB/overlays/degrees_box.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "UDB/impl/stored_box.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithCorners = 138;

// From geo::gcPi, as all stored corners were computed.
constexpr double cRadiansPerDegree = 0.017453292519943278;
constexpr double cDegreesPerRadian = 57.29577951308238;
constexpr double cQuarterPi = 0.7853981633974475;
constexpr double cHalfPi = 1.570796326794895;

constexpr double cPole = 90;
constexpr double cJustInsidePole = 89.9999999;  // the poles themselves have no Mercator ordinate
constexpr double cFullCircle = 360;
// A width from here on leaves no semicircle between its ends.
constexpr double cNearlyFullCircle = cFullCircle - 2 / geo::gcSemicirclesPerDegree;

// In degrees.
struct Place_t {
    double latitude;
    double longitude;
};

// The longitudes are unwrapped: the east edge never has the smaller number.
struct Edges_t {
    double north;
    double south;
    double east;
    double west;
};

bool IsFinite(const glo::Optional_t<double>& degrees) {
    return degrees.IsKnown() && std::isfinite(degrees.GetValue());
}

// From -180 to 180, both included. What lies there already keeps every bit.
double Wrapped(double longitude) {
    // 190 becomes -170. For 180 and -180 the quotient is a tie, which goes to the even 0, so both
    // stay as they are.
    return std::remainder(longitude, cFullCircle);
}

geo::Semicircle_t Truncated(double degrees, double least, double most) {
    // Clamping comes first, as converting a double that the integer type can't hold is undefined.
    // The cast drops the fraction: 10° is 119304647.1 semicircles and becomes 119304647.
    return static_cast<geo::Semicircle_t>(
        std::clamp(degrees * geo::gcSemicirclesPerDegree, least, most));
}

geo::Semicircle_t Latitude(double degrees) {
    return Truncated(degrees, geo::gcMinLat, geo::gcMaxLat);
}

// 180° is the last semicircle for an east edge, and the first for a west edge.
geo::Semicircle_t EastLongitude(double degrees) {
    return Truncated(Wrapped(degrees), geo::gcMinLon, geo::gcMaxLon);
}

geo::Semicircle_t WestLongitude(double degrees) {
    return Wrapped(degrees) == cFullCircle / 2 ? geo::gcMinLon : EastLongitude(degrees);
}

Edges_t Unwrapped(double north, double south, double east, double west) {
    Edges_t edges{std::clamp(north, -cPole, cPole), std::clamp(south, -cPole, cPole), Wrapped(east),
                  Wrapped(west)};
    // Asked of the edges as given, since wrapping hides full turns: 380.1 and 10.1 would end up 10
    // degrees apart instead of covering the earth. In the other branch, 170 to -170 becomes 170 to
    // 190.
    if (east - west >= cFullCircle) {
        edges.east = edges.west + cFullCircle;
    } else if (edges.east < edges.west) {
        edges.east += cFullCircle;
    }
    return edges;
}

// In degrees, the scale of the longitudes.
double MercatorOrdinate(double latitude) {
    const double inside = std::clamp(latitude, -cJustInsidePole, cJustInsidePole);
    return std::log(std::tan(inside * cRadiansPerDegree * 0.5 + cQuarterPi)) * cDegreesPerRadian;
}

// Projects the place, turns it about the centre of the edges and projects it back. The angle is
// negated for these formulas to turn counter-clockwise: at 90 a place due east of the centre moves
// due north of it. The longitude may leave the range of -180 to 180 and is wrapped later.
Place_t Rotated(const Place_t& place, const Edges_t& edges, double rotation) {
    const double centreX = (edges.east + edges.west) * 0.5;
    // The ordinate of the middle latitude, not the middle of the two ordinates.
    const double centreY = MercatorOrdinate((edges.north + edges.south) * 0.5);
    const double sine = std::sin(rotation * -cRadiansPerDegree);
    const double cosine = std::cos(rotation * -cRadiansPerDegree);

    const double x = place.longitude - centreX;
    const double y = MercatorOrdinate(place.latitude) - centreY;
    const double turnedY = y * cosine - x * sine + centreY;
    return {(2 * std::atan(std::exp(turnedY * cRadiansPerDegree)) - cHalfPi) * cDegreesPerRadian,
            y * sine + x * cosine + centreX};
}

geo::Box_t BoxAround(const std::array<Place_t, 4>& corners) {
    const auto [south, north] = std::ranges::minmax(corners, {}, &Place_t::latitude);
    const auto [west, east] = std::ranges::minmax(corners, {}, &Place_t::longitude);
    const double width = east.longitude - west.longitude;
    geo::Position_t northEast(Latitude(north.latitude), EastLongitude(east.longitude));
    geo::Position_t southWest(Latitude(south.latitude), WestLongitude(west.longitude));
    // The ends of a full circle would wrap to the same longitude and leave a box without width.
    if (width >= cNearlyFullCircle) {
        northEast.Lon(geo::gcMaxLon);
        southWest.Lon(geo::gcMinLon);
    } else if (width == 0) {
        // At 180° the two ends would otherwise be the last and the first semicircle, a box around
        // the whole earth.
        northEast.Lon(southWest.Lon());  // also on the 180° meridian
    }
    return {northEast, southWest};
}

}  // namespace

DegreesBox_t::DegreesBox_t(const Degrees_t& north, const Degrees_t& south, const Degrees_t& east,
                           const Degrees_t& west, const Degrees_t& rotation)
    : north(north), south(south), east(east), west(west), rotation(rotation) {
    UpdatePosition();
}

bool DegreesBox_t::HasAllEdges() const {
    return IsFinite(north) && IsFinite(south) && IsFinite(east) && IsFinite(west);
}

double DegreesBox_t::RotationOrZero() const {
    return IsFinite(rotation) ? rotation.GetValue() : 0;
}

void DegreesBox_t::UpdatePosition() {
    if (!HasAllEdges()) {
        box = {};
        northWest = northEast = southWest = southEast = {};
        return;
    }
    const Edges_t edges =
        Unwrapped(north.GetValue(), south.GetValue(), east.GetValue(), west.GetValue());
    std::array corners = {Place_t{edges.north, edges.west}, Place_t{edges.north, edges.east},
                          Place_t{edges.south, edges.west}, Place_t{edges.south, edges.east}};
    // Even a rotation of 0 goes through the projection, which pulls a pole to 89.9999999. Without
    // a rotation, and with north above south, the corners keep the exact degrees of the edges.
    if (IsFinite(rotation) || edges.south > edges.north) {
        for (Place_t& corner : corners) {
            corner = Rotated(corner, edges, RotationOrZero());
        }
    }
    const auto& [nw, ne, sw, se] = corners;
    northWest = {Latitude(nw.latitude), WestLongitude(nw.longitude)};
    northEast = {Latitude(ne.latitude), EastLongitude(ne.longitude)};
    southWest = {Latitude(sw.latitude), WestLongitude(sw.longitude)};
    southEast = {Latitude(se.latitude), EastLongitude(se.longitude)};
    box = BoxAround(corners);
}

void DegreesBox_t::Read(doc::Input_t& in) {
    DegreesBox_t read;
    in >> read.north >> read.south >> read.east >> read.west >> read.rotation;
    if (in.DataVersion() < cFirstVersionWithCorners) {
        read.UpdatePosition();
    } else {
        // Same order as in Write; nothing else marks which corner is which.
        for (auto* corner : {&read.northWest, &read.northEast, &read.southWest, &read.southEast}) {
            *corner = ReadStored<geo::Position_t, geo::PositionWithAlt_t>(in);
        }
        read.box = ReadStoredBox(in);
    }
    in.Deliver(read, *this);
}

void DegreesBox_t::Write(doc::Output_t& out) const {
    out << north << south << east << west << rotation;
    if (out.DataVersion() >= cFirstVersionWithCorners) {
        for (const geo::Position_t& corner : {northWest, northEast, southWest, southEast}) {
            WriteStored<geo::PositionWithAlt_t>(corner, out);
        }
        WriteStoredBox(box, out);
    }
}

}  // namespace udb
