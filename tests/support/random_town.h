#pragma once

#include <array>
#include <random>
#include <string>
#include <vector>

// A made-up piece of a road network: motorways with exits, streets, roundabouts, and forks of
// all kinds. Only one way leads from its first place to any other.
class RandomTown_t {
public:
    struct Place_t {
        int east, north;  // as in a map recipe

        friend auto operator<=>(const Place_t&, const Place_t&) = default;
    };

    // Where on the map the town lies, and how far it is drawn out from west to east.
    struct Site_t {
        Place_t origin;
        int stretch = 1;

        Place_t On(const Place_t& place) const {
            return {origin.east + stretch * place.east, origin.north + place.north};
        }
    };

    enum class Kind_t { Motorway, Ramp, Street, Ring };

    struct Road_t {
        std::vector<int> places;  // from the first place outwards, but for one that only joins
        Kind_t kind;
        std::string name;
        int level, speed;
        bool isOneWay;

        bool IsLike(const Road_t& other) const {
            return kind == other.kind && name == other.name && level == other.level &&
                   speed == other.speed;
        }
    };

    explicit RandomTown_t(unsigned seed);

    const std::vector<Place_t>& Places() const { return mPlaces; }
    const std::vector<Road_t>& Roads() const { return mRoads; }

    // Leaves with its tiles, of which the first has that id. Without a cut there is one.
    std::string Recipe(const std::string& form, const Site_t& site, bool isCut, int firstId) const;

private:
    struct End_t {
        int place;
        double heading;  // in degrees
        int road;
        int junctions;  // still to come
    };
    struct Arm_t {
        double turn;
        Kind_t kind;
        bool joins = false;  // it leads here, and may not be taken
    };

    int Below(int limit) { return static_cast<int>(mRandom() % limit); }
    double Around(double degrees, int width) { return degrees + Below(2 * width + 1) - width; }
    double ToASide(int least, int most) {
        return (Below(2) != 0 ? 1 : -1) * (least + Below(most - least + 1));
    }

    void Grow(const End_t& end);
    void GrowRing(const End_t& end);
    std::vector<Arm_t> ArmsAt(Kind_t arriving);
    Road_t RoadFor(const Arm_t& arm, const Road_t& arriving);
    bool AddPlace(int from, double heading);
    bool AddPlace(int from, const Place_t& place);
    void Cut(int Place_t::*axis);
    bool CanCut(int Place_t::*axis, int at) const;
    int TileOf(int a, int b) const;

    std::mt19937 mRandom;
    std::vector<Place_t> mPlaces;
    std::vector<Road_t> mRoads;
    std::vector<std::array<int, 2>> mStretches;  // of roads, until the town is cut
    std::vector<std::pair<int Place_t::*, int>> mBorders;
    bool mHasNames = true;
    int mNames = 0;
};
