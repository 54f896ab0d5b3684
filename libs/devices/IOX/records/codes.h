#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "IOX/exception.h"
#include "UDB/routes/path.h"
#include "UDB/values/color.h"
#include "UDB/waypoints/display_mode.h"
#include "UDB/waypoints/symbol.h"
#include "UDB/waypoints/waypoint_type.h"

// The numbers that records have where the user's data has enumerations.
namespace iox {

// Pairs codes with values, one to one.
struct CodeTable_t {
    // So many codes in a row stand for as many values in a row.
    struct Run_t {
        int code;
        int value;
        int count = 1;
    };

    std::optional<int> ValueOf(int code) const;
    int CodeOf(int value) const;
    bool Admits(int code) const { return ValueOf(code) || code == rowless || code == locked; }

    std::span<const Run_t> runs;
    int fallback;                  // the code of a value that has none
    std::optional<int> rowless{};  // a code that units send too; it means what the fallback does
    std::optional<int> locked{};   // the code of a waypoint that the unit does not give away
};

// A field that holds a code of a table. A new one holds the fallback.
template <typename Wire, typename Meaning, const CodeTable_t& table>
class Code_t {
public:
    static constexpr const CodeTable_t& mcTable = table;

    Code_t() = default;
    explicit Code_t(Meaning value) : mCode(table.CodeOf(static_cast<int>(value))) {}
    // Throws base::except::OutOfRange_t for a code that has no row.
    explicit Code_t(int code) : mCode(code) {
        if (!table.ValueOf(code)) {
            throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no such code");
        }
    }

    int Code() const { return mCode; }
    bool IsLocked() const { return mCode == table.locked; }

    // Throws WaypointLocked_t for the table's locked code.
    Meaning Value() const {
        if (IsLocked()) {
            throw WaypointLocked_t(__FILE__, __LINE__);
        }
        return static_cast<Meaning>(*table.ValueOf(table.ValueOf(mCode) ? mCode : table.fallback));
    }

    // False, and nothing taken, for a code that the table does not admit.
    bool Take(int code) {
        mCode = table.Admits(code) ? code : mCode;
        return mCode == code;
    }

    // A code that the table does not admit fails the stream.
    void Read(bin::istream& in) {
        Wire code = 0;
        if (!(in >> code).fail() && !Take(code)) {
            in.setstate(bin::ios::failbit);
        }
    }
    void Write(bin::ostream& out) const { out << static_cast<Wire>(mCode); }

private:
    int mCode = table.fallback;
};

// The tables of codes, named after the first layout that has them.
namespace tables {
extern const CodeTable_t gcColors107, gcColors108, gcColors109, gcColors110, gcTrackColors;
extern const CodeTable_t gcDisplays103, gcDisplays104;
extern const CodeTable_t gcSymbols102, gcSymbols103;
extern const CodeTable_t gcTypes108, gcTypes110, gcTypes150, gcTypes151, gcTypes152, gcTypes154;
extern const CodeTable_t gcTypes210, gcDirections210;
}  // namespace tables

// ----- Colours and display modes.

template <const CodeTable_t& table>
using ColorCode_t = Code_t<std::uint8_t, udb::Color_t, table>;

using Color107_t = ColorCode_t<tables::gcColors107>;
using Color108_t = ColorCode_t<tables::gcColors108>;

// Reads a code that has no row as the unit's default colour.
class Color110_t : public ColorCode_t<tables::gcTrackColors> {
public:
    using Code_t::Code_t;
    void Read(bin::istream& in);
};

using Dspl103_t = Code_t<std::uint8_t, udb::DisplayMode_t, tables::gcDisplays103>;
using Dspl104_t = Code_t<std::uint8_t, udb::DisplayMode_t, tables::gcDisplays104>;

// Colour and display mode in one byte: the colour in bits 0 to 4, the display mode in bits 5 and 6.
// A part that has no row fails the stream if it is strict, and is otherwise read as the fallback.
template <const CodeTable_t& colors, bool isStrict>
class DsplColor_t {
public:
    DsplColor_t() = default;
    DsplColor_t(udb::Color_t color, udb::DisplayMode_t mode) : mColor(color), mDisplay(mode) {}

    udb::Color_t Color() const { return mColor.Value(); }
    udb::DisplayMode_t DisplayMode() const { return mDisplay.Value(); }

    void Read(bin::istream& in) {
        std::uint8_t both = 0;
        in >> both;
        *this = {};
        const bool hasColor = mColor.Take(both & mcColorMask);
        const bool hasDisplay = mDisplay.Take(both >> mcDisplayShift & mcDisplayMask);
        if (isStrict && !(hasColor && hasDisplay)) {
            in.setstate(bin::ios::failbit);
        }
    }
    void Write(bin::ostream& out) const {
        out << static_cast<std::uint8_t>(mColor.Code() | mDisplay.Code() << mcDisplayShift);
    }

private:
    static constexpr int mcColorMask = 0x1F;
    static constexpr int mcDisplayShift = 5;
    static constexpr int mcDisplayMask = 0x03;

    ColorCode_t<colors> mColor;
    Dspl103_t mDisplay;
};

using DsplColor109_t = DsplColor_t<tables::gcColors109, true>;
using DsplColor110_t = DsplColor_t<tables::gcColors110, false>;

// ----- Symbols.

// A symbol of the large table. It is the dot when it is new, when the code that is read has no row,
// and when the code to be written does not fit the field.
template <typename Wire>
class LargeSymbol_t : public Code_t<Wire, udb::Symbol_t, tables::gcSymbols102> {
    using Base_t = Code_t<Wire, udb::Symbol_t, tables::gcSymbols102>;

public:
    explicit LargeSymbol_t(udb::Symbol_t symbol = udb::Symbol_t::Dot) : Base_t(symbol) {}

    void Read(bin::istream& in) {
        Wire code = 0;
        in >> code;
        *this = LargeSymbol_t();
        this->Take(code);
    }
    void Write(bin::ostream& out) const {
        const bool fits = static_cast<Wire>(this->Code()) == this->Code();
        out << static_cast<Wire>(fits ? this->Code() : LargeSymbol_t().Code());
    }
};

using Smbl101_t = LargeSymbol_t<std::uint8_t>;
using Smbl102_t = LargeSymbol_t<std::uint16_t>;
using Smbl103_t = Code_t<std::uint8_t, udb::Symbol_t, tables::gcSymbols103>;

// ----- Classes of waypoints and of route links.

template <const CodeTable_t& table>
using ClassCode_t = Code_t<std::uint8_t, udb::WaypointType_t::Type_t, table>;

using Type108_t = ClassCode_t<tables::gcTypes108>;
using Type110_t = ClassCode_t<tables::gcTypes110>;
using Type150_t = ClassCode_t<tables::gcTypes150>;
using Type151_t = ClassCode_t<tables::gcTypes151>;
using Type152_t = ClassCode_t<tables::gcTypes152>;

// The types 5 to 7 are received, but sent as waypoints of the user's.
class Type154_t : public ClassCode_t<tables::gcTypes154> {
public:
    Type154_t() = default;
    explicit Type154_t(udb::WaypointType_t::Type_t type);

    // Waypoints of those types, and of the class that has no row, may share their names.
    bool HasUniqueNames() const;
};

using Type210_t = Code_t<std::uint16_t, udb::Path_t::Type_t, tables::gcTypes210>;
using Direction210_t = Code_t<std::uint8_t, udb::Path_t::Direction_t, tables::gcDirections210>;

}  // namespace iox
