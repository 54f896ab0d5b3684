/*
 * Gathers the stops and entrances of the covered maps into flat tables, in which a map owns one
 * run of each. The constructor adds the stops of all maps first and the entrances in a second
 * pass, since these look up their stop by name. AddStops() sorts before it numbers, and its
 * numbers are the references that entrances hold from then on. PointKey() gives the keys to sort
 * by, and TransitWidths_t::For() tells how many bytes a reference takes.
 */
#include "support/map_writer/transit_places.h"

#include <algorithm>

#include "support/map_writer/bytes.h"
#include "support/map_writer/network.h"

namespace map_writer {
namespace {

std::uint32_t KeyOfPoint(const Line_t& line, const std::string& name, const TileIds_t& ids) {
    // Without `point=` the id is looked up under the caller's name: the stop's own, or what
    // EntranceName() gives for an entrance.
    const std::string point = line.Has("point") ? line.Text("point") : name;
    Require(ids.points.contains(point), "no point is named " + point);
    return PointKey(ids.points.at(point));
}

}  // namespace

// Moves the region down to bit 12 and bit 15 up to bit 31: 0x00018001 becomes 1 | 1 << 12 | 1 <<
// 31, which is 0x80001001.
std::uint32_t PointKey(std::uint32_t pointId) {
    const std::uint32_t region = pointId >> 16, inRegion = pointId & 0xFFF;
    const std::uint32_t isExtended = pointId >> 15 & 1;
    return inRegion | region << 12 | isExtended << 31;
}

int TransitWidths_t::For(const std::string& kind, std::int64_t highest) const {
    int width = WidthFor(highest + 1);
    for (const std::string& least : mLeast) {
        const std::size_t colon = least.find(':');
        if (colon != least.npos && least.substr(0, colon) == kind) {
            // An option can widen references but not narrow them: `label:2` turns a needed width
            // of 1 into 2 and leaves 3 alone.
            width = std::max<int>(width, NumberOf(least.substr(colon + 1)));
        }
    }
    return width;
}

TransitPlaces_t::TransitPlaces_t(const Line_t& file, const Recipe_t& recipe, const Ids_t& ids) {
    std::vector<std::int64_t> covered = file.Values("maps");
    for (const Tile_t& tile : recipe.tiles) {
        if (!file.Has("maps")) {
            covered.push_back(tile.Value("id", 1));
        }
    }
    const auto forTilesOf = [&](const Map_t& map, auto add) {
        for (const Tile_t& tile : recipe.tiles) {
            if (tile.Value("id", 1) == map.id) {
                (this->*add)(tile, ids.at(tile.Word(0)));
            }
        }
    };
    for (const std::int64_t id : covered) {
        Map_t& map = maps.emplace_back(Map_t{id, stops.size(), 0, 0, 0});
        forTilesOf(map, &TransitPlaces_t::AddStops);
        map.stopCount = stops.size() - map.firstStop;
    }
    // An entrance may lead to a stop in another map.
    for (Map_t& map : maps) {
        map.firstEntrance = entrances.size();
        forTilesOf(map, &TransitPlaces_t::AddEntrances);
        map.entranceCount = entrances.size() - map.firstEntrance;
    }
}

std::size_t TransitPlaces_t::NumberOf(const std::string& stop) const {
    Require(mNumbers.contains(stop), "no stop is named " + stop);
    return mNumbers.at(stop);
}

void TransitPlaces_t::AddStops(const Tile_t& tile, const TileIds_t& ids) {
    const std::size_t first = stops.size();
    for (const Line_t& line : tile.stops) {
        const std::string& name = line.Word(0);
        stops.push_back({name, line.positions.front(), KeyOfPoint(line, name, ids)});
    }
    // Sorts just the stops added here, so numbers given before stay right. Stops with equal keys
    // keep the recipe's order.
    std::stable_sort(stops.begin() + first, stops.end(),
                     [](const Stop_t& a, const Stop_t& b) { return a.pointKey < b.pointKey; });
    for (std::size_t i = first; i < stops.size(); ++i) {
        Require(mNumbers.emplace(stops[i].name, i + 1).second, "two stops " + stops[i].name);
    }
}

void TransitPlaces_t::AddEntrances(const Tile_t& tile, const TileIds_t& ids) {
    for (std::size_t i = 0; i < tile.entrances.size(); ++i) {
        const Line_t& line = tile.entrances[i];
        const Position_t at = line.positions.front();
        const std::string& name = line.Word(0);
        const std::size_t stop = name == "-" ? 0 : NumberOf(name);
        // Numbers start at 1 but the table at 0. Number 0 means no stop, hence no way to measure.
        const double way = stop == 0 ? 0 : Distance(at, stops[stop - 1].at);
        entrances.push_back({at, KeyOfPoint(line, EntranceName(i + 1), ids), stop,
                             static_cast<int>(line.Value("walk", MetresIn(way))), line.Has("walk"),
                             static_cast<int>(line.Value("attributes", 0))});
    }
}

}  // namespace map_writer
