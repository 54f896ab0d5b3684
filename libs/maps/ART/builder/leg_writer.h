#pragma once

#include "ART/builder/progress.h"
#include "ART/nodes/links.h"
#include "ART/nodes/node.h"
#include "THR/cancel.h"
#include "UDB/routes/route.h"

namespace art {

// Puts the points of a calculated leg into the route, behind their via point. Each gets the way
// that leads to the next, with climbs and drops.
class LegWriter_t {
public:
    LegWriter_t(udb::Route_t& route, mpl::MapCachingIntf_t& maps, Progress_t& progress,
                const thr::CancelRequested_t& cancelled)
        : mRoute(route), mMaps(maps), mProgress(progress), mCancelled(cancelled) {}

    // The via point has no nodes yet. Between `start`, the points and `end` the leg is straight,
    // and without points all of it is. Throws glo::Terminate_t.
    void ProcessRoute(udb::Route_t::via_iterator via, const geo::Position_t& start,
                      const NodeList_t& nodes, const geo::Position_t& end, Links_t& links);

private:
    void Append(const Node_t& node, udb::Path_t way);

    udb::Route_t& mRoute;
    mpl::MapCachingIntf_t& mMaps;
    Progress_t& mProgress;
    const thr::CancelRequested_t& mCancelled;
    udb::Route_t::via_iterator mNextVia;
};

}  // namespace art
