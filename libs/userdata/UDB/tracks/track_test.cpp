/*
 * Checks tracks against simple models and against figures worked out by hand. Random edits go both
 * to a track and to a plain list, after which ExpectHolds compares the two and looks at the rules
 * the chunks must keep; the simplification is held against a recursive version in the same way.
 * Other tests use straight tracks with even steps, so that expected distances, times and heights
 * follow from the index of a point. Random data come from fixed seeds, so a failure can be
 * repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <set>

#include "GLO/exception.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/legacy/track_100to143.h"
#include "UDB/registry.h"
#include "UDB/tracks/testing.h"
#include "UDB/tracks/track_interpolation.h"

using namespace udb;
using namespace udb::testing;

namespace {

// So many metres north and east of 0° 0°.
geo::Position_t At(double north, double east) {
    return geo::Position_t::FromDegrees(north / 111319.4908, east / 111319.4908);
}

// Eastward: 100 metres, 10 seconds and a metre higher from each point to the next.
Points_t Straight(int count) {
    Points_t points;
    for (int i = 0; i < count; ++i) {
        points.emplace_back(At(0, 100 * i), glo::Time_t(10 * i), double(i));
    }
    return points;
}

// The track is that list, and its chunks keep their rules.
void ExpectHolds(Track_t& track, Points_t& list) {
    // A track keeps no mark on its first point, so the caller's own list loses it too and stays
    // comparable in later rounds.
    if (!list.empty()) {
        list.front().NewSegment = false;
    }
    ASSERT_TRUE(track.equal(TrackOf(list)));
    ASSERT_EQ(track.Stats().pointCount, list.size());
    ASSERT_EQ(track.TrackLine().Positions().size(), list.size());
    for (auto point = track.begin(); point != track.end();
         point = point + point.Chunk()->OwnSize()) {
        const TrackChunk_t& chunk = *point.Chunk();
        const Trackpoint_t& head = chunk.points.front();
        // A chunk starts either the track, or a segment with the mark on its head, or it repeats
        // the point before. Its kept distance has to be exactly what a fresh calculation gives,
        // not just close to it.
        ASSERT_EQ(head.NewSegment, point != track.begin() && !chunk.hasRepeat);
        ASSERT_TRUE(!chunk.hasRepeat || head == *std::prev(point));
        ASSERT_EQ(chunk.stats.distance,
                  chunk.CalcStats(chunk.points.begin(), chunk.points.end()).distance);
    }
}

void ErasePlainly(Points_t& list, std::ptrdiff_t from, std::ptrdiff_t to) {
    const auto first = list.begin() + from;
    const auto last = list.begin() + to;
    // The gap outlives the point that carried its mark: with a |b c, erasing b gives a |c.
    // Otherwise two segments would be joined by a line nobody went.
    if (last != list.end() &&
        std::any_of(first, last, [](auto& each) { return each.NewSegment; })) {
        last->NewSegment = true;
    }
    list.erase(first, last);
}

void EditAtRandom(unsigned int seed) {
    std::mt19937 random(seed);
    const auto fresh = [&](std::size_t count) {
        Points_t points = RandomWalk(count, random() % 2000);
        for (std::size_t i = 0; i < count; ++i) {
            // Marks are frequent, one in four, at indices 0 to 2, 97 to 101 and so on every 99,
            // which is around the usual chunk borders, and one in 150 elsewhere.
            points[i].NewSegment = random() % ((i + 2) % 99 < 5 ? 4 : 150) == 0;
        }
        return points;
    };
    const auto place = [&](Track_t& track) {  // mostly at or next to the border of a chunk
        const auto anywhere = track.begin() + random() % (track.size() + 1);
        const std::ptrdiff_t offset =
            anywhere.IsEnd() || random() % 4 == 0
                ? 0
                : std::distance(anywhere.Chunk()->OwnBegin(), anywhere.Point());
        return (anywhere - offset + 1 - random() % 3).Index();
    };
    Points_t list = fresh(320);
    Track_t track = TrackOf(list);
    for (int round = 0; round < 30 && !::testing::Test::HasFailure(); ++round) {
        ExpectHolds(track, list);
        // The braces matter: minmax of a list returns its values, while minmax of two temporaries
        // would return references to objects already gone.
        const auto [from, to] = std::minmax({place(track), place(track)});
        const Trackpoint_t point = fresh(1).front();
        const auto kind = random() % 5;
        SCOPED_TRACE(::testing::Message()
                     << "seed " << seed << ", round " << round << ", kind " << kind);
        if (kind == 0) {
            EXPECT_EQ(track.insert(track.begin() + from, point, false).Index(), from);
            list.insert(list.begin() + from, point);
        } else if (kind == 1 && from < std::ssize(list)) {
            track.update(track.begin() + from, list[from] = point, false);
        } else if (kind == 2) {
            EXPECT_EQ(track.erase(track.begin() + from, track.begin() + to, false).Index(), from);
            ErasePlainly(list, from, to);
        } else if (kind == 3) {
            Points_t otherList = fresh(250);
            otherList.front().NewSegment = false;
            Track_t other = TrackOf(otherList);
            const auto [first, last] = std::minmax({place(other), place(other)});
            track.splice(track.begin() + from, other, other.begin() + first, other.begin() + last);
            list.insert(list.begin() + from, otherList.begin() + first, otherList.begin() + last);
            ErasePlainly(otherList, first, last);
            ExpectHolds(other, otherList);
        } else {
            // Reached by kind 4, and by kind 1 when `from` is the end and there is no point to
            // update.
            track.reverse();
            std::ranges::reverse(list);
            bool followsGap = false;
            // A mark belongs to the point behind its gap, and turning round makes that the point
            // on the other side. The swap hands each mark to the next point: a |b c reads c |b a
            // after the reversal and ends as c b |a.
            for (Trackpoint_t& each : list) {
                std::swap(each.NewSegment, followsGap);
            }
        }
    }
}

// The simplification said plainly, by recursion and with the track's own statistics.
void KeepPlainly(const Track_t& track, int a, int b, double meters, double height, Points_t& kept) {
    // `start` isn't added here: the caller has it in `kept` already, and each call that splits no
    // further appends its end alone. That way a split point comes in once.
    const Trackpoint_t &start = track[a], &end = track[b];
    const auto north = [&](int i) {
        return double(track[i].Position.Lat()) - start.Position.Lat();
    };
    const auto east = [&](int i) {
        // Longitudes wrap around after 2^32 units, so the remainder gives the short way across the
        // date line, with its sign.
        return std::remainder(double(track[i].Position.Lon()) - start.Position.Lon(), 0x1p32);
    };
    const auto rise = [&](int i) {
        return track[i].Altitude.GetValue() - start.Altitude.GetValue();
    };
    const auto run = [&](int i) { return geo::Distance(start.Position, track[i].Position); };
    const auto speed = track.Stats(track.begin() + a, track.begin() + b + 1).AverageSpeed();
    const bool isFlat = std::abs(east(b)) >= std::abs(north(b));
    const auto offset = [&](int i) {
        const double share = isFlat ? east(i) / east(b) : north(i) / north(b);
        if (share >= 0 && share <= 1) {
            return std::abs(isFlat ? north(i) - east(i) * north(b) / east(b)
                                   : east(i) - north(i) * east(b) / north(b));
        }
        // Beyond an end of the line the distance to that end counts, so a turn there isn't taken
        // for a point on the line. (share > 1) is 1 behind the end and 0 before the start. If
        // start and end are one place, no share lies between 0 and 1 and the distance to it comes
        // out.
        const double cosine = std::cos(track[i].Position.LatRadians());
        return std::hypot(north(i) - (share > 1) * north(b),
                          (east(i) - (share > 1) * east(b)) * cosine) /
               (isFlat ? 1 : cosine);
    };
    double most[3] = {};
    int split = a;
    for (int i = a + 1; i < b; ++i) {
        const auto leg = track.Stats(track.begin() + i).AverageSpeed();
        const double measures[] = {
            offset(i), rise(i) - rise(b) / run(b) * run(i),
            i + 1 < b && leg.IsKnown() ? std::abs(leg.GetValue() - speed.GetValue()) : 0};
        // `split` follows the last new maximum of the three kinds, in whatever unit. Speed only
        // helps to choose the place; whether to split at all is up to the offset and the rise.
        for (int kind = 0; kind < 3; ++kind) {
            if (measures[kind] > most[kind]) {
                most[kind] = measures[kind];
                split = i;
            }
        }
    }
    if (most[0] * (isFlat ? 1 : std::cos(track[split].Position.LatRadians())) * 0.00933069193 >
            meters ||
        most[1] > height) {
        KeepPlainly(track, a, split, meters, height, kept);
        KeepPlainly(track, split, b, meters, height, kept);
    } else {
        kept.push_back(end);
    }
}

const thr::CancelRequestedFunctor_t cNever;

}  // namespace

TEST(Track, IsAPlainListUnderAllEdits) {
    for (const auto handling : {SegmentHandling_t::KeepSegments, SegmentHandling_t::Default}) {
        Registry().mSegmentHandling.Set(handling);
        for (unsigned int seed = 1; seed <= 30; ++seed) {
            EditAtRandom(seed);
        }
    }
}

TEST(Track, HasChunksAndLinesOfAHundred) {
    Track_t track = TrackOf(Straight(250));
    EXPECT_EQ(track.PerformanceSegmentsCount(), 3u);
    // Neighbouring blocks share a point: 100 points, then 99 new ones, leave 51 for the third,
    // which with the repeated one has 52.
    EXPECT_EQ(track.TrackLine(800).at(0).at(2).points.size(), 52u);
    EXPECT_NEAR(track.TrackLine(20001).at(0).at(0).points.size(), 14, 1);
    EXPECT_THROW(track[250], base::except::OutOfRange_t);
    track.erase(track.begin() + 10, track.begin() + 60, false);
    // 200 points are left, and what was index 200 is now 150. It used to lie in the last chunk,
    // with 52 points; to find 100 here, the chunks must have been filled up again.
    EXPECT_EQ((track.begin() + 150).Chunk()->points.size(), 100u);

    const Points_t points = Straight(3);
    Track100to143_t old;
    old.segments = {{points[0], points[1]}, {points[1], points[2]}};
    EXPECT_TRUE(Track_t(old).equal(TrackOf(points)));
}

TEST(Track, SumsUpItsLegs) {
    Points_t points = Straight(250);
    points[120].NewSegment = true;
    points.back().Time = glo::Time_t(2480 + 1000);  // too slow to count as moving
    Track_t track = TrackOf(points);
    // 249 steps less the one across the gap are 248 legs of 100 metres. The last takes 1000
    // seconds, which leaves 247 legs of 10 seconds as moving time.
    EXPECT_NEAR(track.Distance(), 24800, 0.1);
    EXPECT_EQ(track.Stats().movingTime->Seconds(), 2470);
    EXPECT_EQ(track.Stats().stoppedTime->Seconds(), 1000);
    EXPECT_NEAR(track.Stats().maxGrade.GetValue(), 0.01, 1e-5);
    EXPECT_NEAR(track.Ascent().GetValue(), 248, 2);
    const auto stretch = track.Stats(track.begin() + 90, track.begin() + 231);
    EXPECT_EQ(stretch.pointCount, 141u);
    EXPECT_NEAR(stretch.distance, 13900, 0.1);

    DeviceTrackStats_t device;
    device.Distance = 7.0;
    track.DeviceStats(device);
    EXPECT_EQ(track.Stats().distance, 7);
    track.erase(track.begin(), track.begin() + 1, false);
    EXPECT_NEAR(track.Stats().distance, 24700, 0.1);

    TrackSegment_t square;
    for (const auto& corner : {At(0, 0), At(0, 100), At(100, 100), At(100, 0)}) {
        square.push_front(Trackpoint_t(corner));
    }
    EXPECT_NEAR(square.stats.Area(), 10000, 2);

    double ascent = 0;
    double descent = 0;
    EXPECT_TRUE(track.AscentDescent(track.begin() + 50, track.begin() + 101, ascent, descent));
    EXPECT_NEAR(ascent, 50, 2);
}

TEST(Track, AveragesItsSensors) {
    Points_t points = Straight(2);
    for (int i = 0; i < 2; ++i) {
        points[i].HeartRate = 100 + 20 * i;
        points[i].Cadence = 60 + 20 * i;
        points[i].Power = 200 + 40 * i;
        points[i].APressure = 1000 + 4.0 * i;
        points[i].BPressure = 900 + 4.0 * i;
    }
    TrackSegment_t pair(points[0]);
    pair.push_back(points[1]);
    // These averages are weighted: (3 * 100 + 120) / 4 is 105, and after RecalcStats (100 + 3 *
    // 120) / 4 is 115. The other four readings follow the second pattern, such as (60 + 3 * 80) /
    // 4 = 75.
    EXPECT_EQ(pair.stats.AverageHeartRate().GetValue(), 105);
    pair.RecalcStats();
    EXPECT_EQ(pair.stats.AverageHeartRate().GetValue(), 115);
    EXPECT_EQ(pair.stats.AverageCadence().GetValue(), 75);
    EXPECT_EQ(pair.stats.AveragePower().GetValue(), 230);
    EXPECT_EQ(pair.stats.AverageAmbientPressure().GetValue(), 1003);
    EXPECT_EQ(pair.stats.AverageBarometricPressure().GetValue(), 903);
}

TEST(Track, TrustsTheRecordedSpeedAndNoGradeOfAShortLeg) {
    Points_t points = Straight(3);
    // This recorded speed of 0 makes one of the full legs count as stopped, though its positions
    // say 10 metres per second. The last leg is too slow by itself: 2 metres in 10 seconds.
    points[1].Speed = 0.0;
    points.emplace_back(At(0, 202), glo::Time_t(30), 50.0);
    const auto stats = TrackOf(points).Stats();
    EXPECT_EQ(stats.movingTime->Seconds(), 10);
    EXPECT_EQ(stats.stoppedTime->Seconds(), 20);
    EXPECT_NEAR(stats.MovingSpeed().GetValue(), 20.2, 0.001);
    EXPECT_NEAR(stats.AverageSpeed().GetValue(), 202 / 30.0, 0.001);
    // The last leg climbs from 2 to 50 metres within 2 metres, but a leg that short gives no
    // grade, so the steepest is still 1 in 100.
    EXPECT_NEAR(stats.maxGrade.GetValue(), 0.01, 1e-5);
}

TEST(Track, TakesAllItsHeightsFromAMapOrNone) {
    // A lake, then land, then nothing.
    struct Map_t : HeightIntf_t {
        Track_t::Number_t Depth(const geo::Position_t& position) const override {
            return position.Lon() < At(0, 950).Lon() ? 3.0 : Track_t::Number_t();
        }
        Track_t::Number_t Elevation(const Trackpoint_t& point) const override {
            // Points 0 to 9 lie on the lake, 10 to 99 on land, and from 100 on the map knows
            // nothing. With `fails` set the exception comes only there, when other points may
            // already have been asked about, and the track has to be as before.
            const bool isBeyond = point.Position.Lon() > At(0, 9950).Lon();
            if (isBeyond && fails) {
                throw glo::Terminate_t(__FILE__, __LINE__);
            }
            return isBeyond ? Track_t::Number_t() : 900.0;
        }
        bool fails = true;
    } map;
    Points_t points = Straight(150);
    points[50].Depth = 1.0;
    Track_t track = TrackOf(points);
    EXPECT_THROW(track.SetTrackToMapElevation(map), glo::Terminate_t);
    ExpectHolds(track, points);

    map.fails = false;
    track.SetTrackToMapElevation(map);
    for (int i = 0; i < 100; ++i) {
        // Setting one height clears the other, so point 50 loses its own depth on land. Points
        // from 100 on keep their altitudes, which makes 100 the lowest one left.
        points[i].Depth = i < 10 ? 3.0 : Track_t::Number_t();
        points[i].Altitude = i < 10 ? Track_t::Number_t() : 900.0;
    }
    ExpectHolds(track, points);
    EXPECT_EQ(track.Stats().minAltitude.GetValue(), 100);
}

TEST(Track, EachCopyHasItsOwnFilter) {
    struct EveryOther_t : TrackFilter_t {
        bool Filter(Track_t& track, const Trackpoint_t& point, bool) override {
            if ((skips = !skips)) {
                return true;
            }
            track.push_back(point);
            return false;
        }
        std::unique_ptr<TrackFilterIntf_t> Clone() const override {
            return std::make_unique<EveryOther_t>(*this);
        }
        bool skips = false;
    };
    Track_t track;
    track.ChangeFilter(EveryOther_t());
    track.FilteredAppend({}, true);
    // The copy takes over `skips` as true and from here on has its own. With a shared filter the
    // track's next call would flip it, and the copy would end with one point instead of two.
    Track_t copy = track;
    track.FilteredAppend({}, true);
    copy.FilteredAppend({}, false);
    copy.InitFilter();
    copy.FilteredAppend({}, true);
    EXPECT_EQ(track.size(), 1u);
    EXPECT_EQ(copy.size(), 2u);
}

TEST(Track, TurnsItsAccelerationsAndEditsItsLinks) {
    Points_t points = Straight(101);
    points[99].Accelerations[5] = {1, 2, 3};
    Track_t track = TrackOf(points);
    track.RotateAccelerationValues180();
    const auto turned = track[99].Accelerations.at(5);
    EXPECT_EQ(std::tuple(turned.x, turned.y, turned.z), std::tuple(-1, 2, -3));

    track.Links(Links_t({L"a", L"b"}));
    // The result follows step by step: a b with itself added is a b a b, one removal of a leaves b
    // a b, and the first b becomes c. The track's own list is the argument, so its growth must not
    // disturb what is being added.
    track.AddLinks(track.Links());
    track.RemoveLinks(Links_t({L"a", L"x"}));
    track.ReplaceLink(L"b", L"c");
    std::wstring text;
    track.SearchStr(text);
    EXPECT_EQ(text, L"cab");
}

TEST(Track, GivesAPolylineForEachSegment) {
    Points_t points = Straight(250);
    points[0].NewSegment = points[120].NewSegment = true;
    const auto lines = LocationPolylines(TrackOf(points));
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines.front().size(), 120u);
    EXPECT_EQ(lines.back().size(), 130u);
    EXPECT_TRUE(LocationPolylines({}).empty());
}

TEST(Track, IsSearchedAcrossTheBordersOfChunks) {
    Track_t track = TrackOf(Straight(250));
    const geo::Circle_t beside{At(10, 9930), 2000};  // 19 metres
    Track_t::TrackSelection selection{};
    // Point 99 is about 32 metres away and outside the circle. What is hit is the line from 99 to
    // 100, 10 metres off, and its nearer end is returned.
    EXPECT_EQ(track.ClosestPoint(beside, &selection).Index(), 99);
    EXPECT_EQ(selection, Track_t::TrackSelection::LineStart);
    EXPECT_NEAR(track.ClosestLine(beside).second, 10, 0.01);
    EXPECT_TRUE(track.IntersectsWith(beside));
    EXPECT_FALSE(track.IntersectsWith({At(30, 9930), 2000}));
    geo::Position_t foot;
    Track_t::const_iterator point;
    double along = 0;
    EXPECT_TRUE(track.ClosestPosition(beside, foot, point, along));
    EXPECT_NEAR(point.Index() + along, 99.3, 0.001);
    EXPECT_EQ(track.ClosestPoint(At(0, 9970), glo::Time_t(992)).Index(), 100);
    // Ten metres beside a way to the north, at 60 degrees of latitude.
    const geo::Position_t north = geo::Position_t::FromDegrees(60, 0);
    const Track_t northward =
        TrackOf({Trackpoint_t(north, glo::Time_t(0)),
                 Trackpoint_t(geo::Position_t::FromDegrees(60.001, 0), glo::Time_t(10))});
    EXPECT_EQ(northward.ClosestPoint(geo::Position_t::FromDegrees(60, 0.00018), glo::Time_t(2)),
              northward.begin());
    EXPECT_NEAR(track.FindTimeIntoTrackByDistance(9950).GetValue().Seconds(), 995, 0.1);
    EXPECT_FALSE(track.FindTimeIntoTrackByDistance(25000).IsKnown());

    // Index 250 is the end and stands for offsets outside the track. The last moment, 2490, still
    // belongs to the leg from 248, with a share of 1.
    for (const auto& [seconds, index, share] : {std::tuple(990, 99, 0.0),
                                                {995, 99, 0.5},
                                                {2490, 248, 1.0},
                                                {2491, 250, 0.0},
                                                {-1, 250, 0.0}}) {
        Track_t::const_iterator after;
        float fraction = 0;
        track.PointsSurroundingTimeOffset(glo::TimeSpan_t(seconds), point, after, fraction);
        EXPECT_EQ(std::pair(point.Index(), double(fraction)),
                  std::pair(std::ptrdiff_t(index), share))
            << seconds;
    }
}

TEST(Track, IsInterpolated) {
    Points_t points = Straight(4);
    points[1].HeartRate = 100;
    points[2].HeartRate = 151;
    points[1].Accelerations[0] = {0, 0, 0};
    points[2].Accelerations[0] = {4, 0, 0};
    points[3].Position = At(200, 200);
    Track_t track = TrackOf(points);
    const auto state = InterpolatedTrackStats(track, track.begin() + 1, track.begin() + 2, 0.5,
                                              glo::TimeSpan_t(5));
    // Halfway along the leg from 1 to 2, heading, speed and grade lie between that leg and the
    // next: 90 and 0 degrees, 10 and 20 metres per second, 0.01 and 0.005. The heart rate of 125.5
    // is cut to 125.
    EXPECT_NEAR(state.Heading, 45, 0.01);
    EXPECT_NEAR(state.Speed.GetValue(), 15, 0.01);
    EXPECT_NEAR(state.Grade.GetValue(), 0.0075, 1e-5);
    EXPECT_NEAR(state.Distance.GetValue(), 100, 0.01);
    EXPECT_EQ(state.ElapsedTime.GetValue().Seconds(), 10);
    EXPECT_EQ(state.HeartRate.GetValue(), 125);
    EXPECT_EQ(state.Acceleration.GetValue().x, 2);
    EXPECT_LT(
        geo::Distance(InterpolatePositionFromElapsedTime(track, glo::TimeSpan_t(25)).GetValue(),
                      At(100, 200)),
        0.1);

    // The short way over the date line is 9 + 1 + 30 = 40 units, and half of it ends 10 past
    // gcMinLon. The time needs a double, as a float can't hold half a second at this size.
    track = TrackOf({Trackpoint_t({0, geo::gcMaxLon - 9}, glo::Time_t(2'000'000'001)),
                     Trackpoint_t({0, geo::gcMinLon + 30}, glo::Time_t(2'000'000'002))});
    const auto across = InterpolatedTrackStats(track, track.begin(), track.begin() + 1, 0.5, {});
    EXPECT_EQ(across.Position.Lon(), geo::gcMinLon + 10);
    EXPECT_EQ(across.Time.GetValue(), 2'000'000'001.5);
}

TEST(Track, IsSimplifiedAsByPlainRecursion) {
    for (unsigned int seed = 1; seed <= 6; ++seed) {
        Points_t points = RandomWalk(330, seed, {600'000'000, seed % 2 ? geo::gcMaxLon : 0});
        // The marked point lies close to the first chunk border. Both sides of the gap are
        // simplified apart, and points 0 to 5 lie before the range or on its start, so they stay.
        points[97 + seed].NewSegment = true;
        Track_t track = TrackOf(points);
        Points_t kept(points.begin(), points.begin() + 6);
        KeepPlainly(track, 5, 96 + seed, 4.0 * seed, 2, kept);
        kept.push_back(points[97 + seed]);
        KeepPlainly(track, 97 + seed, 329, 4.0 * seed, 2, kept);
        thr::Progress_t progress;
        track.DouglasFilter(track.begin() + 5, track.end() - 1, 4.0 * seed, 2.0, DBL_MAX, progress,
                            cNever);
        ExpectHolds(track, kept);
    }
}

TEST(Track, ThinningKeepsTurningPointsAndSegments) {
    thr::Progress_t progress;
    const auto thinned = [&](const std::vector<std::pair<double, double>>& places,
                             std::set<std::size_t> starts, auto&&... limits) {
        Points_t points;
        for (const auto& [north, east] : places) {
            points.emplace_back(At(north, east));
            points.back().NewSegment = starts.contains(points.size() - 1);
        }
        Track_t track = TrackOf(points);
        track.DouglasFilter(track.begin(), track.end() - 1, limits...);
        std::string left;
        for (const Trackpoint_t& point : track) {
            // Finds the first point at that place, so the last point of a round trip to the start
            // shows up as 0 again.
            const auto found = std::ranges::find(points, point.Position, &Trackpoint_t::Position);
            left += (point.NewSegment ? "|" : " ") + std::to_string(found - points.begin());
        }
        return left;
    };
    const auto to500m = [&](const auto& places, const std::set<std::size_t>& starts = {}) {
        return thinned(places, starts, 500.0, DBL_MAX, DBL_MAX, progress, cNever);
    };
    const auto toCount = [&](std::size_t count, const auto& places,
                             const std::set<std::size_t>& starts) {
        return thinned(places, starts, count, progress, cNever, 10.0);
    };
    using Places_t = std::vector<std::pair<double, double>>;
    // There and back, and a bit further back.
    EXPECT_EQ(to500m(Places_t{{0, 0}, {0, 3000}, {0, 6000}, {0, 3001}, {0, 1}}), " 0 2 4");
    // The turning point lies on the line through both ends but far outside the stretch between
    // them, so it survives only because the distance to the nearer end is what counts.
    EXPECT_EQ(to500m(Places_t{{0, 0}, {3000, 0}, {6000, 0}, {3001, 0}, {-1000, 0}}), " 0 2 4");
    EXPECT_EQ(to500m(Places_t{{0, 0}, {0, 400}, {0, 0}}), " 0 0");
    // Two walks on one meridian, a day apart.
    const Places_t walks = {{0, 0}, {500, 0}, {1100, 0}, {90000, 0}, {90500, 0}, {91100, 0}};
    EXPECT_EQ(to500m(walks, {3}), " 0 2|3 5");
    EXPECT_EQ(toCount(4, walks, {3}), " 0 2|3 5");
    // Four ends don't fit into three points, so the first walk shrinks to point 0 alone and the
    // mark comes right after it.
    EXPECT_EQ(toCount(3, walks, {3}).find('|'), 2u) << "no line leads across the gap";
    EXPECT_EQ(toCount(2, walks, {3}), " 0|5");
}

TEST(Track, ADevicesFiguresGoWithWhatTheyWereAbout) {
    const auto reported = [](const Points_t& points) {
        DeviceTrackStats_t device;
        device.Distance = 11000;
        device.Ascent = 300;
        device.Descent = device.MaxAscentRate = 20;
        device.MaxElevation = 900;
        device.Calories = 500;
        Track_t track = TrackOf(points);
        track.DeviceStats(device);
        return track;
    };
    Points_t bare = Straight(5);
    for (Trackpoint_t& point : bare) {
        point.Altitude = {};
    }
    for (const Points_t& points : {Straight(5), bare}) {
        Track_t track = reported(points);
        EXPECT_EQ(track.Ascent().GetValue(), 300);
        // Going the other way turns ascent into descent, so the reported climb figures no longer
        // hold, while distance and calories do.
        track.reverse();
        EXPECT_FALSE(track.Ascent().Equal(300));
        EXPECT_FALSE(track.DeviceStats().GetValue().MaxAscentRate.IsKnown());
        EXPECT_EQ(track.Stats().distance, 11000);
        EXPECT_EQ(track.DeviceStats().GetValue().Calories.GetValue(), 500u);

        Track_t other = reported(points);
        track.splice(track.end(), other, other.begin(), other.begin() + 3);
        EXPECT_FALSE(track.DeviceStats().IsKnown() || other.DeviceStats().IsKnown());
        EXPECT_NEAR(other.Distance(), 100, 1);

        Track_t moved = reported(points);
        moved.update(moved.begin(), points[1], true);
        EXPECT_NEAR(moved.Distance(), 300, 1);
        EXPECT_FALSE(moved.Ascent().Equal(300));
        Track_t cleared = reported(points);
        cleared.clear();
        EXPECT_EQ(cleared.Distance(), 0);
    }

    struct Map_t : HeightIntf_t {
        Track_t::Number_t Depth(const geo::Position_t&) const override { return {}; }
        Track_t::Number_t Elevation(const Trackpoint_t&) const override { return height; }
        Track_t::Number_t height;
    } map;
    Track_t track = reported(Straight(5));
    // This map knows no height and so changes nothing: the reported 900 stays. With 70 the heights
    // are replaced, and only the device's figures about height give way.
    track.SetTrackToMapElevation(map);
    EXPECT_EQ(track.Stats().maxAltitude.GetValue(), 900);
    map.height = 70.0;
    track.SetTrackToMapElevation(map);
    EXPECT_EQ(track.Stats().maxAltitude.GetValue(), 70);
    EXPECT_EQ(track.Stats().distance, 11000);
    EXPECT_FALSE(track.Ascent().Equal(300));
}

TEST(Track, WhatIsLeftWithoutAltitudesHasNoClimb) {
    Points_t points = Straight(200);
    for (int i = 100; i < 200; ++i) {
        points[i].Altitude = {};
    }
    const auto hasClimb = [](const Track_t& track) {
        return track.Ascent().IsKnown() || track.Descent().IsKnown();
    };
    Track_t cut = TrackOf(points);
    EXPECT_TRUE(hasClimb(cut));
    cut.erase(cut.begin(), cut.begin() + 100, true);
    EXPECT_FALSE(hasClimb(cut));

    Track_t split = TrackOf(points);
    EXPECT_TRUE(hasClimb(split));
    Track_t climb;
    climb.splice(climb.end(), split, split.begin(), split.begin() + 100);
    EXPECT_TRUE(hasClimb(climb));
    EXPECT_FALSE(hasClimb(split));

    struct Sea_t : HeightIntf_t {
        Track_t::Number_t Depth(const geo::Position_t&) const override { return 5.0; }
        Track_t::Number_t Elevation(const Trackpoint_t&) const override { return {}; }
    };
    climb.SetTrackToMapElevation(Sea_t());
    EXPECT_FALSE(hasClimb(climb));
}

TEST(Track, SimplifyingEndsAndMayBeCancelled) {
    Points_t points = RandomWalk(2000);
    // Start and end on one spot give a line without direction, and the infinite altitude gives
    // differences that are not finite. The thinning still has to come to an end.
    points.back().Position = points.front().Position;
    points[7].Altitude = HUGE_VAL;
    Track_t track = TrackOf(points);
    thr::Progress_t progress;
    track.DouglasFilter(track.begin(), track.end() - 1, 20, progress, cNever, -5);
    EXPECT_LE(track.size(), 20u);

    struct Impatient_t : thr::CancelRequestedFunctor_t {
        bool operator()() const override { return ++asked > 200; }
        mutable int asked = 0;
    };
    track = TrackOf(points);
    EXPECT_THROW(
        track.DouglasFilter(track.begin(), track.end() - 1, 20, progress, Impatient_t(), 10),
        glo::Terminate_t);
    // Cancelling may leave some points thinned out already, so the track is compared with a list
    // of what it holds now: its chunks must still keep their rules.
    Points_t left(track.begin(), track.end());
    EXPECT_LT(left.size(), points.size());
    ExpectHolds(track, left);
}
