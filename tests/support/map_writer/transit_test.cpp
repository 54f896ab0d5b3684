// The files that the map writer makes for public transport, byte by byte.
#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <tuple>
#include <utility>

#include "RTE/transit/tables/stops.h"
#include "RTE/transit/tables/strands.h"
#include "UNT/core/testing.h"
#include "UNT/road/graph/node_extras.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/features/features.h"
#include "support/map_writer/map_writer.h"

namespace {

using map_writer::Files_t;

std::string Hex(const std::string& bytes) {
    constexpr char cDigits[] = "0123456789abcdef";
    std::string hex;
    // The bytes must be unsigned: a negative char from 0x80 up would give a negative index into
    // the digits.
    for (const unsigned char byte : bytes) {
        hex += {cDigits[byte >> 4], cDigits[byte & 0xF]};
    }
    return hex;
}

// Reads a little-endian number, from its last byte back to its first: the bytes 02 01 give 1, then
// 1 << 8 | 2 = 258. A place beyond the end of the file throws, and sizes above 4 don't fit the
// result.
std::uint32_t NumberAt(const std::string& file, std::size_t at, int size) {
    std::uint32_t number = 0;
    while (size-- > 0) {
        number = number << 8 | static_cast<unsigned char>(file.at(at + size));
    }
    return number;
}

// The table whose offset and length stand at that place in the header.
std::string Table(const std::string& file, std::size_t at) {
    // The offset takes four bytes and the length the next four. A table that runs past the end of
    // the file comes out short and so differs from what is expected; an offset past the end
    // throws.
    return Hex(file.substr(NumberAt(file, at, 4), NumberAt(file, at + 4, 4)));
}

// In a street of 1000 units, which are 2389 m, a line from one end to the other.
const std::string cStreet = R"(
    tile T id=7 format=2
    node A 0,0 height0=70
    node B 1000,0 height0=75
    road 6 A B
    stop X 0,10 label=WEST
    stop Y 1000,10 type=0x10B.2
    entrance X 100,10 walk=40 attributes=0x21 side=1
    transit CITY.MMR mask=0x20 )";
// Kept apart from cStreet, which ends within its `transit` line: a test can put more options
// between the two. The line break at the start here ends that line.
const std::string cLine = R"(
    company C label=CO second=LTD
    system S company=C
    service U1 type=3 label=U,ONE extra=RED triplet=7,8,9 company=C system=S
    strand U1 X Y minutes=7 days=2 from=06:00 every=10 count=5 at=07:00,07:30
    departs at=10:00,10:01,10:02 days=1,7)";

TEST(TransitWriter, WritesEveryTable) {
    const Files_t files = map_writer::MakeFiles(cStreet + cLine);
    const std::string& file = files.at("CITY.MMR");
    EXPECT_EQ("b600" + Hex("BRELKO MMR") + "0100", Hex(file.substr(0, 14)));
    EXPECT_EQ(
        "000a0000"
        "00e80300"
        "000a0000"
        "00000000",
        Hex(file.substr(40, 16)));

    const struct {
        const char* what;
        std::size_t at;
        std::string bytes;
    } cTables[] = {
        {"labels", 142,
         "02636f"
         "036c7464"
         "036f6e65"
         "03726564"
         "0175"},
        {"companies", 164,
         "01"
         "050100"
         "050103"},
        {"systems", 174,
         "01"
         "01"
         "00"},
        {"lines", 66,
         "0f"
         "03"
         "09010f0207"
         "000b"
         "070809"
         "00"
         "00"},
        {"strands", 100,
         "00"
         "00"
         "050102"},
        {"timetables", 108,
         "03430102"
         "0268298002"
         "19"
         "02021a41c2"
         "41032582595a02"},
        {"rides and walks from stops", 118,
         "040200040700"
         "2b01ff0128ff"},
        {"the same to stops", 152,
         "2b01ff0128ff"
         "0c0100040700"},
        {"stops", 76,
         "0a0000"
         "000000"
         "01"
         "01100000"
         "01"
         "0a0000"
         "e80300"
         "00"
         "01100080"
         "07"},
        {"entrances", 88,
         "2100"
         "01"
         "28"
         "0210"
         "0a0000"
         "640000"},
        {"maps", 128,
         "07000000"
         "00000000"
         "18000000"
         "00000000"
         "0c000000"},
    };
    // The places in the header differ per table, so the cases need no order. A wrong table doesn't
    // stop the loop, and the trace names it.
    for (const auto& table : cTables) {
        SCOPED_TRACE(table.what);
        EXPECT_EQ(table.bytes, Table(file, table.at));
    }
}

// The quotes in the binary numbers part the fields of a layout word, most of which hold a width
// less one. So `label:2,length:3` gives (2 - 1) | (3 - 1) << 2 = 0b10'01, and `service:4,stop:2`
// gives 3 | 1 << 2 = 0b01'11. The words for companies and systems hold a single width: 2 and 3
// bytes become 1 and 2.
TEST(TransitWriter, SaysHowWideItsFieldsAre) {
    const struct {
        const char* options;
        std::uint32_t labels, strands, stops, entrances, segments, companies, systems;
    } cCases[] = {
        {"", 0, 0, 0b1'11'00, 0b01'00'00, 0, 0, 0},
        {"least=label:2,length:3,service:4,stop:2,segment:3", 0b10'01, 0b01'11, 0b1'11'10,
         0b01'00'01, 0, 0, 0},
        {"least=walk:4,point:3,target:2,time:3,timetable:4,strand:3,company:2,system:3", 0, 0,
         0b1'11'00, 0b10'11'00, 0b10'11'0'10'01, 1, 2},
        {"header=150", 0, 0, 0b0'11'00, 0b01'00'00, 0, 0, 0},
    };
    for (const auto& c : cCases) {
        SCOPED_TRACE(c.options);
        const std::string file = map_writer::MakeFiles(cStreet + c.options + cLine).at("CITY.MMR");
        const auto wordAt = [&](std::size_t at) {
            // The first word of the file tells where its header ends. Words from there on count as
            // 0, because a short header lacks them: with 150, that goes for those at 162 and 172,
            // but not for the one at 138.
            return at < NumberAt(file, 0, 2) ? NumberAt(file, at, 2) : 0;
        };
        EXPECT_EQ(c.labels, wordAt(138));
        EXPECT_EQ(c.strands, wordAt(98));
        EXPECT_EQ(c.stops, wordAt(74));
        EXPECT_EQ(c.entrances, wordAt(86));
        EXPECT_EQ(c.segments, wordAt(116));
        EXPECT_EQ(c.companies, wordAt(162));
        EXPECT_EQ(c.systems, wordAt(172));
    }
}

TEST(TransitWriter, PutsEntrancesIntoTheRoutingGraph) {
    // The lines of cLine aren't needed for this: the entrance goes into the graph of the tile, not
    // just into the transit file.
    const std::string graph = map_writer::MakeFiles(cStreet).at("T.NOD");
    EXPECT_EQ(
        "05"
        "000000"
        "00"
        "18"
        "ef"
        "0a0000"
        "640000",
        Table(graph, 127));
    EXPECT_EQ(13, NumberAt(graph, 135, 2));
    EXPECT_EQ(0b00'01, NumberAt(graph, 137, 4));

    // Nodes list them before their heights, from 256 on in two bytes each.
    for (const int count : {1, 30, 31, 32, 255, 256}) {
        SCOPED_TRACE(count);
        std::string entrances;
        for (int i = 0; i < count; ++i) {
            // The first 255 entrances lie 10 units from the lower road. The 256th lies 10 units
            // from the upper one, at 500, so the count passes 255 while the lower road still has
            // 255 of them near it.
            entrances += i < 255 ? "entrance - 100,10\n" : "entrance - 100,490\n";
        }
        const unt::testing::Town_t town("format=2", R"(
            node A 0,0 height0=70
            node B 1000,0 height0=75
            road 6 A B
            road 6 0,500 1000,500
            )" + entrances);
        std::int16_t height = 0;
        // The height stands behind the list of entrances, so it comes out right only if the engine
        // finds the end of that list. It starts at 0 to tell a height that was read from one left
        // alone.
        ASSERT_EQ(unt::Status_t::Ok, unt::MDB_get_node_elev(town.map, town.Node("B"), 0, height));
        EXPECT_EQ(75, height);
    }
}

// Stops are found under their own names, and an entrance under its number in the tile, from 1 on.
// The points 42 and 43 lie at 5, a latitude that none of the three expects, so an id mixed up with
// theirs would show.
TEST(TransitWriter, TellsTheIdsOfPoints) {
    unt::testing::Town_t town("format=2", R"(
        road 6 0,0 1000,0
        point 42 0,5
        stop X 0,10
        stop Y 1000,20 type=0x10B.2
        point 43 indexed 0,5
        entrance X 100,30)");
    for (const auto& [name, north] : {std::pair{"X", 10}, {"Y", 20}, {"entrance 1", 30}}) {
        unt::MDB_upnt_type point;
        point.feature_ref = town.ids.at("T").points.at(name);
        ASSERT_EQ(unt::Status_t::Ok, unt::MDB_get_pnt(town, point));
        // The engine counts 256 to a unit: 10 units north are 2560.
        EXPECT_EQ(north * 256, point.posn.lat) << name;
    }
}

// The first label of each strand's line, and its stops with their maps.
std::string StrandsIn(const unt::_MDB_multi_nod_wa_type& wa) {
    std::string all;
    std::uint32_t strand = 0;
    unt::MDB_multi_link_info_type info;
    // Any status but Ok ends the loop, an error as well as the end of the strands. An error thus
    // shows as missing lines when the caller compares the text.
    for (auto status = MDB_get_first_strand(wa, strand, info); status == unt::Status_t::Ok;
         status = MDB_get_next_strand(wa, strand, info)) {
        std::array<char, 20> label{};
        EXPECT_EQ(unt::Status_t::Ok, MDB_get_multi_lbl(info.line.labels[0].label, wa, label));
        all += label.data();
        // The array has a fixed size, and what lies behind the first `stop_count` stops has no
        // meaning.
        for (const auto& stop : std::span(info.stops).first(info.stop_count)) {
            all += " " + std::to_string(stop.map_id) + ":" + std::to_string(stop.number);
        }
        all += "\n";
    }
    return all;
}

// Reads the same two maps through the engine with the usual widths, with a short header and with
// nearly everything widened; the results must not depend on it. Entrance B lies in map 8 but its
// stop in map 7, which takes a reference across maps.
TEST(TransitWriter, AgreesWithTheEngineHoweverWideTheFieldsAre) {
    for (const std::string options :
         {"", "header=150",
          "mask=0x55 spare=3 unit=4 least=label:3,length:2,service:4,stop:2,segment:2,point:4,"
          "walk:3,target:2,time:4,timetable:3,strand:4,company:2,system:3"}) {
        SCOPED_TRACE(options);
        const map_writer::Files_t files = map_writer::MakeFiles(R"(
            tile T id=7 format=2
            road 6 0,0 1000,0
            stop A 0,10
            stop B 1000,10
            entrance A 0,5
            tile U id=8 format=2
            road 6 1000,0 2000,0
            stop C 2000,10
            entrance B 2000,5
            entrance C 2000,5 walk=300 attributes=0x41
            transit CITY.MMR )" + options + R"(
            company X label=X
            service BLUE label=BLUE company=X
            service RED label=RED,R company=X
            strand RED A B C both-ways minutes=3
            strand BLUE C A seconds=300)");
        unt::_MDB_multi_nod_wa_type wa{.file = unt::testing::FileOf(files.at("CITY.MMR"))};
        ASSERT_EQ(unt::Status_t::Ok, MDB_open_multimodal_wa(wa));
        // Stop numbers run on through the maps, so C is 3 although it is the first stop of map 8.
        // `both-ways` adds the reversed strand right behind its own, and the strands keep their
        // order although BLUE is the first service.
        EXPECT_EQ("RED 7:1 7:2 8:3\nRED 8:3 7:2 7:1\nBLUE 8:3 7:1\n", StrandsIn(wa));
        unt::_RTE_multi_access_node_type access;
        ASSERT_EQ(unt::Status_t::Ok, RTE_get_access_info(wa, 2, 8, access));
        // Both entrances of map 8 stand at the same place, so it takes the stated walk of 300 and
        // the attributes 0x41 to tell C from B.
        EXPECT_EQ(std::tuple(300u, 0x41, 5 * 256, 2000 * 256),
                  std::tuple(access.access_value, access.access_attr, access.position.lat,
                             access.position.lon));
    }
}

}  // namespace
