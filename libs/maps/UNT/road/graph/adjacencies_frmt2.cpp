/*
 * Turns a node's format-2 adjacency list into adjacencies and finds the next step of a link for
 * drawing. Entries pass through ListDecoder_t in list order, because each takes over the heading,
 * link and direction of the one before. Take() completes an entry's stretch, decides whether it
 * continues a link, and offers it to the filter. A relative list leaves out what follows from
 * positions or stands in the far end's list, so for those entries neighbours are read and FarEnd_t
 * searches their lists. Roads stored without a heading are settled later, when the next heading is
 * known.
 */
#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/road/config/config.h"
#include "UNT/road/graph/adjacency_request.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/entry_reader.h"
#include "UNT/road/graph/link_types.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_records.h"
#include "UNT/road/links/link_walk.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Block_t = MDB_rte_node_block_type;
using Node_t = MDB_rte_node_info_type;

// In an adjacency's `format_bits`.
constexpr std::uint8_t cRunFlag = 1 << 0;
constexpr std::uint8_t cSameBlock = 1 << 1;
// Set on a road without target or stated heading. Until NoteHeading() clears the bit, the
// adjacency's `heading` holds that of the entry before, not its own.
constexpr std::uint8_t cAwaitsHeading = 1 << 2;

// The middle of the way clockwise from `before` to `after`.
std::uint8_t HeadingBetween(std::uint8_t before, std::uint8_t after) {
    // If the way passes north, the plain mean points backwards and is turned round: from 240 to 20
    // the mean is 130, and with 128 added it wraps to 2. Equal headings stay as they are.
    return (before + after) / 2 + (after < before ? gcHalfTurn : 0);
}

// The form of the stretch to an entry's target.
struct Stretch_t {
    std::uint32_t length = 0;
    // At the node where the stretch begins; the heading at its other end is in `curve`.
    std::uint8_t heading = 0;
    bool is_curved = false;
    Curve_t curve;
};

// Rounded to the unit of lengths.
Stretch_t StraightStretch(const MDB_nod_wa_type& nod, scposn_type from, scposn_type to) {
    // The cosine is taken at the middle latitude. Each latitude is halved before the addition, so
    // that the sum cannot overflow.
    const std::int32_t cosLat = CosOfLatitude((from.lat >> 1) + (to.lat >> 1));
    const std::int32_t east = to.lon - from.lon, north = to.lat - from.lat;
    const std::uint32_t unit = 1u << LengthShiftOfFormat2(nod.nod_flags);
    // Clockwise from west, and then from north in 1/256 of a turn, rounded.
    const std::int32_t angle = mdb_fxd_atan2_s32(-mdb_fxd_mul_s32(east, cosLat), north);
    // The shift leaves 512 steps to a turn. Taking off 127 instead of the quarter turn of 128 adds
    // the 1 that rounds the halving. North comes as a quarter turn: 128 - 127 = 1, halved to 0.
    // West comes as 0: -127 is halved to -64, which is 192 in a byte.
    const std::uint8_t heading = ((angle >> 23) - 127) >> 1;
    // Half a unit is added before the low bits are cleared, which rounds to the nearest: with a
    // unit of 4, 9 becomes 8 and 10 becomes 12.
    return {.length = (mdb_seglen(east, north, cosLat) + unit / 2) & ~(unit - 1),
            .heading = heading,
            .curve = {.heading = heading}};
}

// A node that an entry leads to, and its block.
class Neighbour_t {
public:
    // `home` is the block of the list that holds the entry. It has to outlive this object, since
    // `block` points to it unless the entry is external.
    Status_t Read(const MDB_rte_adj_wa_type& request, const Block_t& home,
                  const ListEntry_t& entry) {
        block = &home;
        if (entry.is_external) {
            mOwnBlock.emplace().blk_id = MDB_rte_get_node_blk_id(request.map, entry.target, 0);
            UNT_TRY(MDB_rte_get_node_block_header(request.map, *mOwnBlock, request.cache));
            block = &*mOwnBlock;
        }
        node.node_id = entry.target;
        return mdb_rte_get_node_info_frmt2(request.map.nod_wa, *block, node, 0);
    }

    // After an external entry this points into `mOwnBlock`, so a copy of the object would still
    // point into the original.
    const Block_t* block = nullptr;
    Node_t node;

private:
    std::optional<Block_t> mOwnBlock;
};

// For an entry of the compact encoding, or one without a target. `heading` is the previous entry's.
Stretch_t StatedStretch(const ListEntry_t& entry, std::uint8_t heading) {
    heading = entry.heading.value_or(heading);
    // A missing length counts as zero, and without a curve the stretch ends with the heading it
    // began with.
    return {entry.length.value_or(0), heading, entry.curve.has_value(),
            entry.curve.value_or(Curve_t{.heading = heading})};
}

// For a relative entry along its link: without a length it is straight.
Stretch_t RelativeStretch(const ListEntry_t& entry, std::uint8_t heading,
                          const Stretch_t& straight) {
    if (!entry.length) {
        return straight;
    }
    // A relative entry states only the excess over the straight line, so the straight length has
    // to be computed from the same rounded positions each time.
    Stretch_t stretch = straight;
    stretch.length += *entry.length;
    stretch.heading = entry.heading.value_or(heading);
    stretch.is_curved = stretch.length != straight.length || stretch.heading != straight.heading;
    if (stretch.length > straight.length) {
        // Straight 300 and stated 100 make a length of 400 and a ratio of 300 * 256 / 400 = 192.
        // As the stretch is strictly longer here, the divisor is not zero and the ratio stays
        // below 256. The product needs 64 bits.
        stretch.curve.ratio = std::uint64_t{straight.length} * 256 / stretch.length;
    }
    return stretch;
}

// The look-up of a stretch that a relative list leaves to its far end.
class FarEnd_t {
public:
    FarEnd_t(const MDB_rte_adj_wa_type& request, const Neighbour_t& far)
        : mRequest(request), mFar(far), mList(request.map.nod_wa, *far.block, far.node) {}

    // The stretch as the far end sees it.
    Status_t Find(std::uint8_t& linkIndex, Stretch_t& stretch) {
        ListEntry_t entry, headingFrom;
        while (!mList.IsAtEnd()) {
            UNT_TRY(mList.Next(entry));
            // Remembers the latest entry that fixes a heading, either by stating it or by running
            // straight along its link, where positions give it. Later entries without a heading
            // inherit from it.
            if (entry.heading || (entry.IsAlong() && !entry.length)) {
                headingFrom = entry;
            }
            if (entry.IsAlong() && entry.target == mRequest.node.node_id) {
                linkIndex = entry.link_idx;
                return Complete(entry, headingFrom, stretch);
            }
        }
        // No entry of the far end leads back here along its link, so the stretch cannot be
        // completed.
        return Status_t::Failure;
    }

private:
    Stretch_t StraightTo(scposn_type position) const {
        return StraightStretch(mRequest.map.nod_wa, mFar.node.posn, position);
    }

    Status_t Complete(const ListEntry_t& entry, const ListEntry_t& headingFrom,
                      Stretch_t& stretch) {
        std::uint8_t heading = headingFrom.heading.value_or(0);
        if (!mList.IsRelative()) {
            stretch = StatedStretch(entry, heading);
            return Status_t::Ok;
        }
        // Reads one more node only when its position is needed: an entry without a length is
        // straight, and its inherited heading would go unused.
        if (entry.length && !headingFrom.heading && headingFrom.IsAlong()) {
            Neighbour_t passed;
            // `headingFrom` comes from the far end's list, so that node's block is the home block
            // here.
            UNT_TRY(passed.Read(mRequest, *mFar.block, headingFrom));
            heading = StraightTo(passed.node.posn).heading;
        }
        stretch = RelativeStretch(entry, heading, StraightTo(mRequest.node.posn));
        return Status_t::Ok;
    }

    const MDB_rte_adj_wa_type& mRequest;
    const Neighbour_t& mFar;
    EntryReader_t mList;
};

// Makes adjacencies of the entries of one list.
class ListDecoder_t {
public:
    explicit ListDecoder_t(const MDB_rte_adj_wa_type& request)
        : mRequest(request), mList(request.map.nod_wa, request.block, request.node) {}

    Status_t Decode(FilePos_t& end);

private:
    // A link is its index in a block: the node's, or that of the far end which keeps its data.
    struct LinkRef_t {
        std::int32_t blk_id = gcNoBlock;
        std::uint8_t index = gcNoLinkIndex;

        // An index means something only within its block, so both parts have to agree.
        friend bool operator==(const LinkRef_t&, const LinkRef_t&) = default;
    };
    struct Run_t {
        std::uint8_t link_idx, heading;
    };

    Status_t Take(const ListEntry_t& entry, std::uint8_t listPos);
    Status_t CompleteAlong(const ListEntry_t& entry, Stretch_t& stretch);
    Status_t CompleteAgainst(const ListEntry_t& entry, Neighbour_t& far, LinkRef_t& link,
                             Stretch_t& stretch);
    bool Continues(const ListEntry_t& entry, const LinkRef_t& link) const;
    void NoteHeading(std::uint8_t heading);
    bool IsWanted(const ListEntry_t& entry) const;
    Adjacency_t AdjacencyOf(const ListEntry_t& entry, const Stretch_t& stretch) const;
    Status_t OfferLink(const Block_t& block, std::uint8_t linkIndex, Adjacency_t& adj) const;
    Status_t OfferDeadEnd(const Adjacency_t& adj) const;

    const MDB_rte_adj_wa_type& mRequest;
    EntryReader_t mList;

    // Of the entry that was taken last.
    EntryDirection_t mDirection = EntryDirection_t::Nowhere;
    LinkRef_t mLink;
    std::uint8_t mHeading = 0;
    bool mContinues = false;
    std::uint32_t mFirstNode = gcNone;
    std::uint8_t mLinkCount = 0;

    std::optional<std::uint8_t> mFirstHeading;
    bool mHasAwaiting = false;
    std::array<Run_t, gcMaxAdjacencies> mRuns;  // relative: the links that leave the node
    std::size_t mRunCount = 0;
};

Status_t ListDecoder_t::Decode(FilePos_t& end) {
    const MDB_rte_adj_filter_type& filter = mRequest.filter;
    // At most one adjacency is sought. Once it is stored, the remaining entries are still read, as
    // `end` must lie behind the list, but are not taken.
    const bool wantsOne = filter.node && filter.direction == true;
    ListEntry_t entry;
    for (std::uint8_t listPos = 0; !mList.IsAtEnd(); ++listPos) {
        UNT_TRY(mList.Next(entry));
        if (!wantsOne || mRequest.count == 0) {
            UNT_TRY(Take(entry, listPos));
        }
    }
    end = mList.Pos();
    // Without any heading, roads that wait for one cannot be placed. That is a failure if
    // something was stored, and fine if nothing was.
    if (!mFirstHeading) {
        return mRequest.count == 0 ? Status_t::Ok : Status_t::Failure;
    }
    // Roads waiting at the end of the list lie between the last heading and the first: for 200 and
    // 40 the result is 120 + 128 = 248.
    NoteHeading(*mFirstHeading);  // the entries go round the node
    return Status_t::Ok;
}

Status_t ListDecoder_t::Take(const ListEntry_t& entry, std::uint8_t listPos) {
    // Whether an entry against its link continues the one before is told only by both far ends. So
    // they are read for all such entries, or for none.
    const bool needsFarEnd =
        mList.IsRelative() && entry.IsAgainst() && mRequest.filter.direction != true;
    Stretch_t stretch = StatedStretch(entry, mHeading);
    LinkRef_t link{mRequest.block.blk_id, entry.link_idx};
    Neighbour_t far;
    if (needsFarEnd) {
        UNT_TRY(CompleteAgainst(entry, far, link, stretch));
    } else if (mList.IsRelative() && entry.IsAlong()) {
        UNT_TRY(CompleteAlong(entry, stretch));
    }
    // Must come after the completion, which may replace `link` by the far end's, and before the
    // members below are overwritten, since they still describe the previous entry.
    mContinues = Continues(entry, link);
    mDirection = entry.direction;
    mLink = link;
    mHeading = stretch.heading;
    if (!mContinues) {
        mFirstNode = entry.target;
        ++mLinkCount;
    }
    // Done before the filter, because a road that is not wanted still bounds the gap in which an
    // earlier one waits for its heading.
    if (entry.heading || entry.begins_run) {
        NoteHeading(mHeading);
    }
    if (!IsWanted(entry)) {
        return Status_t::Ok;
    }
    Adjacency_t adj = AdjacencyOf(entry, stretch);
    adj.list_pos = listPos;
    if (!entry.HasTarget()) {
        mHasAwaiting = mHasAwaiting || !entry.heading;
        return OfferDeadEnd(adj);
    }
    // When the far end was read, `link.index` counts in its block, so the link's record must be
    // looked up there.
    return OfferLink(needsFarEnd ? *far.block : mRequest.block, link.index, adj);
}

Status_t ListDecoder_t::CompleteAlong(const ListEntry_t& entry, Stretch_t& stretch) {
    Neighbour_t next;
    UNT_TRY(next.Read(mRequest, mRequest.block, entry));
    stretch = RelativeStretch(
        entry, mHeading, StraightStretch(mRequest.map.nod_wa, mRequest.node.posn, next.node.posn));
    // Only entries against their links look these up.
    if (entry.begins_run && mRequest.filter.direction != true) {
        if (mRunCount == mRuns.size()) {
            return Status_t::Full;
        }
        // CompleteAgainst() finds only runs noted by then, so a link's run away from the node has
        // to precede the entry against it that relies on this heading.
        mRuns[mRunCount++] = {entry.link_idx, stretch.heading};
    }
    return Status_t::Ok;
}

Status_t ListDecoder_t::CompleteAgainst(const ListEntry_t& entry, Neighbour_t& far, LinkRef_t& link,
                                        Stretch_t& stretch) {
    UNT_TRY(far.Read(mRequest, mRequest.block, entry));
    link.blk_id = far.block->blk_id;
    UNT_TRY(FarEnd_t(mRequest, far).Find(link.index, stretch));
    // The far end looks the opposite way, so its end heading is turned round. Length and ratio
    // hold both ways, and `heading` is replaced below.
    stretch.curve.heading += gcHalfTurn;
    if (entry.heading || Continues(entry, link)) {
        stretch.heading = entry.heading.value_or(mHeading);
        return Status_t::Ok;
    }
    // The link passes straight through the node.
    const auto runs = std::span(mRuns).first(mRunCount);
    const auto onward = std::ranges::find(runs, link.index, &Run_t::link_idx);
    // The runs hold indexes of the node's own block; an equal index in another block would be a
    // different link.
    if (onward == runs.end() || link.blk_id != mRequest.block.blk_id) {
        return Status_t::Failure;
    }
    // A link that leaves with heading 200 arrives from 200 + 128, which wraps to 72.
    stretch.heading = onward->heading + gcHalfTurn;
    return Status_t::Ok;
}

bool ListDecoder_t::Continues(const ListEntry_t& entry, const LinkRef_t& link) const {
    // Along a link the list itself marks where a run begins. Against it, direction and link must
    // equal those of the entry before. An entry that is neither never continues.
    return entry.IsAlong() ? !entry.begins_run
                           : entry.IsAgainst() && entry.direction == mDirection && link == mLink;
}

// A road without a target and without a heading lies midway between its neighbours in the list.
void ListDecoder_t::NoteHeading(std::uint8_t heading) {
    mFirstHeading = mFirstHeading.value_or(heading);
    if (!std::exchange(mHasAwaiting, false)) {
        return;
    }
    // Several waiting roads in a row all get the same middle, as each holds the heading from
    // before the gap.
    for (Adjacency_t& adj : mRequest.adjs.first(mRequest.count)) {
        if ((adj.format_bits & cAwaitsHeading) != 0) {
            adj.heading = adj.end_heading = HeadingBetween(adj.heading, heading);
            adj.format_bits &= ~cAwaitsHeading;
        }
    }
}

bool ListDecoder_t::IsWanted(const ListEntry_t& entry) const {
    const MDB_rte_adj_filter_type& filter = mRequest.filter;
    // With a direction set, entries that go neither along nor against a link are dropped too.
    return filter.node.value_or(entry.target) == entry.target &&
           (!filter.direction || (*filter.direction ? entry.IsAlong() : entry.IsAgainst()));
}

// Without what the link's record says.
Adjacency_t ListDecoder_t::AdjacencyOf(const ListEntry_t& entry, const Stretch_t& stretch) const {
    Adjacency_t adj;
    adj.node = entry.target;
    adj.link_id = gcNone;
    SetLength(adj, stretch.length);
    adj.flags =
        entry.level << adj_flag::gcRecordLevelAt | (entry.IsAlong() ? adj_flag::gcDirection : 0) |
        (mContinues ? adj_flag::gcContinuation : 0) | (stretch.is_curved ? adj_flag::gcCurved : 0);
    adj.first_node = mFirstNode;
    // An index from the far end's block would be misleading in the node's, so it is not passed on.
    const bool isOwnLink = entry.HasTarget() && mLink.blk_id == mRequest.block.blk_id;
    adj.link_idx = isOwnLink ? mLink.index : gcNoLinkIndex;
    adj.heading = stretch.heading;
    adj.end_heading = stretch.curve.heading;
    adj.curve = stretch.curve.ratio;
    adj.format_bits = (entry.run_flag ? cRunFlag : 0) |
                      (entry.HasTarget() && !entry.is_external ? cSameBlock : 0) |
                      (!entry.HasTarget() && !entry.heading ? cAwaitsHeading : 0);
    adj.link_pos = mLinkCount - 1;
    return adj;
}

Status_t ListDecoder_t::OfferLink(const Block_t& block, std::uint8_t linkIndex,
                                  Adjacency_t& adj) const {
    constexpr std::uint8_t cLastCarriedType = 10;
    constexpr unsigned cCarriedTypeAt = 8;  // in `level_ext`

    UNT_TRY(DescribeLink(mRequest, block, linkIndex, adj));
    LinkTypeRun_t run;
    UNT_TRY(mdb_find_link_type_frmt2(mRequest.map.nod_wa, block, linkIndex, run));
    adj.access |= LinkTypeOf(run.type) << adj_access::gcLinkTypeAt;
    // A type above 10 adds nothing here, just like type 0; `access` has the converted type in
    // either case.
    adj.level_ext |= run.type <= cLastCarriedType ? run.type << cCarriedTypeAt : 0;

    const MDB_rte_adj_filter_type& filter = mRequest.filter;
    const bool isRamp = adj.LinkType() == link_type::gcRamp;
    const bool isControlled = (adj.access & adj_access::gcControlledAccess) != 0;
    // The link's id, level and access come from its record, so these tests have to wait until it
    // is read. An unset part is compared with the value itself and passes.
    if (filter.ramp.value_or(isRamp) != isRamp ||
        filter.access_bit.value_or(isControlled) != isControlled ||
        filter.link_id.value_or(adj.link_id) != adj.link_id ||
        (!filter.all_segments && adj.LinkLevel() < filter.min_level)) {
        return Status_t::Ok;
    }
    Adjacency_t* nearer = mRequest.LastIfAlong(adj.link_id, adj.Direction());
    if (filter.all_segments || !adj.IsContinuation() || nearer == nullptr) {
        return mRequest.Store(adj);
    }
    // Keeps one adjacency for a link and direction. With a least level of 3, a nearer node of
    // level 1 gives way to a continuation of level 4, and a further one of level 5 is then
    // dropped. Replacing in place leaves the count unchanged.
    if (nearer->RecordLevel() < filter.min_level) {
        *nearer = adj;  // nothing turns off there on the level that is searched
    }
    return Status_t::Ok;
}

Status_t ListDecoder_t::OfferDeadEnd(const Adjacency_t& adj) const {
    const MDB_rte_adj_filter_type& filter = mRequest.filter;
    // There is no link record here: a wanted link id can never match, and the level is the entry's
    // own.
    const bool passes =
        !filter.link_id && (filter.all_segments || adj.RecordLevel() >= filter.min_level);
    return passes ? mRequest.Store(adj) : Status_t::Ok;
}

Status_t IsOfWalkedLink(const mdb_lnk_draw_wa_type& walk, const ListEntry_t& entry, bool& isIt) {
    isIt = entry.link_idx == walk.lnk_ndx;
    // The walk does not know the link's index in this block, so the ids are compared, at the cost
    // of reading a link record for each candidate.
    if (walk.lnk_ndx == gcNoLinkIndex) {
        MDB_rte_link_info_frmt2_type link{.lnk_ndx = entry.link_idx};
        UNT_TRY(mdb_get_link_info_frmt2(*walk.nod, walk.block, link, false, false));
        isIt = link.lnk_id == walk.link.lnk_id;
    }
    return Status_t::Ok;
}

Status_t FindStep(mdb_lnk_draw_wa_type& walk, bool alongComeFirst) {
    // Finding no step is not an error: the result is Ok, and `next_node` stays gcNone.
    walk.next_node = gcNone;
    EntryReader_t list(*walk.nod, walk.block, walk.node);
    ListEntry_t entry;
    while (!list.IsAtEnd()) {
        UNT_TRY(list.Next(entry));
        // Behind the entries along their links nothing can match, so the search ends at the first
        // entry against one or with a heading of its own. An entry without either is passed over.
        if (alongComeFirst && !entry.IsAlong() && (entry.IsAgainst() || entry.heading)) {
            break;
        }
        bool isIt = false;
        // Only the beginning of a run names the next node; continuations lead to farther ones.
        if (entry.begins_run) {
            UNT_TRY(IsOfWalkedLink(walk, entry, isIt));
        }
        if (isIt) {
            // Kept so that a link found by its id can be compared by index from here on.
            walk.lnk_ndx = entry.link_idx;
            walk.next_node = entry.target;
            walk.next_in_other_block = entry.is_external;
            break;
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_rte_get_node_adj_list_frmt2(const MDB_rte_adj_wa_type& request, FilePos_t& end) {
    return ListDecoder_t(request).Decode(end);
}

Status_t mdb_rte_get_rel_draw_adj(mdb_lnk_draw_wa_type& walk) {
    return FindStep(walk, true);
}

Status_t mdb_rte_get_abs_draw_adj(mdb_lnk_draw_wa_type& walk) {
    return FindStep(walk, false);
}

}  // namespace unt
