// The nearest road crossings.

#include "UNT/nearest/crossings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "MAP/nearest/impl/results.h"
#include "MAP/types/filters.h"
#include "UNT/core/math/fixed_point.h"
#include "UNT/tile/label_options.h"

namespace map {
namespace {

using Intersection_t = Nearest_t::NearestIntersection_t;
namespace lbl_option = unt::lbl_option;

// Passed to GetNrstXLines in one argument with the cSecondPass flag, so the number must not use
// that flag's bit.
constexpr std::uint16_t cMostRoads = 5;

constexpr std::uint32_t cRoadLabel = lbl_option::gcTitleCase | lbl_option::gcGenericRampName |
                                     lbl_option::gcLocalName | lbl_option::gcGenericName |
                                     lbl_option::gcShieldAsIcon;

// A position that the engine left out.
bool IsSet(const scposn_type& position) {
    // The latitude alone decides; the longitude of a position left out is not looked at.
    return position.lat != unt::gcUnsetLat;
}

std::wstring LabelOf(const mpl::Map_t& map, const unt::MDB_nrst_xline_type& road,
                     std::uint32_t options) {
    return map.GetLabelAndId(map.Line(road.feature_ref), options).first;
}

std::wstring Joined(const std::vector<std::wstring>& streets) {
    static const std::wstring& separator = *new std::wstring(impl::Text("IDS_MAP_40"));
    std::wstring name;
    for (const std::wstring& street : streets) {
        // Comparing addresses instead of texts finds the first street, which gets no separator
        // before it. Without streets the name stays empty.
        name += (&street == &streets.front() ? L"" : separator) + street;
    }
    return name;
}

// Needs at least one road, which FindIntersection checks beforehand. The first road supplies the
// feature, the key and the first street, so any reordering by PutBestRoadFirst must be done by
// now.
Intersection_t Describe(const mpl::Map_t& map, const unt::MDB_nrst_xinfo_type& crossing) {
    const unt::MDB_nrst_xline_type& first = crossing.lines.front();
    const mpl::Line_t firstLine = map.Line(first.feature_ref);
    Intersection_t found;
    found.position = mpl::ToPosition(crossing.xpnt);
    found.distance = crossing.dist;
    found.info = {.index = first.feature_ref,
                  .map = map,
                  .type = firstLine.shape.type,
                  .subtype = firstLine.shape.subtype,
                  .key = impl::MakeKey(unt::qmap_kind::gcIntersection,
                                       unt::QmapFeature_t{.map_id = map.Id(),
                                                          .posn = crossing.xpnt,
                                                          .feature_ref = first.feature_ref,
                                                          .wa = &map.WorkArea()})};
    // Without a previous point the road starts at the crossing, without a next one it ends there.
    // With both, isAtStart stays unknown; with neither, the first test wins and it is true.
    if (!IsSet(first.prev_pnt)) {
        found.isAtStart = true;
    } else if (!IsSet(first.next_pnt)) {
        found.isAtStart = false;
    }
    for (const unt::MDB_nrst_xline_type& road : crossing.lines) {
        const std::wstring street = LabelOf(map, road, cRoadLabel | lbl_option::gcDirectionSuffix);
        // A street often has several records at one crossing. Labels A, B, A give the streets A, B
        // in order of first appearance.
        if (std::ranges::find(found.streets, street) == found.streets.end()) {
            found.streets.push_back(street);
        }
    }
    found.name = Joined(found.streets);
    return found;
}

// False when no road but that of the traveller crosses there.
bool PutBestRoadFirst(const mpl::Map_t& map, const Nearest_t::NearestLine_t& travelled,
                      double heading, unt::MDB_nrst_xinfo_type& crossing) {
    // CalculateXRoadDelta returns at most a quarter turn, so starting from half a turn lets the
    // first named road that is tried become the candidate.
    double least = std::numbers::pi;
    auto best = crossing.lines.end();
    for (auto road = crossing.lines.begin(); road != crossing.lines.end(); ++road) {
        // Without any neighbouring point a road has no direction to judge. The loop ends here, so
        // roads listed after it are not considered either.
        if (!IsSet(road->prev_pnt) && !IsSet(road->next_pnt)) {
            break;
        }
        if (road->feature_ref == travelled.lineInfo.feature_ref) {
            continue;
        }
        // A road that goes on past the crossing is judged from its previous point; the next point
        // serves only where the road starts here.
        const scposn_type& from = IsSet(road->prev_pnt) ? road->prev_pnt : road->next_pnt;
        const double delta =
            CalculateXRoadDelta(heading, mpl::ToPosition(from), mpl::ToPosition(crossing.xpnt));
        // The label is looked up only for a road that beats the best so far, and a road without
        // one can't win.
        if (delta < least && !LabelOf(map, *road, cRoadLabel).empty()) {
            least = delta;
            best = road;
        }
    }
    if (best == crossing.lines.end()) {
        return false;
    }
    // The displaced road takes the winner's old place: with C the best, A, B, C becomes C, B, A.
    std::iter_swap(crossing.lines.begin(), best);
    return true;
}

}  // namespace

Nearest_t::Intersection_t Nearest_t::FindIntersection(const geo::Position_t& position,
                                                      std::uint64_t radius,
                                                      const AcceptCrossing_t& accepts) const {
    Intersection_t found;
    for (const MapInfo_t& searched : mMaps) {
        if (!searched.lines || !searched.map.IsOpen()) {
            continue;
        }
        impl::MapSearch_t search(searched.map, mCircle, mResolution);
        search.LineTypes(RoadFilter());
        unt::MDB_uline_type baseLine, otherLine;
        unt::MDB_nrst_xinfo_type crossing;
        // The order of the tests matters. The callback comes last because it may reorder the roads
        // and look up labels, so it is asked only about a crossing that is near enough, has roads
        // and beats the one found so far. At equal distance the earlier map's crossing stays.
        if (searched.map.GetNrstXLines(position, baseLine, otherLine, crossing,
                                       cMostRoads | mpl::Map_t::cSecondPass) &&
            crossing.dist <= radius && !crossing.lines.empty() &&
            (!found.IsKnown() || crossing.dist < found.GetValue().distance) &&
            accepts(searched.map, crossing)) {
            found = Describe(searched.map, crossing);
        }
    }
    return found;
}

Nearest_t::Intersection_t Nearest_t::NearestIntersection() const {
    return FindIntersection(mCircle.centre, mCircle.radius.Semicircles(),
                            [](const auto&, const auto&) { return true; });
}

Nearest_t::Intersection_t Nearest_t::NearestIntersection(const NearestLine_t& road,
                                                         const geo::Position_t& position,
                                                         double heading) const {
    // Widened before doubling, as 32 bits could overflow: 0x80000000 times two would become 0.
    const std::uint64_t radius = std::uint64_t{mCircle.radius.Semicircles()} * 2;
    return FindIntersection(position, radius, [&](const auto& map, auto& crossing) {
        return PutBestRoadFirst(map, road, heading * std::numbers::pi / 180, crossing);
    });
}

// Heading north, a road from due east runs at 270° towards the crossing. It is exactly square and
// from the right, so it gets 0 - 15 = -15°, in radians; its mirror image from the west gets 0. The
// heading must lie within one turn of zero, since withinOneTurn adds a turn just once.
double CalculateXRoadDelta(double heading, const geo::Position_t& from,
                           const geo::Position_t& crossing) {
    using std::numbers::pi;
    constexpr double cAdvantageFromTheRight = pi / 12;
    constexpr double cHalfTurn = 1u << 31;  // semicircles
    const auto withinOneTurn = [](double angle) { return angle < 0 ? angle + 2 * pi : angle; };

    const double bearing = withinOneTurn(LineBearing(from, crossing) * (pi / cHalfTurn));
    const double own = withinOneTurn(heading);
    const double between = std::abs(bearing - own);
    // Taking off half a turn is enough, because only the distance from square counts: 200° becomes
    // 20°, which is 70° off, just like 160°.
    const double offSquare = std::abs(pi / 2 - (between > pi ? between - pi : between));
    const bool isFromTheRight = (bearing > own) == (between > pi);
    return isFromTheRight ? offSquare - cAdvantageFromTheRight : offSquare;
}

std::int32_t LineBearing(const geo::Position_t& from, const geo::Position_t& to) {
    // Differences wrap: the shorter way may cross the 180° meridian.
    const auto difference = [](std::int32_t a, std::int32_t b) {
        // Unsigned subtraction wraps by definition, where signed overflow would be undefined: from
        // 0x7FFFFFFF to 0x80000000 the difference is 1.
        return static_cast<std::int32_t>(static_cast<std::uint32_t>(b) -
                                         static_cast<std::uint32_t>(a));
    };
    // Added in 64 bits, since two latitudes near 90°, each about 2^30 semicircles, would overflow
    // 32 bits.
    const auto meanLat = static_cast<std::int32_t>((std::int64_t{from.Lat()} + to.Lat()) >> 1);
    // Degrees of longitude shrink with the cosine of the latitude: at 60° they count half. The
    // shift removes the scale of the fixed-point cosine.
    const std::int64_t eastward =
        std::int64_t{unt::MTH_fixd_cos_s32(meanLat)} * difference(from.Lon(), to.Lon()) >> 31;
    const std::int32_t angle =
        unt::MTH_atan4_l(static_cast<std::int32_t>(-eastward), difference(from.Lat(), to.Lat()));
    // Together with the negated eastward part this turns the angle into one that grows clockwise
    // from north: due east gives half a turn, less a quarter, so a quarter turn.
    return difference(unt::gcQuarterTurn, angle);
}

}  // namespace map
