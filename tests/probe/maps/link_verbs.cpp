// Places and house numbers on the links of a tile.
#include "UNT/road/addresses/address_header.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/graph/link_nodes.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

void Place(const Arguments_t& arguments, Answer_t& answer) {
    const auto link = NumberOf<std::uint32_t>(arguments[1]);
    const geo::Position_t given = PositionOf(arguments[2]);
    const scposn_type position{given.Lat(), given.Lon()};
    Tile_t tile(arguments[0]);
    MDB_uline_type line;
    mdb_link_pnt_info_tag_type found;
    // Position and result are passed as spans of one element over the two locals, so found is
    // filled in place, and Check throws before it is read if the lookup fails.
    Check(mdb_get_link_points(tile, line, shape_mode::gcEveryPoint, link,
                              {.positions = {&position, 1}}, {&found, 1}),
          tile);
    answer.Line(PositionWord(found.posn), NumberWord(found.dist), NumberWord(found.along),
                NumberWord(found.line_ndx), NumberWord(found.seg_ndx));
}

// Format 2 does not state their number: they are the link's segments.
int NumberedNodes(Tile_t& tile, MDB_ulnk_hdr_type& link, const mdb_uadr_hdr_type& addresses) {
    // A count that is stated is used as it is. A count of 0 is final only when the link has no
    // addresses; otherwise the segments have to be counted.
    if (addresses.node_cnt != 0 || !link.has_adr) {
        return addresses.node_cnt;
    }
    mdb_lnk_node_ws_type walk{.lnk_hdr = &link};
    std::uint32_t node = gcNone;
    // This only finds the starting node. Each further node closes one segment, so a link with four
    // nodes counts 3.
    Check(mdb_get_1st_lnk_node(tile, walk, node), tile);
    int segments = 0;
    while (Found(mdb_get_nxt_lnk_node(tile, walk, node), tile.map_id)) {
        ++segments;
    }
    return segments;
}

void Numbers(const Arguments_t& arguments, Answer_t& answer) {
    MDB_ulnk_hdr_type link{.lnk_id = NumberOf<std::uint32_t>(arguments[1])};
    Tile_t tile(arguments[0]);
    mdb_uadr_hdr_type addresses;
    // The link's header is read first, because the address header is looked up through it.
    Check(MDB_get_lnk_hdr(tile, link), tile);
    Check(mdb_get_adr_hdr(tile, link, addresses), tile);
    // These are references into addresses, and each holds the current place in its own stream as
    // well as the last values read. All three must advance once a round, or numbers, cities and
    // codes would drift apart.
    mdb_strm_state_type& range = addresses.strm[adr_stream::gcBasic];
    mdb_list_state_type &cities = addresses.city_list, &codes = addresses.pcode_list;
    mdb_fbuf_type in{tile.net_file};
    // The scheme belongs to one side only, so a node can have "none" on side A and numbers on side
    // B.
    const auto number = [](Parity_t scheme, std::int32_t value) {
        return scheme != Parity_t::NoNumbers ? NumberWord(value) : "none";
    };
    // A count of 0 prints nothing, which is the answer for a link without addresses.
    for (int left = NumberedNodes(tile, link, addresses); left > 0; --left) {
        Check(mdb_get_nxt_anum_rng(tile, range, in, false), tile);
        Check(mdb_get_nxt_list_item(cities, in), tile);
        Check(mdb_get_nxt_list_item(codes, in), tile);
        answer.Line(number(range.rng_scheme_a, range.start_a),
                    number(range.rng_scheme_a, range.end_a), ReferenceWord(cities.val_a),
                    ReferenceWord(codes.val_a), number(range.rng_scheme_b, range.start_b),
                    number(range.rng_scheme_b, range.end_b), ReferenceWord(cities.val_b),
                    ReferenceWord(codes.val_b));
    }
}

constexpr Verb_t cVerbs[] = {
    {"road place", "TILE LINK POS",
     "the nearest point; the distance to it and along the link, in semicircles; line, segment",
     Place},
    {"road numbers", "TILE LINK",
     "a line a numbered node: first and last number, city, postal code; of side A, then B",
     Numbers},
};

}  // namespace

std::span<const Verb_t> LinkVerbs() {
    return cVerbs;
}

}  // namespace probe
