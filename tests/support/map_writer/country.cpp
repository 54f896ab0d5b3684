/*
 * Builds a country of junctions, roads and water from a seed, finds least travel times in it and
 * writes it as recipes, one for each tile. The constructor joins near junctions, lets water remove
 * crossings, raises roads to higher levels and cuts them at the edges of tiles. Its order matters:
 * junctions are numbered square by square, which Near and RaiseRoads rely on, and RoadsAt needs
 * ListRoads to have run since the roads last changed. LeastSeconds and Recipes read the same
 * finished roads, so the times fit what the recipes describe.
 */
#include "support/map_writer/country.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <numeric>
#include <queue>

#include "support/map_writer/network.h"

namespace map_writer {
namespace {

// The same in both directions, so lengths and squares are worked out on a plane; the metres of a
// road come from Distance instead.
constexpr int cUnitsPerKm = 419;

// The least cost is on top, and equal costs come in the order of their junctions.
template <typename Cost>
using Queue_t =
    std::priority_queue<std::pair<Cost, int>, std::vector<std::pair<Cost, int>>, std::greater<>>;

std::string WordFor(Position_t at) {
    return " " + std::to_string(at.east) + "," + std::to_string(at.north);
}

}  // namespace

// A river, which winds from one end of the country to the other, or the shore of an island.
struct Country_t::Water_t {
    enum { Northward, Eastward, Island } kind;
    // The centre and radius of an island. For a river, one coordinate is its middle line, the
    // other serves as the phase of its bends, and `size` is how far it swings.
    double east, north, size;  // km

    bool IsBeyond(Position_t at) const {
        const double x = 1.0 * at.east / cUnitsPerKm, y = 1.0 * at.north / cUnitsPerKm;
        const auto isAcross = [&](double across, double along, double middle, double phase) {
            // A river of size 5 swings 5 km to either side of its middle and repeats about every
            // 63 km, which is 20 pi.
            return across > middle + size * std::sin(along / (2 * size) + phase);
        };
        return kind == Island      ? std::hypot(x - east, y - north) < size
               : kind == Northward ? isAcross(x, y, east, north)
                                   : isAcross(y, x, north, east);
    }
};

Country_t::Country_t(const Shape_t& shape) : mShape(shape), mRandom(shape.seed) {
    PlaceJunctions();
    JoinNeighbours();
    FillRivers();
    // The greatest come first, since a search for a lower level prefers roads that are as great
    // already. Cutting waits until then, so that both parts of a road inherit its level and toll.
    for (int level = cLevels - 1; level > 0; --level) {
        RaiseRoads(level);
    }
    CutAtTiles();
    ListRoads();
}

int Country_t::AnyJunction() {
    // Ends only when it meets a junction that fits, so the country has to have one: not on an
    // edge, with a road, and with no toll on any road there.
    for (;;) {
        const int junction = Below(mJunctions.size());
        const std::span roads = RoadsAt(junction);
        if (!mJunctions[junction].isEdge && !roads.empty() &&
            std::ranges::none_of(roads, [&](int road) { return mRoads[road].hasToll; })) {
            return junction;
        }
    }
}

double Country_t::KmBetween(int a, int b) const {
    return Length(a, b) / cUnitsPerKm;
}

std::optional<double> Country_t::LeastSeconds(int from, int to,
                                              const Traveller_t& traveller) const {
    Queue_t<std::uint64_t> open;
    // Costs are whole numbers in 1/1024 of a second, so sums are exact. 500 metres at a pace of 64
    // cost 32000, which is 31.25 seconds.
    std::vector<std::uint64_t> least(mJunctions.size(), std::numeric_limits<std::uint64_t>::max());
    open.emplace(least[from] = 0, from);
    while (!open.empty()) {
        const auto [cost, at] = open.top();
        open.pop();
        if (at == to) {
            return cost / 1024.0;
        }
        // A junction can wait in the queue several times; entries dearer than its best cost are
        // passed over. Costs never fall along a way, so the first time `to` comes up is final.
        for (const int index : cost == least[at] ? RoadsAt(at) : std::span<const int>()) {
            const Road_t& road = mRoads[index];
            const int next = road.Other(at);
            const std::uint64_t sum =
                cost + std::uint64_t(road.metres) * traveller.paces[road.level];
            if (!(road.hasToll && traveller.avoidsTolls) && sum < least[next]) {
                open.emplace(least[next] = sum, next);
            }
        }
    }
    return std::nullopt;
}

std::vector<std::string> Country_t::Recipes(const std::string& options) const {
    constexpr int cRegionSide = 10 * cUnitsPerKm;
    constexpr int cLineTypes[cLevels] = {6, 4, 3, 2, 1};
    struct Tile_t {
        std::string edges;
        std::map<std::pair<std::int64_t, std::int64_t>, std::string> regions;
    };
    // The last square lies in the tile with the highest number. A tile without roads gets a recipe
    // too, which keeps each id one above the number from TileAt.
    std::vector<Tile_t> tiles(TileAt({std::int64_t{mShape.side - 1} * cUnitsPerKm,
                                      std::int64_t{mShape.side - 1} * cUnitsPerKm}) +
                              1);
    std::vector<bool> isWritten(mRoads.size());
    for (std::size_t i = 0; i < mRoads.size(); ++i) {
        if (isWritten[i]) {
            continue;
        }
        const Road_t& road = mRoads[i];
        const Position_t start = mJunctions[road.a].at;
        Tile_t& tile = tiles[road.tile];
        // A link belongs to the region of its first junction, even where it goes on into another.
        std::string& lines = tile.regions[{start.east / cRegionSide, start.north / cRegionSide}];
        lines += "road " + std::to_string(cLineTypes[road.level]) +
                 " skips class=" + std::to_string(road.level) +
                 " speed=" + std::to_string(SpeedClassOf(road.level)) +
                 (road.hasToll ? " toll" : "");
        // LinkFrom marks the roads that it takes, so none is written twice. An edge junction ends
        // a link in each of two tiles and is declared in both.
        for (const int index : LinkFrom(i, isWritten)) {
            const Junction_t& junction = mJunctions[index];
            lines += WordFor(junction.at);
            tile.edges += junction.isEdge ? "node edge" + WordFor(junction.at) + "\n" : "";
        }
        lines += "\n";
    }
    std::vector<std::string> recipes;
    for (const Tile_t& tile : tiles) {
        const std::string id = std::to_string(recipes.size() + 1);
        std::string& recipe =
            recipes.emplace_back("tile " + id + " id=" + id + " family=1 " + options +
                                 "\nlevel 1 bits=18 inherited\nregion\nlevel 0\n" + tile.edges);
        for (const auto& [place, lines] : tile.regions) {
            recipe += "region\n" + lines;
        }
    }
    return recipes;
}

// In units of a recipe.
double Country_t::Length(int a, int b) const {
    const Position_t from = mJunctions[a].at, to = mJunctions[b].at;
    return std::hypot(from.east - to.east, from.north - to.north);
}

std::span<const int> Country_t::RoadsAt(int junction) const {
    // The span is void once ListRoads runs again, and junctions added since its last run have no
    // entry.
    return std::span(mRoadsAt).subspan(mFirstRoads[junction],
                                       mFirstRoads[junction + 1] - mFirstRoads[junction]);
}

int Country_t::TileAt(Position_t place) const {
    const int units = mShape.tileSide * cUnitsPerKm;
    // Counts eastward, then northward: with sides of 100 and 50 km, a place 60 km east and 70 km
    // north is in tile 1 + 1 * 2 = 3. The country's side has to be a multiple of the tile's, or
    // tiles of two rows would share numbers.
    return place.east / units + place.north / units * (mShape.side / mShape.tileSide);
}

// -1 when there is one already.
int Country_t::AddJunction(Position_t at, bool isEdge) {
    if (!mPlaces.insert({at.east, at.north}).second) {
        return -1;
    }
    mJunctions.push_back({at, isEdge});
    return mJunctions.size() - 1;
}

// One in most square kilometres, and several in those of a town.
void Country_t::PlaceJunctions() {
    constexpr int cKmBetweenTowns = 12, cTownSide = 3, cMostInTown = 5;
    std::vector<int> counts(mShape.side * mShape.side);
    std::ranges::generate(counts, [&] { return Chance(85); });
    // A side of 120 km gives 100 towns, whose squares get 2 to 5 junctions instead of 0 or 1.
    // Where towns overlap, the later count holds. The country has to be wider than a town.
    for (int left = counts.size() / (cKmBetweenTowns * cKmBetweenTowns); left > 0; --left) {
        const int x = Below(mShape.side - cTownSide), y = Below(mShape.side - cTownSide);
        for (int i = 0; i < cTownSide * cTownSide; ++i) {
            counts[(y + i / cTownSide) * mShape.side + x + i % cTownSide] =
                2 + Below(cMostInTown - 1);
        }
    }
    // None lies on the edge of a square, so that none lies on that of a tile.
    const auto within = [&](std::int64_t km) {
        return km * cUnitsPerKm + 1 + Below(cUnitsPerKm - 1);
    };
    for (std::size_t square = 0; square < counts.size(); ++square) {
        // Holds the first junction of each square, and at the end the total, so that a square's
        // junctions run up to the next entry. It uses the real number, as a place drawn twice
        // yields one junction.
        mSquares.push_back(mJunctions.size());
        for (int left = counts[square]; left > 0; --left) {
            const std::int64_t east = within(square % mShape.side);
            AddJunction({east, within(square / mShape.side)}, false);
        }
    }
    mSquares.push_back(mJunctions.size());
}

// Those at most two squares away.
std::vector<int> Country_t::Near(int junction) const {
    const Position_t at = mJunctions[junction].at;
    const int x = at.east / cUnitsPerKm, y = at.north / cUnitsPerKm, last = mShape.side - 1;
    std::vector<int> near;
    for (int row = std::max(y - 2, 0); row <= std::min(y + 2, last); ++row) {
        const int* const squares = &mSquares[row * mShape.side];
        // Squares of a row follow one another, so a single range covers up to five of them. The
        // junction itself is among the results.
        for (int i = squares[std::max(x - 2, 0)]; i < squares[std::min(x + 2, last) + 1]; ++i) {
            near.push_back(i);
        }
    }
    return near;
}

// A road needs a circle around it that has no third junction, so no two roads cross. All that are
// left by this rule would be too many, but those between the nearest keep the country together.
void Country_t::JoinNeighbours() {
    for (int a = 0; a < static_cast<int>(mJunctions.size()); ++a) {
        const std::vector<int> near = Near(a);
        for (const int b : near) {
            const double length = Length(a, b);
            bool mayBe = b > a, isNearest = true;
            for (std::size_t i = 0; i < near.size() && mayBe; ++i) {
                if (near[i] != a && near[i] != b) {
                    const double toA = Length(a, near[i]), toB = Length(b, near[i]);
                    // A third junction is outside the circle when the squares of its distances
                    // exceed that of the road. For a road of 10, one at 8 and 7 allows it (113 >
                    // 100), but is nearer to both ends, which leaves the road to chance; one at 6
                    // and 7 forbids it (85).
                    mayBe = toA * toA + toB * toB > length * length;
                    isNearest &= std::max(toA, toB) > length;
                }
            }
            if (mayBe && (isNearest || Chance(35))) {
                mRoads.push_back({a, b});
            }
        }
    }
}

void Country_t::FillRivers() {
    constexpr int cKmBetweenRivers = 70, cKmBetweenIslands = 150;
    const auto any = [&](int first, int count) { return 1.0 * first + Below(count); };
    // The first two rivers have their middle lines between 25 and 44 km, the next ones 70 km
    // farther on.
    for (int at = cKmBetweenRivers / 2; at < mShape.side; at += cKmBetweenRivers) {
        Bridge({Water_t::Northward, any(at - 10, 20), any(0, 7), any(5, 10)});
        Bridge({Water_t::Eastward, any(0, 7), any(at - 10, 20), any(5, 10)});
    }
    // The count includes 0, so that a small country has an island too.
    for (int left = mShape.side * mShape.side / (cKmBetweenIslands * cKmBetweenIslands); left >= 0;
         --left) {
        Bridge({Water_t::Island, any(0, mShape.side), any(0, mShape.side), any(4, 20)});
    }
    const auto isInWest = [&](int junction) {
        return mJunctions[junction].at.east < mShape.side * cUnitsPerKm / 2;
    };
    // Bridge just marks roads, so the list stays whole until all waters are done. In a split
    // country the roads across the middle go too, bridges among them, and no way leads from one
    // half to the other.
    std::erase_if(mRoads, [&](const Road_t& road) {
        return road.isGone || (mShape.isSplit && isInWest(road.a) != isInWest(road.b));
    });
}

void Country_t::Bridge(const Water_t& water) {
    constexpr int cHighest[] = {0, 0, 0, 1, 1, 2, 2, 3, 4, 4};
    constexpr int cRoadsRoundIsland = 400, cLeastApart = 15, cMostApart = 60;
    const bool isIsland = water.kind == Water_t::Island;
    // On a river, 15 to 59 crossings go between two that stay. On an island up to 399 go before
    // the first that stays, so one with fewer crossings may have no bridge.
    int untilNext = Below(isIsland ? cRoadsRoundIsland : cLeastApart);
    for (Road_t& road : mRoads) {
        if (water.IsBeyond(mJunctions[road.a].at) == water.IsBeyond(mJunctions[road.b].at)) {
            continue;
        }
        if (untilNext-- > 0) {
            road.isGone = true;
            continue;
        }
        // A road across two waters keeps the lower limit. RaiseWay passes over roads whose limit
        // is below its level, so bridges restrict where great roads can run.
        road.highest = std::min(road.highest, cHighest[Below(std::size(cHighest))]);
        road.hasToll = Chance(25);
        untilNext = isIsland ? cRoadsRoundIsland : cLeastApart + Below(cMostApart - cLeastApart);
    }
}

void Country_t::ListRoads() {
    mFirstRoads.assign(mJunctions.size() + 1, 0);
    for (const Road_t& road : mRoads) {
        ++mFirstRoads[road.a];
        ++mFirstRoads[road.b];
    }
    // The sums tell where the roads of each junction end, and filling backwards moves them to
    // where they begin. Roads 0-1 and 1-2 count 1, 2, 1, 0, which sums to 1, 3, 4, 4 and ends as
    // 0, 1, 3, 4.
    std::partial_sum(mFirstRoads.begin(), mFirstRoads.end(), mFirstRoads.begin());
    mRoadsAt.resize(2 * mRoads.size());
    for (std::size_t i = 0; i < mRoads.size(); ++i) {
        mRoadsAt[--mFirstRoads[mRoads[i].a]] = i;
        mRoadsAt[--mFirstRoads[mRoads[i].b]] = i;
    }
}

// Joins the places that matter on that level with their neighbours.
void Country_t::RaiseRoads(int level) {
    constexpr int cKmApart[cLevels] = {0, 6, 20, 50, 120};
    // A side of 130 km with places 20 km apart makes six a side, 21 km apart. A country smaller
    // than the distance has one place and raises nothing on that level.
    const int count = std::max(mShape.side / cKmApart[level], 1), apart = mShape.side / count;
    ListRoads();
    std::vector<int> places;
    for (int i = 0; i < count * count; ++i) {
        const int y = i / count * apart + Below(apart), x = i % count * apart + Below(apart);
        // For an empty square this is the first junction of a later one. Behind the last junction
        // it would be the total, hence the limit.
        places.push_back(std::min<int>(mSquares[y * mShape.side + x], mJunctions.size() - 1));
    }
    mReached.assign(mJunctions.size(), {});
    for (int i = 0; i < count * count; ++i) {
        if (i % count + 1 < count && Chance(90)) {
            RaiseWay(places[i], places[i + 1], level);
        }
        if (i + count < count * count && Chance(90)) {
            RaiseWay(places[i], places[i + count], level);
        }
    }
}

// Best over roads that are as great already. There may be no way without a long detour.
void Country_t::RaiseWay(int from, int to, int level) {
    constexpr double cMostDetour = 2.5;
    // Roads that are great enough count half, so half the straight line never overrates the rest
    // of a way, and the first arrival at `to` is the cheapest.
    const auto rest = [&](int at) { return Length(at, to) / 2; };
    const double most = cMostDetour * Length(from, to);
    // Entries of mReached with another number count as unvisited, which saves clearing them
    // between the ways of a level.
    const int search = ++mSearches;
    Queue_t<double> open;
    mReached[from] = {search};
    open.emplace(rest(from), from);
    while (!open.empty() && open.top().first < most && open.top().second != to) {
        const int at = open.top().second;
        open.pop();
        for (const int index : RoadsAt(at)) {
            const Road_t& road = mRoads[index];
            const int next = road.Other(at);
            const double cost =
                mReached[at].cost + Length(at, next) / (road.level >= level ? 2 : 1);
            Reached_t& known = mReached[next];
            if (road.highest >= level && (known.search != search || cost < known.cost)) {
                known = {search, cost, index};
                open.emplace(cost + rest(next), next);
            }
        }
    }
    // No road has changed yet, so giving up leaves the country as it was.
    if (open.empty() || open.top().second != to) {
        return;
    }
    const bool hasToll = level == cLevels - 1 && Chance(40);
    for (int at = to; at != from;) {
        Road_t& road = mRoads[mReached[at].road];
        // Has to come before the level rises: a toll goes to roads that this way raises, while
        // those already on the level stay as they are.
        road.hasToll |= hasToll && road.level < level;
        road.level = std::max(road.level, level);
        at = road.Other(at);
    }
}

// A road that leaves its tile gets a junction there. One that would pass the corner of four goes.
void Country_t::CutAtTiles() {
    const std::int64_t units = mShape.tileSide * cUnitsPerKm;
    std::vector<Road_t> roads;
    for (const Road_t& road : mRoads) {
        const Position_t from = mJunctions[road.a].at, to = mJunctions[road.b].at;
        Road_t first = road, second = road;
        // TileAt counts a junction on an edge to the tile east or north of it, so each part has to
        // keep its own tile.
        first.tile = TileAt(from);
        second.tile = TileAt(to);
        // Near reaches two squares, so a road spans less than 3 km in either direction and meets
        // one edge of a kind at most, provided that tiles are no narrower than that.
        if (first.tile != second.tile) {
            const bool goesEast = from.east / units != to.east / units;
            // The edge is where the farther tile begins. With tiles of 50 km it lies at 20950
            // units, and a road from 20900 to 21000 meets it at a share of 0.5, which then gives
            // the other coordinate.
            const auto edge = [&](std::int64_t a, std::int64_t b) {
                return std::max(a, b) / units * units;
            };
            Position_t at{edge(from.east, to.east), edge(from.north, to.north)};
            if (goesEast && from.north / units != to.north / units) {
                continue;
            }
            const double share = goesEast ? 1.0 * (at.east - from.east) / (to.east - from.east)
                                          : 1.0 * (at.north - from.north) / (to.north - from.north);
            if (goesEast) {
                at.north = std::lround(from.north + share * (to.north - from.north));
            } else {
                at.east = std::lround(from.east + share * (to.east - from.east));
            }
            first.b = second.a = AddJunction(at, true);
            // The place is taken already, and both parts of the road are dropped.
            if (first.b < 0) {
                continue;
            }
            roads.push_back(second);
        }
        roads.push_back(first);
    }
    mRoads = std::move(roads);
    // Waits for the cutting, as the parts have lengths of their own.
    for (Road_t& road : mRoads) {
        road.metres = MetresIn(Distance(mJunctions[road.a].at, mJunctions[road.b].at));
    }
}

// The junctions of a link. A greater road goes on over several.
std::vector<int> Country_t::LinkFrom(std::size_t index, std::vector<bool>& isWritten) const {
    constexpr std::size_t cMostJunctions = 8;
    const Road_t& road = mRoads[index];
    std::vector<int> link = {road.a, road.b};
    isWritten[index] = true;
    // A recipe states class, speed and toll once for a link, which lies in one tile, so the next
    // road has to agree in all of these. It may not return to a junction of the link either.
    // `link` is captured by reference, so the test follows its growing end.
    const auto goesOn = [&](int next) {
        const Road_t& onward = mRoads[next];
        return !isWritten[next] && onward.level == road.level && onward.tile == road.tile &&
               onward.hasToll == road.hasToll &&
               std::ranges::find(link, onward.Other(link.back())) == link.end();
    };
    // The link grows at its back alone, so roads before its start become links of their own. A
    // road of level 0 stays by itself.
    while (road.level > 0 && link.size() < cMostJunctions) {
        const std::span roads = RoadsAt(link.back());
        const auto next = std::ranges::find_if(roads, goesOn);
        if (next == roads.end()) {
            break;
        }
        isWritten[*next] = true;
        link.push_back(mRoads[*next].Other(link.back()));
    }
    return link;
}

}  // namespace map_writer
