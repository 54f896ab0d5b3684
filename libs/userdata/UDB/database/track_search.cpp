/*
 * Finds the tracks that meet a box or a circle, or that contain a text. The three searches share
 * one path: KeysNear goes through mTracks with a box and asks a predicate about a track, and the
 * predicate makes the exact test. The two Meets functions supply that test for boxes, step by step
 * along the line.
 */
#include <algorithm>
#include <functional>

#include "UDB/database/database.h"
#include "UDB/impl/projection.h"
#include "UDB/impl/search.h"

namespace udb {

namespace {

bool Meets(const TrackLinePointBlock_t& block, const geo::Box_t& box) {
    const auto meets = [&](const geo::Position_t& from, const geo::Position_t& to) {
        return StepMeets(from, to, box);
    };
    // The front point needs the test for an empty block before it. It also finds a block with one
    // point, which has no step.
    return block.box.Overlaps(box) && !block.points.empty() &&
           (box.Contains(block.points.front()) || AnyStep(block.points, meets));
}

bool Meets(const Track_t& track, const geo::Box_t& box) {
    for (const TrackLineSegment_t& segment : track.TrackLine()) {
        if (std::ranges::any_of(segment, [&](const auto& block) { return Meets(block, box); })) {
            return true;
        }
    }
    // A track whose line misses the box can still match by its starting line, tested as one step.
    const auto& start = track.StartingLine();
    return start.IsKnown() && StepMeets(start.GetValue().first, start.GetValue().second, box);
}

}  // namespace

std::set<TrackId_t> Database_t::trk_find(const geo::Box_t& box, const FilterIntf_t& filter) const {
    return KeysNear(mTracks, box, [&](const TrackId_t& key, const Track_t& track) {
        return filter.HasTrack(key) && Meets(track, box);
    });
}

std::set<TrackId_t> Database_t::trk_find(const geo::Circle_t& circle,
                                         const FilterIntf_t& filter) const {
    return KeysNear(mTracks, BoxAround(circle), [&](const TrackId_t& key, const Track_t& track) {
        return filter.HasTrack(key) && track.IntersectsWith(circle);
    });
}

std::set<TrackId_t> Database_t::trk_search_for(const std::wstring& text, const Area_t& area) const {
    const TextPattern_t matches(text);
    const geo::Box_t box = BoxOrWorld(area);
    return KeysNear(mTracks, box, [&](const TrackId_t& key, const Track_t& track) {
        return (matches(key.Name().Str()) || matches(track.Description()) ||
                std::ranges::any_of(track.Links(), std::cref(matches))) &&
               Meets(track, box);
    });
}

}  // namespace udb
