#pragma once

#include <cstdint>
#include <optional>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/graph/adjacency_request.h"

// The entries of a format-2 adjacency list, as they are stored.
//
// The compact encoding states everything at both ends of a stretch. The relative one leaves out
// what the nodes' positions tell, and keeps the rest only at the end where the stretch begins.
namespace unt {

enum class EntryDirection_t : std::uint8_t {
    Against = 0,  // the link's direction
    Along = 1,
    Nowhere = 2,  // a road that guidance should know of, but no route can take
};

struct ListEntry_t {
    EntryDirection_t direction = EntryDirection_t::Nowhere;
    std::uint8_t level = 0;
    std::uint8_t link_idx = 0;  // its own, or the last that was stored
    bool begins_run = false;    // the entry is the first along its link
    bool run_flag = false;      // of an entry that begins a run
    std::optional<std::uint8_t> heading;
    std::optional<std::uint32_t> length;  // semicircles; relative: beyond the straight line
    std::uint32_t target = gcNone;
    bool is_external = false;
    std::optional<Curve_t> curve;

    bool IsAlong() const { return direction == EntryDirection_t::Along; }
    bool IsAgainst() const { return direction == EntryDirection_t::Against; }
    bool HasTarget() const { return direction != EntryDirection_t::Nowhere; }
};

class EntryReader_t {
public:
    // `nod`, `block` and `node` must outlive the reader.
    EntryReader_t(const MDB_nod_wa_type& nod, const MDB_rte_node_block_type& block,
                  const MDB_rte_node_info_type& node);

    // Not to be called once IsAtEnd().
    Status_t Next(ListEntry_t& entry);

    bool IsAtEnd() const { return mIsAtEnd; }
    bool IsRelative() const { return !mNode.Has(node_flag::gcCompactList); }

    // The place of the first whole byte that was not begun.
    FilePos_t Pos() const { return (mdb_fbitbuf_tell_bit_pos(mBits) + 7) / 8; }

private:
    // What a header announces.
    struct Layout_t {
        EntryDirection_t direction;
        bool has_link, has_heading, has_length;
        bool has_curve = false;
    };

    Status_t Open();
    Status_t ReadHeader(Layout_t& layout);
    Layout_t CompactLayout(std::uint32_t header) const;
    Status_t ReadLink(const Layout_t& layout, ListEntry_t& entry);
    Status_t ReadLength(ListEntry_t& entry);
    Status_t ReadTarget(ListEntry_t& entry);
    Status_t FetchByte(std::uint8_t& byte, unsigned width = 8);

    const MDB_nod_wa_type& mNod;
    const MDB_rte_node_block_type& mBlock;
    const MDB_rte_node_info_type& mNode;
    mdb_fbitbuf_tag_type mBits;

    unsigned mCount = 0;
    bool mIsAtEnd = false;
    unsigned mHeaderWidth = 8, mHeadingWidth = 8;

    // What the entries so far hand on.
    EntryDirection_t mDirection = EntryDirection_t::Nowhere;
    std::uint8_t mLevel = 0;
    std::uint8_t mLinkIndex;
    bool mIsInRun = false;
    std::uint32_t mLength = 0;
};

// A stored length counts in 2 to the power of this many semicircles, 1 to 15.
constexpr unsigned LengthShiftOfFormat2(std::uint32_t nodFlags) {
    const unsigned stored =
        Bits(nodFlags, graph_flag::gcLengthShiftAt, graph_flag::gcLengthShiftBits);
    return (nodFlags & graph_flag::gcFineLengths) != 0 ? 8 - stored : 8 + stored;
}

}  // namespace unt
