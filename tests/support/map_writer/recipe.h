#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

// What a recipe says. To add to the wording, give `cCommands` in recipe.cpp a row, or just ask a
// line for another option.
namespace map_writer {

// A position in units of 256 semicircles. Longitudes may run on past the 180° meridian.
struct Position_t {
    std::int64_t east = 0;
    std::int64_t north = 0;
};

// A line of the recipe: its command, then plain words, positions and options in any order.
struct Line_t {
    std::string command;
    std::vector<std::string> words;
    std::vector<Position_t> positions;
    std::map<std::string, std::string> options;

    const std::string& Word(std::size_t index) const;
    bool Has(const std::string& wordOrOption) const;
    std::string Text(const std::string& option) const;  // empty when it is not given
    std::int64_t Value(const std::string& option, std::int64_t otherwise) const;
    std::vector<std::string> Texts(const std::string& option) const;  // separated by commas
    std::vector<std::int64_t> Values(const std::string& option) const;
    std::vector<std::string> Labels() const;  // `label`, and a road's `label2` to `label4`
};

std::int64_t NumberOf(const std::string& word);  // decimal, or with 0x
std::string BytesOf(const std::string& hex);
std::string EntranceName(std::size_t number);  // that of its point; numbers start from 1

enum Kind_t { Area, Line, Point };
inline constexpr Kind_t gcKinds[] = {Area, Line, Point};
inline constexpr int gcFirstExtendedType[] = {0x80, 0x40, 0x100};

struct Feature_t : Line_t {
    Kind_t kind = Area;
    int type = 0;
    int subtype = 0;
    std::optional<std::size_t> road = {};  // of the tile, which this line draws
    std::size_t firstPoint = 0;            // of that road

    bool IsExtended() const { return type >= gcFirstExtendedType[kind]; }
};

struct Region_t : Line_t {
    std::vector<Feature_t> features;
};

struct Level_t : Line_t {
    std::vector<Region_t> regions;
};

// A line, and those below it that belong to it.
struct Group_t : Line_t {
    std::vector<Line_t> items;

    std::vector<Line_t> All(const std::string& command) const;
};

struct Tile_t : Line_t {
    std::vector<Level_t> levels;  // the coarsest first
    std::vector<std::string> dictionary;
    std::map<int, int> fieldSizes[3];  // of each kind's local fields, by number; 0: with a length
    std::vector<Group_t> rasters = {}, seas = {};
    std::string charts = {};
    Group_t places = {};
    std::vector<Line_t> nodes = {}, roads = {}, rules = {};
    std::vector<Line_t> stops = {}, entrances = {};
    std::vector<std::string> copyrights = {};
    std::string zones = {};
};

struct Partitions_t : Line_t {
    std::vector<Line_t> rows;
};

struct Recipe_t {
    std::vector<Partitions_t> partitionFiles;
    std::vector<Tile_t> tiles;
    std::vector<Line_t> sortFiles;
    std::vector<Group_t> sideFiles;
    std::vector<Group_t> indexes;
};

Line_t ReadLine(const std::string& text);  // a blank one has no command
Recipe_t ReadRecipe(const std::string& text);

}  // namespace map_writer
