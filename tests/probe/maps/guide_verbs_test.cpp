// Guidance, seen through `probe`.
#include <gmock/gmock.h>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"

namespace {

using testing::MatchesRegex;

// The same recipe is written in format 1 and in format 2, and both must give the same answers.
TEST(GuideVerbs, TellOfAnExit) {
    for (const std::string format : {"1", "2"}) {
        const std::string folder = getenv("HOME") + ("/exit" + format);
        // The commands take numbers, so the names in the recipe are translated through the ids
        // that the writer fills in.
        map_writer::Ids_t ids;
        map_writer::WriteFiles("tile T id=1 format=" + format + R"(
            level 0
            region
            node A 0,0
            node B 0,400
            road 1 A B 0,800 name=main speed=6 class=4 exit=12A route=M1 towards=OLATHE,SALINA
            road 9 B 60,800 name=ramp sign=main,0,0
            views V.JCV mask=0x55
            path T main B moves=1:2,0:1
            image 01
            image 02 night
            image 03 night language=5
            path T main B second against 0,400
        )",
                               folder, &ids);
        const std::string main = std::to_string(ids["T"].links["main"]),
                          ramp = std::to_string(ids["T"].links["ramp"]),
                          node = std::to_string(ids["T"].nodes["B"]);
        const std::string tile = folder + "/T ", views = folder + "/V.JCV ";
        // Node B at 400 comes back as 400 * 360 / 2^24 = 0.00858307 degrees. The pattern leaves
        // open the flags, the times and the last digit of both distances.
        EXPECT_THAT(
            ProbeAnswers({"guide route " + folder + " 0.004,0 0.01287,0.00064"}),
            MatchesRegex(
                "0.00858307,0.00000000\t8a\t[0-9a-f]{8}\t48.\t[0-9]+\ntotal\t99.\t[0-9]+\n"));
        // Both exit searches start at the same place; heading 0 finds the exit and 180 finds none.
        EXPECT_EQ(
            "0\t" + main +
                "\t0\t0\t0:12A\t2:M1\t4:Olathe\t4:Salina\n12A\tM1\tOlathe/Salina\ttrue\nnone\n",
            ProbeAnswers({"guide signs " + tile + ramp + " 0 1", "guide exit " + tile + "0.004,0 0",
                          "guide exit " + tile + "0.004,0 180"}));
        // Map 2 does not exist and adds no line. Night without a matching language falls to image
        // 02, language 5 picks 03, and the second path has no image, hence "none".
        EXPECT_EQ(
            "0\t" + node + "\t1\t2\tnone\n1\t" + node +
                "\t0\t0\t0.00858307,0.00000000\n01\n02\n03\nnone\n02\n",
            ProbeAnswers(
                {"guide views " + views + "1 " + main, "guide views " + views + "2 " + main,
                 "guide view " + views + "1 " + main + " 0 0 4",
                 "guide view " + views + "1 " + main + " 0 1 0",
                 "guide view " + views + "1 " + main + " 0 1 5",
                 "guide view " + views + "1 " + main + " 1 0 4", "guide resource " + views + "2"}));
        // The recipe has three images, so index 6 must be refused.
        EXPECT_THAT(ProbeAnswers({"guide resource " + views + "6"}), testing::StartsWith("error"));
    }
}

}  // namespace
