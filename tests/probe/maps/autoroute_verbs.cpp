// Routes of the user's that follow the roads of an installed product.

#include "ART/builder/route_builder.h"
#include "ART/engine/route_config.h"
#include "MPL/start.h"
#include "PRO/profile_manager.h"
#include "probe/maps/route_points.h"
#include "probe/maps/route_settings.h"

namespace probe {
namespace {

using Arguments_t = std::vector<std::string>;

// Those that follow from the user's preferences.
constexpr const char* cPreferredMembers[] = {
    "vehicle_type",
    "vehicle_subtype",
    "custom_speeds",
    "link_type_levels",
    "narrow_level",
    "surface_levels",
    "road_class_levels",
    "elevation_mode",
    "cost_type",
    "use_levels",
    "curvy_roads",
    "map_cache_max",
    "maneuver_flag",
    "spare_flag",
    "avoid_carpool",
    "allow_u_turns",
    "seasonal_allowed",
    "restr_time_b",
    "undated_restrictions",
    "toll_level",
    "unpaved_level",
    "has_dimensions",
    "dimension_flag",
    "height_cm",
    "weight_tenths",
    "axle_weight",
    "length_cm",
    "width_cm",
    "trailers",
    "hazmat_class",
    "avoid_area_count",
    "avoid_area_cost",
};

void Preferences(const Arguments_t& arguments, Answer_t& answer) {
    const auto config =
        art::RouteConfig(pro::ProfileManager().Preferences(NumberOf<int>(arguments[0])));
    // Joins the words of a member with commas, so a setting with several values, such as
    // custom_speeds, stays one field of the answer.
    const auto valueOf = [&](const std::string& member) {
        std::string value;
        for (const std::string& word : RouteSettingWords(*config, member)) {
            value += (value.empty() ? "" : ",") + word;
        }
        return value;
    };
    // A profile alone gives a line with name and value for each preferred member. Named members
    // give a single line with just their values, in the order asked.
    if (arguments.size() == 1) {
        for (const char* const member : cPreferredMembers) {
            answer.Line(member, valueOf(member));
        }
        return;
    }
    std::vector<std::string> values;
    std::transform(arguments.begin() + 1, arguments.end(), std::back_inserter(values), valueOf);
    answer.Line(values);
}

// Nobody wants to know how far it is.
class SilentRouter_t : public art::AutoRouterImplIntf_t {
public:
    // Empty methods are enough here, since Calculate takes the result from the job once BuildRoute
    // has returned, and not from RouteCompleted.
    void Cancel() override {}
    void Push(thr::Stack_t&) const override {}
    void Pop(thr::Stack_t&) override {}
    void RegisterartAutoRouteWorker(const glo::SmartPtr_t<art::AutoRouteWorkerIntf_t>&) override {}
    void SegmentChanged(const std::wstring&) override {}
    void ProgressChanged(std::uint32_t) override {}
    void RouteCompleted(glo::AutoPtr<udb::Route_t>, glo::AutoPtr<art::RouteWaypoints_t>) override {}
    void RouteCancelled(const std::wstring&) override {}
    void RouteError(const base::except::Exception_t&) override {}
};

// Expects the via points to be in the route already, because the job gets their whole range when
// it is made. The profile is set before that too. Product and profile arrive as words and are
// turned into numbers here.
void Calculate(const std::string& product, const std::string& profile, udb::Route_t& route,
               const udb::Database_t& database, Answer_t& answer) {
    mpl::Start();
    route.ProfileId(NumberOf<int>(profile));
    art::RouteJob_t job(route, database, route.via_begin(), route.via_end(),
                        NumberOf<std::uint32_t>(product));
    SilentRouter_t router;
    art::ResultBuffer_t buffer;
    art::BuildRoute(job, router, buffer, thr::CancelRequestedFunctor_t());
    ListRoutePoints(*job.route, *job.waypoints, answer);
}

void Directions(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t database;
    udb::Route_t route;
    // Positions start at index 2, after product and profile; each becomes a via point, in the
    // order given.
    for (std::size_t i = 2; i < arguments.size(); ++i) {
        route.push_back(NewVia(PositionOf(arguments[i]), database), {}, false);
    }
    Calculate(arguments[0], arguments[1], route, database, answer);
}

void Along(const Arguments_t& arguments, Answer_t& answer) {
    // Keeps every position for the line, though only its two ends become via points. front and
    // back need at least one position to be there.
    geo::Polyline_t line;
    for (std::size_t i = 2; i < arguments.size(); ++i) {
        line.push_back(PositionOf(arguments[i]));
    }
    udb::Database_t database;
    udb::Route_t route;
    route.push_back(NewVia(line.front(), database), {}, false);
    route.push_back(NewVia(line.back(), database), {}, false);
    // Given to the via point where the leg starts. For the positions 0,0.0005 0,0.0015 0,0.0025
    // the route has two via points, and the middle position counts only through this line.
    route.via_begin()->suggestedPolyline = line;
    Calculate(arguments[0], arguments[1], route, database, answer);
}

// A row holds the words of the command, its arguments, its help and the function that runs it.
constexpr Verb_t cVerbs[] = {
    {"route preferences", "PROFILE [MEMBER…]",
     "what the profile makes of those settings of a search, or a line for each", Preferences},
    {"route directions", "PRODUCT PROFILE POS POS…",
     "a line a point: `via` or its maneuver, text, altitude; metres, ascent and descent",
     Directions},
    {"route along", "PRODUCT PROFILE POS POS…", "the same for one leg along that line", Along},
};

}  // namespace

// The span refers to the table above, which lasts as long as the program, so callers may keep it.
std::span<const Verb_t> AutorouteVerbs() {
    return cVerbs;
}

}  // namespace probe
