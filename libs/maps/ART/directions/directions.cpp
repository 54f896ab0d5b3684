#include "ART/directions/directions.h"

#include <algorithm>
#include <cmath>

#include "MPL/text/title_case.h"
#include "RTE/guide/maneuver.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/config/config.h"
#include "base/resource.h"

namespace art {

namespace {

using Maneuver_t = udb::Maneuver_t;
namespace guide = unt::guide;

constexpr base::string::TextTable_t Text("mpl");

std::string Key(int number) {
    return "IDS_MPL_" + std::to_string(number);
}

// "Turn right onto High St", or without a name "Turn right".
template <typename... Values>
std::wstring TextWithRoad(int number, const std::wstring& road, const Values&... values) {
    return road.empty() ? Text(Key(number) + "_UNNAMED", values...)
                        : Text(Key(number), road, values...);
}

// A road without a name is called by what it is. "Road" and "Transport Line" tell a traveller
// nothing and are left out, unlike "Trail" or "Ramp".
std::wstring NameOf(const mpl::Link_t& road) {
    constexpr int cTellNothing[] = {35, 183, 184, 186, 187, 192};
    const std::wstring label = road.Label();
    const auto isLabel = [&](int number) {
        std::wstring text = Text(Key(number));
        mpl::TitleCase(text);  // as every label is
        return label == text;
    };
    const bool tellsNothing = road.IsUnnamed() && std::ranges::any_of(cTellNothing, isLabel);
    return tellsNothing ? std::wstring() : label;
}

bool SkipsName(const Node_t& node) {
    return !node.maneuver.IsMapJump() && (node.maneuver.Byte() & guide::gcSkipName) != 0;
}

// The next point that a road leaves, or else the end. At a border between two maps of a series
// there is a point without any. A leg that ends at a junction takes none of the roads there.
std::size_t NextRoad(const NodeList_t& nodes, std::size_t index) {
    do {
        ++index;
    } while (index < nodes.size() && nodes[index].maneuver.Byte() == guide::BeforeBorder);
    const bool isRoad = index < nodes.size() && nodes[index].HasLink() &&
                        nodes[index].position != nodes.back().position;
    return isRoad ? index : nodes.size();
}

// "Go straight onto High St" only repeats the name.
bool IsTold(const Node_t& node) {
    switch (node.maneuver.Turn()) {
        case Maneuver_t::None:
        case Maneuver_t::Straight:
        case Maneuver_t::JunctionView:
        case Maneuver_t::LeaveRamp:
        case Maneuver_t::RoadChange:
        case Maneuver_t::TollBooth:
            return false;
        default:
            return true;
    }
}

int ExitIndex(Maneuver_t maneuver) {
    return maneuver.Byte() >> guide::gcExitIndexAt;
}

// Most maneuvers have three texts in a row: for a ramp that leads to no named road, for a ramp to a
// road, and for a road. This is the number of the first; 0 for a maneuver without.
int FirstOfThreeTexts(Maneuver_t maneuver) {
    constexpr int cTexts = 3;
    const int exit = ExitIndex(maneuver);
    switch (maneuver.Turn()) {
        case Maneuver_t::Straight:
            return 231;
        case Maneuver_t::SlightRight:
            return 234;
        case Maneuver_t::Right:
        case Maneuver_t::SharpRight:
            return 237;
        case Maneuver_t::Left:
        case Maneuver_t::SharpLeft:
            return 240;
        case Maneuver_t::UTurn:
            return 243;
        case Maneuver_t::SlightLeft:
            return 246;
        case Maneuver_t::LeaveSpecialLink:
            return 258;
        case Maneuver_t::KeepLeft:
            return 263;
        case Maneuver_t::KeepRight:
            return 266;
        case Maneuver_t::TurnOnWideAreaMap:
            return (maneuver.Byte() & guide::gcFromVeryFastRoad) != 0 ? 270 : 273;
        case Maneuver_t::RoundaboutExitCounterClockwise:
            return 276 + exit * cTexts;
        case Maneuver_t::RoundaboutExitClockwise:
            return 288 + exit * cTexts;
        // The later exits take turns.
        case Maneuver_t::LateRoundaboutExitCounterClockwise:
            return 336 + exit * 2 * cTexts;
        case Maneuver_t::LateRoundaboutExitClockwise:
            return 339 + exit * 2 * cTexts;
        default:
            return 0;
    }
}

std::wstring RampText(Maneuver_t ramp, const std::wstring& road) {
    const int withRoad =
        ramp.RampIsExit() ? (ramp.RampIsLeft() ? 249 : 251) : (ramp.RampIsLeft() ? 253 : 255);
    return road.empty() ? Text(Key(withRoad + 1)) : Text(Key(withRoad), road);
}

std::wstring FerryText(const std::wstring& name) {
    return TextWithRoad(257, name);
}

std::wstring VerbFor(std::uint8_t vehicle) {
    constexpr std::uint8_t cMotorcycle = 10;
    switch (vehicle) {
        case cMotorcycle:
        case unt::vehicle::gcOffRoad:
            return Text("autoroute_verb_motorcycle");
        case unt::vehicle::gcBicycle:
            return Text("IDS_MPL_494");
        case unt::vehicle::gcPedestrian:
            return Text("IDS_MPL_493");
        default:
            return Text("IDS_MPL_492");
    }
}

std::wstring CompassText(double heading, const std::wstring& road, const std::wstring& verb) {
    constexpr int cNorth = 223, cDirections = 8;
    constexpr double cStep = 360.0 / cDirections;
    const int direction = static_cast<int>(std::ceil(heading / cStep - 0.5));
    return TextWithRoad(cNorth + std::max(direction, 0) % cDirections, road, verb);
}

class Writer_t {
public:
    Writer_t(NodeList_t& nodes, std::uint8_t vehicle, Links_t& links)
        : mNodes(nodes), mVehicle(vehicle), mLinks(links) {}

    // "Drive east on First St"
    std::wstring GetJoinRoadGuidance(std::size_t index) {
        const Node_t &node = mNodes[index], &next = mNodes[index + 1];
        if (!node.HasLink()) {
            return {};
        }
        const mpl::Link_t& link = mLinks.Get(node.mapId, node.linkId);
        if (link.Type() == unt::line_type::gcFerry) {
            return FerryText(NameOf(link));
        }
        return CompassText(HeadingOf(node, next, link), NameOf(link), VerbFor(mVehicle));
    }

    std::wstring TextAt(std::size_t index) {
        const Node_t& node = mNodes[index];
        const Maneuver_t maneuver = node.maneuver;
        const auto road = [&] { return GetNodeStreetName(mNodes, index, mLinks); };
        if (const int texts = FirstOfThreeTexts(maneuver)) {
            return node.HasLink() ? GetManeuverString(node, road(), texts) : std::wstring();
        }
        switch (maneuver.Turn()) {
            case Maneuver_t::Ramp:
                return RampText(maneuver, road());
            case Maneuver_t::EnterSpecialLink:
                return FerryText(road());
            case Maneuver_t::EnterRoundabout:
                return Text("IDS_MPL_269");
            case Maneuver_t::StartOfLeg:
                return GetJoinRoadGuidance(index);
            case Maneuver_t::EndOfLeg:
                return LeavesTheRoad(index) ? Text("IDS_MPL_262") : std::wstring();
            default:
                return {};
        }
    }

private:
    std::wstring GetManeuverString(const Node_t& node, const std::wstring& road, int firstText) {
        if (!mLinks.Get(node.mapId, node.linkId).IsRamp() || SkipsName(node)) {
            return TextWithRoad(firstText + 2, road);
        }
        return road.empty() ? Text(Key(firstText)) : Text(Key(firstText + 1), road);
    }

    // For more than a few metres: a place on the road seldom lies exactly on its line. From such a
    // node the way is straight, and may go on so at the next ones.
    bool LeavesTheRoad(std::size_t index) const {
        constexpr double cFewMetres = 5;
        const auto isOffRoad = [](const Node_t& node) {
            return node.maneuver.Turn() == Maneuver_t::EndOfLeg;
        };
        if (index > 0 && isOffRoad(mNodes[index - 1])) {
            return false;
        }
        double metres = 0;
        for (; index + 1 < mNodes.size() && isOffRoad(mNodes[index]); ++index) {
            metres += geo::Distance(mNodes[index].position, mNodes[index + 1].position);
        }
        return metres > cFewMetres;
    }

    // In degrees: in which the road begins. A leg without a junction is told by where it ends.
    double HeadingOf(const Node_t& node, const Node_t& next, const mpl::Link_t& link) const {
        const geo::Polyline_t way = ShapeBetween(node, next, link);
        const bool isWholeLeg = mNodes.size() == 2;
        const auto second = std::find_if(isWholeLeg ? std::prev(way.end()) : way.begin(), way.end(),
                                         [&](const auto& point) { return point != way.front(); });
        return second == way.end() ? 0 : geo::Vector_t(geo::Line_t(way.front(), *second)).bearing;
    }

    NodeList_t& mNodes;
    std::uint8_t mVehicle;
    Links_t& mLinks;
};

// The start may lie so close to a junction that nothing is to be said before it. A leg without one
// has the length of its road up to the next, so only the positions tell whether it leads anywhere.
std::size_t FirstToDescribe(const NodeList_t& nodes) {
    if (nodes.size() == 2) {
        return nodes.front().position == nodes.back().position ? nodes.size() : 0;
    }
    std::uint32_t budget = 214;  // two metres
    std::size_t index = 0;
    while (index < nodes.size() && nodes[index].sublinkLength <= budget) {
        budget -= nodes[index++].sublinkLength;
    }
    return index;
}

}  // namespace

void WriteDirections(NodeList_t& nodes, std::uint8_t vehicle, Links_t& links) {
    BuildRouteDirections(nodes, vehicle, links);
    AddRoadSignDirections(nodes, links);
}

void BuildRouteDirections(NodeList_t& nodes, std::uint8_t vehicle, Links_t& links) {
    Writer_t writer(nodes, vehicle, links);
    std::size_t index = FirstToDescribe(nodes);
    if (index + 1 < nodes.size()) {
        nodes.front().name = writer.GetJoinRoadGuidance(index++);
    }
    for (; index + 1 < nodes.size(); ++index) {
        if (std::wstring text = writer.TextAt(index); !text.empty()) {
            nodes[index].name = std::move(text);
        }
    }
}

std::wstring GetNodeStreetName(const NodeList_t& nodes, std::size_t index, Links_t& links) {
    const Node_t& node = nodes[index];
    if (!node.HasLink()) {
        return {};
    }
    const auto linkAt = [&](std::size_t at) -> const mpl::Link_t& {
        return links.Get(nodes[at].mapId, nodes[at].linkId);
    };

    const mpl::Link_t* road = &linkAt(index);
    std::size_t next = NextRoad(nodes, index);
    const auto goOn = [&] {
        road = &linkAt(next);
        next = NextRoad(nodes, next);
    };
    if (SkipsName(node) && next < nodes.size()) {  // of a link that is only passed
        goOn();
    }
    while (!SkipsName(node) && road->IsRamp() && next < nodes.size()) {
        goOn();
    }
    // It may have a name only later on.
    const mpl::Link_t* const first = road;
    while (road->IsUnnamed() && next < nodes.size() && !IsTold(nodes[next])) {
        goOn();
    }
    road = road->IsUnnamed() ? first : road;
    const bool isRamp =
        node.maneuver.Turn() == Maneuver_t::Ramp || (linkAt(index).IsRamp() && !SkipsName(node));
    return isRamp && road->IsUnnamed() ? std::wstring() : NameOf(*road);
}

}  // namespace art
