#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "GEO/line.h"
#include "GEO/qmap_id.h"
#include "GLO/optional.h"
#include "MPL/map/map.h"
#include "UNT/nearest/address/nearest_address.h"

namespace map {

// Finds what lies nearest to a place, in several maps at once:
//
//     const Nearest_t nearest({position, radius}, {{map}}, unt::gcFullResolution);
//     for (const Nearest_t::NearestPoint_t& point : nearest.NearestPointList({}, {}, 25)) {
//         Show(point.name, point.distance);
//     }
//
// A map that is closed or has nothing there adds nothing; one that can't be read throws
// mpl::MdbException_t. Distances are semicircles along the ground. Heights and depths are metres.
class Nearest_t {
public:
    using Metres_t = glo::Optional_t<double>;

    struct MapInfo_t {
        mpl::Map_t map;
        // The region of the product whose clip areas bound the map, if it has any.
        std::uint32_t clipRegion = unt::gcNone;
        // What to look for in the map. Of a base map below detailed ones no lines, or a crossing
        // that it draws roughly may count as the nearest.
        bool areas = true;
        bool lines = true;
        bool points = true;
    };

    // Which feature of which map it is.
    struct FeatureInfo_t {
        static constexpr MDB_qmap_id_type cNoKey = {0xFFFFFFFF, 0xFFFFFFFF, 0xFF,   0xFF,
                                                    0xFF,       0xFF,       0xFFFF, 0xFFFF};

        std::uint32_t index = unt::gcNone;
        glo::Optional_t<mpl::Map_t> map;  // known in all that was found, which keeps it open
        std::uint32_t clipRegion = unt::gcNone;
        std::uint16_t type = 0;
        std::uint8_t subtype = 0;
        MDB_qmap_id_type key = cNoKey;  // for user data
    };

    struct NearestPoint_t {
        std::wstring name;
        std::uint32_t distance = 0;
        mpl::Point_t point;
        Metres_t height, depth;
        FeatureInfo_t info;

        bool operator==(const NearestPoint_t& other) const {
            return name == other.name && point.posn == other.point.posn;
        }
    };

    struct NearestLine_t {
        std::wstring name;  // with an address, that
        geo::Position_t position;
        std::uint32_t distance = 0;
        Metres_t height, depth;
        FeatureInfo_t info;
        mpl::Line_t line;
        unt::MDB_nrst_linfo_type lineInfo;

        // Only with an address.
        std::wstring street;
        glo::Optional_t<unt::MDB_nrst_adr_tag_type> address;

        bool IsAddress() const { return address.IsKnown(); }
    };

    struct NearestArea_t {
        std::wstring name;
        Metres_t height, depth;
        FeatureInfo_t info;
        mpl::Area_t area;
    };

    struct NearestIntersection_t {
        std::vector<std::wstring> streets;  // all different
        geo::Position_t position;
        std::uint32_t distance = 0;
        FeatureInfo_t info;               // of the first road
        glo::Optional_t<bool> isAtStart;  // or at its end; unknown when it goes on
        std::wstring name;                // the streets, joined
    };
    using Intersection_t = glo::Optional_t<NearestIntersection_t>;

    // The resolution, in bits of a coordinate, is that at which the maps are asked.
    Nearest_t(const geo::Circle_t& circle, std::vector<MapInfo_t> maps, std::uint8_t resolution)
        : mCircle(circle), mMaps(std::move(maps)), mResolution(resolution) {}

    // Points whose names contain `name`, the nearer ones first, but not in strict order. The search
    // ends one ring after `most` were found, so there may be more. The radius must be below half a
    // turn.
    std::vector<NearestPoint_t> NearestPointList(const mpl::Filter_t& types,
                                                 const std::wstring& name,
                                                 std::uint16_t most) const;
    // The nearest line of each name; addresses, where a road has them and they are wanted.
    std::vector<NearestLine_t> NearestLineList(bool withAddresses,
                                               const mpl::Filter_t& types) const;
    // Without a result the name is empty.
    NearestPoint_t NearestPoint(const mpl::Filter_t& types, const std::wstring& name) const;
    NearestLine_t NearestLine(bool withAddresses) const;

    // The named areas around the centre, from the topmost to the lowest. The filter must be
    // inclusive or empty. An area of the public land survey that a map cuts off goes on as far as
    // the neighbouring map has it.
    std::vector<NearestArea_t> NearestAreaList(const mpl::Filter_t& types) const;

    // The road crossing that is nearest to the centre, in whichever map it lies.
    Intersection_t NearestIntersection() const;
    // For a traveller on a road: the crossing near `position`, named first for the road that
    // crosses most squarely. The heading is in degrees.
    Intersection_t NearestIntersection(const NearestLine_t& road, const geo::Position_t& position,
                                       double heading) const;

private:
    // Asked about each crossing that would count. May change the order of its roads.
    using AcceptCrossing_t = std::function<bool(const mpl::Map_t&, unt::MDB_nrst_xinfo_type&)>;

    Intersection_t FindIntersection(const geo::Position_t& position, std::uint64_t radius,
                                    const AcceptCrossing_t& accepts) const;

    void AppendAreas(const MapInfo_t& searched, const std::vector<mpl::Filter_t>& layers,
                     std::vector<NearestArea_t>& found) const;

    geo::Circle_t mCircle;
    std::vector<MapInfo_t> mMaps;
    std::uint8_t mResolution;
};

// How well a road that runs from `from` to a crossing suits a traveller with that heading, in
// radians: the smaller, the better. Roads from the right have a small advantage.
double CalculateXRoadDelta(double heading, const geo::Position_t& from,
                           const geo::Position_t& crossing);

// Clockwise from north, in semicircles.
std::int32_t LineBearing(const geo::Position_t& from, const geo::Position_t& to);

}  // namespace map
