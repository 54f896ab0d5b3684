// Finding what the metadata name in the database. The two can disagree: XML has no control
// characters, which names from devices hold, and a program may be killed between saving the one and
// the other.
#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <tuple>

#include "ADV/adventure.h"
#include "UDB/database/keys_of.h"
#include "XML/string.h"

namespace adv {

namespace {

constexpr double cSamePlace = 0.1;   // metres, by which degrees in a text may be off
constexpr double cSameLength = 1.5;  // metres, for two that were rounded

// What all forms of a name have in common that XML leaves of it: the odd characters are replaced
// now, and were dropped by others.
udb::Name_t PlainPartOf(const udb::Name_t& name) {
    std::wstring text = xml::WritableText(name.Str());
    std::erase_if(text, [](wchar_t letter) { return letter < L' ' || letter == L'\uFFFD'; });
    return udb::Name_t(text);
}

// Names a record by what may be another form of its name.
template <typename Key>
auto Means(const Key& named) {
    return [plain = PlainPartOf(named.Name())](const Key& key) {
        return PlainPartOf(key.Name()).Compare(plain) == 0;
    };
}

double GapsBetweenSegments(const udb::Track_t& track) {
    double gaps = 0;
    for (auto point = track.begin(); point != track.end(); ++point) {
        if (point->NewSegment && point != track.begin()) {
            gaps += geo::Distance(std::prev(point)->Position, point->Position);
        }
    }
    return gaps;
}

// Older versions counted the gaps in.
bool HasStartAndLength(const udb::Track_t& track, const geo::Position_t& start, double length) {
    const auto isLength = [&](double metres) { return std::abs(metres - length) < cSameLength; };
    return !track.empty() && geo::Distance(track.begin()->Position, start) < cSamePlace &&
           (isLength(track.Distance()) || isLength(track.Distance() + GapsBetweenSegments(track)));
}

}  // namespace

void Adventure_t::FindNamedRecords(const TrackProperties_t& ofMainTrack) {
    FindMainTrack(ofMainTrack);
    FindCoverPhoto();
    FindWaypointsOfOrder();
}

// Among several tracks that may be meant, and when none is, the first of these tells: the start and
// length, the exact name, the greater length.
void Adventure_t::FindMainTrack(const TrackProperties_t& described) {
    std::vector<udb::TrackId_t> keys = KeysOf(mDatabase.Tracks());
    if (keys.empty()) {
        return;
    }
    const auto isMeant = Means(MainTrackId());
    const bool isNamed = std::ranges::any_of(keys, isMeant);
    if (isNamed) {
        std::erase_if(keys, std::not_fn(isMeant));
    }
    const auto rank = [&](const udb::TrackId_t& key) {
        const udb::Track_t& track = mDatabase.trk_find(key)->second;
        return std::tuple(HasStartAndLength(track, described.start, described.length),
                          key == MainTrackId(), track.Distance());
    };
    mMetadata.MainTrackId(*std::ranges::max_element(keys, {}, rank));
    if (!isNamed) {
        mWaypointOrder.clear();  // its distances may be those along another track
        mDirty = true;
    }
}

void Adventure_t::FindCoverPhoto() {
    if (!CoverPhotoId().IsKnown() || mDatabase.Waypoints().contains(CoverPhotoId().GetValue())) {
        return;
    }
    const std::vector<udb::WaypointId_t> keys = KeysOf(mDatabase.Waypoints());
    const auto found = std::ranges::find_if(keys, Means(CoverPhotoId().GetValue()));
    if (found != keys.end()) {
        mMetadata.CoverPhotoId(*found);
        return;
    }
    mMetadata.CoverPhotoId({});
    for (const auto& [key, waypoint] : mDatabase.Waypoints()) {
        OfferCoverPhoto(key, waypoint);
    }
}

// Those that are missing there, or have another form of their name, get their distances anew.
void Adventure_t::FindWaypointsOfOrder() {
    for (auto item = mWaypointOrder.begin(); item != mWaypointOrder.end();) {
        item = mDatabase.Waypoints().contains(item->mWptId) ? std::next(item)
                                                            : mWaypointOrder.erase(item);
    }
    for (const auto& [key, waypoint] : mDatabase.Waypoints()) {
        if (key.Type().IsUser() && FindWaypoint(key) == OrderById().end()) {
            mWaypointOrder.insert({FindDistanceIntoMainTrack(waypoint), key});
        }
    }
}

}  // namespace adv
