// Public transport: trips.
#include "RTE/transit/search/calculation.h"
#include "RTE/transit/solutions/solution.h"
#include "RTE/transit/tables/tables.h"
#include "probe/commands.h"
#include "probe/maps/number_members.h"
#include "probe/maps/route_query.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;
using Config_t = _MDB_rte_multi_config_type;

// Answers one verb that plans a trip: the command's words become a query, the multimodal search
// runs over the tiles of a folder, and the solution is printed as a total and a line for each
// place. The query object keeps the host, the maps, the request and the settings together, because
// the request points into the others while the search runs. The options come last and change
// settings that have already been initialised. The solution hangs from the request, so it is read
// while the query still exists.
#define SETTING(name) NUMBER_MEMBER(Config_t, name)

// The names that a word such as max_transfers=2 may use. A member that is not listed cannot be set
// from the command line.
constexpr NumberMember_t<Config_t> cSettings[] = {
    SETTING(walk_heuristic_speed),
    SETTING(transit_heuristic_speed),
    SETTING(min_walk_heuristic_speed),
    SETTING(attempts),
    SETTING(node_shift),
    SETTING(list_mode),
    SETTING(prefer_transit),
    SETTING(mode_weight),
    SETTING(mode_allowed),
    SETTING(mode_speed),
    SETTING(extra_walk_expansions),
    SETTING(extra_transit_expansions),
    SETTING(max_meetings),
    SETTING(feature_penalty_1a),
    SETTING(feature_penalty_1b),
    SETTING(feature_penalty_3),
    SETTING(feature_penalty_2),
    SETTING(access_in_time),
    SETTING(access_out_time),
    SETTING(transfer_time_same_system),
    SETTING(transfer_time_other_system),
    SETTING(min_leg_time),
    SETTING(ped_turn_parameter),
    SETTING(start_alight_cost),
    SETTING(stay_time),
    SETTING(flagged_walk_factor),
    SETTING(max_walk_distance),
    SETTING(max_transfers),
    SETTING(heuristic_bound_factor),
    SETTING(link_cache_blocks),
    SETTING(link_cache_links),
    SETTING(max_maps),
    SETTING(map_work_areas),
};

#undef SETTING

// A trip over the tiles of a folder, with its transit file if there is one.
struct TripQuery_t {
    // Relies on four words being there: folder, start, goal and departure. The request keeps the
    // addresses of config and host, so the query has to stay where it was built.
    explicit TripQuery_t(const Arguments_t& arguments)
        : host(std::filesystem::path(NarrowTextOf(arguments[0]))), maps(host), request(maps) {
        request.config = ConfigOfKind("walk");
        request.start_info.posn = PlaceOf(arguments[1]);
        request.goal_posn = PlaceOf(arguments[2]);
        request.multi_cfg = &config;
        request.open_multimodal = {Open, &host};
        const Moment_t departure = MapTimeOf(arguments[3]);
        // Has to run before the option words are applied, so that they have the last say over the
        // initial settings.
        MDB_rte_multi_init_config(config, departure.date, departure.time);
        for (const std::string& word : std::span(arguments).subspan(4)) {
            Apply(word);
        }
    }

    // The order matters, since members are built as they are declared: maps takes host, and
    // request takes maps.
    FolderHost_t host;
    RoutableMaps_t maps;
    RouteRequest_t request;
    Config_t config;

private:
    // Takes one optional word. A word without an equals sign is read as the time of arrival, so
    // options and arrival may come in either order. The test for memory= has to come first,
    // because the general test for an equals sign would catch it too and look for it among the
    // settings.
    void Apply(const std::string& word) {
        constexpr std::string_view cMemory = "memory=";
        if (word.starts_with(cMemory)) {
            request.SetBufferSize(NumberOf<std::uint32_t>(word.substr(cMemory.size())));
        } else if (word.find('=') != word.npos) {
            SetNumber(cSettings, word, config);
        } else {
            const Moment_t arrival = MapTimeOf(word);
            config.arrive_date = arrival.date;
            config.arrive_time = arrival.time;
        }
    }

    // Callback of the request; user is the host that was stored beside it. It opens the first name
    // that ends in .MMR and leaves others alone, and a folder without such a file gives NotFound.
    static unt::Status_t Open(const MDB_rte_goal_type*, std::uint32_t,
                              _MDB_multi_nod_wa_type& tables, void* user) {
        FolderHost_t& host = *static_cast<FolderHost_t*>(user);
        const std::vector<std::string> names = host.NamesEndingIn(".MMR");
        if (names.empty()) {
            return unt::Status_t::NotFound;
        }
        tables.file = host.OpenMapFile(names.front());
        return MDB_open_multimodal_wa(tables);
    }
};

// Asks for a road first, because that decides which number identifies the place: the road node, or
// else the transit place.
std::vector<std::string> PlaceWords(const _MDB_rte_multi_sol_node_type& node) {
    return node.IsRoad() ? std::vector<std::string>{"road", NumberWord(node.road_node)}
                         : std::vector<std::string>{node.IsAccess() ? "access" : "stop",
                                                    NumberWord(node.transit_place)};
}

void FindTrip(const Arguments_t& arguments, Answer_t& answer) {
    TripQuery_t query(arguments);
    const RouteCode_t code = MDB_multimodal_route(query.request);
    // No trip is an ordinary answer and is dealt with before Check, which is left to judge the
    // other codes.
    if (code == RouteCode_t::NotFound) {
        return answer.Line("none");
    }
    Check(static_cast<unt::Status_t>(code));
    const _MDB_rte_multi_sol_type& trip = *query.request.solutions;
    answer.Line("total", NumberWord(trip.total_time), NumberWord(trip.total_walk),
                NumberWord(trip.sol_transfers), MomentWord(trip.Arrival()));
    for (const _MDB_rte_multi_sol_node_type& node : trip.Nodes()) {
        std::vector<std::string> fields = PlaceWords(node);
        // The transit code is cut down to its maneuver bits, and the narrower fields are widened
        // so that all six fit one list of 32-bit numbers. In "access 1 2 31 1 17 0 24" they are
        // the numbers from 2 on: 17 seconds, no wait, 24 metres.
        for (const std::uint32_t number :
             {std::uint32_t{node.transit_code} & transit_code::gcManeuver,
              std::uint32_t{node.maneuver}, std::uint32_t{node.leg_mode}, node.leg_time,
              node.leg_wait, node.leg_walk}) {
            fields.push_back(NumberWord(number));
        }
        fields.push_back(MomentWord(node.Moment()));
        answer.Line(fields);
    }
}

constexpr Verb_t cVerbs[] = {
    {"transit route", "FOLDER FROM TO DEPART [ARRIVE] [MEMBER=NUMBER…]",
     "total: seconds, metres on foot, changes, arrival; a line a place: kind, number, transit "
     "code, "
     "maneuver, mode, seconds, wait, metres, time",
     FindTrip},
};

}  // namespace

// The table has static storage, so the span stays valid after the call.
std::span<const Verb_t> TripVerbs() {
    return cVerbs;
}

}  // namespace probe
