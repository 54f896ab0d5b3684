// A track and a route beside plain models of them, through long random series of edits. After each
// step all that the library tells of them agrees with the model.
#include <cmath>
#include <numbers>
#include <numeric>
#include <random>

#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "FITEX/reader.h"
#include "FITEX/writer.h"
#include "GPXEX/gpx_file.h"
#include "THR/cancel.h"
#include "UDB/database/database_file.h"
#include "UDB/database/route_queries.h"
#include "UDB/database/testing.h"
#include "UDB/routes/route_geometry.h"
#include "UDB/routes/route_stats.h"
#include "base/chrono.h"

namespace {

using namespace udb::testing;

// ----- Geometry by vectors from the earth's centre, in earth's radii.

constexpr double cRadius = 6'378'137;  // metres

// A position becomes a vector of length 1, so that angles and distances follow from products, with
// no special case at the poles or the date line.
struct Vector_t {
    explicit Vector_t(const geo::Position_t& position) {
        // Positions count in units of which 2^31 make 180 degrees. A latitude of 2^30 thus gives
        // pi / 2, the north pole, and the vector (0, 0, 1) but for rounding.
        const double latitude = position.Lat() * std::numbers::pi / 0x1p31;
        const double longitude = position.Lon() * std::numbers::pi / 0x1p31;
        x = std::cos(latitude) * std::cos(longitude);
        y = std::cos(latitude) * std::sin(longitude);
        z = std::sin(latitude);
    }
    Vector_t(double east, double north, double up) : x(east), y(north), z(up) {}

    double Dot(const Vector_t& other) const { return x * other.x + y * other.y + z * other.z; }
    // At right angles to both vectors. Its length is the sine of the angle between two unit
    // vectors, so it is zero for equal or opposite places.
    Vector_t Cross(const Vector_t& o) const {
        return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x};
    }
    double Length() const { return std::hypot(x, y, z); }

    double x;
    double y;
    double z;
};

// Half the straight line through the earth is the sine of half the angle. For a quarter of the
// equator the line is 1.41421, the arcsine of its half pi / 4, and the result about 10,018,754 m.
// The arccosine of Dot would lose its digits at a few metres.
double Meters(const geo::Position_t& a, const geo::Position_t& b) {
    const Vector_t from(a);
    const Vector_t to(b);
    return 2 * cRadius * std::asin(std::hypot(to.x - from.x, to.y - from.y, to.z - from.z) / 2);
}

// Distance to the nearest place on the great circle arc between a and b, not on the whole circle.
double MetersToLeg(const geo::Position_t& place, const geo::Position_t& a,
                   const geo::Position_t& b) {
    const Vector_t from(a);
    const Vector_t to(b);
    const Vector_t here(place);
    // The normal of the plane through both ends and the earth's centre. Crossed with each end it
    // gives a direction along the leg towards the other end, and a place beside the leg lies ahead
    // in both. If a and b are equal the normal is zero, and the distance to the ends is taken,
    // which avoids a division by zero.
    const Vector_t normal = from.Cross(to);
    const bool isBeside =
        normal.Length() > 0 && normal.Cross(from).Dot(here) > 0 && to.Cross(normal).Dot(here) > 0;
    // The part of here along the unit normal is the sine of the angle to the circle. For a leg on
    // the equator from 0 to 90 degrees and a place at 30 north, 45 east it is 0.5, so 30 degrees
    // or about 3,339,585 m.
    return isBeside ? cRadius * std::asin(std::abs(normal.Dot(here)) / normal.Length())
                    : std::min(Meters(place, a), Meters(place, b));
}

// ----- The model of a track.

struct Point_t {
    geo::Position_t position;
    long seconds = 0;
    double altitude = 0;
};
using Segment_t = std::vector<Point_t>;

// Segments are lists of their own here, where the library marks the point that begins one. Between
// steps none of them is empty.
struct TrackModel_t {
    std::size_t Size() const {
        return std::accumulate(segments.begin(), segments.end(), std::size_t{},
                               [](auto sum, auto& segment) { return sum + segment.size(); });
    }

    // Calls visit(from, to) for each way that was recorded.
    template <typename Visitor>
    void ForEachLeg(Visitor visit) const {
        for (const Segment_t& segment : segments) {
            // Starts at the second point, so a segment of one point has no leg, and the gap
            // between two segments is not visited.
            for (std::size_t at = 1; at < segment.size(); ++at) {
                visit(segment[at - 1], segment[at]);
            }
        }
    }

    // What remains of each segment stays one.
    TrackModel_t TakeOut(std::size_t first, std::size_t last) {
        // The limits count points through all segments, and last is not included. With segments of
        // 3 and 4 points, 2 to 5 takes the last point of the first and two of the second.
        TrackModel_t taken;
        std::size_t index = 0;
        for (Segment_t& segment : segments) {
            const auto bound = [&](std::size_t limit) {
                // A limit outside this segment is moved to its nearer end, so a segment before or
                // after the range gives an empty piece. In the example the second segment has
                // index 3: 2 becomes 3 and so offset 0, 5 becomes offset 2.
                return segment.begin() + (std::clamp(limit, index, index + segment.size()) - index);
            };
            const auto from = bound(first);
            const auto to = bound(last);
            // Move on just after both bounds are known, since bound reads index by reference. The
            // copy below comes before the erase, which makes the iterators invalid.
            index += segment.size();
            taken.segments.emplace_back(from, to);
            segment.erase(from, to);
        }
        // Pieces can be empty on either side. A track has no point to mark for an empty segment,
        // so the number of segments would no longer agree.
        taken.DropEmpty();
        DropEmpty();
        return taken;
    }

    void DropEmpty() {
        std::erase_if(segments, [](const Segment_t& segment) { return segment.empty(); });
    }

    std::vector<Segment_t> segments;
};

udb::Track_t TrackOf(const TrackModel_t& model, bool hasTimes) {
    udb::Track_t track;
    for (const Segment_t& segment : model.segments) {
        bool isFirst = true;
        for (const Point_t& each : segment) {
            udb::Trackpoint_t point(each.position, {}, each.altitude);
            if (hasTimes) {
                point.Time = glo::Time_t(each.seconds);
            }
            // True for the first point of each segment and false from then on.
            point.NewSegment = std::exchange(isFirst, false);
            track.push_back(point);
        }
    }
    return track;
}

// ----- A database that holds one track or route, and what may happen to it.

template <typename Model>
class Run_t : public TestFolder_t, public ::testing::WithParamInterface<int> {
protected:
    // A subclass compares its database with mModel here. In TakeAnyStep it does one random change
    // to both and returns a word for it, which goes into the history.
    virtual void ExpectAgrees() = 0;
    virtual std::string TakeAnyStep() = 0;

    // The first check covers the database as it was built. After a failure no more steps follow,
    // and the trace lists those that led there. The seed is the test parameter, so a run can be
    // repeated.
    void Run() {
        ExpectAgrees();
        std::string history;
        for (int round = 0; round < 60 && !HasFailure(); ++round) {
            history += TakeAnyStep();
            SCOPED_TRACE(history);
            ExpectAgrees();
        }
    }

    // From 0 to limit - 1. The limit must not be 0, and callers that want the limit included add
    // one.
    std::size_t Below(std::size_t limit) { return mRandom() % limit; }

    // So many metres each way, or less.
    geo::Position_t Near(const geo::Position_t& place, int meters) {
        // For 70 metres it draws -70 to 69. The cast to int comes before the subtraction, which
        // would wrap round in unsigned numbers. Dividing by the cosine keeps the metres the same
        // to the east, where a degree is shorter: at 60 degrees the step in longitude doubles.
        const auto step = [&](double cosine) {
            return static_cast<int>((static_cast<int>(Below(2 * meters)) - meters) /
                                    geo::gcMetersPerSemicircle / cosine);
        };
        const int north = step(1);
        return {place.Lat() + north, geo::East(place.Lon(), step(std::cos(mHome.LatRadians())))};
    }

    // Recording starts with a filled database, so an undo cannot go back behind this point. mModel
    // must agree with the database already, as it becomes the first entry of mPast.
    void Open(std::unique_ptr<udb::Database_t> database) {
        mUndo.clear();
        mDatabase = std::move(database);
        mDatabase->record_to(&mUndo);
        mPast = {mModel};
    }

    // Change mModel before this call: the copy made here is what UndoSome returns to.
    void Complete() {
        mDatabase->transaction_complete();
        mPast.push_back(mModel);
    }

    std::string UndoSome() {
        // From no transaction up to all of them. Open puts one model into mPast in advance, so
        // back() still exists after a full undo.
        for (std::size_t steps = Below(mUndo.TransactionCount() + 1); steps > 0; --steps) {
            const udb::Database_t::Saver_t saver(*mDatabase);
            // The playback makes changes of its own. They are recorded to mRedo, not to the
            // journal that is being read.
            mDatabase->record_to(&mRedo);
            mDatabase->playback_from(mUndo);
            mPast.pop_back();
        }
        // Nothing plays mRedo back, so what it gathered is dropped.
        mRedo.clear();
        mModel = mPast.back();
        return " undo";
    }

    // With two folders a save goes sometimes over the files the database was opened from and
    // sometimes elsewhere. Half of the time the same object is used on with its undo journal,
    // otherwise the saved one is opened and the history starts afresh.
    std::string Save() {
        const std::wstring folder = mFolder + (Below(2) == 0 ? L"here/" : L"there/");
        plat::fs::CreateFolders(Narrow(folder));
        udb::SaveDatabase(*mDatabase, folder + L"data");
        if (Below(2) == 0) {
            return " save";
        }
        Open(udb::OpenDatabase(folder + L"data"));
        return " reopen";
    }

    // mModel is left as it is, so a caller must first change in it what does not come back the
    // same from GPX.
    std::string ThroughGpx() {
        const thr::CancelRequestedFunctor_t never;
        gpxex::WriteDocument(mFolder + L"t.gpx", *mDatabase, never,
                             gpxex::WriteExtensionMode_t::Both, true, true);
        auto read = std::make_unique<udb::Database_t>();
        gpxex::ReadDatabaseFromDocument(mFolder + L"t.gpx", never, *read);
        Open(std::move(read));
        return " GPX";
    }

    static geo::Position_t Home() {
        static constexpr double cLatitudes[] = {0, 47, -33, 60, 70, 84, -88};
        // The longitudes are 0, 89.9999 and 179.9998. The last is so close to the date line that
        // points near it fall on both sides. Seed 5, for instance, is at 84 degrees north and
        // 179.9998 east.
        return At(cLatitudes[GetParam() % std::size(cLatitudes)], GetParam() % 3 * 89.9999);
    }

    std::mt19937 mRandom{static_cast<unsigned int>(GetParam())};
    const geo::Position_t mHome = Home();
    Model mModel;
    std::vector<Model> mPast;  // after each transaction, and before the first
    std::unique_ptr<udb::Database_t> mDatabase;
    jnl::Journal_t mUndo;
    jnl::Journal_t mRedo;
};

// ----- Tracks.

class TrackRun : public Run_t<TrackModel_t> {
protected:
    TrackRun() {
        for (int count = 3; count > 0; --count) {
            mModel.segments.push_back(Walk());
        }
        OpenWith(TrackOf(mModel, mHasTimes));
    }

    // Leaves mModel alone. Whoever calls it must have brought the model in line with the track,
    // because Open copies it into mPast.
    void OpenWith(const udb::Track_t& track) {
        auto database = std::make_unique<udb::Database_t>();
        database->trk_insert(Trk(L"Walk"), track);
        Open(std::move(database));
    }

    Segment_t Walk() {
        // One walk in four may have up to 250 points, the others up to 30, and none is empty.
        Segment_t walk(1 + Below(Below(4) == 0 ? 250 : 30));
        Point_t point{Near(mHome, 3000), 1'600'000'000 + static_cast<long>(Below(10'000'000)),
                      static_cast<double>(Below(2000))};
        // Each point takes the current state before that moves on by less than about 100 metres, 1
        // to 60 seconds and -4 to 4 in altitude. Time grows within a walk, but the next walk may
        // begin earlier.
        for (Point_t& each : walk) {
            each = point;
            point.position = Near(point.position, 70);
            point.seconds += 1 + static_cast<long>(Below(60));
            point.altitude += static_cast<double>(Below(9)) - 4;
        }
        return walk;
    }

    // Refers into the current database, so do not keep it across a step that changes or replaces
    // that. Edit works on a copy.
    const udb::Track_t& Track() const { return mDatabase->trk_begin()->second; }

    // ----- Comparing. The summary comes first, as long as the points are in their file.

    void ExpectAgrees() override {
        double meters = 0;
        double climb = 0;
        long seconds = 0;
        long moving = 0;
        mModel.ForEachLeg([&](const Point_t& from, const Point_t& to) {
            const double leg = Meters(from.position, to.position);
            // A reversed track keeps its times, which then run backwards.
            const long time = std::abs(to.seconds - from.seconds);
            meters += leg;
            climb += std::max(to.altitude - from.altitude, 0.0);
            seconds += time;
            // Time counts as moving from 0.25 metres a second: 10 metres in 40 seconds count, in
            // 41 seconds they do not.
            moving += leg >= 0.25 * static_cast<double>(time) ? time : 0;
        });
        // A track made straight from the model gives the expected value where this test has no
        // plain formula, as for the smoothed ascent.
        const udb::Track_t fresh = TrackOf(mModel, mHasTimes);
        EXPECT_NEAR(Track().Distance(), meters, 0.01);
        EXPECT_EQ(Track().TotalTime().IsKnown(), mHasTimes);
        EXPECT_NEAR(Track().Ascent().GetValue(), fresh.Ascent().GetValue(), 0.01);
        if (mHasTimes) {
            EXPECT_EQ(Track().TotalTime().GetValue().Seconds(), seconds);
            EXPECT_EQ(Track().Stats().movingTime->Seconds(), moving);
        } else {  // with times the altitudes are smoothed
            EXPECT_NEAR(Track().Ascent().GetValue(), climb, 0.01);
        }
        EXPECT_NEAR(Track().Stats().distance, meters, 0.01);
        EXPECT_TRUE(Track().equal(fresh));
        EXPECT_EQ(Track().TrackLine().size(), mModel.segments.size());
        ExpectFindsPlaces();
    }

    // Searches around random places with a circle that just misses the track and one that just
    // reaches it. The nearest distance comes from trying each leg of the model.
    void ExpectFindsPlaces() {
        for (int count = 5; count > 0; --count) {
            const geo::Position_t centre = Walk().front().position;
            double nearest = 1e9;
            for (const Segment_t& segment : mModel.segments) {
                for (std::size_t at = 0; at < segment.size(); ++at) {
                    // The first point is paired with itself, so a segment of a single point can be
                    // found too.
                    nearest = std::min(nearest, MetersToLeg(centre, segment[at - (at > 0)].position,
                                                            segment[at].position));
                }
            }
            // Room for small differences between the two ways to calculate: for 100 metres it is
            // 2.05, so 97.95 must find nothing and 102.05 must find the track. Close to the track
            // the smaller radius becomes 0.
            const double margin = 0.05 + nearest / 50;
            for (const double radius : {std::max(nearest - margin, 0.0), nearest + margin}) {
                geo::Position_t place;
                udb::Track_t::const_iterator point;
                double fraction = 0;
                const geo::Circle_t circle = Circle(centre, radius);
                const bool isFound = Track().ClosestPosition(circle, place, point, fraction);
                EXPECT_EQ(isFound, radius > nearest) << nearest << " metres away";
                EXPECT_EQ(Track().IntersectsWith(circle), radius > nearest)
                    << nearest << " metres away";
                if (isFound) {
                    EXPECT_NEAR(Meters(centre, place), nearest, 0.1 + nearest / 1000);
                }
            }
        }
    }

    // ----- The steps.

    std::string Edit() {
        udb::Track_t track = Track();
        // The braces matter: for a list minmax returns copies, while for two temporaries it would
        // return references that are dead at once.
        const auto [first, last] = std::minmax({Below(track.size() + 1), Below(track.size() + 1)});
        switch (Below(5)) {
            case 0:  // cut
                // Less than half may go, at most 4 of 10 points, so the track never gets empty.
                // Other steps rely on that when they take the last segment or draw a point.
                if (last - first < track.size() / 2) {
                    mModel.TakeOut(first, last);
                    // The last argument is drawn by chance, and the model expects the same points
                    // either way.
                    track.erase(track.begin() + first, track.begin() + last, Below(2) == 0);
                }
                break;
            case 1: {  // join
                // Two walks, so that the joined part has a boundary between segments inside it.
                TrackModel_t added{{Walk(), Walk()}};
                udb::Track_t other = TrackOf(added, mHasTimes);
                track.splice(track.end(), other, other.begin(), other.end());
                // The first point of a track has no mark, so it goes on where the other ends.
                Segment_t& open = mModel.segments.back();
                open.insert(open.end(), added.segments[0].begin(), added.segments[0].end());
                mModel.segments.push_back(added.segments[1]);
                break;
            }
            case 2:
                track.reverse();
                // The segments change their order and so do the points in each, but the times stay
                // with their points.
                std::ranges::reverse(mModel.segments);
                for (Segment_t& segment : mModel.segments) {
                    std::ranges::reverse(segment);
                }
                break;
            case 3: {  // record on
                const TrackModel_t added{{Walk()}};
                for (udb::Trackpoint_t point : TrackOf(added, mHasTimes)) {
                    // True for the first added point alone, as the model still has its old size.
                    // It must therefore grow after this loop.
                    point.NewSegment = track.size() == mModel.Size();
                    track.push_back(point);
                }
                mModel.segments.push_back(added.segments[0]);
                break;
            }
            default:  // move a point
                // The index may be one past the last point, and then nothing moves.
                if (first < track.size()) {
                    const auto where = track.begin() + first;
                    udb::Trackpoint_t point = *where;
                    point.Position = Walk().front().position;
                    track.update(where, point, Below(2) == 0);
                    std::size_t index = first;
                    auto segment = mModel.segments.begin();
                    // Turns the index in the track into one in a segment. With segments of 3 and 4
                    // points, 5 becomes point 2 of the second.
                    for (; index >= segment->size(); ++segment) {
                        index -= segment->size();
                    }
                    (*segment)[index].position = point.Position;
                }
        }
        // Reached by edits that changed nothing as well, so each call of Edit completes a
        // transaction and adds a model.
        mDatabase->trk_update(Trk(L"Walk"), track);
        Complete();
        return " edit";
    }

    // It has no segments.
    std::string ThroughFit() {
        fitex::FitWriter_t writer(mFolder + L"t.fit", true);
        Segment_t all;
        for (const Segment_t& segment : mModel.segments) {
            for (const Point_t& point : segment) {
                // Joined into one segment, so the former gaps become legs that count for distance
                // and time.
                all.push_back(point);
                fit::RecordMesg message;
                if (mHasTimes) {
                    message.SetFieldFLOAT32Value(
                        fit::Timestamp, base::chrono::StandardToGpsEpoch(double(point.seconds)));
                }
                message.SetFieldSINT32Value(fit::record::PositionLat, point.position.Lat());
                message.SetFieldSINT32Value(fit::record::PositionLong, point.position.Lon());
                message.SetFieldFLOAT32Value(fit::record::Altitude, point.altitude);
                writer.AppendMessage(message);
            }
        }
        // The file must be complete before it is read below, and the model changed before OpenWith
        // copies it.
        writer.Complete();
        mModel.segments = {all};
        udb::Database_t read;
        fitex::ReadFitFiles_t().ReadRecordFitFile(mFolder + L"t.fit", read);
        OpenWith(read.trk_begin()->second);
        return " FIT";
    }

    // Checks the figures both on the adventure in memory and on the one read back from its bundle,
    // then goes on with the track of the latter.
    std::string ThroughAnAdventure() {
        adv::Adventure_t made(Trk(L"Walk"), Track(), L"", "model");
        made.Title(L"An outing");
        made.TransactionComplete();
        made.Write();
        const adv::Adventure_t read(adv::RoutalisAdventureBundlePath("model"));
        // Without as_const the two pointers would differ in type, and the list could not be
        // deduced.
        for (const adv::Adventure_t* adventure : {&std::as_const(made), &read}) {
            EXPECT_NEAR(adventure->Length(), Track().Distance(), 1);
            EXPECT_EQ(adventure->Duration(), Track().TotalTime());
            EXPECT_NEAR(adventure->Ascent().GetValue(), Track().Ascent().GetValue(), 0.01);
        }
        // The adventure ends with this method, so the new database is given a duplicate of its
        // track.
        OpenWith(udb::Duplicated(*read.MainTrack()));
        return " adventure";
    }

    std::string TakeAnyStep() override {
        // Half of the steps are edits, and two in ten are saves.
        switch (Below(10)) {
            case 0:
                return UndoSome();
            case 1:
            case 2:
                return Save();
            case 3:
                return ThroughGpx();
            case 4:
                return ThroughFit();
            case 5:
                return ThroughAnAdventure();
            default:
                return Edit();
        }
    }

    // Seeds that are 7 apart share a latitude but differ here, so each latitude is tried with
    // times and without.
    const bool mHasTimes = GetParam() % 2 == 0;
};

// ----- Routes.

struct Via_t {
    // Index into mPlaces, and as text the name of the waypoint. The same one may occur several
    // times in a route.
    int waypoint = 0;
    long layover = 0;
    long stop = 0;  // a layover that came by GPX. It gives way to the next one that is fixed
};

// The waypoints stay where they are, so the model is just the list of vias. A route starts with
// three and never falls below two.
class RouteRun : public Run_t<std::vector<Via_t>> {
protected:
    static constexpr int cWaypoints = 9;

    RouteRun() {
        auto database = std::make_unique<udb::Database_t>();
        for (int number = 0; number < cWaypoints; ++number) {
            mPlaces.push_back(Near(mHome, 3000));
            database->wpt_insert(KeyOf(number), udb::Waypoint_t(mPlaces.back()));
        }
        mModel = {{0}, {1}, {2}};
        udb::RouteId_t key = Rte(L"Trip");
        database->rte_insert(key, RouteThrough(*database, {L"0", L"1", L"2"}));
        Open(std::move(database));
    }

    static udb::WaypointId_t KeyOf(int number) { return Wpt(std::to_wstring(number)); }
    udb::Path_t Leg(const Via_t& from, const Via_t& to) const {
        return {mPlaces[from.waypoint], mPlaces[to.waypoint]};
    }

    void ExpectAgrees() override {
        udb::Route_t route = mDatabase->rte_begin()->second;
        double meters = 0;
        double seconds = 0;
        std::string names;
        for (std::size_t at = 0; at < mModel.size(); ++at) {
            names += (at > 0 ? "," : "") + std::to_string(mModel[at].waypoint);
            // A stop that came by GPX counts just if no via from here to the end has a fixed
            // layover. With stops of 0, 50 and 70 and a layover of 100 fixed at the second via,
            // the total is 0 + 100 + 70.
            const bool givesWay = std::any_of(mModel.begin() + at, mModel.end(),
                                              [](const Via_t& via) { return via.layover > 0; });
            seconds += static_cast<double>(givesWay ? mModel[at].layover : mModel[at].stop);
            // The first via is measured against itself and adds 0.
            meters += Meters(mPlaces[mModel[at - (at > 0)].waypoint], mPlaces[mModel[at].waypoint]);
        }
        EXPECT_EQ(NamesIn(route.Vias()), names);
        EXPECT_NEAR(udb::Length(route), meters, 0.01);
        EXPECT_EQ(udb::TotalTime(route).GetValue().Seconds(), seconds);
        for (int count = 5; count > 0; --count) {
            // The waypoints were placed with a limit of 3000, so some of these centres lie outside
            // the route.
            ExpectFinds(route, Near(mHome, 4000));
        }
    }

    void ExpectFinds(udb::Route_t& route, const geo::Position_t& centre) {
        double nearest = Meters(centre, mPlaces[mModel[0].waypoint]);
        for (std::size_t at = 1; at < mModel.size(); ++at) {
            nearest = std::min(nearest, MetersToLeg(centre, mPlaces[mModel[at - 1].waypoint],
                                                    mPlaces[mModel[at].waypoint]));
        }
        const double margin = 0.05 + nearest / 50;
        for (const double radius : {std::max(nearest - margin, 0.0), nearest + margin}) {
            geo::Position_t place;
            udb::Route_t::iterator point;
            geo::Polyline_t::const_iterator next;
            const bool isFound = udb::ProjectedPosition(Circle(centre, radius),
                                                        udb::DatabaseWaypointPosition_t(*mDatabase),
                                                        route, place, point, next);
            EXPECT_EQ(isFound, radius > nearest) << nearest << " metres away";
            if (isFound) {
                EXPECT_NEAR(Meters(centre, place), nearest, 0.1 + nearest / 1000);
            }
        }
    }

    std::string Edit() {
        udb::Route_t route = mDatabase->rte_begin()->second;
        // May be one past the last via, which is a valid place to insert but not to erase or to
        // give a layover.
        const std::size_t at = Below(mModel.size() + 1);
        const auto where = mModel.begin() + at;
        const bool isInside = at > 0 && at < mModel.size();
        const int kind = static_cast<int>(Below(6));
        if (kind == 0) {
            route.reverse();
            std::ranges::reverse(mModel);
            // Turning the route round drops the fixed layovers, while a stop from GPX stays with
            // its via.
            std::ranges::for_each(mModel, [](Via_t& via) { via.layover = 0; });
        } else if (kind < 3 && mModel.size() > 2 && at < mModel.size()) {
            // A new leg closes the gap just when there is a via on both sides. At either end the
            // path is empty. It is made from the neighbours in the model, so the model is changed
            // afterwards.
            const bool hasBoth = isInside && at + 1 < mModel.size();
            route.erase(route.Via(at), route.Via(at + 1),
                        hasBoth ? Leg(where[-1], where[1]) : udb::Path_t());
            mModel.erase(where);
        } else if (kind == 3 && at < mModel.size()) {
            where->layover = static_cast<long>(Below(9999)) + 1;
            // At least 1, since a layover above 0 is how the model knows that it was fixed.
            route.Via(at)->layover = glo::TimeSpan_t(static_cast<double>(where->layover));
            route.UpdateViaTimesToEnd(route.Via(at));
        } else {
            // Also the way out for an edit that does not fit, such as an erase with two vias left,
            // so there is a change each time.
            const Via_t added{static_cast<int>(Below(cWaypoints))};
            // The via carries the leg to the one after it, and insert gets the leg from the one
            // before. Each is empty where there is no such neighbour.
            udb::RouteWaypoint_t via(KeyOf(added.waypoint),
                                     at < mModel.size() ? Leg(added, *where) : udb::Path_t());
            route.insert(route.Via(at), via, at > 0 ? Leg(where[-1], added) : udb::Path_t(), true);
            mModel.insert(where, added);
        }
        // Whichever via is first now has no stop in the model, even if it had one further down the
        // route.
        mModel.front().stop = 0;
        udb::RouteId_t key = Rte(L"Trip");
        mDatabase->rte_update(key, route);
        Complete();
        return " edit";
    }

    std::string TakeAnyStep() override {
        switch (Below(8)) {
            case 0:
                return UndoSome();
            case 1:
                return Save();
            case 2:
                // GPX brings a fixed layover back as a stop, and a via without one keeps the stop
                // it had. This must precede ThroughGpx, which stores the model as the start of the
                // new history.
                std::ranges::for_each(mModel, [](Via_t& via) {
                    via = {via.waypoint, 0, via.layover > 0 ? via.layover : via.stop};
                });
                mModel.front().stop = 0;
                return ThroughGpx();
            default:
                return Edit();
        }
    }

    // By waypoint number. Filled in the constructor and not changed after that.
    std::vector<geo::Position_t> mPlaces;
};

}  // namespace

TEST_P(TrackRun, AgreesWithAPlainModel) {
    Run();
}

TEST_P(RouteRun, AgreesWithAPlainModel) {
    Run();
}

// Seeds 0 to 13, which is twice through the seven latitudes of Home.
INSTANTIATE_TEST_SUITE_P(Seeds, TrackRun, ::testing::Range(0, 14));
INSTANTIATE_TEST_SUITE_P(Seeds, RouteRun, ::testing::Range(0, 14));
