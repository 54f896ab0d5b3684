// Routes. Under A201 a link stands between each two points.
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "IOX/channel.h"
#include "IOX/exception.h"
#include "IOX/impl/text.h"
#include "IOX/impl/timeouts.h"
#include "IOX/protocols.h"
#include "IOX/records/type_factory.h"
#include "IOX/transfers/names_on_unit.h"
#include "IOX/transfers/route_collector.h"

namespace iox {

struct Channel_t::RouteTypes_t {
    std::unique_ptr<RouteHeader_t> header;
    std::unique_ptr<Waypoint_t> point;
    std::unique_ptr<RteLink_t> link;  // null under A200
};

namespace {

struct NumberedRoute_t {
    udb::RouteId_t key;
    std::uint32_t number;
};

// Without names they come back in the order in which they were sent, and get automatic names with
// numbers. So those that have such names are sent first, and 2 before 10.
std::vector<udb::RouteId_t> RoutesInOrder(const udb::Database_t& database, bool haveNames) {
    std::vector<udb::RouteId_t> keys;
    for (const auto& [key, route] : database.Routes()) {
        keys.push_back(key);
    }
    if (!haveNames) {
        std::ranges::stable_sort(keys, {}, [](const udb::RouteId_t& key) {
            return std::pair(!key.IsAutoNamed(), key.Name().Str().size());
        });
    }
    return keys;
}

// At least one, in the order of their numbers. Under A200 number 0 is the route to follow. It has a
// second number only if it came with one. Of the others that share a name on the unit, one is sent.
std::vector<NumberedRoute_t> RoutesToSend(const udb::Database_t& database,
                                          const ioa::Protocol_t& transfer,
                                          const RouteHeader_t& header, const NamesOnUnit_t& names) {
    const udb::Route0_t* const active = transfer == gcA200 ? database.Route0() : nullptr;
    std::vector<NumberedRoute_t> routes;
    if (active && database.Routes().contains(active->key)) {
        routes.push_back({database.rte_find(active->key)->first, gcActiveRouteNumber});
    }
    std::uint32_t number = transfer == gcA200 ? gcActiveRouteNumber + 1 : 0;
    const bool haveNames = !header.NameOnUnit(L"A", 0).empty();
    std::set<std::wstring> sent;
    for (const udb::RouteId_t& key : RoutesInOrder(database, haveNames)) {
        if (active && !active->hasStoredTwin && key == active->key) {
            continue;
        }
        const udb::Name_t name(header.NameOnUnit(names.KeyFor(key).Name().Str(), 0));
        if (!haveNames || sent.insert(name.UpperStr()).second) {
            routes.push_back({key, number++});
        }
    }
    return routes;
}

// A unit that can't calculate routes gets only those nodes that tell of a turn.
std::vector<const udb::RoutePointIntf_t*> PointsToSend(const udb::Route_t& route,
                                                       bool calculatesRoutes) {
    std::vector<const udb::RoutePointIntf_t*> points;
    for (const udb::RoutePointIntf_t& point : route) {
        if (calculatesRoutes || !point.IsRouteNode() || !point.TurnDirections().empty()) {
            points.push_back(&point);
        }
    }
    return points;
}

NamesOnUnit_t::Place_t PlaceOf(const udb::Route_t& route, const udb::Database_t& database,
                               bool calculatesRoutes) {
    NamesOnUnit_t::Place_t place;
    for (const udb::RoutePointIntf_t* const point : PointsToSend(route, calculatesRoutes)) {
        if (point->IsRouteNode()) {
            place.push_back(point->RouteNode().position);
        } else if (const auto via = database.wpt_find(point->RouteWaypoint().key);
                   via != database.wpt_end()) {  // otherwise AcceptVia() will complain
            place.push_back(via->second.Position());
        }
    }
    return place;
}

// The extended id would make a unit take the point for a node of its own calculation.
void AcceptVia(Waypoint_t& record, const udb::WaypointId_t& key, const udb::Database_t& database,
               const NamesOnUnit_t& names) {
    const udb::wpt_iterator entry = database.wpt_find(key);
    if (entry == database.wpt_end()) {
        throw udb::KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    udb::Waypoint_t waypoint = entry->second;
    udb::MapIds_t ids = waypoint.BestMapIds();
    ids.extFeatureId.Clear();
    waypoint.DestinationMapIds(ids);
    waypoint.ShapingMapIds(ids);
    waypoint.CreationTime(entry->second.CreationTime());  // those setters make one up
    record.AcceptUdbWaypoint(names.KeyFor(entry->first), waypoint);
}

// In a layout that has no records for nodes.
void AcceptTurn(Waypoint_t& record, const udb::RouteNode_t& node, const udb::Name_t& name) {
    const udb::Waypoint_t waypoint(node.position, node.turnDirections, {},
                                   udb::DisplayMode_t::SymbolAndName, udb::Symbol_t::Dot);
    record.AcceptUdbWaypoint({name, udb::WaypointType_t::User}, waypoint);
}

void AcceptNode(Waypoint_t& record, udb::RouteNode_t node, bool calculatesRoutes) {
    if (!calculatesRoutes) {
        node.extFeatureId.Clear();
    }
    record.AcceptUdbRouteNode(node);
}

}  // namespace

// What the unit will call them.
class Channel_t::RouteNames_t {
public:
    RouteNames_t(const udb::Database_t& database, const RouteTypes_t& records,
                 bool calculatesRoutes)
        : mRoutes(database.Routes(), *records.header,
                  [&](const udb::Route_t& route) {
                      return PlaceOf(route, database, calculatesRoutes);
                  }),
          mWaypoints(database.Waypoints(), *records.point) {
        if (!records.point->IsMapLayout()) {
            NameTurns(database, calculatesRoutes);
        }
    }

    const NamesOnUnit_t& Routes() const { return mRoutes; }
    const NamesOnUnit_t& Waypoints() const { return mWaypoints; }
    const udb::Name_t& NameOf(const udb::RouteNode_t& turn) const { return mTurns.at(Turn(turn)); }

private:
    // Two turns with the same directions at the same place are one.
    using Turn_t = std::tuple<geo::Semicircle_t, geo::Semicircle_t, std::wstring>;
    static Turn_t Turn(const udb::RouteNode_t& node) {
        return {node.position.Lat(), node.position.Lon(), node.turnDirections};
    }

    // In the order of the database, so that the names do not depend on which route is active.
    void NameTurns(const udb::Database_t& database, bool calculatesRoutes) {
        for (const auto& [key, route] : database.Routes()) {
            for (const udb::RoutePointIntf_t* const point : PointsToSend(route, calculatesRoutes)) {
                if (!point->IsRouteNode()) {
                    continue;
                }
                const udb::RouteNode_t& node = point->RouteNode();
                const auto [turn, isNew] = mTurns.try_emplace(Turn(node));
                if (isNew) {
                    turn->second = mWaypoints.NewName(node.turnDirections, node.position);
                }
            }
        }
    }

    NamesOnUnit_t mRoutes;
    NamesOnUnit_t mWaypoints;
    std::map<Turn_t, udb::Name_t> mTurns;
};

void Channel_t::GetRoutes(udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    if (Has(gcA200)) {
        ReceiveA200(database, progress);
    } else if (Has(gcA201)) {
        ReceiveA201(database, progress);
    }
}

void Channel_t::SendRoutes(const udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    const ioa::Protocol_t transfer = Has(gcA200) ? gcA200 : gcA201;
    if (!Has(transfer) || database.Routes().empty()) {
        return;
    }
    RouteTypes_t records = MakeRouteTypes(transfer);
    const RouteNames_t names(database, records, Protocols().SupportsAutoRouting());
    const std::vector<NumberedRoute_t> routes =
        RoutesToSend(database, transfer, *records.header, names.Routes());
    if (!records.header->CanNumber(routes.back().number)) {  // it would stop the transfer halfway
        throw SendLimitExceeded_t(__FILE__, __LINE__, Text("IDS_UDB_496"));
    }
    std::size_t count = routes.size();
    for (const auto& [key, number] : routes) {
        const std::size_t points =
            PointsToSend(database.rte_find(key)->second, Protocols().SupportsAutoRouting()).size();
        count += points + (records.link && points > 0 ? points - 1 : 0);
    }
    Send(Command_t::Routes, count, progress, [&] {
        for (const auto& [key, number] : routes) {
            SendRoute(database, key, number, records, names, progress);
        }
    });
}

Channel_t::RouteTypes_t Channel_t::MakeRouteTypes(const ioa::Protocol_t& transfer) const {
    return {MakeRouteHeader(DataType(transfer, 0)), MakeWaypointType(transfer, 1),
            transfer == gcA201 ? MakeRouteLink(DataType(transfer, 2)) : nullptr};
}

// No route is stored before all have come: any of them may be the twin of the active one.
void Channel_t::ReceiveA200(udb::Database_t& database, TransferProgress_t& progress) {
    const RouteTypes_t records = MakeRouteTypes(gcA200);
    RouteCollector_t collector(gcA200, TellsAlarms(*records.point), database, mWaypointNames,
                               mLockedWaypoints);
    const auto take = [&](const iol::Packet_t* record, Packets_t& expected) {
        if (record == records.header.get()) {
            collector.Begin(*records.header);
            expected = {records.header.get(), records.point.get()};
        } else {
            collector.Add(*records.point);
        }
    };
    Receive(Command_t::Routes, progress, {records.header.get()}, take, [&] {
        collector.SaveRoutesWithActiveOne();
        collector.InsertBadRoutes();
    });
}

// What a link tells is not kept. A record that may not follow the one before is passed over.
void Channel_t::ReceiveA201(udb::Database_t& database, TransferProgress_t& progress) {
    const RouteTypes_t records = MakeRouteTypes(gcA201);
    RouteCollector_t collector(gcA201, true, database, mWaypointNames, mLockedWaypoints);
    const auto take = [&](const iol::Packet_t* record, Packets_t& expected) {
        if (record == records.header.get()) {
            collector.SaveRoutes();
            collector.Begin(*records.header);
            expected = {records.header.get(), records.point.get()};
        } else if (record == records.point.get()) {
            collector.Add(*records.point);
            expected = {records.header.get(), records.link.get()};
        } else {
            expected = {records.point.get()};
        }
    };
    Receive(Command_t::Routes, progress, {records.header.get()}, take, [&] {
        collector.SaveRoutes();
        collector.InsertBadRoutes();
    });
}

void Channel_t::SendRoute(const udb::Database_t& database, const udb::RouteId_t& key,
                          std::uint32_t number, RouteTypes_t& records, const RouteNames_t& names,
                          TransferProgress_t& progress) {
    const auto send = [&](const iol::Packet_t& record) {
        Link().SendPacket(record, gcRouteTimeout);
        progress.Increment(1);
    };
    records.header->AcceptUdbRouteId(names.Routes().KeyFor(key), number);
    SendPacket(*records.header);

    const bool calculatesRoutes = Protocols().SupportsAutoRouting();
    const auto points = PointsToSend(database.rte_find(key)->second, calculatesRoutes);
    for (const udb::RoutePointIntf_t* const point : points) {
        if (!point->IsRouteNode()) {
            AcceptVia(*records.point, point->RouteWaypoint().key, database, names.Waypoints());
        } else if (records.point->IsMapLayout()) {
            AcceptNode(*records.point, point->RouteNode(), calculatesRoutes);
        } else {
            AcceptTurn(*records.point, point->RouteNode(), names.NameOf(point->RouteNode()));
        }
        send(*records.point);
        if (records.link && point != points.back()) {
            records.link->AcceptUdbPath(calculatesRoutes && point->IsRouteNode() ? point->Path()
                                                                                 : udb::Path_t());
            send(*records.link);
        }
    }
    progress.Increment(1);  // for the header
}

}  // namespace iox
