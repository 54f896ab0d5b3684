#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/map_writer.h"
#include "support/map_writer/recipe.h"

namespace map_writer {

// Stands for a point of a tile in a transit file. Bits 12 to 14 of the point's id are lost.
std::uint32_t PointKey(std::uint32_t pointId);

// How many bytes a transit file gives its references of each kind: as few as they need, or
// what its `least=KIND:BYTES,…` asks for.
class TransitWidths_t {
public:
    explicit TransitWidths_t(const Line_t& file) : mLeast(file.Texts("least")) {}

    int For(const std::string& kind, std::int64_t highest) const;

private:
    std::vector<std::string> mLeast;
};

// The stops and entrances of all maps that a transit file covers, in the order of its tables.
struct TransitPlaces_t {
    struct Map_t {
        std::int64_t id;
        std::size_t firstStop, stopCount, firstEntrance, entranceCount;
    };
    struct Stop_t {
        std::string name;
        Position_t at;
        std::uint32_t pointKey;
    };
    struct Entrance_t {
        Position_t at;
        std::uint32_t pointKey;
        std::size_t stop;  // its number, or 0
        int metres;        // to there
        bool isStated;     // else readers measure the way from the stop
        int attributes;
    };

    // `ids` has those of the tiles' points.
    TransitPlaces_t(const Line_t& file, const Recipe_t& recipe, const Ids_t& ids);

    // Stops are numbered from 1.
    std::size_t NumberOf(const std::string& stop) const;

    std::vector<Map_t> maps;
    std::vector<Stop_t> stops;  // each map's by their points
    std::vector<Entrance_t> entrances;

private:
    void AddStops(const Tile_t& tile, const TileIds_t& ids);
    void AddEntrances(const Tile_t& tile, const TileIds_t& ids);

    TileIds_t::Named_t mNumbers;
};

}  // namespace map_writer
