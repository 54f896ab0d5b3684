// What a map view needs to draw maps.
#include <gmock/gmock.h>

#include "GDI/images/image.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

class DrawingVerbs : public TestFolder_t {};

// The answers come back in the order of the verbs, one per line. The second number of a pen
// matters: 19 with 826 gives 5, and with 100 gives 10.636.
TEST_F(DrawingVerbs, LookUpSymbolsAndPens) {
    EXPECT_EQ("86\t276\t273\n5\tfffff578\n10.636\tfffff578\n0.5\tffb99466\n",
              ProbeAnswers({"draw lookup symbol 258 20", "draw lookup pen 19 826",
                            "draw lookup pen 19 100", "draw lookup pen 5 100"}));
    EXPECT_THAT(ProbeAnswers({"draw lookup pen 131 100"}), testing::StartsWith("error"));
}

TEST_F(DrawingVerbs, TheLegendIsDrawn) {
    EXPECT_EQ("ok\n", ProbeAnswers({"draw legend " + Narrow(mFolder + L"legend.png")}));
    // Reads the file back, as "ok" alone would not show that a picture was written.
    EXPECT_GT(gdi::CoreGraphicsImage_t(mFolder + L"legend.png", 0).Height(), 1000u);
}

}  // namespace
