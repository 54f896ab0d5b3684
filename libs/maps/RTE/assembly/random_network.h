/*
 * Draws junctions, roads and bans from a seed, writes them out as a text recipe, and prices ways
 * over them with simple loops. The constructor draws places, then roads, then bans from one
 * generator, so a seed and shape give the same network again, while another order of draws would
 * give a different one. AnyJunction() goes on drawing from that generator, so its answers depend
 * on the calls before it. Junctions are numbered y * side + x, and this number links places, ways,
 * tiles and bans.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "UNT/road/config/config.h"

// For tests only: a plain model of a road network, which can say what the best way costs.
namespace unt::testing {

// A one-way road is driven from `from` to `to`. The speed class is an index into the paces of
// CostOf(); the roads drawn here have classes 2 to 6.
struct Road_t {
    int from, to;
    int metres, speedClass;
    bool isOneWay;
    int tile;
    bool isCurvy;
};

struct Shape_t {
    int side;
    bool isTidy;         // every street is there, and there are no diagonals or bans
    bool isCut;          // into four tiles, along the middle streets
    int curvyRoads = 0;  // in a hundred
};

// Junctions on a grid, some 240 m apart.
class Network_t {
public:
    Network_t(unsigned seed, Shape_t shape) : mShape(shape), mRandom(seed) {
        for (int junction = 0; junction < shape.side * shape.side; ++junction) {
            // Neighbours in a row lie 71 to 129 units apart from west to east, as each coordinate
            // is shifted by 0 to 29. The braces fix the order of the two draws.
            mPlaces.push_back(
                {junction % shape.side * 100 + Below(30), junction / shape.side * 100 + Below(30)});
        }
        for (int y = 0; y < shape.side; ++y) {
            for (int x = 0; x < shape.side; ++x) {
                // Looking just east, north and north-east considers each pair of neighbours once;
                // the other directions belong to the junction on the far side.
                MaybeAddRoad(x, y, 1, 0, 90);
                MaybeAddRoad(x, y, 0, 1, 90);
                MaybeAddRoad(x, y, 1, 1, 15);
            }
        }
        // There are as many tries as roads, but many come to nothing, so the bans are fewer.
        for (std::size_t i = 0; i < mRoads.size() && !shape.isTidy; ++i) {
            MaybeAddBan();
        }
    }

    static std::string Name(int junction) { return "n" + std::to_string(junction); }
    int Size() const { return static_cast<int>(mPlaces.size()); }
    // East and north.
    const std::array<int, 2>& PlaceOf(int junction) const { return mPlaces[junction]; }

    std::string Recipe(const std::string& form) const {
        constexpr int cRoadsInRegion = 250;
        std::map<int, std::string> tiles;
        // A junction on the border of tiles is written into each of them and marked as an edge.
        // One without roads has no entry here and is left out of the recipe.
        for (const auto& [junction, itsTiles] : mTilesOf) {
            for (const int tile : itsTiles) {
                tiles[tile] += "node " + Name(junction) + " " + PlaceWord(junction) +
                               (itsTiles.size() > 1 ? " edge\n" : "\n");
            }
        }
        for (const Road_t& road : mRoads) {
            // The road's index comes from its address. Road 250 opens a second region in all tiles
            // at once; road 0 is excepted because the tile's heading has already opened the first.
            if ((&road - mRoads.data()) % cRoadsInRegion == 0 && &road != mRoads.data()) {
                for (auto& [tile, lines] : tiles) {
                    lines += "region\n";
                }
            }
            tiles[road.tile] += "road 6 " + PlaceWord(road.from) + " " + PlaceWord(road.to) +
                                " length=" + std::to_string(road.metres) +
                                " speed=" + std::to_string(road.speedClass) +
                                (road.isOneWay ? " one-way\n" : "\n");
            if (road.isCurvy) {
                tiles[road.tile] +=
                    "rule 30 " + Name(road.from) + " " + Name(road.to) + " both-ways\n";
            }
        }
        for (const auto& [a, b, c] : mBans) {
            // MaybeAddBan() takes only junctions that lie in a single tile, so the first tile is
            // the only one, and both roads of the ban are in it.
            tiles[*mTilesOf.at(b).begin()] +=
                "rule 5 " + Name(a) + " " + Name(b) + " " + Name(c) + "\n";
        }
        std::string recipe;
        for (const auto& [tile, lines] : tiles) {
            const std::string id = std::to_string(tile);
            recipe += "tile " + id + " id=" + id + " " + form + "\nlevel 0\nregion\n" + lines;
        }
        return recipe;
    }

    // Draws among the junctions that have a road, so the name is known to the recipe. There must
    // be at least one road, as the draw is a remainder by their number.
    int AnyJunction() { return std::next(mTilesOf.begin(), Below(mTilesOf.size()))->first; }

    bool IsOnOneWayRoad(int junction) const {
        return std::ranges::any_of(mRoads, [&](const Road_t& road) {
            return road.isOneWay && (road.from == junction || road.to == junction);
        });
    }

    // Dijkstra over a junction and the one before it, without U-turns.
    std::optional<std::uint32_t> LeastCost(int from, int to, CostType_t type) const {
        // The junction before belongs to the state because bans and U-turns depend on how a
        // junction was entered. At the origin it is -1, which matches no junction, so the first
        // step is free.
        std::set<std::tuple<std::uint32_t, int, int>> open{{0, from, -1}};
        std::set<std::pair<int, int>> settled;
        while (!open.empty()) {
            const auto [cost, at, before] = open.extract(open.begin()).value();
            if (at == to) {
                return cost;
            }
            // The same state may wait several times at different costs. The set is ordered by cost
            // first, so the first to come out is the cheapest and later ones are dropped.
            if (!settled.insert({at, before}).second) {
                continue;
            }
            // Ways are sorted by origin and then by target, so those that leave `at` lie between
            // {at, 0} and {at + 1, 0}.
            for (auto way = mWays.lower_bound({at, 0}); way != mWays.lower_bound({at + 1, 0});
                 ++way) {
                if (const int next = way->first.second;
                    next != before && !mBans.contains({before, at, next})) {
                    open.insert({cost + CostOf(mRoads[way->second], type), next, at});
                }
            }
        }
        return std::nullopt;
    }

    // None unless the route may be driven.
    std::optional<std::uint32_t> CostOf(const std::vector<std::string>& route,
                                        CostType_t type) const {
        std::uint32_t cost = 0;
        // Undoes Name(): "n17" becomes 17.
        const auto at = [&](std::size_t i) { return std::stoi(route[i].substr(1)); };
        for (std::size_t i = 1; i < route.size(); ++i) {
            const auto way = mWays.find({at(i - 1), at(i)});
            if (way == mWays.end() || (i > 1 && mBans.contains({at(i - 2), at(i - 1), at(i)}))) {
                return std::nullopt;
            }
            cost += CostOf(mRoads[way->second], type);
        }
        return cost;
    }

    // In metres. Straight road costs the more a metre, the longer it is since a curvy one.
    double CostOfCurvyWay(const std::vector<std::string>& route,
                          const MDB_rte_cfg_type& cfg) const {
        const double fullPrice = cfg.curvy_factor / 32.0;
        double cost = 0;
        // Starts at the top of the ramp, so the trip's first straight metre already bears the full
        // surcharge.
        int straight = cfg.curvy_ramp;
        for (std::size_t i = 1; i < route.size(); ++i) {
            const auto way =
                mWays.at({std::stoi(route[i - 1].substr(1)), std::stoi(route[i].substr(1))});
            const Road_t& road = mRoads[way];
            cost += road.metres;
            for (int metre = 0; metre < road.metres && !road.isCurvy; ++metre) {
                // With a ramp of 1000, the metre that begins 250 m after a curvy road adds a
                // quarter of the full price. The count runs on over the following straight roads,
                // and the minimum holds the surcharge at its full value.
                cost += fullPrice * std::min<double>(straight++, cfg.curvy_ramp) / cfg.curvy_ramp;
            }
            straight = road.isCurvy ? 0 : straight;
        }
        return cost;
    }

private:
    int Below(std::size_t limit) { return mRandom() % limit; }

    std::string PlaceWord(int junction) const {
        return std::to_string(mPlaces[junction][0]) + "," + std::to_string(mPlaces[junction][1]);
    }

    // Time is rounded to whole seconds for each road, not for the sum: 240 m in class 2 take 240 *
    // 92 / 1024 = 21.6, so 22.
    static std::uint32_t CostOf(const Road_t& road, CostType_t type) {
        constexpr int cPaces[] = {465, 176, 92, 65, 50, 39, 34, 28};  // 1/1024 seconds a metre
        return type == CostType_t::Time
                   ? std::lround(road.metres * cPaces[road.speedClass] / 1024.0)
                   : road.metres;
    }

    // The very middle would lie in four tiles, and has no roads.
    void MaybeAddRoad(int x, int y, int east, int north, int percent) {
        constexpr double cMetresPerUnit = 256 * 40076594.0 / 4294967296.0;
        const int side = mShape.side, middle = side / 2;
        int from = y * side + x, to = (y + north) * side + x + east;
        // A tidy network takes the streets east and north without a draw, and `east != north`
        // drops the diagonals.
        const bool isWanted = mShape.isTidy ? east != north : Below(100) < percent;
        // Without a cut this is -1, which no junction's number equals.
        const int centre = mShape.isCut ? middle * side + middle : -1;
        // At the last column from + 1 would be the first junction of the next row, so the borders
        // are tested before `to` is used as an index.
        if (!isWanted || x + east == side || y + north == side || from == centre || to == centre) {
            return;
        }
        // Turns about half of the roads around, so that one-way roads also run west and south.
        if (Below(2) != 0) {
            std::swap(from, to);
        }
        const double airLine =
            std::hypot(mPlaces[from][0] - mPlaces[to][0], mPlaces[from][1] - mPlaces[to][1]);
        // A road is 2 to 31 % longer than the air line, and rounding up keeps it from being
        // shorter. An air line of 110 units at 1.12 gives 123.2, so 124 units, or 296 m.
        const double units = std::ceil(airLine * (1.02 + Below(30) / 100.0));
        // The tile goes by the south-western end: 1 and 2 in the south, 3 and 4 in the north. A
        // street that reaches the middle from the west is still in the western tile, so its
        // eastern end may lie in two tiles.
        const int tile = mShape.isCut ? 1 + (x >= middle) + 2 * (y >= middle) : 1;
        // The index of the road that is appended below; both directions of a two-way road share
        // it.
        mWays[{from, to}] = mRoads.size();
        const bool isOneWay = Below(100) < 20;
        if (!isOneWay) {
            mWays[{to, from}] = mRoads.size();
        }
        mRoads.push_back({from, to, static_cast<int>(std::lround(units * cMetresPerUnit)),
                          2 + Below(5), isOneWay, tile,
                          mShape.curvyRoads != 0 && Below(100) < mShape.curvyRoads});
        mTilesOf[from].insert(tile);
        mTilesOf[to].insert(tile);
    }

    void MaybeAddBan() {
        const auto [a, b] = std::next(mWays.begin(), Below(mWays.size()))->first;
        // Takes either the first way out of b or the first one to a junction numbered no lower
        // than b, so bans fall on different turns.
        const auto onward = mWays.lower_bound({b, Below(2) != 0 ? 0 : b});
        // A ban needs a way onward that is no U-turn, and a middle junction inside one tile. The
        // last draw halves what remains.
        if (onward != mWays.end() && onward->first.first == b && onward->first.second != a &&
            mTilesOf[b].size() == 1 && Below(2) != 0) {
            mBans.insert({a, b, onward->first.second});
        }
    }

    const Shape_t mShape;
    std::mt19937 mRandom;
    std::vector<std::array<int, 2>> mPlaces;
    std::vector<Road_t> mRoads;
    std::map<std::pair<int, int>, std::size_t> mWays;  // that may be driven, with their roads
    std::map<int, std::set<int>> mTilesOf;
    // Driving from the first through the second to the third is forbidden; the reverse is not.
    std::set<std::array<int, 3>> mBans;
};

}  // namespace unt::testing
