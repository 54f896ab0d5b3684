/*
 * Joins the old segments into one list of points, then recalculates the metadata and statistics
 * from it.
 */
#include "UDB/legacy/track_100to143.h"

namespace udb {

Track_t::Track_t(const Track100to143_t& old)
    : mIsDisplayed(old.isDisplayed),
      mColor(old.color),
      mDescription(old.description),
      mLinks(old.links) {
    for (const std::vector<Trackpoint_t>& segment : old.segments) {
        // Skips the shared point: segments of 3 and 4 points give 6. While nothing has been
        // appended, a segment is taken whole.
        for (std::size_t index = mPoints.empty() ? 0 : 1; index < segment.size(); ++index) {
            mPoints.Append(segment[index]);
        }
    }
    RecalcMetaData();
    RecalcStats();
}

}  // namespace udb
