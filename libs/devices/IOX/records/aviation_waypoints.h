#pragma once

#include <cstdint>

#include "IOX/records/plain_waypoints.h"

// The layouts of aviation units. They tell of a facility, and the waypoint's class decides how
// much. Those class rules also run after reading, but only when the frame has bytes to spare.
namespace iox {

struct Facility_t {
    void Accept(const udb::Waypoint_t& waypoint);  // its street address is the name
    void Produce(udb::Waypoint_t& waypoint) const;

    FixedIoString_t name{30};
    FixedIoString_t city{24};
    FixedIoString_t state{2};
    FixedIoString_t country{2};
    std::int16_t altitude = 0;  // metres; it counts only for an airport
};

template <typename Code>
struct ClassField_t : Code {
    void Accept(const udb::WaypointId_t& key, const udb::Waypoint_t&) {
        Code::operator=(Code(key.Type().Type()));
    }
    void Produce(udb::WaypointId_t& key, udb::Waypoint_t& waypoint) const {
        key.Type(this->Value());
        if (key.Type() != udb::WaypointType_t::Airport) {
            waypoint.Altitude({});
        }
    }
};

// Name, country, class, position, altitude, city, state, facility, comment: 115 bytes.
class D150Wpt_t : public Waypoint_t {
public:
    using Waypoint_t::Waypoint_t;

    // Applies no class rules.
    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

private:
    IdentFixedIoString_t mIdent{gcIdentWidth};
    ClassField_t<Type150_t> mClass;
    Facility_t mFacility;
    FixedIoString_t mComment{gcCommentWidth};
};

// D100, proximity, facility, city, state, altitude, country, an unused byte: 123 bytes.
class D151Base_t : public D101Base_t {
public:
    using D101Base_t::D101Base_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    void Type(udb::WaypointType_t type);  // applies the class rules

private:
    Facility_t mFacility;
};

// The fields of D151Base_t, a class and more. A locked class throws WaypointLocked_t when the
// waypoint is produced.
template <typename Code, typename... More>
class Classed_t : public Extended_t<D151Base_t, ClassField_t<Code>, More...> {
    using Layout_t = Extended_t<D151Base_t, ClassField_t<Code>, More...>;

public:
    using Layout_t::Layout_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override {
        Layout_t::AcceptUdbWaypoint(key, waypoint);
        this->Type(Class().Value());
    }

protected:
    void Read(iol::FrameStream_t& in) override {
        Layout_t::Read(in);
        if (in.good() && !Class().IsLocked()) {
            this->Type(Class().Value());
        }
    }

    const Code& Class() const { return std::get<0>(this->mFields); }
};

using D151Wpt_t = Classed_t<Type151_t>;
using D152Wpt_t = Classed_t<Type152_t>;
using D155Wpt_t =
    KeepingSpaces_t<Classed_t<Type152_t, SymbolField_t<Smbl102_t>, DisplayField_t<Dspl104_t>>>;

class D154Wpt_t : public Classed_t<Type154_t, SymbolField_t<Smbl102_t>> {
public:
    using Classed_t::Classed_t;

    bool IsUniquenessGuaranteed() const override { return Class().HasUniqueNames(); }
};

}  // namespace iox
