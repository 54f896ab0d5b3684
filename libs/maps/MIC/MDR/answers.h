/*
 * Collects the results of many searches as lines of text in a sorted set, so that two indexes can
 * be compared by their lines alone. The constructor does all the work: it first searches with
 * empty text, which also gathers the names found, and then types the beginnings of those names.
 * Each search fills a search structure, steps through its results with Walk and records them with
 * Note. Postal codes and features hand the maps to the search, while for the other kinds the
 * records found are checked against the maps here.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <ranges>
#include <set>
#include <string>

#include "UNT/core/text/characters.h"
#include "UNT/index/spell/features.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/spell/regions.h"
#include "UNT/index/spell/streets.h"
#include "UNT/index/testing.h"

// For tests only: what searches of an index find.
namespace mdr::testing {

// All that the engine finds in an index by typing, as a line a result. With `maps`, records of its
// table of maps, only what lies in those.
class Answers_t {
public:
    using Index_t = unt::MDB_mdr_work_area_type;

    // Type must come last, because it draws its texts from the names that the calls before it have
    // noted.
    explicit Answers_t(Index_t& index, unt::MapList_t maps = {})
        : mIndex(index), mMaps(std::move(maps)) {
        ListStreets("", {});
        ListCities("", {});
        ListCodes();
        ListFinders("");
        ListFeatures("");
        ListRegions();
        Type();
    }

    std::set<std::string> lines;

    // The first lines that only one of them has.
    friend std::string Differences(const Answers_t& one, const Answers_t& other) {
        // Both sets are sorted, as the algorithm requires. A line that only `one` has gets a
        // minus, one that only `other` has a plus, and equal sets give an empty text. All
        // differences are gathered, but only the first 20 are shown.
        std::vector<std::string> differences;
        std::ranges::set_symmetric_difference(one.lines, other.lines,
                                              std::back_inserter(differences));
        std::string text;
        for (const std::string& line : differences | std::views::take(20)) {
            text += (one.lines.contains(line) ? "- " : "+ ") + line + "\n";
        }
        return text;
    }

private:
    using Status_t = unt::Status_t;

    template <typename Search>
    Search Typed(std::string_view text) const {
        Search search;
        search.txt_elem_cnt = unt::MDB_chr_coll_elem_cnt(mIndex.srt_wa, text);
        // Empty text matches nothing in particular, so that search starts at the nearest entry and
        // runs through the whole list. Any other text stops where the matches end.
        search.flags = static_cast<std::uint32_t>(text.empty() ? unt::SpellMode_t::Nearest
                                                               : unt::SpellMode_t::MatchesOnly);
        return search;
    }

    // `status` is that of the search's first step, which the caller has already taken, so `search`
    // holds a result when the loop begins. `note` runs before `next` overwrites that result.
    template <typename Search>
    void Walk(Status_t status, Search& search, Status_t (*next)(Index_t&, Search&),
              const std::function<void()>& note) {
        while (status == Status_t::Ok) {
            note();
            status = next(mIndex, search);
        }
        // A walk has to end by running out of results. Any other status fails the test, though the
        // remaining searches still run.
        EXPECT_EQ(Status_t::NotFound, status);
    }

    // The question keeps results of different searches apart, as in "streets Ma of Bonn, ,
    // Germany: Main". A name found twice by one question makes a single line. The bare name goes
    // into mNames, from which later texts are made.
    void Note(const std::string& question, const std::string& name) {
        lines.insert(question + ": " + name);
        mNames.insert(name);
    }

    // Whether one of the cities lies in the maps.
    bool HasMap(unt::RecordRun_t cities) {
        bool isListed = false;
        // The loop goes on after a match, so that each record of the run is read and its status
        // checked. An empty run gives false.
        for (std::uint32_t number = cities.first; number < cities.End(); ++number) {
            unt::MDB_mdr_ucity_type city;
            EXPECT_EQ(Status_t::Ok, MDB_mdr_get_city(mIndex, city, number));
            isListed = isListed || unt::IsListed(mMaps, city.map_rnum);
        }
        return isListed;
    }

    void ListCities(const std::string& text, const unt::MDB_csc_type& region,
                    const std::string& where = "") {
        auto search = Typed<unt::MDB_mdr_city_sws_type>(text);
        search.list = region;
        Walk(MDB_mdr_splfnd_nrst_city(mIndex, text, search), search, unt::MDB_mdr_splfnd_nxt_city,
             [&] {
                 // One result stands for a run of cities with the same name, and it counts as soon
                 // as one of them lies in the maps.
                 if (!HasMap({search.city_idx, search.dup_cnt})) {
                     return;
                 }
                 const std::string name =
                     search.name + ", " + search.state_name + ", " + search.cntry_name;
                 Note("cities " + text + where, name);
                 // Streets are typed within a city only from the one search that has neither text
                 // nor region. Otherwise the same city would be worked through again for each text
                 // and each region that finds it.
                 if (text.empty() && where.empty()) {
                     TypeStreets({search.city_idx, unt::PlaceKind_t::City}, " of " + name);
                 }
             });
    }

    // Within a place, the beginnings of its own streets are typed.
    void TypeStreets(const unt::MDB_csc_type& place, const std::string& where) {
        // The names gathered so far are set aside, so that Beginnings sees only those of this
        // place. They are merged back at the end, which also lets the place's street names serve
        // the later typing over the whole index.
        std::set<std::string> others = std::exchange(mNames, {});
        ListStreets("", place, where);
        for (const std::string& text : Beginnings()) {
            ListStreets(text, place, where);
        }
        mNames.merge(others);
    }

    // The search itself does not leave out maps within a place.
    void ListStreets(const std::string& text, const unt::MDB_csc_type& place,
                     const std::string& where = "") {
        auto search = Typed<unt::MDB_mdr_street_sws_type>(text);
        search.loc = place;
        Walk(MDB_mdr_splfnd_nrst_street(mIndex, text, search), search,
             unt::MDB_mdr_splfnd_nxt_street, [&] {
                 // A result may stand for several records of the same name in different maps. Each
                 // is read from the table that the search names, and one in the maps is enough for
                 // the line.
                 for (std::uint32_t i = 0; i < search.duplicates.count; ++i) {
                     unt::MDB_mdr_ustreet_type street;
                     EXPECT_EQ(Status_t::Ok,
                               MDB_mdr_get_lloc_rec(mIndex, search.list,
                                                    search.duplicates.first + i, street));
                     if (unt::IsListed(mMaps, street.map_rnum)) {
                         Note("streets " + text + where, search.name);
                     }
                 }
             });
    }

    void ListCodes(const std::string& text = "") {
        auto search = Typed<unt::MDB_mdr_pcode_sws_type>(text);
        search.map_list = mMaps;
        Walk(MDB_mdr_splfnd_nrst_pcode(mIndex, text, search), search, unt::MDB_mdr_splfnd_nxt_pcode,
             [&] { Note("codes " + text, search.name); });
    }

    void ListFinders(const std::string& text, const unt::MDB_csc_type& region = {},
                     const std::string& where = "") {
        auto search = Typed<unt::MDB_mdr_pcode_fndr_sws_type>(text);
        search.list = region;
        Walk(MDB_mdr_splfnd_nrst_pcode_fndr(mIndex, text, search), search,
             unt::MDB_mdr_splfnd_nxt_pcode_fndr, [&] {
                 if (unt::IsListed(mMaps, search.pcf.map_rnum)) {
                     Note("finders " + text + where, search.name);
                 }
             });
    }

    // All, and those of each group and subtype.
    void ListFeatures(const std::string& text) {
        // With 2 groups, a text is searched 7 times: once without a class, and three times for
        // each group. Group 3 with subtypes 0b10 is labelled " of 3.2", which keeps its lines
        // apart from those of the other searches.
        ListFeatures(text, {}, "");
        for (std::uint32_t header = 1; header <= mIndex.feat_hdrs.cnt; ++header) {
            unt::mdr_feat_grp_rec_type group;
            EXPECT_EQ(Status_t::Ok, MDB_mdr_get_feat_hdr_rec(mIndex, group, header));
            for (const std::uint32_t subtypes : {0b0, 0b10, 0b100}) {
                ListFeatures(
                    text, {{group.grp_type, subtypes}},
                    " of " + std::to_string(group.grp_type) + "." + std::to_string(subtypes));
            }
        }
    }

    void ListFeatures(const std::string& text,
                      const std::vector<unt::MDB_mdr_feat_grp_sws_type>& classes,
                      const std::string& where) {
        auto search = Typed<unt::MDB_mdr_feat_sws_type>(text);
        search.flags |= unt::spell_flag::gcNameOnce;
        search.map_list = mMaps;
        search.classes = classes;
        Walk(MDB_mdr_splfnd_nrst_feat(mIndex, text, search), search, unt::MDB_mdr_splfnd_next_feat,
             [&] { Note("features " + text + where, search.name); });
    }

    void ListPlace(const std::string& name, const unt::MDB_csc_type& region) {
        TypeStreets(region, " of " + name);
        ListCities("", region, " of " + name);
        ListFinders("", region, " of " + name);
    }

    void ListRegions() {
        unt::MDB_mdr_cntry_spell_sws_type country;
        Walk(MDB_mdr_get_first_cntry(mIndex, country), country, unt::MDB_mdr_get_next_cntry, [&] {
            std::vector<unt::MDB_mdr_ucntry_alpha_type> alphas;
            EXPECT_EQ(Status_t::Ok,
                      mdb_mdr_get_cntry_alpha_range(mIndex, country.cntry_idx, alphas));
            // A country may have a record in several maps, each with its own id there. The pairs
            // kept here let ListStates tell which records of a state belong to this country.
            std::set<InMap_t> inMaps;
            for (const auto& alpha : alphas) {
                if (unt::IsListed(mMaps, alpha.map_rnum)) {
                    inMaps.emplace(alpha.map_rnum, alpha.cntry_id);
                }
            }
            if (!inMaps.empty()) {
                Note("countries", country.name);
                ListPlace(country.name, {country.cntry_idx, unt::PlaceKind_t::Country});
                ListStates(country.cntry_idx, " of " + country.name, inMaps);
            }
        });
        // This last search covers states without regard to country, so its lines have no " of"
        // part.
        ListStates(unt::gcNone, "", {});
    }

    // Maps may have a state of that name in different countries; without `countries` all count.
    using InMap_t = std::pair<std::uint32_t, std::uint32_t>;
    void ListStates(std::uint32_t country, const std::string& where,
                    const std::set<InMap_t>& countries) {
        unt::MDB_mdr_state_spell_sws_type state;
        state.cntry_id = country;
        Walk(MDB_mdr_get_first_state(mIndex, state), state, unt::MDB_mdr_get_next_state, [&] {
            unt::RecordRun_t alphas;
            bool isListed = false;
            EXPECT_EQ(Status_t::Ok, mdb_mdr_get_state_spell_range(mIndex, state.state_idx, alphas));
            for (std::uint32_t record = alphas.first; record < alphas.End(); ++record) {
                unt::MDB_mdr_ustate_alpha_type alpha;
                EXPECT_EQ(Status_t::Ok, MDB_mdr_get_state_alpha(mIndex, alpha, record));
                // If the country has id 1 in map 2, the pair is {2, 1}. A state's record in map 2
                // with country id 5 then does not count, even though its map is listed.
                isListed =
                    isListed ||
                    (unt::IsListed(mMaps, alpha.map_rnum) &&
                     (countries.empty() || countries.contains({alpha.map_rnum, alpha.cntry_id})));
            }
            if (isListed) {
                Note("states" + where, state.name);
                ListPlace(state.name, {state.state_idx, unt::PlaceKind_t::State});
            }
        });
    }

    // Every beginning of one to four letters.
    std::set<std::string> Beginnings() const {
        std::set<std::string> texts;
        for (const std::string& name : mNames) {
            // "Main" gives "M", "Ma", "Mai" and "Main", while "Oak" gives three texts and an empty
            // name none. The set drops beginnings that names share.
            for (std::size_t length = 1; length <= std::min<std::size_t>(name.size(), 4);
                 ++length) {
                texts.insert(name.substr(0, length));
            }
        }
        return texts;
    }

    void Type() {
        // The beginnings are copied into a set before the loop, so names noted by these searches
        // add no further texts.
        for (const std::string& text : Beginnings()) {
            ListStreets(text, {});
            ListCities(text, {});
            ListCodes(text);
            ListFinders(text);
            ListFeatures(text);
        }
    }

    Index_t& mIndex;
    unt::MapList_t mMaps;
    // Names noted since the last exchange in TypeStreets, or since the start.
    std::set<std::string> mNames;
};

}  // namespace mdr::testing
