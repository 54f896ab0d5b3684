/*
 * Finds features by name and steps through them, subject to filters on maps, places, language and
 * subtype. Feature numbers follow the order of the names, so the walks of several classes are
 * merged by number: Seek takes the nearest feature that a class stands on in the direction of
 * travel. A nearest search leaves the language, the wanted cities, the range and the class slices
 * in the caller's search. Next and previous calls build a new walk on that state and need it
 * filled in.
 */
#include "UNT/index/spell/features.h"

#include <algorithm>
#include <bit>

#include "UNT/index/file/accelerators.h"
#include "UNT/index/file/duplicates.h"
#include "UNT/index/record_reader.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Search_t = MDB_mdr_feat_sws_type;
using Class_t = MDB_mdr_feat_grp_sws_type;

// A record of a class. Its features rise.
struct Member_t {
    std::uint32_t feature = 0;
    std::uint8_t subtype = 0;
    bool begins_name = false;
};

// Both lists of types have the size of their numbers, less one, in their flags.
unsigned NumberSizeOf(const Table_t& table) {
    return Bits(table.flags, 0, 2) + 1;
}

// Reads a record in the layout of the list being walked. A type's list holds one subtype, so that
// comes from the mask: 0x20 gives 5. A group's record has it in its first byte. The other bytes
// hold the feature and, in the last bit, the mark: 3 bytes give 23 bits of feature and 1 of
// begins_name.
Status_t GetMember(const Index_t& index, const Class_t& walked, std::uint32_t number,
                   Member_t& member) {
    const Table_t& table = walked.type_code ? index.feat_rec_list : index.feat_grps;
    const unsigned size = walked.type_code ? NumberSizeOf(table) : table.rec_sz - 1;
    RecordReader_t in(index.mdr_file, table, number);
    member.subtype = walked.type_code ? std::countr_zero(walked.sub_mask) : in.Take(1);
    member.feature = in.TakeBits(8 * size - 1);
    member.begins_name = in.TakeBits(1);
    return in.Status();
}

// The first record of each type follows its code. Without a list for the type it changes nothing.
Status_t OpenTypeList(const Index_t& index, Class_t& walked) {
    std::uint16_t code = 0;
    if (mdb_mdr_get_feat_tcs(walked.grp_type, code) != Status_t::Ok) {
        return Status_t::Ok;
    }
    // Subtypes count up from the group's code: group 2 with mask 0x8 gives 0x4540 + 3 = 0x4543.
    code += std::countr_zero(walked.sub_mask);
    const Table_t& types = index.feat_type_ndx;
    const auto compare = [&](std::uint32_t number, int& order) {
        RecordReader_t in(index.mdr_file, types, number);
        order = OrderOf<std::uint32_t>(code, in.Take(sizeof code));
        return in.Status();
    };
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        RecordReader_t in(index.mdr_file, types, number);
        in.Skip(sizeof code);
        start = in.Take(NumberSizeOf(types));
        // Record numbers start at 1, so 0 can't be a start.
        return start != 0 ? Status_t::Ok : Status_t::Failure;
    };
    RecordRun_t found;
    UNT_TRY(FindRun(RecordRun_t::Of(types), compare, found));
    if (found.IsEmpty()) {
        return Status_t::Ok;
    }
    walked.type_code = code;
    return FindSlice(types, found.first, startOf, index.feat_rec_list.cnt, walked.slice);
}

// A group without a header is no failure: the slice stays as OpenClasses reset it.
Status_t OpenGroup(const Index_t& index, Class_t& walked) {
    const auto compare = [&](std::uint32_t number, int& order) {
        mdr_feat_grp_rec_type header;
        UNT_TRY(MDB_mdr_get_feat_hdr_rec(index, header, number));
        order = OrderOf(walked.grp_type, header.grp_type);
        return Status_t::Ok;
    };
    RecordRun_t found;
    UNT_TRY(FindRun(RecordRun_t::Of(index.feat_hdrs), compare, found));
    return found.IsEmpty() ? Status_t::Ok : FindFeatureGroup(index, found.first, walked.slice);
}

// Those of a class's records `within` whose features lie in a run.
Status_t FindMembers(const Index_t& index, const Class_t& walked, RecordRun_t within,
                     RecordRun_t features, RecordRun_t& members) {
    const auto compare = [&](std::uint32_t number, int& order) {
        Member_t member;
        UNT_TRY(GetMember(index, walked, number, member));
        // For a run of 100 to 119, feature 99 gives 1, as the run lies after it, and 120 gives -1.
        // The search relies on the features of a class rising.
        order = member.feature < features.first ? 1 : member.feature >= features.End() ? -1 : 0;
        return Status_t::Ok;
    };
    return FindRun(within, compare, members);
}

// The answer is noted in the index, and with `reuse` taken from there.
Status_t NarrowClass(Index_t& index, Class_t& walked, RecordRun_t features, bool reuse) {
    if (features == RecordRun_t::Of(index.features)) {
        walked.in_range = walked.slice;
        return Status_t::Ok;
    }
    ClassCache_t& cache = walked.type_code ? index.type_cache : index.group_cache;
    const std::uint16_t key = walked.type_code.value_or(walked.grp_type);
    // A noted answer holds only for the same key and the same run of features. Each cache has room
    // for one, so with several groups a later one replaces an earlier one.
    if (!reuse || cache.key != key || cache.features != features) {
        RecordRun_t members;
        UNT_TRY(FindMembers(index, walked, walked.slice, features, members));
        cache = {key, features, members};
    }
    walked.in_range = cache.members;
    return Status_t::Ok;
}

bool IsWantedCity(const Search_t& search, std::uint32_t city) {
    return search.fltr_cities.Contains(city) ||
           std::ranges::any_of(search.fltr_base_cities,
                               [&](RecordRun_t bases) { return bases.Contains(city); });
}

Status_t PassesPlaces(Index_t& index, const Search_t& search, const MDB_mdr_ufeat_type& feature,
                      bool& passes) {
    using enum PlaceFilterKind_t;
    const PlaceFilterKind_t kind = search.csc_fltr_type;
    passes = IsListed(search.map_list, feature.map_rnum);
    if (!passes || kind == None) {
        return Status_t::Ok;
    }
    const bool namesCities = HasFlag(index.features, feature_flag::gcContainer) &&
                             HasFlag(index.features, feature_flag::gcCitiesOfIndex);
    const std::uint32_t cityBit = ContainerCityBit(index);
    const bool isInCity = (feature.feat_val & cityBit) != 0;
    // CityById is settled by number alone. So is CityByName, if the duplicates were given and the
    // feature names a city; otherwise its names are compared below.
    if (kind == CityById || (kind == CityByName && isInCity && !search.fltr_cities.IsEmpty())) {
        // Without the city bit, feat_val is a record number: if the bit is 0x8000, 0x8012 stands
        // for city 0x12.
        passes = isInCity && IsWantedCity(search, feature.feat_val & ~cityBit);
        // An index whose features don't name its cities can't answer CityById, so that is a
        // Failure and not a mere rejection.
        return namesCities || kind == CityByName ? Status_t::Ok : Status_t::Failure;
    }
    Containers_t labels;
    UNT_TRY(MDB_mdr_get_city_st_cntry(index, feature.map_rnum, feature.feat_val, false, labels));
    return in_csc_fltr(index, search, labels, passes);
}

Status_t PassesFilters(Index_t& index, const Search_t& search, std::uint32_t number, bool& passes) {
    MDB_mdr_ufeat_type feature;
    UNT_TRY(MDB_mdr_get_feat(index, feature, number));
    passes = feature.name_code == 0 || IsShownName(feature, search.flags, search.ui_lang);
    return passes ? PassesPlaces(index, search, feature, passes) : Status_t::Ok;
}

// Features name the base record of their city. Maps may differ in which of its names that is, and
// some indexes don't tell it.
Status_t FindWantedCities(Index_t& index, Search_t& search) {
    UNT_TRY(MDB_mdr_find_exact_city_matches(index, search.fltr_city_id, search.fltr_cities));
    for (std::uint32_t i = 0; i < search.fltr_cities.count; ++i) {
        MDB_mdr_ucity_type city;
        UNT_TRY(MDB_mdr_get_city(index, city, search.fltr_cities.first + i));
        // Skips a base outside the table, or one in a run gathered before. If the duplicates are
        // 40 and 41 and both have base 90, the first adds the run of 90 and the second adds
        // nothing.
        if (RecordRun_t::Of(index.cities).Contains(city.base_city) &&
            !IsWantedCity(search, city.base_city)) {
            RecordRun_t bases;
            UNT_TRY(MDB_mdr_find_exact_city_matches(index, city.base_city, bases));
            search.fltr_base_cities.push_back(bases);
        }
    }
    return Status_t::Ok;
}

// Mask 0x5 lets through subtypes 0 and 2. The test against 32 must come before Bit, as the mask
// has no bit for larger ones.
bool HasSubtype(const Class_t& walked, std::uint8_t subtype) {
    return walked.sub_mask == 0 || (subtype < 32 && Bit(walked.sub_mask, subtype));
}

// Its places are the records of the feature table, whose numbers are in the order of the names.
class FeatureWalk_t : public IndexWalk_t {
public:
    FeatureWalk_t(Index_t& index, Search_t& search)
        : IndexWalk_t(index, search, WrapsByValue(search)), mSearch(search) {}

    Status_t FindName(std::string_view text, bool reusePrefix) {
        mSearch.feat_cnt = mIndex.features.cnt;
        mSearch.range = RecordRun_t::Of(mIndex.features);
        mSearch.moved_forward.reset();
        UNT_TRY(NarrowToMode(text, mSearch.range, &mIndex.feat_cache, reusePrefix));
        std::uint32_t place = 0;
        UNT_TRY(Locate(text, mSearch.range, place, mSearch.match_cnt));
        // MoveTo sets feat_idx before it reads the name, so the place holds even when the name
        // lies in a damaged map.
        return IfReadable(MoveTo(place));
    }

    // The order matters: FindName sets the range that OpenClasses narrows each class to, and the
    // classes must be open before Settle can seek in them.
    Status_t Start(std::string_view text, bool reusePrefix) {
        UNT_TRY(FindName(text, reusePrefix));
        UNT_TRY(Progress());
        UNT_TRY(OpenClasses(reusePrefix));
        std::uint32_t place = MovedByMode(mSearch.range, mSearch.feat_idx, mSearch.match_cnt);
        UNT_TRY(Settle(mSearch.range, place));
        return MoveTo(place);
    }

    Status_t Move(bool forward) {
        const RecordRun_t range = mSearch.Mode() == SpellMode_t::MatchesOnly
                                      ? mSearch.range
                                      : RecordRun_t::Of(mIndex.features);
        // An unset moved_forward equals neither direction. It stays unset until the step succeeds,
        // since a failed one may have moved some classes and not others; the next move then looks
        // each of them up afresh.
        mGoesOn = mSearch.moved_forward == forward;
        mSearch.moved_forward.reset();
        std::uint32_t place = 0;
        UNT_TRY(Step(range, {mSearch.feat_idx, 1}, forward, place));
        mSearch.moved_forward = forward;
        return MoveTo(place);
    }

private:
    Status_t OpenClasses(bool reusePrefix) {
        for (Class_t& walked : mSearch.classes) {
            walked = {.grp_type = walked.grp_type, .sub_mask = walked.sub_mask};
            // The list of one type can serve only a class with a single subtype. With mask 0 or
            // several bits the group's list is walked, whose records tell their subtypes.
            if (mSearch.classes.size() == 1 && std::has_single_bit(walked.sub_mask)) {
                UNT_TRY(OpenTypeList(mIndex, walked));
            }
            // Also opens the group when OpenTypeList found no list for the type and left type_code
            // empty.
            UNT_TRY(walked.type_code ? Status_t::Ok : OpenGroup(mIndex, walked));
            UNT_TRY(NarrowClass(mIndex, walked, mSearch.range, reusePrefix));
        }
        return Status_t::Ok;
    }

    Status_t MoveTo(std::uint32_t place) {
        mSearch.feat_idx = place;
        mSearch.cur_pos = place - 1;
        return ReadKey(place, mSearch.name);
    }

    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        MDB_mdr_ufeat_type feature;
        UNT_TRY(MDB_mdr_get_feat(mIndex, feature, place));
        return ReadName(mIndex, feature, key);
    }

    Status_t Narrow(std::string_view text, std::size_t length, RecordRun_t& hint) override {
        const unsigned accelerator = Bits(mIndex.features.flags, 5, 3);
        return accelerator != 0
                   ? Accelerate(mIndex, accelerator, mIndex.features, text, length, hint)
                   : SearchSparseIndex(mIndex, mIndex.feat_ndx, mIndex.features, text, length,
                                       hint);
    }

    // Of the features of one name, gcNameOnce wants the first that passes.
    Status_t IsWanted(std::uint32_t place, bool& answer) override {
        UNT_TRY(PassesFilters(mIndex, mSearch, place, answer));
        if (!answer || !mSearch.Has(spell_flag::gcNameOnce)) {
            return Status_t::Ok;
        }
        std::string name, earlierName;
        UNT_TRY(ReadKey(place, name));
        bool earlierPasses = false;
        // Looks back until the name changes, so the answer is the same in both directions. If 7, 8
        // and 9 are alike and the filters reject 7, then 8 is wanted and 9 is not. From place 1
        // the loop ends at once.
        for (std::uint32_t earlier = place - 1; earlier >= 1 && !earlierPasses; --earlier) {
            UNT_TRY(ReadKey(earlier, earlierName));
            if (!AreAlike(mIndex, name, earlierName)) {
                break;
            }
            UNT_TRY(PassesFilters(mIndex, mSearch, earlier, earlierPasses));
        }
        answer = !earlierPasses;
        return Status_t::Ok;
    }

    Status_t Passes(const Class_t& walked, const Member_t& member, bool& answer) {
        answer = HasSubtype(walked, member.subtype);
        return answer ? PassesFilters(mIndex, mSearch, member.feature, answer) : Status_t::Ok;
    }

    // The same for the record of a class, where marks tell the names apart.
    Status_t IsWanted(const Class_t& walked, std::uint32_t number, Member_t member, bool& answer) {
        UNT_TRY(Passes(walked, member, answer));
        // A record without the mark has the name of the one before it. For record 22 of a name
        // that begins at 20, this tries 21 and then 20, and stops once one passes. `number` and
        // `member` are copies, so the caller's stay put.
        while (answer && mSearch.Has(spell_flag::gcNameOnce) && !member.begins_name &&
               number > walked.slice.first) {
            bool earlierPasses = false;
            UNT_TRY(GetMember(mIndex, walked, --number, member));
            UNT_TRY(Passes(walked, member, earlierPasses));
            answer = !earlierPasses;
        }
        return Status_t::Ok;
    }

    // Puts the class on its first wanted record from `number` on, while the features lie in the
    // run.
    Status_t WalkClass(Class_t& walked, std::uint32_t number, RecordRun_t features, bool forward) {
        // Set first, so that each way out without a wanted record, failures included, leaves the
        // class exhausted.
        walked.exhausted = true;
        for (Member_t member; walked.slice.Contains(number); number += forward ? 1 : -1) {
            UNT_TRY(ProgressAt(number));
            UNT_TRY(GetMember(mIndex, walked, number, member));
            if (!features.Contains(member.feature)) {
                break;
            }
            bool isWanted = false;
            UNT_TRY(IsWanted(walked, number, member, isWanted));
            if (isWanted) {
                walked.grp_pos = number;
                walked.cur_feat = member.feature;
                walked.cur_sub = member.subtype;
                walked.exhausted = false;
                break;
            }
        }
        return Status_t::Ok;
    }

    // Going on in one direction, only the classes that were passed need to move. Otherwise each
    // starts afresh, which also brings back those that were exhausted.
    Status_t SeekInClass(Class_t& walked, RecordRun_t features, bool forward) {
        if (!mGoesOn) {
            RecordRun_t members;
            // in_range covers only features of the search's range. A run that reaches beyond it,
            // as moves outside MatchesOnly can ask for, needs the whole slice.
            const bool isInRange = features.Within(mSearch.range) == features;
            UNT_TRY(FindMembers(mIndex, walked, isInRange ? walked.in_range : walked.slice,
                                features, members));
            return WalkClass(walked, forward ? members.first : members.Last(), features, forward);
        }
        // With one class on feature 50 and another on 80, a step forward past 50 moves only the
        // first.
        if (walked.exhausted || features.Contains(walked.cur_feat)) {
            return Status_t::Ok;
        }
        return WalkClass(walked, walked.grp_pos + (forward ? 1 : -1), features, forward);
    }

    Status_t Seek(RecordRun_t features, bool forward, std::uint32_t& place) override {
        if (mSearch.classes.empty()) {
            return IndexWalk_t::Seek(features, forward, place);
        }
        const Class_t* best = nullptr;
        for (Class_t& walked : mSearch.classes) {
            UNT_TRY(SeekInClass(walked, features, forward));
            // The comparison is strict, so of classes on the same feature the first listed wins.
            // The next step leaves that feature behind in all of them.
            if (!walked.exhausted && (!best || (forward ? walked.cur_feat < best->cur_feat
                                                        : walked.cur_feat > best->cur_feat))) {
                best = &walked;
            }
        }
        if (!best) {
            return Status_t::NotFound;
        }
        mSearch.cur_class = best - mSearch.classes.data();
        place = best->cur_feat;
        return Status_t::Ok;
    }

    Search_t& mSearch;
    // Stays false in Start, where the classes have no position to go on from.
    bool mGoesOn = false;
};

}  // namespace

Status_t MDB_mdr_splfnd_nrst_feat(Index_t& index, std::string_view text, Search_t& search,
                                  bool reusePrefix) {
    UNT_TRY(GetUserLanguage(index, search.ui_lang));
    // Emptied for each kind of filter, as FindWantedCities only appends and IsWantedCity reads
    // these runs for CityByName too. fltr_cities is kept, since the caller may have given it.
    search.fltr_base_cities.clear();
    if (search.csc_fltr_type == PlaceFilterKind_t::CityById) {
        UNT_TRY(FindWantedCities(index, search));
    }
    return FeatureWalk_t(index, search).Start(TypedText(text), reusePrefix);
}

Status_t MDB_mdr_splfnd_next_feat(Index_t& index, Search_t& search) {
    return FeatureWalk_t(index, search).Move(true);
}

Status_t MDB_mdr_splfnd_prev_feat(Index_t& index, Search_t& search) {
    return FeatureWalk_t(index, search).Move(false);
}

Status_t MDB_mdr_splfnd_nrst_feat_name(Index_t& index, std::string_view text, Search_t& search,
                                       bool reusePrefix) {
    return FeatureWalk_t(index, search).FindName(TypedText(text), reusePrefix);
}

Status_t MDB_get_nmbr_dups(Index_t& index, const Class_t& walked, const Search_t& search,
                           std::uint32_t& count) {
    // The class's own record counts untested, so the answer is at least 1. From 20, with 21 and 22
    // of the same name and 23 beginning another, it is 3. A record in an unwanted map or place
    // ends the count too, whatever follows it.
    for (count = 1; walked.slice.Contains(walked.grp_pos + count); ++count) {
        Member_t member;
        MDB_mdr_ufeat_type feature;
        bool passes = false;
        UNT_TRY(GetMember(index, walked, walked.grp_pos + count, member));
        UNT_TRY(MDB_mdr_get_feat(index, feature, member.feature));
        UNT_TRY(PassesPlaces(index, search, feature, passes));
        if (member.begins_name || !passes) {
            break;
        }
    }
    return Status_t::Ok;
}

Status_t mdb_mdr_is_feature_in_filters(Index_t& index, const Search_t& search,
                                       const Class_t& walked, std::uint32_t feature, bool& passes) {
    passes = HasSubtype(walked, walked.cur_sub);
    return passes ? PassesFilters(index, search, feature, passes) : Status_t::Ok;
}

Status_t mdb_mdr_get_feat_tcs(std::uint8_t group, std::uint16_t& code) {
    constexpr unsigned cFirstGroup = 2;
    constexpr std::uint16_t g2tcs_tbl[] = {0x4540, 0x4560, 0x4580, 0x45A0, 0x45C0, 0x45E0, 0x4600,
                                           0x4600, 0x4B20, 0x4C80, 0x4CA0, 0x4CC0, 0x4240};
    // The subtraction is unsigned, so groups 0 and 1 wrap to huge values and fail here just like
    // those above 14.
    if (group - cFirstGroup >= std::size(g2tcs_tbl)) {
        return Status_t::NotFound;
    }
    code = g2tcs_tbl[group - cFirstGroup];
    return Status_t::Ok;
}

}  // namespace unt
