/*
 * Replays a solution against the timetables from the configured departure. Revalidation_t goes
 * through the legs in order and keeps a clock: time on foot is gathered in seconds, and put on the
 * clock before a ride is looked up and once more at the end. Places_t supplies the tables of the
 * map that a ride lies in. The clock is handed out even when a ride fails, so the caller learns
 * how far the trip got.
 */
#include "RTE/transit/solutions/validation.h"

#include <utility>

#include "RTE/transit/search/records.h"
#include "RTE/transit/solutions/departures.h"
#include "RTE/transit/solutions/rides.h"
#include "RTE/transit/tables/tables.h"
#include "UNT/road/rte_work_area.h"

namespace unt {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;
using Nodes_t = std::span<Node_t>;

// What the caller has opened for a map.
class Places_t {
public:
    // Keeps a reference, so the work area must outlive this object.
    explicit Places_t(const MDB_rte_validate_wa_type& wa) : mWa(wa) {}
    Places_t(const Places_t&) = delete;
    Places_t& operator=(const Places_t&) = delete;
    ~Places_t() { Close(); }

    // NotFound without a transit file.
    Status_t Open(std::uint32_t mapId) {
        // Rides that follow each other in one map share its tables. The id alone is not enough, as
        // it is set before the opening has succeeded.
        if (mTables.IsOpen() && mMapId == mapId) {
            return Status_t::Ok;
        }
        Close();
        mMapId = mapId;
        UNT_TRY(mWa.open_map ? mWa.open_map(mapId, mMap) : Status_t::Ok);
        return OpenTransitTables(mWa.open_multimodal, nullptr, mapId, mTables);
    }

    const _MDB_multi_nod_wa_type& Tables() const { return mTables; }

private:
    // Also runs from the destructor, which can't pass on a status, so the results are dropped.
    void Close() {
        (void)MDB_close_multimodal_wa(mTables);
        (void)MDB_close_rte_nod_work_area(mMap);
        mMap = {};
    }

    const MDB_rte_validate_wa_type& mWa;
    std::uint32_t mMapId = 0;
    MDB_rte_nod_wa_type mMap;
    _MDB_multi_nod_wa_type mTables;
};

class Revalidation_t {
public:
    // The extra seconds start out as pending time, so they are added to the first walk before both
    // become minutes.
    Revalidation_t(const MDB_rte_validate_wa_type& wa, Nodes_t nodes, std::uint32_t extraSeconds)
        : mCfg(wa.config),
          mNodes(nodes),
          mPlaces(wa),
          mNow{wa.config.depart_date, wa.config.depart_time},
          mPending(extraSeconds) {}

    const Moment_t& Now() const { return mNow; }

    Status_t Take() {
        // Reads the second node unasked, so there must be at least two; RTE_multimodal_validate
        // sees to that. A trip that starts at a stop or access with a stop next pays for the way
        // in here.
        if (!mNodes.front().IsRoad() && mNodes[1].IsStop()) {
            mPending += mCfg.access_in_time;
        }
        for (std::size_t i = 0; i < mNodes.size(); ++i) {
            if (i + 1 < mNodes.size() && IsRide(mNodes[i], mNodes[i + 1])) {
                UNT_TRY(Ride(i));
            } else {
                // The last node's leg counts too, though no node follows it.
                mPending += mNodes[i].leg_time;
            }
        }
        Arrive();
        return Status_t::Ok;
    }

private:
    // Rides leave at whole minutes, so walks are added up until there is one to wait for.
    void Arrive() { mNow = mNow + MinutesFor(std::exchange(mPending, 0)); }

    // Needs a node after `index`, which Take has checked.
    Status_t Ride(std::size_t index) {
        Node_t& node = mNodes[index];
        // Must come before the search, which needs the moment at the stop. If no ride is found,
        // this moment is what the caller gets.
        Arrive();
        // A change of strands costs the way out and the way in again. Going on with the same
        // strand costs nothing.
        if (index > 0 && IsRide(mNodes[index - 1], node) &&
            mNodes[index - 1].leg_link != node.leg_link) {
            mNow = mNow + MinutesFor(std::uint64_t{mCfg.access_in_time} + mCfg.access_out_time);
        }
        UNT_TRY(mPlaces.Open(node.leg_map));
        FoundRide_t found;
        UNT_TRY(FindRide(mPlaces.Tables(),
                         {node.transit_place, mNodes[index + 1].transit_place, node.leg_link, mNow},
                         CostsOfChanging(mCfg, node.leg_link), found));
        node.SetMoment(found.departure);
        // The sum is taken in 64 bits, as two 32-bit values could overflow.
        mNow = mNow + MinutesFor(std::uint64_t{found.ride.wait} + found.ride.time);
        return Status_t::Ok;
    }

    const _MDB_rte_multi_config_type& mCfg;
    const Nodes_t mNodes;
    Places_t mPlaces;
    Moment_t mNow;
    std::uint64_t mPending;  // seconds on foot
};

}  // namespace

Status_t RTE_multimodal_validate(const MDB_rte_validate_wa_type& wa, Nodes_t nodes,
                                 std::uint32_t extraSeconds, time_type& time, date_type& date) {
    constexpr std::size_t cFewestNodes = 3;
    // With too few nodes `time` and `date` stay untouched, unlike after a ride that fails.
    if (nodes.size() < cFewestNodes) {
        return Status_t::NotFound;
    }
    Revalidation_t trip(wa, nodes, extraSeconds);
    const Status_t status = trip.Take();
    time = trip.Now().time;
    date = trip.Now().date;
    return status;
}

}  // namespace unt
