#include "ART/builder/route_builder.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "ART/builder/leg_writer.h"
#include "ART/builder/search_maps.h"
#include "ART/exception.h"
#include "ART/ground/elevation.h"
#include "ART/ground/map_matching.h"
#include "FIL/error.h"
#include "MPL/exception.h"
#include "MPL/family/named_trails.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/extensions/route_trail.h"
#include "base/resource.h"

namespace art {

namespace {

using Via_t = udb::Route_t::via_iterator;

constexpr std::uint32_t gcSearchShare = 70;  // of the time for a leg along roads, in percent

// The engine finds a product's named trails through the thread.
void OpenTrails(const tdb::Product_t& product) {
    const tdb::Family_t* const family = tdb::ProductDir().FamilyIfAny(product.FamilyId());
    if (family != nullptr && family->NamedTrailsFile()) {
        mpl::NamedTrailDbManager().Open(*family->NamedTrailsFile());
    } else {  // those of another family mean nothing here
        mpl::NamedTrailDbManager().Close();
    }
}

mpl::MapFactory_t OpenProduct(const tdb::Product_t& product, const geo::Position_t& around) {
    constexpr base::string::TextTable_t cText("art");
    mpl::MapFactory_t factory = mpl::MapFactory();
    factory.ChangeProduct(product.Id());
    factory.OpenBaseMap(around, unt::gcFullResolution, cText("IDS_ART_3"));
    return factory;
}

// In 1/256 of a turn: how the traveller comes to a via point. Unknown after a leg without a bend.
std::optional<std::uint8_t> ArrivalHeading(Via_t previous) {
    constexpr double cLeastLength = 10;  // metres
    geo::Polyline_t way = previous->path.Polyline();
    for (const udb::RouteNode_t& node : previous.Nodes()) {
        way += node.path.Polyline();
    }
    if (way.size() < 3) {
        return std::nullopt;
    }
    std::size_t from = way.size() - 2;
    while (from > 0 && geo::Distance(way[from], way.back()) < cLeastLength) {
        --from;
    }
    const double degrees = geo::Vector_t(geo::Line_t(way[from], way.back())).bearing;
    return static_cast<std::uint8_t>(std::lround(degrees * 256 / 360));
}

// One job on its way. The cache's factory is on the job's product.
class Builder_t {
public:
    Builder_t(RouteJob_t& job, AutoRouterImplIntf_t& router, mpl::MapCachingIntf_t& cache,
              ResultBuffer_t& buffer, const thr::CancelRequested_t& cancelled)
        : mJob(job),
          mRoute(*job.route),
          mProduct(tdb::ProductDir().FindProduct(job.productId)),
          mCancelled(cancelled),
          mMaps(cache, cancelled),
          mProgress(router, LegCount(), gcSearchShare),
          mWriter(mRoute, cache, mProgress, cancelled),
          mCalculator(mMaps.BaseMap(), mMaps.Hooks(mProgress), buffer) {}

    // False where no leg has roads. All of them are then as they were.
    bool BuildLegs() {
        if (!FindRegions()) {
            return false;
        }
        for (std::uint64_t index = mJob.firstVia; index < mJob.lastVia; ++index) {
            ThrowIfCancelled(mCancelled);
            BuildSegment(index);
        }
        mRoute.UpdateRouteStats();
        return true;
    }

private:
    // A route's last via point begins no leg.
    std::uint32_t LegCount() const {
        const std::uint64_t end = std::min<std::uint64_t>(mJob.lastVia, mRoute.via_size() - 1);
        return static_cast<std::uint32_t>(std::max(end, mJob.firstVia + 1) - mJob.firstVia);
    }

    // False unless two via points in a row have roads.
    bool FindRegions() {
        for (std::uint64_t index = mJob.firstVia; index <= mJob.lastVia; ++index) {
            const Via_t via = mRoute.Via(index);
            if (via != mRoute.via_end()) {
                mRegions.push_back(mMaps.RegionAt(mJob.waypoints->Position(via->key)));
            }
        }
        return std::ranges::adjacent_find(
                   mRegions, [](const auto& a, const auto& b) { return a && b; }) != mRegions.end();
    }

    void BuildSegment(std::uint64_t index) {
        const Via_t via = mRoute.Via(index), next = std::next(via);
        const std::optional<std::uint8_t> heading =
            index == 0 ? std::nullopt : ArrivalHeading(std::prev(via));
        mRoute.erase_nodes(via);
        if (next == mRoute.via_end()) {
            return;
        }
        mProgress.LegBegins(via->key.Name().Str(), next->key.Name().Str());
        try {
            if (LineFits(via, next)) {
                BuildSegmentFromPolyline(via, next);
            } else {
                BuildStandardSegment(via, next, index - mJob.firstVia, heading);
            }
        } catch (const fil::MediaUnavailable_t&) {
            mRoute.erase_nodes(via);
            via->path = {PositionOf(via), PositionOf(next)};  // altitudes would need the medium
        }
        mProgress.SegmentCompleted();
    }

    // Whether the via point's line leads to the next. After an edit it may belong to another leg.
    // Putting waypoints onto a new edition of the map moves them, but no farther than this.
    bool LineFits(Via_t via, Via_t next) const {
        constexpr double cTolerance = 15;  // metres
        if (!via->suggestedPolyline.IsKnown() || via->suggestedPolyline.GetValue().size() < 2) {
            return false;
        }
        const geo::Polyline_t& line = via->suggestedPolyline.GetValue();
        return geo::Distance(line.front(), PositionOf(via)) <= cTolerance &&
               geo::Distance(line.back(), PositionOf(next)) <= cTolerance;
    }

    void BuildStandardSegment(Via_t via, Via_t next, std::size_t leg,
                              const std::optional<std::uint8_t>& heading) {
        if (!mRegions[leg] || !mRegions[leg + 1]) {
            return BuildStraight(via, next);
        }
        const geo::Position_t start = Match(via, *mRegions[leg]);
        const geo::Position_t goal = Match(next, *mRegions[leg + 1]);
        const PreferencesCopy_t& preferences = mJob.PreferencesFor(*via);
        if (!preferences.UseAutoroute()) {
            return BuildStraight(via, next);
        }
        const auto config = RouteConfig(preferences);
        config->start_side_ref = heading ? &*heading : nullptr;
        config->trail_id = TrailId();
        Write(via, next, [&](Links_t& links) {
            return mCalculator.CalcRoute(start, goal, SearchRadius(), *config, links);
        });
    }

    void BuildSegmentFromPolyline(Via_t via, Via_t next) {
        const auto config = RouteConfig(mJob.preferences);
        Write(via, next, [&](Links_t& links) {
            return mCalculator.CalcRoute(via->suggestedPolyline.GetValue(), *config, links);
        });
    }

    void BuildStraight(Via_t via, Via_t next) {
        Links_t links(mMaps.Cache());
        mWriter.ProcessRoute(via, PositionOf(via), {}, PositionOf(next), links);
    }

    // A route may lead through a map that the cache can't supply. Then the base map must do.
    template <typename Calculate>
    void Write(Via_t via, Via_t next, Calculate calculate) {
        Links_t links(mMaps.Cache());
        NodeList_t nodes;
        mMaps.OfferAll();
        try {
            nodes = Calculated(calculate, links);
        } catch (const AutoRoutingMapException_t&) {
            mMaps.OfferOnlyBaseMap();
            try {
                nodes = Calculated(calculate, links);
            } catch (const AutoRoutingMapException_t&) {
                nodes.clear();
            }
        }
        mWriter.ProcessRoute(via, PositionOf(via), nodes, PositionOf(next), links);
    }

    // The engine answers a cancel, and an error in what it asked for, like a damaged map or like
    // one that the cache can't supply.
    template <typename Calculate>
    NodeList_t Calculated(const Calculate& calculate, Links_t& links) {
        try {
            NodeList_t nodes = calculate(links);
            mMaps.RethrowError();
            return nodes;
        } catch (const glo::Exception_t&) {
            mMaps.RethrowError();
            ThrowIfCancelled(mCancelled);
            throw;
        }
    }

    geo::Position_t PositionOf(Via_t via) const { return mJob.waypoints->Position(via->key); }

    geo::Position_t Match(Via_t via, std::uint32_t region) {
        return UpdateWaypointMapMatching(mMaps.MapOf(region), via->key,
                                         mJob.waypoints->Waypoint(via->key));
    }

    // In metres, around both ends of a leg. Not every product file states one.
    std::uint32_t SearchRadius() const {
        const std::uint32_t stated = mProduct.RouteCalculationValue();
        return stated != 0 ? stated : tdb::Product_t::cDefaultRouteCalculationValue;
    }

    std::uint32_t TrailId() const {
        const auto trail = mRoute.Extensions().GetExtension<udb::RouteTrail_t>(0);
        return trail && trail->productId == mProduct.Id() ? trail->roadId : 0;
    }

    RouteJob_t& mJob;
    udb::Route_t& mRoute;
    const tdb::Product_t& mProduct;
    const thr::CancelRequested_t& mCancelled;
    SearchMaps_t mMaps;
    Progress_t mProgress;
    LegWriter_t mWriter;
    RouteCalculator_t mCalculator;
    std::vector<std::optional<std::uint32_t>> mRegions;  // of the via points in the range
};

}  // namespace

void BuildRoute(RouteJob_t& job, AutoRouterImplIntf_t& router, ResultBuffer_t& buffer,
                const thr::CancelRequested_t& cancelled) {
    constexpr std::size_t cOpenMaps = 40;
    constexpr std::uint32_t cWhole = 100;

    const tdb::Product_t* const product = tdb::ProductDir().ProductIfAny(job.productId);
    if (product == nullptr) {
        throw RouteAborted_t(__FILE__, __LINE__, L"Product doesn't exist");
    }
    ThrowIfCancelled(cancelled);
    if (job.waypoints->waypoints.empty()) {
        return;  // a range without via points has no leg
    }
    OpenTrails(*product);
    udb::Route_t& route = *job.route;
    const mpl::MapFactory_t factory =
        OpenProduct(*product, job.waypoints->Position(route.Via(job.firstVia)->key));
    mpl::MapCaching_t cache(factory, cOpenMaps);
    const bool hasRoads =
        job.FollowsRoads() && Builder_t(job, router, cache, buffer, cancelled).BuildLegs();
    if (!hasRoads) {
        Progress_t progress(router, static_cast<std::uint32_t>(route.via_size()), cWhole);
        AddAscentDescent(route, cache, progress);
    }
    ThrowIfCancelled(cancelled);
}

}  // namespace art
