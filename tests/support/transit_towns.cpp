/*
 * Writes recipes for the map writer as text, and works out where a trip through each place begins
 * and ends. Positions are in map units of some 2.4 m, as 90 of them make a block of 215 m;
 * MetresAlong turns them into metres. CityLines_t gathers stops and lines in separate texts, since
 * a stop turns up only while a line is written but stands ahead of the lines in the recipe.
 */
#include "support/transit_towns.h"

#include <set>

#include "support/map_writer/network.h"

namespace {

using map_writer::Position_t;

std::string Word(Position_t at) {
    return std::to_string(at.east) + "," + std::to_string(at.north);
}

// Adds up the legs in map units and converts once at the end. Fewer than two points give a length
// of 0.
int MetresAlong(const std::vector<Position_t>& street) {
    double length = 0;
    for (std::size_t i = 1; i < street.size(); ++i) {
        length += map_writer::Distance(street[i - 1], street[i]);
    }
    return map_writer::MetresIn(length);
}

// On the streets that the recipe's `city` makes. Lines run along some of them.
class CityLines_t {
public:
    static constexpr int cSide = 100, cBlock = 90;

    std::string Recipe() {
        // All multiples of 4, like the stops along a line, so that each crossing of two lines
        // falls on a stop of both.
        for (const int street : {4, 12, 24, 32, 44, 52, 64, 72, 84, 92}) {
            AddLine(street, true);
            AddLine(street, false);
        }
        return mStops + "transit CITY.MMR\n" + mLines;
    }

private:
    // Crossings of two lines are among its stops.
    void AddLine(int street, bool isEastward) {
        constexpr int cBlocksToNextStop = 4;
        const std::string name = (isEastward ? "E" : "N") + std::to_string(street);
        mLines += "service " + name + " label=" + name + "\nstrand " + name;
        for (int along = 0; along < cSide; along += cBlocksToNextStop) {
            mLines += " " + (isEastward ? StopAt(along, street) : StopAt(street, along));
        }
        mLines += " both-ways minutes=2 from=05:00 every=6 until=24:00\n";
    }

    // A crossing is asked for by two lines, but described just the first time, when its name is
    // new to the set. Stop "4-12" gets its entrance at 370,1083 and lies 10 units north of it.
    std::string StopAt(int column, int row) {
        const std::string name = std::to_string(column) + "-" + std::to_string(row);
        if (mNames.insert(name).second) {
            const Position_t door{column * cBlock + 10, row * cBlock + 3};
            mStops += "stop " + name + " " + Word({door.east, door.north + 10}) + "\nentrance " +
                      name + " " + Word(door) + "\n";
        }
        return name;
    }

    std::set<std::string> mNames;
    std::string mStops, mLines;
};

}  // namespace

TransitTown_t TwoStations(const std::string& departures, const std::string& options) {
    // Both lie on the long street, 42 units beyond the entrances at 0 and 2093. The street is
    // straight, so its two ends give the length of the walk.
    constexpr Position_t cStart{-42, 0}, cGoal{2135, 0};
    return {R"(
        tile 1 id=1 format=2
        road 6 label="LONG STREET" -200,0 60,0 2040,0 2300,0
        road 6 60,0 60,-100
        road 6 2040,0 2040,-100
        stop WEST 0,15 label=WEST
        stop EAST 2093,15 label=EAST
        entrance WEST 0,5
        entrance EAST 2093,5
        transit CITY.MMR )" +
                options +
                R"(
        service LINE label="LINE 1" type=3
        strand LINE WEST EAST both-ways minutes=7 )" +
                departures + "\n",
            cStart, cGoal, MetresAlong({cStart, cGoal})};
}

TransitTown_t SixTilesInARow() {
    constexpr int cTiles = 6, cWidth = 400, cBend = 100;
    std::string recipe;
    std::vector<Position_t> street{{0, 0}};
    for (int tile = 1; tile <= cTiles; ++tile) {
        // Each tile starts where the one before ended: tile 2 runs from 400,0 by way of 600,100 to
        // 800,0. Nodes that two tiles share are marked as edge, the two ends of the street are
        // not.
        const Position_t west = street.back();
        const Position_t bend{west.east + cWidth / 2, cBend}, east{west.east + cWidth, 0};
        const std::string id = std::to_string(tile);
        recipe += "tile " + id + " id=" + id + " format=2";
        recipe += "\nnode W " + Word(west) + (tile > 1 ? " edge" : "");
        recipe += "\nnode E " + Word(east) + (tile < cTiles ? " edge" : "");
        recipe += "\nroad 6 W " + Word(bend) + " E";
        recipe += "\nroad 6 " + Word(bend) + " " + Word({bend.east, -cBend}) + "\n";
        street.insert(street.end(), {bend, east});
    }
    return {recipe, street.front(), street.back(), MetresAlong(street)};
}

TransitTown_t CityOfTwentyLines() {
    // The last junction is 99 blocks from the first, at 8910,8910. The grid takes its size from
    // CityLines_t, so that the lines fit its streets.
    constexpr int cSide = CityLines_t::cSide, cLast = (cSide - 1) * CityLines_t::cBlock;
    const std::string side = std::to_string(cSide);
    return {"tile 1 id=1 format=2\ncity " + side + " " + side + " roads\n" + CityLines_t().Recipe(),
            {0, 0},
            {cLast, cLast}};
}
