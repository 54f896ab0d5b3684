#include <optional>
#include <set>
#include <utility>

#include "UDB/files/side_file.h"
#include "UDB/impl/merging.h"

namespace udb {

namespace {

// Whether ours came without its side file, so without times and heights, and theirs has that very
// file. Nothing else may take its place: our file may still come, and tell more.
bool IsWithoutFileOf(const Track_t& ours, const Track_t& theirs) {
    return !ours.SideFileName().empty() && ours.SideFileName() == theirs.SideFileName() &&
           ours.Description() == theirs.Description() && CanStandFor(theirs, ours);
}

// Devices call many logs alike. Whoever reads the list numbers them, and each gets another number
// when the oldest is gone.
std::optional<TrackId_t> FindUnderOtherName(const Track_t& theirs, const Database_t& destination) {
    if (!theirs.BoundingBox().empty()) {
        for (const auto& ours : destination.Tracks().find(theirs.BoundingBox())) {
            if (CanStandFor(ours->second, theirs)) {
                return ours->first;
            }
        }
    }
    return std::nullopt;
}

// `take(track)` gives a track of the source away, or a copy of it.
template <typename Tracks, typename Take>
std::set<TrackId_t> TakeTracks(Tracks& source, Database_t& destination, Take take) {
    std::set<TrackId_t> clashes;
    for (auto& [key, theirs] : source) {
        const trk_iterator ours = destination.trk_find(key);
        if (ours == destination.trk_end()) {
            destination.trk_insert(key, Duplicated(take(theirs)));
        } else if (CanStandFor(ours->second, theirs)) {
            continue;
        } else if (!ours->first.IsReadOnly() && IsWithoutFileOf(ours->second, theirs)) {
            Track_t whole = Duplicated(take(theirs));
            whole.IsDisplayed(ours->second.IsDisplayed());
            destination.trk_update(TrackId_t(ours->first), whole);
        } else {
            clashes.insert(key);
        }
    }
    return clashes;
}

}  // namespace

void MergeTracks(Database_t& source, Database_t& destination, bool movesThem) {
    for (const TrackId_t& key :
         movesThem ? destination.merge_trks(std::move(source)) : destination.merge_trks(source)) {
        const Track_t& track = Existing(source.Tracks(), key)->second;
        const auto isTaken = [&](const TrackId_t& candidate) {
            const trk_iterator ours = destination.trk_find(candidate);
            return ours == destination.trk_end() ? source.Tracks().contains(candidate)
                                                 : !CanStandFor(ours->second, track);
        };
        TrackId_t place = FirstFreeKey(key, isTaken, NumberedTrkKey);
        if (!destination.Tracks().contains(place)) {
            if (const auto same = FindUnderOtherName(track, destination)) {
                place = *same;
            } else {
                destination.trk_insert(place, Duplicated(track));
            }
        }
        if (!source.Tracks().contains(place)) {
            source.trk_change_key(key, destination.trk_find(place)->first);
        }
    }
}

bool CanStandFor(const Track_t& ours, const Track_t& theirs) {
    return ours.Covers(theirs) && SaysNothingElse(ours, theirs);
}

std::set<TrackId_t> Database_t::merge_trks(const Database_t& source) {
    return TakeTracks(source.mTracks, *this, [](const Track_t& theirs) { return theirs; });
}

std::set<TrackId_t> Database_t::merge_trks(Database_t&& source) {
    return TakeTracks(source.mTracks, *this,
                      [](Track_t& theirs) { return std::exchange(theirs, {}); });
}

}  // namespace udb
