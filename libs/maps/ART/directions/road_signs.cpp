// Directions that tell what a traveller reads on the road signs.

#include <algorithm>
#include <array>
#include <optional>

#include "ART/directions/directions.h"
#include "MPL/exception.h"
#include "RTE/guide/signs/signs.h"
#include "UNT/core/text/encoding.h"
#include "UNT/nearest/road_types.h"
#include "base/resource.h"

namespace art {

namespace {

using Maneuver_t = udb::Maneuver_t;
using Sign_t = unt::MDB_rte_sign_loc_type;

constexpr base::string::TextTable_t Text("mpl");

// From a node to the next on one link, in the order of travel. The two are segment points.
struct Stretch_t {
    // Where the link is travelled against its numbering, `from` is the larger one.
    std::uint16_t from, to;
    std::uint32_t mapId, linkId;
    // Index of the node where the stretch begins; the maneuver at its end is that of node + 1.
    std::size_t node;

    // Whether a sign there applies to what comes next. The far end belongs to the next stretch.
    bool Shows(const Sign_t& sign, std::uint32_t signMap) const {
        // A sign has two places: text_link and text_key tell where it is read, sign_link names the
        // road it is about. This test looks at the first. On a stretch from 3 to 7, a sign with
        // key 3 or 6 counts and one with key 7 does not.
        const auto [first, last] = std::minmax(from, to);
        return mapId == signMap && linkId == sign.text_link && first <= sign.text_key &&
               sign.text_key < last;
    }
};
using Stretches_t = std::vector<Stretch_t>;

// Pairs of nodes without a common map, or without a link or node id, give no stretch. Stretch
// numbers therefore run apart from node numbers: of four nodes with a jump between maps from the
// second to the third, the two stretches have the nodes 0 and 2.
Stretches_t StretchesOf(const NodeList_t& nodes, const Links_t& links) {
    Stretches_t stretches;
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
        const Node_t &node = nodes[i], &next = nodes[i + 1];
        if (node.IsOnMap() && node.mapId == next.mapId && node.HasLink() &&
            node.nodeId != unt::gcNone && next.nodeId != unt::gcNone) {
            const mpl::Map_t& map = links.Map(node.mapId).Map();
            // Both ends are looked up on the link of the first node, since that is the link which
            // leads to the second.
            stretches.push_back({map.GetNodeSegpointIdx(node.linkId, node.nodeId),
                                 map.GetNodeSegpointIdx(node.linkId, next.nodeId), node.mapId,
                                 node.linkId, i});
        }
    }
    return stretches;
}

std::vector<Sign_t> SignsOn(const Stretch_t& stretch, const mpl::Map_t& map) {
    std::vector<Sign_t> signs;
    // The walk keeps the state of the search, so the first call and the later ones must share it.
    // Each sign is copied out before the next call replaces it.
    unt::MDB_rte_sign_sws_type walk{stretch.from, stretch.to, stretch.linkId};
    unt::Status_t status = MDB_get_1st_road_sign(map.WorkArea(), walk);
    while (mpl::MdbFound(status, map.Id())) {
        signs.push_back(walk.sign);
        status = MDB_get_nxt_road_sign(map.WorkArea(), walk);
    }
    return signs;
}

struct Match_t {
    // Points into the vector given to LatestSign(), which must stay alive and unchanged as long as
    // the match is used.
    const Sign_t* sign;
    std::size_t stretch;  // from which it is seen
};

// The sign that is seen last before the stretch that it stands on.
std::optional<Match_t> LatestSign(const std::vector<Sign_t>& signs, const Stretches_t& stretches,
                                  std::size_t at) {
    constexpr std::size_t cLooksBack = 4;
    // k is one more than the stretch it looks at, so the unsigned count stops before it would pass
    // zero. For at = 6 the stretches 5, 4, 3 and 2 are tried in this order, for at = 2 just 1 and
    // 0. The nearest stretch wins, and on it the first sign in the list.
    for (std::size_t k = at; k > 0 && at - k < cLooksBack; --k) {
        for (const Sign_t& sign : signs) {
            // Link numbers count within one map, so a sign is compared under the map of the
            // stretch it was found on. Stretches on another map do not match, yet still use up one
            // of the four steps.
            if (stretches[k - 1].Shows(sign, stretches[at].mapId)) {
                return Match_t{&sign, k - 1};
            }
        }
    }
    return std::nullopt;
}

struct SignTexts_t {
    std::wstring exit, road, destination;

    bool empty() const { return exit.empty() && road.empty() && destination.empty(); }
};

SignTexts_t TextsOf(const Sign_t& sign, const mpl::Map_t& map) {
    constexpr std::size_t cMostTexts = 20, cTextSize = 151;
    std::array<std::uint32_t, cMostTexts> codes{};
    std::uint8_t count = 0;
    SignTexts_t texts;
    // A sign whose texts can't be had counts as one without texts, and the direction written
    // before stays. A label that fails further down goes through MdbCheck() instead.
    if (MDB_get_road_sign_text(map.WorkArea(), sign, codes, count) != unt::Status_t::Ok) {
        return texts;
    }
    // Indexed by the kind of a text: 0 and 1 are the exit, 2 and 3 the road, 4 and 5 the
    // destination. Texts of a higher kind are left out.
    std::wstring* const byKind[] = {&texts.exit, &texts.exit,        &texts.road,
                                    &texts.road, &texts.destination, &texts.destination};
    for (const std::uint32_t code : std::span(codes).first(count)) {
        std::array<char, cTextSize> label{};
        mpl::MdbCheck(MDB_get_road_sign_label(map.WorkArea(), code, label, false, 0), map.Id());
        if (const std::uint8_t kind = unt::SignKindOf(code); kind < std::size(byKind)) {
            std::wstring& text = *byKind[kind];
            // Several texts for one part are joined in the order of their codes, as in
            // "Olathe/Salina".
            text += (text.empty() ? L"" : L"/") +
                    unt::Widened(unt::TextIn(label), map.WorkArea().code_page);
        }
    }
    return texts;
}

enum class Side_t { Right, Left, None };

Side_t SideOf(Maneuver_t maneuver) {
    switch (maneuver.Turn()) {
        case Maneuver_t::SlightRight:
        case Maneuver_t::Right:
        case Maneuver_t::SharpRight:
        case Maneuver_t::UTurn:
        // Traffic that circles counterclockwise leaves a roundabout to the right, and clockwise
        // traffic to the left.
        case Maneuver_t::RoundaboutExitCounterClockwise:
        case Maneuver_t::LateRoundaboutExitCounterClockwise:
        case Maneuver_t::KeepRight:
            return Side_t::Right;
        case Maneuver_t::SharpLeft:
        case Maneuver_t::Left:
        case Maneuver_t::SlightLeft:
        case Maneuver_t::RoundaboutExitClockwise:
        case Maneuver_t::LateRoundaboutExitClockwise:
        case Maneuver_t::KeepLeft:
            return Side_t::Left;
        case Maneuver_t::Ramp:
            return maneuver.RampIsLeft() ? Side_t::Left : Side_t::Right;
        default:
            return Side_t::None;
    }
}

// Picks the wording for a maneuver at a sign.
class Wording_t {
public:
    Wording_t(Maneuver_t maneuver, bool isRamp)
        : mTurn(maneuver.Turn()), mSide(SideOf(maneuver)), mIsRamp(isRamp) {}

    std::string BySide(int right, int left, int none) const {
        return Key(mSide == Side_t::Right ? right : mSide == Side_t::Left ? left : none);
    }

    // On a road the texts are: keep right, turn right, keep left, turn left.
    std::string ByRoad(int rampRight, int rampLeft, int ramp, int straight, int firstOfFour) const {
        // A ramp is told by its side alone. Otherwise the turn matters too: with firstOfFour =
        // 317, KeepRight gets 317, another turn to the right 318, KeepLeft 319 and another turn to
        // the left 320.
        if (mIsRamp) {
            return BySide(rampRight, rampLeft, ramp);
        }
        const int right = firstOfFour + (mTurn == Maneuver_t::KeepRight ? 0 : 1);
        const int left = firstOfFour + (mTurn == Maneuver_t::KeepLeft ? 2 : 3);
        return BySide(right, left, straight);
    }

private:
    static std::string Key(int number) { return "IDS_MPL_" + std::to_string(number); }

    Maneuver_t::Turn_t mTurn;
    Side_t mSide;
    bool mIsRamp;
};

// The parts that are filled choose the text, and its values are passed in the order exit, road,
// destination. Ramp or road makes a difference just for signs without an exit; with one, the side
// is enough.
std::wstring RoadSignDirectionText(const SignTexts_t& sign, const Wording_t& wording) {
    const auto& [exit, road, destination] = sign;
    // The exit is taken to be filled here, so the caller must not pass a sign without any text.
    if (road.empty() && destination.empty()) {
        return Text(wording.BySide(300, 301, 329), exit);
    }
    if (exit.empty()) {
        if (road.empty()) {
            return Text(wording.ByRoad(302, 303, 330, 314, 317), destination);
        }
        return destination.empty()
                   ? Text(wording.ByRoad(306, 307, 332, 315, 321), road)
                   : Text(wording.ByRoad(308, 309, 333, 316, 325), road, destination);
    }
    if (road.empty()) {
        return Text(wording.BySide(304, 305, 331), exit, destination);
    }
    return destination.empty() ? Text(wording.BySide(310, 311, 334), exit, road)
                               : Text(wording.BySide(312, 313, 335), exit, road, destination);
}

// The maneuver that follows the stretch, or the first behind a jump between maps.
Node_t* ManeuverBehind(std::size_t from, std::size_t to, const Stretches_t& stretches,
                       NodeList_t& nodes) {
    for (std::size_t k = from; k < to; ++k) {
        // Node + 1 exists for every stretch, because StretchesOf() stops one short of the last
        // node. If there are only jumps between maps before `to`, the result is null and the sign
        // is dropped.
        if (Node_t& node = nodes[stretches[k].node + 1]; !node.maneuver.IsMapJump()) {
            return &node;
        }
    }
    return nullptr;
}

bool IsPlainSlightTurn(Maneuver_t maneuver) {
    // Compares the maneuver itself and not just its Turn(), unlike the other tests here.
    return maneuver == Maneuver_t(Maneuver_t::SlightRight) ||
           maneuver == Maneuver_t(Maneuver_t::SlightLeft);
}

}  // namespace

// Replaces names that BuildRouteDirections() has written, so it has to run after it. Where no sign
// fits, the earlier text remains.
void AddRoadSignDirections(NodeList_t& nodes, Links_t& links) {
    const Stretches_t stretches = StretchesOf(nodes, links);
    // Begins at 1, since a sign on a stretch has to be seen from one before it. When two stretches
    // lead to the same node, the later one decides its text.
    for (std::size_t at = 1; at < stretches.size(); ++at) {
        const mpl::Map_t& map = links.Map(stretches[at].mapId).Map();
        const std::vector<Sign_t> signs = SignsOn(stretches[at], map);
        const std::optional<Match_t> match = LatestSign(signs, stretches, at);
        Node_t* const node = match ? ManeuverBehind(match->stretch, at, stretches, nodes) : nullptr;
        if (node == nullptr || IsPlainSlightTurn(node->maneuver)) {
            continue;
        }
        SignTexts_t texts = TextsOf(*match->sign, map);
        // With just an exit number, the sign is completed by the street name. If that is empty as
        // well, the text names the exit alone.
        if (texts.road.empty() && texts.destination.empty()) {
            texts.road = GetNodeStreetName(nodes, node - nodes.data(), links);
        }
        // The maneuver need not be a Ramp itself; it is enough that the sign's own link is one.
        const bool isRamp = node->maneuver.Turn() == Maneuver_t::Ramp ||
                            links.Get(map.Id(), match->sign->sign_link).IsRamp();
        if (!texts.empty()) {
            node->name = RoadSignDirectionText(texts, Wording_t(node->maneuver, isRamp));
        }
    }
}

}  // namespace art
