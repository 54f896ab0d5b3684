// The searches around a position.

#include <algorithm>

#include "GLO/text.h"
#include "MPL/impl/steps.h"
#include "MPL/map/map.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/areas.h"
#include "UNT/nearest/crossings.h"
#include "UNT/nearest/lines/lines.h"

namespace mpl {
namespace {

using unt::shape_mode::gcAllPoints;

// Both single-result forms of GetNrstLines end here; address is null for the one that does not ask
// for an address.
bool FindLine(const Map_t& map, const geo::Position_t& position, unt::MDB_uline_type& line,
              unt::MDB_nrst_linfo_type& nearest, std::uint16_t count,
              unt::MDB_nrst_adrs_type* address) {
    // At least one candidate is made, so front() below is valid even for a count of 0: 0 gives
    // room for 1, and 5 gives room for 5.
    std::vector<unt::MDB_nrst_linfo_type> candidates(std::max<std::size_t>(count, 1));
    const bool isFound =
        map.IsOpen() && MdbFound(MDB_get_nrst_lines(map.WorkArea(), scposn_type::cvt(position),
                                                    line, gcAllPoints, candidates, address),
                                 map.Id());
    // This is written whatever the outcome. On a closed map no search runs and nearest becomes a
    // value-initialized record, so callers must go by the result and not by nearest.
    nearest = candidates.front();
    return isFound;
}

// The engine compares in capitals, and in the map's code page.
bool FindPointsNamed(const Map_t& map, const geo::Position_t& position, unt::MDB_upnt_type& point,
                     Map_t::PointResults_t& results, const std::wstring& name,
                     unt::MDB_nrst_pnt_input_type input) {
    // The converted text stays in a local that outlives the search, whether input.pattern copies
    // it or only refers to it. input itself is a copy, so the caller's criteria are not changed.
    const std::string pattern = glo::string(glo::toupperstr(name), map.Locale());
    input.pattern = pattern;
    return map.IsOpen() && MdbFound(MDB_get_nrst_pnts(map.WorkArea(), scposn_type::cvt(position),
                                                      point, results, &input),
                                    map.Id());
}

}  // namespace

// A closed map gives false before its work area is used, as in the other single-call searches
// here.
bool Map_t::GetNrstArea(const geo::Position_t& position, unt::mdb_ual_type_tag& area) const {
    return IsOpen() &&
           MdbFound(MDB_get_nrst_area(WorkArea(), scposn_type::cvt(position), area, gcAllPoints),
                    Id());
}

bool Map_t::GetNrstLines(const geo::Position_t& position, unt::MDB_uline_type& line,
                         unt::MDB_nrst_linfo_type& nearest, std::uint16_t count) const {
    return FindLine(*this, position, line, nearest, count, nullptr);
}

bool Map_t::GetNrstLines(const geo::Position_t& position, unt::MDB_uline_type& line,
                         unt::MDB_nrst_linfo_type& nearest, std::uint16_t count,
                         unt::MDB_nrst_adrs_type& address) const {
    return FindLine(*this, position, line, nearest, count, &address);
}

bool Map_t::GetNrstLines(const geo::Position_t& position, LineResults_t& results) const {
    // The engine needs a line to work in, but this form hands back only the results, so the line
    // is dropped.
    unt::MDB_uline_type line;
    return IsOpen() && MdbFound(MDB_get_nrst_lines(WorkArea(), scposn_type::cvt(position), line,
                                                   gcAllPoints, results),
                                Id());
}

bool Map_t::GetNrstAddressInfo(unt::MDB_uline_type line, const unt::MDB_nrst_linfo_type& nearest,
                               unt::MDB_nrst_adrs_type& address) const {
    return IsOpen() &&
           MdbFound(MDB_get_nrst_adr(WorkArea(), line, gcAllPoints, nearest, address), Id());
}

bool Map_t::GetNrstXLines(const geo::Position_t& position, unt::MDB_uline_type& baseLine,
                          unt::MDB_uline_type& otherLine, unt::MDB_nrst_xinfo_type& crossing,
                          std::uint16_t mostLines) const {
    // mostLines carries two things: a count, and the cSecondPass flag. The flag chooses the mode
    // and is then masked out, so n | cSecondPass searches with n in SecondPass mode, while plain n
    // searches with n in SharedPoints mode.
    const auto how = (mostLines & cSecondPass) != 0 ? unt::CrossingMode_t::SecondPass
                                                    : unt::CrossingMode_t::SharedPoints;
    return IsOpen() &&
           MdbFound(MDB_get_nrst_xlines(WorkArea(), scposn_type::cvt(position), baseLine, otherLine,
                                        gcAllPoints, crossing, mostLines & ~cSecondPass, how),
                    Id());
}

bool Map_t::GetNrstPoints(const geo::Position_t& position, unt::MDB_upnt_type& point,
                          PointResults_t& results, const std::wstring& name) const {
    // An empty name asks for any kind of match; its pattern is still set, to an empty text, by
    // FindPointsNamed.
    return FindPointsNamed(
        *this, position, point, results, name,
        {.kind = name.empty() ? unt::PointSearch_t::Any : unt::PointSearch_t::Name});
}

bool Map_t::GetNrstPointsAlongRoute(const RoutePoints_t& route, const RoutePoints_t& excluded,
                                    const geo::Position_t& position, const geo::Semidiff_t& radius,
                                    unt::MDB_upnt_type& point, PointResults_t& results,
                                    const std::wstring& name) const {
    constexpr std::uint16_t cRoomForNames = 64;
    // The kind is AlongRoute whether or not a name is given; the name goes in only as the pattern.
    // The radius is passed on in semicircles, the engine's unit of distance here.
    return FindPointsNamed(*this, position, point, results, name,
                           {.kind = unt::PointSearch_t::AlongRoute,
                            .text_buf_sz = cRoomForNames,
                            .route = route,
                            .excl = excluded,
                            .max_route_dist = radius.Semicircles()});
}

auto Map_t::FindNrstAreas(const NrstCriteria_t& criteria) const
    -> Found_t<Area_t, scposn_type, NrstCriteria_t> {
    // The two steps share one scposn_type as their state: the first sets it from the criteria, and
    // the next ones go on with it.
    return {*this, criteria, &Map_t::GetFirstNrstArea, &Map_t::GetNextNrstArea};
}

glo::AutoPtr<Area_t> Map_t::GetFirstNrstArea(scposn_type& position,
                                             const NrstCriteria_t& criteria) const {
    // The filter goes into the work area of the map and not into the position that is carried from
    // step to step. It has to be set before the first step, and an area search with other criteria
    // on the same map replaces it.
    Apply(criteria, WorkArea().area_fltr);
    position = scposn_type::cvt(criteria.position);
    return impl::FirstItem<Area_t>(Id(), [&](Area_t& area) {
        return MDB_get_1st_nrst_area(WorkArea(), position, area, gcAllPoints, &area.aux);
    });
}

void Map_t::GetNextNrstArea(Item_t<Area_t>& area, scposn_type& position) const {
    // The item is both the area that the engine steps on from and the place for the next one, so
    // it must still hold an area when this is called.
    impl::KeepIfFound(
        area, MDB_get_nxt_nrst_area(WorkArea(), position, *area, gcAllPoints, &area->aux), Id());
}

}  // namespace mpl
