#include "UNT/nearest/segment_crossing.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "UNT/core/math/fixed_point.h"
#include "UNT/road/links/link_lines.h"

namespace unt {
namespace {

// East and north of the first segment's start, so that the 180° meridian does no harm.
struct Offset_t {
    std::int64_t x, y;

    friend bool operator==(const Offset_t&, const Offset_t&) = default;
};

// Twice the area of the triangle, with a sign for the side of p-q on which r lies. All of it wraps
// only for segments that go a good way round the earth.
std::int64_t SideOf(const Offset_t& p, const Offset_t& q, const Offset_t& r) {
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
}

// On different sides, or only one of them on the line.
bool Straddle(std::int64_t first, std::int64_t second) {
    return (first > 0) != (second > 0) || (first < 0) != (second < 0);
}

std::uint64_t Magnitude(std::int64_t value) {
    return value < 0 ? -static_cast<std::uint64_t>(value) : value;
}

// `part` / `whole` in Q31.
std::int32_t Share(std::uint64_t part, std::uint64_t whole) {
    const int excess = std::max(0, static_cast<int>(std::bit_width(whole)) - 31);
    return mdb_fxd_div_s32(part >> excess, whole >> excess);
}

}  // namespace

bool mdb_segx_chk_unrounded(SegmentEnds_t a, SegmentEnds_t b, scposn_type& crossing) {
    crossing.lat = gcUnsetLat;
    const scposn_type origin = Unmarked(a[0]);
    const auto offset = [&](const scposn_type& point) {
        return Offset_t{point.lon - origin.lon, Unmarked(point).lat - origin.lat};
    };
    const Offset_t a0 = offset(a[0]), a1 = offset(a[1]), b0 = offset(b[0]), b1 = offset(b[1]);
    const std::int64_t before = SideOf(b0, b1, a0), behind = SideOf(b0, b1, a1);
    if (a0 == b0 || a0 == b1 || a1 == b0 || a1 == b1 || !Straddle(before, behind) ||
        !Straddle(SideOf(a0, a1, b0), SideOf(a0, a1, b1))) {
        return false;
    }
    const std::int32_t share = Share(Magnitude(before), Magnitude(before) + Magnitude(behind));
    crossing = behind == 0 ? Unmarked(a[1])
                           : scposn_type{origin.lat + mdb_fxd_mul_s32(a1.y, share),
                                         origin.lon + mdb_fxd_mul_s32(a1.x, share)};
    return true;
}

bool mdb_segx_chk(SegmentEnds_t a, SegmentEnds_t b, scposn_type& crossing) {
    constexpr std::int32_t cMapUnit = 256;
    if (!mdb_segx_chk_unrounded(a, b, crossing)) {
        return false;
    }
    crossing = {(crossing.lat + cMapUnit / 2) & -cMapUnit,
                (crossing.lon + cMapUnit / 2) & -cMapUnit};
    return true;
}

}  // namespace unt
