/*
 * Presents a road link, which the engine stores as several lines, as one run of points. The
 * constructor loads the lines in the direction asked for, and the iterators then step across line
 * ends unnoticed. The find() methods turn places in the link into iterators, and the polyline()
 * methods copy the points between two places, in either direction.
 */
#include "MPL/factory/link.h"

#include <algorithm>
#include <utility>

#include "MPL/exception.h"
#include "MPL/factory/map_reference.h"
#include "MPL/map/search_criteria.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/tile/label_options.h"

namespace mpl {
namespace {

template <typename Iterator>
void Append(Iterator first, const Iterator& last, geo::Polyline_t& path) {
    for (; first != last; ++first) {
        path.push_back(ToPosition(*first));
    }
}

// Walks backwards from the very point that `point` is at.
Link_t::reverse_iterator Backwards(const Link_t::iterator& point) {
    // A reverse iterator yields the element before its base, so the base must be one further on.
    return Link_t::reverse_iterator(std::next(point));
}

}  // namespace

// Moves a place past the end of a line to the next line that has points, so each point has just
// one form and comparisons work. With lines of 3 and 2 points, (0, 3) becomes (1, 0), and (1, 2)
// becomes (2, 0), the end.
Link_t::iterator::iterator(const Lines_t& lines, std::size_t line, std::size_t point)
    : mLines(&lines), mLine(line), mPoint(point) {
    while (mLine < lines.size() && mPoint >= lines[mLine].shape.points.size()) {
        ++mLine;
        mPoint = 0;
    }
}

Link_t::iterator& Link_t::iterator::operator++() {
    if (mLine < mLines->size()) {
        *this = {*mLines, mLine, mPoint + 1};
    }
    return *this;
}

// Skips lines without points. In the same example (1, 0) goes back to (0, 2). At the first point
// it stays where it is, as operator++ does at the end.
Link_t::iterator& Link_t::iterator::operator--() {
    std::size_t line = mLine, pointsBefore = mPoint;
    while (pointsBefore == 0 && line > 0) {
        pointsBefore = (*mLines)[--line].shape.points.size();
    }
    if (pointsBefore > 0) {
        *this = {*mLines, line, pointsBefore - 1};
    }
    return *this;
}

Link_t::iterator Link_t::iterator::operator++(int) {
    const iterator before = *this;
    ++*this;
    return before;
}

Link_t::iterator Link_t::iterator::operator--(int) {
    const iterator before = *this;
    --*this;
    return before;
}

Link_t::Link_t(const MapReference_t& reference, std::uint32_t linkId, std::uint8_t resolution,
               Direction_t direction)
    : mMap(&reference) {
    const Map_t& map = reference.Map();
    SearchCriteria_t criteria(map);
    criteria.Resolution(resolution);
    map.GetLnkHdr(linkId, direction == Reversed, mHeader);
    if (mHeader.lvl_line_cnt == 0) {
        return;
    }
    for (const unt::MDB_uline_type& line : map.FindLinkLines(mHeader)) {
        std::vector<scposn_type>& points = mLines.emplace_back(line).shape.points;
        // The points of each line are turned round here; find() by node mirrors its indices to
        // match.
        if (direction == Reversed) {
            std::ranges::reverse(points);
        }
        mPointCount += points.size();
    }
}

std::uint16_t Link_t::Type() const {
    return mLines.empty() ? 0 : mLines.front().shape.type;
}

bool Link_t::IsRamp() const {
    constexpr std::uint16_t cExtendedRoad = 0x48;  // its subtypes are the standard types, less one
    // Subtype 7 of the extended type, for instance, stands for type 8. An empty link has type 0,
    // so front() is not reached without a line.
    const unsigned type = Type() == cExtendedRoad ? mLines.front().shape.subtype + 1 : Type();
    return type == unt::line_type::gcSlowRamp || type == unt::line_type::gcFastRamp;
}

std::wstring Link_t::Label() const {
    using namespace unt::lbl_option;
    constexpr std::uint32_t cOptions = gcDirectionSuffix | gcTitleCase | gcGenericRampName |
                                       gcLocalName | gcGenericName | gcShieldAsIcon;
    return mLines.empty() ? L"" : mMap->Map().GetLabelAndId(mLines.front(), cOptions).first;
}

const scposn_type& Link_t::front() const {
    MdbAssert(!empty(), __FILE__, __LINE__, mMap->MapId());
    return *begin();
}

const scposn_type& Link_t::back() const {
    MdbAssert(!empty(), __FILE__, __LINE__, mMap->MapId());
    return *--end();
}

Link_t::iterator Link_t::find(std::uint16_t line, std::uint16_t point) const {
    const bool exists = line < mLines.size() && point < mLines[line].shape.points.size();
    return exists ? iterator(mLines, line, point) : end();
}

Link_t::iterator Link_t::find(std::uint32_t nodeId) const {
    const unt::MDB_rte_aseg_info_tag_type place = mMap->Map().GetNodeSegpoint(Id(), nodeId);
    if (place.line_ndx >= mLines.size()) {
        return end();
    }
    if (!mHeader.reverse) {
        return find(place.line_ndx, place.pnt_ndx);
    }
    const std::size_t line = mLines.size() - 1 - place.line_ndx;
    const std::size_t count = mLines[line].shape.points.size();
    return place.pnt_ndx < count ? iterator(mLines, line, count - 1 - place.pnt_ndx) : end();
}

// Both ends are included. From point 3 to point 1 the path is 3, 2, 1: the reverse iterator made
// from `to` stops just after `to` itself.
geo::Polyline_t Link_t::polyline(const iterator& from, const iterator& to) const {
    geo::Polyline_t path;
    if (from <= to) {
        Append(from, std::next(to), path);
    } else {
        Append(Backwards(from), reverse_iterator(to), path);
    }
    return path;
}

geo::Polyline_t Link_t::polyline(const Position_t& from, const Position_t& to) const {
    geo::Polyline_t path;
    path.push_back(ToPosition(from.position));
    // Adds only the points strictly between the two positions. From between points 1 and 2 to
    // between 4 and 5 these are 2, 3, 4; the other way round 4, 3, 2. Within one segment there are
    // none, and the path is just the two positions.
    if (from.after <= to.after) {
        Append(from.after, to.after, path);
    } else if (to.before < from.before) {
        Append(Backwards(from.before), Backwards(to.before), path);
    }
    path.push_back(ToPosition(to.position));
    return path;
}

}  // namespace mpl
