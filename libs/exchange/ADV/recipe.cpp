/*
 * Turns the user's tracks into candidates for an adventure and rates them. PossibleAdventures()
 * gives each track a small database of its own with the waypoints beside it, and puts the recipes
 * in a set that is ordered by score. The score comes from DatabaseScore(), which adds a part for
 * the waypoints and a part for the main track, each cut off at 50. A recipe remembers its score
 * for comparisons, so changes must go through Database() or MainTrackId(), which drop it.
 */
#include "ADV/recipe.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ADV/impl/text.h"
#include "GEO/places_within.h"
#include "base/chrono.h"
#include "measurement/units.h"

namespace adv {

namespace {

using Type_t = udb::WaypointType_t;

constexpr geo::Semidiff_t cNearTheTrack = 10717;  // about 100 metres
constexpr std::uint32_t cBestPartScore = 50;

const udb::Track_t* FindTrack(const udb::Database_t& database, const udb::TrackId_t& key) {
    const auto found = database.trk_find(key);
    return found == database.trk_end() ? nullptr : &found->second;
}

void AddWaypointsNear(const udb::Track_t& track, const udb::Database_t& source,
                      udb::Database_t& target) {
    // The box is a rough first choice, and the circle below decides. On a square walk with sides
    // of 500 metres, a waypoint at the centre is in the box but 250 metres from the track, so it
    // isn't taken.
    const geo::Box_t box = geo::PlacesWithin(cNearTheTrack, track.BoundingBox());
    if (box.empty()) {
        return;
    }
    for (const udb::WaypointId_t& key : source.wpt_find(box, udb::Filter_t())) {
        // The key comes from this same database, so the result needs no check.
        const udb::Waypoint_t& waypoint = source.wpt_find(key)->second;
        if (!key.Type().IsRouteOnly() &&
            track.IntersectsWith(geo::Circle_t(waypoint.Position(), cNearTheTrack))) {
            target.wpt_insert(key, waypoint);
        }
    }
}

// Far enough, and not only round the block.
bool GoesSomewhere(const udb::Track_t& track) {
    // Laps round a block of 90 by 90 metres cover 8100 square metres and don't count, however long
    // they get.
    constexpr double cShortWalk = 1700;   // metres
    constexpr double cSmallArea = 10000;  // square metres
    const geo::Box_t& box = track.BoundingBox();
    const auto meters = [](std::uint32_t side) { return side * geo::gcMetersPerSemicircle; };
    return track.Distance() > cShortWalk && !box.empty() &&
           meters(box.Width()) * meters(box.Height()) > cSmallArea;
}

std::uint32_t DurationScore(const glo::Optional_t<glo::TimeSpan_t>& duration) {
    // Longest first, because the first row that fits wins. The limits themselves don't count: 60
    // minutes give 20, while 64 minutes give 30. An unknown duration gives 0.
    constexpr struct {
        double minutes;
        std::uint32_t score;
    } cLongerThan[] = {{60, 30}, {30, 20}, {15, 5}};
    for (const auto& [minutes, score] : cLongerThan) {
        if (duration.IsKnown() &&
            duration.GetValue().Seconds() > minutes * glo::TimeSpan_t::mcSecondsPerMinute) {
            return score;
        }
    }
    return 0;
}

// The parts add up to 60 at most (10 + 10 + 30 + 5 + 5), so DatabaseScore() has to cut the sum to
// 50.
std::uint32_t TrackScore(const udb::Track_t& track) {
    return (GoesSomewhere(track) ? 10 : 0) + (track.ContainsAnyAltitudeInfo() ? 10 : 0) +
           DurationScore(track.TotalTime()) + (track.Links().empty() ? 0 : 5) +
           (track.Description().empty() ? 0 : 5);
}

std::uint32_t WaypointScore(Type_t::Type_t type, bool& hasPhoto) {
    switch (type) {
        case Type_t::Photo:
            // exchange() gives the old value and sets the flag, so the first photo counts 10 and
            // later ones 3 each. The flag must live through one whole count: three photos and a
            // video give 10 + 3 + 3 + 11 = 27.
            return std::exchange(hasPhoto, true) ? 3 : 10;
        case Type_t::Annotation:
            return 2;
        case Type_t::Video:
            return 11;
        case Type_t::Geocache:
            return 5;
        default:
            return 1;
    }
}

// The synopsis lists the kinds in this order. A type that isn't here, such as a map point, is left
// out of the text but still scores 1.
constexpr struct {
    Type_t::Type_t type;
    const char* one;
    const char* several;
} cCountedKinds[] = {
    {Type_t::Photo, "IDS_ADV_PHOTO", "IDS_ADV_PHOTOS"},
    {Type_t::Video, "IDS_ADV_VIDEO", "IDS_ADV_VIDEOS"},
    {Type_t::Annotation, "IDS_ADV_ANNOTATION", "IDS_ADV_ANNOTATIONS"},
    {Type_t::Geocache, "IDS_ADV_GEOCACHE", "IDS_ADV_GEOCACHES"},
    {Type_t::User, "IDS_ADV_WAYPOINT", "IDS_ADV_WAYPOINTS"},
};

}  // namespace

AdventureRecipe_t::AdventureRecipe_t(const udb::Database_t& source,
                                     const udb::TrackId_t& mainTrackId)
    : mDatabase(std::make_unique<udb::Database_t>(source)) {
    // The copy of the database must be there first, as this looks up the device's name in it.
    MainTrackId(mainTrackId);
}

// The score is left out, so the copy works out its own when it is first compared. The reference
// count starts anew, as it belongs to the object and not to its data.
AdventureRecipe_t::AdventureRecipe_t(const AdventureRecipe_t& other)
    : glo::RefCounter_t(),
      mDatabase(std::make_unique<udb::Database_t>(*other.mDatabase)),
      mMainTrackId(other.mMainTrackId),
      mDeviceName(other.mDeviceName) {}

// Taking the other by value serves copies and moves alike, and a recipe can be assigned to itself.
AdventureRecipe_t& AdventureRecipe_t::operator=(AdventureRecipe_t other) {
    mDatabase = std::move(other.mDatabase);
    mMainTrackId = other.mMainTrackId;
    mDeviceName = other.mDeviceName;
    mRank.reset();
    return *this;
}

// Asking counts as a change, whether or not one follows. Don't keep the reference beyond the next
// comparison: changes made through it then would leave an old score behind.
udb::Database_t& AdventureRecipe_t::Database() {
    mRank.reset();
    return *mDatabase;
}

void AdventureRecipe_t::MainTrackId(const udb::TrackId_t& key) {
    mMainTrackId = key;
    mRank.reset();
    mDeviceName.reset();
    // Looked up now rather than on demand, so the name stays known when the track is later taken
    // out of the database.
    DeviceName();
}

const std::wstring& AdventureRecipe_t::DeviceName() const {
    if (!mDeviceName) {
        const udb::Track_t* const track = FindTrack(*mDatabase, mMainTrackId);
        const bool isNamed = track != nullptr && track->DeviceName().IsKnown();
        // An empty name is remembered too, so after the constructor that takes only a key, ask
        // once the track has been inserted.
        mDeviceName = isNamed ? track->DeviceName().GetValue() : std::wstring();
    }
    return *mDeviceName;
}

std::uint32_t AdventureRecipe_t::Score() const {
    return DatabaseScore(*mDatabase, mMainTrackId);
}

std::wstring AdventureRecipe_t::Synopsis() const {
    return DatabaseSynopsis(*mDatabase, mMainTrackId);
}

bool operator<(const AdventureRecipe_t& a, const AdventureRecipe_t& b) {
    const auto rank = [](const AdventureRecipe_t& recipe) {
        // Scoring goes through the waypoints, and a set may compare a recipe several times, so the
        // result is kept. Recipes with the same score and name count as equal, and a set keeps
        // just the first.
        if (!recipe.mRank) {
            recipe.mRank = recipe.Score();
        }
        return std::pair(*recipe.mRank, recipe.mMainTrackId.Name().Str());
    };
    return rank(a) < rank(b);
}

void PossibleAdventures(const udb::Database_t& database, std::set<AdventureRecipe_t>& recipes,
                        const std::function<bool()>& isCancelled) {
    for (const auto& [key, track] : database.Tracks()) {
        if (isCancelled && isCancelled()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        AdventureRecipe_t recipe(key);
        recipe.Database().trk_insert(key, track);
        AddWaypointsNear(track, database, recipe.Database());
        // Inserted last, when its data are complete: the score decides the place in the set and
        // must not change afterwards.
        recipes.insert(std::move(recipe));
    }
}

std::uint32_t DatabaseScore(const udb::Database_t& database, const udb::TrackId_t& mainTrackId) {
    std::uint32_t forWaypoints = 0;
    bool hasPhoto = false;
    // Stops as soon as this part is full. The last waypoint can overshoot, as a video does from 49
    // to 60, so the sum is still cut below.
    for (auto each = database.wpt_begin();
         each != database.wpt_end() && forWaypoints < cBestPartScore; ++each) {
        forWaypoints += WaypointScore(each->first.Type().Type(), hasPhoto);
    }
    const udb::Track_t* const track = FindTrack(database, mainTrackId);
    return std::min(forWaypoints, cBestPartScore) +
           (track != nullptr ? std::min(TrackScore(*track), cBestPartScore) : 0);
}

std::wstring DatabaseSynopsis(const udb::Database_t& database, const udb::TrackId_t& mainTrackId) {
    const udb::Track_t* const track = FindTrack(database, mainTrackId);
    if (track == nullptr) {
        return {};
    }
    std::wstring text = impl::Text("IDS_ADV_DISTANCE") + L" " +
                        measurement::Units().DistanceConverter().AsString(track->Distance());
    if (track->TotalTime().IsKnown()) {
        using namespace base::chrono;
        text += L", " + impl::Text("IDS_ADV_DURATION") + L" " +
                StringFromTimeSpan(TimeSpan_t(track->TotalTime().GetValue().Seconds()),
                                   DayFlag_t::Separate, SecFlag_t::Rounded, HourFlag_t::Always);
    }
    for (const auto& kind : cCountedKinds) {
        if (const std::size_t count = database.WaypointsOfType(kind.type).size(); count > 0) {
            text += L", " + std::to_wstring(count) + L" " +
                    impl::Text(count == 1 ? kind.one : kind.several);
        }
    }
    return text;
}

void TrimOldTracks(udb::Database_t& database, const glo::Time_t& limit) {
    // The keys are copied first, because erasing a track inside the loop would disturb the
    // iteration. A track that ends exactly at the limit stays.
    std::vector<udb::TrackId_t> old;
    for (const auto& [key, track] : database.Tracks()) {
        const auto end = track.EndTime();
        if (!end.IsKnown() || end.GetValue().less_than(limit)) {
            old.push_back(key);
        }
    }
    for (const udb::TrackId_t& key : old) {
        database.trk_erase(key);
    }
}

}  // namespace adv
