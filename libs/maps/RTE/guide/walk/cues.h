#pragma once

#include <vector>

#include "RTE/guide/junction/topology.h"
#include "RTE/guide/walk/pass.h"

namespace unt::guide {

// Types of cues, beside those of landmarks.
namespace cue_type {
inline constexpr std::uint8_t gcLight = 3;  // the two kinds of sign follow it
inline constexpr std::uint8_t gcSegment = 6, gcRoadChange = 7, gcEndOfRoad = 8, gcUnpaved = 13;
}  // namespace cue_type

// Natural guidance: what a driver sees at a junction. The records take their room in the route's
// buffer as they arise, and are written there at the end.
class Cues_t {
public:
    explicit Cues_t(Pass_t& pass);

    bool IsOn() const { return mIsOn; }
    // Call it after the topology of the current node is known.
    void Collect(const Passage_t& passage, const rte_topology_type& topology,
                 const Annotations_t& notes);
    // Call it when the current node's maneuver is known, or the node has been merged. Only a
    // maneuver keeps its landmarks.
    void Attach(bool hasManeuver, bool wasMerged);
    // Failure when a landmark's restriction leads on beyond the border.
    Status_t AtJump() const { return mPendingNodes > 0 ? Status_t::Failure : Status_t::Ok; }

    // Writes the records below `top`, which moves down. The record of the last node is the lowest.
    void Store(std::byte*& top);

private:
    using Record_t = MDB_rte_natural_guidance_route_info_type;
    struct Entry_t {
        Record_t record;
        RouteEditor_t::Mark_t mark;
    };

    void AddLandmarks(Record_t& record);
    void DropLatest();

    Pass_t& mPass;
    bool mIsOn;
    std::vector<Entry_t> mEntries;
    bool mHasRecord = false;  // the current node
    std::vector<GuidanceCue_t> mCandidates;
    bool mIsFastRoad = false;         // where they were found
    std::uint32_t mPendingNodes = 0;  // that may pass before their maneuver
};

}  // namespace unt::guide
