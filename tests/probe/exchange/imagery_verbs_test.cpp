// Imagery and photos from outside, through `probe`.
#include <gmock/gmock.h>

#include "JNX/testing.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

class ImageryVerbs : public TestFolder_t {
protected:
    // Lets the commands name their files without a path.
    void SetUp() override { std::filesystem::current_path(mFolder); }
};

TEST_F(ImageryVerbs, FillAndImportAFile) {
    jnx::File_t file = jnx::testing::EmptyFile();
    jnx::testing::AddPendingTile(file, 0, 7);
    jnx::testing::AddPendingTile(file, 1, 7);
    file.WriteSkeleton(mFolder + L"a.jnx");
    Put(L"tile.jpg", "\xff\xd8\x01");

    // Tile 0 failed and has state 3; tile 1 is complete with state 4. Its three-byte image counts
    // as 1 byte in the list but is read back whole as ffd801. The second import finds the overlay
    // in place and answers "none".
    EXPECT_EQ(
        "ok\nok\nok\n4\t0\t30\tNorth\n0\t7\t3\t0\t0\t0\n1\t7\t4\t0\t0\t1\nffd801\na\t0\t1\t1\nnone"
        "\n",
        ProbeAnswers({"imagery download a.jnx fail 0", "imagery download a.jnx complete 1 tile.jpg",
                      "imagery download a.jnx finish", "imagery read a.jnx", "imagery read a.jnx 1",
                      "imagery import a.jnx data", "imagery import a.jnx data"}));
}

TEST_F(ImageryVerbs, ImportAKmlFile) {
    Put(L"a.jpg", jnx::testing::Jpeg(8, 8));
    Put(L"Alps.kml",
        "<GroundOverlay><Icon><href>a.jpg</href></Icon><LatLonBox><north>47</north><south>46</"
        "south>"
        "<east>8</east><west>7.5</west></LatLonBox></GroundOverlay>");
    EXPECT_THAT(
        ProbeAnswers({"imagery import Alps.kml data"}),
        testing::MatchesRegex("Alps\t47\t46\t8\t7.5\t/.*/KmlOverlays/[0-9a-f]{8}/Alps/a.jpg\n"));
    // The import also leaves a KMZ archive below the home folder; its folder is not fixed, so it
    // is searched for and then tested.
    EXPECT_EQ(0, system("unzip -qt \"$(find \"$HOME\" -name Alps.kmz)\" >/dev/null"));
}

TEST_F(ImageryVerbs, TagAPhotoWhoseNameLooksLikeAnAddress) {
    Put(L"http:/a.jpg", jnx::testing::Jpeg(8, 8));
    // The altitude of -12.345 comes back as -12.
    EXPECT_EQ("none\tnone\tnone\t\\e\ntrue\n45.00000000,-90.00000000\t-12\tnone\tLake\nfalse\n",
              ProbeAnswers({"photo read http://a.jpg 0 10,20 100 10 11,21 200",
                            "photo tag http://a.jpg 45,-90 -12.345 Lake", "photo read http://a.jpg",
                            "photo tag none.jpg 0,0 none"}));
}

}  // namespace
