#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <utility>

#include "UNT/road/graph/testing.h"
#include "support/damaged_input.h"
#include "support/fickle_file.h"

// For tests only: readers of the routing graph, over damaged files and through small buffers.
namespace unt::testing {

// What readers tell, and whether they failed.
struct Answers_t : std::ostringstream {
    bool Note(Status_t status) {
        *this << (status == Status_t::Failure ? " failed " : " ");
        return status == Status_t::Ok;
    }
};

// Roads that have all that a graph may say of them, in the form of the test's parameter.
class DamagedRoads_t : public ::testing::TestWithParam<const char*> {
protected:
    // Of the tile T in the files, whose nodes and links are those of the sound `town`.
    virtual std::string Answers(const NamedFiles_t& files, unsigned pageSize) const = 0;

    // Sound roads give the same answers through any buffer, `part` among them.
    void CheckSoundRoads(const std::string& part) const {
        const std::string answers = Answers(town.files, 4096);
        EXPECT_EQ(answers.npos, answers.find("failed")) << answers;
        EXPECT_NE(answers.npos, answers.find(part)) << answers;
        for (const unsigned pageSize : FickleFile_t::cPageSizes) {
            EXPECT_EQ(answers, Answers(town.files, pageSize));
        }
    }

    // So do damaged ones, whatever the answers.
    void CheckDamagedRoads() const {
        for (const auto& [name, mutations] : {std::pair{"T.NOD", 700u}, {"T.NET", 150u}}) {
            NamedFiles_t files = town.files;
            ForEachDamaged(town.files.at(name),
                           [&](const std::string& bytes) {
                               files[name] = bytes;
                               EXPECT_EQ(Answers(files, 4096), Answers(files, 3));
                           },
                           {.cuts = 60, .mutations = mutations, .places = {}});
        }
    }

    const Town_t town{GetParam(), R"(
    node A 0,0 height0=100 height1=3 height2=9
    node B 40,0 height0=90
    node C 80,0
    node D 120,0 new-block edge
    node N 40,30
    road 2 name=main class=3 toll access=0x210 skips marks=2 guidance=3,094020091b A B 60,0 C D
    road 10 name=north rush=1,3 limit=9 urban preferred=5 barred=5,2 unmarked=4,1 B 60,15 N
    road 12 name=round class=1 one-way C 80,-30 90,-30 C
    road 27 name=ferry length=9000 controlled N D)"};
};

}  // namespace unt::testing
