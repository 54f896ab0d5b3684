/*
 * Finds the points nearest to a position that pass a search's tests, and keeps the best of them in
 * the caller's slots. MDB_get_nrst_pnts walks the points of the work area and hands each to
 * Search_t, which asks the caller's filter, lets a Candidate_t test and measure the point, and
 * ranks it. NotFound from a test only drops that point, while other failures end the search. Once
 * the slots are full, the work area's search box shrinks to the farthest distance kept; it gets
 * its old value back at the end. The winner is read again into `point`.
 */
#include "UNT/nearest/points.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "UNT/core/math/geometry.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/point_names.h"
#include "UNT/nearest/ranking.h"
#include "UNT/nearest/restored.h"
#include "UNT/side/types/brands.h"
#include "UNT/tile/details/declared_fields.h"
#include "UNT/tile/details/point_details.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"

namespace unt {
namespace {

using Input_t = MDB_nrst_pnt_input_type;
using Route_t = std::span<const MDB_rte_pnt_info_type>;
using enum PointSearch_t;

Status_t PassIf(bool condition) {
    return condition ? Status_t::Ok : Status_t::NotFound;
}

// The tests of one point. Each answers NotFound when the point fails it.
class Candidate_t {
public:
    Candidate_t(MDB_work_area_type& wa, const scposn_type& position, const MDB_upnt_type& point,
                const Input_t& input)
        : mWa(wa), mPosition(position), mPoint(point), mInput(input) {
        // Halved before they are added: 90 degrees are 2^30, and twice that no longer fits 32
        // signed bits. The mean latitude sets the scale for the distances of this point.
        mCosLat = CosOfLatitude((position.lat >> 1) + (point.posn.lat >> 1));
        // Set in the body, since the distance needs the cosine above. It is the straight one from
        // the position, which TestRoute replaces.
        result = {.pnt_ref = point.feature_ref,
                  .dist = mdb_seglen(East(), North(), mCosLat),
                  .posn = point.posn,
                  .brand_id = gcNone,
                  .map_id = wa.map_id};
    }

    Status_t Test() {
        UNT_TRY(TestByKind());
        // Relies on the order of PointSearch_t: Ahead, Unranked and Any lie outside this range and
        // ignore `need_phone`.
        const bool mayNeedPhone = mInput.kind >= Category && mInput.kind <= UnrankedPhone;
        return mayNeedPhone && mInput.need_phone ? TestPhone() : Status_t::Ok;
    }

    MDB_nrst_pinfo_type result;

private:
    std::int32_t East() const { return mPoint.posn.lon - mPosition.lon; }
    std::int32_t North() const { return mPoint.posn.lat - mPosition.lat; }
    bool HasDetails() const { return mPoint.poi_ref != gcNone; }

    Status_t TestByKind() {
        const bool byName = !mInput.pattern.empty(), byBrand = !mInput.brands.empty();
        switch (mInput.kind) {
            case Ahead:
                UNT_TRY(TestBearing());
                // Points without details pass on their bearing alone, whatever exit is asked for.
                return !mInput.exit_name.empty() && HasDetails() ? TestExit() : Status_t::Ok;
            case Category:
                return TestCategory();
            case Name:
            case UnrankedName: {
                const Status_t status = byName ? TestName() : Status_t::Ok;
                // Only a name that doesn't fit leads on to the brand; a failed read goes up as it
                // is.
                return status == Status_t::NotFound && byBrand ? TestBrand() : status;
            }
            case AlongRoute:
            case UnrankedAlongRoute:
                UNT_TRY(TestRoute());
                return byName ? TestName() : byBrand ? TestBrand() : Status_t::Ok;
            case UnrankedBrand:
                return byBrand ? TestBrand() : Status_t::Ok;
            default:
                return Status_t::Ok;
        }
    }

    // A point at the position itself lies in every direction.
    Status_t TestBearing() const {
        const std::int32_t bearing = HeadingOf(mPosition, mPoint.posn, mCosLat);
        return PassIf(mPoint.posn == mPosition ||
                      std::abs(std::int64_t{bearing - mInput.heading}) <= mInput.tolerance);
    }

    Status_t TestExit() {
        using namespace lbl_option;
        MDB_upinfo_tag_type info;
        UNT_TRY(MDB_get_pinfo(mWa, info, mPoint));
        MDB_ex_rd_type highway{.hwy_ndx = static_cast<std::int32_t>(info.exit_hwy)};
        std::array<char, gcLabelBufferSize> name{};
        UNT_TRY(PassIf(info.exit_hwy != gcNone));
        UNT_TRY(MDB_get_lbl_id_ex(mWa, highway, name, gcRaw | gcShieldAsIcon | gcAbbreviated));
        return PassIf(mdb_chr_strncmp_lvls(mWa.srt_wa, TextIn(name), mInput.exit_name,
                                           name.size() - 1, 0) == 0);
    }

    Status_t TestCategory() {
        MDB_upinfo_tag_type info;
        UNT_TRY(MDB_get_pinfo(mWa, info, mPoint));
        UNT_TRY(PassIf(mInput.cat_mask == gcNone || (mInput.cat_mask & info.Categories()) != 0));
        if (mInput.pattern.empty()) {
            return Status_t::Ok;
        }
        // Here an alias counts whatever its type, unlike in TestName.
        std::optional<NameMatch_t> match;
        UNT_TRY(compare_substrings(mWa, mPoint, mInput, match));
        return PassIf(match.has_value());
    }

    // Where a point has a second label, that is the one to search in.
    Status_t TestName() {
        // A copy, so that the point being tested keeps its own label.
        MDB_upnt_type named = mPoint;
        if (MDB_upinfo_tag_type info; HasDetails() && Declares(mWa, PoiField_t::SecondLabel)) {
            UNT_TRY(MDB_get_pinfo(mWa, info, mPoint));
            named.label_ref = info.alt_lbl != gcNone ? info.alt_lbl : named.label_ref;
        }
        std::optional<NameMatch_t> match;
        UNT_TRY(compare_substrings(mWa, named, mInput, match));
        UNT_TRY(PassIf(match.has_value()));
        return match->index == 0 ? Status_t::Ok : TestAliasType(match->name);
    }

    Status_t TestAliasType(mdb_lcl_alias_type alias) const {
        mdb_lcl_ha_type_info_type types;
        UNT_TRY(mdb_get_lcl_type_info(mWa, mPoint.local_fields.alias_type_pos, types));
        UNT_TRY(mdb_get_lcl_ha_types(mWa, alias, types));
        return PassIf(alias.alias_type == 0 ||
                      (mInput.alias_type_test &&
                       std::ranges::count(mInput.alias_types, alias.alias_type) > 0));
    }

    Status_t TestBrand() {
        std::uint32_t brand = gcNone;
        UNT_TRY(HasDetails() ? MDB_get_brand_id(mWa, mPoint, brand) : Status_t::NotFound);
        UNT_TRY(PassIf(MDB_typ_is_brand_in_array(brand, mInput.brands)));
        result.brand_id = brand;
        return Status_t::Ok;
    }

    Status_t TestPhone() {
        MDB_upinfo_tag_type info;
        UNT_TRY(MDB_get_pinfo(mWa, info, mPoint));
        return PassIf(!TextIn(info.phone_txt).empty());
    }

    // From the point to the segment that begins at `index`.
    std::uint32_t DistanceTo(Route_t route, std::size_t index, scposn_type& nearest) const {
        return mdb_nearest_segpnt(route[index].posn, route[index + 1].posn, mPoint.posn, nearest,
                                  mCosLat);
    }

    bool IsExcluded(std::uint32_t fromRoute) const {
        for (std::size_t i = 0; i + 1 < mInput.excl.size(); ++i) {
            scposn_type nearest{};
            // If of records 0 to 3 only record 1 has an odd latitude, the segments 0-1 and 2-3
            // count and 1-2 doesn't. A point equally far from both routes is excluded.
            if (!Bit(mInput.excl[i].posn.lat, 0) &&
                DistanceTo(mInput.excl, i, nearest) <= fromRoute) {
                return true;
            }
        }
        return false;
    }

    // The point ranks by the way along the route and from there to it.
    Status_t TestRoute() {
        const Route_t route = mInput.route;
        UNT_TRY(PassIf(route.size() >= 2));
        std::size_t segment = 0;
        scposn_type turnOff{}, nearest{};
        std::uint32_t aside = DistanceTo(route, 0, turnOff);
        for (std::size_t i = 1; i + 1 < route.size(); ++i) {
            // The strict comparison keeps the earliest of equally near segments.
            if (const std::uint32_t distance = DistanceTo(route, i, nearest); distance < aside) {
                aside = distance;
                turnOff = nearest;
                segment = i;
            }
        }
        // A point whose nearest place is the very start of the route lies behind it or level with
        // it, so it is dropped; with `reverse` this goes for the end instead.
        const scposn_type& passed = (mInput.reverse ? route.back() : route.front()).posn;
        UNT_TRY(PassIf(aside <= mInput.max_route_dist && !IsExcluded(aside) && turnOff != passed));
        const MDB_rte_pnt_info_type& before = route[segment];
        // A turn-off 300 past a record at 5000, with the point 200 aside, ranks as 5000 + 200 +
        // 300 = 5500.
        result.dist =
            before.dist + aside +
            mdb_seglen(turnOff.lon - before.posn.lon, turnOff.lat - before.posn.lat, mCosLat);
        return Status_t::Ok;
    }

    MDB_work_area_type& mWa;
    const scposn_type& mPosition;
    const MDB_upnt_type& mPoint;
    const Input_t& mInput;
    std::int32_t mCosLat;
};

class Search_t {
public:
    Search_t(MDB_work_area_type& wa, const scposn_type& position,
             std::span<MDB_nrst_pinfo_type> results, const Input_t* input)
        : mWa(wa), mPosition(position), mResults(results), mInput(input) {}

    Status_t Consider(const MDB_upnt_type& point) {
        // The filter is asked only when there is an input. A refused point answers Ok, because
        // another status would end the walk.
        if (mInput && mWa.pnt_fltr_cb && !mWa.pnt_fltr_cb(mWa, point, mWa.pnt_fltr_data)) {
            return Status_t::Ok;
        }
        constexpr Input_t cAny;
        const Input_t& input = mInput ? *mInput : cAny;
        Candidate_t candidate(mWa, mPosition, point, input);
        const Status_t status = candidate.Test();
        // The kinds from 5 to 9 leave the slots empty, so such a search ends with NotFound even
        // when points passed, unless it is cut short.
        if (status == Status_t::Ok && (input.kind < UnrankedBrand || input.kind > Unranked)) {
            Rank(candidate.result, input.kind != AlongRoute);
        }
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }

    bool HasResults() const { return mTaken > 0; }

private:
    void Rank(const MDB_nrst_pinfo_type& result, bool isByDistance) {
        InsertByDistance(mResults, mTaken, result);
        // Before the slots are full a far point could still get in, so the box must stay. After
        // that, nothing farther than the last slot can. Distances along a route say nothing about
        // the distance from the position, so they must not shrink it.
        if (isByDistance && mTaken > 0 && mTaken == mResults.size()) {
            MDB_tighten_bbx(mWa.srch_bbox, mPosition, mCosLat, mResults.back().dist);
        }
    }

    MDB_work_area_type& mWa;
    const scposn_type mPosition;
    // Reads mPosition, so it must stay declared after it.
    const std::int32_t mCosLat = CosOfLatitude(mPosition.lat);
    std::span<MDB_nrst_pinfo_type> mResults;
    const Input_t* mInput;
    std::size_t mTaken = 0;
};

}  // namespace

Status_t MDB_get_nrst_pnts(MDB_work_area_type& wa, const scposn_type& position,
                           MDB_upnt_type& point, std::span<MDB_nrst_pinfo_type> results,
                           const MDB_nrst_pnt_input_type* input) {
    // Cleared before the first way out, so that empty slots read as reference 0 whatever the
    // answer.
    std::ranges::fill(results, MDB_nrst_pinfo_type());
    if (!MDB_bbxs_ovrlp(wa.srch_bbox, wa.map_bbox)) {
        return Status_t::NotFound;
    }
    // Must come before the search, which narrows the box while it ranks; the destructor runs on
    // the early returns in the loop as well.
    const Restored_t restored(wa.srch_bbox);
    Search_t search(wa, position, results, input);
    Status_t status = MDB_get_1st_pnt(wa, point);
    for (; status == Status_t::Ok; status = MDB_get_nxt_pnt(wa, point)) {
        UNT_TRY(search.Consider(point));
        if (wa.IsCancelled()) {
            return Status_t::Cancelled;
        }
    }
    // The walk's normal end is NotFound; with nothing ranked it is the answer too.
    if (status != Status_t::NotFound || !search.HasResults()) {
        return status;
    }
    point.feature_ref = results.front().pnt_ref;
    return MDB_get_pnt(wa, point);
}

}  // namespace unt
