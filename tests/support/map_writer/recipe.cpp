/*
 * Reads a recipe, a text with one command per row, into a Recipe_t. ReadRecipe splits each row
 * into words, puts positions in place of node names, makes a Line_t of them and calls the function
 * that cCommands has for the first word. Those functions add to what came last, be it the tile,
 * its level and region or a group, so the order of the rows decides what belongs to what. The
 * members of Line_t and the functions after them then give access to words, options and numbers.
 */
#include "support/map_writer/recipe.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <complex>
#include <sstream>
#include <utility>

#include "support/map_writer/bytes.h"
#include "support/map_writer/details.h"

namespace map_writer {
namespace {

// Double quotes keep blanks, \xHH is any character below 128, and # begins a comment.
std::vector<std::string> Split(const std::string& text) {
    // The row "a b"c\x41 d gives the two words a bcA and d: quotes may begin and end within a
    // word, and only blanks part words. An escape works in and out of quotes, and what it stands
    // for has no special meaning, so \x23 writes a #.
    std::vector<std::string> words(1);
    bool quoted = false;
    for (std::size_t i = 0; i < text.size() && (quoted || text[i] != '#'); ++i) {
        if (text[i] == '"') {
            quoted = !quoted;
        } else if (text.compare(i, 2, "\\x") == 0) {
            words.back() += BytesOf(text.substr(i + 2, 2));
            i += 3;
        } else if (text[i] != ' ' || quoted) {
            words.back() += text[i];
        } else {
            words.emplace_back();
        }
    }
    // Blanks in a row leave empty words, which go here; so does a lone pair of quotes.
    std::erase(words, "");
    return words;
}

// The equals sign is looked for first, so lines=3,5 is an option with a list and not a position.
// Quotes are gone by now, so a plain word can't hold a comma without being read as a position. Of
// two equal options the later one stays.
Line_t LineOf(const std::vector<std::string>& words) {
    Line_t line;
    line.command = words.front();
    for (auto word = words.begin() + 1; word != words.end(); ++word) {
        if (const std::size_t equals = word->find('='); equals != word->npos) {
            line.options[word->substr(0, equals)] = word->substr(equals + 1);
        } else if (const std::size_t comma = word->find(','); comma != word->npos) {
            line.positions.push_back(
                {NumberOf(word->substr(0, comma)), NumberOf(word->substr(comma + 1))});
        } else {
            line.words.push_back(*word);
        }
    }
    return line;
}

Kind_t KindOf(const std::string& word) {
    Require(word == "area" || word == "line" || word == "point", "no kind of feature: " + word);
    return word == "area" ? Area : word == "line" ? Line : Point;
}

Tile_t& LastTile(Recipe_t& recipe) {
    Require(!recipe.tiles.empty(), "a recipe begins with a tile");
    return recipe.tiles.back();
}

// A recipe may leave out its only level, and a level's only region.
Level_t& LastLevel(Recipe_t& recipe) {
    std::vector<Level_t>& levels = LastTile(recipe).levels;
    // Made by LineOf so that it has the level number that AddToLevelsAbove reads.
    return levels.empty() ? levels.emplace_back(LineOf({"level", "0"})) : levels.back();
}

// The reference leads into a vector, so it holds only until another region or level is added.
Region_t& LastRegion(Recipe_t& recipe) {
    std::vector<Region_t>& regions = LastLevel(recipe).regions;
    return regions.empty() ? regions.emplace_back() : regions.back();
}

// A curve through all positions, with as many between them as its bends need.
std::vector<Position_t> Smoothed(const std::vector<Position_t>& through, bool isClosed) {
    using Vector_t = std::complex<double>;  // east and north
    constexpr double cTolerance = 0.3;
    const std::int64_t count = std::ssize(through);
    const auto at = [&](std::int64_t i) {
        // A closed curve wraps, so that the last position comes before the first; an open one
        // repeats its ends.
        const Position_t& p =
            through[isClosed ? (i + count) % count : std::clamp<std::int64_t>(i, 0, count - 1)];
        return Vector_t(p.east, p.north);
    };
    std::vector<Position_t> curve;
    // Each span gives its start and leaves its end to the next. On an open line from 0 to 10 both
    // speeds are 5, square is 15, cube is -10 and bend is 30, which makes 4 steps at 0, 2, 5 and
    // 8; the 10 is added after the loop.
    for (std::int64_t i = 0; i < count - !isClosed; ++i) {
        // The cubic that leaves each position in the direction from the one before to the next.
        const Vector_t from = at(i), speed = (at(i + 1) - at(i - 1)) / 2.0;
        const Vector_t way = at(i + 1) - from, lastSpeed = (at(i + 2) - from) / 2.0;
        const Vector_t square = 3.0 * way - 2.0 * speed - lastSpeed;
        const Vector_t cube = speed + lastSpeed - 2.0 * way;
        // The second derivative, 2 * square + 6 * cube * t, is linear in t and so largest at one
        // end of the span. With n steps a chord strays from the curve by at most about bend / (8 *
        // n * n), which the next line keeps within cTolerance.
        const double bend = std::max(std::abs(2.0 * square), std::abs(2.0 * square + 6.0 * cube));
        const int steps = std::max(1.0, std::ceil(std::sqrt(bend / (8 * cTolerance))));
        for (int step = 0; step < steps; ++step) {
            const double t = static_cast<double>(step) / steps;
            const Vector_t place = from + t * (speed + t * (square + t * cube));
            curve.push_back({std::llround(place.real()), std::llround(place.imag())});
        }
    }
    // A closed curve doesn't repeat its first position.
    if (!isClosed) {
        curve.push_back(through.back());
    }
    return curve;
}

// A feature is drawn in its region, and in the regions above that up to the level `top`.
void AddToLevelsAbove(Tile_t& tile, const Region_t* region, const Feature_t& feature) {
    // Levels stand from the highest down, so the walk goes backwards from the one before the last.
    // `parent` counts from 1, and a 0 wraps to a number that the check refuses. With levels 2, 1
    // and 0 and top=1, a feature of level 0 is drawn in 1 as well, but not in 2.
    for (auto level = tile.levels.rbegin() + 1;
         level != tile.levels.rend() && NumberOf(level->Word(0)) <= feature.Value("top", 0);
         ++level) {
        const std::size_t parent = region->Value("parent", 1) - 1;
        Require(parent < level->regions.size(), "no such parent");
        level->regions[parent].features.push_back(feature);
        region = &level->regions[parent];
    }
}

void AddFeature(Recipe_t& recipe, const Line_t& line);

// Around each position.
void AddRectangles(Recipe_t& recipe, const Line_t& line) {
    const std::vector<std::int64_t> size = line.Values("size");
    Require(size.size() == 2, "a size is a width and a height");
    Line_t rectangle = line;
    // With the option still there, AddFeature would come straight back here.
    rectangle.options.erase("size");
    for (const Position_t& middle : line.positions) {
        // The far sides are measured from the near ones, so that odd sizes stay whole: a width of
        // 5 around 10 runs from 8 to 13.
        const std::int64_t west = middle.east - size[0] / 2, south = middle.north - size[1] / 2;
        rectangle.positions = {{west, south},
                               {west + size[0], south},
                               {west + size[0], south + size[1]},
                               {west, south + size[1]}};
        AddFeature(recipe, rectangle);
    }
}

void AddFeature(Recipe_t& recipe, const Line_t& line) {
    if (line.Has("size")) {
        return AddRectangles(recipe, line);
    }
    const std::string& type = line.Word(0);
    const std::size_t dot = type.find('.');
    Require(!line.positions.empty(), "a feature needs a position");
    Feature_t feature{line, KindOf(line.command)};
    // 0x2F.8 is type 0x2F with subtype 8. Without a dot the whole word is the type.
    feature.type = NumberOf(type.substr(0, dot));
    feature.subtype = dot == type.npos ? 0 : NumberOf(type.substr(dot + 1));
    // emplace leaves a size that was declared before, and Declare overwrites the 0 set here, so
    // the two may come in either order.
    if (line.Has("aliases")) {
        LastTile(recipe).fieldSizes[feature.kind].emplace(gcAliasField[feature.kind], 0);
    }
    for (const auto& [option, value] : line.options) {
        // An option whose name begins with `field` has to go on with a number, as in field4.
        if (option.starts_with("field")) {
            LastTile(recipe).fieldSizes[feature.kind].emplace(NumberOf(option.substr(5)), 0);
        }
    }
    LastRegion(recipe).features.push_back(feature);
    // LastRegion has made a level by now if there was none, which the walk upwards relies on.
    AddToLevelsAbove(LastTile(recipe), &LastRegion(recipe), feature);
}

void Declare(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).fieldSizes[KindOf(line.Word(0))][NumberOf(line.Word(1))] =
        line.Value("size", 0);
}

void AddRegion(Recipe_t& recipe, const Line_t& line) {
    LastLevel(recipe).regions.push_back({line, {}});
}

void AddLevel(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).levels.push_back({line, {}});
}

// Roads look up their nodes while they are read, so a node has to come before the roads that name
// it.
void AddNode(Recipe_t& recipe, const Line_t& line) {
    Require(line.positions.size() == 1, "a node has one position");
    LastTile(recipe).nodes.push_back(line);
}

// A place of public transport has a point of its own, unless it shares that of another.
void AddTransitPoint(Recipe_t& recipe, const Line_t& line, const std::string& name) {
    constexpr const char* cTransitType = "0x2F.8";
    Require(line.positions.size() == 1, line.command + " needs one position");
    if (line.Has("point")) {
        return;
    }
    const std::string type = line.Has("type") ? line.Text("type") : cTransitType;
    Line_t point{"point", {type}, line.positions, {{"name", name}}};
    if (line.Has("label")) {
        point.options["label"] = line.Text("label");
    }
    AddFeature(recipe, point);
}

void AddStop(Recipe_t& recipe, const Line_t& line) {
    AddTransitPoint(recipe, line, line.Word(0));
    LastTile(recipe).stops.push_back(line);
}

void AddEntrance(Recipe_t& recipe, const Line_t& line) {
    std::vector<Line_t>& entrances = LastTile(recipe).entrances;
    // Added before its name is made, so that the first one is entrance 1.
    entrances.push_back(line);
    AddTransitPoint(recipe, line, EntranceName(entrances.size()));
}

// A line for each piece between the points `cuts`.
void AddInPieces(const Feature_t& road, std::vector<std::int64_t> cuts, Region_t& region) {
    // Cuts are indexes of positions, in rising order and without the two ends. Six positions cut
    // at 2 make the pieces 0 to 2 and 2 to 5, which share position 2 and have the firstPoint 0 and
    // 2. `road` must not be one of the region's own features, since these may move as pieces are
    // added.
    cuts.push_back(road.positions.size() - 1);
    std::int64_t first = 0;
    for (const std::int64_t last : cuts) {
        Require(first < last && last < std::ssize(road.positions), "a road can't be cut there");
        Feature_t& piece = region.features.emplace_back(road);
        piece.positions.assign(road.positions.begin() + first, road.positions.begin() + last + 1);
        piece.firstPoint = std::exchange(first, last);
    }
}

void AddRoad(Recipe_t& recipe, const Line_t& line) {
    Require(line.positions.size() >= 2, "a road needs two positions");
    Tile_t& tile = LastTile(recipe);
    // The road's number is taken before the road is added, so it counts from 0.
    const Feature_t drawn{line, Line, static_cast<int>(NumberOf(line.Word(0))), 0,
                          tile.roads.size()};
    Require(!drawn.IsExtended(), "a road has a standard type");
    tile.roads.push_back(line);
    Region_t& region = LastRegion(recipe);
    // `lines` cuts a road only in a tile of format 1, and the levels above get it whole.
    AddInPieces(drawn,
                tile.Value("format", 1) == 1 ? line.Values("lines") : std::vector<std::int64_t>(),
                region);
    AddToLevelsAbove(tile, &region, drawn);
}

// In a road, the name of a node stands for its position.
std::vector<std::string> WithNodesPlaced(Recipe_t& recipe, std::vector<std::string> words) {
    // Words 0 and 1 are the command and the type. A node at east 10 and north 20 turns its name
    // into the word 10,20, which LineOf then reads as a position. Other words stay as they are, so
    // a node shouldn't have the name of a flag such as `smooth`.
    for (std::size_t i = 2; i < words.size() && words.front() == "road"; ++i) {
        if (words[i].find_first_of(",=") != std::string::npos || words[i] == "one-way") {
            continue;
        }
        for (const Line_t& node : LastTile(recipe).nodes) {
            if (node.Word(0) == words[i]) {
                const Position_t at = node.positions.front();
                words[i] = std::to_string(at.east) + "," + std::to_string(at.north);
            }
        }
    }
    return words;
}

// From each crossing a bent street runs east, and another north.
void AddStreets(Recipe_t& recipe, int column, int row, bool areRoads) {
    constexpr int cBlock = 90;
    // Each street ends a block further on, where the next one begins. At column 1 and row 2, 3
    // STREET runs through 90,180 then 120,184 then 150,177 and ends at 180,180.
    Line_t eastward = LineOf({"line", "6", "label=" + std::to_string(row + 1) + " STREET"});
    Line_t northward = LineOf({"line", "5", "label=" + std::to_string(column + 1) + " AVENUE"});
    for (const auto& [along, aside] : {std::pair{0, 0}, {30, 4}, {60, -3}, {cBlock, 0}}) {
        eastward.positions.push_back({column * cBlock + along, row * cBlock + aside});
        northward.positions.push_back({column * cBlock + aside, row * cBlock + along});
    }
    const auto add = areRoads ? AddRoad : AddFeature;
    add(recipe, eastward);
    add(recipe, northward);
}

// A region has up to 8 by 8 crossings, and each row of regions has a parent.
void AddCity(Recipe_t& recipe, const Line_t& line) {
    constexpr int cSide = 8;
    const int columns = NumberOf(line.Word(0));
    const int rows = NumberOf(line.Word(1));
    AddLevel(recipe, LineOf({"level", "1", "bits=18", "inherited"}));
    // Rounded up: 20 rows make 3 parents, for the rows from 0, 8 and 16. This has to come before
    // level 0 is added, as LastLevel changes with it. The streets have no `top`, so they aren't
    // drawn in these parents.
    LastLevel(recipe).regions.resize((rows + cSide - 1) / cSide);
    AddLevel(recipe, LineOf({"level", "0"}));
    for (int south = 0; south < rows; south += cSide) {
        for (int west = 0; west < columns; west += cSide) {
            AddRegion(recipe, LineOf({"region", "parent=" + std::to_string(south / cSide + 1)}));
            for (int row = south; row < std::min(south + cSide, rows); ++row) {
                for (int column = west; column < std::min(west + cSide, columns); ++column) {
                    AddStreets(recipe, column, row, line.Has("roads"));
                }
            }
        }
    }
}

void AddPartitionFile(Recipe_t& recipe, const Line_t& line) {
    recipe.partitionFiles.push_back({line, {}});
}

void AddPartition(Recipe_t& recipe, const Line_t& line) {
    Require(!recipe.partitionFiles.empty(), "a partition needs a file");
    recipe.partitionFiles.back().rows.push_back(line);
}

// The line joins the last group, so a group's own line has to come first.
void AddItem(std::vector<Group_t>& groups, const Line_t& line) {
    Require(!groups.empty(), line.command + " belongs to nothing");
    groups.back().items.push_back(line);
}

void AddToSea(Recipe_t& recipe, const Line_t& line) {
    AddItem(LastTile(recipe).seas, line);
}

void AddSideFile(Recipe_t& recipe, const Line_t& line) {
    recipe.sideFiles.push_back({line, {}});
}

void AddToSideFile(Recipe_t& recipe, const Line_t& line) {
    AddItem(recipe.sideFiles, line);
}

void AddChart(Recipe_t& recipe, const Line_t& line) {
    // Filled up with zeros and then cut, so that each chart takes 46 bytes whatever the line
    // gives.
    LastTile(recipe).charts += (BytesOf(line.Word(0)) + Number(0, 46)).substr(0, 46);
}

void AddRaster(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).rasters.push_back({line, {}});
}

void AddSea(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).seas.push_back({line, {}});
}

void AddPlace(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).places.items.push_back(line);
}

void AddHouse(Recipe_t& recipe, const Line_t& line) {
    Tile_t& tile = LastTile(recipe);
    Require(!tile.roads.empty(), "a house needs a road");
    // A house belongs to the last road before it, counted from 0. This overwrites a `road` option
    // in the line.
    tile.places.items.emplace_back(line).options["road"] = std::to_string(tile.roads.size() - 1);
}

void AddIndex(Recipe_t& recipe, const Line_t& line) {
    recipe.indexes.push_back({line, {}});
}

void AddToIndex(Recipe_t& recipe, const Line_t& line) {
    AddItem(recipe.indexes, line);
}

void AddCopyright(Recipe_t& recipe, const Line_t& line) {
    LastTile(recipe).copyrights.push_back(line.Word(0));
}

// An area whose local field 4 leads to its record. Readers look for the size of that field in the
// fifth declaration, so those before it are declared too.
void AddTimeZone(Recipe_t& recipe, const Line_t& line) {
    constexpr int cZoneField = 4;
    Tile_t& tile = LastTile(recipe);
    for (int field = 0; field <= cZoneField; ++field) {
        // Sizes that were declared before stay.
        tile.fieldSizes[Area].emplace(field, 1);
    }
    // A zone is found by the offset of its record, which has to fit in one byte: after 26 bytes of
    // records it is 1a. It is taken before the record is added below.
    Require(tile.zones.size() <= 0xFF, "too many zones");
    const char digits[] = "0123456789abcdef";
    const std::string place{digits[tile.zones.size() / 16], digits[tile.zones.size() % 16]};
    AddFeature(recipe, {"area", {"0x8D.2"}, line.positions, {{"field4", place}}});
    tile.zones += BytesOf(line.Word(0));
}

using Command_t = void (*)(Recipe_t&, const Line_t&);
// Rows whose first word isn't here are refused. The map is filled while the program starts, so
// ReadRecipe shouldn't be called from static initialisers in other files.
const std::map<std::string, Command_t> cCommands = {
    {"tile",
     [](Recipe_t& r, const Line_t& l) {
         r.tiles.push_back({l, {}, {}, {}});
     }},
    {"sort", [](Recipe_t& r, const Line_t& l) { r.sortFiles.push_back(l); }},
    {"word", [](Recipe_t& r, const Line_t& l) { LastTile(r).dictionary.push_back(l.Word(0)); }},
    {"costs", AddPartitionFile},
    {"radii", AddPartitionFile},
    {"partition", AddPartition},
    {"declare", Declare},
    {"level", AddLevel},
    {"region", AddRegion},
    {"area", AddFeature},
    {"line", AddFeature},
    {"point", AddFeature},
    {"node", AddNode},
    {"road", AddRoad},
    {"rule", [](Recipe_t& r, const Line_t& l) { LastTile(r).rules.push_back(l); }},
    {"stop", AddStop},
    {"entrance", AddEntrance},
    {"city", AddCity},
    {"nation", AddPlace},
    {"state", AddPlace},
    {"town", AddPlace},
    {"code", AddPlace},
    {"dialling", AddPlace},
    {"pattern", AddPlace},
    {"highway", AddPlace},
    {"photo", AddPlace},
    {"finder", AddPlace},
    {"prefecture", AddPlace},
    {"district", AddPlace},
    {"quarter", AddPlace},
    {"street", AddPlace},
    {"feature", AddPlace},
    {"address", AddPlace},
    {"house", AddHouse},
    {"index", AddIndex},
    {"zone", AddToIndex},
    {"format", AddToIndex},
    {"language", AddToIndex},
    {"survey", AddToIndex},
    {"township", AddToIndex},
    {"range", AddToIndex},
    {"section", AddToIndex},
    {"tract", AddToIndex},
    {"listed", AddToIndex},
    {"tokens", AddToIndex},
    {"phone", AddToIndex},
    {"chart", AddChart},
    {"copyright", AddCopyright},
    {"timezone", AddTimeZone},
    {"elevation", AddRaster},
    {"samples", [](Recipe_t& r, const Line_t& l) { AddItem(LastTile(r).rasters, l); }},
    {"sea", AddSea},
    {"haven", AddToSea},
    {"passage", AddToSea},
    {"types", AddSideFile},
    {"traffic", AddSideFile},
    {"stable", AddSideFile},
    {"views", AddSideFile},
    {"path", AddToSideFile},
    {"image", AddToSideFile},
    {"style", AddToSideFile},
    {"layer", AddToSideFile},
    {"logo", AddToSideFile},
    {"brand", AddToSideFile},
    {"country", AddToSideFile},
    {"spot", AddToSideFile},
    {"motorway", AddToSideFile},
    {"county", AddToSideFile},
    {"adjacency", AddToSideFile},
    {"roadline", AddToSideFile},
    {"transit", AddSideFile},
    {"company", AddToSideFile},
    {"system", AddToSideFile},
    {"service", AddToSideFile},
    {"strand", AddToSideFile},
    {"departs", AddToSideFile},
    {"walk", AddToSideFile},
};

}  // namespace

const std::string& Line_t::Word(std::size_t index) const {
    Require(index < words.size(), "too few words after " + command);
    return words[index];
}

// Plain words count as well as options, and so does a name that happens to be the same word. An
// option counts even if its value is 0.
bool Line_t::Has(const std::string& wordOrOption) const {
    return options.contains(wordOrOption) || std::ranges::count(words, wordOrOption) > 0;
}

// A flag without an equals sign has no value, so it gives an empty text just like an absent
// option.
std::string Line_t::Text(const std::string& option) const {
    return options.contains(option) ? options.at(option) : "";
}

std::int64_t Line_t::Value(const std::string& option, std::int64_t otherwise) const {
    return options.contains(option) ? NumberOf(options.at(option)) : otherwise;
}

// The text a,,b keeps its empty middle, while an absent or empty option gives no texts at all.
std::vector<std::string> Line_t::Texts(const std::string& option) const {
    std::vector<std::string> texts;
    std::istringstream list(Text(option));
    for (std::string text; std::getline(list, text, ',');) {
        texts.push_back(text);
    }
    return texts;
}

std::vector<std::int64_t> Line_t::Values(const std::string& option) const {
    std::vector<std::int64_t> values;
    for (const std::string& text : Texts(option)) {
        values.push_back(NumberOf(text));
    }
    return values;
}

std::vector<std::string> Line_t::Labels() const {
    std::vector<std::string> labels = {Text("label"), Text("label2"), Text("label3"),
                                       Text("label4")};
    // Later labels move up: with `label` and `label3` alone, the latter comes second.
    std::erase(labels, "");
    return labels;
}

// Gives copies in the order of the lines, so changes to them don't reach the group.
std::vector<Line_t> Group_t::All(const std::string& wanted) const {
    std::vector<Line_t> lines = items;
    std::erase_if(lines, [&](const Line_t& line) { return line.command != wanted; });
    return lines;
}

// Takes decimal numbers, which may be negative, and hex after 0x. The whole word has to be a
// number that fits 64 bits: 12a, +5 and an empty word are refused.
std::int64_t NumberOf(const std::string& word) {
    const bool isHex = word.starts_with("0x");
    const char* const end = word.data() + word.size();
    std::int64_t number = 0;
    const auto [stop, error] = std::from_chars(&word[isHex ? 2 : 0], end, number, isHex ? 16 : 10);
    Require(error == std::errc() && stop == end, "no number: " + word);
    return number;
}

// Two digits make a byte, and an odd last digit makes one alone: abc gives 0xAB and 0x0C.
std::string BytesOf(const std::string& hex) {
    std::string bytes;
    for (std::size_t i = 0; i < hex.size(); i += 2) {
        bytes += static_cast<char>(NumberOf("0x" + hex.substr(i, 2)));
    }
    return bytes;
}

std::string EntranceName(std::size_t number) {
    return "entrance " + std::to_string(number);
}

// A blank or commented row gives a line with an empty command, by which SectionsOf knows to skip
// it.
Line_t ReadLine(const std::string& text) {
    const std::vector<std::string> words = Split(text);
    return words.empty() ? Line_t() : LineOf(words);
}

Recipe_t ReadRecipe(const std::string& text) {
    Recipe_t recipe;
    std::istringstream lines(text);
    for (std::string row; std::getline(lines, row);) {
        if (const std::vector<std::string> words = Split(row); !words.empty()) {
            Require(cCommands.contains(words.front()), "no such command: " + words.front());
            // Node names have to become positions before LineOf sorts the words, and `smooth`
            // needs the positions that LineOf finds. Smoothing can add positions, so the `lines`
            // of a smoothed road count among the new ones. Only an `area` is closed.
            Line_t line = LineOf(WithNodesPlaced(recipe, words));
            if (line.Has("smooth")) {
                line.positions = Smoothed(line.positions, line.command == "area");
            }
            cCommands.at(words.front())(recipe, line);
        }
    }
    return recipe;
}

}  // namespace map_writer
