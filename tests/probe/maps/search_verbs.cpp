// Searching installed maps by name, and the categories of searches.

#include <array>
#include <set>

#include "MPL/categories/search_parameters.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/search/map_directory.h"
#include "probe/commands.h"
#include "probe/words.h"

namespace probe {
namespace {

using Arguments_t = std::vector<std::string>;
using Directory_t = mpl::MapDirectory_t;
using unt::gcNone;

// Caps the lists that go through ShowFirst, so that a broad search cannot flood the answer.
constexpr std::size_t cMostLines = 50;

// Shares ownership of the directory, so a caller must keep the returned pointer for as long as it
// uses a reference into it.
std::shared_ptr<const Directory_t> DirectoryOf(const std::string& family) {
    return mpl::MapDirectory(NumberOf<std::uint16_t>(family));
}

// A word that was left out counts as gcNone. For `search address 7 2 12` the arguments are 7, 2
// and 12, so index 3, the city, yields gcNone.
std::uint32_t NumberAt(const Arguments_t& arguments, std::size_t index) {
    return index < arguments.size() ? NumberOf<std::uint32_t>(arguments[index]) : gcNone;
}

// Calls show for at most cMostLines items, in the order of the range. An empty range shows
// nothing. A temporary range may be passed, because the reference keeps it alive until the loop is
// over.
template <typename Items, typename Show>
void ShowFirst(const Items& items, Show show) {
    std::size_t count = 0;
    for (const auto& item : items) {
        show(item);
        // Counting after the call means that the 50th item is still shown and that the loop ends
        // without stepping to a 51st.
        if (++count == cMostLines) {
            break;
        }
    }
}

// The owner is whatever can resolve the names of the items: the directory for records of an index,
// or a single map for records of a tile.
template <typename Items, typename Owner>
void ListNames(const Items& items, const Owner& owner, Answer_t& answer) {
    ShowFirst(items, [&](const auto& item) {
        answer.Line(NumberWord(item.number), TextWord(item.DisplayName(owner)));
    });
}

// The words behind the text of `search name`.
struct Bounds_t {
    // Each word has the form type:value, and the words may come in any order. A repeated city
    // replaces the one before it, while groups and maps collect in sets, so `map:11 map:22` admits
    // both. Without words the members keep their default state and set no bound.
    Bounds_t(const Directory_t& directory, std::span<const std::string> words) {
        for (const std::string& word : words) {
            const auto [name, value] = TypeAndValue(word);
            if (name == "city") {
                place = {mpl::CscFilterInfo_t::Type_t::CityById, NumberOf<std::uint32_t>(value)};
            } else if (name == "group") {
                groups.insert(NumberOf<std::uint8_t>(value));
            } else {
                // What is neither city nor group has to be a map. The check comes first, so a word
                // of another type never reaches the conversion below.
                RequireArguments(name == "map");
                // The user gives a map id, but the searches compare the directory's own record
                // number for a map, so the id is converted here once.
                maps.insert(directory.ConvertMapIdToRNum(NumberOf<std::uint32_t>(value)));
            }
        }
    }

    mpl::CscFilterInfo_t place;
    mpl::MdrFilter_t groups;
    mpl::MapSet_t maps;
};

// A found code does not carry its position, so each one needs a second lookup. A row has five
// fields when that lookup succeeds and three, ending in "none", when it does not.
void ListEuroCodes(const Directory_t& directory, const mpl::EuroPostalCodeCriteria_t& criteria,
                   Answer_t& answer) {
    ShowFirst(directory.FindEuroPostalCodes(criteria), [&](const mpl::FoundEuroPostalCode_t& code) {
        const std::string number = NumberWord(code.number),
                          name = TextWord(code.DisplayName(directory));
        // `found` is declared in the condition and is read only in the branch where the lookup
        // returned true.
        if (mpl::EuroPostalCodePosition_t found;
            directory.FindEuroPostalCodePosition(code.number, found)) {
            answer.Line(number, name, PositionWord(found.position), TextWord(found.postalCode),
                        TextWord(found.regionName));
        } else {
            answer.Line(number, name, "none");
        }
    });
}

// Runs one search of the directory, chosen by the kind. The bounds are parsed before the kind is
// looked at, but not every search takes them: countries and states use none, post codes and
// finders only the maps, cities and streets the place and the maps, and features also the groups.
void Name(const Arguments_t& arguments, Answer_t& answer) {
    // This pointer keeps the directory alive for the reference below, which the lambda and the
    // bounds use too.
    const auto held = DirectoryOf(arguments[0]);
    const Directory_t& directory = *held;
    const std::string& kind = arguments[1];
    const auto type = NumberOf<mpl::SearchType_t>(arguments[2]);
    const std::wstring text = TextOf(arguments[3]);
    const unsigned int encoding = directory.Encoding();
    // The bounds start behind the four required words. With exactly four arguments the span is
    // empty and the search is not narrowed.
    const Bounds_t bounds(directory, std::span(arguments).subspan(4));
    const auto list = [&](const auto& items) { ListNames(items, directory, answer); };

    if (kind == "country") {
        list(directory.FindCountries({text, mpl::NameKind_t::Both, type}));
    } else if (kind == "state") {
        list(directory.FindStates({text, mpl::NameKind_t::Both, type}));
    } else if (kind == "city") {
        list(directory.FindCities({text, bounds.place, encoding, bounds.maps, type, false}));
    } else if (kind == "street") {
        list(directory.FindStreets({text, encoding, bounds.place, bounds.maps, type}));
    } else if (kind == "postcode") {
        list(directory.FindPostalCodes({text, encoding, bounds.maps, type}));
    } else if (kind == "finder") {
        ListEuroCodes(directory, {text, encoding, bounds.maps, type}, answer);
    } else {
        // The last branch checks its kind instead of assuming it, so an unknown word is refused
        // and not treated as a feature.
        RequireArguments(kind == "feature");
        list(directory.FindFeatures(
            {text, encoding, bounds.groups, bounds.place, bounds.maps, type}));
    }
}

// Index records name their map by record number. The answer gives the map id instead, which is
// also what the `map:` bound of `search name` takes.
void ShowPosition(const Directory_t& directory, std::uint32_t map, const scposn_type& position,
                  Answer_t& answer) {
    answer.Line(NumberWord(directory.ConvertMapRNumToId(map)),
                PositionWord(mpl::ToPosition(position)));
}

// Finds houses by number, either on a street or at a finder code. Both searches yield rows that
// the same lambda can print. The optional city narrows only the search by street.
void Address(const Arguments_t& arguments, Answer_t& answer) {
    const auto directory = DirectoryOf(arguments[0]);
    const std::wstring number = TextOf(arguments[2]);
    const auto show = [&](const unt::MDB_mdr_ainfo_type& found) {
        ShowPosition(*directory, found.map_rnum, found.ainfo.posn, answer);
    };
    // The prefix selects the search. For `finder:1` TypeAndValue splits off the prefix and the
    // code is 1; a plain `2` would be the record number of a street.
    if (arguments[1].starts_with("finder:")) {
        const auto code = NumberOf<std::uint32_t>(TypeAndValue(arguments[1]).second);
        ShowFirst(directory->FindEuroAddresses({number, code, directory->Encoding(), {}}), show);
    } else {
        ShowFirst(directory->FindAddresses({number,
                                            NumberAt(arguments, 1),
                                            NumberAt(arguments, 3),
                                            gcNone,
                                            directory->Encoding(),
                                            {}}),
                  show);
    }
}

// The two streets are given by record number, as `search name` lists them. A missing city becomes
// gcNone. The rows do not pass through ShowFirst, so cMostLines does not limit them.
void Crossing(const Arguments_t& arguments, Answer_t& answer) {
    const auto directory = DirectoryOf(arguments[0]);
    for (const auto& found : directory->FindIntersections(
             {NumberAt(arguments, 1), NumberAt(arguments, 2), NumberAt(arguments, 3)})) {
        ShowPosition(*directory, found.map_rnum, found.iinfo.posn, answer);
    }
}

// The index knows in which map a feature lies and its key there, but the position is taken from
// the map itself. So the record is read first, then its map is opened, and last the point is
// looked up by the key.
void Feature(const Arguments_t& arguments, Answer_t& answer) {
    const auto directory = DirectoryOf(arguments[0]);
    const unt::MDB_mdr_ufeat_type feature = directory->GetFeatureInfo(NumberAt(arguments, 1));
    const std::uint32_t mapId = directory->ConvertMapRNumToId(feature.map_rnum);
    const mpl::Map_t map = mpl::OpenMdrMap(directory->FamilyId(), mapId);
    ShowPosition(*directory, feature.map_rnum, map.Point(feature.feat_key).posn, answer);
}

// Searches one region of one product without a directory, so the record numbers in the answer are
// those of the tile and not those of an index.
void Tile(const Arguments_t& arguments, Answer_t& answer) {
    mpl::MapFactory_t factory = mpl::MapFactory();
    factory.ChangeProduct(NumberAt(arguments, 0));
    const mpl::Map_t map =
        factory.OpenMap(mpl::ContentCategory_t::Maps, NumberAt(arguments, 1), {}, {});
    const std::string& kind = arguments[2];
    // The four kinds share one set of criteria, so it is built before the kind is checked. The map
    // has to be open by then, because its encoding is part of the criteria. A missing parent is
    // passed as gcNone.
    const mpl::MdbJpnChildCriteria_t criteria(TextOf(arguments[4]), map.Encoding(),
                                              NumberAt(arguments, 5), NumberAt(arguments, 3));
    if (kind == "city") {
        ListNames(map.FindCities(criteria), map, answer);
    } else if (kind == "prefecture") {
        ListNames(map.FindJpnPrefectures(criteria), map, answer);
    } else if (kind == "prefecture-city") {
        ListNames(map.FindJpnCities(criteria), map, answer);
    } else {
        RequireArguments(kind == "housing-area");
        ListNames(map.FindJpnHousingAreas(criteria), map, answer);
    }
}

// Prints the last level of the survey grid. The levels above are answered from the direct parent
// alone, but here the four records from state to section are read to build the description that
// the areas are matched against. The caller sends at least five arguments, so none of the four
// numbers is missing.
void ListAreas(const Directory_t& directory, const Arguments_t& arguments, Answer_t& answer) {
    const std::uint32_t state = NumberAt(arguments, 1), township = NumberAt(arguments, 2);
    const std::uint32_t range = NumberAt(arguments, 3), section = NumberAt(arguments, 4);
    const auto description = mpl::DescriptionOf({state, directory.GetPlsStateInfo(state)},
                                                {township, directory.GetPlsTownshipInfo(township)},
                                                {range, directory.GetPlsRangeInfo(range)},
                                                {section, directory.GetPlsSectionInfo(section)});
    ShowFirst(directory.FindPlsAreas({section, description}),
              [&](const mpl::FoundPlsArea_t& found) {
                  answer.Line(NumberWord(found.productId), NumberWord(found.regionId),
                              BoxWord(mpl::ToBox(found.area.bbox)));
              });
}

// The number of words decides the level, and the last word is the parent whose children are
// listed. For `search survey 7 1 1` there are three arguments, so the ranges of township 1 are
// shown. With the family alone the parent is not used and the states are listed.
void Survey(const Arguments_t& arguments, Answer_t& answer) {
    const auto directory = DirectoryOf(arguments[0]);
    const std::uint32_t parent = NumberAt(arguments, arguments.size() - 1);
    switch (arguments.size()) {
        case 1:
            return ListNames(directory->FindPlsStates({}), *directory, answer);
        case 2:
            return ListNames(directory->FindPlsTownships({parent}), *directory, answer);
        case 3:
            return ListNames(directory->FindPlsRanges({parent}), *directory, answer);
        case 4:
            return ListNames(directory->FindPlsSections({parent}), *directory, answer);
        default:
            return ListAreas(*directory, arguments, answer);
    }
}

// Flattens the tree into rows of category, leaf, type and subtype. The set sorts them by these
// four numbers in turn and drops repeated rows, so the answer does not depend on the order in
// which the tree is walked.
void ListTree(const mpl::SearchParameters_t& tree, Answer_t& answer) {
    std::set<std::array<std::uint32_t, 4>> rows;
    const auto add = [&](mpl::Items_t category, const mpl::ItemComponent_t* node) {
        // A node that is not a leaf adds no row here; its children are handled by the loop below.
        if (const mpl::ItemLeaf_t* leaf = node->Leaf()) {
            for (const mpl::Category_t& entry : leaf->Categories()) {
                rows.insert({category, leaf->Id(), entry.type, entry.subtype});
            }
        }
    };
    // Goes two levels deep: the children of the root and the children of those that are
    // composites. A child's row carries the category of the root entry above it, not the child's
    // own id.
    for (const auto& [category, node] : tree.Root().Children()) {
        add(category, node);
        if (const mpl::ItemComposite_t* parent = node->Composite()) {
            for (const auto& [id, child] : parent->Children()) {
                add(category, child);
            }
        }
    }
    for (const auto& [category, leaf, type, subtype] : rows) {
        answer.Line(NumberWord(category), NumberWord(leaf), NumberWord(type), NumberWord(subtype));
    }
}

// Answers with two lines in either case: the ids, or "none", and then the two labels. For a type
// without labels the strings stay empty and print as empty fields.
void ShowItems(const mpl::SearchParameters_t& tree, std::uint16_t type, std::uint8_t subtype,
               Answer_t& answer) {
    std::vector<std::string> ids;
    // The items are looked up with the subtype turned into a filter bit, while the labels further
    // down take the plain number.
    for (const std::uint32_t id : tree.GetItems(type, mpl::FilterElement_t::BitOf(subtype))) {
        ids.push_back(NumberWord(id));
    }
    // Both branches have to be a vector for the conditional to compile, so "none" is wrapped in
    // one.
    answer.Line(ids.empty() ? std::vector<std::string>{"none"} : ids);
    std::wstring category, subcategory;
    tree.GetTypeStrings(type, subtype, category, subcategory);
    answer.Line(TextWord(category), TextWord(subcategory));
}

// With the name alone it lists the whole tree; with a type and a subtype it looks up that one
// entry.
void Categories(const Arguments_t& arguments, Answer_t& answer) {
    // Two arguments would be a type without a subtype. Refusing that count here is what allows the
    // code below to read arguments[2] whenever arguments[1] is present.
    RequireArguments((arguments[0] == "outdoor" || arguments[0] == "marine") &&
                     arguments.size() != 2);
    // The conditional needs one of the two pointer types to convert to the other. Both functions
    // below then take the tree as a plain SearchParameters_t.
    const auto tree = arguments[0] == "marine" ? std::make_unique<mpl::MarineSearchParameters_t>()
                                               : std::make_unique<mpl::OutdoorSearchParameters_t>();
    if (arguments.size() == 1) {
        ListTree(*tree, answer);
    } else {
        ShowItems(*tree, NumberOf<std::uint16_t>(arguments[1]),
                  NumberOf<std::uint8_t>(arguments[2]), answer);
    }
}

// Each row holds the verb, its arguments, its answer and the function that runs it. The words in
// brackets are those a function may find absent; the others are read by index without a test of
// the count.
constexpr Verb_t cVerbs[] = {
    {"search name",
     "FAMILY country/state/city/street/postcode/finder/feature TYPE TEXT [city:N/group:N/map:ID…]",
     "record number and display name of each; of a finder also position, code and region", Name},
    {"search address", "FAMILY STREET/finder:N TEXT [CITY]", "map id and position of each",
     Address},
    {"search crossing", "FAMILY STREET STREET [CITY]", "map id and position of each", Crossing},
    {"search feature", "FAMILY FEATURE", "map id and position of a point of interest", Feature},
    {"search tile",
     "PRODUCT REGION city/prefecture/prefecture-city/housing-area TYPE TEXT [PARENT]",
     "record number and display name of each", Tile},
    {"search survey", "FAMILY [STATE] [TOWNSHIP] [RANGE] [SECTION]",
     "record number and display name of the level below; at last product, region and box", Survey},
    {"search categories", "outdoor/marine [TYPE] [SUBTYPE]",
     "category, leaf, type and subtype of each entry; or the type's items, then its labels",
     Categories},
};

}  // namespace

// The span points into a constant of static storage, so it stays valid for the whole run of the
// program.
std::span<const Verb_t> SearchVerbs() {
    return cVerbs;
}

}  // namespace probe
