// The user's data on whole journeys through the programs. Each step takes what the one before has
// left, and the last file tells what has arrived.
#include "DXH/testing.h"
#include "GPXEX/testing.h"
#include "JNX/testing.h"
#include "support/emulated_mtp_device.h"
#include "support/probe.h"

namespace {

using testing::HasSubstr;

// The steps of a journey share one folder and hand on their data as files in it: what one step
// writes is named as the input of the next. The helpers return the probe's answers, so a test can
// check each step and still read the last file as a whole.
class DataJourneys : public GpxTest_t {
protected:
    // For the command lines of the probe, which need the full name; Put and Content take names
    // within the folder. The two parts are simply joined, so Path("") is the folder itself, ready
    // for a file name to be appended.
    std::string Path(const std::string& name) const { return Narrow(mFolder) + name; }

    // Two cuts: the first takes the gpx element, the second drops the rest of its opening tag up
    // to the first ">". So the attributes of the head play no part in a comparison.
    std::string Inside(const std::wstring& name) const {
        return Between(Between(Squeezed(Content(name)), "<gpx ", "</gpx>"), ">", "</gpx>");
    }

    std::string Plain(const std::wstring& name) const {
        // The question mark makes each match end at the nearest closing tag. Without it, one match
        // would run from the first extensions to the last and swallow the points between them.
        return std::regex_replace(Inside(name), std::regex("<extensions>.*?</extensions>"), "");
    }

    std::string Convert(const std::string& from, const std::string& to) const {
        return ProbeAnswers({"gpx convert " + Path(from) + " " + Path(to)});
    }

    // Of a device that has one GPX file, and photos.
    static std::string Description() {
        using dxh::testing::DataType;
        return dxh::testing::DescriptionFile(
            DataType("GPSData", "http://www.topografix.com/GPX/1/1", "Brelko/GPX", "Data", "gpx",
                     "InputOutput") +
            DataType("GeotaggedPhotos", "JPG", "Brelko/JPEG", "*", "jpg", "InputOutput"));
    }

    // From one database file to another, by way of a device. All give the answers.
    std::string ThroughUnit(const std::string& from, const std::string& to) const {
        // The emulated unit lives for this one call and starts without data. Sending and receiving
        // therefore go into a single Probe, so that the second command finds what the first has
        // left. The number 305 goes with the 3.05 in the text.
        EmulatedUnit_t unit(
            "on 20.254\n send 20.255 u16:2413 u16:305 \"Model X Software Version 3.05\"\n"
            " send 20.253 list:L001,A010,A100,D110,A400,D110,A201,D202,D110,D210,A301,D312,D302\n");
        return unit.Probe("usb send " + Path(from) + "\nusb receive " + Path(to));
    }
    std::string ThroughVolume(const std::string& from, const std::string& to) const {
        // The description has to lie on the volume before the transfers, as it says which folder
        // takes which kind of file.
        Put(L"volume/Brelko/BrelkoDevice.xml", Description());
        return ProbeAnswers(Transfers(Path("volume"), from, to));
    }
    std::string ThroughMtpDevice(const std::string& from, const std::string& to) const {
        // The storage is given here as 0x10001 and in the command as 65537, which is the same
        // number; the two must be changed together.
        EmulatedMtpDevice_t device("storage 0x10001 3 inner Memory");
        device.Put("inner/Brelko/BrelkoDevice.xml", Description());
        const std::vector<std::string> transfers = Transfers("mtp:65537", from, to);
        // Both commands go to the device in one run, the export first, so that the import reads
        // what has just been written.
        return device.Probe(transfers[0] + "\n" + transfers[1]);
    }

private:
    // The export comes first and the import second, and ThroughMtpDevice relies on there being
    // these two. The kinds begin with a space because they are appended straight to a file name.
    std::vector<std::string> Transfers(const std::string& place, const std::string& from,
                                       const std::string& to) const {
        const std::string kinds = " waypoints,routes,tracks";
        return {"device export " + place + " " + Path(from) + kinds,
                "device import " + place + " " + Path(to) + kinds};
    }
};

// The coordinates are whole multiples of 360/2048 = 0.17578125 degrees: 45 is 256 of them and
// 11.42578125 is 65. A device that counts angles in binary fractions of a circle can thus return
// them without rounding, and the texts can be compared exactly. Elevations, depth and temperature
// are whole or end in .5 for the same effect. Pier stands both as a waypoint and in the route,
// there without elevation, description or symbol; the route point has them from the waypoint when
// it is written again.
const char cOuting[] = R"(
<wpt lat="45" lon="11.25">
  <ele>436.5</ele>
  <time>2024-05-01T10:00:00Z</time>
  <name>Pier</name>
  <desc>Ferry at noon</desc>
  <sym>Anchor</sym>
  <extensions>
    <gpxx:WaypointExtension>
      <gpxx:Proximity>50</gpxx:Proximity>
      <gpxx:Temperature>18.5</gpxx:Temperature>
      <gpxx:Depth>3.5</gpxx:Depth>
      <gpxx:PhoneNumber>555 1</gpxx:PhoneNumber>
    </gpxx:WaypointExtension>
  </extensions>
</wpt>
<rte>
  <name>Round the lake</name>
  <extensions>
    <trp:Trip><trp:TransportationMode>Bicycling</trp:TransportationMode></trp:Trip>
  </extensions>
  <rtept lat="45" lon="11.25">
    <time>2024-05-01T10:00:00Z</time>
    <name>Pier</name>
    <extensions>
      <trp:ViaPoint>
        <trp:DepartureTime>2024-06-01T07:00:00Z</trp:DepartureTime>
        <trp:CalculationMode>ShorterDistance</trp:CalculationMode>
        <trp:ElevationMode>Standard</trp:ElevationMode>
      </trp:ViaPoint>
    </extensions>
  </rtept>
  <rtept lat="45.703125" lon="11.25">
    <time>2024-05-02T10:00:00Z</time>
    <name>Bend</name>
    <extensions><trp:ShapingPoint/></extensions>
  </rtept>
  <rtept lat="46.40625" lon="11.25">
    <time>2024-05-03T10:00:00Z</time>
    <name>Hütte</name>
    <sym>Lodge</sym>
  </rtept>
</rte>
<trk>
  <name>Morning</name>
  <trkseg>
    <trkpt lat="45" lon="11.25">
      <ele>436.5</ele>
      <time>2024-06-01T07:00:00Z</time>
      <extensions>
        <gpxtpx:TrackPointExtension>
          <gpxtpx:atemp>18</gpxtpx:atemp>
          <gpxtpx:hr>72</gpxtpx:hr>
          <gpxtpx:cad>60</gpxtpx:cad>
        </gpxtpx:TrackPointExtension>
      </extensions>
    </trkpt>
    <trkpt lat="45" lon="11.42578125">
      <ele>440</ele>
      <time>2024-06-01T07:10:00Z</time>
    </trkpt>
  </trkseg>
  <trkseg>
    <trkpt lat="45" lon="11.6015625">
      <ele>450</ele>
      <time>2024-06-01T08:00:00Z</time>
    </trkpt>
  </trkseg>
</trk>
)";

// The same as it is written, without its extensions.
const char cPlainOuting[] = R"(<wpt lat="45" lon="11.25">
  <ele>436.5</ele>
  <time>2024-05-01T10:00:00Z</time>
  <name>Pier</name>
  <desc>Ferry at noon</desc>
  <sym>Anchor</sym>
</wpt>
<rte>
  <name>Round the lake</name>
  <rtept lat="45" lon="11.25">
    <ele>436.5</ele>
    <time>2024-05-01T10:00:00Z</time>
    <name>Pier</name>
    <desc>Ferry at noon</desc>
    <sym>Anchor</sym>
  </rtept>
  <rtept lat="45.703125" lon="11.25">
    <time>2024-05-02T10:00:00Z</time>
    <name>Bend</name>
    <sym>Flag, Blue</sym>
  </rtept>
  <rtept lat="46.40625" lon="11.25">
    <time>2024-05-03T10:00:00Z</time>
    <name>Hütte</name>
    <sym>Lodge</sym>
  </rtept>
</rte>
<trk>
  <name>Morning</name>
  <trkseg>
    <trkpt lat="45" lon="11.25">
      <ele>436.5</ele>
      <time>2024-06-01T07:00:00Z</time>
    </trkpt>
    <trkpt lat="45" lon="11.42578125">
      <ele>440</ele>
      <time>2024-06-01T07:10:00Z</time>
    </trkpt>
  </trkseg>
  <trkseg>
    <trkpt lat="45" lon="11.6015625">
      <ele>450</ele>
      <time>2024-06-01T08:00:00Z</time>
    </trkpt>
  </trkseg>
</trk>)";

// The records of a unit have no field for a phone number, a time of departure, a shaping point, a
// heart rate or a cadence. A unit makes a track of each segment, so it gets the track as a single
// one. Its routes have no mode, and take that of the current profile: the user was asked for that
// when the file came in, and said yes.
TEST_F(DataJourneys, AGpxFileGoesThroughEveryKindOfDevice) {
    Put(L"in.gpx", Document(cOuting));
    // The answer counts waypoints, routes and tracks. The file has one waypoint of its own, but
    // the route adds Bend and Hütte, while its Pier is the one already there: three in all.
    EXPECT_EQ(Convert("in.gpx", "a.udb"), "3\t1\t1\n");
    EXPECT_EQ(ThroughUnit("a.udb", "b.udb"), "ok\n\nok\n\n");
    // The export answers with ok, the import with the counts, which must be the same after each
    // station.
    EXPECT_EQ(ThroughVolume("b.udb", "c.udb"), "ok\n3\t1\t1\n");
    EXPECT_EQ(ThroughMtpDevice("c.udb", "d.udb"), "ok\n\n3\t1\t1\n\n");
    EXPECT_EQ(Convert("d.udb", "out.gpx"), "3\t1\t1\n");

    const std::regex segmentBreak("</trkseg><trkseg>");
    // Taking the break out of the expected text joins the two segments into one with three points.
    // Apart from that, the plain part must be equal to the letter.
    EXPECT_EQ(Plain(L"out.gpx"), std::regex_replace(Squeezed(cPlainOuting), segmentBreak, ""));
    // These are the extensions that have come through the unit as well. Prefixes are left out of
    // most of them, so the check does not hang on the names given to the namespaces.
    EXPECT_THAT(Inside(L"out.gpx"),
                AllOf(HasSubstr("Proximity>50<"), HasSubstr("Temperature>18.5<"),
                      HasSubstr("Depth>3.5<"), HasSubstr("TransportationMode>Bicycling<"),
                      HasSubstr("CalculationMode>ShorterDistance<"), HasSubstr("atemp>18<")));
}

TEST_F(DataJourneys, DevicesThatTakeFilesKeepMore) {
    Put(L"in.gpx", Document(cOuting));
    Convert("in.gpx", "a.udb");
    EXPECT_EQ(ThroughVolume("a.udb", "b.udb"), "ok\n3\t1\t1\n");
    EXPECT_EQ(ThroughMtpDevice("b.udb", "c.udb"), "ok\n\n3\t1\t1\n\n");
    Convert("c.udb", "out.gpx");

    // No unit is on this journey, so both segments of the track must still be there and the
    // expected text is used unchanged.
    EXPECT_EQ(Plain(L"out.gpx"), Squeezed(cPlainOuting));
    // Here the phone number, the departure, the shaping point, the heart rate and the cadence are
    // asked for as well, which the journey through the unit does not look for.
    EXPECT_THAT(Inside(L"out.gpx"),
                AllOf(HasSubstr("PhoneNumber>555 1<"), HasSubstr("TransportationMode>Bicycling<"),
                      HasSubstr("DepartureTime>2024-06-01T07:00:00Z<"),
                      HasSubstr("CalculationMode>ShorterDistance<"), HasSubstr("<trp:ShapingPoint"),
                      HasSubstr("hr>72<"), HasSubstr("cad>60<")));
}

TEST_F(DataJourneys, RoutesKeepHowTheyAreCalculated) {
    // Each case sets a current profile and imports a route whose mode must survive whatever that
    // profile would prefer.
    const struct {
        const char* currentProfile;
        const char* activity;
        const char* mode;
    } cases[] = {
        {"0", "", "CurvyRoads"},       // a new installation has none
        {"6", "", "ShorterDistance"},  // that for direct routes
        {"1", "Hiking", "Direct"},
    };
    // Makes the smallest route that can carry a mode: two points, both with the same one. An empty
    // activity still writes the element, only without a value.
    const auto route = [](const char* name, const std::string& activity, const std::string& mode) {
        std::string text = std::string("<rte><name>") + name +
                           "</name><extensions><trp:Trip><trp:TransportationMode>" + activity +
                           "</trp:TransportationMode></trp:Trip></extensions>";
        for (const char* latitude : {"45", "46"}) {
            text += "<rtept lat='" + std::string(latitude) +
                    "' lon='11'><extensions><trp:ViaPoint><trp:CalculationMode>" + mode +
                    "</trp:CalculationMode></trp:ViaPoint></extensions></rtept>";
        }
        return text + "</rte>";
    };
    for (const auto& [currentProfile, activity, mode] : cases) {
        SCOPED_TRACE(mode);
        // Must come before the conversions, since it sets the profile under which the file is
        // read.
        ProbeAnswers({std::string("profile change current ") + currentProfile});
        // The second route has FasterTime, which is the mode of none of the cases. If one route
        // took the other's mode, or both took that of the profile, a comparison below would fail.
        Put(L"in.gpx", Document(route("Ridge", activity, mode) + route("Road", "", "FasterTime")));
        Convert("in.gpx", "a.udb");
        Convert("a.udb", "out.gpx");
        const std::string out = Inside(L"out.gpx");
        // Ridge is written first, so the first mode in the file is its own.
        EXPECT_EQ(Between(out, "CalculationMode>", "<"), mode);
        // The search starts at the name of the second route. The "<" belongs to it: without it,
        // "Road" would already be found in the CurvyRoads of the first case.
        EXPECT_EQ(Between(out.substr(out.find("Road<")), "CalculationMode>", "<"), "FasterTime");
    }
}

// The device keeps them in the file that it is sent.
TEST_F(DataJourneys, GeocachesStayWholeWhenOnlyTracksAreSent) {
    // The cache has elements of a foreign namespace, nested and with attributes. The hints must
    // come back as they stand, without being decoded.
    const std::string cache = R"(<wpt lat="1" lon="2"><name>GC1</name><extensions>
        <c:cache xmlns:c="http://www.groundspeak.com/cache/1/0/1" id="7"><c:name>Oak</c:name>
        <c:encoded_hints>Ebbgf</c:encoded_hints><c:logs><c:log id="8"><c:type>Found it</c:type>
        <c:text encoded="False">Nice</c:text></c:log></c:logs></c:cache></extensions></wpt>)";
    Put(L"device/Brelko/BrelkoDevice.xml", Description());
    // Lies where the description sends GPX data, so the export below meets a file that already has
    // something in it.
    Put(L"device/Brelko/GPX/Data.gpx", Document(cache));
    Put(L"in.gpx", Document(cOuting));
    // Only the tracks of the outing are sent: the answer has one waypoint, which is the cache, no
    // route and one track. Pier and the route of in.gpx must not appear.
    EXPECT_EQ(ProbeAnswers({"device export " + Path("device") + " " + Path("in.gpx") + " tracks",
                            "device import " + Path("device") + " " + Path("out.gpx") +
                                " waypoints,routes,tracks"}),
              "ok\n1\t0\t1\n");
    EXPECT_THAT(Inside(L"out.gpx"), AllOf(HasSubstr("name>Oak<"), HasSubstr("hints>Ebbgf<"),
                                          HasSubstr("text encoded="), HasSubstr(">Nice<")));
}

// One device has recorded the track and taken the photos, another gets the adventure.
TEST_F(DataJourneys, ARecordedTrackAndTwoPhotosBecomeAnAdventure) {
    Put(L"device/Brelko/BrelkoDevice.xml", Description());
    Put(L"device/Brelko/GPX/Data.gpx", Document(R"(
<trk>
  <name>Walk</name>
  <trkseg>
    <trkpt lat="45" lon="11.25"><time>2024-06-01T07:00:00Z</time></trkpt>
    <trkpt lat="45" lon="11.27"><time>2024-06-01T07:10:00Z</time></trkpt>
    <trkpt lat="45" lon="11.29"><time>2024-06-01T08:00:00Z</time></trkpt>
  </trkseg>
</trk>
)"));
    // The pictures differ in size, so their contents differ too, and mixing them up would be
    // noticed in the comparison at the end.
    Put(L"device/DCIM/Well.jpg", jnx::testing::Jpeg(8, 8));
    Put(L"device/DCIM/Arch.jpg", jnx::testing::Jpeg(16, 8));
    const std::string device = Path("device");
    // Ends with the folder, so each command appends the name of its database file and what to
    // import.
    const std::string import = "device import " + device + " " + Path("");
    // The order matters: the photos get their positions before they are imported, and walk.udb is
    // opened before the others are merged into it. Well is put at 11.251, near the start of the
    // track at 11.25, and Arch at 11.289, near its end at 11.29. Sorted by name, Arch would come
    // first.
    const std::string answers = ProbeAnswers(
        {"photo tag " + device + "/DCIM/Well.jpg 45,11.251 none",
         "photo tag " + device + "/DCIM/Arch.jpg 45,11.289 none", import + "walk.udb tracks",
         import + "well.udb photo DCIM/Well.jpg", import + "arch.udb photo DCIM/Arch.jpg",
         "data open " + Path("walk.udb"), "data do merge " + Path("well.udb"),
         "data do merge " + Path("arch.udb"), "data save " + Path("all.udb"),
         "adventure make " + Path("all.udb") + " Walk one", "adventure edit one title Shore",
         "adventure save"});
    // The save answers with ok and a path. The search uses up the leading slash, which is put
    // back; the path ends in one, as data.udb is appended to it directly.
    const std::string bundle = "/" + Between(answers, "ok\n/", "\n");
    Put(L"other/Brelko/BrelkoDevice.xml", Description());
    const std::string other = Path("other");
    EXPECT_EQ(ProbeAnswers(
                  {"device export " + other + " " + bundle + "data.udb tracks",
                   "device export " + other + " " + bundle + " adventure Brelko/Adventures/one.adv",
                   "device adventures " + other}),
              "ok\nok\none\tShore\tWell\tArch\n");

    for (const std::wstring photo : {L"Well.jpg", L"Arch.jpg"}) {
        // Compared as a bool, so that a failure does not print the bytes of two pictures.
        EXPECT_TRUE(Content(L"other/Brelko/JPEG/" + photo) == Content(L"device/DCIM/" + photo));
    }
    const std::string metadata = Content(L"other/Brelko/Adventures/one.adv");
    EXPECT_THAT(metadata, HasSubstr("<Name>Shore<"));
    // The order along the way has to be in the file itself too, and not just in the listing.
    EXPECT_LT(metadata.find("<ID>Well<"), metadata.find("<ID>Arch<"));
    EXPECT_THAT(Content(L"other/Brelko/GPX/Data.gpx"), HasSubstr("<name>Walk<"));
}

}  // namespace
