// What a map view shows, and what it finds at a place.

#include "GEO/places_within.h"
#include "MAP/results/find_near.h"
#include "MAP/settings/display_settings.h"
#include "MAP/view/layers.h"
#include "PRO/profile_manager.h"
#include "TDB/product_selection.h"
#include "probe/commands.h"
#include "probe/maps/map_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Tells which map types a view draws, changes that choice, and finds what lies near a position.
// Two verbs work on a tile type or a display feature and answer with filters or a hash. The other
// two read a circle from a position and a radius, and pick the map factory by product and centre.
// A change of a feature goes into the current profile, so the layers listed afterwards differ.
void ListLayer(const char* kind, const mpl::Filter_t& layer, Answer_t& answer) {
    std::vector<std::string> words = FilterWords(layer);
    words.insert(words.begin(), kind);
    answer.Line(words);
}

void Layers(const Arguments_t& arguments, Answer_t& answer) {
    const auto tile = NumberOf<std::uint8_t>(arguments[0]);
    // Refuses numbers beyond the last tile type before one is turned into the enumeration. A
    // default tile also needs a product: "draw layers 0" is refused, "draw layers 2" is not.
    RequireArguments(tile <= static_cast<int>(map::TileType_t::Marine) &&
                     (tile != static_cast<int>(map::TileType_t::Default) || arguments.size() > 1));
    tdb::ProductSelection_t selection;
    if (arguments.size() > 1) {
        selection.CurrentProduct(NumberOf<std::uint32_t>(arguments[1]));
    }
    map::ZOrder_t areas, lines;
    // Areas and lines come as stacks of layers, but points as a single filter, which starts out
    // exclusive: it lists what to leave out.
    mpl::Filter_t points(mpl::Filter_t::Exclusive);
    map::GenerateFilters(selection, areas, lines, points, map::TileType_t{tile});
    // Layers are printed in the order in which the stack holds them, so the place of a line in the
    // answer carries meaning.
    for (const mpl::Filter_t& layer : areas) {
        ListLayer("area", layer, answer);
    }
    for (const mpl::Filter_t& layer : lines) {
        ListLayer("line", layer, answer);
    }
    ListLayer("point", points, answer);
}

void Feature(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<std::uint8_t>(arguments[0]);
    RequireArguments(type <= map::DisplayFeature_t::Point);
    const mpl::Items_t group{NumberOf<std::uint32_t>(arguments[1])};
    const mpl::Items_t item{NumberOf<std::uint32_t>(arguments[2])};
    map::DisplaySettings_t& settings = map::DisplaySettings();
    // Equal numbers for group and item mean an item without a group: "1 5 5 true" passes no group,
    // while "1 239 389 false" passes group 239.
    settings.DisplayFeatures().SetDisplay(map::DisplayFeature_t::DisplayFeatureType_t{type},
                                          group != item ? std::optional(group) : std::nullopt, item,
                                          TruthOf(arguments[3]),
                                          pro::ProfileManager().CurrentProfile());
    // Comes after the change, so that whoever reacts to the broadcast finds the new state in the
    // settings.
    settings.BroadcastDisplayFeatureChange();
    answer.Line(TextWord(settings.DisplayFeatures().DisplayFeaturesHash()));
}

// Starts at the second word, because both verbs that use it have the product as their first.
geo::Circle_t CircleOf(const Arguments_t& arguments) {
    return {PositionOf(arguments[1]), NumberOf<std::uint32_t>(arguments[2])};
}

// All detailed maps of the place.
std::vector<map::Nearest_t::MapInfo_t> MapsIn(const geo::Circle_t& circle,
                                              const mpl::MapFactory_t& factory) {
    std::vector<map::Nearest_t::MapInfo_t> maps;
    // Both corners are the centre, so the box is the surroundings of a single point, as far as the
    // radius reaches.
    const geo::Box_t box = geo::PlacesWithin(circle.radius, {circle.centre, circle.centre});
    for (const std::uint32_t region : factory.FindRegions(box, mpl::ContentCategory_t::Maps)) {
        maps.push_back({factory.OpenMap(mpl::ContentCategory_t::Maps, region, {}, {})});
    }
    return maps;
}

// Tries the concrete classes one after the other. What fits none of the four is called a crossing,
// so a further class of result needs a case of its own here.
const char* KindOf(const map::NearestResultIntf_t& result) {
    // The tag object carries the class as an ordinary argument, because a lambda's template
    // argument cannot be written as is<Class>().
    const auto is = [&result]<typename Class>(std::type_identity<Class>) {
        return dynamic_cast<const Class*>(&result) != nullptr;
    };
    return is(std::type_identity<map::MapPointNearestResult_t>())     ? "point"
           : is(std::type_identity<map::MapLineNearestResult_t>())    ? "line"
           : is(std::type_identity<map::MapAreaNearestResult_t>())    ? "area"
           : is(std::type_identity<map::MapAddressNearestResult_t>()) ? "address"
                                                                      : "crossing";
}

void Near(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Circle_t circle = CircleOf(arguments);
    const mpl::MapFactory_t factory = FactoryOf(arguments[0], circle.centre);
    tdb::ProductSelection_t selection;
    // Takes the product from the factory that was found, so that the filters belong to the maps
    // that are searched.
    selection.CurrentProduct(factory.ProductId());
    mpl::Filter_t areas, lines, points;
    map::GenerateNearestFilters(selection, areas, lines, points, map::TileType_t::Default);

    map::NearestResults_t results;
    map::FindNear({circle, MapsIn(circle, factory), unt::gcFullResolution}, circle.centre, results,
                  areas, lines, points);
    // Popping empties the queue and sets the order of the answer; each result is held for one pass
    // of the loop.
    while (!results.empty()) {
        const glo::AutoPtr<map::NearestResultIntf_t> result = results.pop();
        answer.Line(KindOf(*result), TextWord(result->Name()),
                    PositionWord(result->NearestPosition().GetValue()));
    }
}

void City(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Circle_t circle = CircleOf(arguments);
    const mpl::MapFactory_t factory = FactoryOf(arguments[0], circle.centre);
    answer.Line(TextWord(map::BaseMapCityName(circle)));
}

constexpr Verb_t cVerbs[] = {
    {"draw layers", "0/1/2 [PRODUCT]",
     "the layers of a default, fishing or marine tile: `area`, `line` or `point`, and the filter",
     Layers},
    {"draw feature", "0/1/2 GROUP ITEM SHOWN",
     "shows or hides a kind of areas, lines or points in the current profile; the hash of all",
     Feature},
    {"draw near", "PRODUCT POS RADIUS", "what lies there: kind, name and position of each", Near},
    {"draw city", "PRODUCT POS RADIUS", "the city, as the base map has it", City},
};

}  // namespace

std::span<const Verb_t> ViewVerbs() {
    return cVerbs;
}

}  // namespace probe
