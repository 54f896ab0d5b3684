// The restrictions of a tile's roads, through the engine alone.
#include "RTE/restrictions/node_site.h"
#include "RTE/restrictions/vehicle.h"
#include "probe/commands.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;

// Passes the map's number along with the status. The file and line are those of this helper,
// whichever call failed.
void Check(unt::Status_t status, const MDB_rte_nod_wa_type& map) {
    mpl::MdbAssert(status, __FILE__, __LINE__, mpl::MdbStrictCodes, map.map_id);
}

bool Applies(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
             const MDB_rte_restriction_type& restriction) {
    RestrictionDetails_t details;
    AdminSlot_t slot{};
    bool concernsVehicle = false, modifiersHold = false;
    // The details must be read first, because the vehicle check below takes them as input.
    Check(ReadRestrictionDetails(cfg, map, restriction, details), map);
    Check(RTE_restr_applies_to_cfg(cfg, map, restriction, details, nullptr, concernsVehicle), map);
    Check(get_transport_modifier_status(restriction, cfg, map, slot, modifiersHold), map);
    // Two separate questions are joined here: whether the restriction concerns the configured
    // vehicle, and whether its modifiers hold. Either one alone is not enough.
    return concernsVehicle && modifiersHold;
}

std::vector<std::string> FieldsOf(const MDB_rte_restriction_type& restriction, bool applies) {
    std::vector<std::string> fields = {WordFrom(restriction.restr_level),
                                       NumberWord(restriction.restr_type),
                                       NumberWord(restriction.restr_subtype), TruthWord(applies)};
    // The nodes come last because their number varies: a restriction with three nodes gives seven
    // fields, one without nodes gives four.
    for (std::size_t i = 0; i < restriction.restr_node_cnt; ++i) {
        fields.push_back(NumberWord(restriction.restr_nodes[i]));
    }
    return fields;
}

void Rules(const std::vector<std::string>& arguments, Answer_t& answer) {
    const auto node = NumberOf<std::uint32_t>(arguments[1]);
    // No kind is applied here, so `kind=walk` is a wrong argument for this verb; only members from
    // the settings table may be given.
    MDB_rte_cfg_type cfg;
    for (const std::string& setting : std::span(arguments).subspan(2)) {
        ApplyRouteSetting(setting, cfg);
    }
    // Declared before the map that is opened on it, so it is also destroyed after it.
    Tile_t tile(arguments[0]);
    MDB_rte_nod_wa_type map;
    Check(MDB_open_rte_nod_work_area(tile, map), map);
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    // Of all that is read here, only the site is used further: it tells where the node's
    // restrictions begin and whether its links have some too.
    Check(ReadNodeSite(map, nullptr, node, {}, site, adjs, count), map);

    constexpr auto& cAll = MDB_rte_restr_type_mask_all;
    RestrictionWalk_t walk;
    MDB_rte_restriction_type restriction;
    // The walk object carries the position from this call to the next ones, so the loop must go on
    // with the same object and the same mask.
    unt::Status_t status =
        MDB_rte_get_first_restr_all_levels(map, site.restr_pos, site.block, walk, restriction,
                                           nullptr, cAll, site.HasLinkRestrictions());
    while (Found(status, map.map_id)) {
        answer.Line(FieldsOf(restriction, Applies(cfg, map, restriction)));
        // `restriction` is overwritten here, so its line has to be written before this call.
        status = MDB_rte_get_next_restr_all_levels(map, walk, restriction, cAll);
    }
}

constexpr Verb_t cVerbs[] = {
    {"road rules", "TILE NODE [SETTING…]",
     "a line a restriction: level, type, subtype, whether it applies, its nodes", Rules},
};

}  // namespace

// Hands out a view of the static table, which needs no owner.
std::span<const Verb_t> RuleVerbs() {
    return cVerbs;
}

}  // namespace probe
