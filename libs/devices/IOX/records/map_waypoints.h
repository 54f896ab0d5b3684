#pragma once

#include <cstdint>
#include <string>

#include "GLO/gps_time.h"
#include "IOX/records/codes.h"
#include "IOX/records/texts.h"
#include "IOX/records/waypoint.h"

// The layouts of units with maps. They name a waypoint's feature, and can be nodes of a route.
//
//     head       [1], class, colour and display, attributes, symbol, class of the feature
//     place      map id, feature or link id, extended id, position, altitude, depth, proximity,
//                state, country
//     more       from D109 on the time en route; in D110 also temperature, time and categories
//     texts      name, comment, facility, city, address, cross road
//
// What is sent has passed the class rules (EnforceConstraints), which cut the texts and empty those
// that its class does not have.
namespace iox {

// What the layouts of units with maps have in common.
class MapWaypoint_t : public Waypoint_t {
public:
    using Waypoint_t::Waypoint_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override;
    bool IsMapLayout() const override { return true; }
    void AcceptUdbRouteNode(const udb::RouteNode_t& node) override;
    void ProduceUdbRouteNode(udb::RouteNode_t& node) const override;
    bool IsRouteNode() const override { return mIds.extFeatureId.IsRouteNode(); }

protected:
    // The type, or User if the layout has no class for it.
    virtual udb::WaypointType_t::Type_t TypeOnWire(udb::WaypointType_t type) const;
    // Whether the field of the feature id holds the link id.
    virtual bool HasLinkIds() const { return false; }

    void ReadPlace(bin::istream& in);
    void WritePlace(bin::ostream& out) const;
    void ReadTexts(bin::istream& in);
    void WriteTexts(bin::ostream& out) const;

    // The fields of the head.
    udb::WaypointType_t::Type_t mType = udb::WaypointType_t::User;
    udb::DisplayMode_t mDisplayMode = udb::DisplayMode_t::SymbolAndName;
    Smbl102_t mSymbol;
    udb::MapIds_t mIds;  // `featureId` is the one field for both ids

private:
    void EnforceConstraints();

    Measurement_t mAltitude;
    Measurement_t mDepth;
    Measurement_t mProximity;
    FixedIoString_t mState{2};
    FixedIoString_t mCountry{2};
    std::string mIdent;
    VariableIoString_t mComment;
    VariableIoString_t mFacility;
    VariableIoString_t mCity;
    VariableIoString_t mAddress;
    VariableIoString_t mCrossRoad;
};

// A feature whose class does not fit its one byte is sent as a plain waypoint of the user's.
class D108Wpt_t : public MapWaypoint_t {
public:
    using MapWaypoint_t::MapWaypoint_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void AcceptUdbRouteNode(const udb::RouteNode_t& node) override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Reading it throws glo::CommunicationsError_t when the first byte or the attributes are those of
// another layout.
class D109Wpt_t : public MapWaypoint_t {
public:
    using MapWaypoint_t::MapWaypoint_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void AcceptUdbRouteNode(const udb::RouteNode_t& node) override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

    // Reads the fields from the start to the time en route. Of the attributes only the bits of the
    // mask count.
    template <typename Class, typename Look>
    void ReadFront(bin::istream& in, std::uint8_t attributes, std::uint8_t mask);
    template <typename Class, typename Look>
    void WriteFront(bin::ostream& out, std::uint8_t attributes) const;

private:
    std::uint32_t mSecondsEnRoute = 0;
};

// The same bytes as D109, of a unit that calculates routes.
class D109BWpt_t : public D109Wpt_t {
public:
    using D109Wpt_t::D109Wpt_t;

protected:
    bool HasLinkIds() const override { return true; }
};

class D110Wpt_t : public D109BWpt_t {
public:
    using D109BWpt_t::D109BWpt_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    void AcceptUdbRouteNode(const udb::RouteNode_t& node) override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    udb::WaypointType_t::Type_t TypeOnWire(udb::WaypointType_t type) const override;

private:
    static constexpr unsigned int mcNoTime = 0xFFFFFFFF;

    Measurement_t mTemperature;
    glo::GpsTime_t mCreationTime{mcNoTime};
    std::uint16_t mCategories = 0;
};

}  // namespace iox
