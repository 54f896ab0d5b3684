// The user's data through probe and libusb, to and from the emulated unit.
#include <gmock/gmock.h>

#include <fstream>
#include <iterator>
#include <string>

#include "support/emulated_unit.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// Builds the start of a script for the emulated unit: its answer to packet 20.254, with the
// protocols that differ between units appended to a common beginning.
std::string UnitWith(const std::string& protocols) {
    return "on 20.254\n send 20.255 u16:2413 u16:305 \"Model X Software Version 3.05\"\n"
           " send 20.253 list:L001,A010," +
           protocols + "\n";
}

// The longitude is given as four bytes, lowest first, in units where 2^31 is 180 degrees. So
// 00000040 is 0x40000000, or 90 degrees, and 00000010 is 22.5, as the lists below expect.
std::string D108(const std::string& packet, const std::string& name, const std::string& longitude) {
    return "record " + packet + " 00080060 5c20 000000000000 ffffffffffffffffffffffff 00000020 " +
           longitude + " 51590469 51590469 0000c842 20202020 \"" + name + "\" 0000000000\n";
}

// Three waypoints, a route through two of them, and a track log of two segments.
const std::string cOlderUnit =
    UnitWith("A100,D108,A101,D120,A400,D108,A200,D200,D108,A300,D300") +
    D108("20.19", "Reef", "00000040") + D108("20.35", "Camp", "00000010") +
    D108("20.35", "Lake", "00000020") + D108("20.35", "Reef", "00000040") + "record 20.29 00\n" +
    D108("20.30", "Camp", "00000010") + D108("20.30", "Lake", "00000020") +
    "record 20.34 00000020 00000010 40fdce2f 01\n"
    "record 20.34 00000020 00000011 50fdce2f 00\n"
    "record 20.34 00000020 00000012 60fdce2f 01\n"
    "record 20.152 \"Harbours\"\n";

// Has other data types than the older unit, such as D110 in place of D108, so data sent from one
// to the other has to be converted on the way.
const std::string cNewerUnit = UnitWith("A100,D110,A400,D110,A201,D202,D110,D210,A301,D312,D302");

// Expected alike after a cancelled receive, from a unit that falls silent or vanishes, and for
// categories that cannot be had.
const std::string cFailure = "error\tglo::ExitThread_t\t\\e\n\n";

std::string Path(const std::string& name) {
    return testing::TempDir() + name;
}

}  // namespace

TEST(UsbDataVerbs, ADatabaseGoesFromOneUnitToAnother) {
    // Shared by both units, so it shows what must survive the trip. The third track point opens a
    // new segment, which is why there is one track of 2 points and one of 1.
    const std::string list =
        "waypoint\tCamp\t0\t45.00000000,22.50000000\t141\n"
        "waypoint\tLake\t0\t45.00000000,45.00000000\t141\n"
        "waypoint\tReef\t0\t45.00000000,90.00000000\t141\n"
        "route\tCamp to Lake\tCamp\tLake\n"
        "track\tTrack Log 001\t2\n"
        "track\tTrack Log 002\t1\n";
    const std::string first = Path("first");
    const std::string second = Path("second");
    EXPECT_EQ(EmulatedUnit_t(cOlderUnit)
                  .Probe("usb receive " + first + "\ndata open " + first + "\ndata list"),
              "ok\n\nok\n\n" + list + "active\tCamp to Lake\tfalse\nvolume\t\\e\n\n");

    EmulatedUnit_t newer(cNewerUnit);
    // Sends the file that the older unit's data was saved to, and reads it back into a second one,
    // so the comparison covers both directions.
    EXPECT_EQ(newer.Probe("usb send " + first + "\nusb receive " + second + "\ndata open " +
                          second + "\ndata list"),
              "ok\n\nok\n\nok\n\n" + list + "volume\t\\e\n\n");
    // The count comes as two bytes, lowest first: 0100 announces one record, and a 20.19 packet
    // follows at once. Reef is the only such record in the older unit.
    EXPECT_THAT(newer.Transcript(), HasSubstr("> 20.27 0100\n> 20.19 "));
    // The emulated unit writes this word to its transcript when a transfer is framed wrongly, as
    // the last test shows.
    EXPECT_THAT(newer.Transcript(), Not(HasSubstr("wrong")));

    EXPECT_THAT(newer.Probe("usb send " + first + " routes cancel:2"),
                HasSubstr("glo::Terminate_t"));
    // A cancelled send must still tell the unit with a closing packet and then release it.
    EXPECT_THAT(newer.Transcript(), EndsWith("> 20.10 0000\nreleased\n"));
}

TEST(UsbDataVerbs, WaypointsCategoriesAndTheListOfMaps) {
    const std::string file = Path("maps");
    const auto content = [&] {
        std::ifstream in(file);
        return std::string(std::istreambuf_iterator<char>(in), {});
    };
    // Two hex digits make a byte, so 2 * 508 of the digit 7 are 508 bytes of 0x77. The categories
    // are listed once before the unit is asked and once after, to show that only the second
    // command brings in Harbours.
    const std::string answers =
        EmulatedUnit_t(cOlderUnit + "maplist " + std::string(2 * 508, '7'))
            .Probe("usb waypoints\ndata categories\nusb categories\nusb maplist " + file);
    EXPECT_THAT(answers, testing::StartsWith("Camp\t45.00000000,22.50000000\nLake\t"));
    EXPECT_THAT(answers, HasSubstr("\n\nCategory 1\tCategory 2\t")) << "they were only listed";
    EXPECT_THAT(answers, HasSubstr("\n\nHarbours\tCategory 2\t"));
    EXPECT_EQ(content(), std::string(508, '\x77'));

    // Writes to the same file as before, so the empty content shows that the old list was
    // replaced.
    EXPECT_EQ(EmulatedUnit_t(cNewerUnit).Probe("usb maplist " + file), "ok\n\n");
    EXPECT_EQ(content(), "");

    // This unit announces data for the list and then sends none. The command must still end with
    // ok, and the next one must be able to open a link.
    EmulatedUnit_t silent(cOlderUnit + "on 20.89\n send 20.91 u32:1000\n");
    EXPECT_THAT(silent.Probe("usb maplist " + file + "\nusb waypoints"),
                testing::StartsWith("ok\n\nCamp\t"))
        << "an empty list, and the next link";

    EXPECT_EQ(EmulatedUnit_t(UnitWith("A100,D108,A101,D121")).Probe("usb categories"), cFailure);
}

TEST(UsbDataVerbs, AfterAnErrorNothingIsSavedAndTheNextLinkOpens) {
    const std::string file = Path("never");
    // Both commands go to the same unit, so the second can list Camp only if the cancelled one let
    // go of the link.
    EmulatedUnit_t cancelled(cOlderUnit);
    EXPECT_THAT(cancelled.Probe("usb receive " + file + " cancel:2\nusb waypoints"),
                testing::StartsWith(cFailure + "Camp\t"));
    EXPECT_THAT(cancelled.Transcript(), HasSubstr("> 20.10 0000\nreleased\n"));

    // From here the unit itself fails, first by falling silent and then by vanishing, and the
    // answer must be the same as after a cancel.
    EmulatedUnit_t silent(cOlderUnit + "after 2 silent");
    EXPECT_EQ(silent.Probe("usb receive " + file), cFailure);
    EXPECT_THAT(silent.Transcript(), EndsWith("released\n"));
    EXPECT_EQ(EmulatedUnit_t(cOlderUnit + "after 2 vanish").Probe("usb receive " + file), cFailure);
    // Three failed receives were given this one path, so a single look at the end covers them all.
    EXPECT_FALSE(std::ifstream(file));
}

TEST(UsbDataVerbs, TheUnitNotesATransferThatIsFramedWrongly) {
    EmulatedUnit_t unit;
    // Announces two records, sends one, and closes with command 6 where the unit expects 7. This
    // shows that the emulated unit does notice bad framing, which the check for `wrong` in the
    // first test relies on.
    unit.Probe(
        "link open\nlink send 20 27 0200\nlink send 20 35 00\nlink send 20 12 0600\nlink close");
    EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.12 0600\nwrong count: 2 announced, 1 sent\n"
                                             "wrong closing command: 6, not 7\n"));
}
