// The helpers for bad input must notice what they are there to notice.
#include "support/damaged_input.h"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "support/fickle_file.h"

namespace {

// The length is given because the bytes hold zeros: without it the string would end after its
// first byte.
const std::string gcSound("\2\0\0\0ab", 6);

// The reader dies in a child process, and `report` is looked for in what that wrote to stderr.
// `read` is a plain function pointer, so the lambdas given here can't capture anything.
void ExpectDeath(void (*read)(const std::string&), const char* report) {
    DamageRun_t run;
    run.processorSeconds = 1;
    EXPECT_DEATH(ForEachDamaged(gcSound, read, run), report);
}

// Each call writes into the one before, so the compiler can't make a loop of them.
void CallItselfWithoutEnd(volatile char* caller) {
    volatile char own[1000];
    own[0] = 0;
    // The first caller's byte and each `own[0]` are 0, so the calls go on until the stack runs
    // out.
    if (*caller == 0) {
        CallItselfWithoutEnd(own);
    }
    *caller = own[0];
}

}  // namespace

TEST(DamagedInput, CutsAndChangesEachFileBesideSoundOthers) {
    std::set<std::string> first;
    std::set<std::string> second;
    ForEachDamagedFile({{"a", "abc"}, {"b", "defg"}}, [&](const NamedFiles_t& files) {
        EXPECT_TRUE(files.at("a") == "abc" || files.at("b") == "defg");
        first.insert(files.at("a"));
        second.insert(files.at("b"));
    });
    for (const char* damaged : {"", "a", "ab", "acc", "\xff\xff\xff"}) {
        EXPECT_TRUE(first.contains(damaged)) << damaged;
    }
    EXPECT_GT(second.size(), 300U);
}

TEST(DamagedInput, NamesTheDamageThatAReaderDoesNotSurvive) {
    DamageRun_t run;
    // One changed copy and no cut ones, since EXPECT_NONFATAL_FAILURE wants exactly one failure.
    run.cuts = 0;
    run.mutations = 1;
    run.largestAllocation = 1000;
    std::string kept;
    EXPECT_NONFATAL_FAILURE(ForEachDamaged(
                                gcSound, [&](auto&) { kept.resize(2000); }, run),
                            "largestAllocation");
    EXPECT_NONFATAL_FAILURE(ForEachDamaged(
                                gcSound, [](auto&) { throw std::range_error("far"); }, run),
                            "changed at");
    ExpectDeath([](const std::string& bytes) { bytes.size() == 3 ? std::abort() : void(); },
                "cut to 3 bytes");
    ExpectDeath(
        [](const std::string& bytes) {
            // Without volatile the compiler may assume that a loop without effects ends, and drop
            // it.
            for (volatile bool spins = bytes.size() == 2; spins;) {
            }
        },
        "cut to 2 bytes");
    ExpectDeath(
        [](const std::string& bytes) {
            volatile char first = 0;
            bytes.size() == 4 ? CallItselfWithoutEnd(&first) : void();
        },
        "cut to 4 bytes");
}

TEST(DamagedInput, ALongRunGoesOnAfterABadCopyWhoseSeedBringsItBack) {
    std::vector<std::string> copies;
    const auto read = [&](const std::string& bytes) {
        copies.push_back(bytes);
        EXPECT_NE(3U, copies.size());
    };
    setenv("DAMAGE_SEED", "70", 1);
    setenv("DAMAGE_SECONDS", "0.1", 1);
    // The copies take the seeds 70, 71, 72 and so on, and `read` fails at the third.
    EXPECT_NONFATAL_FAILURE(ForEachDamaged(gcSound, read), "DAMAGE_SEED=72");
    ASSERT_GT(copies.size(), 3U);
    const std::string bad = copies[2];
    copies.clear();
    setenv("DAMAGE_SEED", "72", 1);
    unsetenv("DAMAGE_SECONDS");
    ForEachDamaged(gcSound, read);
    EXPECT_EQ(std::vector{bad}, copies);
    unsetenv("DAMAGE_SEED");
}

TEST(FickleFile, ShowsOnePageUntilTheNextRead) {
    FickleFile_t file("abcdefg", 3);
    const unsigned char* bytes = nullptr;
    unsigned int back = 0;
    file.AbsoluteSeek(4);
    // The pages are "abc", "def" and "g". Position 4 is the 'e': two bytes are left from there,
    // and `back` is 2 because it counts the 'e' along with the 'd'.
    ASSERT_EQ(2U, file.GetBuffer(bytes, &back));
    ASSERT_EQ(2U, back);
    EXPECT_EQ("def", std::string(bytes - 1, bytes + 2));

    char rest[5] = "";
    EXPECT_EQ(3U, file.Read(rest, 4));
    EXPECT_STREQ("efg", rest);
    // Reading `bytes` is still allowed: the file keeps the spoiled page's memory for a while,
    // filled with other bytes.
    EXPECT_NE('e', *bytes);
    EXPECT_EQ(0U, file.GetBuffer(bytes));
}
