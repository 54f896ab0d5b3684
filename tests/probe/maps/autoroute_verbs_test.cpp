// Routes that follow the roads of an installed product, seen through `probe`.
#include <gmock/gmock.h>

#include <regex>

#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Latitude and longitude in units of 0.0000215 degrees.
constexpr char cStreets[] = R"(
    family 7 version=2
    product 1 node-bits=20
    base
    tile BASE id=1 kind=1
    level 0 bits=12
    area 0x4A -4096,-4096 4096,-4096 4096,4096
    leaf 1
    tile TOWN id=101 kind=20
    node B 126,0
    node D 126,-126
    road 6 0,0 B 252,0 label="FIRST ST"
    road 6 B D label="OAK AVE"
    road 6 0,-126 D 252,-126 label="SECOND ST"
)";

class AutorouteVerbs : public TestFolder_t {
protected:
    // Points the data folder at the test's own folder, so that commands find the maps made there,
    // and what one call stores is there for the next.
    std::string Ask(const std::vector<std::string>& commands) const {
        return ProbeAnswers(commands, " XDG_DATA_HOME=" + mPath);
    }

    // File names are appended without a separator, so the path has to end in one.
    const std::string mPath = Narrow(mFolder);
};

TEST_F(AutorouteVerbs, CalculateRoutes) {
    Put(L"recipe", cStreets);
    // The answer is the product's number: 7 * 65536 + 1 = 458753, from family 7 and product 1 of
    // the recipe.
    ASSERT_EQ("458753\n", Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"}));
    // 126 units are about 0.0027 degrees. The route thus starts on First St west of Oak Ave and
    // ends on Second St east of it: east, right to the south, then left to the east.
    const std::string ends = " 0,0.00135 -0.0027,0.004";
    EXPECT_THAT(
        Ask({"route directions 458753 1" + ends}),
        testing::AllOf(HasSubstr("\tvia\t\\e\tnone\t"), HasSubstr("\t16\tDrive east on First St\t"),
                       HasSubstr("\t02\tTurn right onto Oak Ave\t"),
                       HasSubstr("\t06\tTurn left onto Second St\t")));
    // Between the same ends, profile 6 must avoid the way over Oak Ave that profile 1 takes.
    EXPECT_THAT(Ask({"route directions 458753 6" + ends}), testing::Not(HasSubstr("Oak")));
    EXPECT_THAT(Ask({"route along 458753 1 0,0.0005 0,0.0015 0,0.0025"}), HasSubstr("First St"));
}

// Labels come in the case of titles, whatever the language calls such a road.
TEST_F(AutorouteVerbs, KeepSilentAboutRoadsWithoutNamesInEveryLanguage) {
    Put(L"de.lproj/mpl.strings", R"("IDS_MPL_183" = "kleine Straße";)");
    // Strips the labels from the same streets, so the texts expected below end without a road.
    Put(L"recipe", std::regex_replace(cStreets, std::regex("label=\"[^\"]*\""), ""));
    ASSERT_EQ("458753\n", Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"}));
    const std::string answer =
        ProbeAnswers({"route directions 458753 1 0,0.00135 -0.0027,0.004"},
                     "LANG=de_DE.UTF-8 PLAT_RESOURCES=" + mPath + " XDG_DATA_HOME=" + mPath);
    EXPECT_THAT(answer, testing::AllOf(HasSubstr("\tDrive east\t"), HasSubstr("\tTurn right\t"),
                                       HasSubstr("\tTurn left\t")));
}

TEST_F(AutorouteVerbs, EditARoute) {
    Put(L"recipe", cStreets);
    Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"});
    const std::string onFirst = " add:0,0.00135", onSecond = " add:-0.0027,0.004";

    // Once the first point is removed, the route runs from Second St back to First St: west, right
    // onto Oak Ave, then left onto First St.
    const std::string heard =
        Ask({"route edit 458753 1" + onFirst + " cancel:0" + onSecond + onFirst + " remove:0"});
    EXPECT_THAT(heard, StartsWith("started\nsegment\tCalculating from 1 to 2…\nprogress\t"));
    EXPECT_THAT(heard, HasSubstr("\ncancelled\nstarted\nsegment\tCalculating from 2 to 3…\n"));
    EXPECT_THAT(heard, HasSubstr("\ncompleted\n-0.00269998,0.00400001\tvia\t"));
    EXPECT_THAT(heard, HasSubstr("Turn left onto First St"));

    const std::string kept =
        Ask({"route edit 458753 1" + onFirst + onSecond + onFirst + " remove:2"});
    // Removing the third point leaves the two of `route directions`, so what follows the last
    // `completed` must match that answer exactly.
    EXPECT_EQ(kept.substr(kept.rfind("completed")),
              "completed\n" + Ask({"route directions 458753 1 0,0.00135 -0.0027,0.004"}));
    // `error`, a tab and `usage` make 11 characters; the rest of the message is not compared.
    EXPECT_EQ("error\tusage", Ask({"route edit 458753 1 remove:1"}).substr(0, 11));
}

TEST_F(AutorouteVerbs, TellTheSettingsOfASearch) {
    const std::vector<std::string> truck = {
        "profile set 5 Height 3.5", "profile set 5 WeightTons 40000", "profile set 5 HazardType 3"};
    EXPECT_EQ("ok\nok\nok\n", Ask(truck));
    // A height of 3.5 becomes 350 cm, a weight of 40000 becomes 400, and hazard type 3 becomes
    // class 4.
    EXPECT_EQ("1\t350\t400\t4\t22,58,112,156,201,259,300,300\n",
              Ask({"route preferences 5 has_dimensions height_cm weight_tenths hazmat_class "
                   "custom_speeds"}));
    EXPECT_THAT(Ask({"route preferences 3"}), StartsWith("vehicle_type\t4\n"));
}

}  // namespace
