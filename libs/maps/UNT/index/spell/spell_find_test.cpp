/*
 * Checks the name searches over a whole index and over a single map tile. A test builds its data
 * from a text recipe, fills a search object with a nearest-match call and then steps forwards and
 * backwards from there. Walk joins the names met on the way into one comma-separated string, so a
 * whole run is compared at once. The search object is the state that all the calls share: nearest
 * has to run first, and next and previous continue from the position it left. One group of tests
 * compares random names with a plain sorted list; the others use small hand-made recipes, and
 * several share cTowns.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "UNT/core/text/characters.h"
#include "UNT/core/text/testing.h"
#include "UNT/index/spell/features.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/spell/regions.h"
#include "UNT/index/spell/streets.h"
#include "UNT/index/spell/tile_places.h"
#include "UNT/index/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Index_t = MDB_mdr_work_area_type;

// The names that a search shows: the nearest, then one for each n or p; "-" where there is none.
template <typename WorkArea, typename Search>
std::string Walk(WorkArea& wa, Status_t status, Search& search,
                 Status_t (*next)(WorkArea&, Search&), Status_t (*previous)(WorkArea&, Search&),
                 std::string_view steps) {
    std::string shown;
    // Step 0 shows the nearest name and each later pass shows the outcome of one move, so three
    // steps give four entries. A failed start ends the walk at once, which is why an expected
    // value can be a lone "-" however many steps are asked for. A failed later move only adds "-"
    // and the walk goes on, so a test can run past an end and turn back.
    for (std::size_t step = 0;; ++step) {
        // The merged search has no name of its own, so it is shown from the half that holds the
        // current record, with * after a postal code. In that branch every status but Ok becomes
        // "-", while the other searches show "failed" for anything that is neither Ok nor
        // NotFound.
        if constexpr (requires { search.name; }) {
            shown += status == Ok ? search.name : status == NotFound ? "-" : "failed";
        } else {
            shown += status != Ok          ? "-"
                     : search.cur_is_pcode ? search.pcode_sws.name + "*"
                                           : search.city_sws.name;
        }
        if (step == steps.size() || (step == 0 && status != Ok)) {
            return shown;
        }
        shown += ",";
        status = (steps[step] == 'n' ? next : previous)(wa, search);
    }
}

// Takes the search by value, so a filter that the caller has set survives and only the typed
// length and the flags are replaced. The length is in bytes, which Cities replaces by a count of
// its own.
template <typename Search>
Search Typed(Search search, const std::string& text, std::uint32_t flags) {
    search.txt_elem_cnt = text.size();
    search.flags = flags;
    return search;
}

std::string Cities(Index_t& index, const std::string& text, std::string_view steps,
                   std::uint32_t flags = 0, MDB_mdr_city_sws_type search = {}) {
    // Counted by the sort order instead of in bytes, because an order may ignore a character or
    // expand one into two. For "L'A" in an order without the apostrophe, the byte length 3 is no
    // measure of what gets compared.
    search.txt_elem_cnt = MDB_chr_coll_elem_cnt(index.srt_wa, text);
    search.flags = flags;
    // Walk takes the search by reference, so it reads what the nearest call wrote although both
    // are arguments of the same call. With a parameter by value the copy could be made before the
    // nearest call has run.
    return Walk(index, MDB_mdr_splfnd_nrst_city(index, text, search, true), search,
                MDB_mdr_splfnd_nxt_city, MDB_mdr_splfnd_prev_city, steps);
}

std::string Streets(Index_t& index, const std::string& text, std::string_view steps,
                    std::uint32_t flags = 0, MDB_mdr_street_sws_type search = {}) {
    search = Typed(search, text, flags);
    return Walk(index,
                MDB_mdr_splfnd_nrst_street(index, text, search, street_option::gcAnyDelimiter),
                search, MDB_mdr_splfnd_nxt_street, MDB_mdr_splfnd_prev_street, steps);
}

std::string Features(Index_t& index, const std::string& text, std::string_view steps,
                     std::uint32_t flags = 0, MDB_mdr_feat_sws_type search = {}) {
    search = Typed(search, text, flags);
    return Walk(index, MDB_mdr_splfnd_nrst_feat(index, text, search, true), search,
                MDB_mdr_splfnd_next_feat, MDB_mdr_splfnd_prev_feat, steps);
}

std::string Codes(Index_t& index, const std::string& text, std::string_view steps,
                  std::uint32_t flags = 0) {
    auto search = Typed(MDB_mdr_pcode_sws_type(), text, flags);
    return Walk(index, MDB_mdr_splfnd_nrst_pcode(index, text, search), search,
                MDB_mdr_splfnd_nxt_pcode, MDB_mdr_splfnd_prev_pcode, steps);
}

// The same walk in a sorted list, in the modes Nearest and MatchesOnly.
std::string Expected(const std::set<std::string>& all, const std::string& text,
                     std::string_view steps, std::uint32_t flags) {
    // Flags 3 leave just the names that begin with the text, so the walk cannot step out of the
    // matches. With other flags the whole list stays.
    std::vector<std::string> names(all.begin(), all.end());
    std::erase_if(names,
                  [&](const std::string& name) { return flags == 3 && !name.starts_with(text); });
    if (names.empty()) {
        return "-";
    }
    // A text beyond the last name falls back to the last one. With ALBA and BERN, "C" gives the
    // bound 2, which is cut to 1, so BERN is the nearest.
    std::size_t at = std::min<std::size_t>(std::ranges::lower_bound(names, text) - names.begin(),
                                           names.size() - 1);
    std::string shown = names[at];
    for (const char step : steps) {
        // Stepping back from 0 wraps the unsigned index to a huge value, so a single comparison
        // with the size catches both ends. A move that fails shows "-" but leaves the position
        // alone: from BERN, the last of ALBA and BERN, the steps "np" give "-" and then ALBA.
        const std::size_t to = at + (step == 'n' ? 1 : -1);
        at = to < names.size() ? to : at;
        shown += "," + (to < names.size() ? names[to] : "-");
    }
    return shown;
}

class RandomNames : public ::testing::TestWithParam<const char*> {};

// Three maps, each with two towns that have streets, and many other names.
TEST_P(RandomNames, AreFoundAsInASortedList) {
    // The seed is fixed, so each run builds the same recipe and a failure can be repeated.
    std::mt19937 random(7);
    std::string recipe = cSortRecipe;
    std::set<std::string> names, towns{"EAST", "WEST"}, ofEast, ofClasses, prefixes{"", "ZZ"};
    for (int map = 1; map <= 3; ++map) {
        recipe += "tile T" + std::to_string(map) + " id=" + std::to_string(map) +
                  "\npoint 4 0,0\nnation LAND\nstate NORTH nation=1\nstate SOUTH nation=1\ntown "
                  "EAST state=1\ntown WEST state=2\n";
        for (int i = 0; i < 100; ++i) {
            // One to five letters out of four make many short names come up again, also in other
            // maps, towns and groups. That gives the searches duplicates to merge, while the sets
            // used for the expected values hold each name once.
            std::string name(1 + random() % 5, ' ');
            std::ranges::generate(name, [&] { return "ABCY"[random() % 4]; });
            const int town = 1 + random() % 2, group = 2 + random() % 3;
            recipe += "town " + name + " state=1\ncode " + name + "\nstreet " + name +
                      " town=" + std::to_string(town) + "\nfeature " + name +
                      " group=" + std::to_string(group) + "\n";
            // Each new name goes into the full list and the town list. It joins ofEast only if its
            // street lies in town 1, and ofClasses only if its feature is in group 2; otherwise
            // the pointer falls back to names, where a second insert changes nothing.
            for (auto* set :
                 {&names, &towns, town == 1 ? &ofEast : &names, group == 2 ? &ofClasses : &names}) {
                set->insert(name);
            }
            // Typed texts are each beginning of each name, and the same beginning with its last
            // letter replaced by D. The random names have no D, so the replaced text falls between
            // names: "CAB" adds C, D, CA, CD, CAB and CAD.
            for (std::size_t length = 1; length <= name.size(); ++length) {
                prefixes.insert({name.substr(0, length), name.substr(0, length - 1) + "D"});
            }
        }
    }
    MadeIndex_t index(recipe + "index I " + GetParam());

    // EAST is in each of the three maps but is one entry of the index, hence the duplicate count
    // 3. Its index is also needed below to build the filter by town.
    auto east = Typed(MDB_mdr_city_sws_type(), "EAST", 0);
    ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_city(index, "EAST", east));
    EXPECT_EQ(std::tuple(3u, "NORTH", "LAND"),
              std::tuple(east.dup_cnt, east.state_name, east.cntry_name));
    MDB_mdr_feat_sws_type inClass;
    // The second value is a mask in which bit n selects subtype n. The recipe above states no
    // subtype, and mask 1 is expected to find all the features of group 2.
    inClass.classes = {{2, 1}};
    const std::string_view steps = "nnpppn";
    for (const std::string& text : prefixes) {
        for (const std::uint32_t flags : {0, 3}) {
            SCOPED_TRACE(text + " " + std::to_string(flags));
            const std::string expected = Expected(names, text, steps, flags);
            ASSERT_EQ(Expected(towns, text, steps, flags), Cities(index, text, steps, flags));
            ASSERT_EQ(expected, Streets(index, text, steps, flags));
            ASSERT_EQ(expected, Codes(index, text, steps, flags));
            // A name can belong to several features, in different groups or maps, while the
            // expected list has it once. Without gcNameOnce the walk would stop at each of them.
            ASSERT_EQ(expected, Features(index, text, steps, flags | spell_flag::gcNameOnce));
            ASSERT_EQ(Expected(ofClasses, text, steps, flags),
                      Features(index, text, steps, flags | spell_flag::gcNameOnce, inClass));
            // Place numbers start at 1 and city_idx at 0, hence the + 1. State 1 is NORTH, which
            // holds EAST but not WEST, so the town and the state filter must give the same
            // streets, while the country gives them all.
            for (const MDB_csc_type place : {MDB_csc_type{east.city_idx + 1, PlaceKind_t::City},
                                             {1, PlaceKind_t::State},
                                             {1, PlaceKind_t::Country}}) {
                MDB_mdr_street_sws_type inPlace;
                inPlace.loc = place;
                ASSERT_EQ(Expected(place.csc_kind == PlaceKind_t::Country ? names : ofEast, text,
                                   steps, flags),
                          Streets(index, text, steps, flags, inPlace));
            }
        }
    }
    // The names are read from the map files only in the forms with labels=tiles, where each of the
    // three maps gets opened. In the other forms the index must answer without opening a map.
    EXPECT_EQ(std::string_view(GetParam()).starts_with("labels=tiles") ? 3u : 0u,
              index.host.OpenedMaps());
}

// Each value is appended to the index line of the recipe, so the same data and the same expected
// walks are checked for every layout listed here. A new layout needs no more than a new entry.
INSTANTIATE_TEST_SUITE_P(
    InEveryForm, RandomNames,
    ::testing::Values("sparse=16", "groups accelerator=2",
                      "labels=huffman lists=streets accelerator=4 significant=3",
                      "labels=tiles groups lists=blocks",
                      "labels=tiles lists=regions accelerator=3 blocked", "version=1 accelerator=2",
                      "version=2 accelerator=3 blocked"));

// References such as town=9 count the lines of that kind within one tile, aliases included, so 9
// is TORINO. The index numbers the sorted names of both tiles instead: the BEDFORD of tile B moves
// TORINO to 10 and TURIN to 11, and tests below use those numbers, so adding a town shifts them.
// In street names \x1e ends the prefix and \x1f starts the suffix; being in a raw string, they
// reach the recipe reader as typed. The text ends inside the index line, so that a test can append
// its form.
const std::string cTowns = cSortRecipe + R"(
    tile A id=1
    point 4 0,0
    nation ITALIA language=3
    nation ITALY alias language=4
    nation SCHWEIZ
    state TICINO nation=3
    state PIEMONTE nation=1
    town ALBA state=2 language=3
    town BADEN state=1
    town BARI nation=1
    town BEDFORD state=1
    town BERN state=1
    town BERNE alias state=1 language=1
    town BIEL state=1 postal=1
    town BOSTON state=2
    town TORINO state=2 language=3
    town TURIN alias state=2 language=4
    code 6500
    code BE
    finder 1A 2B code=1 state=1 10,10 12,7
    finder RN ZZ code=2 state=2 20,20 20,21
    street "VIA\x1eROMA" town=9
    street "CORSO\x1eROMA" town=9
    street "VIA\x1eROMA\x1fEST" town=9
    street "SAN CARLO.BORROMEO" town=9
    street "LA SALA" skip=3 town=5
    feature ARCO group=2 subtype=1 town=9
    feature BAR group=3 town=4
    feature CASA group=2 subtype=2 state=1
    feature DOME group=3 town=9 language=4 alias
    feature ECO group=2 subtype=1 town=5
    tile B id=2
    point 4 0,0
    nation SCHWEIZ
    state TICINO nation=1
    town BEDFORD state=1
    town ZUG state=1
    street "PIAZZA\x1eROMA" town=2
    feature BAR group=3 town=1
    feature FORO group=15 subtype=1 town=2
    index I parts delimiters="- ." )";

TEST(CitySearch, MovesByModeWrapsAndGoesToTheEndOfAPrefix) {
    // The low two bits of the flags are one mode. The expected names show that modes 1 and 2 move
    // the last typed character on or back and keep those before it: "be" with 1 passes over
    // BEDFORD and BERN to BIEL, and "BO" with 1 stays at BOSTON because nothing later begins with
    // B. Adding 8 lets it come round to BADEN. Adding 4 picks the last name of the group reached,
    // so "BI" with 2 gives BEDFORD and with 2 | 4 gives BERN.
    MadeIndex_t index(cTowns + "accelerator=2");
    const struct {
        const char* text;
        std::uint32_t flags;
        const char* expected;
    } cases[] = {{"be", 1, "BIEL"},       {"BI", 2, "BEDFORD"}, {"BI", 2 | 4, "BERN"},
                 {"BA", 4, "BARI"},       {"BO", 1, "BOSTON"},  {"BO", 1 | 8, "BADEN"},
                 {"BA", 2 | 8, "BOSTON"}, {"XA", 1, "-"},       {"ZZ", 8, "ALBA"},
                 {"ZZ", 0, "ZUG"}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.expected, Cities(index, c.text, "", c.flags)) << c.text << " " << c.flags;
    }
    // A progress callback that returns false must end the search with Cancelled, not with NotFound
    // or a partial result.
    index.srch_prg_cb = [](std::uint8_t, std::uint8_t, void*) { return false; };
    MDB_mdr_city_sws_type search;
    EXPECT_EQ(Cancelled, MDB_mdr_splfnd_nrst_city(index, "", search));
}

// The order has neither ' nor -, so names are sorted and found as if they had none.
TEST(CitySearch, FindsNamesWithCharactersThatTheOrderIgnores) {
    const std::string cNames[] = {"L'ABBAYE", "LA BAULE",    "LA CIOTAT", "L'AIGLE",      "LAON",
                                  "LAQUA",    "L'AQUILA",    "LAUSANNE",  "LILLE",        "L'ISLE",
                                  "O'HARA",   "SAINT-DENIS", "SAINTES",   "ST-JEAN-D'ARC"};
    const auto plain = [](std::string text) {
        std::erase_if(text, [](char c) { return c == '\'' || c == '-'; });
        return text;
    };
    // Maps the stripped name to the name as listed, so iterating gives the order in which the
    // index should show them. The stripped names have to differ from each other, or one would
    // replace another here.
    std::map<std::string, std::string> byPlain;
    std::string recipe =
        R"(sort I order="Aa Bb Cc Dd Ee Ff Gg Hh Ii Jj Kk Ll Mm Nn Oo Pp Qq Rr Ss Tt
                            Uu Vv Ww Xx Yy Zz"
                            tile A id=1
                            point 4 0,0
                            )";
    // The sort line is broken in the raw string for its length. Its first line break becomes a
    // space again, as the recipe is read line by line and the order has to be on one.
    recipe.replace(recipe.find("\n"), 1, " ");
    for (const std::string& name : cNames) {
        byPlain[plain(name)] = name;
        recipe += "town \"" + name + "\"\n";
    }
    for (const std::string form :
         {"", "groups accelerator=3", "labels=tiles", "version=1", "version=2"}) {
        MadeIndex_t index(recipe + "index I " + form);
        for (const std::string& name : cNames) {
            for (std::size_t size = 1; size <= name.size(); ++size) {
                const std::string typed = name.substr(0, size);
                SCOPED_TRACE(form + " " + typed);
                std::string expected;
                for (const auto& [key, listed] : byPlain) {
                    expected += key.starts_with(plain(typed)) ? listed + "," : "";
                }
                // One step for each expected name leads one past the last, which adds the closing
                // "-". "L'A" is compared as LA and matches eight names from LA BAULE to LAUSANNE,
                // so eight steps show those eight and then "-".
                const std::string steps(std::ranges::count(expected, ','), 'n');
                ASSERT_EQ(expected + "-", Cities(index, typed, steps, 3));
                // In the modes that are not limited to matches, typing the ignored characters must
                // make no difference, so the walk for the stripped text serves as the expected
                // value.
                for (const std::uint32_t mode : {0, 1, 2}) {
                    ASSERT_EQ(Cities(index, plain(typed), "n", mode),
                              Cities(index, typed, "n", mode));
                }
            }
        }
        EXPECT_EQ("LA BAULE,LA CIOTAT", Cities(index, "'", "n", 3));
    }
}

// The order takes ß for ss, so a name is found by either spelling, also by half of it.
TEST(CitySearch, FindsNamesWithLettersThatTheOrderExpands) {
    SortTable_t table = LatinTable();
    table.id = table.version = 1;
    for (const std::string form : {"", "groups accelerator=3", "labels=tiles", "version=1"}) {
        auto files = map_writer::MakeFiles(
            "sort I order=\"Aa Ee Gg Hh Ii Mm Nn Oo Rr Ss ß Tt\"\ntile A id=1\npoint 4 0,0\n"
            "town GROßHEIM\ntown GROSSAU\ntown GROTTE\ntown MEIßNER\ntown MEISSEN\nindex I " +
            form);
        // Replaces the sort file made from the recipe by one with the expanding letters. Its id
        // and version are set to 1 above for this index.
        files["I.SRT"] = SortFile({table});
        MadeIndex_t index(files);
        // Names come back with ß as the single byte DF, although the recipe has it in UTF-8.
        // GROSSAU comes first because ß counts as SS and A sorts before H. "GROS" ends in the
        // middle of the ß and still finds GROßHEIM, while "GROSSH" leaves only that one. A letter
        // from A to F right after \xDF would be read as part of the escape.
        for (const auto& [typed, expected] :
             std::map<std::string, std::string>{{"GRO", "GROSSAU,GRO\xDFHEIM,GROTTE,-"},
                                                {"GROS", "GROSSAU,GRO\xDFHEIM,-"},
                                                {"GROSS", "GROSSAU,GRO\xDFHEIM,-"},
                                                {"gro\xDF", "GROSSAU,GRO\xDFHEIM,-"},
                                                {"GROSSH", "GRO\xDFHEIM,-"},
                                                {"GRO\xDFT", "-"},
                                                {"MEI\xDF", "MEISSEN,MEI\xDFNER,-"},
                                                {"MEISSN", "MEI\xDFNER,-"}}) {
            const std::string steps(std::ranges::count(expected, ','), 'n');
            EXPECT_EQ(expected, Cities(index, typed, steps, 3)) << form << " " << typed;
        }
    }
}

TEST(CitySearch, FindsNothingForACharacterThatTheOrderLacks) {
    auto files = map_writer::MakeFiles(cSortRecipe +
                                       "tile A id=1\npoint 4 0,0\ntown ALBA\ntown BERN\nindex I");
    SortTable_t table = LatinTable();
    table.id = table.version = 1;
    table.codePage = 65001;
    table.flags |= 3 << 10;  // UTF-8
    files["I.SRT"] = SortFile({table});
    MadeIndex_t index(files);
    // The characters take two, three and four bytes in UTF-8. "ALЩ" begins like ALBA, so it checks
    // that an unknown character makes the search fail instead of being dropped, which would leave
    // "AL" and find ALBA.
    for (const std::string text : {"Щ", "ALЩ", "か", "😀"}) {
        MDB_mdr_city_sws_type search;
        search.txt_elem_cnt = MDB_chr_coll_elem_cnt(index.srt_wa, text);
        search.flags = 3;
        EXPECT_EQ(NotFound, MDB_mdr_splfnd_nrst_city(index, text, search)) << text;
    }
    EXPECT_EQ("ALBA,BERN", Cities(index, "", "n", 3));
}

TEST(CitySearch, TellsTownsApartThatDifferInAnAccent) {
    MadeIndex_t index(
        "sort I order=\"AaÄä Ee Hh Nn Ss Uu\"\ntile A id=1\npoint 4 0,0\n"
        "town HAUSEN\ntown HÄUSEN\ntile B id=2\npoint 4 0,0\ntown HÄUSEN\nindex I");
    // "HAU" matches both spellings, as the order puts Ä with A. They still are separate entries
    // with their own counts: HAUSEN is in one map and HÄUSEN in two.
    MDB_mdr_city_sws_type search = Typed(MDB_mdr_city_sws_type(), "HAU", 3);
    ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_city(index, "HAU", search));
    EXPECT_EQ(std::pair(std::string("HAUSEN"), 1u), std::pair(search.name, search.dup_cnt));
    ASSERT_EQ(Ok, MDB_mdr_splfnd_nxt_city(index, search));
    EXPECT_EQ(std::pair(std::string("H\xC4USEN"), 2u), std::pair(search.name, search.dup_cnt));
    EXPECT_EQ(NotFound, MDB_mdr_splfnd_nxt_city(index, search));
}

TEST(CitySearch, KeepsToMapsLanguagesAndRegions) {
    for (const char* form :
         {"groups", "labels=tiles", "city-flags=0x1708", "groups lists=blocks"}) {
        SCOPED_TRACE(form);
        using namespace spell_flag;
        MadeIndex_t index(cTowns + form);
        MDB_mdr_city_sws_type inMap, inState, inCountry;
        // Limits the walk to tile B, so the BEDFORD shown is the one of that map and the names of
        // tile A are passed over.
        inMap.map_list = {2};
        EXPECT_EQ("BEDFORD,ZUG,-", Cities(index, "", "nn", 0, inMap));
        EXPECT_EQ("TURIN,-",
                  Cities(index, "ZZ", "p", spell_flag::gcUserLanguage));  // it turns round
        EXPECT_EQ("BIEL,-", Cities(index, "", "n", gcOnlyNdxFlag));
        EXPECT_EQ("BERN,TORINO,TURIN,ZUG", Cities(index, "", "nnn", gcWithStreets));
        // State 1 of the index is PIEMONTE, which sorts before TICINO, although TICINO is state 1
        // within tile A. From "BE" the nearest town there is BOSTON, and ALBA is the only one
        // before it.
        inState.list = {1, PlaceKind_t::State};
        EXPECT_EQ("BOSTON,ALBA,-", Cities(index, "BE", "pp", 0, inState));
        // The country is compared without regard to case. BOSTON and TORINO are left out as they
        // lie in ITALIA, so the walk goes from BIEL straight to ZUG, which is in the other map.
        inCountry.csc_fltr_type = PlaceFilterKind_t::CountryByName;
        inCountry.fltr_cntry_name = "schweiz";
        EXPECT_EQ("BERN,BIEL,ZUG", Cities(index, "BER", "nn", 0, inCountry));
    }
}

TEST(StreetSearch, WalksNamesBodiesAndTheirParts) {
    for (const char* form : {"groups", "lists=streets", "groups lists=blocks"}) {
        SCOPED_TRACE(form);
        MadeIndex_t index(cTowns + form);
        // Streets are ordered and found by their body, not by their first word: "RO" finds the
        // four with ROMA, and LA SALA follows as SALA because its first three characters are
        // skipped.
        EXPECT_EQ("CORSO ROMA,PIAZZA ROMA,VIA ROMA,VIA ROMA EST,LA SALA",
                  Streets(index, "RO", "nnnn"));

        MDB_mdr_street_sws_type search;
        ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_street(index, "", search, street_option::gcBodyAsName));
        EXPECT_EQ("ROMA,SALA,SAN CARLO.BORROMEO,-,SALA,ROMA",
                  Walk<Index_t>(index, Ok, search, MDB_mdr_splfnd_nxt_body,
                                MDB_mdr_splfnd_prev_body, "nnnpp"));

        MDB_mdr_prefix_suffix_sws_type parts;
        const auto prefixes = [&](std::uint32_t street, std::string_view steps) {
            // Index_t is named because deduction would get MadeIndex_t from the first argument and
            // Index_t from the function pointers, and fail on the conflict.
            return Walk<Index_t>(index, MDB_mdr_splfnd_first_prefix(index, street, parts), parts,
                                 MDB_mdr_splfnd_nxt_prefix, MDB_mdr_splfnd_prev_prefix, steps);
        };
        // Street numbers start at 1 in index order: CORSO ROMA, PIAZZA ROMA, VIA ROMA, VIA ROMA
        // EST. For street 3 the walk lists the prefixes used with ROMA, each once.
        EXPECT_EQ("CORSO ,PIAZZA ,VIA ,-", prefixes(3, "nnn"));
        // Now the suffix must agree too. Street 4 ends in EST and VIA is the only prefix used with
        // it, so wrapping leads back to the same one.
        parts.flags = gcSameOtherPart | spell_flag::gcWrap;
        EXPECT_EQ("VIA ,VIA ", prefixes(4, "n"));
        parts = {};
        // In TORINO the prefix PIAZZA disappears, as PIAZZA ROMA lies in ZUG. The nearest call has
        // to come before the walks below, which start from its rec_idx. In the suffix walk the
        // first entry is empty, for the streets without a suffix, so the result begins with a
        // comma.
        parts.loc = search.loc = {10, PlaceKind_t::City};  // TORINO
        ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_street(index, "", search));
        EXPECT_EQ("CORSO ,VIA ,-", prefixes(search.rec_idx, "nn"));
        EXPECT_EQ(", EST",
                  Walk<Index_t>(index, MDB_mdr_splfnd_first_suffix(index, search.rec_idx, parts),
                                parts, MDB_mdr_splfnd_nxt_suffix, MDB_mdr_splfnd_prev_suffix, "n"));
    }
}

TEST(StreetSearch, FindsTheStreetsOfATownUnderItsOtherName) {
    for (const char* form : {"", "groups", "groups lists=blocks"}) {
        SCOPED_TRACE(form);
        MadeIndex_t index(cTowns + form);
        MDB_mdr_street_sws_type search;
        // The streets are recorded under TORINO, town 9 of tile A. TURIN is an alias of it, and a
        // filter by the alias must find the same streets.
        search.loc = {11, PlaceKind_t::City};  // TURIN
        EXPECT_EQ("CORSO ROMA,VIA ROMA", Streets(index, "RO", "n", 0, search));
    }
}

TEST(StreetSearch, TakesOneDelimiterForAnotherInBoundedTime) {
    // Many delimiters in a row, each of which could stand for any of the three allowed. Searched
    // with a B where the stored street has its last A, the text fails only at the very end, so
    // trying every combination would multiply the work by three at each dot and the test would not
    // finish in practice.
    const std::string dotted =
        "A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.A.";
    MadeIndex_t index(cSortRecipe +
                      "tile T\npoint 4 0,0\nstreet \"SAN CARLO.B\"\nstreet SAN.A\nstreet " +
                      dotted + "A\nindex I");
    MDB_mdr_street_sws_type search;
    EXPECT_EQ("-", Streets(index, "SAN-CARLO B", "", 3, search));
    // With these delimiters "SAN-" fits both "SAN." and "SAN ". SAN.A makes the first a dead end,
    // so the search has to go on with the other to reach SAN CARLO.B.
    search.delims = "-. ";
    EXPECT_EQ("SAN CARLO.B", Streets(index, "SAN-CARLO B", "", 3, search));
    EXPECT_EQ("-", Streets(index, dotted + "B", "", 3, search));
}

TEST(FeatureSearch, MergesClassesAndBringsExhaustedOnesBack) {
    for (const char* form : {"", "labels=tiles feature-flags=0xB15"}) {
        SCOPED_TRACE(form);
        MadeIndex_t index(cTowns + form);
        MDB_mdr_feat_sws_type search;
        // Group 2 with bit 1 set admits ARCO and ECO but not CASA, which has subtype 2. Group 3
        // runs out at DOME, before ECO of group 2, so walking back from ECO needs group 3 again.
        // Group 7 has no features and must not disturb the merge.
        search.classes = {{2, 0b10}, {3, 0}, {7, 0}};
        EXPECT_EQ("ARCO,BAR,BAR,DOME,ECO,-,DOME,BAR,BAR,ARCO,-,BAR",
                  Features(index, "", "nnnnnpppppn", 0, search));
        EXPECT_EQ("BAR,DOME,BAR,ARCO", Features(index, "B", "npp", spell_flag::gcNameOnce, search));
        EXPECT_EQ("BAR,BAR,-", Features(index, "B", "nn", 3, search));
        EXPECT_EQ("ECO", Features(index, "Z", "", 0, search));
        // DOME is an alias with language 4, so with the host set to 3 the search for "C" passes
        // over it and gives ECO.
        index.host.language = 3;
        EXPECT_EQ("ECO", Features(index, "C", "", 0, search));

        auto bar = Typed(search, "B", 0);
        std::uint32_t duplicates = 0;
        // Has to run before the two calls that follow, since it sets cur_class, which tells the
        // class that the record came from, and feat_idx.
        ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_feat(index, "B", bar));
        EXPECT_EQ(Ok, MDB_get_nmbr_dups(index, bar.classes[bar.cur_class], bar, duplicates));
        EXPECT_EQ(2u, duplicates);
        const auto passes = [&] {
            bool answer = false;
            EXPECT_EQ(Ok, mdb_mdr_is_feature_in_filters(index, bar, bar.classes[bar.cur_class],
                                                        bar.feat_idx, answer));
            return answer;
        };
        EXPECT_TRUE(passes());
        // The record found is the BAR of map 1, so the same feature fails once only map 2 is
        // allowed. The list stays set for the next search by name, which still gives CASA although
        // that is in map 1.
        bar.map_list = {2};
        EXPECT_FALSE(passes());
        ASSERT_EQ(Ok, MDB_mdr_splfnd_nrst_feat_name(index, "C", bar));
        EXPECT_EQ("CASA", bar.name);  // whatever the classes

        search.classes = {{15, 0b10}};  // a group without a list of types
        EXPECT_EQ("FORO,-", Features(index, "", "p", 0, search));
        // With an empty class list, features of any group can be shown: the walk by state below
        // has CASA and ECO of group 2 and FORO of group 15. csc_fltr_type decides which filter
        // fields count, so the city number left in the search has no effect there.
        search.classes = {};
        search.csc_fltr_type = PlaceFilterKind_t::CityById;
        // BEDFORD has a record in each map, both in TICINO, and the two count as one town. The
        // number of the second therefore also brings the BAR of the first map.
        search.fltr_city_id = 5;  // the second BEDFORD
        EXPECT_EQ("BAR,BAR,-", Features(index, "", "nn", 0, search));
        search.csc_fltr_type = PlaceFilterKind_t::StateByName;
        search.fltr_state_name = "TICINO";
        search.fltr_cntry_name = "SCHWEIZ";
        EXPECT_EQ("CASA,ECO,FORO", Features(index, "C", "nn", 0, search));
    }
}

TEST(FeatureSearch, FindsThePointsOfATownUnderItsOtherNames) {
    const struct {
        const char* form;
        const char* ofTurin;
        const char* ofTuryn;
    } cases[] = {
        {"", "ARCO,BAR,-", "ARCO,BAR,-"},
        {"groups", "ARCO,BAR,-", "ARCO,BAR,-"},
        {"groups lists=blocks", "ARCO,BAR,-", "ARCO,BAR,-"},
        {"city-flags=0x160D", "BAR,-,-", "-"}};  // lacks the field that tells the first name
    for (const auto& c : cases) {
        SCOPED_TRACE(c.form);
        MadeIndex_t index(cSortRecipe + R"(
            tile A id=1
            point 4 0,0
            nation ITALY
            town TORINO nation=1
            town TURIN alias nation=1
            town TURYN alias nation=1
            feature ARCO town=1
            tile B id=2
            point 4 0,0
            nation ITALY
            town TURIN nation=1   # its first name in this map
            town TURYN alias nation=1
            feature BAR town=1
            index I )" + std::string(c.form));
        // One entry for each town number from 1: TORINO, TURIN twice, TURYN twice. TURIN is an
        // alias of TORINO in map 1 and the first name in map 2, so it gets ARCO from one and BAR
        // from the other. TORINO is not in map 2 and gets only ARCO.
        const char* const expected[] = {"ARCO,-,-", c.ofTurin, c.ofTurin, c.ofTuryn, c.ofTuryn};
        MDB_mdr_feat_sws_type search;
        search.csc_fltr_type = PlaceFilterKind_t::CityById;
        for (const char* const features : expected) {
            ++search.fltr_city_id;
            EXPECT_EQ(features, Features(index, "", "nn", 0, search));
        }
    }
}

TEST(FeatureSearch, ReusesTheRecordsOfAClassOnlyForThatClassAndPrefix) {
    MadeIndex_t index(cTowns);
    // Each call starts with a fresh search, so whatever carries over from one to the next is held
    // in the index. The order of the calls below therefore matters: each follows one with another
    // group, another subtype mask or another prefix.
    const auto nearest = [&](const char* text, std::uint8_t group, std::uint32_t subtypes) {
        auto search = Typed(MDB_mdr_feat_sws_type(), text, 3);
        search.classes = {{group, subtypes}};
        return MDB_mdr_splfnd_nrst_feat(index, text, search, true) == Ok ? search.name : "-";
    };
    EXPECT_EQ("-", nearest("B", 2, 0));
    EXPECT_EQ("BAR", nearest("B", 3, 0));
    EXPECT_EQ("BAR", nearest("BA", 3, 0));
    EXPECT_EQ("DOME", nearest("D", 3, 0));
    EXPECT_EQ("-", nearest("E", 2, 0b100));
    EXPECT_EQ("ECO", nearest("E", 2, 0b10));
    // Points the kept records past the end of the list. "EC" extends "E" in the same class, so it
    // is answered from them and finds nothing; a search that ignored them would still give ECO.
    index.type_cache.members = {index.feat_rec_list.cnt + 1, 0};  // shows that it is asked
    EXPECT_EQ("-", nearest("EC", 2, 0b10));
}

TEST(MergedSearch, ShowsACityBeforeACodeOfItsNameAndTurnsRound) {
    for (const char* form : {"", "labels=tiles"}) {
        MadeIndex_t index(cTowns + form);
        const auto merged = [&](const std::string& text, std::string_view steps,
                                std::uint32_t flags = 0) {
            // Both halves get the same text and flags, because the merge compares the current
            // record of one with that of the other.
            MDB_mdr_merged_city_sws_type search{Typed(MDB_mdr_city_sws_type(), text, flags),
                                                Typed(MDB_mdr_pcode_fndr_sws_type(), text, flags)};
            return Walk<Index_t>(index, MDB_mdr_splfnd_nrst_merged_city(index, text, search),
                                 search, MDB_mdr_splfnd_nxt_merged_city,
                                 MDB_mdr_splfnd_prev_merged_city, steps);
        };
        // Turning back at BOSTON has to give BIEL and then the codes in reverse, so both halves
        // must change direction, not only the one shown last. At equal names the city comes first
        // going forwards and last going back.
        EXPECT_EQ("BERN,BERN*,BEZZ*,BIEL,BOSTON,BIEL,BEZZ*,BERN*,BERN,BERN*",
                  merged("BER", "nnnnppppn"));
        EXPECT_EQ("ALBA,65002B*,65001A*,-", merged("A", "ppp"));
        EXPECT_EQ("BERN,BOSTON", merged("BER", "n", spell_flag::gcNoNdxFlag));
        EXPECT_EQ("ZUG,TURIN", merged("ZZ", "p"));
    }
}

TEST(RegionWalk, ListsCountriesZonesAndTheStatesOfACountry) {
    // The zone becomes a country entry and sorts first, which makes ALPS number 1, ITALIA 2, ITALY
    // 3 and SCHWEIZ 4. The numbers used below rely on that.
    MadeIndex_t index(cTowns + "\nzone ALPS ITALIA SCHWEIZ");
    MDB_mdr_cntry_spell_sws_type countries;
    // The walks share one search object, so the flags set between them apply to the second, and
    // the record it ended on can be read afterwards. ITALY is an alias, and its canon_idx 2 leads
    // to ITALIA.
    const auto walk = [&](std::string_view steps) {
        return Walk<Index_t>(index, MDB_mdr_get_first_cntry(index, countries), countries,
                             MDB_mdr_get_next_cntry, MDB_mdr_get_prev_cntry, steps);
    };
    EXPECT_EQ("ALPS,ITALIA,ITALY,SCHWEIZ,-", walk("nnnn"));
    countries.flags = spell_flag::gcUserLanguage;
    EXPECT_EQ("ITALY,-", walk("n"));
    EXPECT_EQ(2u, countries.canon_idx);

    MDB_mdr_state_spell_sws_type states;
    states.cntry_id = 4;
    EXPECT_EQ("TICINO,-,-", Walk<Index_t>(index, MDB_mdr_get_first_state(index, states), states,
                                          MDB_mdr_get_next_state, MDB_mdr_get_prev_state, "np"));
    EXPECT_EQ("SCHWEIZ", states.cntry_name);

    MDB_mdr_street_sws_type inZone;
    // Number 1 is the zone, so streets of both its countries are expected: LA SALA from BERN in
    // SCHWEIZ and SAN CARLO.BORROMEO from TORINO in ITALIA.
    inZone.loc = {1, PlaceKind_t::Country};
    EXPECT_EQ("LA SALA,SAN CARLO.BORROMEO,-", Streets(index, "SA", "nn", 0, inZone));
}

TEST(TileSearch, FindsCitiesByTheirFirstName) {
    MadeTile_t wa(R"(
        tile T
        point 4 indexed label=CORK 5,5
        nation A
        nation B
        state S nation=2
        town ALBA nation=1
        town BERN state=1
        town ZZZ alias state=1
        town - point=0x10001 nation=2
        town DOVER nation=1
    )");
    // The town written as "-" has no name of its own and is shown by the label of its point, CORK.
    // With country 2, DOVER drops out, while BERN stays because its state belongs to that nation.
    const auto cities = [&](const std::string& text, std::string_view steps, bool pointsOnly,
                            std::uint32_t country) {
        auto search = Typed(MDB_city_sws_type(), text, 0);
        return Walk<MDB_work_area_type>(
            wa, MDB_splfnd_nrst_city(wa, text, pointsOnly, country, gcNone, search), search,
            MDB_splfnd_nxt_city, MDB_splfnd_prev_city, steps);
    };
    EXPECT_EQ("BERN,CORK,DOVER,-,CORK,BERN", cities("B", "nnnpp", false, gcNone));
    EXPECT_EQ("CORK,BERN,-", cities("D", "pp", false, 2));
    EXPECT_EQ("CORK,-", cities("", "n", true, gcNone));

    MDB_city_sws_type search;
    // Towns are numbered from 1 in recipe order with aliases counted, so 4 is the one named by its
    // point and 3 is the alias ZZZ, which is not returned as a city.
    EXPECT_EQ(Ok, mdb_get_city_with_idx(wa, search, 4));
    EXPECT_EQ("CORK", search.name);
    EXPECT_EQ(NotFound, mdb_get_city_with_idx(wa, search, 3));  // another name of BERN
}

TEST(TileSearch, FindsJapanesePlacesInBothOrders) {
    MadeTile_t wa(R"(
        tile T
        point 4 0,0
        prefecture NORTH search=ka
        district CITY3 search=a
        quarter Q1 7,8
        quarter Q2
        district CITY1 search=b
        district CITY2 search=c
        prefecture OLD search=sa same=1
        prefecture SOUTH search=ko
        district TOWN search=a
    )");
    // The text is matched against the search keys ka and ko, not against the names. OLD, marked as
    // the same as another, is passed over, so wrapping goes from SOUTH back to NORTH.
    auto prefecture = Typed(MDB_prefecture_sws_type(), "k", spell_flag::gcWrap);
    EXPECT_EQ("NORTH,SOUTH,NORTH",
              Walk<MDB_work_area_type>(wa, MDB_splfnd_nrst_prefecture(wa, "k", prefecture, false),
                                       prefecture, MDB_splfnd_nxt_prefecture,
                                       MDB_splfnd_prev_prefecture, "nn"));
    EXPECT_EQ(NotFound, MDB_splfnd_nrst_prefecture(wa, "K", prefecture, false));

    // With false the districts are ordered by their search key, where b and c give CITY1 and
    // CITY2. With true they are ordered by name, where CITY3 follows CITY2 although its key is a.
    const auto cities = [&](const std::string& text, bool bySortKeys) {
        auto search = Typed(MDB_prefecture_city_sws_type(), text, 0);
        search.parent_idx = 2;
        return Walk<MDB_work_area_type>(
            wa, MDB_splfnd_nrst_prefecture_city(wa, text, search, bySortKeys), search,
            MDB_splfnd_nxt_prefecture_city, MDB_splfnd_prev_prefecture_city, "nn");
    };
    EXPECT_EQ("CITY1,CITY2,-", cities("b", false));
    EXPECT_EQ("CITY2,CITY3,-", cities("CITY2", true));

    auto area = Typed(MDB_housing_area_sws_type(), "Z", 0);
    area.parent_idx = 1;
    EXPECT_EQ("Q2,Q1", Walk<MDB_work_area_type>(
                           wa, MDB_splfnd_nrst_housing_area(wa, "Z", area, false), area,
                           MDB_splfnd_nxt_housing_area, MDB_splfnd_prev_housing_area, "p"));
    MDB_unpacked_housing_area_type record;
    // The walk above ended on Q1, so cur_idx refers to that record. Its coordinates 7 and 8 come
    // back shifted left by eight bits, as 1792 and 2048, and it has no search label because the
    // recipe gives it none.
    ASSERT_EQ(Ok, MDB_get_housing_area_rec(wa, area.cur_idx, record));
    EXPECT_EQ(std::tuple(7 << 8, 8 << 8, gcNone),
              std::tuple(record.coord_a, record.coord_b, record.srch_lbl));
}

}  // namespace
}  // namespace unt
