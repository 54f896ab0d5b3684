// Waypoints, those with a proximity alarm, and the names of their categories.
#include "GLO/text.h"
#include "IOX/channel.h"
#include "IOX/exception.h"
#include "IOX/protocols.h"
#include "IOX/records/category.h"
#include "IOX/records/type_factory.h"
#include "IOX/records/waypoint.h"
#include "IOX/transfers/names_on_unit.h"
#include "IOX/transfers/utilities.h"
#include "UDB/waypoints/category_names.h"
#include "WIN/error.h"

namespace iox {

// One that the system failed to store. It gets a second try when all have come.
struct BadWaypoint_t {
    // Kept beside the key because GetAllWaypoints needs it to note under which name the waypoint
    // was finally stored.
    std::string ident;
    udb::WaypointId_t key;
    udb::Waypoint_t waypoint;
};

namespace {

ioa::Command_t CommandOf(const ioa::Protocol_t& transfer) {
    return transfer == gcA400 ? ioa::Command_t::ProximityWaypoints : ioa::Command_t::Waypoints;
}

void Store(BadWaypoint_t received, udb::Database_t& database, std::vector<BadWaypoint_t>& bad) {
    received.key.Name(NameFromUnit(received.ident));
    try {
        // A waypoint whose key is already there is dropped without notice. The order of the
        // transfers in GetAllWaypoints relies on this.
        if (!database.Waypoints().contains(received.key)) {
            database.wpt_insert(received.key, received.waypoint);
        }
    } catch (const win::Error_t&) {
        // The insertion was given `received` without a move, so it is still whole here and can be
        // kept for the second try.
        bad.push_back(std::move(received));
    }
}

}  // namespace

// Those with an alarm come first, so that theirs is the version that stays.
void Channel_t::GetAllWaypoints(udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    // Both lists describe one transfer only. Category names are appended as they arrive, so old
    // ones left here would shift the index of the new ones.
    mWaypointNames.clear();
    mCategoryNames.clear();
    BadWaypoints_t bad;
    ReceiveWaypoints(gcA400, database, progress, bad);
    DelayForUnit();
    ReceiveWaypoints(gcA100, database, progress, bad);
    DelayForUnit();
    ReceiveA101(progress);

    for (auto& [ident, key, waypoint] : bad) {
        // The key may have been taken since the first try. Unlike in Store, the waypoint then gets
        // another key instead of being dropped.
        if (database.Waypoints().contains(key)) {
            database.wpt_unique_key(key);
        }
        // Notes the name after the key has become unique. If the ident already has an entry, that
        // one stays.
        mWaypointNames.try_emplace(ident, key.Name().Str());
        // Stands outside any try block, so a second failure ends the transfer with the exception.
        database.wpt_insert(key, waypoint);
    }
}

void Channel_t::GetWaypointCategoryNames(TransferProgress_t& progress) {
    CheckCommandProtocol();
    DelayForUnit();
    mCategoryNames.clear();
    ReceiveA101(progress);
    SaveWaypointCategoryNames();
}

void Channel_t::SaveWaypointCategoryNames() const {
    udb::WaypointCategoryNames_t& names = udb::WaypointCategoryNames();
    for (std::size_t i = 0; i < mCategoryNames.size(); ++i) {
        const std::wstring& name = mCategoryNames[i];
        // The index is the number of the category. Empty names, and names that differ from the
        // default only in case, are skipped, and whatever was set for that index before stays. If
        // the default is "Category 4", then "CATEGORY 4" changes nothing.
        if (!name.empty() && !glo::WNoCaseEqualTo_t()(name, names.DefaultValue(i))) {
            names.SetCategoryName(i, name);
        }
    }
}

bool Channel_t::KeepsAlarms() const {
    // A400 decides alone where the unit has it. Otherwise `&&` keeps the record from being made
    // for a unit without A100.
    return Has(gcA400) ? HasAlarmField(*MakeWaypointType(gcA400, 0))
                       : Has(gcA100) && TellsAlarms(*MakeWaypointType(gcA100, 0));
}

void Channel_t::SendAllWaypoints(const udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    SendWaypoints(gcA400, database, progress);
    DelayForUnit();
    SendWaypoints(gcA100, database, progress);
    DelayForUnit();
    SendA101(progress);
}

void Channel_t::ReceiveWaypoints(const ioa::Protocol_t& transfer, udb::Database_t& database,
                                 TransferProgress_t& progress, BadWaypoints_t& bad) {
    if (!Has(transfer)) {
        return;
    }
    const auto record = MakeWaypointType(transfer, 0);
    Receive(CommandOf(transfer), progress, {record.get()}, [&](auto...) {
        // A new one for each packet, so that no field of the previous waypoint carries over.
        BadWaypoint_t received;
        try {
            record->ProduceUdbWaypoint(received.ident, received.key, received.waypoint);
        } catch (const WaypointLocked_t&) {
            // Uses the ident that was filled in before the exception was thrown. The waypoint is
            // not stored; only its ident is remembered.
            mLockedWaypoints.insert(received.ident);
            return;
        }
        // Waypoints that come under A400 keep their radius as received. Only those from A100 have
        // it checked.
        if (transfer == gcA100) {
            DropFalseAlarm(TellsAlarms(*record), received.waypoint);
            received.waypoint.UpdateTimeStamp();
        }
        Store(std::move(received), database, bad);
    });
}

void Channel_t::ReceiveA101(TransferProgress_t& progress) {
    if (!Has(gcA101)) {
        return;
    }
    const auto record = MakeCategory(DataType(gcA101, 0));
    // The order of arrival becomes the index by which SaveWaypointCategoryNames stores the names.
    Receive(Command_t::WaypointCategories, progress, {record.get()},
            [&](auto...) { mCategoryNames.push_back(record->ProduceWaypointCategoryName()); });
}

// Only the user's own. The others travel with their routes.
void Channel_t::SendWaypoints(const ioa::Protocol_t& transfer, const udb::Database_t& database,
                              TransferProgress_t& progress) {
    if (!Has(transfer)) {
        return;
    }
    const auto isSent = [&](const auto& entry) {
        // A waypoint with an alarm goes out under both transfers. Of five user waypoints, two of
        // them with a radius, A400 sends two and A100 all five.
        return entry.first.Type().IsUser() &&
               (transfer == gcA100 || entry.second.Proximity().IsKnown());
    };
    // Counts with the same test that picks the packets below, so the two agree. With nothing to
    // send, no transfer is begun.
    const auto count = std::ranges::count_if(database.Waypoints(), isSent);
    if (count == 0) {
        return;
    }
    const auto record = MakeWaypointType(transfer, 0);
    const NamesOnUnit_t names(database.Waypoints(), *record);
    Send(CommandOf(transfer), count, progress, [&] {
        for (const auto& entry : database.Waypoints()) {
            if (isSent(entry)) {
                progress.Increment(1);
                record->AcceptUdbWaypoint(names.KeyFor(entry.first), entry.second);
                SendPacket(*record);
            }
        }
    });
}

void Channel_t::SendA101(TransferProgress_t& progress) {
    if (!Has(gcA101)) {
        return;
    }
    const auto record = MakeCategory(DataType(gcA101, 0));
    const std::vector<std::wstring> names = udb::WaypointCategoryNames().CategoryNames();
    Send(Command_t::WaypointCategories, names.size(), progress, [&] {
        // Defaults are sent too, since a name's place in the sequence is what ties it to its
        // category.
        for (const std::wstring& name : names) {
            progress.Increment(1);
            record->AcceptWaypointCategoryName(name);
            SendPacket(*record);
        }
    });
}

}  // namespace iox
