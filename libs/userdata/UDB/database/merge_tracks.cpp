#include <set>
#include <utility>

#include "UDB/files/side_file.h"
#include "UDB/impl/merging.h"

namespace udb {

namespace {

// `take(track)` gives a track of the source away, or a copy of it.
template <typename Tracks, typename Take>
std::set<TrackId_t> MergeTracks(Tracks& source, Database_t& destination, Take take) {
    std::set<TrackId_t> clashes;
    for (auto& [key, theirs] : source) {
        const trk_iterator ours = destination.trk_find(key);
        if (ours == destination.trk_end()) {
            destination.trk_insert(key, Duplicated(take(theirs)));
        } else if (!CanStandFor(ours->second, theirs)) {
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
        const TrackId_t place = FirstFreeKey(key, isTaken, NumberedTrkKey);
        if (!destination.Tracks().contains(place)) {
            destination.trk_insert(place, Duplicated(track));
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
    return MergeTracks(source.mTracks, *this, [](const Track_t& theirs) { return theirs; });
}

std::set<TrackId_t> Database_t::merge_trks(Database_t&& source) {
    return MergeTracks(source.mTracks, *this,
                       [](Track_t& theirs) { return std::exchange(theirs, {}); });
}

}  // namespace udb
