// Whole calculations of routes, through the engine alone.
#include "UNT/route/assembly/route_chain.h"
#include "probe/commands.h"
#include "probe/maps/route_query.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

std::string LinkWord(const MDB_rte_node_id_type& node) {
    return ReferenceWord(MDB_convert_link_id(node.link_id));
}

void Find(const Arguments_t& arguments, Answer_t& answer) {
    RouteQuery_t query(arguments[0], std::span(arguments).subspan(3));
    RouteRequest_t& request = query.request;
    const RouteCode_t code = request.Calculate(PlaceOf(arguments[1]), PlaceOf(arguments[2]));
    std::vector<std::string> fields = {WordFrom(code), NumberWord(request.attempts),
                                       NumberWord(request.relaxed_avoids)};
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

constexpr Verb_t cVerbs[] = {
    {"route find", "FOLDER FROM TO [SETTING…]",
     "code, attempts, relaxed avoidances; cost, metres, seconds, gap searches; a line an entry",
     Find},
};

}  // namespace

std::span<const Verb_t> RouteVerbs() {
    return cVerbs;
}

}  // namespace probe
