// A search index cut down to some of its maps, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::HasSubstr;

class ImageIndex : public TestFolder_t {
protected:
    // Turns the tabs between the fields of an answer into spaces, so that the expected texts below
    // can be written plainly.
    std::string Ask(const std::string& command) const {
        std::string answer = ProbeAnswers({command});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }

    const std::string mPath = Narrow(mFolder);
};

TEST_F(ImageIndex, FindsWhatLiesOnItsMaps) {
    map_writer::WriteFiles(R"(
        tile A id=7
        town ALBA
        street ASH town=1
        tile B id=8
        town BERN
        street BIRCH town=1
        tile C id=300
        town CORK
        street CEDAR town=1
        index WHOLE version=1)",
                           mPath);
    // The numbers at the end are ids of the tiles to keep: 300 and 7 are C and A, so B stays out.
    const std::string estimate =
        Ask("image index " + mPath + "WHOLE.MDR " + mPath + "PART.MDR 300 7");
    EXPECT_LT(772, std::stoi(estimate));
    EXPECT_EQ("1 ASH 1\n2 CEDAR 1\n", Ask("find name " + mPath + "PART street A steps=n"));
    // With BERN's tile gone, the search from B goes on to CORK, which is now the second town,
    // where the recipe has it third.
    EXPECT_EQ("2 CORK 1\n", Ask("find name " + mPath + "PART city B"));
    EXPECT_EQ("ok\n", Ask("image cities " + mPath + "PART.MDR " + mPath + "PART.MD2"));
    EXPECT_EQ(1, Content(L"PART.MD2").at(23));  // without labels
    // No tile of the recipe has the id 9, so the answer tells of an assertion instead of an
    // estimate.
    EXPECT_THAT(Ask("image index " + mPath + "WHOLE.MDR " + mPath + "NONE.MDR 7 9"),
                HasSubstr("mdr::Assert_t"));
}

}  // namespace
