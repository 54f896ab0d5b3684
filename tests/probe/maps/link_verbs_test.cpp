/*
 * Writes the same small tile in format 1, in format 2 and in format 2 with a container, and
 * requires the road verbs to answer word for word alike for each.
 */
#include <gtest/gtest.h>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"

TEST(LinkVerbs, AnswerAlikeInBothFormats) {
    const std::string folder = std::string(getenv("HOME")) + "/tiles";
    for (const std::string form : {"format=1", "format=2", "format=2 container"}) {
        SCOPED_TRACE(form);
        const std::string recipe = "tile T " + form + R"(
            town ASH
            town ELM
            code 1234
            node B 0,2000
            road 6 0,0 0,1000 B 0,3000 name=main label=MAIN marks=1 lines=2 numbers=1-21/2-20,none,/30-22 towns=2,2/1 codes=1
            road 6 B 900,2000 name=bare
            road 6 0,0 900,0 name=short stream=0003c25701)";
        // Clears what the previous form left, so that each round reads only its own files.
        std::filesystem::remove_all(folder);
        map_writer::Ids_t ids;
        map_writer::WriteFiles(recipe, folder, &ids);
        const auto link = [&](const char* name) {
            return folder + "/T " + std::to_string(ids.at("T").links.at(name));
        };
        // The bare road adds no line. The place asked for is 4096 units of 360 / 2^24 degrees,
        // past the road's end at 3000. The nearest point is that end, 1096 * 256 = 280576 away and
        // 3000 * 256 = 768000 along.
        EXPECT_EQ(
            "1\t21\t2\t1\t2\t20\t2\t1\n"
            "none\tnone\t2\t1\tnone\tnone\t1\t1\n"
            "none\tnone\t2\t1\t30\t22\t1\t1\n"
            "1\t21\tnone\tnone\t2\t20\tnone\tnone\n"
            "0.06437302,0.00000000\t280576\t768000\t1\t0\n",
            ProbeAnswers({"road numbers " + link("main"), "road numbers " + link("bare"),
                          "road numbers " + link("short"),
                          "road place " + link("main") + " 0.087890625,0"}));
    }
}
