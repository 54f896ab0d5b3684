// Maps to and from devices, from outside.
#include <algorithm>

#include "DXH/testing.h"
#include "support/emulated_mtp_device.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

// Tells that maps go to Brelko/qmapsupp.img. Below, the places that hold this file show phase 13,
// those without it 12.
const std::string cDescription = dxh::testing::DescriptionFile(
    dxh::testing::DataType("SupplementalMaps", "IMG", "Brelko", "qmapsupp", "img", "InputOutput"));
constexpr char cProduct[] = "8060929";  // of family 123
// What "device contents" answers: product, number of the map, its name and the product's name.
const std::string cThreeMaps =
    "8060929\t1\tLeaf 1\tProduct 1\n8060929\t2\tLeaf 2\tProduct 1\n8060929\t3\tLeaf 3\tProduct 1\n";

class MapTransferVerbs : public TestFolder_t {
protected:
    MapTransferVerbs() {
        // Each round adds a leaf with one tile; for "2" that is tile T2 with id=22 and a point at
        // 200,0.
        std::string recipe = "family 123\nproduct 1\nbase\ntile BASE\npoint 1 0,0\n";
        for (const char* map : {"1", "2", "3"}) {
            recipe += std::string("leaf ") + map + "\ntile T" + map + " id=" + map + map +
                      "\npoint 1 " + map + "00,0\n";
        }
        Put(L"recipe", recipe);
        ProbeAnswers({"map make " + mPath + "recipe " + mMaps});
    }

    // What a device shows of installing the three maps.
    static std::string Phases(int phase) {
        return "phase\t2\nphase\t3\nphase\t1\nphase\t" + std::to_string(phase) +
               "\nphase\t16\nok\n";
    }

    const std::string mPath = Narrow(mFolder);
    const std::string mMaps = plat::fs::Folder(plat::fs::Place::Data) + "/Brelko/Maps";
};

TEST_F(MapTransferVerbs, ThreeMapsTravelToEveryKindOfDevice) {
    Put(L"card/.keep");
    Put(L"unit/Brelko/BrelkoDevice.xml", cDescription);
    for (const auto& [place, phase] : {std::pair{"card", 12}, {"unit", 13}}) {
        // Both commands run in one probe, the installing first, so the contents must already show
        // the new maps.
        EXPECT_EQ(ProbeAnswers({"device install " + mPath + place + " Topo " + cProduct,
                                "device contents " + mPath + place}),
                  Phases(phase) + cThreeMaps);
    }

    EmulatedMtpDevice_t device("storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card");
    device.Put("inner/Brelko/BrelkoDevice.xml", cDescription);
    device.Put("card/Id.txt", "x");
    // The ids are those of the script in decimal: 131073 is 0x20001, the card, and 65537 is
    // 0x10001, the inner memory with the description.
    for (const auto& [place, phase] : {std::pair{"mtp:131073", 12}, {"mtp:65537", 13}}) {
        // Here an empty line follows the answer to each command, hence the additional line ends.
        EXPECT_EQ(device.Probe("device install " + std::string(place) + " Topo " + cProduct +
                               "\ndevice contents " + place + "\n"),
                  Phases(phase) + "\n" + cThreeMaps + "\n");
    }
}

}  // namespace
