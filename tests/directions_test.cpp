// Directions through made-up towns, judged as one who has only the drawing before him would.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "support/probe.h"
#include "support/random_town.h"

namespace {

using Place_t = RandomTown_t::Place_t;
using Kind_t = RandomTown_t::Kind_t;
using Road_t = RandomTown_t::Road_t;
using Site_t = RandomTown_t::Site_t;
using Texts_t = std::map<Place_t, std::string>;

// Fractions are needed because a stop may lie anywhere between two places, which themselves have
// whole coordinates.
struct Point_t {
    double east, north;  // as of a place
};

// Where a trip begins, pauses or ends: that far beyond a place on its way, or before it if
// negative.
struct Stop_t {
    // Counts along the way of the trip, not among the places of the town.
    std::size_t index;
    double beyond = 0;

    // Goes from the place towards its neighbour on the way by the given length. With the place at
    // 0,0, the next at 30,40 and beyond = 10, the share is 10/50 = 0.2 and the point 6,8.
    Point_t On(const std::vector<int>& way, const RandomTown_t& town) const {
        const Place_t& place = town.Places()[way[index]];
        // Must return before the neighbour is looked up: a stop exactly on the first place has
        // none before it. For any other value, the neighbour on that side has to exist.
        if (beyond == 0) {
            return {double(place.east), double(place.north)};
        }
        const Place_t& next = town.Places()[way[beyond > 0 ? index + 1 : index - 1]];
        const double east = next.east - place.east, north = next.north - place.north;
        const double share = std::abs(beyond) / std::hypot(east, north);
        return {place.east + share * east, place.north + share * north};
    }
};

// The way is a list of place numbers, each reachable from the one before. The stops are in the
// order of the way, at least two of them, and n stops make n - 1 legs.
struct Trip_t {
    std::vector<int> way;
    std::vector<Stop_t> stops;
};

// What is told from one stop to the next.
struct Leg_t {
    std::string start;
    Texts_t turns;
};
using Legs_t = std::vector<Leg_t>;

// To the right of straight ahead, in degrees: -180 to 180.
double Turn(double from, double to) {
    // From 350 to 10 the difference is -340, which the remainder brings to 20: a slight turn to
    // the right.
    return std::remainder(to - from, 360);
}

// One step out of a place. The road points into the town, which has to outlive it. WaysFrom leaves
// the turn at 0, and JunctionAt fills it in, since it depends on where one comes from.
struct Way_t {
    int next;
    const Road_t* road;
    double turn = 0;
};

// A place on the way, with all that one may take there.
struct Junction_t {
    int place, before;
    const Road_t* arriving;
    Way_t taken;
    // Without the way taken and without the way back.
    std::vector<Way_t> others;
};

// Invents trips through one town and judges the texts told on them. Each place passed on a leg
// goes to one of three checks: AtRoundabout if a ring is involved, InSilence if nothing is told,
// InWords otherwise; a text that passes is then checked for its road name by InName. It remembers
// silent choices from trip to trip, so one judge should see all the trips of a town. It keeps only
// a reference to the town.
class Judge_t {
public:
    explicit Judge_t(const RandomTown_t& town) : mTown(town) {}

    // To each place at which a road ends that one may reach: from between two places to between two
    // others, and once more with stops on places and a few metres beside them.
    std::vector<Trip_t> Trips(unsigned seed) const {
        // The same seed must give the same trips, as the test calls this once to ask and once to
        // judge. The numbers are used directly with %, without a distribution, whose results may
        // differ between libraries.
        std::mt19937 random(seed);
        std::vector<std::vector<int>> ways;
        Follow({0}, ways);
        std::vector<Trip_t> trips;
        for (const std::vector<int>& way : ways) {
            const std::size_t last = way.size() - 1;
            trips.push_back({way, {{0, 10}, {last, -10}}});
            Trip_t withStops{way, {}};
            // Begins at the first or second place and then moves on by one to three. On a way with
            // last = 5 the stops may be at 1, 3 and 4.
            for (std::size_t at = random() % 2; at <= last; at += 1 + random() % 3) {
                withStops.stops.push_back({at, Beside(way, at, random())});
            }
            // With a single stop there is no leg to tell anything about.
            if (withStops.stops.size() > 1) {
                trips.push_back(withStops);
            }
        }
        return trips;
    }

    // Empty if nothing is wrong with the texts along the way.
    std::string Complaint(const Trip_t& trip, const Legs_t& legs) {
        // Leg i runs from stop i to stop i + 1, so there must be one leg fewer than stops.
        for (std::size_t i = 0; i < legs.size(); ++i) {
            const std::string fault = Complaint(trip, trip.stops[i], trip.stops[i + 1], legs[i]);
            if (!fault.empty()) {
                return "Leg " + std::to_string(i + 1) + ": " + fault;
            }
        }
        return "";
    }

private:
    // Who stops at a junction is told nothing there, and then by which road he goes on.
    std::string Complaint(const Trip_t& trip, const Stop_t& from, const Stop_t& to,
                          const Leg_t& leg) {
        constexpr double cFewMetres = 1.5;  // from which a stop is moved onto the junction
        const auto begin = trip.way.begin();
        // Cuts out the places of this leg. Its first and last are the ends, and only those between
        // them are judged. A start at index 2 and -2 metres begins one place earlier, so that
        // place 2 is passed; at -1.2 it begins on place 2 itself. An end at index 5 and 2 metres
        // takes in place 6, but at 0.4 the leg stops with 5. The last + 1 is for the open end of
        // the range.
        const std::vector<int> way(begin + from.index - (from.beyond < -cFewMetres),
                                   begin + to.index + (to.beyond > cFewMetres) + 1);
        if (!BeginsWell(way, from.On(trip.way, mTown), to.On(trip.way, mTown), leg.start)) {
            return "It begins otherwise: \"" + leg.start + "\"";
        }
        const Texts_t& texts = leg.turns;
        // A text must belong to a place inside the leg; one at either end counts as misplaced.
        for (const auto& [place, text] : texts) {
            const auto isThere = [&](int passed) { return mTown.Places()[passed] == place; };
            if (std::none_of(way.begin() + 1, way.end() - 1, isThere)) {
                return "\"" + text + "\" is told where there is no junction";
            }
        }
        // The ends are left out, as JunctionAt needs a place before and one behind.
        for (std::size_t i = 1; i + 1 < way.size(); ++i) {
            const Junction_t junction = JunctionAt(way, i);
            const auto told = texts.find(mTown.Places()[way[i]]);
            const std::string text = told == texts.end() ? "" : told->second;
            // Rings come first, whether one arrives on one or drives onto one, because counting
            // exits replaces the usual rules about angles there.
            std::string fault = IsRing(junction.arriving) || IsRing(junction.taken.road)
                                    ? AtRoundabout(way, i, text)
                                : text.empty() ? InSilence(junction)
                                               : InWords(junction, text);
            // The name is looked at only when the manoeuvre is right, and silence has none to
            // check.
            if (fault.empty() && !text.empty()) {
                fault = InName(way, i, texts, text);
            }
            if (!fault.empty()) {
                return fault + ": \"" + text + "\" at " + Describe(junction);
            }
        }
        return "";
    }

    // Where no junction comes, it is told by where it leads.
    bool BeginsWell(const std::vector<int>& way, const Point_t& from, const Point_t& to,
                    const std::string& text) const {
        // Clockwise from north in steps of 45 degrees, so that the index times 45 is the heading.
        // The order must stay.
        constexpr const char* cDirections[] = {"north", "northeast", "east", "southeast",
                                               "south", "southwest", "west", "northwest"};
        constexpr double cStep = 45, cHardly = 2;
        const std::string& name = RoadTo(way[1], way[0])->name;
        const auto told = std::ranges::find_if(cDirections, [&](const std::string& direction) {
            const std::string drive = "Drive " + direction;
            // On a named road the whole text must match. On one without a name, the appended space
            // keeps "Drive north" from matching "Drive northeast", and " Q", taken here as the
            // mark of a road name, must not occur.
            return name.empty()
                       ? (text + " ").starts_with(drive + " ") && text.find(" Q") == text.npos
                       : text == drive + " on " + name;
        });
        const auto fits = [&](double heading) {
            const double itsHeading = cStep * static_cast<double>(told - std::begin(cDirections));
            // Half a step to each side and 2 degrees more: at a heading of 24, both north and
            // northeast are accepted.
            return std::abs(Turn(itsHeading, heading)) <= cStep / 2 + cHardly;
        };
        // The end of the list has to be ruled out first, since it would stand for a direction that
        // does not exist. The heading may be that of the first piece of road or that of the
        // straight line between the stops.
        return told != std::end(cDirections) &&
               (fits(Heading(way[0], way[1])) || fits(Heading(from, to)));
    }

    double Beside(const std::vector<int>& way, std::size_t at, unsigned choice) const {
        // In the units of the town. Values up to 1.2 are within the few metres that are moved onto
        // the junction, and 2 is just outside. Two zeros in eight leave about a quarter of the
        // stops exactly on the place.
        constexpr double cBeside[] = {0, 0, 0.4, -0.4, 1.2, -1.2, 2, -2};
        const double beside = cBeside[choice % std::size(cBeside)];
        const bool isOnWay = beside > 0 ? at + 1 < way.size() : at > 0;
        // Before the first place and beyond the last there is no road of this trip to stand on,
        // and at a mere bend the stop stays on the place.
        return isOnWay && !IsBend(way[at]) ? beside : 0;
    }

    // A place where one road passes through once, not at its end, and no other road comes. Nobody
    // has a choice there.
    bool IsBend(int place) const {
        const auto passes = [&](const Road_t& road) {
            return std::count(road.places.begin() + 1, road.places.end() - 1, place) == 1;
        };
        const auto meets = [&](const Road_t& road) {
            return std::ranges::count(road.places, place) > 0;
        };
        return std::ranges::any_of(mTown.Roads(), passes) &&
               std::ranges::count_if(mTown.Roads(), meets) == 1;
    }

    // Lists the steps that are allowed from a place. Forwards along a road always counts,
    // backwards only if it is not one-way, so a road that merely leads in is missing. A two-way
    // road passing through gives two, and a ring that returns to its first place is found at both
    // of its ends.
    std::vector<Way_t> WaysFrom(int place) const {
        std::vector<Way_t> ways;
        for (const Road_t& road : mTown.Roads()) {
            for (std::size_t i = 0; i < road.places.size(); ++i) {
                if (road.places[i] == place && i > 0 && !road.isOneWay) {
                    ways.push_back({road.places[i - 1], &road});
                }
                if (road.places[i] == place && i + 1 < road.places.size()) {
                    ways.push_back({road.places[i + 1], &road});
                }
            }
        }
        return ways;
    }

    // Extends the way by each possible step, depth first, and keeps it only once it can go no
    // further. Since no place is entered twice, this comes to an end, even with rings in the town.
    // Each branch works on its own copy, so they do not disturb one another.
    void Follow(const std::vector<int>& way, std::vector<std::vector<int>>& ways) const {
        bool goesOn = false;
        for (const Way_t& next : WaysFrom(way.back())) {
            if (std::ranges::count(way, next.next) == 0) {
                std::vector<int> longer = way;
                longer.push_back(next.next);
                Follow(longer, ways);
                goesOn = true;
            }
        }
        if (!goesOn) {
            ways.push_back(way);
        }
    }

    // The destination is the first argument. The result is null if no road leads there directly,
    // which cannot happen for neighbours on a way from Follow.
    const Road_t* RoadTo(int place, int before) const {
        for (const Way_t& onward : WaysFrom(before)) {
            if (onward.next == place) {
                return onward.road;
            }
        }
        return nullptr;
    }

    static double Heading(const Point_t& a, const Point_t& b) {
        // East comes first, unlike the usual y and x, so 0 is north and 90 is east, clockwise like
        // the compass. From 0,0 to 1,1 it is 45.
        return std::atan2(b.east - a.east, b.north - a.north) * 180 / std::numbers::pi;
    }
    double Heading(int from, int to) const {
        const Place_t &a = mTown.Places()[from], &b = mTown.Places()[to];
        return Heading(Point_t{double(a.east), double(a.north)}, {double(b.east), double(b.north)});
    }

    // Only for a place with one before it and one behind it on the way. The turns are measured
    // from the direction of the last piece of road, 0 being straight ahead.
    Junction_t JunctionAt(const std::vector<int>& way, std::size_t i) const {
        Junction_t junction{way[i], way[i - 1], RoadTo(way[i], way[i - 1]), {}, {}};
        const double ahead = Heading(way[i - 1], way[i]);
        for (Way_t onward : WaysFrom(way[i])) {
            onward.turn = Turn(ahead, Heading(way[i], onward.next));
            if (onward.next == way[i + 1]) {
                // The way back is skipped: it is no alternative that a text would have to rule
                // out.
                junction.taken = onward;
            } else if (onward.next != way[i - 1]) {
                junction.others.push_back(onward);
            }
        }
        return junction;
    }

    static bool IsRing(const Road_t* road) { return road->kind == Kind_t::Ring; }

    // Who leaves a roundabout has counted the ways out.
    std::string AtRoundabout(const std::vector<int>& way, std::size_t i,
                             const std::string& text) const {
        const Junction_t junction = JunctionAt(way, i);
        // Onto the ring there is one fixed text, and along the ring nothing may be told, whatever
        // exits are passed.
        if (IsRing(junction.taken.road)) {
            const bool enters = !IsRing(junction.arriving);
            return text == (enters ? "Enter the roundabout" : "") ? "" : "This is no way out";
        }
        constexpr const char* cNumbers[] = {"first", "second", "third"};
        std::size_t passed = 0;
        // Walks back along the ring and counts the places with another way out. The place of entry
        // is not counted, because one does not arrive there on the ring. After passing one place
        // with an exit and one without, the next way out is the second. It halts before index 0 if
        // the leg already begins on the ring.
        while (--i > 0 && IsRing(JunctionAt(way, i).arriving)) {
            passed += !JunctionAt(way, i).others.empty();
        }
        return text.starts_with("Take the " + std::string(cNumbers[passed]) + " exit")
                   ? ""
                   : "This is exit " + std::to_string(passed + 1);
    }

    // It alone has the name of the road before, and is no smaller than the others.
    static bool GoesOn(const Junction_t& junction) {
        // An unnamed road never counts as going on, as two of them cannot be told apart. Ramps may
        // have a higher level without disturbing this.
        const Road_t& taken = *junction.taken.road;
        return !taken.name.empty() && taken.name == junction.arriving->name &&
               std::ranges::none_of(junction.others, [&](const Way_t& other) {
                   return other.road->name == taken.name ||
                          (other.road->level > taken.level && other.road->kind != Kind_t::Ramp);
               });
    }

    std::string InSilence(const Junction_t& junction) {
        const double off = std::abs(junction.taken.turn);
        if (junction.others.empty()) {
            return "";
        }
        // Remembers which way was silent for those who arrive from the same side. If another trip
        // goes elsewhere from there, also without a word, the driver could not tell the two apart,
        // whatever the angles are.
        const auto [first, isNew] =
            mSilent.emplace(std::pair(junction.before, junction.place), junction.taken.next);
        if (!isNew && first->second != junction.taken.next) {
            return "Silent whichever way one goes";
        }
        const bool isSameRoad = GoesOn(junction);
        const bool isPlain = std::ranges::all_of(junction.others, [&](const Way_t& other) {
            const double itsOff = std::abs(other.turn);
            const bool isMainRoad = junction.taken.road->level == junction.arriving->level &&
                                    other.road->level < junction.taken.road->level;
            // Silence is plain if the others bend off clearly more: by over 8 degrees when the
            // taken way is nearly straight, otherwise by over 20. At 10 another must exceed 18, at
            // 30 it must exceed 50. Below 70 the same road may even bend more than the other, by
            // less than 13, and a main road passing smaller ones by less than 7: at 30 the other
            // may then be at 18 or 24.
            return itsOff > off + (off < 25 ? 8 : 20) ||
                   (off < 70 && (isSameRoad ? itsOff > off - 13 : isMainRoad && itsOff > off - 7));
        });
        return isPlain ? "" : "A choice is not told";
    }

    static std::string InWords(const Junction_t& junction, const std::string& text) {
        const double turn = junction.taken.turn;
        const auto says = [&](const char* words) { return text.find(words) != text.npos; };
        // The turn measured towards the side that is told, so a left turn of -90 becomes 90. A
        // negative value means the wrong side, and 0 that no side is named.
        const double toRight = says("right") ? turn : says("left") ? -turn : 0;
        const auto isBeyond = [&](const Way_t& other, double least, double most) {
            // How much further the other way lies towards the told side. For a right turn of 30
            // and another way at 50, this is 20; negative values lie on the opposite side.
            const double beyond = (says("right") ? 1 : -1) * (other.turn - turn);
            return beyond > least && beyond < most;
        };
        const auto hasOther = [&](double least, double most) {
            return std::ranges::any_of(
                junction.others, [&](const Way_t& other) { return isBeyond(other, least, most); });
        };

        // Where no other way exists, only a bend of 40 degrees or more is worth a word.
        if (junction.others.empty()) {
            return std::abs(turn) < 40 ? "Nothing else can be done" : "";
        }
        // The opposite of a missing text: going nearly straight on along the same kind of road and
        // under the same name, with the others well off to the side, must not be told at all.
        const bool isObvious = std::ranges::all_of(
            junction.others, [](const Way_t& other) { return std::abs(other.turn) > 65; });
        if (isObvious && std::abs(turn) < 10 &&
            junction.taken.road->kind == junction.arriving->kind &&
            junction.arriving->kind != Kind_t::Ramp &&
            junction.taken.road->name == junction.arriving->name) {
            return "Everybody goes straight on there";
        }
        // Keeping to a side needs another way on the opposite side, within 100 degrees, and none
        // further out on the told side that is close or still ahead. Keeping right at 10 is fine
        // beside a way at -15, but not beside one at 30.
        if (says("Keep")) {
            const bool isAhead = std::ranges::any_of(junction.others, [&](const Way_t& other) {
                return isBeyond(other, 0, 180) && std::abs(other.turn) < 60;
            });
            return hasOther(0, 45) || isAhead ? "Another way lies further to that side"
                   : !hasOther(-100, 0)       ? "There is nothing to keep away from"
                                              : "";
        }
        // With a capital T, so "U-turn" does not get here and is judged at the end.
        if (says("Turn")) {
            return toRight > 20 ? "" : "That is no such turn";
        }
        // A bend lies between 0 and 60 degrees on the told side. A single other way must not lie
        // up to 25 further out, or it would fit the words better.
        if (says("Bear")) {
            return toRight <= 0 || toRight >= 60 ? "That is no such bend"
                   : junction.others.size() == 1 && hasOther(0, 25)
                       ? "The other way lies further to that side"
                       : "";
        }
        // Only a ramp may be called so. The side is wrong if no other way lies within 100 degrees
        // on the opposite side and the ramp turns away by more than 5, or another way follows
        // closely on the told side.
        if (says("exit") || says("ramp on")) {
            return junction.taken.road->kind != Kind_t::Ramp ? "That is no ramp"
                   : !hasOther(-100, 0) && (toRight < -5 || hasOther(0, 45))
                       ? "The ramp is on the other side"
                       : "";
        }
        if (says("straight")) {
            return std::abs(turn) < 25 ? "" : "That is not straight on";
        }
        return says("U-turn") && std::abs(turn) < 165 ? "That is no U-turn" : "";
    }

    // The name is that of the first road behind the junction which has one, unless there is more to
    // be told before that.
    std::string InName(const std::vector<int>& way, std::size_t i, const Texts_t& texts,
                       const std::string& text) const {
        const auto says = [&](const std::string& name) { return text.ends_with(" " + name); };
        // A text without " Q" names no road and cannot lead elsewhere, but it still fails if the
        // next road has a name.
        bool isNext = true, isOnWay = text.find(" Q") == text.npos;
        for (; i + 1 < way.size(); ++i) {
            const std::string& name = JunctionAt(way, i).taken.road->name;
            if (isNext && !name.empty() && !says(name)) {
                return "This leads to " + name;
            }
            // Stops looking for the next name once a road had one, or once the following place has
            // a text of its own to tell it. After an unnamed ramp, the road behind it must be
            // named at the ramp unless something is told at its end.
            isNext = isNext && name.empty() && !texts.contains(mTown.Places()[way[i + 1]]);
            // Any name told must belong to some road further along the leg.
            isOnWay = isOnWay || (!name.empty() && says(name));
        }
        return isOnWay ? "" : "This leads elsewhere";
    }

    std::string Describe(const Junction_t& junction) const {
        std::ostringstream out;
        const auto show = [&](const Road_t& road) {
            // Indexed by the value of Kind_t, so the order here has to follow that of the
            // enumeration.
            constexpr const char* cKinds[] = {"motorway", "ramp", "street", "ring"};
            out << cKinds[static_cast<int>(road.kind)] << " '" << road.name << "' class "
                << road.level << " speed " << road.speed;
        };
        const Place_t& place = mTown.Places()[junction.place];
        out << place.east << "," << place.north << ", coming on ";
        show(*junction.arriving);
        out << "\n  taken " << std::lround(junction.taken.turn) << " ";
        show(*junction.taken.road);
        for (const Way_t& other : junction.others) {
            out << "\n  other " << std::lround(other.turn) << " ";
            show(*other.road);
        }
        return out.str();
    }

    const RandomTown_t& mTown;
    std::map<std::pair<int, int>, int> mSilent;  // where one goes without a word, by how one comes
};

// Puts the towns on one map, turns trips into commands and brings the answers back into the
// coordinates and the handedness of the town. The judge therefore needs to know nothing of copies,
// tiles or mirrors.
class Directions : public testing::Test {
protected:
    // Each town lies there three times. The second is cut into tiles, and so is the third, which is
    // mirrored: one drives on the left there, at 60° north and on both sides of the 180° meridian.
    enum Copy_t { Whole, Cut, Mirrored, Copies };

    static Site_t SiteOf(std::size_t town, int copy) {
        const int column = static_cast<int>(town);
        // The mirrored towns lie 10000 apart around the 180° meridian, the second exactly on it,
        // and a third of a half turn north, which is 60°. The minus swaps east and west; the 2
        // makes up for degrees of longitude being half as long there.
        return copy == Mirrored ? Site_t{{cHalfTurn + (column - 1) * 10000, cHalfTurn / 3}, -2}
                                : Site_t{{column * 8000, copy == Cut ? 4000 : -4000}};
    }

    // Leaves out the texts at the start, so the copies are compared by their turns alone.
    static std::vector<Texts_t> TurnsOf(const Legs_t& legs) {
        std::vector<Texts_t> turns;
        std::ranges::transform(legs, std::back_inserter(turns), &Leg_t::turns);
        return turns;
    }

    void Install(const std::vector<RandomTown_t>& towns, unsigned seed) {
        std::string recipe =
            "family 7 version=2\nproduct 1 node-bits=20\nbase\ntile BASE id=1 kind=1\nlevel 0 "
            "bits=12\narea 0x4A -4096,-4096 4096,-4096 4096,4096\n";
        for (std::size_t i = 0; i < towns.size(); ++i) {
            for (int copy = 0; copy < Copies; ++copy) {
                // Neighbouring towns take turns with the two formats. As the seed of the town
                // decides, a town run alone under its own seed gets the same format again.
                const std::string form = (seed + i) % 2 == 0 ? "format=1" : "format=2";
                // The last number keeps the copies apart: 10, 20 and 30 for the first town, 40, 50
                // and 60 for the second.
                recipe +=
                    towns[i].Recipe(form + (copy == Mirrored ? " left-hand" : ""), SiteOf(i, copy),
                                    copy != Whole, 10 * (static_cast<int>(i) * Copies + copy + 1));
            }
        }
        // The temporary stream is closed at the end of this statement, so the recipe is complete
        // on disk before the probe reads it.
        std::ofstream(mHome + "/recipe") << recipe;
        const std::string maps = getenv("XDG_DATA_HOME") + std::string("/Brelko/Maps");
        // 458753 is 7 * 65536 + 1, from the family 7 and the product 1 of the recipe. Command
        // names the map by the same number, so the two must change together.
        ASSERT_EQ("458753\n", ProbeAnswers({"map make " + mHome + "/recipe " + maps}));
    }

    static std::string Command(const RandomTown_t& town, const Site_t& site, const Trip_t& trip) {
        std::string command = "route directions 458753 1";
        for (const Stop_t& stop : trip.stops) {
            // Places the stop on the copy. East is mirrored and stretched first and then wrapped
            // into one turn, as the sites near the meridian reach beyond 180°.
            const auto [east, north] = stop.On(trip.way, town);
            command += " " + RecipePos(std::remainder(site.origin.east + site.stretch * east,
                                                      2 * cHalfTurn),
                                       site.origin.north + north);
        }
        return command;
    }

    // What is told on each of the trips.
    std::vector<Legs_t> Ask(const std::vector<std::string>& commands,
                            const std::vector<Site_t>& sites, const std::vector<Trip_t>& trips) {
        std::vector<Legs_t> answers;
        std::istringstream lines(ProbeAnswers(commands));
        // Each trip gives one "via" line for each of its stops. With three stops, the first opens
        // an answer with one leg and leaves 2 to come, the second adds a leg, and the third adds
        // none and ends the trip, so the next "via" belongs to a new one.
        std::size_t stops = 0;  // still to come
        for (std::string line; std::getline(lines, line);) {
            std::istringstream fields(line);
            std::string position, maneuver, text;
            std::getline(fields, position, '\t');
            std::getline(fields, maneuver, '\t');
            std::getline(fields, text, '\t');
            if (maneuver == "via" && stops == 0) {
                // The commands come in groups of Copies for each trip, so dividing the number of
                // finished answers by that gives the trip.
                stops = trips[answers.size() / Copies].stops.size() - 1;
                answers.emplace_back(1);
            } else if (maneuver == "via") {
                answers.back().resize(answers.back().size() + (--stops > 0));
            } else if (stops == 0) {
                // A line outside a trip, such as a message of failure, fails the test instead of
                // being taken for a direction.
                ADD_FAILURE() << line;
            } else if (text != "\\e") {
                const Site_t& site = sites[answers.size() - 1];
                Leg_t& leg = answers.back().back();
                // The maneuver 16 is the start, which has no junction. Other texts are filed under
                // the place they were told at, and two at the same place are joined by a comma.
                std::string& told =
                    maneuver == "16" ? leg.start : leg.turns[PlaceOf(position, site)];
                told += (told.empty() ? "" : ", ") + (site.stretch < 0 ? InMirror(text) : text);
            }
        }
        EXPECT_EQ(commands.size(), answers.size());
        // The count is checked without ending the test, so this makes sure that the test can still
        // index an answer for each command.
        answers.resize(commands.size());
        return answers;
    }

    // Undoes what Command did: degrees become map units, the origin is taken off, and east is
    // wrapped and divided by the stretch. The wrap is needed where the origin is beyond 180° but
    // the answer has a negative longitude. Rounding gives back the exact place, which serves as
    // the key of the texts.
    static Place_t PlaceOf(const std::string& position, const Site_t& site) {
        double north = 0, east = 0;
        std::sscanf(position.c_str(), "%lf,%lf", &north, &east);
        constexpr double cUnits = cHalfTurn / 180.0;
        const double fromOrigin = std::remainder(east * cUnits - site.origin.east, 2 * cHalfTurn);
        return {static_cast<int>(std::lround(fromOrigin / site.stretch)),
                static_cast<int>(std::lround(north * cUnits)) - site.origin.north};
    }

    static std::string InMirror(std::string text) {
        for (const auto& [side, other] :
             {std::pair("left", "right"), {"right", "left"}, {"east", "west"}, {"west", "east"}}) {
            if (const std::size_t at = text.find(side); at != text.npos) {
                // Returns after the first swap; going on would turn a "right" that was just put in
                // back into "left". As parts of words count, "northeast" becomes "northwest".
                return text.replace(at, std::strlen(side), other);
            }
        }
        return text;
    }

    // The units of the map in 180 degrees.
    static constexpr int cHalfTurn = 1 << 23;
    const std::string mHome = getenv("HOME");
};

TEST_F(Directions, FitTheWayAndNoOther) {
    const char* const from = getenv("DIRECTIONS_SEED");
    const char* const count = getenv("DIRECTIONS_TOWNS");
    // Both can be set from outside. A failure names the seed of its town, so DIRECTIONS_SEED with
    // that number and DIRECTIONS_TOWNS=1 try this town alone.
    const unsigned seed = from != nullptr ? std::stoi(from) : 0;
    std::vector<RandomTown_t> towns;
    for (int i = 0; i < (count != nullptr ? std::stoi(count) : 40); ++i) {
        towns.emplace_back(seed + i);
    }
    // The assertion in Install only leaves Install; this ends the test too if the map could not be
    // made.
    ASSERT_NO_FATAL_FAILURE(Install(towns, seed));

    std::vector<std::string> commands;
    std::vector<Site_t> sites;
    std::vector<Trip_t> trips;
    for (std::size_t i = 0; i < towns.size(); ++i) {
        for (const Trip_t& trip : Judge_t(towns[i]).Trips(seed + i)) {
            trips.push_back(trip);
            // The copies of a trip follow one another, so that command, site and answer share an
            // index, and the trip is that index divided by Copies.
            for (int copy = 0; copy < Copies; ++copy) {
                sites.push_back(SiteOf(i, copy));
                commands.push_back(Command(towns[i], sites.back(), trip));
            }
        }
    }
    const std::vector<Legs_t> answers = Ask(commands, sites, trips);

    std::size_t next = 0;
    for (std::size_t i = 0; i < towns.size(); ++i) {
        // One judge for all trips and copies of the town, so that silent choices are compared
        // between them.
        Judge_t judge(towns[i]);
        for (const Trip_t& trip : judge.Trips(seed + i)) {
            for (int copy = 0; copy < Copies; ++copy, ++next) {
                EXPECT_EQ("", judge.Complaint(trip, answers[next]))
                    << "seed " << seed + i << ", copy " << copy << "\n"
                    << commands[next];
            }
            // The loop has moved next past the three copies, so next - Copies is the whole one and
            // Cut is added for the second. Cutting the map into tiles must not change a single
            // turn.
            EXPECT_EQ(TurnsOf(answers[next - Copies]), TurnsOf(answers[next - Copies + Cut]))
                << "seed " << seed + i << "\n"
                << commands[next - Copies + Cut];
        }
    }
    // Without any trip the loops would check nothing and the test would pass.
    EXPECT_GT(next, 0U);
}

}  // namespace
