#pragma once

#include "RTE/guide/junction/topology.h"

// What the neighbours of a junction change about its maneuver. Each works on the node's byte.
namespace unt::guide {

// A node as the walk has come to it.
struct Step_t {
    Passage_t passage;
    rte_topology_type topology;
    Code_t previous_code = NoManeuver;
    std::uint8_t previous_turn = 0;
    bool previous_was_fork = false;  // of ramps, or with a forced maneuver
    bool drives_on_left = false;
};

// Toll booths, and the particulars of ramps. `previousDistance` is in semicircles.
void RefineClassified(const MDB_rte_cfg_type& cfg, const Step_t& step,
                      std::uint32_t previousDistance, Node_t& node);

// Makes one of two maneuvers that a short link joins. Answers whether the two belong together, in
// which case a keep is not announced any earlier.
bool CombineWithPrevious(const Step_t& step, Node_t& previous, Node_t& node);

// The exits that the route has passed on a roundabout.
class RoundaboutExits_t {
public:
    // At the current node of the work area, which was reached on the roundabout.
    Status_t Count(rte_maneuver_wa_type& mwa, const Passage_t& passage);
    // For a node at which the roundabout is left. Counting then begins anew.
    void Number(Node_t& node);

private:
    std::uint16_t mRight = 0, mLeft = 0;
};

// For a node without a maneuver: a change of road, or the beginning of a toll road.
void AnnounceChanges(const MDB_rte_cfg_type& cfg, const Step_t& step, Node_t& node);
// The name of a link that only leads to the next is not worth telling.
void SkipNameOfConnector(const Step_t& step, Node_t& previous, const Node_t& node);

}  // namespace unt::guide
