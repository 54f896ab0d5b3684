// The bytes of each layout, worked out by hand.
#include <set>

#include "IOA/exception.h"
#include "IOX/protocols.h"
#include "IOX/records/route_records.h"
#include "IOX/records/track_records.h"
#include "IOX/records/type_factory.h"
#include "IOX/records/waypoint.h"
#include "IOX/testing.h"

using namespace iox;
using namespace iox::testing;

namespace {

// Both numbers are in the unit's integers, where 2^31 stands for 180 degrees: about 38.85 north
// and 94.80 west.
const geo::Position_t cMill(463498554, -1131008055);
// The same two integers with the least significant byte first: 463498554 is 0x1BA06D3A and so is
// listed as 3a6da01b.
const std::string cAtMill = " 3a6da01b c92f96bc ";
// The four bytes that a layout sends for a float without a value, such as an altitude nobody has
// set.
const std::string cUnknown = " 51590469 ";
const std::string cNoFeature = " 0000 00000000 ffffffff ffffffffffffffff ";
// Units count seconds from 1989-12-31T00:00:00Z, which is 631065600 here. Noon is therefore sent
// as 802094400, the 40fdce2f in the listings below.
const glo::Time_t cNoon(1433160000L);  // 2015-06-01T12:00:00Z

// As a listing.
std::string Padded(std::string text, std::size_t width) {
    // This also cuts: a text longer than the field loses its end, as it does in a record of fixed
    // width.
    text.resize(width, ' ');
    std::string listing;
    // The byte has to be unsigned, since a negative char would index before the start of the
    // digits.
    for (const unsigned char byte : text) {
        listing += {"0123456789abcdef"[byte / 16], "0123456789abcdef"[byte % 16]};
    }
    return " " + listing + " ";
}

// Symbol, display mode, proximity and temperature stay unset, so the listings also show what goes
// out for a waypoint without them. The mixed case shows which layouts turn texts into capitals.
udb::Waypoint_t OldMill() {
    udb::Waypoint_t mill(cMill);
    mill.Description(L"By the river");
    mill.City(L"Olathe");
    mill.Address(L"1 Main");
    mill.State(L"KS");
    mill.Country(L"US");
    mill.Altitude(321.5);
    mill.CreationTime(cNoon);
    return mill;
}

// The protocols matter to some layouts: with A904, D109 treats one of its numbers as a link id.
std::unique_ptr<Waypoint_t> Layout(unsigned short number, const std::string& protocols = "") {
    return MakeWaypoint(gcA100, {'D', number}, ProtocolsOf(protocols));
}

std::string Sent(unsigned short layout, const udb::WaypointId_t& key,
                 const udb::Waypoint_t& waypoint) {
    const auto record = Layout(layout);
    record->AcceptUdbWaypoint(key, waypoint);
    return BytesOf(record->ProduceFrame());
}

// Reading happens in the constructor, so a refused record shows up as an exception from it, which
// EXPECT_THROW and outcome() rely on.
struct Received_t {
    Received_t(unsigned short layout, const std::string& bytes, const std::string& protocols = "") {
        const auto record = Layout(layout, protocols);
        record->AcceptFrame(Frame(35, bytes));
        record->ProduceUdbWaypoint(ident, key, waypoint);
    }

    std::string ident;
    udb::WaypointId_t key;
    udb::Waypoint_t waypoint;
};

// Overwrites as many bytes as the listing has and shifts nothing, so offsets stay those of the
// whole record.
std::string With(std::string bytes, std::size_t offset, const std::string& listing) {
    return bytes.replace(offset, Bytes(listing).size(), Bytes(listing));
}

std::string MillAs(unsigned short layout, Type_t type = Type_t::User) {
    return Sent(layout, Wpt(L"Old Mill", type), OldMill());
}

}  // namespace

TEST(WaypointRecords, EachLayoutInBothDirections) {
    // "Old Mill" without its blank is OLDMILL, cut to OLDMIL at six bytes. A layout that keeps
    // blanks cuts the name itself and gets OLD MI.
    const std::string rest = cAtMill + "00000000" + Padded("BY THE RIVER", 40);
    const std::string d100 = Padded("OLDMIL", 6) + rest;
    const std::string spaced = Padded("OLD MI", 6) + rest;
    // The place of the facility's fields, which a user waypoint leaves empty: four zero bytes, 56
    // blanks for name (30), city (24) and state (2), then altitude, country and one unused byte.
    // That is 65 bytes, which puts the class at offset 58 + 65 = 123.
    const std::string noFacility = "00000000" + Padded("", 56) + "0000 2020 00";
    // Symbol, map ids, position, altitude (321.5 is 00c0a043), two floats without a value, then
    // state and country as "KSUS".
    const std::string place =
        "5c20" + cNoFeature + cAtMill + "00c0a043" + cUnknown + cUnknown + "4b535553";
    // The four zero bytes are four empty texts, each just its terminator. A user waypoint sends
    // neither its city nor its address here.
    const std::string texts = "'Old Mill' 'By the river' 00000000";
    // The default symbol 141 survives where a layout has a two-byte symbol or none. D101, D103,
    // D107 and D403 have a one-byte code, and 18 comes back from it.
    const struct {
        unsigned short layout;
        std::string listing;
        std::string ident;
        int symbol;  // that comes back
    } cases[] = {
        {100, d100, "OLDMIL", 141},
        {101, d100 + "00000000 12", "OLDMIL", 18},
        {102, d100 + "00000000 5c20", "OLDMIL", 141},
        {103, d100 + "00 00", "OLDMIL", 18},
        {104, spaced + "00000000 5c20 03", "OLD MI", 141},
        {105, cAtMill + "5c20 'Old Mill'", "Old Mill", 141},
        {106, "00 ffffffff 0000 ff ffffffff 0000" + cAtMill + "5c20 'Old Mill' 00", "Old Mill",
         141},
        {107, d100 + "00 00 00000000 00", "OLDMIL", 18},
        {108, "00080060" + place + texts, "Old Mill", 141},
        {109, "01000870" + place + "00000000" + texts, "Old Mill", 141},
        {110, "01000880" + place + "00000000" + cUnknown + "40fdce2f 0000" + texts, "Old Mill",
         141},
        {150,
         Padded("OLD MI", 6) + "5553 04" + cAtMill + "4101" + Padded("OLATHE", 24) + "4b53" +
             Padded("1 MAIN", 30) + Padded("BY THE RIVER", 40),
         "OLD MI", 141},
        {151, d100 + noFacility + "02", "OLDMIL", 141},
        {152, d100 + noFacility + "04", "OLDMIL", 141},
        {154, d100 + noFacility + "04 5c20", "OLDMIL", 141},
        {155, spaced + noFacility + "04 5c20 03", "OLD MI", 141},
        {400, d100 + "00000000", "OLDMIL", 141},
        {403, d100 + "00 00 00000000", "OLDMIL", 18},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.layout);
        const std::string bytes = Bytes(c.listing);
        EXPECT_EQ(MillAs(c.layout), bytes);
        // Bytes after the last field must not disturb the values checked here. The city is a
        // different matter in D150 and D151, as a later test shows.
        for (const char* spare : {"", "xy"}) {
            const Received_t received(c.layout, bytes + spare);
            EXPECT_EQ(received.ident, c.ident);
            // The name is handed over only as `ident`, so the key has to stay without one.
            EXPECT_EQ(received.key.Name().Str(), L"");
            EXPECT_EQ(received.key.Type(), Type_t::User);
            EXPECT_EQ(received.waypoint.Position(), cMill);
            EXPECT_EQ(static_cast<int>(received.waypoint.Symbol()), c.symbol);
        }
        // Each shorter piece, from the empty frame to one byte too few, must be refused. In a
        // layout that ends in a text, the last cut takes away just the terminator.
        for (std::size_t size = 0; size < bytes.size(); ++size) {
            EXPECT_THROW(Received_t(c.layout, bytes.substr(0, size)), iol::BadFrame_t) << size;
        }
    }
    EXPECT_THROW(Layout(153), ioa::DataTypeNotFound_t);
}

TEST(WaypointRecords, RefusedAndForgivenBytes) {
    // Puts the result or the name of the exception into one string, so that a single table can
    // hold accepted and refused bytes side by side.
    const auto outcome = [](unsigned short layout, std::size_t offset, const std::string& listing) {
        try {
            const Received_t got(layout, With(MillAs(layout), offset, listing));
            return "type " + std::to_string(got.key.Type().Type()) + ", symbol " +
                   std::to_string(static_cast<int>(got.waypoint.Symbol())) + ", display " +
                   std::to_string(static_cast<int>(got.waypoint.DisplayMode()));
        } catch (const glo::Exception_t& error) {
            return plat::ReadableUtf8(plat::ReadableWide(error.ExceptionName()));
        }
    };
    // Latitude 0x40000000 is exactly 90 degrees and passes, one more does not. D103 takes symbol
    // 15 and refuses 16. Offset 7 of D106 is the kind, after 1 + 4 + 2 bytes. Byte 2 of D109 and
    // D110 holds the color in its low five bits and the display above them: 5f is color 1f with
    // display 2. Display 3 is refused by D109 (60) but accepted by D110 (7f). In D151, D154 and
    // D155 offset 123 is the class, where 03 and 09 mean a locked waypoint in the first two.
    const std::tuple<unsigned short, std::size_t, std::string, std::string> cases[] = {
        {100, 6, "01000040", "iox::InvalidUserData_t"},
        {100, 6, "00000040", "type 0, symbol 141, display 1"},
        {102, 62, "1400", "type 0, symbol 18, display 1"},
        {103, 58, "0f01", "type 0, symbol 67, display 0"},
        {103, 58, "10", "iol::BadFrame_t"},
        {104, 64, "00", "type 0, symbol 141, display 1"},
        {104, 64, "02", "iol::BadFrame_t"},
        {106, 0, "94", "type 10, symbol 141, display 1"},
        {106, 0, "ff", "iol::BadFrame_t"},
        {106, 7, "a8", "iol::BadFrame_t"},
        {107, 64, "04", "iol::BadFrame_t"},
        {108, 0, "81ff0200 001e", "type 9, symbol 500, display 2"},
        {108, 0, "ff", "type 0, symbol 141, display 1"},
        {108, 0, "47", "iol::BadFrame_t"},
        {108, 1, "10", "iol::BadFrame_t"},
        {109, 0, "02", "glo::CommunicationsError_t"},
        {109, 1, "01", "iol::BadFrame_t"},
        {109, 2, "5f7f", "type 0, symbol 141, display 2"},
        {109, 2, "10", "iol::BadFrame_t"},
        {109, 2, "60", "iol::BadFrame_t"},
        {109, 3, "60", "glo::CommunicationsError_t"},
        {110, 1, "017f", "type 13, symbol 141, display 1"},
        {110, 3, "81", "glo::CommunicationsError_t"},
        {150, 8, "07", "iol::BadFrame_t"},
        {151, 123, "03", "iox::WaypointLocked_t"},
        {154, 123, "08", "type 0, symbol 141, display 1"},
        {154, 123, "09", "iox::WaypointLocked_t"},
        {155, 123, "01 0000 05", "type 2, symbol 0, display 2"},
    };
    for (const auto& [layout, offset, listing, expected] : cases) {
        EXPECT_EQ(outcome(layout, offset, listing), expected) << layout << ": " << listing;
    }
}

TEST(WaypointRecords, TheClassDecidesWhichFieldsTravel) {
    // The fixed part of D108 has 48 bytes, and the six texts follow: name, comment, facility,
    // city, address, crossing road.
    EXPECT_EQ(MillAs(108, Type_t::MapAddress).substr(48), Bytes("'Old Mill' 000000 '1 Main' 00"));
    EXPECT_EQ(MillAs(108, Type_t::Airport).substr(48), Bytes("'Old Mill' 0000 'Olathe' 0000"));
    // D108 has no class for this type and sends it as a user waypoint, while D110 has one of its
    // own.
    EXPECT_EQ(MillAs(108, Type_t::DeviceClass13), MillAs(108));
    EXPECT_EQ(MillAs(110, Type_t::DeviceClass13)[1], 1);
    // This is the class that D106 refuses when it reads, so a feature sent this way can't be read
    // back.
    EXPECT_EQ(MillAs(106, Type_t::MapLine)[0], '\xff');
    EXPECT_EQ(MillAs(154, Type_t::DeviceClass6), MillAs(154));

    const std::string airport = MillAs(151, Type_t::Airport);
    // An airport fills what noFacility left empty, from offset 62 on. Altitude is in whole meters,
    // so 321.5 goes as 321, or 0x0141.
    EXPECT_EQ(airport.substr(62),
              Bytes(Padded("1 MAIN", 30) + Padded("OLATHE", 24) + "4b53 4101 5553 00 00"));
    // Offset 18 is the comment, after 6 + 8 + 4 bytes. With blanks there, the facility's name
    // becomes the description.
    const Received_t nameless(151, With(airport, 18, Padded("", 40)));
    EXPECT_EQ(nameless.waypoint.Description(), L"1 MAIN");
    EXPECT_TRUE(nameless.waypoint.Altitude().Equal(321));

    // Class 02 makes the airport a user waypoint in D151. Its altitude is then ignored though the
    // bytes hold 321, and its city counts only until a single byte follows the record.
    for (const auto& [layout, bytes] :
         {std::pair(151, With(airport, 123, "02")), {150, MillAs(150)}}) {
        EXPECT_FALSE(Received_t(layout, bytes).waypoint.Altitude().IsKnown());
        EXPECT_EQ(Received_t(layout, bytes).waypoint.City(), L"OLATHE");
        EXPECT_EQ(Received_t(layout, bytes + "x").waypoint.City(), L"");
    }
    // For a user waypoint without city and address, the crossing road serves as the city and the
    // facility as the address.
    const Received_t crossing(108, MillAs(108).substr(0, 48) + Bytes("'X' 00 'Inn' 00 00 'Elm'"));
    EXPECT_EQ(crossing.waypoint.City() + L"," + crossing.waypoint.Address(), L"Elm,Inn");
}

TEST(WaypointRecords, NumbersThatAreUnknownOrTooLarge) {
    EXPECT_FALSE(Received_t(108, MillAs(108)).waypoint.Proximity().IsKnown());
    // These old layouts can't tell an unknown proximity from zero, so zero comes back as a known
    // distance.
    EXPECT_TRUE(Received_t(400, MillAs(400)).waypoint.Proximity().Equal(0));
    // The bytes are a NaN, which must not reach the user's data as a number.
    EXPECT_FALSE(Received_t(400, With(MillAs(400), 58, "0000c07f")).waypoint.Proximity().IsKnown());
    EXPECT_TRUE(Received_t(110, MillAs(110)).waypoint.CreationTime().Equal(cNoon));
    // Offset 56 is the time in D110, and all bits set means that there is none.
    EXPECT_FALSE(
        Received_t(110, With(MillAs(110), 56, "ffffffff")).waypoint.CreationTime().IsKnown());

    udb::Waypoint_t odd = OldMill();
    // The two bytes at offset 17 are unsigned. 40000.7 loses its fraction and becomes 0x9c40, and
    // values outside 0 to 65535 go to the nearer end instead of wrapping.
    for (const auto& [altitude, listing] :
         {std::pair(40000.7, "409c"), {1e300, "ffff"}, {-1e300, "0000"}}) {
        odd.Altitude(altitude);
        EXPECT_EQ(Sent(150, Wpt(L"A"), odd).substr(17, 2), Bytes(listing));
    }
    // 249 lies just past the symbols that have a code, so a substitute code is sent.
    odd.Symbol(udb::Symbol_t{249});
    // This is before the unit's first second, so the record says that the time is unknown.
    odd.CreationTime(glo::Time_t(1000L));
    odd.Temperature(20.0);
    odd.Categories(0x8001);
    EXPECT_EQ(Sent(110, Wpt(L"A"), odd).substr(4, 2), Bytes("2400"));
    EXPECT_EQ(Sent(110, Wpt(L"A"), odd).substr(52, 10), Bytes("0000a041 ffffffff 0180"));
}

TEST(WaypointRecords, Texts) {
    EXPECT_EQ(Sent(103, Wpt(L"Camp 2"), {}).substr(0, 6), "CAMP2 ");
    EXPECT_EQ(Sent(104, Wpt(L"Camp 2"), {}).substr(0, 6), "CAMP 2");
    // The é has no place in this name and leaves a blank at the end.
    EXPECT_EQ(Sent(100, Wpt(L"Hotelé"), {}).substr(0, 6), "HOTEL ");
    // One byte for the a and two for each é: 63 is 1 + 2 * 31 and 49 is 1 + 2 * 24. The limits
    // thus never leave half a character.
    const udb::WaypointId_t accents = Wpt(L"a" + std::wstring(40, L'é'));
    EXPECT_EQ(Received_t(105, Sent(105, accents, {})).ident.size(), 63u);
    EXPECT_EQ(Received_t(108, Sent(108, accents, {})).ident.size(), 49u);

    // A zero byte is dropped and the text goes on behind it. Blanks at the end go first and an
    // underscore after them, so the blank in "ABCD _" stays. É is understood both as the single
    // byte c9 and as the UTF-8 pair c389, and bytes without a character in Windows-1252 keep their
    // value.
    const std::pair<std::string, std::string> idents[] = {
        {"41420043 2020", "ABC"},  {"41425f20 2020", "AB"},   {"41424344 205f", "ABCD "},
        {"434146c9 2020", "CAFÉ"}, {"434146c3 8920", "CAFÉ"}, {"80819d20 2020", "€\u0081\u009d"}};
    for (const auto& [listing, ident] : idents) {
        EXPECT_EQ(Received_t(104, With(MillAs(104), 0, listing)).ident, ident);
    }
}

TEST(WaypointRecords, FeaturesAndRouteNodes) {
    const udb::ExtFeatureId_t extended({0x1F, 2, 3, 4, 5, 6, 7, 8});
    udb::Waypoint_t feature = OldMill();
    feature.DestinationMapIds({300, 3, 7, 8, 9, extended});
    const udb::WaypointId_t key = Wpt(L"Old Mill", Type_t::MapPoint);
    // The first two bytes pack two numbers: 3 * 2048 + 300 is 6444, or 0x192c. D109 then sends 7
    // and 9 and leaves out the 8.
    EXPECT_EQ(Sent(109, key, feature).substr(6, 18),
              Bytes("2c19 07000000 09000000 1f02030405060708"));
    // D110 sends the 8 where D109 has the 9.
    EXPECT_EQ(Sent(110, key, feature).substr(6, 10), Bytes("2c19 07000000 08000000"));
    // D108 sends a map point as a user waypoint, without its ids, altitude, state and country, but
    // with its texts.
    EXPECT_EQ(Sent(108, key, feature),
              With(MillAs(108), 32, cUnknown + cUnknown + cUnknown + "20202020"));
    EXPECT_EQ(Received_t(109, Sent(109, key, feature)).waypoint.DestinationMapIds(),
              udb::MapIds_t(300, 3, 7, udb::MapIds_t::gcNoId, 9, extended));
    // The same bytes mean something else to a unit with A904: the 9 is now the link id.
    EXPECT_EQ(Received_t(109, Sent(109, key, feature), "A904").waypoint.LinkId(), 9u);

    const udb::RouteNode_t node(cMill, 5.0, Type_t::MapLine, 7, 8, 1, extended, 40,
                                glo::TimeSpan_t(12.5), L"Left", {});
    const std::string place =
        "1f02030405060708" + cAtMill + cUnknown + cUnknown + cUnknown + "20202020";
    // The 8 is the node's link id, which D109 sends only with A904 and D110 in any case. The 12.5
    // seconds are rounded to 13, or 0d000000. Neither the altitude nor the text "Left" is sent.
    const std::tuple<unsigned short, std::string, std::string> cases[] = {
        {108, "", "84080160 1200 2800 07000000 ffffffff" + place},
        {109, "", "01842870 1200 2800 07000000 ffffffff" + place + "0d000000"},
        {109, "A904", "01842870 1200 2800 07000000 08000000" + place + "0d000000"},
        {110, "",
         "01842880 1200 2800 07000000 08000000" + place + "0d000000" + cUnknown + "ffffffff 0000"},
    };
    for (const auto& [layout, protocols, listing] : cases) {
        const auto record = Layout(layout, protocols);
        // The record is filled first to prove that a route node leaves nothing of an earlier
        // waypoint behind: the six texts at the end are empty.
        record->AcceptUdbWaypoint(Wpt(L"Before"), OldMill());
        record->AcceptUdbRouteNode(node);
        EXPECT_EQ(BytesOf(record->ProduceFrame()), Bytes(listing + "000000000000")) << layout;
        record->AcceptFrame(record->ProduceFrame());
        udb::RouteNode_t back;
        record->ProduceUdbRouteNode(back);
        EXPECT_TRUE(record->IsRouteNode());
        // The node comes back whole only if its link id was sent.
        EXPECT_EQ(back.Equal(node), layout == 110 || !protocols.empty()) << "by its link id";
    }
    // D105 has no form for a route node. It takes over the position alone and keeps the name it
    // had.
    const auto old = Layout(105);
    old->AcceptUdbWaypoint(Wpt(L"Before"), {});
    old->AcceptUdbRouteNode(node);
    EXPECT_EQ(BytesOf(old->ProduceFrame()), Bytes(cAtMill + "5c20 'Before'"));
}

TEST(Codes, TheSymbolsPairOneToOne) {
    std::set<int> symbols;
    // Walks through all two-byte codes, so two codes for one symbol can't go unnoticed.
    for (int code = 0; code <= 0xFFFF; ++code) {
        if (const auto symbol = Smbl102_t::mcTable.ValueOf(code)) {
            EXPECT_EQ(Smbl102_t::mcTable.CodeOf(*symbol), code);
            EXPECT_TRUE(*symbol <= 248 || (*symbol >= 500 && *symbol <= 563));
            symbols.insert(*symbol);
        }
    }
    // 0 to 248 are 249 symbols and 500 to 563 are 64. Together with the range check above, a count
    // of 313 means that none lacks a code.
    EXPECT_EQ(symbols.size(), 313u);
}

TEST(RouteRecords, Headers) {
    const std::wstring name = L"From the mill to the lake";
    // The name has 25 characters, and the first 20 end exactly after "THE". Number 0 marks the
    // active route, so D202, which has no number, never reports one.
    const std::tuple<unsigned short, std::string, std::string, bool> cases[] = {
        {200, "00", "", true},
        {201, "00" + Padded("FROM THE MILL TO THE", 20), "FROM THE MILL TO THE", true},
        {202, "'From the mill to the lake'", "From the mill to the lake", false},
    };
    for (const auto& [layout, listing, expected, isNumbered] : cases) {
        const auto header = MakeRouteHeader({'D', layout});
        header->AcceptUdbRouteId(Rte(name), 0);
        EXPECT_EQ(BytesOf(header->ProduceFrame()), Bytes(listing));
        const auto received = MakeRouteHeader({'D', layout});
        received->AcceptFrame(Record(29, listing));
        std::string ident;
        udb::RouteId_t key;
        bool isActive = false;
        received->ProduceUdbRouteId(ident, key, isActive);
        EXPECT_EQ(std::tuple(ident, key.IsAutoNamed(), isActive),
                  std::tuple(expected, expected.empty(), isNumbered));
    }
    // 256 is the first number that doesn't fit the byte.
    EXPECT_THROW(MakeRouteHeader({'D', 201})->AcceptUdbRouteId({}, 256),
                 base::except::OutOfRange_t);
}

TEST(RouteRecords, Link) {
    using Path_t = udb::Path_t;
    const auto link = MakeRouteLink({'D', 210});
    // The record has another order than this constructor: map id 7 comes before link id 8, and the
    // direction before link type 5.
    Path_t leg(Path_t::Type_t::Calculated, 8, {}, 7, 5, Path_t::Direction_t::Backward, {});
    leg.ident = L"Elm";
    const std::string bytes = Bytes("0100 02 05 07000000 08000000 ffffffffffffffff 'Elm'");
    link->AcceptUdbPath(leg);
    EXPECT_EQ(BytesOf(link->ProduceFrame()), bytes);
    // Too large for one byte. The leg becomes a direct one, and its ids and name must not remain
    // from the call before.
    leg.linkType = 300;
    link->AcceptUdbPath(leg);
    EXPECT_EQ(BytesOf(link->ProduceFrame()),
              Bytes("0300 00 00 00000000 ffffffff ffffffffffffffff 00"));

    // The class is now 0x00ff, which is read as direct. Unlike the sending side, this keeps link
    // type, ids and name.
    link->AcceptFrame(Frame(98, With(bytes, 0, "ff")));
    link->ProduceUdbPath(leg);
    EXPECT_EQ(std::tie(leg.type, leg.linkType, leg.mapId, leg.linkId, leg.ident),
              std::tuple(Path_t::Type_t::Direct, 5, 7u, 8u, L"Elm"));
    EXPECT_THROW(link->AcceptFrame(Frame(98, With(bytes, 0, "04"))), iol::BadFrame_t);
    EXPECT_THROW(link->AcceptFrame(Frame(98, With(bytes, 2, "03"))), iol::BadFrame_t);
}

TEST(TrackRecords, Points) {
    const udb::Trackpoint_t whole(cMill, cNoon, 321.5, 2.0, 20.0);
    const std::string head = cAtMill + "40fdce2f";
    // Each layout is given the whole point and keeps what it has room for, so the expected point
    // lacks the rest. D303 and D304 have no byte for a new segment and report false even though
    // true was sent.
    const std::tuple<unsigned short, std::string, udb::Trackpoint_t, bool> cases[] = {
        {300, head + "01", udb::Trackpoint_t(cMill, cNoon), true},
        {301, head + "00c0a043 00000040 01", udb::Trackpoint_t(cMill, cNoon, 321.5, 2.0), true},
        {302, head + "00c0a043 00000040 0000a041 01", whole, true},
        {303, head + "00c0a043 00", udb::Trackpoint_t(cMill, cNoon, 321.5), false},
        {304, head + "00c0a043" + cUnknown + "00 ff 00", udb::Trackpoint_t(cMill, cNoon, 321.5),
         false},
    };
    for (const auto& [layout, listing, expected, knowsSegments] : cases) {
        SCOPED_TRACE(layout);
        const auto sent = MakeTrackPoint({'D', layout});
        sent->AcceptUdbTrackPoint(whole, true);
        EXPECT_EQ(BytesOf(sent->ProduceFrame()), Bytes(listing));
        const auto received = MakeTrackPoint({'D', layout});
        received->AcceptFrame(Record(34, listing));
        udb::Trackpoint_t point;
        bool isNewSegment = false;
        received->ProduceUdbTrackPoint(point, isNewSegment);
        EXPECT_TRUE(point == expected);
        EXPECT_EQ(isNewSegment, knowsSegments);
    }
    const auto record = MakeTrackPoint({'D', 301});
    record->AcceptUdbTrackPoint(udb::Trackpoint_t(cMill, cNoon), true);
    EXPECT_EQ(BytesOf(record->ProduceFrame()), Bytes(head + cUnknown + cUnknown + "01"));
    // A time before the unit's first second is sent as zero here, where a waypoint has ffffffff.
    record->AcceptUdbTrackPoint(udb::Trackpoint_t(cMill, glo::Time_t(1000L)), false);
    EXPECT_EQ(BytesOf(record->ProduceFrame()).substr(8, 4), Bytes("00000000"));
}

TEST(TrackRecords, Headers) {
    udb::Track_t track;
    track.Color(udb::Color_t::Transparent);
    // D312 has a code for transparent, 10, while D310 falls back to ff. D311 carries only a
    // number.
    for (const auto& [layout, listing] :
         {std::pair(310, "01 ff 'Walk'"), {311, "0000"}, {312, "01 10 'Walk'"}}) {
        const auto header = MakeTrackHeader({'D', static_cast<unsigned short>(layout)});
        header->AcceptUdbTrack(Trk(L"Walk"), track);
        EXPECT_EQ(BytesOf(header->ProduceFrame()), Bytes(listing));
    }
    // Any display byte but zero counts as displayed, as the 02 shows. A track without a name gets
    // "Track Log", and in D311 the number serves as the name: 0701 is 0x0107, or 263. D312 turns
    // the unknown color c8 into dark grey.
    const std::tuple<unsigned short, std::string, std::string, udb::Color_t, bool> cases[] = {
        {310, "00 09 'Walk'", "Walk", udb::Color_t::Red, false},
        {310, "02 ff 00", "Track Log", udb::Color_t::DarkGrey, true},
        {311, "0701", "263", udb::Color_t::DarkGrey, true},
        {312, "01 c8 'Walk'", "Walk", udb::Color_t::DarkGrey, true},
    };
    for (const auto& [layout, listing, name, color, isDisplayed] : cases) {
        const auto header = MakeTrackHeader({'D', layout});
        header->AcceptFrame(Record(99, listing));
        std::string ident;
        udb::TrackId_t key;
        header->ProduceUdbTrack(ident, key, track);
        EXPECT_EQ(std::tuple(ident, track.Color(), track.IsDisplayed()),
                  std::tuple(name, color, isDisplayed));
    }
    // D310 is stricter about colors: 10 is refused, though it is valid in D312.
    EXPECT_THROW(MakeTrackHeader({'D', 310})->AcceptFrame(Record(99, "01 10 00")), iol::BadFrame_t);
}
