/*
 * Tests ImportImagery from end to end, with real files in a test folder and a workspace below it.
 * Overlay and Document build the KML text, Pack makes a KMZ, and the fixture's Import runs the
 * import and fetches the resulting ground overlays from the database. The tests check the fields,
 * the files in the workspace, and that failed imports leave neither files nor database entries.
 */
#include "KML/imagery.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "WIN/files/workspace.h"
#include "ZIP/archive.h"
#include "ZIP/zip_file.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace kml {
namespace {

using testing::ElementsAre;
using Files_t = std::map<std::wstring, std::string>;

// The spaces and the plus sign are there on purpose: the numbers must be read in spite of them.
const std::string cBox =
    "<LatLonBox><north>47</north><south> 46.5 </south><east>+8</east><west>7</west></LatLonBox>";

std::string Overlay(const std::string& href, const std::string& rest = cBox) {
    return "<GroundOverlay><Icon><href>" + href + "</href></Icon>" + rest + "</GroundOverlay>";
}

// The nested folders make the import look for overlays at depth, and the made-up namespace shows
// that it doesn't insist on a particular one.
std::string Document(const std::string& content) {
    return "<kml xmlns='urn:any'><Folder><Folder>" + content + "</Folder></Folder></kml>";
}

class Imagery : public TestFolder_t {
protected:
    Imagery() { win::SetAppWorkspace(mFolder + L"work/"); }
    // The workspace is a global setting, so it is put back for the tests that follow.
    ~Imagery() override { win::UseDefaultAppWorkspace(); }

    void Pack(const std::wstring& name, const Files_t& files) const {
        zip::ZipFile_t kmz(mFolder + name);
        int number = 0;
        // The map is sorted, so entries are added by name, whatever order a test lists them in.
        for (const auto& [entry, content] : files) {
            // Numbered files hold the contents on disk, so that an entry can have a name like
            // "../secret.jpg" without a file being written there.
            const std::wstring loose = L"loose/" + std::to_wstring(++number);
            Put(loose, content);
            kmz.AddFile(mFolder + loose, entry);
        }
        kmz.Zip();
    }

    std::vector<udb::KmlGroundOverlay_t> Import(const std::wstring& name) {
        mKey = ImportImagery(mFolder + name, udb::gcKmlOverlaysFolder, mDatabase, {}, {});
        udb::KmlGroundOverlays_t found;
        mDatabase.GovlsFromKovl(mDatabase.kovl_find(mKey)->second, found);
        std::vector<udb::KmlGroundOverlay_t> overlays;
        // Ids are fresh GUIDs, so a test with several overlays should not count on getting them in
        // the order of the document.
        for (const auto& [id, overlay] : found) {
            overlays.push_back(overlay);
        }
        return overlays;
    }

    udb::Database_t mDatabase;
    udb::KmlOverlayDataId_t mKey;
};

TEST_F(Imagery, TakesEveryFieldOfAGroundOverlay) {
    Put(L"Alps.kml", R"(<k:kml xmlns:k='urn:any'><k:GroundOverlay>
        <k:name>Ridge</k:name><k:visibility>0</k:visibility><k:open>true</k:open>
        <k:address>Up</k:address><k:phoneNumber>112</k:phoneNumber><k:Snippet>Short</k:Snippet>
        <k:description><![CDATA[<b>Long</b>]]></k:description><k:styleUrl>#a</k:styleUrl>
        <k:LookAt><k:longitude>90</k:longitude><k:latitude>45</k:latitude><k:tilt>nan</k:tilt>
            <k:altitude>3</k:altitude><k:range>1e3</k:range></k:LookAt>
        <k:color>80ff00Aa</k:color><k:drawOrder>-51</k:drawOrder>
        <k:Icon><k:href>HTTPS://maps.example/a.png</k:href><k:refreshMode>onExpire</k:refreshMode>
            <k:viewBoundScale>0.75</k:viewBoundScale></k:Icon>
        <k:altitude>12.5</k:altitude><k:altitudeMode>absolute</k:altitudeMode>
        <k:LatLonBox><k:north>47</k:north><k:south>46</k:south><k:east>8</k:east><k:west>7</k:west>
            <k:rotation>30</k:rotation></k:LatLonBox></k:GroundOverlay></k:kml>)");
    const udb::KmlGroundOverlay_t overlay = Import(L"Alps.kml").at(0);

    EXPECT_EQ(L"RidgeUp112Short<b>Long</b>#a",
              overlay.Name().GetValue() + overlay.Address().GetValue() +
                  overlay.PhoneNumber().GetValue() + overlay.Snippet().GetValue() +
                  overlay.Description().GetValue() + overlay.StyleURL().GetValue());
    EXPECT_FALSE(overlay.Visibility());
    EXPECT_TRUE(overlay.Open().GetValue());
    const auto& view = overlay.LookAtType().GetValue();
    // 180 degrees are 2^31 semicircles, so latitude 45 is 2^29 and longitude 90 is 2^30.
    EXPECT_EQ(geo::Position_t(1 << 29, 1 << 30), view.position.GetValue());
    // A tilt of "nan" counts as not given, while the rest of the view is kept.
    EXPECT_FALSE(view.tilt.IsKnown());
    EXPECT_EQ(1000, view.range.GetValue());
    EXPECT_EQ(0x80ff00aa, overlay.Color().GetValue());
    EXPECT_EQ(-51, overlay.DrawOrder().GetValue());
    EXPECT_EQ(2, static_cast<int>(overlay.Icon().GetValue().refreshMode.GetValue()));
    EXPECT_EQ(0.75, overlay.Icon().GetValue().viewBoundScale.GetValue());
    EXPECT_EQ(12.5, overlay.Altitude().GetValue());
    EXPECT_EQ(2, static_cast<int>(overlay.AltitudeMode().GetValue()));
    EXPECT_EQ(30, overlay.Rotation());
    EXPECT_TRUE(overlay.IsDownloadable());
    // The picture has a web address and is not fetched by the import, so the overlay is stored but
    // not ready.
    EXPECT_FALSE(mDatabase.kovl_find(mKey)->second.IsReady());
}

TEST_F(Imagery, UnpacksThePicturesOfAKmz) {
    // References start from the folder of the KML, here "sub". So "../one.jpg" is the entry at the
    // top, and the backslash and the "%20" lead to "sub/files/my two.jpg".
    Pack(L"Alps.kmz",
         {{L"sub/a.KML", Document(Overlay("../one.jpg") + Overlay("files\\my%20two.jpg") +
                                  Overlay("../one.jpg") + Overlay("../Alps.kmz"))},
          {L"sub/b.kml", "not the first"},
          {L"one.jpg", "1"},
          {L"Alps.kmz", "3"},
          {L"sub/files/my two.jpg", "2"},
          {L"unused.jpg", ""}});
    const auto overlays = Import(L"Alps.kmz");

    // The repeated reference still gives an overlay of its own; only the file is shared.
    ASSERT_EQ(4u, overlays.size());
    const std::wstring folder =
        L"work/KmlOverlays/" + plat::ReadableWide(Names(L"work/KmlOverlays").at(0)) + L"/Alps/";
    // The picture "Alps.kmz" has to give way to the overlay's own KMZ and becomes "Alps (2).kmz".
    // The entry that no overlay refers to is not unpacked.
    EXPECT_THAT(Names(folder), ElementsAre("Alps (2).kmz", "Alps.kmz", "one.jpg", "sub"));
    EXPECT_EQ("2", Content(folder + L"sub/files/my two.jpg"));
    EXPECT_EQ(Content(L"Alps.kmz"), Content(folder + L"Alps.kmz"));
    // Holds for whichever overlay comes first, as all four have the same KMZ.
    EXPECT_EQ(mFolder + folder + L"Alps.kmz", overlays[0].FilePath());
    EXPECT_TRUE(overlays[0].HasValidImage());
}

TEST_F(Imagery, PacksAPlainFileIntoAFolderThatNobodyElseHas) {
    // This must be the folder that the import picks for in/Alps.kml. Otherwise the two would not
    // meet, and there would be no need for "Alps 1" below.
    Put(L"work/KmlOverlays/1bb0a58c/Alps/theirs");
    Put(L"in/Alps.kml", Document(Overlay("./pictures/a.jpg")));
    Put(L"in/pictures/a.jpg", "1");
    const zip::Archive_t kmz(Import(L"in/Alps.kml").at(0).FilePath(), 1000);

    EXPECT_EQ(L"Alps", mKey.Name().Str());
    EXPECT_THAT(Names(L"work/KmlOverlays/1bb0a58c/Alps 1"), ElementsAre("Alps.kmz", "pictures"));
    ASSERT_EQ(2u, kmz.Entries().size());
    // The KML is packed as doc.kml whatever it was called, and the picture loses its leading "./".
    EXPECT_EQ(L"doc.kml pictures/a.jpg", kmz.Entries()[0].name + L" " + kmz.Entries()[1].name);

    Import(L"in/Alps.kml");
    // The second import adds an overlay and doesn't replace the first. The box reaches from the
    // equator to the pole and from 0 to 90 degrees east, so it takes in both.
    EXPECT_EQ(2u, mDatabase.kovl_find(geo::Box_t({geo::gcMaxLat, 1 << 30}, {0, 0})).size());
}

TEST_F(Imagery, LeavesNothingBehindWhenNoOverlayIsOfUse) {
    Put(L"secret.jpg");
    Put(L"in/a.jpg");
    // Leads from "in" back to the test folder, where secret.jpg is. Since that file exists, the
    // references below fail because they leave the folder of the KML, not because nothing is
    // there.
    std::filesystem::create_symlink("..", Narrow(mFolder + L"in/link"));
    const std::string outside = Overlay("link/secret.jpg") + Overlay("../secret.jpg") +
                                Overlay("%2e%2e/secret.jpg") +
                                Overlay(Narrow(mFolder) + "secret.jpg") +
                                Overlay("file://" + Narrow(mFolder) + "secret.jpg") + Overlay("");
    Put(L"in/outside.kml", Document(outside));
    Pack(L"in/outside.kmz", {{L"doc.kml", Document(outside)}, {L"../secret.jpg", ""}});
    Put(L"in/boxless.kml", Document(Overlay("a.jpg", "<LatLonBox><north>1</north></LatLonBox>")));
    // The first 83 characters reach to the end of the icon, so the cut at 90 falls inside the
    // "<LatLonBox>" tag.
    Put(L"in/cut.kml", Document(Overlay("a.jpg")).substr(0, 90));
    Pack(L"in/other.kmz", {{L"a.jpg", ""}});

    // The last two are a KMZ without any KML, and a file that doesn't exist.
    for (const wchar_t* name :
         {L"outside.kml", L"outside.kmz", L"boxless.kml", L"cut.kml", L"other.kmz", L"none.kml"}) {
        EXPECT_THROW(Import(std::wstring(L"in/") + name), InvalidKmlFile_t) << name;
    }
    EXPECT_TRUE(mDatabase.empty());
    // The folder that the import makes around the overlay's own must be gone as well.
    EXPECT_THAT(Names(L"work/KmlOverlays"), ElementsAre());
}

TEST_F(Imagery, SurvivesDamage) {
    // The picture for the plain KML, which looks for it next to the file.
    Put(L"a.jpg", "1");
    Pack(L"a.kmz", {{L"doc.kml", Document(Overlay("a.jpg"))}, {L"a.jpg", "1"}});
    for (const std::string& sound : {Content(L"a.kmz"), Document(Overlay("a.jpg"))}) {
        ForEachDamaged(sound,
                       [&](const std::string& bytes) {
                           // The name has no extension, so only the bytes can tell a KMZ from a
                           // KML. The temporary stream closes the file before it is imported.
                           std::ofstream(Narrow(mFolder + L"damaged")) << bytes;
                           try {
                               Import(L"damaged");
                               // Damage may leave a file that can still be imported. Its folder is
                               // removed here, so that the check after a later failure sees only
                               // what that import left.
                               plat::fs::RemoveAll(Narrow(mFolder + L"work/KmlOverlays"));
                           } catch (const InvalidKmlFile_t&) {
                               // Any other type of exception is not caught and fails the test.
                               EXPECT_THAT(Names(L"work/KmlOverlays"), ElementsAre());
                           }
                       },
                       {.cuts = 30, .mutations = 250, .places = {}});
    }
}

}  // namespace
}  // namespace kml
