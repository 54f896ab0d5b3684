/*
 * Gathers what a driver can see at each junction and writes it as guidance records into the
 * route's buffer. For each node Collect makes a provisional record and picks up landmarks, and
 * Attach then keeps or drops that record once the maneuver is known. Landmarks may wait over
 * several nodes for their maneuver, so the candidates and their countdown outlive a single node.
 * Room for the records is set aside as they arise, and Store, called last, writes those whose
 * nodes still exist.
 */
#include "RTE/guide/walk/cues.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "RTE/guide/landmarks.h"

namespace unt::guide {

namespace {

// Where a cue lies, in its flags.
constexpr std::uint16_t gcAtNode = 1 << 9, gcBefore = 3 << 9, gcThrough = 4 << 9, gcBehind = 5 << 9,
                        gcOnBothLinks = 6 << 9, gcOnLeavingLink = 7 << 9;
constexpr std::size_t gcLeastRoom = 120, gcMostCandidates = 10, gcLastIndex = 0xFFFF;

using Cue_t = std::optional<GuidanceCue_t>;

GuidanceCue_t MakeCue(const Passage_t& passage, std::uint8_t type, std::uint16_t flags,
                      std::uint32_t id = gcNone) {
    return {id, passage.node, 0, flags, type, true};
}

bool IsUnpaved(const Adj_t& adj) {
    return adj.LinkType() == link_type::gcUnpaved || adj.SurfaceClass() != 0;
}

// Gives one cue at most, and the order of the tests is the priority: a feature at the node, a
// tunnel, then a change to an unpaved road.
Cue_t CueOfRoad(const Passage_t& passage, const rte_topology_type& t, std::uint8_t feature) {
    const Link_t &in = passage.arriving, &out = passage.leaving;
    if (feature != 0) {
        // Feature 1 gives type 3, the light, and features 2 and 3 give the signs, types 4 and 5.
        return MakeCue(passage, cue_type::gcLight + feature - 1, gcAtNode);
    }
    if (in.is_tunnel) {
        return MakeCue(passage, cue_type::gcRoadChange, out.is_tunnel ? gcThrough : gcBefore,
                       in.link_id);
    }
    if (out.is_tunnel) {
        return MakeCue(passage, cue_type::gcRoadChange, gcBehind, out.link_id);
    }
    if (!IsUnpaved(t.arriving_branch) && IsUnpaved(t.leaving_branch)) {
        return MakeCue(passage, cue_type::gcUnpaved, gcOnLeavingLink, out.link_id);
    }
    return std::nullopt;
}

Cue_t CueOfJunction(const Passage_t& passage, const rte_topology_type& t) {
    const Link_t &in = passage.arriving, &out = passage.leaving;
    // A fork into two wide roads ahead also counts as the end of the road, unless a ramp, a
    // roundabout or a keep segment explains it.
    const bool roadEnds = t.branch_count == 2 && t.ahead_wide_count == 2 &&
                          t.ramp_fork_count == 0 && !t.suppressed &&
                          ((in.guidance | out.guidance) & gcKeepSegment) == 0 &&
                          !in.IsRoundabout() && !out.IsRoundabout();
    const bool isOnLeaving = (out.guidance & gcCueSegment) != 0;
    if (t.is_t_junction || roadEnds) {
        return MakeCue(passage, cue_type::gcEndOfRoad, gcAtNode);
    }
    if ((in.guidance & gcCueSegment) != 0) {
        return MakeCue(passage, cue_type::gcSegment, isOnLeaving ? gcOnBothLinks : gcBefore,
                       in.link_id);
    }
    return isOnLeaving ? Cue_t(MakeCue(passage, cue_type::gcSegment, gcOnLeavingLink, out.link_id))
                       : std::nullopt;
}

// By distance where both have one, and otherwise by priority.
std::int64_t compare_landmarks(const GuidanceCue_t& a, const GuidanceCue_t& b) {
    const auto key = [&](const GuidanceCue_t& cue) -> std::int64_t {
        return a.distance != 0 && b.distance != 0 ? cue.distance : Bits(cue.flags, 0, 4);
    };
    return key(a) - key(b);
}

// That is no strict order, so no sort of the standard library may be given it.
void Sort(std::span<GuidanceCue_t> cues) {
    for (std::size_t next = 1; next < cues.size(); ++next) {
        for (std::size_t i = next; i > 0 && compare_landmarks(cues[i - 1], cues[i]) > 0; --i) {
            std::swap(cues[i - 1], cues[i]);
        }
    }
}

}  // namespace

Cues_t::Cues_t(Pass_t& pass)
    : mPass(pass), mIsOn(pass.mwa.cfg.natural_guidance && pass.nodes.Room() >= gcLeastRoom) {}

void Cues_t::Collect(const Passage_t& passage, const rte_topology_type& topology,
                     const Annotations_t& notes) {
    constexpr std::uint16_t cFastSpeed = 135;
    const Node_t& node = mPass.nodes[passage.index];
    for (const auto& [cue, furtherNodes] : notes.landmarks) {
        mIsFastRoad = node.speed != 0 ? node.speed >= cFastSpeed : node.speed_category >= 3;
        if (mCandidates.size() < gcMostCandidates) {
            mCandidates.push_back(cue);
            // One is added because Attach counts down at this node too. With two further nodes the
            // count starts at 3, is 2 after this node, and reaches 0 at the second one after it,
            // which may still use the landmarks.
            mPendingNodes = furtherNodes > 0 ? furtherNodes + 1 : mPendingNodes;
        }
    }

    const bool isOnEdge = mPass.mwa.site.node.Has(node_flag::gcOnEdge);
    Record_t record;
    for (const Cue_t& cue : {CueOfRoad(passage, topology, node.junction_feature),
                             isOnEdge ? std::nullopt : CueOfJunction(passage, topology)}) {
        if (cue) {
            record.cues[record.cue_count++] = *cue;
        }
    }

    // Waiting landmarks are reason enough for a record without cues, as Attach needs one to put
    // them in.
    mHasRecord =
        (record.cue_count > 0 || !mCandidates.empty()) && mPass.nodes.Room() >= sizeof record;
    if (mHasRecord) {
        // The mark is kept instead of the index, because nodes may still be inserted or erased
        // before Store asks for the index.
        mEntries.push_back({record, mPass.nodes.Mark(passage.index)});
        mPass.nodes.SetAside(mEntries.size() * sizeof record);
    } else {
        mCandidates.clear();
        mPendingNodes = 0;
    }
}

void Cues_t::Attach(bool hasManeuver, bool wasMerged) {
    // Taking the flag makes a second call for the same node do nothing, and guarantees below that
    // the latest entry belongs to this node.
    if (!std::exchange(mHasRecord, false)) {
        return;
    }
    if (hasManeuver && !mCandidates.empty()) {
        // With the count at 0, the end of this function discards the candidates that found no
        // place.
        mPendingNodes = 0;
        AddLandmarks(mEntries.back().record);
    }

    // While landmarks wait, a node without a maneuver loses its record, including any cues of its
    // own.
    if (wasMerged || (!hasManeuver && !mCandidates.empty()) ||
        mEntries.back().record.cue_count == 0) {
        DropLatest();
    }
    if (mPendingNodes == 0 || --mPendingNodes == 0) {
        mCandidates.clear();
    }
}

void Cues_t::Store(std::byte*& top) {
    for (auto& [record, mark] : mEntries) {
        if (!mPass.nodes.WasErased(mark) && mPass.nodes.IndexOf(mark) <= gcLastIndex) {
            record.node_index = mPass.nodes.IndexOf(mark);
            mPass.route.guidance_records = new (top -= sizeof record) Record_t(record);
            ++mPass.route.guidance_record_count;
        }
    }
}

// One that is too near to the junction would be told of too late.
void Cues_t::AddLandmarks(Record_t& record) {
    constexpr unsigned cUnusableClass = 3;
    const std::uint32_t nearest = mIsFastRoad ? 66 : 36;
    std::erase_if(mCandidates, [&](const GuidanceCue_t& cue) {
        // A distance of 0 means that there is none, and such a cue is not judged by nearness. A
        // cue at 50 is dropped on a fast road but stays on others.
        return (cue.flags & gcCueSuppressed) != 0 || Bits(cue.flags, 4, 2) == cUnusableClass ||
               (cue.distance != 0 && cue.distance < nearest);
    });
    Sort(mCandidates);
    // Collect puts the junction's cue last, so looking at the last one is enough to free a
    // segment's slot for landmarks.
    if (record.cue_count > 0 && record.cues[record.cue_count - 1].type == cue_type::gcSegment) {
        record.cues[--record.cue_count] = {};
    }
    // Taken from the back, so the cue sorted last comes first, until the record is full.
    for (; !mCandidates.empty() && record.cue_count < record.cues.size(); mCandidates.pop_back()) {
        record.cues[record.cue_count++] = mCandidates.back();
    }
}

void Cues_t::DropLatest() {
    mEntries.pop_back();
    mPass.nodes.SetAside(mEntries.size() * sizeof(Record_t));
}

}  // namespace unt::guide
