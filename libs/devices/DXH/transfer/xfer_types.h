#pragma once

#include <set>

namespace udb {
class Database_t;
}

namespace dxh {

enum class XferDirection_t : int { ToDevice = 0, FromDevice = 1 };

// The kinds of user data that a transfer takes along.
class XferTypes_t {
public:
    enum class Type_t : int { Maps = 0, Waypoints = 1, ProxWaypoints = 2, Routes = 3, Tracks = 4 };

    XferTypes_t(bool maps, bool waypoints, bool proxWaypoints, bool routes, bool tracks);
    explicit XferTypes_t(bool all) : XferTypes_t(all, all, all, all, all) {}
    // The kinds that the database has something of. Places on the map alone are no waypoints.
    explicit XferTypes_t(const udb::Database_t& database);

    bool Maps() const { return Has(Type_t::Maps); }
    bool Waypoints() const { return Has(Type_t::Waypoints); }
    bool ProxWaypoints() const { return Has(Type_t::ProxWaypoints); }
    bool Routes() const { return Has(Type_t::Routes); }
    bool Tracks() const { return Has(Type_t::Tracks); }
    void Maps(bool on) { Put(Type_t::Maps, on); }
    void Waypoints(bool on) { Put(Type_t::Waypoints, on); }
    void ProxWaypoints(bool on) { Put(Type_t::ProxWaypoints, on); }
    void Routes(bool on) { Put(Type_t::Routes, on); }
    void Tracks(bool on) { Put(Type_t::Tracks, on); }

    bool All() const { return *this == XferTypes_t(true); }
    void All(bool on) { *this = XferTypes_t(on); }
    bool None() const { return mTypes.empty(); }
    bool Any() const { return !None(); }

    static XferTypes_t Intersection(const XferTypes_t& a, const XferTypes_t& b);
    static XferTypes_t Union(const XferTypes_t& a, const XferTypes_t& b);
    static XferTypes_t Difference(const XferTypes_t& a, const XferTypes_t& b);  // a without b

    friend bool operator==(const XferTypes_t&, const XferTypes_t&) = default;

private:
    bool Has(Type_t type) const { return mTypes.contains(type); }
    void Put(Type_t type, bool on);

    std::set<Type_t> mTypes;
};

// Takes the other waypoints, routes and tracks out of a database. Waypoints that a route passes
// stay with it. Maps and overlays stay too.
void KeepOnly(const XferTypes_t& types, udb::Database_t& database);

}  // namespace dxh
