// The user's data to and from volumes and MTP devices, from outside.
#include <filesystem>

#include "DXH/testing.h"
#include "FITEX/testing.h"
#include "GPXEX/testing.h"
#include "JNX/testing.h"
#include "XIF/geotagging.h"
#include "support/emulated_mtp_device.h"
#include "support/probe.h"

namespace {

using testing::HasSubstr;
using testing::MatchesRegex;

// Keeps the test folder as narrow text, because the command lines are built as narrow strings
// while the file helpers take wide names.
class TransferVerbs : public GpxTest_t {
protected:
    // The base class is constructed first, so mFolder is ready here. File names are appended to it
    // directly, which needs a closing separator.
    const std::string mPath = Narrow(mFolder);
};

TEST_F(TransferVerbs, AVolumeGivesBackEverythingFromEitherFile) {
    Put(L"sample.gpx", Document(EveryExtension(GPX_TESTDATA)));
    std::filesystem::create_directory(mPath + "card");
    // Ends with the folder and no file name, so each use below adds the target's name and then the
    // kinds.
    const std::string import = "device import " + mPath + "card " + mPath;
    const std::string kinds = " waypoints,routes,tracks";
    // The order matters: both imports need the export before them, and the second comes after
    // userdata.gpx was removed. It must still find 6 waypoints, 1 route and 1 track, now from the
    // other file that the export left on the card.
    EXPECT_EQ(ProbeAnswers({"gpx convert " + mPath + "sample.gpx " + mPath + "source.udb",
                            "gpx convert " + mPath + "source.udb " + mPath + "source.gpx",
                            "device export " + mPath + "card " + mPath + "source.udb" + kinds,
                            import + "from_gpx.gpx" + kinds,
                            "file remove " + mPath + "card/Brelko/GPX/userdata.gpx",
                            import + "from_adm.gpx" + kinds}),
              "6\t1\t1\n6\t1\t1\nok\n6\t1\t1\ntrue\n6\t1\t1\n");
    // The reference was written from source.udb and not copied from sample.gpx, so both sides have
    // been through a database. Comparing inside EXPECT_TRUE keeps whole files out of a failure
    // message.
    EXPECT_TRUE(Content(L"from_gpx.gpx") == Content(L"source.gpx"));
    EXPECT_TRUE(Content(L"from_adm.gpx") == Content(L"source.gpx"));
}

// With one point.
std::string Activity(const std::string& second) {
    // The two hex digits are spliced into the data of the point, so Activity("00") and
    // Activity("01") are different files.
    return FitFileWith(
        FromHex("40 0000 1400 03 fd0486 000485 010485  00" + second + "ca9a3b 00000020 00000040"));
}

TEST_F(TransferVerbs, AVolumeTellsTheFileOfEachTrack) {
    Put(L"in.gpx", Document("<wpt lat='1' lon='2'><name>Camp</name></wpt>"));
    // Put here for the sake of its folder, into which the `fit write` below places Locations.fit.
    Put(L"card/Brelko/Locations/.keep");
    Put(L"card/Brelko/Activities/a.fit", Activity("00"));
    Put(L"card/Brelko/Activities/b.fit", Activity("01"));
    // One waypoint comes from Locations.fit and two tracks from the activities, with no routes and
    // no overlays: 1, 0, 2, 0. Then each track has a line that ends in the path of its own file.
    EXPECT_THAT(ProbeAnswers({"fit write " + mPath + "in.gpx " + mPath +
                                  "card/Brelko/Locations/Locations.fit",
                              "device import " + mPath + "card " + mPath + "out.gpx fitness"}),
                MatchesRegex("ok\n1\t0\t2\t0\n.*\t.*/a.fit\n.*\t.*/b.fit\n"));
    EXPECT_THAT(Content(L"out.gpx"), HasSubstr("<name>Camp<"));
}

TEST_F(TransferVerbs, AnMtpDeviceTakesTheSameFiles) {
    // The second storage gets a capacity of 500000, which the last part of this test nearly uses
    // up.
    EmulatedMtpDevice_t device(
        "storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card\ncapacity 0x20001 500000");
    // Only the inner storage describes itself. That is why the same export ends up in Data.gpx
    // there, by the described name, but in userdata.gpx on the card.
    device.Put("inner/Brelko/BrelkoDevice.xml",
               dxh::testing::DescriptionFile(
                   dxh::testing::DataType("GPSData", "http://www.topografix.com/GPX/1/1",
                                          "Brelko/GPX", "Data", "gpx", "InputOutput")));
    device.Put("card/Id.txt", "x");
    device.Put("in.gpx", Document("<wpt lat='1' lon='2'><name>Camp</name></wpt>"
                                  "<trk><name>Walk</name><trkseg><trkpt lat='1' lon='2'/>"
                                  "<trkpt lat='1' lon='3'/></trkseg></trk>"));
    std::string commands;
    // The places are the storage ids in decimal: 65537 is 0x10001, the inner storage, and 131073
    // is 0x20001, the card.
    for (const std::string place : {"mtp:65537", "mtp:131073"}) {
        // Each place is tried without PATH and then with one. Two places times two forms make four
        // pairs of export and import, hence the four equal answers below.
        for (const std::string path : {"", " New/library.gpx"}) {
            commands += "device export " + place + " " + device.Path("in.gpx") +
                        " waypoints,tracks" + path + "\ndevice import " + place + " " +
                        device.Path("out.gpx") + " waypoints,tracks" + path + "\n";
        }
    }
    // One pair answers ok and then 1 waypoint, 0 routes, 1 track. An empty line closes the answer
    // to each command.
    const std::string answers = "ok\n\n1\t0\t1\n\n";
    EXPECT_EQ(device.Probe(commands), answers + answers + answers + answers);
    EXPECT_THAT(device.Content("inner/Brelko/GPX/Data.gpx"), HasSubstr("<name>Walk<"));
    EXPECT_THAT(device.Content("card/Brelko/GPX/userdata.gpx"), HasSubstr("<name>Walk<"));

    device.Put("card/Brelko/userdata/userdata.adm", "old");
    // Takes 490000 of the 500000 bytes, so less than 10000 are left beside the files that are
    // already on the card.
    device.Put("card/fill", std::string(490000, 'x'));
    EXPECT_EQ(device.Probe("device export mtp:131073 " + device.Path("in.gpx") + " waypoints\n"),
              "error\tglo::ExitThread_t\tThere isn't enough room on Summit 7 Card.\n\n");
    // An export that fails for lack of room must leave the earlier file as it was.
    EXPECT_EQ(device.Content("card/Brelko/userdata/userdata.adm"), "old");
}

TEST_F(TransferVerbs, AnMtpDeviceGivesOverlaysPhotosAndActivities) {
    EmulatedMtpDevice_t device("storage 0x10001 3 inner Memory\nstorage 0x20001 4 card Card");
    // Only the inner storage describes where activities are kept. Both storages hold a.fit, but
    // `fitness` finds a track only on the inner one.
    device.Put("inner/Brelko/BrelkoDevice.xml",
               dxh::testing::DescriptionFile(dxh::testing::DataType(
                   "FIT_TYPE_4", "FIT", "Brelko/Activities", "*", "fit", "OutputFromUnit")));
    for (const std::string storage : {"inner/", "card/"}) {
        device.Put(storage + "Brelko/Activities/a.fit", Activity("00"));
        device.Put(storage + "a.jpg", jnx::testing::Jpeg(8, 8));
        xif::UpdatePhotoExifData({}, {}, {}, plat::ReadableWide(device.Path(storage + "a.jpg")));
        // The two files differ in name and in the last number. The import of mine.jnx must count
        // one overlay and that of map.jnx none.
        device.Put(storage + "mine.jnx", jnx::testing::SmallFile("Mine", 9999));
        device.Put(storage + "map.jnx", jnx::testing::SmallFile("Map", 10000));
        device.Put(storage + "Alps.kml",
                   "<kml xmlns='http://www.opengis.net/kml/2.2'><GroundOverlay><Icon><href>"
                   "http://maps.example/a.png</href></Icon><LatLonBox><north>47</north>"
                   "<south>46</south><east>8</east><west>7</west></LatLonBox></GroundOverlay>"
                   "</kml>");
    }
    device.Put("card/Id.txt", "x");
    const std::string target = device.Path("out.udb");
    // Each export sends what the import just before it left in out.udb, so the rows cannot be
    // reordered freely. The import of map.jnx stands first because it leaves no overlay to export.
    const auto commands = [&](const std::string& place) {
        std::string lines;
        for (const auto& [verb, what] : {std::pair{"import", "jnx map.jnx"},
                                         {"import", "jnx mine.jnx"},
                                         {"export", "jnx New/mine.jnx"},
                                         {"import", "kml Alps.kml"},
                                         {"export", "kml New/Alps.kmz"},
                                         {"import", "photo a.jpg"},
                                         {"export", "photo New/a.jpg"},
                                         {"import", "fitness"}}) {
            lines += std::string("device ") + verb + " " + place + " " + target + " " + what + "\n";
        }
        return lines;
    };
    // An import with one overlay followed by an export that answers ok. It is used twice below,
    // for JNX and for KML.
    const std::string overlay = "0\t0\t0\t1\n\nok\n\n";
    const std::string answers = "0\t0\t0\t0\n\n" + overlay + overlay + "1\t0\t0\t0\n\nok\n\n";
    EXPECT_THAT(device.Probe(commands("mtp:65537")),
                MatchesRegex(answers + "0\t0\t1\t0\n.*\t.*/Brelko/Activities/a.fit\n\n"));
    // On the card the last import gives four zeros and no line with a track.
    EXPECT_EQ(device.Probe(commands("mtp:131073")), answers + "0\t0\t0\t0\n\n");
    for (const std::string storage : {"inner/", "card/"}) {
        // Photos and JNX files must come back byte for byte. A KMZ is a zip archive, where entry
        // names stand uncompressed, so for it a search for the name doc.kml will do.
        EXPECT_EQ(device.Content(storage + "New/mine.jnx"), device.Content(storage + "mine.jnx"));
        EXPECT_EQ(device.Content(storage + "New/a.jpg"), device.Content(storage + "a.jpg"));
        EXPECT_THAT(device.Content(storage + "New/Alps.kmz"), HasSubstr("doc.kml"));
    }
}

}  // namespace
