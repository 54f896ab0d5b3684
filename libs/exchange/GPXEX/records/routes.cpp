// `rte` and `rtept`.
#include <algorithm>
#include <iterator>

#include "GPXEX/bindings/gpxx2.h"
#include "GPXEX/bindings/gpxx3.h"
#include "GPXEX/bindings/trpx1.h"
#include "GPXEX/bindings/vptmx1.h"
#include "GPXEX/records/records.h"
#include "GPXEX/values/colors.h"
#include "GPXEX/values/modes.h"
#include "GPXEX/values/subclass.h"
#include "GPXEX/values/times.h"
#include "UDB/extensions/route_trail.h"

namespace gpxex {

namespace {

using Via_t = udb::RouteWaypoint_t;

// ----- Reading.

// What a RoutePointExtension tells: the point's map feature, and the way to the next point.
struct Leg_t {
    // A link begins at an rpt whose Subclass yields map ids. The rpts after it that yield none
    // belong to its shape, up to the next link's start.
    struct Link_t {
        geo::Position_t start;
        udb::MapIds_t ids;
        geo::Polyline_t shape = {};  // what lies between its ends
    };

    Leg_t() = default;
    explicit Leg_t(const xercesc::DOMElement& element);

    // Empty when the extension has no Subclass or MapIdsOf finds no ids in it. AddPoint also
    // passes over ids equal to a default MapIds_t.
    std::optional<udb::MapIds_t> feature;
    geo::Polyline_t approach;  // from the route point to the first link
    std::vector<Link_t> links;
};

// Sorts the flat list of rpts into approach and links. With points A, B, C, D where only B and D
// carry ids, approach is [A], the first link starts at B with shape [C], and the second starts at
// D with an empty shape. The order of the rpts is the order of travel, so it must be kept.
Leg_t::Leg_t(const xercesc::DOMElement& element) {
    const gpxx3::RoutePointExtension_t extension(element);
    if (const auto& subclass = extension.Subclass()) {
        feature = MapIdsOf(*subclass);
    }
    for (const gpxx3::AutoroutePoint_t& point : extension.rpt()) {
        const geo::Position_t position = PositionFromDegrees(point.lat(), point.lon());
        if (const auto ids = point.Subclass() ? MapIdsOf(*point.Subclass()) : std::nullopt) {
            links.push_back({position, *ids});
        } else {
            (links.empty() ? approach : links.back().shape).push_back(position);
        }
    }
}

// Carries over position and ids only. The path that ends at the node is handed to push_back beside
// it, by AddNodesUpTo.
udb::RouteNode_t NodeAt(const Leg_t::Link_t& link) {
    udb::RouteNode_t node;
    node.position = link.start;
    node.featureClass = link.ids.featureClass;
    node.mapId = link.ids.mapId;
    node.linkId = link.ids.linkId;
    node.extFeatureId = link.ids.extFeatureId;
    return node;
}

// Here the older extension hides the newer. True when the route's name is an automatic one.
bool ReadRouteExtension(Element_t extensions, udb::Route_t& route) {
    constexpr char16_t cName[] = u"RouteExtension";
    // Returning here leaves the route's color untouched, even if a newer extension beside it has
    // one.
    if (const auto older = FindExtension<gpxx2::RouteExtension_t>(extensions, gcGpxx2, cName)) {
        return older->IsAutoNamed();
    }
    const auto extension = FindExtension<gpxx3::RouteExtension_t>(extensions, gcGpxx3, cName);
    if (extension && extension->DisplayColor()) {
        route.Color(ColorOf(*extension->DisplayColor()));
    }
    return extension && extension->IsAutoNamed();
}

}  // namespace

struct RouteReader_t::Found_t {
    udb::Name_t name;
    // Finish fills in false as a placeholder. FinishRoute sets the real value once it has read the
    // route's own extensions.
    bool isAutoNamed;
    udb::Route_t route;
    // One number for each via point, in the same order. Store walks both lists in step and relies
    // on that.
    std::vector<WaypointReader_t::Number_t> waypoints;  // of its via points
};

// A route whose points are being read. Its via points get their keys last.
class RouteReader_t::OpenRoute_t {
public:
    explicit OpenRoute_t(WaypointReader_t& waypoints) : mWaypoints(waypoints) {}

    // Works one point behind: the nodes between two via points come from the extension of the
    // earlier one, so they can be added only when the later one's position is known. The order of
    // steps matters, because ReadTripExtensions looks at the last via point already in the route
    // and AddNodesUpTo uses mPosition and mLeg of that point. Both must run before the new point
    // is pushed and those members are replaced.
    void AddPoint(Element_t point) {
        const Element_t extensions = point.Child(u"extensions");
        const geo::Position_t position = point.Position();
        Via_t via;
        mNumbers.push_back(mWaypoints.WaypointFor(point));
        ReadTripExtensions(extensions, via);
        // The first point has no leg before it, so it gets an empty path and no nodes.
        const udb::Path_t lastPath = mRoute.empty() ? udb::Path_t() : AddNodesUpTo(position);
        mRoute.push_back(via, lastPath, false);

        mPosition = position;
        // The fallback to an empty leg matters: without it a point lacking the extension would
        // keep the links of the point before it, and they would be added twice.
        mLeg = FindExtension<Leg_t>(extensions, gcGpxx3, u"RoutePointExtension").value_or(Leg_t());
        if (mLeg.feature && *mLeg.feature != udb::MapIds_t()) {
            mWaypoints.SetFeature(mNumbers.back(), *mLeg.feature);
        }
    }

    // With all but its name and look. It must have points.
    Found_t Finish(Element_t element) {
        // The ends of a route can't be shaping points, whatever the file says. With a single point
        // both expressions name the same via point. On an empty route there would be nothing to
        // dereference, hence the precondition.
        mRoute.via_begin()->type = std::prev(mRoute.via_end())->type = Via_t::Type_t::Via;
        // IsDirect gives an optional, so the comparison with true also rules out modes for which
        // it has no answer.
        if (mModes && IsDirect(*mModes) == true) {
            FollowRouteWhereDirect();
        }
        mRoute.Description(DescriptionIn(element));
        mRoute.Links(LinksIn(element));
        SetProfileAndModes(mRoute, ProfileIn(element), mModes.value_or(ModeWords_t()));
        mRoute.UpdateRouteStats();
        // Moves the route and the numbers out, so this object is spent afterwards. FinishRoute
        // drops it right after the call.
        return {NameIn(element), false, std::move(mRoute), std::move(mNumbers)};
    }

private:
    // Empty when there is no Trip extension or it names no transportation mode.
    static std::optional<int> ProfileIn(Element_t route) {
        const auto trip =
            FindExtension<trpx1::TripExtension_t>(route.Child(u"extensions"), gcTrpx1, u"Trip");
        return trip && trip->TransportationMode() ? ProfileForWord(*trip->TransportationMode())
                                                  : std::nullopt;
    }

    // Those of the last via point's leg. Gives the path from the last of them to the position.
    udb::Path_t AddNodesUpTo(const geo::Position_t& end) {
        // Where the path that leads to link number `next` ends: at that link's start, or at the
        // new via point when there are no more links.
        const auto endOf = [&](std::size_t next) {
            return next < mLeg.links.size() ? mLeg.links[next].start : end;
        };
        udb::Path_t path = mLeg.approach.empty() ? udb::Path_t(mPosition, endOf(0))
                                                 : udb::Path_t(mPosition, endOf(0), mLeg.approach);
        // Each node is pushed with the path that ends at it, and then the path leaving it is
        // prepared. For a leg from P to E with links at L0 and L1, L0 is pushed with P-L0, L1 with
        // L0-L1, and L1-E is returned for the caller to push with the via point. Without links the
        // loop is skipped and the path P-E through the approach is returned.
        for (std::size_t index = 0; index < mLeg.links.size(); ++index) {
            const Leg_t::Link_t& link = mLeg.links[index];
            mRoute.push_back(NodeAt(link), path);
            path = udb::Path_t(link.start, endOf(index + 1), link.shape);
        }
        return path;
    }

    void ReadTripExtensions(Element_t extensions, Via_t& via) {
        // Must come first: both branches below ask whether the point already has a profile of its
        // own.
        if (const auto own = FindExtension<vptmx1::ViaPointTransportationModeExtension_t>(
                extensions, gcVptmx1, u"ViaPointTransportationMode")) {
            via.profileId = ProfileForWord(own->TransportationMode());
        }
        // A ViaPoint extension wins over a ShapingPoint one if both are there. With neither, the
        // type stays at its default.
        if (const auto stop =
                FindExtension<trpx1::ViaPointExtension_t>(extensions, gcTrpx1, u"ViaPoint")) {
            TakeTimes(*stop, via);
            TakeRouteSettings(*stop, via);
        } else if (FindExtension<trpx1::ShapingPointExtension_t>(extensions, gcTrpx1,
                                                                 u"ShapingPoint")) {
            via.type = Via_t::Type_t::Shaping;
            // Looks at the previous via point, which is still the last in the route because
            // AddPoint pushes the new one later. The profile is passed along a chain: after a
            // direct via point, two shaping points in a row both become direct.
            if (!via.profileId.IsKnown() && !mRoute.empty() && GoesStraight(mRoute.Vias().back())) {
                via.profileId = udb::gcDirectProfile;  // it can't say so, and parts that leg
            }
        }
    }

    // An element that is absent leaves the field as it was, so unknown times stay unknown.
    static void TakeTimes(const trpx1::ViaPointExtension_t& stop, Via_t& via) {
        if (const auto& departure = stop.DepartureTime()) {
            via.departureTime = TimeOf(*departure);
        }
        if (const auto& duration = stop.StopDuration()) {
            via.stopDuration = SpanOf(*duration);
        }
        if (const auto& arrival = stop.ArrivalTime()) {
            via.arrivalTime = TimeOf(*arrival);
        }
    }

    // The route goes straight only where all say so. Else those that do have a mode of their own.
    void TakeRouteSettings(const trpx1::ViaPointExtension_t& stop, Via_t& via) {
        const ModeWords_t modes{TextOf(stop.CalculationMode()), TextOf(stop.ElevationMode())};
        const std::optional<bool> isDirect = IsDirect(modes);
        // The first via point without its own profile sets the route's modes. They are replaced at
        // most once, by the first later one that is clearly not direct while the stored modes are.
        // For direct, direct, not direct, the third one's modes win, and the first two keep the
        // direct profile they got below. This test must precede that assignment, which makes the
        // profile known.
        if (!via.profileId.IsKnown() &&
            (!mModes || (IsDirect(*mModes) == true && isDirect == false))) {
            mModes = modes;
        }
        // A known profile whose preferences don't use autorouting is left alone, so a direct mode
        // doesn't overwrite it.
        const bool followsRoads =  // as far as its own profile goes
            !via.profileId.IsKnown() || PreferencesInForce(mRoute, via).UseAutoroute();
        if (isDirect == true && followsRoads) {
            via.profileId = udb::gcDirectProfile;
        }
        // The road belongs to the route as a whole and has one slot, 0, so the last via point that
        // names a road decides.
        if (const auto& road = stop.NamedRoad()) {
            mRoute.Extensions().AddOrReplaceExtension(
                std::make_shared<udb::RouteTrail_t>(road->Name(), road->Id(), road->ProductId()),
                0);
        }
    }

    static bool GoesStraight(const Via_t& via) {
        return via.profileId.IsKnown() && via.profileId.GetValue() == udb::gcDirectProfile;
    }

    // Called by Finish when the route's own modes are direct. The via points then need no direct
    // profile of their own, and making it unknown lets them follow the route. Other profiles stay.
    void FollowRouteWhereDirect() {
        for (Via_t& via : mRoute.Vias()) {
            if (GoesStraight(via)) {
                via.profileId.MakeUnknown();
            }
        }
    }

    // Shared with the reader of the waypoints and not owned, so it must outlive this object.
    WaypointReader_t& mWaypoints;
    std::vector<WaypointReader_t::Number_t> mNumbers;  // of the via points
    udb::Route_t mRoute;
    std::optional<ModeWords_t> mModes;  // of the via points without a profile of their own
    geo::Position_t mPosition;          // of the last via point
    Leg_t mLeg;                         // that leaves it
};

RouteReader_t::RouteReader_t(WaypointReader_t& waypoints) : mWaypoints(waypoints) {}

// Defined here because OpenRoute_t is complete only in this file, and a unique_ptr needs the
// complete type to delete it.
RouteReader_t::~RouteReader_t() = default;

// The route is opened by its first point, so mOpen stays null for a route that has none.
// FinishRoute relies on this.
void RouteReader_t::ReadPoint(Element_t point) {
    if (!mOpen) {
        mOpen = std::make_unique<OpenRoute_t>(mWaypoints);
    }
    mOpen->AddPoint(point);
}

void RouteReader_t::FinishRoute(Element_t route) {
    // Reserved before the check for points, so the name of an empty route is reserved too.
    mKeys.Reserve(NameIn(route));
    // Moving it out also leaves mOpen null, so the next point starts a new route.
    if (const auto open = std::move(mOpen)) {  // a database can't hold one without points
        Found_t& found = mFound.emplace_back(open->Finish(route));
        found.isAutoNamed = ReadRouteExtension(route.Child(u"extensions"), found.route);
    }
}

// The keys must come from WaypointReader_t::Store, as the numbers of the via points are indexes
// into that list. So the waypoints have to be stored first.
void RouteReader_t::Store(const WaypointReader_t::Keys_t& waypoints, const Import_t& import) {
    udb::Database_t& database = import.database;
    for (Found_t& found : mFound) {
        ThrowIfCancelled(import.cancelled);
        auto number = found.waypoints.begin();
        for (Via_t& via : found.route.Vias()) {
            via.key = waypoints[*number++];
        }
        if (!found.isAutoNamed) {
            // Take gets the wanted name, the routes already there, and two ways to make another
            // key: a new one for a route without a name, and a numbered one.
            const udb::RouteId_t key = mKeys.Take(
                {found.name, false}, database.Routes(),
                [&](udb::RouteId_t& unnamed) { database.rte_new_key(unnamed); },
                udb::NumberedRteKey);
            database.rte_insert_noAutoname(key, found.route);
        }
    }
    for (const Found_t& found : mFound) {  // last, so that they take nobody's name
        if (found.isAutoNamed) {
            // The name from the file is dropped. The key starts empty and marked as automatic.
            udb::RouteId_t key({}, true);
            database.rte_insert(key, found.route);
        }
    }
}

// ----- Writing.

namespace {

// Without a Subclass it reads back as a shape point. AddLinkStart adds one to make it the start of
// a link.
gpxx3::AutoroutePoint_t AutoroutePointAt(const geo::Position_t& position) {
    return {DegreesOf(position.Lat()), DegreesOf(position.Lon())};
}

void AddLinkStart(gpxx3::RoutePointExtension_t& extension, const geo::Position_t& start,
                  const udb::MapIds_t& ids) {
    extension.rpt().push_back(AutoroutePointAt(start));
    extension.rpt().back().Subclass(SubclassOf(ids));
}

// The points of a direct path only draw its great circle.
void AddShape(gpxx3::RoutePointExtension_t& extension, const udb::Path_t& path) {
    if (path.type == udb::Path_t::Type_t::Direct) {
        return;
    }
    // Leaves out both ends, which are written as route points or link starts. Of five points,
    // those at 1, 2 and 3 are written; of two or fewer, none. Writing index + 1 < size, not index
    // < size - 1, avoids the unsigned wrap on an empty polyline.
    for (std::size_t index = 1; index + 1 < path.Polyline().size(); ++index) {
        extension.rpt().push_back(AutoroutePointAt(path.Polyline()[index]));
    }
}

// The counterpart of Leg_t's constructor, which tells link starts from shape points only by the
// Subclass and by order. So each start must be followed directly by its own shape.
gpxx3::RoutePointExtension_t LegExtensionOf(udb::Route_t::const_via_iterator via,
                                            const udb::Waypoint_t& waypoint) {
    constexpr std::uint32_t cNoId = udb::MapIds_t::gcNoId;
    gpxx3::RoutePointExtension_t extension;
    extension.Subclass(SubclassOf(waypoint.BestMapIds()));
    // Only a calculated path has a link to name at the waypoint itself. Otherwise the shape points
    // up to the first node are written without a start and are read back as the approach.
    if (const udb::Path_t& path = via->path; path.type == udb::Path_t::Type_t::Calculated) {
        AddLinkStart(extension, waypoint.Position(),
                     {path.linkType, 0, path.mapId, path.linkId, cNoId, path.extFeatureId});
    }
    AddShape(extension, via->path);
    for (const udb::RouteNode_t& node : via.Nodes()) {
        AddLinkStart(extension, node.position,
                     {node.featureClass, 0, node.mapId, node.linkId, cNoId, node.extFeatureId});
        AddShape(extension, node.path);
    }
    return extension;
}

trpx1::ViaPointExtension_t ViaExtensionOf(const udb::Route_t& route, const Via_t& via) {
    trpx1::ViaPointExtension_t extension;
    if (via.departureTime.IsKnown()) {
        extension.DepartureTime(DateTimeOf(via.departureTime.GetValue()));
    }
    // A known layover takes precedence over the stop duration. Both are written as StopDuration,
    // which is read back into stopDuration.
    if (const auto& stay = via.layover.IsKnown() ? via.layover : via.stopDuration; stay.IsKnown()) {
        extension.StopDuration(DurationOf(stay.GetValue()));
    }
    if (via.arrivalTime.IsKnown()) {
        extension.ArrivalTime(DateTimeOf(via.arrivalTime.GetValue()));
    }
    const udb::RoutePreferences_t preferences = PreferencesInForce(route, via);
    const ModeWords_t modes = WordsOf(preferences);
    GiveText(modes.calculation, extension.CalculationMode());
    GiveText(modes.elevation, extension.ElevationMode());
    const auto road = route.Extensions().GetExtension<udb::RouteTrail_t>(0);
    // The route's single road is repeated on each via point whose preferences use autorouting, and
    // left out on the others.
    if (road && preferences.UseAutoroute()) {
        extension.NamedRoad(trpx1::NamedRoad_t(xml::WritableText(road->name),
                                               static_cast<int>(road->roadId),
                                               static_cast<int>(road->productId)));
    }
    return extension;
}

// With the waypoints that a route names though they were erased. They are at the ends of its legs.
udb::Database_t WaypointsOf(udb::Route_t route, const udb::Database_t& database) {
    udb::Database_t waypoints;
    for (const Via_t& via : route.Vias()) {
        const udb::wpt_iterator entry = database.wpt_find(via.key);
        // A route may pass the same waypoint twice, and it must be inserted once only. Those
        // missing from the database are skipped here and left to RestoreWaypointsOf.
        if (entry != database.wpt_end() && !waypoints.Waypoints().contains(via.key)) {
            waypoints.wpt_insert(entry->first, entry->second);
        }
    }
    waypoints.RestoreWaypointsOf(route);
    return waypoints;
}

void WritePoint(const Export_t& job, const udb::Route_t& route,
                udb::Route_t::const_via_iterator via) {
    // Used without a test for the end, so the waypoint must be in job.database. WriteRoutes sees
    // to that by passing the result of WaypointsOf when one was erased.
    const udb::wpt_iterator entry = job.database.wpt_find(via->key);
    Output_t& out = job.out;
    OpenPoint(out, L"rtept", entry->first, entry->second);
    out.Open(L"extensions");
    if (via->type == Via_t::Type_t::Shaping) {
        WriteExtension(out, trpx1::ShapingPoint, trpx1::ShapingPointExtension_t(), gcTrpx1);
    } else {
        WriteExtension(out, trpx1::ViaPoint, ViaExtensionOf(route, *via), gcTrpx1);
    }
    // A profile that has no word for it is left out, just like an unknown one.
    if (const auto word = via->profileId.IsKnown() ? TransportationWord(via->profileId.GetValue())
                                                   : std::nullopt) {
        WriteExtension(out, vptmx1::ViaPointTransportationMode,
                       vptmx1::ViaPointTransportationModeExtension_t(*word), gcVptmx1);
    }
    WriteExtension(out, gpxx3::RoutePointExtension, LegExtensionOf(via, entry->second), gcGpxx3);
    out.Close();
    // Closes the rtept that OpenPoint left open; the line before closed its extensions.
    out.Close();
}

void WritePoints(const Export_t& job, const udb::Route_t& route) {
    // Iterators and not a range loop, because the nodes of a leg are reached through the iterator.
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        ThrowIfCancelled(job.cancelled);
        WritePoint(job, route, via);
    }
}

void WriteExtensions(Output_t& out, const udb::RouteId_t& key, const udb::Route_t& route) {
    gpxx3::RouteExtension_t extension(key.IsAutoNamed());
    // A color without a counterpart among the display colors is written as magenta.
    extension.DisplayColor(DisplayColorOf(route.Color()).value_or(gpxx3::DisplayColor_t::Magenta));
    WriteExtension(out, gpxx3::RouteExtension, extension, gcGpxx3);
    if (const auto word = TransportationWord(route.ProfileId())) {
        trpx1::TripExtension_t trip;
        trip.TransportationMode(*word);
        WriteExtension(out, trpx1::Trip, trip, gcTrpx1);
    }
}

}  // namespace

void WriteRoutes(const Export_t& job, RouteExtensions_t& further) {
    const auto isErased = [&](const Via_t& via) {
        return !job.database.Waypoints().contains(via.key);
    };
    for (const auto& [key, route] : job.database.Routes()) {
        job.out.Open(L"rte");
        // GPX fixes the order within rte: texts and links, then extensions, then the points.
        WriteTexts(job.out, key.Name(), route.Description(), route.Links());
        job.out.Open(L"extensions");
        WriteExtensions(job.out, key, route);
        WriteFurtherExtensions(job.out, further, key);
        job.out.Close();
        // Copying waypoints is needed only for a route that names an erased one. Others use the
        // database directly.
        if (std::ranges::any_of(route.Vias(), isErased)) {
            const udb::Database_t waypoints = WaypointsOf(route, job.database);
            // The same output, mode and cancel flag; only the database that WritePoint searches is
            // another.
            WritePoints({waypoints, job.out, job.mode, job.cancelled}, route);
        } else {
            WritePoints(job, route);
        }
        job.out.Close();
    }
}

}  // namespace gpxex
