/*
 * Searches the cities and the Japanese places of a tile directly in its tables. Cities use the
 * general name walk, with the filters set by the first call and the steps going on from rec_idx.
 * Prefectures are scanned one after another for a match, while the cities of a prefecture and the
 * housing areas of a city are searched by rank among the children of their parent and settle for
 * the nearest. Position, choice of names and parent stay in the caller's search, because the walks
 * last for one call; for Japanese places the steps therefore need an earlier search.
 */
#include "UNT/index/spell/tile_places.h"

#include "UNT/core/text/collation.h"
#include "UNT/index/tile_names.h"

namespace unt {
namespace {

// A city is listed under its first name; the records of its others follow.
class TileCityWalk_t : public NameWalk_t {
public:
    TileCityWalk_t(MDB_work_area_type& wa, MDB_city_sws_type& search)
        : NameWalk_t(wa.srt_wa, search, WrapsByValue(search)), mTile(wa), mSearch(search) {}

    // The narrowed range is not kept, so it bounds this search but not the later steps.
    Status_t Start(std::string_view text, std::uint32_t& matchCount) {
        RecordRun_t range = RecordRun_t::Of(mTile.city);
        std::uint32_t place = 0;
        UNT_TRY(NarrowToMode(text, range));
        UNT_TRY(Nearest(text, range, place, matchCount));
        UNT_TRY(Progress());
        return MoveTo(place);
    }

    // To the first wanted city of the run, or the last.
    Status_t MoveInto(RecordRun_t run, bool forward) {
        std::uint32_t place = 0;
        // Only the part of the run that lies in the city table is searched.
        UNT_TRY(Seek(run.Within(RecordRun_t::Of(mTile.city)), forward, place));
        return MoveTo(place);
    }

private:
    // The label of the point replaces the record's own if there is a point; otherwise the record's
    // label gives the name. `point` is initialised in both cases.
    Status_t Read(std::uint32_t place, MDB_upnt_type& point, std::string& name) {
        mdb_csc_rec_type city{.csc_rnum = place, .csc_kind = PlaceKind_t::City};
        UNT_TRY(mdb_csc_get_rec(mTile, city));
        UNT_TRY(mdb_csc_get_base_or_last_rec(mTile, city, true));
        MDB_init_pnt(point, city.ref);
        UNT_TRY(city.ref != gcNone ? ReadLabelOfPoint(mTile, point, city.lbl_id) : Status_t::Ok);
        return ReadTileName(mTile, city.lbl_id, name);
    }

    Status_t MoveTo(std::uint32_t place) {
        // The position is set before the read, so it has moved even if the name can't be read.
        mSearch.cur_pos = mSearch.rec_idx = place;
        return Read(place, mSearch.pnt, mSearch.name);
    }

    // The local point keeps comparisons from overwriting the one in the search.
    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        MDB_upnt_type point;
        return Read(place, point, key);
    }

    // The record must begin its chain, have a point if points are asked for, and lie in the state
    // or country of the filter. That last test is made only if the others hold and a filter is
    // set.
    Status_t IsWanted(std::uint32_t place, bool& answer) override {
        mdb_csc_rec_type city{.csc_rnum = place, .csc_kind = PlaceKind_t::City};
        UNT_TRY(Progress());
        UNT_TRY(mdb_csc_get_rec(mTile, city));
        answer = city.BeginsChain() && (!mSearch.pnt_only || city.ref != gcNone);
        return answer && mSearch.fltr.csc_kind != PlaceKind_t::None
                   ? mdb_city_has_csc(mTile, place, mSearch.fltr, answer)
                   : Status_t::Ok;
    }

    Status_t Progress() override { return ReportTileProgress(mTile); }

    MDB_work_area_type& mTile;
    MDB_city_sws_type& mSearch;
};

// One of the three Japanese tables, as a search sees it.
class JapaneseList_t {
public:
    JapaneseList_t(MDB_work_area_type& wa, const Table_t& table, JapaneseSearch_t& search)
        : mTile(wa), mTable(table), mSearch(search) {}

    Status_t ReadKey(std::uint32_t number, std::string& key) const {
        std::uint32_t label = 0;
        UNT_TRY(FindLabel(number, mSearch.use_skey, label));
        return ReadTileName(mTile, label, key);
    }

    // `order` is 0 when text and key agree as far as txt_elem_cnt elements are compared, which is
    // what the prefecture scans wait for.
    Status_t Compare(std::string_view text, std::uint32_t number, int& order) const {
        constexpr unsigned cEveryLevel = 255;
        std::string key;
        UNT_TRY(ReadKey(number, key));
        order = mdb_chr_strncmp_lvls(mTile.srt_wa, text, key, mSearch.txt_elem_cnt, cEveryLevel);
        return Status_t::Ok;
    }

    // Shows the displayed label whatever use_skey says, so a search by the other names still ends
    // with the one for display.
    Status_t Show(std::uint32_t number) const {
        UNT_TRY(FindLabel(number, true, mSearch.lbl));
        return ReadTileName(mTile, mSearch.lbl, mSearch.name);
    }

private:
    // A table with one label has it for both purposes. NotFound in one without.
    Status_t FindLabel(std::uint32_t number, bool displayed, std::uint32_t& label) const {
        JapaneseNames_t names;
        UNT_TRY(GetJapaneseNames(mTile, mTable, number, names));
        // With the labels 12 for display and 40 for searching, either purpose gets its own. With
        // 40 alone both get 40, and with 12 alone both get 12.
        const bool takesDisplayed = displayed ? names.disp_lbl != gcNone : names.srch_lbl == gcNone;
        label = takesDisplayed ? names.disp_lbl : names.srch_lbl;
        return label != gcNone ? Status_t::Ok : Status_t::NotFound;
    }

    MDB_work_area_type& mTile;
    const Table_t& mTable;
    JapaneseSearch_t& mSearch;
};

// The choice of names is stored because the steps read their keys by it too. Flags, element count
// and the parent's number remain as the caller set them.
void Restart(JapaneseSearch_t& search, bool bySortKeys) {
    search.name.clear();
    search.lbl = gcNone;
    search.use_skey = bySortKeys;
}

// The neighbour of a rank among `count`.
Status_t StepRank(const SpellState_t& search, std::uint32_t count, bool forward,
                  std::uint32_t& rank) {
    // This also catches a count of 0, by which the remainder below would divide.
    if (rank >= count) {
        return Status_t::Failure;
    }
    if (rank == (forward ? count - 1 : 0) && !search.Has(spell_flag::gcWrap)) {
        return Status_t::NotFound;
    }
    // The sum is made in 64 bits, as rank + count - 1 may not fit in 32. Of 5 ranks, 0 leads back
    // to 4, and 3 to 7 % 5 = 2.
    rank = (std::uint64_t{rank} + (forward ? 1 : count - 1)) % count;
    return Status_t::Ok;
}

// With wrapping it comes back to the current one at the latest.
Status_t get_nxt_prev_prefecture(MDB_work_area_type& wa, MDB_prefecture_sws_type& search,
                                 bool forward) {
    const JapaneseList_t list(wa, wa.prefecture, search);
    // Prefectures are numbered from 1 and ranks from 0. A pref_idx of 0, as before the first hit,
    // wraps to the largest rank and fails the test against the count.
    std::uint32_t rank = search.pref_idx - 1;
    std::string key;
    UNT_TRY(rank < wa.prefecture.cnt ? list.ReadKey(search.pref_idx, key) : Status_t::Failure);
    // The typed text is not kept, but the current key agrees with it in the elements compared and
    // so serves in its place. pref_idx changes only once another match is found.
    for (int order = 1; order != 0;) {
        UNT_TRY(StepRank(search, wa.prefecture.cnt, forward, rank));
        UNT_TRY(ReportTileProgress(wa));
        UNT_TRY(list.Compare(key, rank + 1, order));
    }
    search.pref_idx = rank + 1;
    return list.Show(search.pref_idx);
}

// The children of one parent, by rank.
class ChildWalk_t {
public:
    // The constructors differ in the child table and the table of sort keys that they choose; the
    // rest of the walk is common to both kinds of children.
    ChildWalk_t(MDB_work_area_type& wa, MDB_prefecture_city_sws_type& search)
        : mTile(wa),
          mList(wa, wa.pref_city, search),
          mSortKeys(wa.pref_city_skey),
          mSearch(search) {}
    ChildWalk_t(MDB_work_area_type& wa, MDB_housing_area_sws_type& search)
        : mTile(wa),
          mList(wa, wa.housing_area, search),
          mSortKeys(wa.housing_area_skey),
          mSearch(search) {}

    Status_t Start(std::string_view text, const JapaneseParent_t& parent) {
        // Must come before the comparisons, since ChildAt reads the parent from the search.
        mSearch.parent = parent;
        if (parent.children.IsEmpty()) {
            return Status_t::NotFound;
        }
        const auto compare = [&](std::uint32_t rank, int& order) {
            std::uint32_t child = 0;
            UNT_TRY(ChildAt(rank, child));
            return mList.Compare(text, child, order);
        };
        RecordRun_t matches;
        UNT_TRY(FindRun({0, parent.children.count}, compare, matches));
        // If the text sorts after all of 5 children, the run begins at 5 and the last rank, 4, is
        // taken. Parents without children were turned away above, so count - 1 can't wrap.
        return MoveTo(std::min(matches.first, parent.children.count - 1));
    }

    // Works on a copy of the rank, so a step refused at the end leaves the position alone.
    Status_t Move(bool forward) {
        std::uint32_t rank = mSearch.rank;
        UNT_TRY(StepRank(mSearch, mSearch.parent.children.count, forward, rank));
        return MoveTo(rank);
    }

private:
    // Children lie one after another in their table: with the first at 21, rank 3 is record 24.
    // With use_skey the table of sort keys turns the rank into a record instead.
    Status_t ChildAt(std::uint32_t rank, std::uint32_t& child) const {
        child = mSearch.parent.children.first + rank;
        return mSearch.use_skey ? GetChildByRank(mTile, mSortKeys, mSearch.parent, rank, child)
                                : Status_t::Ok;
    }

    Status_t MoveTo(std::uint32_t rank) {
        mSearch.rank = rank;
        UNT_TRY(ChildAt(rank, mSearch.cur_idx));
        UNT_TRY(mList.Show(mSearch.cur_idx));
        return ReportTileProgress(mTile);
    }

    MDB_work_area_type& mTile;
    JapaneseList_t mList;
    const Table_t& mSortKeys;
    JapaneseChildSearch_t& mSearch;
};

}  // namespace

// A state outweighs a country when both are given. The position is reset to 0, so that after a
// search without a result the next step begins at record 1.
Status_t MDB_splfnd_nrst_city(MDB_work_area_type& wa, std::string_view text, bool pointsOnly,
                              std::uint32_t country, std::uint32_t state, MDB_city_sws_type& search,
                              std::uint32_t* matchCount) {
    search.pnt_only = pointsOnly;
    search.cur_pos = search.rec_idx = 0;
    search.city_cnt = wa.city.cnt;
    search.fltr = state != gcNone     ? MDB_csc_type{state, PlaceKind_t::State}
                  : country != gcNone ? MDB_csc_type{country, PlaceKind_t::Country}
                                      : MDB_csc_type();
    // Decided before any record is read, and `matchCount` stays unwritten.
    if (pointsOnly && (wa.csc_flags & csc_flag::gcCityBit31Clear) == 0) {
        return Status_t::NotFound;
    }
    std::uint32_t unasked = 0;
    return TileCityWalk_t(wa, search).Start(TypedText(text), matchCount ? *matchCount : unasked);
}

// The end of the run is exclusive and the current city is left out: at record 3 of 10 this looks
// through 4 to 10, and the step back through 1 and 2.
Status_t MDB_splfnd_nxt_city(MDB_work_area_type& wa, MDB_city_sws_type& search) {
    return TileCityWalk_t(wa, search)
        .MoveInto(RecordRun_t::Between(search.rec_idx + 1, wa.city.cnt + 1), true);
}

Status_t MDB_splfnd_prev_city(MDB_work_area_type& wa, MDB_city_sws_type& search) {
    return TileCityWalk_t(wa, search).MoveInto(RecordRun_t::Between(1, search.rec_idx), false);
}

// A run of one record makes the seek apply the search's own conditions to this city.
Status_t mdb_get_city_with_idx(MDB_work_area_type& wa, MDB_city_sws_type& search,
                               std::uint32_t city) {
    return TileCityWalk_t(wa, search).MoveInto({city, 1}, true);
}

Status_t MDB_splfnd_nrst_prefecture(MDB_work_area_type& wa, std::string_view text,
                                    MDB_prefecture_sws_type& search, bool bySortKeys) {
    Restart(search, bySortKeys);
    const JapaneseList_t list(wa, wa.prefecture, search);
    std::uint32_t number = 0;
    // Takes the first match from number 1 on, so the table needs no order. The count is not
    // tested: besides a match, only a status other than Ok from the progress report or from
    // Compare ends the loop.
    for (int order = 1; order != 0;) {
        UNT_TRY(ReportTileProgress(wa));
        UNT_TRY(list.Compare(TypedText(text), ++number, order));
    }
    search.pref_idx = number;
    return list.Show(number);
}

Status_t MDB_splfnd_nxt_prefecture(MDB_work_area_type& wa, MDB_prefecture_sws_type& search) {
    return get_nxt_prev_prefecture(wa, search, true);
}

Status_t MDB_splfnd_prev_prefecture(MDB_work_area_type& wa, MDB_prefecture_sws_type& search) {
    return get_nxt_prev_prefecture(wa, search, false);
}

// The prefecture is read only here. The steps use the parent kept in the search, so a new
// parent_idx takes effect with the next search.
Status_t MDB_splfnd_nrst_prefecture_city(MDB_work_area_type& wa, std::string_view text,
                                         MDB_prefecture_city_sws_type& search, bool bySortKeys) {
    Restart(search, bySortKeys);
    MDB_unpacked_prefecture_type prefecture;
    UNT_TRY(MDB_get_prefecture_rec(wa, search.parent_idx, prefecture));
    return ChildWalk_t(wa, search).Start(TypedText(text), prefecture);
}

// Gives Failure after a search whose parent had no children, as no rank is below a count of 0.
Status_t MDB_splfnd_nxt_prefecture_city(MDB_work_area_type& wa,
                                        MDB_prefecture_city_sws_type& search) {
    return ChildWalk_t(wa, search).Move(true);
}

Status_t MDB_splfnd_prev_prefecture_city(MDB_work_area_type& wa,
                                         MDB_prefecture_city_sws_type& search) {
    return ChildWalk_t(wa, search).Move(false);
}

// Works like the search for the cities of a prefecture, one level down: `parent_idx` is the number
// of such a city.
Status_t MDB_splfnd_nrst_housing_area(MDB_work_area_type& wa, std::string_view text,
                                      MDB_housing_area_sws_type& search, bool bySortKeys) {
    Restart(search, bySortKeys);
    MDB_unpacked_prefecture_city_type city;
    UNT_TRY(MDB_get_prefecture_city_rec(wa, search.parent_idx, city));
    return ChildWalk_t(wa, search).Start(TypedText(text), city);
}

// At the last housing area this gives NotFound and stays there, or goes on to the first with
// gcWrap.
Status_t MDB_splfnd_nxt_housing_area(MDB_work_area_type& wa, MDB_housing_area_sws_type& search) {
    return ChildWalk_t(wa, search).Move(true);
}

Status_t MDB_splfnd_prev_housing_area(MDB_work_area_type& wa, MDB_housing_area_sws_type& search) {
    return ChildWalk_t(wa, search).Move(false);
}

}  // namespace unt
