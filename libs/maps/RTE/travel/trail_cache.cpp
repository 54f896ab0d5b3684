/*
 * Answers whether a link belongs to a named trail by reading the trail's links into the caller's
 * buffer, one map square at a time. A lookup walks the packed squares; on a miss it appends the
 * new one behind them, evicting the least recently used until there is room. RTE_ptrail_open_wa
 * has to come first, since it sets the buffer and opens the trail source.
 */
#include "RTE/travel/trail_cache.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace unt {
namespace {

using Link_t = MDB_trail_adj_type;

// A power of two, so that masking with its negative rounds a coordinate down to the corner, below
// zero too: -1 gives -524288.
constexpr std::int32_t gcSquareSide = 1 << 19;
constexpr std::uint8_t gcMostSquares = 255;

// Only a header: its links follow it directly in the buffer, and Size() is the distance to the
// next square.
struct Square_t {
    scposn_type corner{};  // south-west
    std::uint32_t last_use = 0;
    std::size_t count = 0;

    Link_t* Links() { return reinterpret_cast<Link_t*>(this + 1); }
    std::size_t Size() const { return sizeof *this + count * sizeof(Link_t); }
};

void ForEachSquare(RTE_ptrail_wa_tag& wa, const auto& visit) {
    for (std::size_t at = 0; at < wa.used;) {
        Square_t& square = *reinterpret_cast<Square_t*>(&wa.squares[at]);
        visit(square);
        at += square.Size();
    }
}

void EvictOldest(RTE_ptrail_wa_tag& wa) {
    Square_t* oldest = nullptr;
    ForEachSquare(wa, [&](Square_t& square) {
        oldest = oldest == nullptr || square.last_use < oldest->last_use ? &square : oldest;
    });
    auto* const place = reinterpret_cast<std::byte*>(oldest);
    // The size is read before the move overwrites the header, and `used` shrinks first, so that
    // the bytes moved end where the last square did. Pointers to this square and later ones are
    // stale afterwards.
    const std::size_t size = oldest->Size();
    wa.used -= size;
    --wa.square_count;
    std::memmove(place, place + size, wa.squares.data() + wa.used - place);
}

// Reads the square behind the others. Full when it has to be cut short, or doesn't fit at all.
Status_t Append(RTE_ptrail_wa_tag& wa, const scposn_type& corner, Square_t*& square) {
    const std::span<std::byte> room = wa.squares.subspan(wa.used);
    if (wa.square_count == gcMostSquares || room.size() < sizeof(Square_t)) {
        return Status_t::Full;
    }
    square = new (room.data()) Square_t{corner};
    const std::span links(square->Links(), (room.size() - sizeof(Square_t)) / sizeof(Link_t));
    // The -1 keeps the far edge out of the next square and, at the top of the range, within 32
    // bits.
    const MDB_bbox_type box{corner.lat + (gcSquareSide - 1), corner.lon + (gcSquareSide - 1),
                            corner.lat, corner.lon};
    UNT_TRY(MDB_find_trail_adjs(wa.trails, box, wa.trail_id, links, square->count));
    // A filled buffer may hide further links, so other squares have to make room first. `used`
    // hasn't moved yet, which discards this attempt. A square that is alone is kept even when it
    // fills the buffer.
    if (square->count == links.size() && wa.square_count > 0) {
        return Status_t::Full;
    }
    wa.used += square->Size();
    ++wa.square_count;
    return Status_t::Ok;
}

Status_t FindSquare(RTE_ptrail_wa_tag& wa, const scposn_type& position, Square_t*& found) {
    const scposn_type corner{position.lat & -gcSquareSide, position.lon & -gcSquareSide};
    ForEachSquare(wa, [&](Square_t& square) { found = square.corner == corner ? &square : found; });
    Status_t status = found != nullptr ? Status_t::Ok : Append(wa, corner, found);
    // Each round removes one square before it tries again, so the loop ends at the latest when
    // none is left. Other failures end it at once.
    for (; status == Status_t::Full; status = Append(wa, corner, found)) {
        if (wa.square_count == 0) {
            return Status_t::Failure;
        }
        EvictOldest(wa);
    }
    return status;
}

}  // namespace

Status_t RTE_ptrail_open_wa(RTE_ptrail_wa_tag& wa, std::span<std::byte> memory,
                            std::uint32_t trailId, HostIntf_t& host) {
    wa = {};
    if (trailId == 0 || memory.size() < wa.cLeastSize) {
        return Status_t::Failure;
    }
    // 2056 is a multiple of eight, so the squares start as aligned as the memory.
    wa.squares = memory.subspan(wa.cLeastSize);
    wa.trail_id = trailId;
    return MDB_init_named_trail(wa.trails, host);
}

Status_t RTE_ptrail_close_wa(RTE_ptrail_wa_tag& wa) {
    return MDB_close_named_trail(wa.trails);
}

Status_t RTE_ptrail_adj_is_ptrail(RTE_ptrail_wa_tag& wa, const Link_t& link,
                                  const scposn_type& position, bool& isOnTrail) {
    Square_t* square = nullptr;
    UNT_TRY(FindSquare(wa, position, square));
    square->last_use = wa.clock++;
    isOnTrail = std::any_of(square->Links(), square->Links() + square->count, [&](const Link_t& l) {
        return l.map_id == link.map_id && l.link_id == link.link_id &&
               std::minmax(l.org_node_id, l.dst_node_id) ==
                   std::minmax(link.org_node_id, link.dst_node_id);
    });
    return Status_t::Ok;
}

}  // namespace unt
