/*
 * Turns places and boxes into contours on a flat plane, and contours back into rings. On the way
 * in, semicircles become doubles with longitude as x, and what is known to cross the 180° meridian
 * is split there, so that the plane needs no wrapping. The base class then does the set operations
 * and point tests. On the way out, RingOf closes each contour and brings its vertices back to
 * whole semicircles.
 */
#include "GEO/region.h"

#include <algorithm>
#include <limits>

namespace geo {

namespace {

using Vertices_t = std::vector<gpc_vertex>;

// A double, because a longitude moved by a turn leaves the range of an int: -170° becomes 190°.
constexpr double cFullCircle = base::location::gcSemisRange;

void Add(glo::RegionBase_t& region, Vertices_t vertices) {
    if (vertices.size() > static_cast<std::size_t>(std::numeric_limits<int>::max())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    region.AddContour({static_cast<int>(vertices.size()), vertices.data()});
}

void AddRectangle(glo::RegionBase_t& region, const BoundingBox_t& box) {
    const double north = box.north;
    const double east = box.east;
    const double south = box.south;
    const double west = box.west;
    Add(region, {{east, north}, {east, south}, {west, south}, {west, north}});
}

// An empty ring has no front and stays empty. A ring that is closed already gets its first vertex
// once more.
void Close(Vertices_t& ring) {
    if (!ring.empty()) {
        ring.push_back(ring.front());
    }
}

// The ring with its longitudes moved by a function.
template <typename Longitude>
void AddRing(glo::RegionBase_t& region, const Polyline_t& ring, Longitude longitude) {
    Vertices_t vertices;
    vertices.reserve(ring.size() + 1);
    for (const Position_t& point : ring) {
        vertices.push_back({longitude(point.Lon()), static_cast<double>(point.Lat())});
    }
    Close(vertices);
    Add(region, std::move(vertices));
}

// Made on first use and never destroyed, so it can still serve while other statics are being torn
// down.
const glo::RegionBase_t& World() {
    static const auto& world = *new Region_t(Box_t({gcMaxLat, gcMaxLon}, {gcMinLat, gcMinLon}));
    return world;
}

// Clamps before the cast, since casting a double that the integer cannot hold is undefined. The
// cast drops fractions, which clipping can produce where edges cross.
scposn_type PlaceOf(const gpc_vertex& vertex) {
    return {static_cast<Semicircle_t>(std::clamp<double>(vertex.y, gcMinLat, gcMaxLat)),
            static_cast<Semicircle_t>(std::clamp<double>(vertex.x, gcMinLon, gcMaxLon))};
}

std::vector<scposn_type> RingOf(const gpc_vertex_list& contour) {
    std::vector<scposn_type> ring;
    ring.reserve(contour.count + 1);
    std::transform(contour.vertices, contour.vertices + contour.count, std::back_inserter(ring),
                   PlaceOf);
    if (!ring.empty()) {
        ring.push_back(ring.front());
    }
    return ring;
}

}  // namespace

Region_t::Region_t(const Box_t& box) {
    if (box.empty()) {
        return;
    }
    BoundingBox_t west(box);
    // An east edge below the west edge means that the box crosses the meridian. From 170° to
    // -170°, `east` takes -180° to -170° and `west` keeps 170° to 180°: the names tell the side of
    // the meridian.
    if (west.east < west.west) {
        BoundingBox_t east(box);
        east.west = gcMinLon;
        AddRectangle(*this, east);
        west.east = gcMaxLon;
    }
    AddRectangle(*this, west);
}

Region_t::Region_t(const std::vector<scposn_type>& ring) {
    Vertices_t vertices;
    vertices.reserve(ring.size() + 1);
    for (const scposn_type& point : ring) {
        vertices.push_back({static_cast<double>(point.lon), static_cast<double>(point.lat)});
    }
    Close(vertices);
    Add(*this, std::move(vertices));
}

void Region_t::AddContour(const Polyline_t& ring, const Box_t& box) {
    if (box.empty() || box.East() >= box.West()) {
        AddRing(*this, ring, [](Semicircle_t longitude) { return double(longitude); });
        return;
    }
    // Once with all of it east of the meridian and once west, each beyond the edge of the world on
    // its other side, which is then cut off.
    AddRing(*this, ring, [&](Semicircle_t longitude) {
        // With a box from 170° to -170°, the point at -170° moves to 190° and the one at 170°
        // stays, so the ring spans 170° to 190° in one piece.
        return longitude < box.West() ? longitude + cFullCircle : longitude;
    });
    AddRing(*this, ring, [&](Semicircle_t longitude) {
        return longitude > box.East() ? longitude - cFullCircle : longitude;
    });
    // The copies span 170° to 190° and -190° to -170°; this leaves 170° to 180° and -180° to
    // -170°. It clips the whole region, contours of earlier calls included.
    Intersect(World());
}

Box_t Region_t::CalculateBoundingBox() const {
    Box_t box;
    for (const gpc_vertex_list& contour : *this) {
        const auto ring = RingOf(contour);
        if (ring.empty()) {
            // Without vertices, minmax_element would give end iterators, which must not be
            // dereferenced.
            continue;
        }
        const auto [south, north] = std::minmax_element(
            ring.begin(), ring.end(), [](auto& a, auto& b) { return a.lat < b.lat; });
        const auto [west, east] = std::minmax_element(
            ring.begin(), ring.end(), [](auto& a, auto& b) { return a.lon < b.lon; });
        box = box.Union(Box_t({north->lat, east->lon}, {south->lat, west->lon}));
    }
    return box;
}

bool Region_t::Contains(const Position_t& position) const {
    return RegionBase_t::Contains(
        {static_cast<double>(position.Lon()), static_cast<double>(position.Lat())});
}

bool Region_t::Contains(const Box_t& box) const {
    return Contains(box.NE()) && Contains(box.SW()) &&
           Contains(Position_t(box.North(), box.West())) &&
           Contains(Position_t(box.South(), box.East()));
}

bool Region_t::BoxIntersectsRegion(const Box_t& box) const {
    // The box becomes a region first, so one that crosses the meridian is cut there too and both
    // of its parts are compared.
    return !(*this & Region_t(box)).IsNull();
}

std::vector<std::pair<Polyline_t, bool>> Region_t::CreatePolylineList() const {
    std::vector<std::pair<Polyline_t, bool>> list;
    for (auto contour = begin(); contour != end(); ++contour) {
        const auto ring = RingOf(*contour);
        list.emplace_back(Polyline_t(ring.begin(), ring.end()), contour.Positive());
    }
    return list;
}

std::vector<std::vector<scposn_type>> Region_t::CreateMdbPolylineList() const {
    std::vector<std::vector<scposn_type>> list;
    for (const gpc_vertex_list& contour : *this) {
        list.push_back(RingOf(contour));
    }
    return list;
}

}  // namespace geo
