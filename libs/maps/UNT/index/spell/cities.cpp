/*
 * Finds cities by name and steps through them, over the whole city table or over the list of one
 * state or country. The nearest search picks the range, finds the text's place and settles there;
 * the next and previous ones step on from it. Each call builds a new walk, so the city, its run of
 * duplicates and the list's slice are kept in the caller's search. A nearest search must therefore
 * come first.
 */
#include "UNT/index/spell/cities.h"

#include <functional>

#include "UNT/index/file/accelerators.h"
#include "UNT/index/file/duplicates.h"
#include "UNT/index/file/street_lists.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Search_t = MDB_mdr_city_sws_type;

// A record that isn't a base has its base loaded, as city_rnum is read there. If that is 0, the
// block info under base_city decides. Block info that can't be read counts as no streets, but an
// unreadable base is a failure.
Status_t city_has_streets(const Index_t& index, const MDB_mdr_ucity_type& city, bool& answer) {
    MDB_mdr_ucity_type base = city;
    UNT_TRY(city.is_base ? Status_t::Ok : MDB_mdr_get_city(index, base, city.base_city));
    MDB_mdr_city_lloc_blk_info_type block;
    answer = base.city_rnum != 0 ||
             (MDB_mdr_get_city_lloc_blk_info(index, city.base_city, block) == Status_t::Ok &&
              block.entry_cnt != 0);
    return Status_t::Ok;
}

// Its places are the records of the city table, or the entries of a region's list.
class CityWalk_t : public IndexWalk_t {
public:
    CityWalk_t(Index_t& index, Search_t& search)
        : IndexWalk_t(index, search, search.Has(spell_flag::gcWrap)), mSearch(search) {}

    Status_t Start(std::string_view text, bool reusePrefix) {
        UNT_TRY(GetUserLanguage(mIndex, mLanguage));
        RecordRun_t range = RecordRun_t::Of(mIndex.cities);
        if (HasList()) {
            UNT_TRY(OpenList());
            range = mSearch.list_range;
        } else {
            // Narrowing by mode and the city cache serve the whole table only; a list keeps its
            // full slice as the range.
            UNT_TRY(NarrowToMode(text, range, &mIndex.city_cache, reusePrefix));
        }
        std::uint32_t place = 0;
        std::uint32_t matchCount = 0;
        UNT_TRY(Nearest(text, range, place, matchCount));
        return MoveTo(place);
    }

    Status_t Move(bool forward) {
        if (mSearch.city_idx == gcNone) {
            return Status_t::Failure;
        }
        UNT_TRY(GetUserLanguage(mIndex, mLanguage));
        // The step leaves from the whole run of duplicates. With city_idx 10 and dup_cnt 3 it
        // passes records 10 to 12 at once, so the city comes once. In a list, the run is first
        // turned into the entries that name these records.
        RecordRun_t current{mSearch.city_idx, mSearch.dup_cnt};
        UNT_TRY(HasList() ? FindEntriesOf(current, current) : Status_t::Ok);
        std::uint32_t place = 0;
        UNT_TRY(Step(HasList() ? mSearch.list_range : RecordRun_t::Of(mIndex.cities), current,
                     forward, place));
        return MoveTo(place);
    }

private:
    bool HasList() const { return IsGiven(mSearch.list); }
    bool IsStateList() const { return mSearch.list.csc_kind == PlaceKind_t::State; }

    Status_t OpenList() {
        if (!HasFlag(SpellingTable(mIndex, mSearch.list.csc_kind), spelling_flag::gcCityList)) {
            return Status_t::Failure;
        }
        return FindSpellingSlice(mIndex, mSearch.list, &Spelling_t::city_tbl_rnum,
                                 IsStateList() ? mIndex.state_cities : mIndex.cntry_cities,
                                 mSearch.list_range);
    }

    Status_t CityAt(std::uint32_t place, std::uint32_t& number) const {
        number = place;
        return !HasList()      ? Status_t::Ok
               : IsStateList() ? MDB_mdr_get_state_city_id(mIndex, place, number)
                               : MDB_mdr_get_cntry_city_id(mIndex, place, number);
    }

    // A list may name every duplicate of a city.
    Status_t FindEntriesOf(RecordRun_t duplicates, RecordRun_t& entries) const {
        const auto isDuplicate = [&](std::uint32_t place, bool& answer) {
            std::uint32_t number = 0;
            UNT_TRY(CityAt(place, number));
            answer = duplicates.Contains(number);
            return Status_t::Ok;
        };
        return FindRunAround(mSearch.list_range, mSearch.list_pos, isDuplicate, entries);
    }

    Status_t MoveTo(std::uint32_t place) {
        std::uint32_t number = 0;
        RecordRun_t duplicates;
        UNT_TRY(CityAt(place, number));
        UNT_TRY(MDB_mdr_get_city(mIndex, mSearch.city, number));
        UNT_TRY(ReadName(mIndex, mSearch.city, mSearch.name));
        // Cleared first, since IfReadable can turn a failed read into Ok, and the regions of the
        // city before would then remain.
        mSearch.state_name.clear();
        mSearch.cntry_name.clear();
        UNT_TRY(
            IfReadable(ReadRegionNames(mIndex, number, mSearch.state_name, mSearch.cntry_name)));
        UNT_TRY(MDB_mdr_find_exact_city_matches(mIndex, number, duplicates));
        // May move the start of the run past names that lie in damaged maps, so city_idx isn't
        // always the first match.
        UNT_TRY(BeginReadable(duplicates, std::bind_front(ReadCityName, std::ref(mIndex))));
        mSearch.city_idx = duplicates.first;
        mSearch.dup_cnt = duplicates.count;
        mSearch.canon_city_idx = mSearch.city.base_city;
        // Counts from 0, while places count from 1: place 12 of a list gives 11. Without a list
        // the first duplicate counts, so place 12 in a run from 10 gives 9.
        mSearch.cur_pos = (HasList() ? place : duplicates.first) - 1;
        mSearch.list_pos = HasList() ? place : gcNone;
        return Status_t::Ok;
    }

    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        std::uint32_t number = 0;
        UNT_TRY(CityAt(place, number));
        return ReadCityName(mIndex, number, key);
    }

    Status_t Narrow(std::string_view text, std::size_t length, RecordRun_t& hint) override {
        // Accelerators work on record numbers of the city table, which are not places in a list,
        // so a list uses none.
        const unsigned accelerator = HasList() ? 0 : Bits(mIndex.cities.flags, 5, 3);
        return Accelerate(mIndex, accelerator, mIndex.cities, text, length, hint);
    }

    // Compares both flag bits with the one that would shut this city out. With neither flag set,
    // or both, the sides differ and the city passes. With gcOnlyNdxFlag alone, a city without the
    // flag gives equal sides and fails.
    bool WantsNdxFlag(bool flag) const {
        using namespace spell_flag;
        return (mSearch.flags & (gcOnlyNdxFlag | gcNoNdxFlag)) !=
               (flag ? gcNoNdxFlag : gcOnlyNdxFlag);
    }

    Status_t IsWanted(std::uint32_t place, bool& answer) override {
        std::uint32_t number = 0;
        MDB_mdr_ucity_type city;
        UNT_TRY(CityAt(place, number));
        UNT_TRY(MDB_mdr_get_city(mIndex, city, number));
        answer = IsListed(mSearch.map_list, city.map_rnum) &&
                 IsShownName(city, mSearch.flags, mLanguage) && WantsNdxFlag(city.ndx_flag);
        if (answer && mSearch.Has(spell_flag::gcWithStreets) &&
            HasFlag(mIndex.cities, city_flag::gcStreetList | city_flag::gcStreetBlock)) {
            UNT_TRY(city_has_streets(mIndex, city, answer));
        }
        if (answer && mSearch.csc_fltr_type != PlaceFilterKind_t::None) {
            Containers_t labels;
            UNT_TRY(MDB_mdr_get_city_st_cntry(mIndex, city.map_rnum, number, true, labels));
            UNT_TRY(in_csc_fltr(mIndex, mSearch, labels, answer));
        }
        return Status_t::Ok;
    }

    Search_t& mSearch;
    std::uint8_t mLanguage = 0;
};

}  // namespace

Status_t MDB_mdr_splfnd_nrst_city(Index_t& index, std::string_view text, Search_t& search,
                                  bool reusePrefix) {
    // Reset before anything can fail, so that a search without a result leaves no old city for
    // Move to step from.
    search.city_idx = search.list_pos = gcNone;
    search.city_cnt = index.cities.cnt;
    return CityWalk_t(index, search).Start(TypedText(text), reusePrefix);
}

Status_t MDB_mdr_splfnd_nxt_city(Index_t& index, Search_t& search) {
    return CityWalk_t(index, search).Move(true);
}

Status_t MDB_mdr_splfnd_prev_city(Index_t& index, Search_t& search) {
    return CityWalk_t(index, search).Move(false);
}

}  // namespace unt
