#pragma once

#include <cstdint>
#include <string>

#include "IOX/records/codes.h"
#include "IOX/records/texts.h"
#include "IOX/records/waypoint.h"

// The layouts of the oldest units: little more than a name and a position.
namespace iox {

// ----- Fields that layouts add to D100.

// 0 when it is unknown, and received as a distance all the same.
class ProximityField_t {
public:
    void Accept(const udb::WaypointId_t&, const udb::Waypoint_t& waypoint);
    void Produce(udb::WaypointId_t&, udb::Waypoint_t& waypoint) const;
    void Read(bin::istream& in) { in >> mDistance; }
    void Write(bin::ostream& out) const { out << mDistance; }

private:
    float mDistance = 0;
};

template <typename Code>
struct SymbolField_t : Code {
    void Accept(const udb::WaypointId_t&, const udb::Waypoint_t& waypoint) {
        Code::operator=(Code(waypoint.Symbol()));
    }
    void Produce(udb::WaypointId_t&, udb::Waypoint_t& waypoint) const {
        waypoint.Symbol(this->Value());
    }
};

template <typename Code>
struct DisplayField_t : Code {
    void Accept(const udb::WaypointId_t&, const udb::Waypoint_t& waypoint) {
        Code::operator=(Code(waypoint.DisplayMode()));
    }
    void Produce(udb::WaypointId_t&, udb::Waypoint_t& waypoint) const {
        waypoint.DisplayMode(this->Value());
    }
};

struct ColorField_t : Color107_t {
    void Accept(const udb::WaypointId_t&, const udb::Waypoint_t&) {
        Color107_t::operator=(Color107_t(gcWaypointColor));
    }
    void Produce(udb::WaypointId_t&, udb::Waypoint_t&) const {}
};

// ----- Layouts of a fixed size.

inline constexpr std::size_t gcIdentWidth = 6;
inline constexpr std::size_t gcCommentWidth = 40;

// Name (6 bytes), position, 4 unused bytes, comment (40 bytes). The name loses its blanks.
class D100Wpt_t : public Waypoint_t {
public:
    using Waypoint_t::Waypoint_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    virtual bool KeepsSpaces() const { return false; }

private:
    IdentFixedIoString_t Ident(const std::wstring& name) const;

    IdentFixedIoString_t mIdent{gcIdentWidth};
    FixedIoString_t mComment{gcCommentWidth};
};

template <typename Layout>
class KeepingSpaces_t : public Layout {
public:
    using Layout::Layout;

protected:
    bool KeepsSpaces() const override { return true; }
};

using D101Base_t = Extended_t<D100Wpt_t, ProximityField_t>;
using D101Wpt_t = Extended_t<D101Base_t, SymbolField_t<Smbl101_t>>;
using D102Wpt_t = Extended_t<D101Base_t, SymbolField_t<Smbl102_t>>;
using D103Wpt_t = Extended_t<D100Wpt_t, SymbolField_t<Smbl103_t>, DisplayField_t<Dspl103_t>>;
using D104Wpt_t = KeepingSpaces_t<Extended_t<D102Wpt_t, DisplayField_t<Dspl104_t>>>;
using D107Wpt_t = Extended_t<D103Wpt_t, ProximityField_t, ColorField_t>;
using D400Prx_t = D101Base_t;
using D403Prx_t = Extended_t<D103Wpt_t, ProximityField_t>;

// ----- Layouts with a longer name.

// Position, symbol, name.
class D105Wpt_t : public Waypoint_t {
public:
    using Waypoint_t::Waypoint_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const override {
        return IdentVariableIoString_t{name}.Cut(freeBytes);
    }

protected:
    void Read(iol::FrameStream_t& in) override { ReadFields(in, mPosition, mSymbol, mIdent); }
    void Write(iol::FrameStream_t& out) const override {
        WriteFields(out, mPosition, mSymbol, mIdent);
    }

private:
    Smbl102_t mSymbol;
    IdentVariableIoString_t mIdent;
};

// Class, 13 bytes that name a feature of the unit's map, all of D105, the name of a link. Only the
// class reaches the user's data. Features are sent with a class that units don't send, and that
// is not read.
class D106Wpt_t : public D105Wpt_t {
public:
    using D105Wpt_t::D105Wpt_t;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

private:
    struct Subclass_t {
        void Read(bin::istream& in);
        void Write(bin::ostream& out) const {
            WriteFields(out, first, second, kind, fourth, fifth);
        }

        std::uint32_t first = udb::MapIds_t::gcNoId;
        std::uint16_t second = 0;
        std::uint8_t kind = mcNoKind;
        std::uint32_t fourth = udb::MapIds_t::gcNoId;
        std::uint16_t fifth = 0;

        static constexpr std::uint8_t mcNoKind = 0xFF;
    };

    std::uint8_t mClass = 0;
    Subclass_t mSubclass;
    std::string mLinkIdent;
};

}  // namespace iox
