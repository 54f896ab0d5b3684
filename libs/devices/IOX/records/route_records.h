#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "IOL/packet.h"
#include "IOX/records/codes.h"
#include "IOX/records/texts.h"
#include "UDB/routes/path.h"
#include "UDB/routes/route_id.h"

// What a route has beside its points, which are waypoint records.
namespace iox {

// The number of the route that the unit is following.
inline constexpr std::uint32_t gcActiveRouteNumber = 0;

class RouteHeaderInterface_t {
public:
    virtual ~RouteHeaderInterface_t() = default;

    // A layout with a number throws base::except::OutOfRange_t from 256 on.
    virtual void AcceptUdbRouteId(const udb::RouteId_t& key, std::uint32_t number) = 0;
    // The name comes as `ident`, for TextFromUnit(). Without one the key asks for an automatic
    // name.
    virtual void ProduceUdbRouteId(std::string& ident, udb::RouteId_t& key,
                                   bool& isActive) const = 0;
};

class RouteHeader_t : public RouteHeaderInterface_t, public iol::Packet_t {
public:
    RouteHeader_t() : Packet_t(29) {}

    // Whether a route of that number can have this header.
    virtual bool CanNumber(std::uint32_t /*number*/) const { return true; }
    // What comes back of the route's name, as WaypointInterface_t::NameOnUnit tells it. Empty in a
    // layout without names.
    virtual std::wstring NameOnUnit(const std::wstring& /*name*/, std::size_t /*freeBytes*/) const {
        return {};
    }
    void ProduceUdbRouteId(std::string& ident, udb::RouteId_t& key, bool& isActive) const override;

protected:
    virtual std::wstring Name() const { return {}; }
    virtual bool IsActive() const { return false; }
};

// A header with a number.
class D200RteHdr_t : public RouteHeader_t {
public:
    bool CanNumber(std::uint32_t number) const override;
    void AcceptUdbRouteId(const udb::RouteId_t& key, std::uint32_t number) override;

protected:
    void Read(iol::FrameStream_t& in) override { in >> mNumber; }
    void Write(iol::FrameStream_t& out) const override { out << mNumber; }
    bool IsActive() const override { return mNumber == gcActiveRouteNumber; }

private:
    std::uint8_t mNumber = 0;
};

// A header with a number and a name.
class D201RteHdr_t : public D200RteHdr_t {
public:
    void AcceptUdbRouteId(const udb::RouteId_t& key, std::uint32_t number) override;
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override {
        return IdentFixedIoString_t(mName.width, name).Cut(freeBytes);
    }

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    std::wstring Name() const override { return mName.text; }

private:
    IdentFixedIoString_t mName{20};
};

// A header with a longer name.
class D202RteHdr_t : public RouteHeader_t {
public:
    void AcceptUdbRouteId(const udb::RouteId_t& key, std::uint32_t) override {
        mName.text = key.Name().Str();
    }
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override {
        return IdentVariableIoString_t{name}.Cut(freeBytes);
    }

protected:
    void Read(iol::FrameStream_t& in) override { mName.Read(in); }
    void Write(iol::FrameStream_t& out) const override { mName.Write(out); }
    std::wstring Name() const override { return mName.text; }

private:
    IdentVariableIoString_t mName;
};

// The road between two points of a route, without its shape.
class RteLinkInterface_t {
public:
    virtual ~RteLinkInterface_t() = default;

    virtual void AcceptUdbPath(const udb::Path_t& leg) = 0;
    virtual void ProduceUdbPath(udb::Path_t& leg) const = 0;
};

class RteLink_t : public RteLinkInterface_t, public iol::Packet_t {
public:
    RteLink_t() : Packet_t(98) {}
};

// Class, direction, link type, map id, link id, extended id, name. A leg whose link type does not
// fit its one byte is sent as a direct one.
class D210RteLink_t : public RteLink_t {
public:
    void AcceptUdbPath(const udb::Path_t& leg) override;
    void ProduceUdbPath(udb::Path_t& leg) const override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

private:
    Type210_t mClass;
    Direction210_t mDirection;
    std::uint8_t mLinkType = 0;
    std::uint32_t mMapId = 0;
    std::uint32_t mLinkId = udb::MapIds_t::gcNoId;
    udb::ExtFeatureId_t mExtFeatureId;
    VariableIoString_t mIdent;
};

}  // namespace iox
