// Searching maps from outside: an index by itself, and installed families.

#include <gmock/gmock.h>

#include <algorithm>

#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

// The line breaks at both ends let this text be spliced between other lines of a recipe.
const std::string cProduct = "\nbase\ntile BASE\npoint 1 0,0\n";
// Å stands in one group with A, which lets a search for "aland" find ÅLAND and lists that name
// before AUSTRIA.
const std::string cSort = R"(
    sort I order="0 1 2 3 4 5 6 7 8 9 AaÅå Bb Cc Dd Ee Ff Gg Hh Ii Jj Kk Ll Mm Nn Oo Pp Qq Rr Ss Tt Uu Vv Ww Xx Yy Zz"
)";

class SearchVerbs : public TestFolder_t {
protected:
    // Writes the recipe and installs its families below Brelko/Maps in the test's folder. A failed
    // assertion leaves only this helper, not the test that called it, so the searches after it
    // would still run.
    void Make(const std::string& recipe) const {
        Put(L"recipe", recipe);
        ASSERT_THAT(Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"}),
                    testing::Not(HasSubstr("error")));
    }
    // With | for a tab.
    std::string Ask(const std::vector<std::string>& commands) const {
        // Points the data folder of `probe` at the test's folder, where Make has put the maps.
        std::string answers = ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath);
        std::ranges::replace(answers, '\t', '|');
        return answers;
    }

    // Initialised after the base class, so mFolder is ready to be read here.
    const std::string mPath = Narrow(mFolder);
};

// 46603 units are a degree. MAIN runs north in ALBA, and north-east in BERN.
std::string Family(int id, const std::string& index, const std::string& town = "BERN") {
    // The two products differ in their country, spelling of names and layout of roads. `index`
    // adds options to the index line, and `town` names the second town, so that families can be
    // told apart by it.
    return "family " + std::to_string(id) + "\nproduct 1" + cProduct + R"(
        leaf 1
        tile A id=11
        nation "ITALY\x1dITA"
        state "TUSCANY\x1dTOS" nation=1
        town ALBA state=1
        code SW1A
        finder " 1AA" code=1 state=1 labelled=1 5,300
        road 6 label="MAIN ST" numbers=1-21/2-22 towns=1 codes=1 0,0 0,500 0,1000
        road 6 label="CROSS RD" towns=1 0,500 300,500
        feature "THE INN" group=2 subtype=1 town=1
        feature TOWER group=3 town=1
        product 2)" +
           cProduct + R"(
        leaf 2
        tile B id=22 properties=4
        nation AUSTRIA
        state VIENNA nation=1
        town )" +
           town + R"( state=1
        road 6 label="MAIN ST" numbers=1-21/2-22 towns=1 5000,0 6000,1000
        directory
        index I )" +
           index + cSort;
}

// The towns are numbered in sorted order across the three tiles: ALBA is 1, BEDFORD takes 2 to 4
// because each tile has one, and so BERN is 5, BOSTON 6 and ZUG 7.
TEST_F(SearchVerbs, FindsNamesAddressesAndCrossingsInAnIndexByItself) {
    Put(L"recipe", R"(
        tile A id=1
        town ALBA
        town BEDFORD
        road 6 label=MAIN numbers=1-21/none 0,0 1000,0
        tile B id=2
        town BEDFORD
        town BERN
        road 6 label=HIGH label2=UPPER 0,100 100,100 200,100
        road 6 label=LOW 100,0 100,100
        tile C id=3
        point 4 0,0
        town BEDFORD
        town BOSTON
        town ZUG
        index I accelerator=2
    )");
    Ask({"tile make " + mPath + "recipe " + mPath});
    const auto find = [&](const std::string& verb, const std::string& rest) {
        return Ask({"find " + verb + " " + mPath + "I " + rest});
    };
    // The steps print a name each: BEDFORD first, then two forward to BERN and BOSTON, then one
    // back to BERN. Without flags they run on past the names that begin with BE.
    EXPECT_EQ("2|BEDFORD|3\n5|BERN|1\n6|BOSTON|1\n5|BERN|1\n", find("name", "city BE steps=nnp"));
    // With flags=3 the second step answers "none" instead of leaving the names that begin with BE.
    EXPECT_EQ("2|BEDFORD|3\n5|BERN|1\nnone\n", find("name", "city BE flags=3 steps=nn"));
    // ZZ sorts behind the last name, and the answer is that last name.
    EXPECT_EQ("7|ZUG|1\n", find("name", "city ZZ"));
    EXPECT_EQ("SW1A 1AA\n", find("shape", "SW1A1AA"));
    // MAIN has odd numbers on one side only, so 16 is answered with 15. That house lies (15 - 1) /
    // (21 - 1) = 0.7 along the 1000 units, and 700 units are 0.01502029 degrees. Recipes give east
    // before north, while answers give north first.
    EXPECT_EQ("1|15|0.00000000,0.01502029|0|" + std::to_string(0x78000001) + "\n",
              find("address", "16 MAIN"));
    // The roads meet at 100,100 and 100 units are 0.00214577 degrees. The next search names the
    // same road twice, by its two labels, and finds no crossing.
    EXPECT_EQ("2|0.00214577,0.00214577|4\n", find("crossing", "HIGH LOW"));
    EXPECT_EQ("", find("crossing", "HIGH UPPER"));
}

// The full list is compared by its checksum. This works because the verb sorts its rows, so equal
// trees give equal text.
TEST_F(SearchVerbs, ListsTheCategories) {
    Put(L"tree", ProbeAnswers({"search categories outdoor"}));
    // The shell returns the status of grep, the last command of the pipe, which is 0 only when the
    // digest occurs in its input.
    EXPECT_EQ(
        0, system(("md5sum " + mPath + "tree | grep -q 8d3e8320e9956635cfc602d34e9abd70").c_str()));
    EXPECT_EQ("221|230|250|252|352\nAuto Services|Truck Stop\nnone\n\\e|\\e\n",
              Ask({"search categories outdoor 272 22", "search categories outdoor 999 0"}));
    EXPECT_THAT(Ask({"search categories marine 71 0"}), StartsWith("244|272|401\n"));
}

// The index has no country names of its own, so the rows carry the number 0 and have to be sorted
// and merged during the search. ZAMBIA and Zambia come out as one row.
TEST_F(SearchVerbs, SortsTheCountriesOfAnIndexWithoutSpellings) {
    const std::string tile = "\nproduct 1" + cProduct + "leaf 1\ntile A\npoint 1 0,0\n";
    const std::string index = "directory\nindex I omit=country-names" + cSort;
    std::string many;
    // Makes 40 - 10 = 30 countries, more than the 24 rows that are expected below. That is also
    // less than the 50 lines `probe` itself would print, so the shorter limit comes from the
    // search.
    for (int i = 10; i < 40; ++i) {
        many += "nation LAND" + std::to_string(i) + "\n";
    }
    Make("family 7" + tile + "nation ZAMBIA\nnation ÅLAND\nnation AUSTRIA\nnation Zambia\n" +
         index + "family 8" + tile + many + index);
    EXPECT_EQ("0|Åland\n0|Austria\n0|Zambia\n", Ask({"search name 7 country 0 a"}));
    EXPECT_EQ("0|Åland\n", Ask({"search name 7 country 3 aland", "search name 7 country 3 aus"}));
    EXPECT_EQ(24, std::ranges::count(Ask({"search name 8 country 0 ''"}), '\n'));
}

// 511 and 512 semicircles are 0.00004283 and 0.00004292 degrees.
TEST_F(SearchVerbs, GoesFromACityToItsStreetAndToAHouseBesideIt) {
    // The two families hold the same maps but differ in the options of their index. The loop
    // expects the same answers from both.
    Make(Family(7, "") + Family(8, "labels=tiles lists=blocks groups"));
    for (const std::string family : {"7", "8"}) {
        SCOPED_TRACE(family);
        EXPECT_EQ("1|Alba\n2|Bern\n", Ask({"search name " + family + " city 0 ''"}));
        // Record 1 is CROSS RD, which sorts before MAIN ST, so the street to use in the address
        // search is 2.
        EXPECT_EQ("2|Main St\n", Ask({"search name " + family + " street 3 ma city:1"}));
        EXPECT_THAT(
            Ask({"search address " + family + " 2 12 1", "search address " + family + " 2 11 1"}),
            testing::MatchesRegex(
                "11\\|0.00536[0-9]*,0.000042(83|92)\n11\\|0.00536[0-9]*,-0.000042(83|92)\n"));
        // The streets meet at 0,500 and 500 units are 0.01072884 degrees.
        EXPECT_EQ("11|0.01072884,0.00000000\n", Ask({"search crossing " + family + " 2 1 1"}));
    }
    // Half way is at 0.01072884,0.11801720.
    EXPECT_THAT(Ask({"search name 7 street 3 ma city:2", "search address 7 3 12 2"}),
                testing::MatchesRegex("3\\|Main St\n22\\|0.01069[0-9]*,0.11804[0-9]*\n"));
}

TEST_F(SearchVerbs, TakesNamesFromTheMapsOfTheRightFamily) {
    // The first two families differ in their second town. A name read from a map of the wrong
    // family would show as Bern where Bonn is expected.
    Make(Family(7, "labels=tiles") + Family(8, "labels=tiles", "BONN") +
         Family(9, "labels=huffman"));
    // In the last search map:22 keeps only the second tile, so Alba is missing although the text
    // is empty.
    EXPECT_EQ("2|Bern\n2|Bonn\n2|Bern\n", Ask({"search name 7 city 3 b", "search name 8 city 3 b",
                                               "search name 7 city 0 '' map:22"}));
    for (const std::string family : {"7", "9"}) {
        SCOPED_TRACE(family);
        const std::string name = "search name " + family;
        // A country with a long and a short name gives a row for each, both with the same number.
        // Type 0 starts at the text and runs on, so "t" also reaches Vienna; type 3, used below,
        // keeps to names that begin with it.
        EXPECT_EQ("1|Austria\n2|ITA\n2|Italy\n1|TOS\n1|Tuscany\n2|Vienna\n",
                  Ask({name + " country 0 ''", name + " state 0 t"}));
        // The finder was placed at 5,300, and 300 and 5 units are 0.00643730 and 0.00010729
        // degrees.
        EXPECT_EQ("1|SW1A\n1|SW1A 1AA|0.00643730,0.00010729|SW1A 1AA|TUSCANY\n",
                  Ask({name + " postcode 3 sw", name + " finder 3 sw"}));
        EXPECT_THAT(Ask({"search address " + family + " finder:1 12"}), StartsWith("11|0.00536"));
    }
    // Both features lie in town 1, so the first search gives two rows, the second only the one in
    // group 3, and the last none.
    EXPECT_EQ("1|The Inn\n2|Tower\n2|Tower\n",
              Ask({"search name 9 feature 3 t city:1", "search name 9 feature 3 t group:3",
                   "search name 9 feature 3 t city:2"}));
    // Family 10 was not installed, so the search fails with an exception instead of giving an
    // empty answer.
    EXPECT_THAT(Ask({"search name 10 city 0 a"}), HasSubstr("SearchException_t"));
}

TEST_F(SearchVerbs, TellsTheAddressBesideARoad) {
    Make(Family(7, ""));
    // The map number is 7 * 65536 + 1: family 7, product 1. The next query uses 458754, product 2,
    // where the house number follows the street and the post code is an empty field.
    EXPECT_THAT(Ask({"map near 458753 0.0054,0.00001"}),
                HasSubstr("address|12 Main St|Alba|TOS|SW1A|ITA\n"));
    EXPECT_THAT(Ask({"map near 458754 0.0107,0.11805"}),
                HasSubstr("address|Main St 12|Bern|Vienna|\\e|Austria\n"));
}

// The class field of the second area says: state 1 with code 19, township 81 south, range 6½ east
// of the second kind, section 36.
TEST_F(SearchVerbs, WalksDownTheSurveyGridAndThroughOneMap) {
    Make("family 7\nproduct 1" + cProduct + R"(
        leaf 5
        tile A id=11
        state IOWA
        area 0x93.9 class=e20b2789420323 0,0 50,0 50,50
        area 0x93.9 class=e20b2789420324 0,0 100,0 100,100
        point 4 indexed label=CORK 5,5
        point 4 indexed label=DOVER 6,6
        town - point=0x10001
        town - point=0x10002
        prefecture NORTH search=ka
        district EAST search=b
        quarter HILL
        district CITY search=c
        directory
        index I
        survey IOWA code=19 area=1
        township 81 direction=1
        range 6 half kind=2
        section 1
        section 36
        tract area=1 0,0 100,100
        tract area=0 0,0 100,100
        tract area=1 0,0 100,100
    )");
    // The six searches give five rows. The fifth asks for the areas of section 1, which has none,
    // and the last for the townships of a state 0 that does not exist.
    EXPECT_EQ("1|Iowa (19)\n1|81 S\n1|6½ E (second)\n1|Section 1\n2|Section 36\n",
              Ask({"search survey 7", "search survey 7 1", "search survey 7 1 1",
                   "search survey 7 1 1 1", "search survey 7 1 1 1 1", "search survey 7 0"}));
    // Section 36 has the record number 2. Of the two areas only the larger, from 0,0 to 100,100,
    // is found, and it is listed once although three tracts were written.
    EXPECT_EQ("458753|5|0.00214577,0.00214577,0.00000000,0.00000000\n",
              Ask({"search survey 7 1 1 1 2"}));

    // Product 458753 is 7 * 65536 + 1, and region 5 is the leaf of the recipe.
    const std::string tile = "search tile 458753 5 ";
    EXPECT_EQ("1|Cork\n2|Dover\n1|Cork\n",
              Ask({tile + "city 0 c", tile + "city 3 c", tile + "city 3 x"}));
    // A trailing 1 is the parent, which the first search leaves out. The search from "c" runs on
    // to East, as type 0 does not stop at the first match.
    EXPECT_EQ("1|North\n2|City\n1|East\n1|Hill\n",
              Ask({tile + "prefecture 0 n", tile + "prefecture-city 0 c 1",
                   tile + "housing-area 0 h 1"}));
}

}  // namespace
