// Whole calculations of routes, through the engine alone.
#include <map>
#include <sstream>

#include "RTE/assembly/route_chain.h"
#include "RTE/tracks/conversion.h"
#include "RTE/tracks/entries.h"
#include "probe/commands.h"
#include "probe/maps/route_query.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

// An entry holds its link in the engine's own form, which must be converted before it can be
// written as a reference.
std::string LinkWord(const MDB_rte_node_id_type& node) {
    return ReferenceWord(MDB_convert_link_id(node.link_id));
}

void Find(const Arguments_t& arguments, Answer_t& answer) {
    // Needs the folder and both places in front; everything from the fourth argument on is a
    // setting.
    RouteQuery_t query(arguments[0], std::span(arguments).subspan(3));
    RouteRequest_t& request = query.request;
    const RouteCode_t code = request.Calculate(PlaceOf(arguments[1]), PlaceOf(arguments[2]));
    std::vector<std::string> fields = {WordFrom(code), NumberWord(request.attempts),
                                       NumberWord(request.relaxed_avoids)};
    // The route and its figures are read only after success. A failed calculation answers its
    // first line with just the code, the attempts and the relaxed avoidances.
    if (code == RouteCode_t::Ok) {
        fields.insert(
            fields.end(),
            {NumberWord(request.stats.solution_cost), NumberWord(request.route->total_distance),
             NumberWord(request.route->total_time), NumberWord(request.stats.gap_searches)});
    }
    answer.Line(fields);
    for (const MDB_rte_node_id_type& node : request.Nodes()) {
        answer.Line(NumberWord(node.map_id), ReferenceWord(MDB_convert_node_id(node.node_id)),
                    LinkWord(node), PositionWord(node.position));
    }
}

// A line a point: its position, and perhaps `start`, `end` or `via`.
std::vector<scposn_type> TrackIn(const std::string& pathWord) {
    using trk::PointKind_t;
    // The empty word stands for a line that holds a position alone, which makes a plain point.
    const std::map<std::string, PointKind_t> kinds = {{"", PointKind_t::Plain},
                                                      {"start", PointKind_t::SegmentStart},
                                                      {"end", PointKind_t::SegmentEnd},
                                                      {"via", PointKind_t::Via}};
    std::vector<scposn_type> points;
    std::istringstream lines(FileContent(pathWord));
    for (std::string line; std::getline(lines, line);) {
        std::string position, kind;
        std::istringstream(line) >> position >> kind;
        // Checked before the lookup below, as `at` would throw its own exception for an unknown
        // word.
        RequireArguments(kinds.contains(kind));
        // An empty line leaves both words empty. It passes the check above as a plain kind and is
        // skipped here, so blank lines may stand between points.
        if (!position.empty()) {
            points.push_back(trk::PointAt(PlaceOf(position), kinds.at(kind)));
        }
    }
    return points;
}

void Track(const Arguments_t& arguments, Answer_t& answer) {
    // Points of a track are looked up much closer to the roads than the 1000 that `RouteQuery_t`
    // takes by default. A `radius=` setting still overrides this, since settings are applied after
    // it.
    constexpr std::uint32_t cUsualRadius = 50;
    RouteQuery_t query(arguments[0], std::span(arguments).subspan(2), cUsualRadius);
    const std::vector<scposn_type> points = TrackIn(arguments[1]);
    // The code is written whatever it is, and the entries the request then holds follow it.
    answer.Line(WordFrom(MDB_trk_2_arte_opt(query.request, points.data(), points.size())));
    for (const MDB_rte_node_id_type& entry : query.request.Nodes()) {
        answer.Line(NumberWord(trk::KindOf(entry)), NumberWord(entry.map_id), LinkWord(entry),
                    PositionWord(entry.position), NumberWord(entry.distance));
    }
}

// The arguments named before the bracket must match what the functions index: three for `Find`,
// two for `Track`.
constexpr Verb_t cVerbs[] = {
    {"route find", "FOLDER FROM TO [SETTING…]",
     "code, attempts, relaxed avoidances; cost, metres, seconds, gap searches; a line an entry",
     Find},
    {"route track", "FOLDER FILE [SETTING…]",
     "the code; a line an entry: kind, map, link, position, metres", Track},
};

}  // namespace

// The table has static lifetime, so the span stays valid for as long as the program runs.
std::span<const Verb_t> RouteVerbs() {
    return cVerbs;
}

}  // namespace probe
