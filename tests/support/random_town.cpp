/*
 * Builds a town from a seed by growing roads outwards from one place, then cuts it by borders and
 * writes it as recipe text. Grow and GrowRing call each other until the junctions run out, and
 * AddPlace turns down a place whose stretch would cross a recorded one. Places and roads are
 * referred to by index, because both vectors grow during the recursion. Cutting has to come last,
 * since Cut puts new places into the roads without updating the stretches that AddPlace checks.
 * Recipe changes nothing, so one town can be written for several sites.
 */
#include "support/random_town.h"

#include <cmath>
#include <map>
#include <numbers>
#include <set>

namespace {

using Place_t = RandomTown_t::Place_t;

// Twice the area, which is positive for a turn to the left.
long Area(const Place_t& a, const Place_t& b, const Place_t& c) {
    // The cast comes before the multiplication, so that the product is formed in long and not in
    // int.
    return static_cast<long>(b.east - a.east) * (c.north - a.north) -
           static_cast<long>(b.north - a.north) * (c.east - a.east);
}

// Two stretches cross when each has the ends of the other on different sides. For (0,0)-(10,0) and
// (5,5)-(5,-5) the areas are 50 and -50, then -50 and 50, so they do. An area of 0 counts as lying
// to the right.
bool Cross(const Place_t& a, const Place_t& b, const Place_t& c, const Place_t& d) {
    return (Area(a, b, c) > 0) != (Area(a, b, d) > 0) && (Area(c, d, a) > 0) != (Area(c, d, b) > 0);
}

Place_t Between(const Place_t& a, const Place_t& b, double share) {
    return {static_cast<int>(std::lround(a.east + share * (b.east - a.east))),
            static_cast<int>(std::lround(a.north + share * (b.north - a.north)))};
}

}  // namespace

RandomTown_t::RandomTown_t(unsigned seed) : mRandom(seed) {
    // Each call of Below takes a number from mRandom, so adding, dropping or moving one changes
    // the town that a seed gives from there on.
    mHasNames = Below(6) != 0;
    const Kind_t kind = Below(3) == 0 ? Kind_t::Motorway : Kind_t::Street;
    mPlaces.push_back({0, 0});
    Road_t first = RoadFor({0, kind}, {});
    first.places = {0};
    mRoads.push_back(first);
    const double heading = Below(360);
    // This cannot fail, as there is no stretch yet to cross, so place 1 exists for the road and
    // for Grow.
    AddPlace(0, heading);
    mRoads[0].places.push_back(1);
    Grow({1, heading, 0, 3});
    Cut(&Place_t::east);
    if (Below(3) == 0) {
        Cut(&Place_t::north);
    }
}

// A place that would make roads cross is left out.
bool RandomTown_t::AddPlace(int from, double heading) {
    // Headings are those of a compass, 0 for north and 90 for east, hence the sine for east. A
    // length of at least 110 leaves room for a border that keeps the cAway of CanCut from both
    // ends.
    const double length = 110 + Below(400), angle = heading * std::numbers::pi / 180;
    const Place_t& start = mPlaces[from];
    return AddPlace(from, {start.east + static_cast<int>(std::lround(length * std::sin(angle))),
                           start.north + static_cast<int>(std::lround(length * std::cos(angle)))});
}

bool RandomTown_t::AddPlace(int from, const Place_t& place) {
    const Place_t start = mPlaces[from];
    for (const auto& [a, b] : mStretches) {
        // Stretches that begin or end at the same start only touch the new one there, so they are
        // not tested.
        if (a != from && b != from && Cross(start, place, mPlaces[a], mPlaces[b])) {
            return false;
        }
    }
    // The second index is that of the place pushed next. Callers rely on it being the last one
    // after success; after a refusal nothing has changed.
    mStretches.push_back({from, static_cast<int>(mPlaces.size())});
    mPlaces.push_back(place);
    return true;
}

// Turns are in degrees from the arriving heading, positive to the right. Motorways and ramps draw
// from cases 0 to 5; the last two are for streets alone.
std::vector<RandomTown_t::Arm_t> RandomTown_t::ArmsAt(Kind_t arriving) {
    const auto any = [&] {
        // Only a ramp can lead to each of the first three kinds. A motorway or street leads to its
        // own kind or to a ramp, so the two never meet without a ramp between them.
        return arriving == Kind_t::Ramp ? static_cast<Kind_t>(Below(3))
               : Below(4) == 0          ? Kind_t::Ramp
                                        : arriving;
    };
    const bool isFast = arriving != Kind_t::Street;
    const double side = ToASide(20, 130), width = 5 + Below(isFast ? 35 : 75);
    switch (Below(isFast ? 6 : 8)) {
        case 0:
        case 1:  // an even fork
            return {{-width, any()}, {Around(width, 3), any()}};
        case 2: {
            const double first = Around(0, 50);
            // The second arm lies 10 to 59 degrees to the right of the first, so both may turn to
            // the same side but never coincide.
            return {{first, any()}, {first + 10 + Below(50), any()}};
        }
        case 3:
            return {{-width - 8, any()}, {Around(0, 5), arriving}, {Around(width + 8, 3), any()}};
        case 4:
            return {{Around(0, 5), arriving},
                    {ToASide(8, 30), arriving == Kind_t::Motorway ? Kind_t::Ramp : arriving}};
        case 5:
            // The place of the joining arm lies almost behind the junction, because its traffic
            // comes from there.
            return {{Around(0, 15), arriving}, {ToASide(150, 172), Kind_t::Ramp, true}};
        case 6:
            return {
                {Around(-90, 25), arriving}, {Around(0, 12), arriving}, {Around(90, 25), any()}};
        default:
            return {{Around(0, 8), arriving}, {side, any()}};
    }
}

RandomTown_t::Road_t RandomTown_t::RoadFor(const Arm_t& arm, const Road_t& arriving) {
    Road_t road{
        .places = {}, .kind = arm.kind, .name = {}, .level = 4, .speed = 6, .isOneWay = true};
    if (arm.kind == Kind_t::Ramp) {
        road.level = 1;
        road.speed = 4;
    } else if (arm.kind == Kind_t::Street) {
        road.level = Below(3);
        road.speed = 2 + Below(2);
        road.isOneWay = false;
    }

    const int choice = Below(10);
    // A road of the same kind takes over name, level and speed half of the time, which lets Grow
    // continue the old one. The very first road is given an empty one as `arriving`; the test for
    // places keeps it from copying those zeros.
    if (arm.kind == arriving.kind && !arriving.places.empty() && choice < 5) {
        road = arriving;
        road.places.clear();
    } else if (mHasNames && arm.kind != Kind_t::Ramp && choice < 9) {
        road.name = "Q" + std::to_string(++mNames);
    }
    return road;
}

// Expects the road of the end to have end.place as its last place, because an arm that goes on is
// appended there.
void RandomTown_t::Grow(const End_t& end) {
    if (end.junctions == 0) {
        return;
    }
    if (mRoads[end.road].kind == Kind_t::Street && Below(6) == 0) {
        GrowRing(end);
        return;
    }
    bool goesOn = false;
    for (const Arm_t& arm : ArmsAt(mRoads[end.road].kind)) {
        const double heading = end.heading + arm.turn;
        if (!AddPlace(end.place, heading)) {
            continue;
        }
        const int next = static_cast<int>(mPlaces.size()) - 1;
        Road_t road = RoadFor(arm, mRoads[end.road]);
        int itsRoad = end.road;
        if (arm.joins) {
            // The places run towards the junction, so that one-way traffic enters it. Nothing
            // grows from such an arm.
            road.places = {next, end.place};
            road.isOneWay = true;
        } else {
            road.places = {end.place, next};
        }
        // At most one arm prolongs the arriving road, as a second would append its place behind
        // the wrong one. One in four that could go on starts a new road with the same attributes
        // instead.
        if (!arm.joins && !goesOn && road.IsLike(mRoads[end.road]) && Below(4) != 0) {
            goesOn = true;
            mRoads[end.road].places.push_back(next);
        } else {
            itsRoad = static_cast<int>(mRoads.size());
            mRoads.push_back(road);
        }
        if (!arm.joins) {
            Grow({next, heading, itsRoad, end.junctions - 1});
        }
    }
}

// A roundabout in front of the end, with a place on each side. One drives on the right.
void RandomTown_t::GrowRing(const End_t& end) {
    constexpr int cRadius = 20, cSides = 4;
    constexpr Place_t cOutwards[cSides] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    // The heading may be negative or above 360. Through unsigned, -90 becomes -1, then 4294967295,
    // and modulo 4 that is 3, the west.
    const int ahead = static_cast<unsigned>(std::lround(end.heading / 90)) % cSides;
    const Place_t start = mPlaces[end.place];
    Road_t ring{.places = {end.place},
                .kind = Kind_t::Ring,
                .name = {},
                .level = 1,
                .speed = 1,
                .isOneWay = true};
    std::vector<int> sides;
    for (int i = 1; i < cSides; ++i) {
        // The end itself is the near side of the ring, and the others follow counter-clockwise.
        // Heading north, ahead is 0 and the sides are 1, 0 and 3: east, north, west.
        const int side = (ahead + 2 + cSides - i) % cSides;
        const Place_t place{
            start.east + cRadius * (cOutwards[ahead].east + cOutwards[side].east),
            start.north + cRadius * (cOutwards[ahead].north + cOutwards[side].north)};
        if (!AddPlace(ring.places.back(), place)) {
            // No ring is recorded unless all its places fit; the arriving road then simply ends
            // here.
            return;
        }
        ring.places.push_back(static_cast<int>(mPlaces.size()) - 1);
        sides.push_back(side);
    }
    const std::vector<int> places = ring.places;
    mRoads.push_back(ring);
    // A second road closes the ring, so that neither of them visits a place twice.
    ring.places = {places.back(), end.place};
    mRoads.push_back(ring);
    for (std::size_t i = 0; i < sides.size(); ++i) {
        // sides[i] belongs to places[i + 1], since places begins with the end, from which no
        // further road leaves.
        const double heading = Around(90 * sides[i], 25);
        if (Below(4) != 0 && AddPlace(places[i + 1], heading)) {
            const int next = static_cast<int>(mPlaces.size()) - 1;
            Road_t road = RoadFor({0, Kind_t::Street}, mRoads[end.road]);
            road.places = {places[i + 1], next};
            mRoads.push_back(road);
            Grow({next, heading, static_cast<int>(mRoads.size()) - 1, end.junctions - 1});
        }
    }
}

// A border runs through junctions, or well away from them, so that a road stays straight there.
bool RandomTown_t::CanCut(int Place_t::*axis, int at) const {
    constexpr double cAway = 50;
    // Holds the places and, as they are found, the crossings, so that a crossing on top of either
    // is refused.
    std::set<Place_t> crossings(mPlaces.begin(), mPlaces.end());
    for (const Road_t& road : mRoads) {
        for (std::size_t i = 1; i < road.places.size(); ++i) {
            const Place_t &a = mPlaces[road.places[i - 1]], &b = mPlaces[road.places[i]];
            const double length = std::hypot(a.east - b.east, a.north - b.north);
            const double span = b.*axis - a.*axis;
            if (span == 0 && a.*axis == at) {
                return false;
            }
            // The share of the stretch before the border; -1 stands for a parallel one. With ends
            // at 0 and 200, a border at 60 gives 0.3 and passes, one at 40 is only 40 from an end
            // and fails. Exactly 0 or 1 is a border through a place, which is allowed. Ring
            // stretches, about 28 long, can only be met at their places.
            const double share = span == 0 ? -1 : (at - a.*axis) / span;
            if (share > 0 && share < 1 &&
                (share * length < cAway || (1 - share) * length < cAway ||
                 !crossings.insert(Between(a, b, share)).second)) {
                return false;
            }
        }
    }
    return true;
}

void RandomTown_t::Cut(int Place_t::*axis) {
    int at = 0, attempts = 30;
    do {
        // Tries the position of a place other than the first, and one time in three up to 199
        // beyond it.
        at = mPlaces[1 + Below(static_cast<int>(mPlaces.size()) - 1)].*axis +
             (Below(3) == 0 ? Below(200) : 0);
    } while (!CanCut(axis, at) && --attempts > 0);
    // The count reaches 0 only if the last attempt failed too; the town then goes without this
    // border.
    if (attempts == 0) {
        return;
    }
    mBorders.emplace_back(axis, at);
    for (Road_t& road : mRoads) {
        for (std::size_t i = 1; i < road.places.size(); ++i) {
            const Place_t a = mPlaces[road.places[i - 1]], b = mPlaces[road.places[i]];
            if ((a.*axis < at) == (b.*axis < at) || a.*axis == at || b.*axis == at) {
                continue;
            }
            // The crossing lies on the border, so the next round, which looks at the rest of the
            // stretch, skips it.
            const Place_t crossing = Between(a, b, double(at - a.*axis) / (b.*axis - a.*axis));
            road.places.insert(road.places.begin() + i, static_cast<int>(mPlaces.size()));
            mPlaces.push_back(crossing);
        }
    }
}

int RandomTown_t::TileOf(int a, int b) const {
    int tile = 0;
    for (const auto& [axis, at] : mBorders) {
        // Compares the middle of the stretch with the border, without halves: ends at 100 and 180
        // give 280 > 200 for a border at 100. Each border adds one binary digit, so two of them
        // give tiles 0 to 3.
        tile = 2 * tile + (mPlaces[a].*axis + mPlaces[b].*axis > 2 * at);
    }
    return tile;
}

std::string RandomTown_t::Recipe(const std::string& form, const Site_t& site, bool isCut,
                                 int firstId) const {
    const auto word = [&](int place) {
        const Place_t there = site.On(mPlaces[place]);
        return " " + std::to_string(there.east) + "," + std::to_string(there.north);
    };
    std::map<int, std::string> tiles;
    std::map<int, std::set<int>> tilesOf;
    for (const Road_t& road : mRoads) {
        const char* const type = road.kind == Kind_t::Motorway ? "1"
                                 : road.kind == Kind_t::Ramp   ? "9"
                                 : road.kind == Kind_t::Ring   ? "12"
                                                               : "6";
        const std::string options = (road.name.empty() ? "" : " label=" + road.name) +
                                    " class=" + std::to_string(road.level) +
                                    " speed=" + std::to_string(road.speed) +
                                    (road.isOneWay ? " one-way\n" : "\n");
        // Each round writes the run of stretches within one tile. The next run starts with the
        // place that ended this one, so both tiles contain it.
        for (std::size_t i = 1; i < road.places.size();) {
            const int tile = isCut ? TileOf(road.places[i - 1], road.places[i]) : 0;
            std::string& lines = tiles[tile];
            lines += "road " + (type + word(road.places[i - 1]));
            tilesOf[road.places[i - 1]].insert(tile);
            for (; i < road.places.size() &&
                   (!isCut || TileOf(road.places[i - 1], road.places[i]) == tile);
                 ++i) {
                lines += word(road.places[i]);
                tilesOf[road.places[i]].insert(tile);
            }
            lines += options;
        }
    }

    for (const auto& [place, itsTiles] : tilesOf) {
        for (const int tile : itsTiles) {
            if (itsTiles.size() > 1) {
                // A place in several tiles is declared as an edge node in each of them, under the
                // same name and ahead of the roads. Without a cut there is no such place.
                tiles[tile] =
                    "node n" + std::to_string(place) + word(place) + " edge\n" + tiles[tile];
            }
        }
    }
    std::string recipe;
    for (const auto& [tile, lines] : tiles) {
        // Ids are consecutive over the tiles that have roads; a tile without any takes none.
        const std::string id = std::to_string(firstId++);
        recipe += "leaf " + id + "\ntile T" + id + " id=" + id + " kind=20 " + form + "\n" + lines;
    }
    return recipe;
}
