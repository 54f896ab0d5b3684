#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <tuple>
#include <vector>

#include "JNL/action.h"
#include "UDB/database/database.h"
#include "UDB/database/files_in_use.h"

// What a database leaves in its journal. Each action keeps copies of what its change replaced, and
// undoes it by a public operation. That journals in turn, which is how the Redo is recorded.
namespace udb {

// Undo calls operation(database, kept..., fixed...).
template <auto operation, auto... fixed>
struct Calls_t {
    void operator()(Database_t& database, const auto&... kept) const {
        std::invoke(operation, database, kept..., fixed...);
    }
};

// Undo calls a change of key the other way round.
template <auto changeKey>
struct Reverses_t {
    void operator()(Database_t& database, const auto& oldKey, const auto& newKey) const {
        std::invoke(changeKey, database, newKey, oldKey);
    }
};

// The database must live as long as the action can be undone or cleaned up.
template <typename HowToUndo, typename... Kept>
class Change_t : public jnl::Action_t {
public:
    explicit Change_t(Database_t& database, const Kept&... kept)
        : mDatabase(&database), mKept(kept...) {}

    void Undo() const override {
        std::apply([this](const Kept&... kept) { HowToUndo()(*mDatabase, kept...); }, mKept);
    }
    std::unique_ptr<jnl::Action_t> Clone() const override {
        return std::make_unique<Change_t>(*this);
    }

protected:
    Database_t* mDatabase;
    std::tuple<Kept...> mKept;
};

// A change of a record that names files. These stay on the disk for as long as the record can be
// brought back, also when the erasure of another record that names them can't be undone any more.
template <typename HowToUndo, typename Key, typename... Record>
class Replacement_t : public Change_t<HowToUndo, Key, Record...> {
public:
    Replacement_t(Database_t& database, const Key& key, const Record&... record)
        : Change_t<HowToUndo, Key, Record...>(database, key, record...),
          mClaim(database.FileClaims().Add(FilesOf(record...))) {}

    std::unique_ptr<jnl::Action_t> Clone() const override {
        return std::make_unique<Replacement_t>(*this);
    }

protected:
    FileClaims_t::Claim_t mClaim;
};

template <typename HowToUndo, typename Key, typename... Record>
class Erasure_t : public Replacement_t<HowToUndo, Key, Record...> {
public:
    using Replacement_t<HowToUndo, Key, Record...>::Replacement_t;

    void Cleanup() override {
        this->mClaim.reset();
        std::apply(
            [this](const Key&, Record&... record) { this->mDatabase->DiscardFiles(record...); },
            this->mKept);
    }
    std::unique_ptr<jnl::Action_t> Clone() const override {
        return std::make_unique<Erasure_t>(*this);
    }
};

// The oldest action of a transaction, and so the last to be undone or cleaned up. Undoing it
// completes the transaction which the undoing opened.
class StartTransaction_t : public Change_t<Calls_t<&Database_t::transaction_complete>> {
public:
    using Change_t::Change_t;

    bool StopPlayback() const override { return true; }
    void Cleanup() override { mDatabase->DeleteNewlyDiscardedFiles(); }
    std::unique_ptr<jnl::Action_t> Clone() const override;
};

class TransactionComplete_t : public jnl::Action_t {
public:
    void Undo() const override {}
    bool StartPlayback() const override { return true; }
    std::unique_ptr<jnl::Action_t> Clone() const override;
};

// Undoing a merge erases records whose photos and overlay files are still those of its source.
void SpareFiles(Database_t& database, const FileClaims_t::Files_t& paths);
using FilesBorrowed_t = Change_t<Calls_t<&SpareFiles>, FileClaims_t::Files_t>;

using WptInsert_t = Change_t<Calls_t<&Database_t::wpt_erase>, WaypointId_t>;
using WptUpdate_t = Replacement_t<Calls_t<&Database_t::wpt_update, true>, WaypointId_t, Waypoint_t>;
using WptErase_t = Erasure_t<Calls_t<&Database_t::wpt_insert>, WaypointId_t, Waypoint_t>;
using WptChangeKey_t =
    Change_t<Reverses_t<&Database_t::wpt_change_key>, WaypointId_t, WaypointId_t>;

using RteInsert_t = Change_t<Calls_t<&Database_t::rte_erase>, RouteId_t>;
using RteUpdate_t = Change_t<Calls_t<&Database_t::rte_update_noAutoname>, RouteId_t, Route_t>;
using RteErase_t = Change_t<Calls_t<&Database_t::rte_insert_noAutoname>, RouteId_t, Route_t>;
using RteChangeKey_t =
    Change_t<Reverses_t<&Database_t::rte_change_key_noAutoname>, RouteId_t, RouteId_t>;
using RteRedirect_t =
    Change_t<Calls_t<&Database_t::rte_redirect>, RouteId_t, std::vector<WaypointId_t>>;

using Rt0Insert_t = Change_t<Calls_t<&Database_t::rt0_erase>>;
using Rt0Update_t = Change_t<Calls_t<&Database_t::rt0_update>, Route0_t>;
using Rt0Erase_t = Change_t<Calls_t<&Database_t::rt0_insert>, Route0_t>;

using TrkInsert_t = Change_t<Calls_t<&Database_t::trk_erase>, TrackId_t>;
using TrkUpdate_t = Replacement_t<Calls_t<&Database_t::trk_update>, TrackId_t, Track_t>;
using TrkErase_t = Erasure_t<Calls_t<&Database_t::trk_insert>, TrackId_t, Track_t>;
using TrkChangeKey_t = Change_t<Reverses_t<&Database_t::trk_change_key>, TrackId_t, TrackId_t>;

using KovlInsert_t = Change_t<Calls_t<&Database_t::kovl_erase>, KmlOverlayDataId_t>;
using KovlUpdate_t =
    Replacement_t<Calls_t<&Database_t::kovl_update, true>, KmlOverlayDataId_t, KmlOverlayData_t>;
using KovlErase_t = Erasure_t<Calls_t<&Database_t::kovl_insert>, KmlOverlayDataId_t,
                              KmlOverlayData_t, KmlGroundOverlays_t>;
using KovlChangeKey_t =
    Change_t<Reverses_t<&Database_t::kovl_change_key>, KmlOverlayDataId_t, KmlOverlayDataId_t>;

using GovlUpdateDrawOrder_t = Change_t<Calls_t<&Database_t::govl_update_draw_order, true>,
                                       KmlGroundOverlayId_t, glo::Optional_t<std::int32_t>>;

using JovlInsert_t = Change_t<Calls_t<&Database_t::jovl_erase, true>, JnxOverlayDataId_t>;
using JovlUpdate_t =
    Replacement_t<Calls_t<&Database_t::jovl_update, true>, JnxOverlayDataId_t, JnxOverlayData_t>;
using JovlErase_t =
    Erasure_t<Calls_t<&Database_t::jovl_insert>, JnxOverlayDataId_t, JnxOverlayData_t>;
using JovlChangeKey_t =
    Change_t<Reverses_t<&Database_t::jovl_change_key>, JnxOverlayDataId_t, JnxOverlayDataId_t>;

using GeocacheVisitInsert_t = Change_t<Calls_t<&Database_t::visit_erase>, std::int64_t>;
using GeocacheVisitUpdate_t =
    Change_t<Calls_t<&Database_t::visit_update>, std::int64_t, GeocacheVisit_t>;
using GeocacheVisitErase_t =
    Change_t<Calls_t<&Database_t::visit_insert>, std::int64_t, GeocacheVisit_t>;

using VehicleInsert_t = Change_t<Calls_t<&Database_t::vehicle_erase>, std::int64_t>;
using VehicleUpdate_t =
    Change_t<Calls_t<&Database_t::vehicle_update>, std::int64_t, Database_t::VehiclePtr_t>;
using VehicleErase_t =
    Change_t<Calls_t<&Database_t::vehicle_insert>, std::int64_t, Database_t::VehiclePtr_t>;

using MapInsert_t = Change_t<Calls_t<&Database_t::map_erase>, Map_t>;
using MapErase_t = Change_t<Calls_t<&Database_t::map_insert>, Map_t>;
using VolUpdate_t = Change_t<Calls_t<&Database_t::vol_update>, Volume_t>;

}  // namespace udb
