/*
 * Finds ground heights in the maps and sums them up into the ascent and descent of paths. Altitude
 * asks the detailed regions around a position first and the base map last. Sampler_t gathers the
 * known heights of one path by distance, and its totals are written to the path once, at the end.
 */
#include "ART/ground/elevation.h"

#include <algorithm>
#include <cmath>

#include "ART/builder/progress.h"
#include "GEO/line.h"
#include "GEO/savitsky_golay_filter.h"
#include "MPL/exception.h"
#include "UDB/routes/route.h"

namespace art {

namespace {

using Maps_t = mpl::MapCachingIntf_t;

constexpr auto gcElevation = mpl::ContentCategory_t::Elevation;

// The maps give NaN where they have no height. It is turned into an unknown value here, so that it
// can't spoil the sums.
glo::Optional_t<double> Known(double elevation) {
    return std::isnan(elevation) ? glo::Optional_t<double>() : glo::Optional_t<double>(elevation);
}

// A profile that is known only at some of its places.
class Sampler_t {
public:
    explicit Sampler_t(Maps_t& maps) : mMaps(maps) {}

    void Add(double distance, const geo::Position_t& position) {
        if (const auto altitude = Altitude(position, mMaps); altitude.IsKnown()) {
            mProfile.emplace_back(distance, altitude.GetValue());
        }
    }

    void Finish(udb::Path_t& path) const {
        double ascent = 0, descent = 0;
        // When no sums can be made, the path keeps the values it had.
        if (geo::AscentDescent(mProfile, ascent, descent, false)) {
            path.ascent = ascent;
            path.descent = descent;
        }
    }

private:
    Maps_t& mMaps;
    geo::Profile_t mProfile;
};

void SampleStraightLeg(udb::Path_t& path, Maps_t& maps, Progress_t& progress) {
    constexpr double cSpacing = 5;  // metres
    constexpr int cMostSteps = 100;
    const geo::Position_t &start = path.Polyline().front(), &end = path.Polyline().back();
    const geo::Vector_t leg(geo::Line_t(start, end));
    Sampler_t sampler(maps);
    sampler.Add(0, start);
    // The two ends suffice below 5 metres. A longer leg is sampled only if the height of its end
    // is known, which spares up to a hundred lookups where the map does not reach.
    if (leg.distance < cSpacing) {
        sampler.Add(leg.distance, end);
    } else if (Altitude(end, maps).IsKnown()) {
        // 240 metres give 48 steps of 5 metres, while 2160 metres stop at 100 steps of 21.6
        // metres.
        const int steps = static_cast<int>(std::min<double>(leg.distance / cSpacing, cMostSteps));
        // The end itself is not added: with 100 steps the last sample lies at 99 hundredths of the
        // leg.
        for (int i = 1; i < steps; ++i) {
            const double distance = i * leg.distance / steps;
            sampler.Add(distance, geo::Line_t(geo::Vector_t(start, distance, leg.bearing)).end);
            progress.CalculationPercentage(100 * i / steps);
        }
    }
    sampler.Finish(path);
}

// Of a detailed map. As for roads, a damaged one counts as none.
glo::Optional_t<double> AltitudeInRegion(std::uint32_t region, const geo::Position_t& position,
                                         Maps_t& maps) {
    try {
        const mpl::Map_t map =
            mpl::UseRegion(maps, gcElevation, region, unt::gcFullResolution, false).Map();
        // A base map is passed over here, since Altitude turns to it when no region has a height.
        const bool isCovered = map.HaveDemData() && !map.IsBaseMap() &&
                               map.Extents().Overlaps(geo::Box_t(position, position));
        return isCovered ? Known(map.GetDemElevation(position)) : glo::Optional_t<double>();
    } catch (const mpl::Exception_t&) {
        return {};
    }
}

}  // namespace

glo::Optional_t<double> Altitude(const geo::Position_t& position, Maps_t& maps) {
    const mpl::MapFactory_t factory = maps.MapFactory();
    // The first region with a known height decides. One that is damaged or has a gap leads on to
    // the next.
    for (const std::uint32_t region :
         factory.FindRegions(geo::Box_t(position, position), gcElevation)) {
        if (const auto altitude = AltitudeInRegion(region, position, maps); altitude.IsKnown()) {
            return altitude;
        }
    }
    const mpl::Map_t& baseMap = factory.BaseMap();
    return baseMap.IsOpen() ? Known(baseMap.GetDemElevation(position)) : glo::Optional_t<double>();
}

void AddAscentDescent(udb::Path_t& path, Maps_t& maps) {
    Sampler_t sampler(maps);
    double distance = 0;
    const geo::Position_t* last = nullptr;
    for (const geo::Position_t& point : path.Polyline()) {
        // Grows at points of unknown height too, so the known ones keep their true place along the
        // path.
        distance += last != nullptr ? geo::Distance(*last, point) : 0;
        sampler.Add(distance, point);
        last = &point;
    }
    sampler.Finish(path);
}

void AddAscentDescent(udb::Route_t& route, Maps_t& maps, Progress_t& progress) {
    std::wstring lastName;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        const std::wstring name = via->key.Name().Str();
        progress.LegBegins(lastName, name);
        lastName = name;
        // Nodes mean a leg along roads, and more than two points mean a shaped path. Both are left
        // as they are.
        if (via.Nodes().empty() && via->path.Polyline().size() == 2) {
            SampleStraightLeg(via->path, maps, progress);
        }
        // Reported for skipped legs as well, so that progress moves on with each of them.
        progress.SegmentCompleted();
    }
}

}  // namespace art
