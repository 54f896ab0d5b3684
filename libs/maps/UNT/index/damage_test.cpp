// Everything that reads an index or the places of a tile, over damaged files and through small
// pages.
#include <gtest/gtest.h>

#include "UNT/index/address/product_search.h"
#include "UNT/index/special/japanese_addresses.h"
#include "UNT/index/special/survey_grid.h"
#include "UNT/index/spell/features.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/spell/regions.h"
#include "UNT/index/spell/streets.h"
#include "UNT/index/spell/tile_places.h"
#include "UNT/index/testing.h"
#include "UNT/nearest/address/nearest_address.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Index_t = MDB_mdr_work_area_type;

// Ends in the middle of the `index` line, with a blank, so that a test parameter can add its
// options to that line. It is a raw string: the `\x1e` in the road's label reaches the recipe's
// reader as four characters.
const std::string cRecipe = cSortRecipe + R"(
    tile T format=2 house-table
    point 4 indexed label=CORK 5,5
    nation LAND details=0025010000000000 language=1
    nation PAYS alias language=4
    state NORTH nation=1
    town ALBA state=1 iso=0x4142 format=2
    town ALBE alias state=1 language=4
    town BERN state=1 postal=1
    town CORK state=1 point=0x10001
    code 1000
    finder A B code=1 state=1 labelled=1 300,20 310,10
    feature BAR group=2 subtype=1 town=1
    feature BAR group=3 state=1 next=1
    prefecture KEN search=a
    district SHI search=b
    quarter MACHI
    address 2 pois=0x20005 3,4
    address 10 type=0x20 link=1
    road 6 label="OLD\x1eMAIN" numbers=1-21/2-20 towns=1/4 codes=1 lists=0800 0,0 500,0 1000,0
    house 3 along=10,20 suffix=BIS ahead=3
    house 12 trail=3 variant=2 B along=35
    road 6 label=SIDE towns=1 500,0 500,100
    index I natural parts delimiters=-. feature-flags=0x4C15 )";
// Starts with a line break to end the `index` line that the test parameter has continued.
const std::string cItems =
    "\nzone ZONE LAND\nformat 1\nformat 2\nlanguage 4 1 2\nsurvey IOWA\ntownship 1\nrange "
    "2\nsection 3\ntract 0,0 1,1";

// Notes what each call answers and shows.
class Tour_t {
public:
    // The whole tour runs in the constructor. An index that can't be opened leaves a single status
    // in the notes, while any later failure is noted and the tour goes on with the next call.
    Tour_t(const NamedFiles_t& files, unsigned pageSize) : mHost(files, pageSize) {
        if (Note(MDB_mdr_open(mIndex, "I", "I", mHost))) {
            for (const MDB_csc_type place : {MDB_csc_type(),
                                             {1, PlaceKind_t::City},
                                             {1, PlaceKind_t::State},
                                             {3, PlaceKind_t::Country}}) {
                WalkNames(place);
                WalkStreets(place);
            }
            WalkOtherLists();
            WalkSpecialTables();
            Note(WithMap(mIndex, 1, [&](MDB_work_area_type& tile) { return WalkTile(tile); }));
        }
        // Checked after a failed open as well: whatever a call answers, the maps and SID files it
        // borrowed from the host must have been given back by now.
        EXPECT_EQ(std::tuple(0, 0u), std::tuple(mHost.LentMaps(), mHost.LentSidFiles()));
    }

    // Statuses, names and coordinates in the order of the calls, with nothing between them. Two
    // tours are compared by this text alone, so a new call must add only what is the same for
    // every page size.
    std::string notes;

private:
    bool Note(Status_t status) {
        notes += std::to_string(static_cast<int>(status));
        return status == Ok;
    }

    // The first search is made in the caller's argument list, so `search` already holds its
    // position when the body starts. Each round notes the status it got and then takes a step.
    // NotFound does not end the walk, so stepping on from a place without a match is tried too;
    // any other failure does.
    template <typename WorkArea, typename Search>
    void Walk(WorkArea& wa, Status_t status, Search& search, Status_t (*next)(WorkArea&, Search&),
              Status_t (*previous)(WorkArea&, Search&)) {
        for (const auto step : {next, next, previous}) {
            if (!Note(status) && status != NotFound) {
                return;
            }
            // Not every search struct has a name to show; for those without one just the status is
            // noted.
            if constexpr (requires { search.name; }) {
                notes += search.name;
            }
            status = step(wa, search);
        }
    }

    template <typename Search>
    static Search Typed(std::uint32_t flags = 0) {
        Search search;
        search.txt_elem_cnt = 1;
        search.flags = flags;
        return search;
    }

    void WalkNames(const MDB_csc_type& place) {
        MDB_mdr_merged_city_sws_type merged{
            Typed<MDB_mdr_city_sws_type>(spell_flag::gcWithStreets | 4),
            Typed<MDB_mdr_pcode_fndr_sws_type>()};
        if (place.csc_kind != PlaceKind_t::City) {
            // Both halves of the merged search must look at the same place.
            merged.city_sws.list = merged.pcode_sws.list = place;
            Walk(mIndex, MDB_mdr_splfnd_nrst_merged_city(mIndex, "1", merged), merged,
                 MDB_mdr_splfnd_nxt_merged_city, MDB_mdr_splfnd_prev_merged_city);
        }
        auto features = Typed<MDB_mdr_feat_sws_type>(spell_flag::gcNameOnce);
        // The number of the place's kind also varies the feature search, so the four places try
        // different filters without a loop of their own. It is cast to the filter's kind, and its
        // remainder by 3 is the number of classes kept: a remainder of 1 leaves only {2, 2}, and 0
        // leaves none.
        const std::size_t variant = static_cast<std::size_t>(place.csc_kind);
        features.classes = {{2, 2}, {3, 0}};
        features.classes.resize(variant % 3);
        features.csc_fltr_type = static_cast<PlaceFilterKind_t>(variant);
        features.fltr_city_id = 1;
        Walk(mIndex, MDB_mdr_splfnd_nrst_feat(mIndex, "B", features), features,
             MDB_mdr_splfnd_next_feat, MDB_mdr_splfnd_prev_feat);
    }

    void WalkStreets(const MDB_csc_type& place) {
        auto streets = Typed<MDB_mdr_street_sws_type>();
        streets.loc = place;
        streets.delims = "-.";
        Walk(mIndex,
             MDB_mdr_splfnd_nrst_street(mIndex, "M-", streets, street_option::gcAnyDelimiter),
             streets, MDB_mdr_splfnd_nxt_street, MDB_mdr_splfnd_prev_body);
        MDB_mdr_prefix_suffix_sws_type parts;
        parts.loc = place;
        Walk(mIndex, MDB_mdr_splfnd_first_prefix(mIndex, 1, parts), parts,
             MDB_mdr_splfnd_nxt_prefix, MDB_mdr_splfnd_prev_suffix);

        StreetMatches_t main, side;
        std::array<MDB_mdr_iinfo_type, 2> crossings;
        std::uint32_t count = 0;
        Note(MDB_mdr_get_max_street_mtch_cnt(mIndex, 1, place, false, count));
        Note(MDB_mdr_get_street_mtch_list(mIndex, 1, {.place = place}, 4, main));
        // The side streets are looked up without a place, whatever the place of the main ones, so
        // the crossing search gets matches from two different lists.
        Note(MDB_mdr_get_street_mtch_list(mIndex, 2, {}, 4, side));
        Note(MDB_mdr_intrsctn_srch(mIndex, main, side, place, gcNone, crossings, true));
        Note(MDB_mdr_adr_srch(mIndex, main, "3", place, gcNone, mAddresses));
        // Noted even if nothing was found. The result types initialise their members, so a slot
        // that was not filled gives the same text in every tour.
        notes += std::to_string(mAddresses[0].ainfo.posn.lon) +
                 std::to_string(crossings[0].iinfo.posn.lon);
    }

    void WalkOtherLists() {
        auto codes = Typed<MDB_mdr_pcode_sws_type>(3);
        Walk(mIndex, MDB_mdr_splfnd_nrst_pcode(mIndex, "1", codes), codes, MDB_mdr_splfnd_nxt_pcode,
             MDB_mdr_splfnd_prev_pcode);
        MDB_mdr_cntry_spell_sws_type countries;
        MDB_mdr_state_spell_sws_type states;
        countries.flags = spell_flag::gcWithStreets;
        states.cntry_id = 1;
        Walk(mIndex, MDB_mdr_get_first_cntry(mIndex, countries), countries, MDB_mdr_get_next_cntry,
             MDB_mdr_get_prev_cntry);
        Walk(mIndex, MDB_mdr_get_first_state(mIndex, states), states, MDB_mdr_get_next_state,
             MDB_mdr_get_prev_state);
        std::uint8_t kind = 0, subtype = 0;
        std::uint32_t record = 0;
        Note(MDB_mdr_get_grp_stype_for_feat_id(mIndex, 2, kind, subtype, record));
        // The last search to be handed `mAddresses`. WalkTile() takes its link from what is left
        // there, so this must come before it.
        Note(MDB_mdr_pcode_fndr_adr_srch(mIndex, "3", 2, mAddresses));
    }

    void WalkSpecialTables() {
        RecordRun_t children;
        MDB_mdr_pls_uobj_type object;
        // Each function is asked for the children of the first record that the one before it
        // found, going down from state to section. A failure does not stop the descent, so on a
        // damaged file the next function is called with whatever number is left in `children`.
        for (const auto find : {MDB_mdr_get_pls_state_range, MDB_mdr_get_pls_township_range,
                                MDB_mdr_get_pls_range_range, MDB_mdr_get_pls_section_range}) {
            Note(find(mIndex, children.first, children));
        }
        Note(MDB_mdr_get_pls_obj(mIndex, children.first, object));

        MDB_mdr_japan_addr_sws_type search;
        MDB_mdr_japan_addr_type address;
        JapaneseLanguage_t language;
        std::uint32_t feature = 0;
        Note(MDB_mdr_init_japan_addr_sws(mIndex, search));
        // Set only after the initialising call above has prepared the struct. The searches below
        // read the level, the range and the key from it.
        search.lvl = 1;
        search.range = {1, 2};
        search.key = "9";
        Note(MDB_mdr_find_nrst_japan_addr(search));
        Note(MDB_mdr_find_nxt_japan_addr(search));
        Note(MDB_mdr_get_japan_addr_rec(search, 1, 1, address));
        // Depends on the record read just before, whose `poi_ofs` says where to look.
        Note(MDB_mdr_get_japan_addr_to_poi_id(search, address.poi_ofs, 1, feature));
        Note(MDB_mdr_init_japan_addr_multi_language(mIndex, 4, language));
    }

    Status_t WalkTile(MDB_work_area_type& tile) {
        auto cities = Typed<MDB_city_sws_type>();
        Walk(tile, MDB_splfnd_nrst_city(tile, "B", false, 1, gcNone, cities), cities,
             MDB_splfnd_nxt_city, MDB_splfnd_prev_city);
        auto prefectures = Typed<MDB_prefecture_sws_type>(spell_flag::gcWrap);
        auto districts = Typed<MDB_prefecture_city_sws_type>();
        auto areas = Typed<MDB_housing_area_sws_type>();
        // Districts and areas are searched within a parent, here the first one for both.
        districts.parent_idx = areas.parent_idx = 1;
        Walk(tile, MDB_splfnd_nrst_prefecture(tile, "a", prefectures, false), prefectures,
             MDB_splfnd_nxt_prefecture, MDB_splfnd_prev_prefecture);
        Walk(tile, MDB_splfnd_nrst_prefecture_city(tile, "S", districts, true), districts,
             MDB_splfnd_nxt_prefecture_city, MDB_splfnd_prev_prefecture_city);
        Walk(tile, MDB_splfnd_nrst_housing_area(tile, "M", areas, false), areas,
             MDB_splfnd_nxt_housing_area, MDB_splfnd_prev_housing_area);

        MDB_ucity_type city{.city_ndx = 4};
        MDB_cntry_info_type details;
        MDB_region_iso_code_rec_type regionCode;
        MDB_uline_type line;
        MDB_nrst_adrs_type address;
        Note(MDB_get_city_info(tile, city, true));
        Note(MDB_csc_get_region_iso_code(tile, 1, regionCode));
        Note(MDB_csc_get_cntry_info(tile, 0, details));
        // The link comes from the index's address search, so this joins the two halves of the
        // tour. The status is returned rather than noted here; the constructor notes it as the
        // answer of WithMap().
        return mdb_extract_adr(tile, line, shape_mode::gcAllPoints, AddressMode_t::Match,
                               {.lnk_ndx = mAddresses[0].ainfo.lnk_ndx, .pnt_ndx = 2}, address);
    }

    // Declared before the index that was opened with it, because members are destroyed in reverse
    // order and the host must outlive the index.
    FolderHost_t mHost;
    Index_t mIndex;
    std::array<MDB_mdr_ainfo_type, 3> mAddresses;
};

class IndexFiles : public ::testing::TestWithParam<const char*> {
protected:
    // The parameter lands between the two texts and so completes the `index` line. The files are
    // made anew for each test and stay const; a test that changes them works on a copy.
    const NamedFiles_t mSound = map_writer::MakeFiles(cRecipe + GetParam() + cItems);
};
INSTANTIATE_TEST_SUITE_P(
    InEveryForm, IndexFiles,
    ::testing::Values("groups accelerator=2 city-flags=0x371D",
                      "labels=huffman lists=regions sparse=1",
                      "labels=tiles groups lists=blocks accelerator=1 blocked"));

TEST_P(IndexFiles, ReadAlikeThroughAnyPage) {
    const std::string expected = Tour_t(mSound, 4096).notes;
    // Without this and the next check, files that fail to open would pass, as their notes are
    // equally short for every page size. The last four notes are the three that WalkTile() makes
    // and the answer of WithMap(), and all must be 0.
    EXPECT_NE(expected.npos, expected.find("OLD MAIN"));
    EXPECT_TRUE(expected.ends_with("0000")) << expected;
    for (const unsigned pageSize : {1, 3, 512}) {
        EXPECT_EQ(expected, Tour_t(mSound, pageSize).notes);
    }
}

TEST_P(IndexFiles, MayBeDamagedAnywhere) {
    for (const char* name : {"I.MDR", "T.LBL", "T.NET", "T.SID"}) {
        SCOPED_TRACE(name);
        // Copied afresh for each name, so only one file is damaged at a time.
        NamedFiles_t files = mSound;
        const auto read = [&](const std::string& bytes) {
            files[name] = bytes;
            // The notes are thrown away, as a damaged file may give any answer. What counts is
            // that the tour comes to an end and that its constructor finds everything given back.
            Tour_t(files, 4096);
        };
        ForEachDamaged(mSound.at(name), read,
                       {.cuts = 10, .mutations = name[0] == 'I' ? 400u : 100u, .places = {}});
    }
}

}  // namespace
}  // namespace unt
