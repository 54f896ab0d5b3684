// The user's data to and from volumes and MTP devices, from outside.
#include <filesystem>

#include "DXH/testing.h"
#include "GPXEX/testing.h"
#include "support/emulated_mtp_device.h"
#include "support/probe.h"

namespace {

using testing::HasSubstr;

class TransferVerbs : public GpxTest_t {
protected:
    // Names are appended to it without a slash, so it has to end with one.
    const std::string mPath = Narrow(mFolder);
};

// The sample first goes into a database and out again, so that source.gpx is in the program's own
// form and can be compared as a whole. The second import follows the removal of userdata.gpx, so
// it has to read another file on the card.
TEST_F(TransferVerbs, AVolumeGivesBackEverythingFromEitherFile) {
    Put(L"sample.gpx", Document(EveryExtension(GPX_TESTDATA)));
    std::filesystem::create_directory(mPath + "card");
    const std::string import = "device import " + mPath + "card " + mPath;
    const std::string kinds = " waypoints,routes,tracks";
    // The counts stand in the order waypoints, routes, tracks: six, one and one here.
    EXPECT_EQ(ProbeAnswers({"gpx convert " + mPath + "sample.gpx " + mPath + "source.udb",
                            "gpx convert " + mPath + "source.udb " + mPath + "source.gpx",
                            "device export " + mPath + "card " + mPath + "source.udb" + kinds,
                            import + "from_gpx.gpx" + kinds,
                            "file remove " + mPath + "card/Brelko/GPX/userdata.gpx",
                            import + "from_adm.gpx" + kinds}),
              "6\t1\t1\n6\t1\t1\nok\n6\t1\t1\ntrue\n6\t1\t1\n");
    EXPECT_TRUE(Content(L"from_gpx.gpx") == Content(L"source.gpx"));
    EXPECT_TRUE(Content(L"from_adm.gpx") == Content(L"source.gpx"));
}

TEST_F(TransferVerbs, AnMtpDeviceTakesTheSameFiles) {
    // The commands name a storage by the same number in decimal: 0x10001 is 65537 and 0x20001 is
    // 131073.
    EmulatedMtpDevice_t device(
        "storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card\ncapacity 0x20001 500000");
    // Only the inner storage gets a description. It leads to Data.gpx, while the card ends up with
    // userdata.gpx.
    device.Put("inner/Brelko/BrelkoDevice.xml",
               dxh::testing::DescriptionFile(
                   dxh::testing::DataType("GPSData", "http://www.topografix.com/GPX/1/1",
                                          "Brelko/GPX", "Data", "gpx", "InputOutput")));
    device.Put("card/Id.txt", "x");
    device.Put("in.gpx", Document("<wpt lat='1' lon='2'><name>Camp</name></wpt>"
                                  "<trk><name>Walk</name><trkseg><trkpt lat='1' lon='2'/>"
                                  "<trkpt lat='1' lon='3'/></trkseg></trk>"));
    std::string commands;
    // Two storages, each with and without a path of its own, make four pairs of export and import,
    // hence four times the same answers.
    for (const std::string place : {"mtp:65537", "mtp:131073"}) {
        for (const std::string path : {"", " New/library.gpx"}) {
            commands += "device export " + place + " " + device.Path("in.gpx") +
                        " waypoints,tracks" + path + "\ndevice import " + place + " " +
                        device.Path("out.gpx") + " waypoints,tracks" + path + "\n";
        }
    }
    const std::string answers = "ok\n\n1\t0\t1\n\n";
    EXPECT_EQ(device.Probe(commands), answers + answers + answers + answers);
    EXPECT_THAT(device.Content("inner/Brelko/GPX/Data.gpx"), HasSubstr("<name>Walk<"));
    EXPECT_THAT(device.Content("card/Brelko/GPX/userdata.gpx"), HasSubstr("<name>Walk<"));

    device.Put("card/Brelko/userdata/userdata.adm", "old");
    // With 490000 of the card's 500000 taken, the export cannot fit, and its failure must leave
    // the old file as it was.
    device.Put("card/fill", std::string(490000, 'x'));
    EXPECT_EQ(device.Probe("device export mtp:131073 " + device.Path("in.gpx") + " waypoints\n"),
              "error\tglo::ExitThread_t\tThere isn't enough room on Summit 7 Card.\n\n");
    EXPECT_EQ(device.Content("card/Brelko/userdata/userdata.adm"), "old");
}

}  // namespace
