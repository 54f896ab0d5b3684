// Maps to and from devices, from outside.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "DXH/testing.h"
#include "support/emulated_mtp_device.h"
#include "support/plain_image.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Says that supplemental maps are in Brelko/qmapsupp.img. A volume with this description is taken
// for a unit's storage, one without it for a plain card.
const std::string cDescription = dxh::testing::DescriptionFile(
    dxh::testing::DataType("SupplementalMaps", "IMG", "Brelko", "qmapsupp", "img", "InputOutput"));
// The family is in the upper 16 bits and the product in the lower ones: 123 * 65536 + 1 = 8060929.
// The recipe below must use the same two numbers.
constexpr char cProduct[] = "8060929";  // of family 123
// What "device contents" answers for the recipe's maps; names and ids have to follow the recipe.
const std::string cThreeMaps =
    "8060929\t1\tLeaf 1\tProduct 1\n8060929\t2\tLeaf 2\tProduct 1\n8060929\t3\tLeaf 3\tProduct 1\n";

// What a unit on USB says about its memory for maps.
std::string MapRegion(int mostMaps) {
    // Only the greatest number of maps varies. The tests use 3, which the recipe's maps just fill,
    // and 2, which is one too few.
    return "on 20.10 u16:63\n send 20.95 u16:14 u16:" + std::to_string(mostMaps) +
           " u32:4000000 u8:0\n";
}

// Builds a small map product in the data folder before each test, so that the probe finds it
// installed there.
class MapTransferVerbs : public TestFolder_t {
protected:
    MapTransferVerbs() {
        std::string recipe = "family 123\nproduct 1\nbase\ntile BASE\npoint 1 0,0\n";
        for (const char* map : {"1", "2", "3"}) {
            // For map 2 this gives leaf 2, tile T2 with id=22 and a point at 200,0, so no two maps
            // share an id or a place.
            recipe += std::string("leaf ") + map + "\ntile T" + map + " id=" + map + map +
                      "\npoint 1 " + map + "00,0\n";
        }
        Put(L"recipe", recipe);
        ProbeAnswers({"map make " + mPath + "recipe " + mMaps});
    }

    // What a device shows of installing the three maps.
    static std::string Phases(int phase) {
        // The phases before and after the sending are the same for cards and storages; only the
        // one in between differs, 12 for a plain card and 13 for a volume with a description. A
        // unit on USB also shows phase 4, so its test writes out the whole answer.
        return "phase\t2\nphase\t3\nphase\t1\nphase\t" + std::to_string(phase) +
               "\nphase\t16\nok\n";
    }

    // The list of maps in an image of this folder, for the script of a unit that has them.
    std::string ListIn(const std::string& image) const {
        ProbeAnswers({"disk get " + mPath + image + " 0/KORVENDA.KVX " + mPath + "list"});
        std::string line = "maplist ";
        // The byte must be unsigned: a signed one from 0x80 up would be negative and index before
        // the digits. 0xa7 becomes "a7".
        for (const unsigned char byte : Content(L"list")) {
            constexpr char cDigits[] = "0123456789abcdef";
            line += {cDigits[byte >> 4], cDigits[byte & 15]};
        }
        return line + "\n";
    }

    // The constructor's body uses both paths. As members they are set before it runs, and the base
    // class has made mFolder by then.
    const std::string mPath = Narrow(mFolder);
    const std::string mMaps = plat::fs::Folder(plat::fs::Place::Data) + "/Brelko/Maps";
};

TEST_F(MapTransferVerbs, ThreeMapsTravelToEveryKindOfDevice) {
    Put(L"card/.keep");
    Put(L"unit/Brelko/BrelkoDevice.xml", cDescription);
    // Both places are folders; only the description file put above makes the second one a unit's
    // storage.
    for (const auto& [place, phase] : {std::pair{"card", 12}, {"unit", 13}}) {
        EXPECT_EQ(ProbeAnswers({"device install " + mPath + place + " Topo " + cProduct,
                                "device contents " + mPath + place}),
                  Phases(phase) + cThreeMaps);
    }

    // Storage ids are in hex here and decimal in the places: 0x10001 is 65537 and 0x20001 is
    // 131073. Again the card has no description and gets phase 12. A blank line ends each answer
    // from this device's Probe, hence the extra line breaks below.
    EmulatedMtpDevice_t device("storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card");
    device.Put("inner/Brelko/BrelkoDevice.xml", cDescription);
    device.Put("card/Id.txt", "x");
    for (const auto& [place, phase] : {std::pair{"mtp:131073", 12}, {"mtp:65537", 13}}) {
        EXPECT_EQ(device.Probe("device install " + std::string(place) + " Topo " + cProduct +
                               "\ndevice contents " + place + "\n"),
                  Phases(phase) + "\n" + cThreeMaps + "\n");
        // Not preprogrammed, one product, three maps, and then at least one file that goes with
        // the image.
        EXPECT_THAT(device.Probe("device images " + std::string(place)),
                    HasSubstr("\tfalse\t8060929\t3\nfile\t"));
    }
}

TEST_F(MapTransferVerbs, AnImageThatIsDamagedOrTooLargeHidesNoOther) {
    ProbeAnswers({"image build " + mPath + "whole.img 1000000 none " + cProduct});
    const std::string image = Content(L"whole.img");
    EmulatedMtpDevice_t device("storage 0x10001 3 inner Memory");
    // The second type takes any .img file in Brelko/Maps, so the four files put below are all
    // candidates.
    device.Put(
        "inner/Brelko/BrelkoDevice.xml",
        dxh::testing::DescriptionFile(
            dxh::testing::DataType("SupplementalMaps", "IMG", "Brelko", "qmapsupp", "img",
                                   "InputOutput") +
            dxh::testing::DataType("NMaps", "IMG", "Brelko/Maps", "*", "img", "InputOutput")));
    // Two files are cut short, one is whole with an extra byte, and one is far too large. The
    // three maps of the whole one must still be listed, each once.
    device.Put("inner/Brelko/Maps/a.img", image.substr(0, 7000));
    device.Put("inner/Brelko/Maps/b.img", image.substr(0, 300));
    device.Put("inner/Brelko/Maps/c.img", image + "x");
    device.Put("inner/Brelko/Maps/aa.img", "");
    // 2 to the power of 32 is one more than a 32-bit size can hold. The operand must be 64 bits
    // wide, because shifting an int that far is undefined.
    std::filesystem::resize_file(device.Path("inner/Brelko/Maps/aa.img"), std::uint64_t{1} << 32);
    EXPECT_EQ(device.Probe("device contents mtp:65537"), cThreeMaps + "\n");
    // The same files read as a plain folder, without MTP, must give the same maps.
    EXPECT_EQ(ProbeAnswers({"device contents " + device.Path("inner")}), cThreeMaps);
}

TEST_F(MapTransferVerbs, MapsThatCannotBeReadAreAskedAbout) {
    const std::string old = plain_image::Write({{{{"OLD", "maps"}}}});
    constexpr char cAsked[] = "^error\tglo::ExitThread_t";  // and the answer was no
    constexpr char cReplaced[] = "\nok\n\n$";
    constexpr char cGone[] = "^error\tdxh::CommunicationsError_t";
    // Trouble is a line for the device's script, size is what the old image is cut or stretched
    // to, and answer is a pattern for the probe's output. The install is called without "yes", so
    // a question gets its default answer.
    const struct {
        const char* trouble;
        std::uint64_t size;
        const char* answer;
    } cases[] = {
        {"", old.size(), cReplaced},
        {"on GetPartialObject refuse 0x2019", old.size(), cAsked},      // busy
        {"always GetPartialObject refuse 0x2005", old.size(), cAsked},  // it doesn't know that
        {"on GetPartialObject unplug", old.size(), cGone},
        {"size 0", old.size(), cAsked},
        {"capacity 1 9000000000", std::uint64_t{1} << 32, cAsked},
        {"", 300, cReplaced},  // damaged
        {"", 0, cReplaced},
        {"always GetPartialObject refuse 0x201D", 0, cReplaced},  // behind the end
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.trouble + std::string(" ") + std::to_string(c.size));
        EmulatedMtpDevice_t device(std::string("storage 1 4 card Card\n") + c.trouble);
        device.Put("card/Id.txt", "x");
        device.Put("card/Brelko/qmapsupp.img", old);
        // Comes after the image is put there. With old.size() nothing changes, 300 cuts it within
        // the data, 0 empties it, and the size of 4 GiB needs the larger capacity in its script
        // line.
        std::filesystem::resize_file(device.Path("card/Brelko/qmapsupp.img"), c.size);
        EXPECT_THAT(device.Probe(std::string("device install mtp:1 Topo ") + cProduct + "\n"),
                    testing::ContainsRegex(c.answer));
    }
}

TEST_F(MapTransferVerbs, AUnitOnUsbTakesMapsAndListsThem) {
    // The unit stores what it receives for region 14 as first.img, which the next step reads.
    EXPECT_EQ(EmulatedUnit_t(MapRegion(3) + "region 14 " + mPath + "first.img")
                  .Probe(std::string("device install 1-2.3 Topo ") + cProduct),
              "phase\t2\nphase\t3\nphase\t1\nphase\t4\nphase\t13\nphase\t16\nok\n\n");
    // This unit answers with the list from first.img, so it claims to have the maps that were just
    // sent.
    const std::string unitWithMaps = MapRegion(3) + ListIn("first.img");
    const std::string data = mPath + "data";
    EXPECT_EQ(EmulatedUnit_t(unitWithMaps)
                  .Probe("device contents 1-2.3\nusb receive " + data + " maps waypoints"),
              cThreeMaps + "\nok\n\n");

    // Beside the user's data they are sent in the same way.
    EXPECT_EQ(EmulatedUnit_t(MapRegion(3) + "region 14 " + mPath + "second.img")
                  .Probe("usb send " + data + " maps waypoints"),
              "ok\n\n");
    // The maps went from first.img through the data file into second.img. Equal lists show that
    // none was lost or changed on the way.
    EXPECT_EQ(MapRegion(3) + ListIn("second.img"), unitWithMaps);
}

TEST_F(MapTransferVerbs, MoreMapsThanAUnitTakesAreNotBegun) {
    EmulatedUnit_t unit(MapRegion(2));
    EXPECT_THAT(unit.Probe(std::string("device install 1-2.3 Topo ") + cProduct),
                HasSubstr("Leave out 1 of them."));
    // Packet 20.75 must not have gone to the unit: the refusal has to come before the sending
    // begins.
    EXPECT_THAT(unit.Transcript(), testing::Not(HasSubstr("> 20.75 ")));
}

TEST_F(MapTransferVerbs, TellWhatADeviceHoldsAndLacks) {
    Put(L"card/.keep");
    const std::string card = mPath + "card";
    const std::string image = card + "/Brelko/qmapsupp.img\n";
    // ":1" picks one map of the three, so the product counts as installed but partial below.
    ProbeAnswers({"device install " + card + " Topo " + cProduct + ":1"});
    EXPECT_THAT(ProbeAnswers({"device images " + card}),
                AllOf(StartsWith("image\tBRELKO/QMAPSUPP.IMG\t"),
                      EndsWith("\tfalse\t8060929\t1\nfile\t" + image)));
    EXPECT_THAT(ProbeAnswers({"device products " + card}),
                StartsWith("8060929\tProduct 1\ttrue\ttrue\tfalse\t"
                           "<div id='map_0' class='map_item partialsent'>\\n"));
    // The partial image is to be replaced: remove it, send the whole product, and it fits.
    EXPECT_EQ("remove\t" + image + "send\t8060929\ntrue\n", ProbeAnswers({"device plan " + card}));
}

TEST_F(MapTransferVerbs, AFullMtpDeviceLosesNoMapsWhenItRefusesNewOnes) {
    const std::string old = plain_image::Write({{{{"OLD", "maps"}}}});
    const std::string sent = plain_image::Write({{{{"NEW", "maps"}}}});
    // Only 1000 bytes are free beside the old image, and the refusal comes when the new one is
    // sent.
    EmulatedMtpDevice_t device("storage 1 4 card Card\ncapacity 1 " +
                               std::to_string(old.size() + 1000) + "\non SendObject refuse 0x2002");
    device.Put("card/Id.txt", "x");
    device.Put("card/Brelko/qmapsupp.img", old);
    device.Put("new.img", sent);
    const std::string load = "device load mtp:1 Topo " + device.Path("new.img") + "\n";
    EXPECT_THAT(device.Probe(load), testing::StartsWith("phase\t12\nerror\tdxh::Comm"));
    // Compared inside EXPECT_TRUE so that a failure doesn't print whole binary images.
    EXPECT_TRUE(device.Content("card/Brelko/qmapsupp.img") == old);
    // Only the end is checked, so the first of the two loads may fail; the last must succeed.
    EXPECT_THAT(device.Probe(load + load), testing::EndsWith("\n\nphase\t12\nok\n\n"));
    EXPECT_TRUE(device.Content("card/Brelko/qmapsupp.img") == sent);
}

}  // namespace
