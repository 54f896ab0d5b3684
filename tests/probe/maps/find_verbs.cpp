// Places by name, and addresses, through the search index.
#include <functional>

#include "UNT/core/text/characters.h"
#include "UNT/index/address/product_search.h"
#include "UNT/index/spell/features.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/spell/regions.h"
#include "UNT/index/spell/streets.h"
#include "UNT/index/spell/tile_places.h"
#include "UNT/index/tile_names.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;
using unt::Status_t;

// The NAME=VALUE words at the end of a command. They are taken from left to right, so a repeated
// id, `flags` or `steps` replaces the earlier one, while each `class` adds to the list. An id that
// is not given stays gcNone, which `Place` and `Region` take as not set.
struct Settings_t {
    explicit Settings_t(std::span<const std::string> words) {
        for (const std::string& word : words) {
            const std::size_t equals = word.find('=');
            if (equals == word.npos) {
                throw WrongArguments_t();
            }
            Take(word.substr(0, equals), word.substr(equals + 1));
        }
    }

    static std::uint32_t Number(const std::string& word) {
        // The prefix is cut off before the digits are read: `0x8` is parsed as `8` to base 16,
        // `12` as it stands.
        return word.starts_with("0x") ? UnsignedOf(word.substr(2), gcNone, 16)
                                      : UnsignedOf(word, gcNone);
    }

    void Take(const std::string& name, const std::string& value) {
        if (name == "flags") {
            flags = Number(value);
        } else if (name == "steps" && value.find_first_not_of("np") == value.npos) {
            // A value with any letter but n and p fails this test and falls through to the table
            // at the end, which has no row for `steps`. An empty value passes.
            steps = value;
        } else if (name == "maps") {
            SetFromWord(value, maps);
        } else if (name == "class") {
            const auto [group, mask] = TypeAndValue(value);
            // With `class=2:0x8` the group is 2 and the mask 8; the group has to fit into eight
            // bits.
            classes.push_back({NumberOf<std::uint8_t>(group), Number(mask)});
        } else {
            static constexpr struct {
                const char* name;
                std::uint32_t Settings_t::*member;
            } cRecords[] = {{"city", &Settings_t::city},
                            {"state", &Settings_t::state},
                            {"country", &Settings_t::country},
                            {"code", &Settings_t::code}};
            this->*RowOf(cRecords, name).member = Number(value);
        }
    }

    // The smallest that is given.
    MDB_csc_type Place() const {
        // A city hides a state given beside it: `city=5 state=1` is city 5.
        return city != gcNone ? MDB_csc_type{city, PlaceKind_t::City} : Region();
    }
    // Leaves the city out, for the searches whose results are themselves cities or finders. With
    // neither id the result is a default value.
    MDB_csc_type Region() const {
        return state != gcNone     ? MDB_csc_type{state, PlaceKind_t::State}
               : country != gcNone ? MDB_csc_type{country, PlaceKind_t::Country}
                                   : MDB_csc_type();
    }

    std::uint32_t flags = 0;
    std::string steps;
    MapList_t maps;
    std::uint32_t city = gcNone, state = gcNone, country = gcNone, code = gcNone;
    std::vector<MDB_mdr_feat_grp_sws_type> classes;
};

// A typed text and what is to be done with it, in an index or a tile.
template <typename WorkArea>
struct Typing_t : Settings_t {
    // The text is turned into the code page of the index or tile before it is searched for, and
    // `Print` turns names back. `wa` has to stay declared above `text`, whose initialiser reads
    // it. Both `wa` and `answer` are only referred to and must outlive this object.
    Typing_t(WorkArea& where, const std::string& word, std::span<const std::string> settings,
             Answer_t& to)
        : Settings_t(settings),
          wa(where),
          text(Narrowed(TextOf(word), wa.code_page, 4 * word.size())),
          answer(to) {}

    // Makes a search record of the wanted type with the settings in it. The record types do not
    // share all fields, so each optional one is tested for at compile time and skipped where the
    // type lacks it.
    template <typename Search>
    Search Prepared() const {
        Search search;
        search.flags = flags;
        if constexpr (requires { search.txt_elem_cnt; }) {
            search.txt_elem_cnt =
                std::min(MDB_chr_coll_elem_cnt(wa.srt_wa, text), gcLongestIndexName);
        }
        if constexpr (requires { search.map_list; }) {
            search.map_list = maps;
        }
        return search;
    }

    template <typename Search>
    void Print(const Search& search, std::uint32_t record) const {
        // A record type without a count of duplicates is printed with 1.
        std::uint32_t duplicates = 1;
        if constexpr (requires { search.dup_cnt; }) {
            duplicates = search.dup_cnt;
        }
        answer.Line(NumberWord(record), TextWord(Widened(search.name, wa.code_page)),
                    NumberWord(duplicates));
    }

    template <typename Search>
    using Step_t = Status_t (*)(WorkArea&, Search&);

    // `status` is that of the nearest search.
    template <typename Search>
    void Walk(Status_t status, Search& search, Step_t<Search> next, Step_t<Search> previous,
              const std::function<void()>& print) const {
        // Prints before it moves, so three steps give up to four lines: in the tests `nnp` from
        // BEDFORD prints BEDFORD, BERN, BOSTON and BERN again. The end of `steps` is tested before
        // its next letter is read. A failed search or step leaves the loop, and `none` is then the
        // last line, whatever letters remain.
        for (std::size_t step = 0; Found(status); ++step) {
            print();
            if (step == steps.size()) {
                return;
            }
            status = (steps[step] == 'n' ? next : previous)(wa, search);
        }
        answer.Line("none");
    }
    template <typename Search>
    void Walk(Status_t status, Search& search, Step_t<Search> next, Step_t<Search> previous,
              const std::uint32_t& record) const {
        // `record` is a reference into `search`, so it shows the entry that the walk has reached.
        // A copy would repeat one number on each line, and could even be taken before the nearest
        // search has filled the record, as the order in which arguments are evaluated is not
        // fixed.
        Walk(status, search, next, previous, [&] { Print(search, record); });
    }

    WorkArea& wa;
    std::string text;
    Answer_t& answer;
};
using InIndex_t = Typing_t<MDB_mdr_work_area_type>;
using InTile_t = Typing_t<MDB_work_area_type>;

void FindCity(const InIndex_t& t) {
    auto search = t.Prepared<MDB_mdr_city_sws_type>();
    search.list = t.Region();
    t.Walk(MDB_mdr_splfnd_nrst_city(t.wa, t.text, search), search, MDB_mdr_splfnd_nxt_city,
           MDB_mdr_splfnd_prev_city, search.city_idx);
}

// Shared by the walk over streets and by `MatchesOf`, so both start from the same entry. `search`
// is overwritten as a whole, and what the caller had put in is lost.
Status_t FindNearestStreet(const InIndex_t& t, MDB_mdr_street_sws_type& search) {
    search = t.Prepared<MDB_mdr_street_sws_type>();
    search.loc = t.Place();
    std::array<char, gcLongestIndexName> delimiters;
    if (Found(MDB_mdr_get_delims(t.wa, delimiters))) {
        search.delims = TextIn(delimiters);
    }
    return MDB_mdr_splfnd_nrst_street(t.wa, t.text, search, street_option::gcAnyDelimiter);
}

void FindStreet(const InIndex_t& t) {
    MDB_mdr_street_sws_type search;
    t.Walk(FindNearestStreet(t, search), search, MDB_mdr_splfnd_nxt_street,
           MDB_mdr_splfnd_prev_street, search.rec_idx);
}

// Features know a state or country only by its name.
void FilterByPlace(const InIndex_t& t, PlaceFilter_t& filter) {
    // One place at most is used, the smallest given; with none the filter stays as it is.
    if (t.city != gcNone) {
        filter.csc_fltr_type = PlaceFilterKind_t::CityById;
        filter.fltr_city_id = t.city;
    } else if (t.state != gcNone) {
        MDB_mdr_state_spell_sws_type state;
        state.all_names = true;
        // The record is read through the walk over states: the range holds this one state and the
        // position stands just before it, so the next step lands on it. State 3 gives the range
        // {3, 1} and position 2.
        state.list_range = {t.state, 1};
        state.list_pos = t.state - 1;
        Check(MDB_mdr_get_next_state(t.wa, state));
        filter.csc_fltr_type = PlaceFilterKind_t::StateByName;
        filter.fltr_state_name = state.name;
        filter.fltr_cntry_name = state.cntry_name;
    } else if (t.country != gcNone) {
        MDB_mdr_ucntry_alpha_spl_type country;
        Check(mdb_mdr_get_base_cntry(t.wa, country, t.country));
        Check(ReadName(t.wa, country, filter.fltr_cntry_name));
        filter.csc_fltr_type = PlaceFilterKind_t::CountryByName;
    }
}

void FindFeature(const InIndex_t& t) {
    auto search = t.Prepared<MDB_mdr_feat_sws_type>();
    // The `class` words take effect in this search only.
    search.classes = t.classes;
    FilterByPlace(t, search);
    t.Walk(MDB_mdr_splfnd_nrst_feat(t.wa, t.text, search), search, MDB_mdr_splfnd_next_feat,
           MDB_mdr_splfnd_prev_feat, search.feat_idx);
}

void FindCode(const InIndex_t& t) {
    auto search = t.Prepared<MDB_mdr_pcode_sws_type>();
    t.Walk(MDB_mdr_splfnd_nrst_pcode(t.wa, t.text, search), search, MDB_mdr_splfnd_nxt_pcode,
           MDB_mdr_splfnd_prev_pcode, search.rec_idx);
}

void FindFinder(const InIndex_t& t) {
    auto search = t.Prepared<MDB_mdr_pcode_fndr_sws_type>();
    search.list = t.Region();
    t.Walk(MDB_mdr_splfnd_nrst_pcode_fndr(t.wa, t.text, search), search,
           MDB_mdr_splfnd_nxt_pcode_fndr, MDB_mdr_splfnd_prev_pcode_fndr, search.rec_idx);
}

void FindMerged(const InIndex_t& t) {
    MDB_mdr_merged_city_sws_type search{t.Prepared<MDB_mdr_city_sws_type>(),
                                        t.Prepared<MDB_mdr_pcode_fndr_sws_type>()};
    search.city_sws.list = search.pcode_sws.list = t.Region();
    t.Walk(MDB_mdr_splfnd_nrst_merged_city(t.wa, t.text, search), search,
           MDB_mdr_splfnd_nxt_merged_city, MDB_mdr_splfnd_prev_merged_city, [&] {
               // A step can lead from one half to the other, so the half to print is chosen anew
               // on each line. The record number therefore counts finders or cities, according to
               // the line.
               search.cur_is_pcode ? t.Print(search.pcode_sws, search.pcode_sws.rec_idx)
                                   : t.Print(search.city_sws, search.city_sws.city_idx);
           });
}

void FindCountry(const InIndex_t& t) {
    // The walk starts at the first country and not at the nearest, as the typed text is not handed
    // to the search for it.
    auto walk = t.Prepared<MDB_mdr_cntry_spell_sws_type>();
    t.Walk(MDB_mdr_get_first_cntry(t.wa, walk), walk, MDB_mdr_get_next_cntry,
           MDB_mdr_get_prev_cntry, walk.cntry_idx);
}

void FindState(const InIndex_t& t) {
    auto walk = t.Prepared<MDB_mdr_state_spell_sws_type>();
    // Without a country setting this is gcNone. As with countries, the walk starts at the first
    // entry.
    walk.cntry_id = t.country;
    t.Walk(MDB_mdr_get_first_state(t.wa, walk), walk, MDB_mdr_get_next_state,
           MDB_mdr_get_prev_state, walk.state_idx);
}

void FindName(const Arguments_t& arguments, Answer_t& answer) {
    static constexpr struct {
        const char* name;
        void (*find)(const InIndex_t&);
    } cKinds[] = {{"city", FindCity},       {"street", FindStreet}, {"feature", FindFeature},
                  {"code", FindCode},       {"finder", FindFinder}, {"merged", FindMerged},
                  {"country", FindCountry}, {"state", FindState}};
    const auto find = RowOf(cKinds, arguments[1]).find;
    Index_t index(arguments[0]);
    // `subspan` needs the first three arguments to be there; the rest may be empty. The index is a
    // variable of its own because the typing only refers to it.
    find(InIndex_t(index, arguments[2], std::span(arguments).subspan(3), answer));
}

void FindLocal(const Arguments_t& arguments, Answer_t& answer) {
    Tile_t tile(arguments[0]);
    const InTile_t t(tile, arguments[2], std::span(arguments).subspan(3), answer);
    if (arguments[1] == "city") {
        auto search = t.Prepared<MDB_city_sws_type>();
        // A tile takes country and state as two plain ids, so `Place` and `Region` are not used
        // here.
        return t.Walk(MDB_splfnd_nrst_city(tile, t.text, false, t.country, t.state, search), search,
                      MDB_splfnd_nxt_city, MDB_splfnd_prev_city, search.rec_idx);
    }
    if (arguments[1] == "prefecture") {
        auto search = t.Prepared<MDB_prefecture_sws_type>();
        return t.Walk(MDB_splfnd_nrst_prefecture(tile, t.text, search, false), search,
                      MDB_splfnd_nxt_prefecture, MDB_splfnd_prev_prefecture, search.pref_idx);
    }
    // The kinds that are left have their parent in the same word: `housing-area:1` is split into
    // the kind and parent 1.
    const auto [kind, parent] = TypeAndValue(arguments[1]);
    if (kind == "prefecture-city") {
        auto search = t.Prepared<MDB_prefecture_city_sws_type>();
        search.parent_idx = NumberOf<std::uint32_t>(parent);
        return t.Walk(MDB_splfnd_nrst_prefecture_city(tile, t.text, search, false), search,
                      MDB_splfnd_nxt_prefecture_city, MDB_splfnd_prev_prefecture_city,
                      search.cur_idx);
    }
    if (kind != "housing-area") {
        throw WrongArguments_t();
    }
    auto search = t.Prepared<MDB_housing_area_sws_type>();
    search.parent_idx = NumberOf<std::uint32_t>(parent);
    t.Walk(MDB_splfnd_nrst_housing_area(tile, t.text, search, false), search,
           MDB_splfnd_nxt_housing_area, MDB_splfnd_prev_housing_area, search.cur_idx);
}

void FindShape(const Arguments_t& arguments, Answer_t& answer) {
    Index_t index(arguments[0]);
    const InIndex_t t(index, arguments[1], {}, answer);
    std::string code;
    if (!Found(MDB_mdr_get_poss_pcode_str(index, t.text, code))) {
        return answer.Line("none");
    }
    // Found with an empty code means that the text is printed as it was typed.
    answer.Line(TextWord(Widened(code.empty() ? t.text : code, index.code_page)));
}

// The result lists are made this long before the search; places that stay empty are skipped when
// printing.
constexpr std::size_t cMostResults = 50;

// The maps that have the street which is nearest to the text.
StreetMatches_t MatchesOf(const InIndex_t& t, std::span<const std::uint32_t> maps) {
    MDB_mdr_street_sws_type street;
    StreetMatches_t matches;
    if (Found(FindNearestStreet(t, street))) {
        const Status_t status = MDB_mdr_get_street_mtch_list(
            t.wa, street.rec_idx, {.place = t.Place(), .maps = maps}, t.wa.maps.cnt, matches);
        // A full list is no failure here: `Full` becomes `Ok` before `Found` judges it, and the
        // matches that fit are returned.
        Found(status == Status_t::Full ? Status_t::Ok : status);
    }
    return matches;
}

// Results name a map by its number in the index, which says nothing outside it, so the answer
// gives the map's id. In the tests map 2 of the index has id 12.
std::string MapWord(const MDB_mdr_work_area_type& index, std::uint32_t map) {
    std::uint32_t id = 0;
    Check(MDB_mdr_map_rnum_to_id(index, map, id));
    return NumberWord(id);
}

// Only its map knows where a point address lies, and what its suffix is.
Status_t CompletePointAddress(MDB_work_area_type& tile, MDB_ainfo_type& found,
                              std::string& suffix) {
    MDB_uline_type line;
    MDB_nrst_adrs_type address;
    // For a point address `along` holds the index of the point, so it is passed on as `pnt_ndx`.
    const mdb_extract_adr_type request{.lnk_ndx = found.lnk_ndx,
                                       .node_ndx = found.node_ndx,
                                       .lbl_slot = found.lbl_slot,
                                       .pnt_ndx = found.along};
    UNT_TRY(mdb_extract_adr(tile, line, shape_mode::gcAllPoints, AddressMode_t::Match, request,
                            address));
    // The position is written into the result itself, so this has to be done before the result is
    // printed.
    found.posn = address.side[found.side].pnt_posn;
    // Having no suffix is a success and leaves the text as the caller made it, which is empty.
    return found.pnt_lbl_id != gcNone ? ReadTileName(tile, found.pnt_lbl_id, suffix) : Status_t::Ok;
}

void FindAddress(const Arguments_t& arguments, Answer_t& answer) {
    Index_t index(arguments[0]);
    const InIndex_t t(index, arguments[2], std::span(arguments).subspan(3), answer);
    std::vector<MDB_mdr_ainfo_type> results(cMostResults);
    Found(MDB_mdr_adr_srch(index, MatchesOf(t, t.maps), NarrowTextOf(arguments[1]), t.Place(),
                           t.code, results));
    // The order of the rest is kept, so the best result stays first.
    std::erase_if(results, [](const MDB_mdr_ainfo_type& result) { return result.ainfo.IsEmpty(); });
    for (MDB_mdr_ainfo_type& result : results) {
        MDB_ainfo_type& found = result.ainfo;
        std::string suffix;
        if (found.IsPointAddress()) {
            Check(WithMap(index, result.map_rnum, [&](MDB_work_area_type& tile) {
                return CompletePointAddress(tile, found, suffix);
            }));
        }
        std::array<char, gcLabelBufferSize> number;
        // Number 7 with the suffix BIS becomes 7BIS, so the suffix has to be read from the map
        // before this call.
        MDB_bld_adr_nmbr_str_ex(number, found.number, found.nmbr_fmt, found.trail_number,
                                found.trail_fmt, suffix);
        answer.Line(MapWord(index, result.map_rnum),
                    TextWord(Widened(TextIn(number), index.code_page)), PositionWord(found.posn),
                    NumberWord(found.side), NumberWord(found.skey));
    }
}

// The second street is looked for only in the maps of the first.
void FindCrossing(const Arguments_t& arguments, Answer_t& answer) {
    Index_t index(arguments[0]);
    // Both streets get the same settings, which is why the place and code of `one` serve for the
    // pair.
    const InIndex_t one(index, arguments[1], std::span(arguments).subspan(3), answer);
    const InIndex_t two(index, arguments[2], std::span(arguments).subspan(3), answer);
    const StreetMatches_t first = MatchesOf(one, one.maps);
    // These maps take the place of the `maps` setting for the second street, as a crossing needs
    // both streets in one map.
    MapList_t maps;
    for (const MDB_mdr_strt_mtch_type& match : first) {
        maps.push_back(match.map_rnum);
    }
    std::vector<MDB_mdr_iinfo_type> results(cMostResults);
    Found(
        MDB_mdr_intrsctn_srch(index, first, MatchesOf(two, maps), one.Place(), one.code, results));
    for (const auto& [map, crossing] : results) {
        if (!crossing.IsEmpty()) {
            answer.Line(MapWord(index, map), PositionWord(crossing.posn),
                        NumberWord(crossing.skey));
        }
    }
}

constexpr Verb_t cVerbs[] = {
    {"find name", "INDEX KIND TEXT [SETTING…]",
     "the nearest entry and each step: record, name, duplicates", FindName},
    {"find local", "TILE KIND TEXT [SETTING…]", "the same inside one tile", FindLocal},
    {"find address", "INDEX NUMBER STREET [SETTING…]", "best first: map, number, POS, side, key",
     FindAddress},
    {"find crossing", "INDEX STREET STREET [SETTING…]", "best first: map, POS, key", FindCrossing},
    {"find shape", "INDEX TEXT", "a postal code with its blank, or none", FindShape},
};

}  // namespace

// The table has static storage, so the span stays valid after the return.
std::span<const Verb_t> FindVerbs() {
    return cVerbs;
}

}  // namespace probe
