#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <random>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "support/map_writer/recipe.h"

namespace map_writer {

// A made country with roads as irregular as real ones: as recipes for its tiles, and as a plain
// graph that knows the best way.
//
// Its roads are of five levels, of which each joins places that lie farther apart. Rivers and
// islands have few bridges, and most of these carry only small roads, so two networks of motorways
// may well be joined by a country lane. Tolls are due on some motorways and bridges.
class Country_t {
public:
    static constexpr int cLevels = 5;

    struct Shape_t {
        int side, tileSide;  // km
        unsigned seed = 1;
        bool isSplit = false;  // nothing joins the western half with the eastern
    };
    struct Traveller_t {
        std::array<int, cLevels> paces;  // by a road's level: 1/1024 seconds a metre
        bool avoidsTolls = false;
    };

    explicit Country_t(const Shape_t& shape);

    // A junction that lies on no tile's edge, and where no toll road begins.
    int AnyJunction();
    Position_t PlaceOf(int junction) const { return mJunctions[junction].at; }
    double KmBetween(int a, int b) const;

    // The best time by Dijkstra's algorithm. None when there is no way.
    std::optional<double> LeastSeconds(int from, int to, const Traveller_t& traveller) const;

    // A recipe for each tile. `options` are added to those of each.
    std::vector<std::string> Recipes(const std::string& options) const;
    static constexpr int SpeedClassOf(int level) { return 2 + level; }

private:
    struct Junction_t {
        Position_t at;
        bool isEdge = false;  // of two tiles, which both have it
    };
    struct Road_t {
        int a, b;
        int level = 0, highest = cLevels - 1;  // a bridge carries no greater road
        bool hasToll = false;
        bool isGone = false;
        int tile = 0;
        int metres = 0;

        int Other(int junction) const { return junction == a ? b : a; }
    };
    struct Water_t;
    struct Reached_t {
        int search = 0;
        double cost = 0;
        int road = 0;
    };

    int Below(std::size_t limit) { return mRandom() % limit; }
    bool Chance(int percent) { return Below(100) < percent; }
    double Length(int a, int b) const;
    std::span<const int> RoadsAt(int junction) const;
    int TileAt(Position_t place) const;
    int AddJunction(Position_t at, bool isEdge);

    void PlaceJunctions();
    std::vector<int> Near(int junction) const;
    void JoinNeighbours();
    void FillRivers();
    void Bridge(const Water_t& water);
    void ListRoads();
    void RaiseRoads(int level);
    void RaiseWay(int from, int to, int level);
    void CutAtTiles();
    std::vector<int> LinkFrom(std::size_t road, std::vector<bool>& isWritten) const;

    const Shape_t mShape;
    std::mt19937 mRandom;
    std::set<std::pair<std::int64_t, std::int64_t>> mPlaces;  // each has one junction
    std::vector<Junction_t> mJunctions;
    std::vector<int> mSquares;  // the first junction in each square kilometre
    std::vector<Road_t> mRoads;
    std::vector<int> mRoadsAt, mFirstRoads;  // by junction, and where each one's begin
    std::vector<Reached_t> mReached;         // by the last searches
    int mSearches = 0;
};

}  // namespace map_writer
