/*
 * Checks how a geocache is stored, with its logs and travel bugs either inside the document or,
 * when the document has a folder, in a file of their own under GeocacheLogs. Sample() is the
 * record in memory, and the byte constants are the pieces of its stored form, which the tests join
 * in the order that a layout needs. The fixture puts a sound file L into a/ and leaves b/ without
 * logs. NotLoaded() gives a cache that names L but has not read it, so a test can still change the
 * file before the logs are first used.
 */
#include "UDB/geocaches/geocache_data.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>

#include "THR/stack.h"
#include "UDB/testing.h"
#include "base/files/file_error.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

namespace {

const GeocacheData_t::Log_t cLog = {L"May",   L"Found", {{L"3", L"Jörg"}}, {{L"Thanks", L"No"}},
                                    {{1, 2}}, L"L1"};
const GeocacheData_t::TravelBug_t cBug = {L"Frog", L"4", L"TB1"};

GeocacheData_t Sample() {
    GeocacheData_t cache;
    cache.name = L"Tür";
    cache.placedBy = L"Ann";
    cache.owners = {{L"1", L"Bo"}, {L"2", L"Cy"}};
    cache.type = L"Multi";
    cache.container = L"micro";
    // Not a multiple of a half, so the layouts can be told apart: the newer one keeps the float's
    // bits, the older one writes '3.5'.
    cache.difficulty = 3.4f;
    cache.terrain = 2;
    cache.awesomeness = 1;
    cache.sizeRating = 0.5f;
    cache.country = L"AT";
    cache.state = L"Tirol";
    cache.shortDescriptions = {{L"short", false}};
    cache.longDescriptions = {{L"<p>", true}};
    cache.hints = L"hint";
    cache.tags = {L"tag"};
    cache.cacheId = L"id";
    cache.available = L"True";
    cache.archived = L"False";
    cache.isStashfield = true;
    cache.AddLog(cLog);
    cache.AddTravelBug(cBug);
    return cache;
}

// The sample's stored form, in pieces.
const std::string cHead = Bytes("'Tür' 'Ann' 02000000 '1' 'Bo' '2' 'Cy' 'Multi' 'micro'");
// Floats with the low byte first: 3.4, 2, 1 and 0.5.
const std::string cRatings = Bytes("9a995940 00000040 0000803f 0000003f");
// Runs from the country to isStashfield. The tags are not in it, because they come after the logs.
const std::string cMiddle =
    Bytes("'AT' 'Tirol' 01000000 'short' 00 01000000 '<p>' 01 'hint' 'id' 'True' 'False' 01");
// Each list starts with its count: one log, then one finder, one text and one position, which is
// the pair 1 and 2. The log's id comes last.
const std::string cLogs = Bytes(R"(01000000 'May' 'Found' 01000000 '3' 'Jörg'
    01000000 'Thanks' 'No' 01000000 01000000 02000000 'L1')");
const std::string cBugs = Bytes("01000000 'Frog' '4' 'TB1'");
const std::string cTags = Bytes("01000000 'tag'");
// In layout 145 a count of groups stands before the logs, and another before the travel bugs.
const std::string cOneGroup = Bytes("01000000");

std::string WithLogsIn(const std::string& fileName) {
    // The name ends in a zero byte and takes the place of both logs and travel bugs. The tags stay
    // in the document.
    return cHead + cRatings + cMiddle + fileName + '\0' + cTags;
}

// Two folders for documents, a/ and b/.
class GeocacheLogs : public TestFolder_t {
protected:
    GeocacheLogs() {
        Put(L"a/GeocacheLogs/L", HeaderBytes() + cLogs + cBugs);
        // The folder exists but is empty, so whatever Names() finds there was written by the test
        // itself.
        plat::fs::CreateFolders(Narrow(mFolder + L"b/GeocacheLogs"));
    }

    GeocacheData_t NotLoaded() const { return Read<GeocacheData_t>(WithLogsIn("L"), mA); }

    const Form_t mA{.folder = mFolder + L"a/"};
    const Form_t mB{.folder = mFolder + L"b/"};
};

}  // namespace

TEST(GeocacheData, HoldsItsLogsInADocumentWithoutAFolder) {
    ExpectStoredAs(Sample(), cHead + cRatings + cMiddle + cLogs + cBugs + cTags, {146});
    // Layout 145 has only two ratings, both as texts, and no tags.
    ExpectStoredAs(Sample(),
                   cHead + Bytes("'3.5' '2'") + cMiddle + cOneGroup + cLogs + cOneGroup + cBugs,
                   {145});
}

TEST(GeocacheData, OldVersionsHaveGroupsOfLogsAndRatingsInWords) {
    // Two groups of one log each, then no groups of travel bugs. Reading joins the groups into one
    // list of two logs.
    const std::string groups = Bytes("02000000") + cLogs + cLogs + Bytes("00000000");
    auto cache = Read<GeocacheData_t>(cHead + Bytes("'1.5' '5'") + cMiddle + groups, {145});
    EXPECT_THAT(cache.Logs(), ElementsAre(cLog, cLog));
    EXPECT_EQ(cache.difficulty, 1.5f);
    EXPECT_FALSE(ReadInto(cache, cHead + Bytes("'hard' '5'") + cMiddle + groups, {145}));

    // NaN has no text that could be read back, so '0' is written. -1.25 doubles to -2.5, rounds
    // away from zero to -3 and is halved to -1.5.
    cache.difficulty = NAN;
    cache.terrain = -1.25f;
    EXPECT_THAT(Written(cache, {145}), ::testing::StartsWith(cHead + Bytes("'0' '-1.5'")));
}

TEST_F(GeocacheLogs, AreReadAtFirstUseInTheLayoutOfTheirOwnFile) {
    const GeocacheData_t cache = NotLoaded();
    // The file is replaced after the document was read, so finding two logs proves that it is
    // opened only at first use. Its own header says 145, and that decides how it is read, whatever
    // the document's layout.
    Put(L"a/GeocacheLogs/L",
        HeaderBytes({145}) + Bytes("02000000") + cLogs + cLogs + cOneGroup + cBugs);
    EXPECT_THAT(cache.TravelBugs(), ElementsAre(cBug));
    EXPECT_THAT(cache.Logs(), ElementsAre(cLog, cLog));
}

TEST_F(GeocacheLogs, AreWrittenOnce) {
    const GeocacheData_t cache = Sample();
    const std::string bytes = Written(cache, mB);
    const std::string name = Names(L"b/GeocacheLogs").at(0);
    const std::wstring path = L"b/GeocacheLogs/" + plat::ReadableWide(name);
    EXPECT_EQ(bytes, WithLogsIn(name));
    EXPECT_EQ(Content(path), HeaderBytes() + cLogs + cBugs);

    // Marks the file, so that a second write to it would show. Writing the same cache again must
    // give the same name and leave the file alone.
    Put(path, "untouched");
    EXPECT_EQ(Written(cache, mB), bytes);
    EXPECT_EQ(Content(path), "untouched");
    // A cache without logs or travel bugs gets no file.
    Written(GeocacheData_t(), mB);
    EXPECT_THAT(Names(L"b/GeocacheLogs"), ElementsAre(name));
}

TEST_F(GeocacheLogs, GoAlongIntoEveryDocument) {
    EXPECT_THAT(Read<GeocacheData_t>(Written(NotLoaded(), mB), mB).Logs(), ElementsAre(cLog));
    // Without a folder the logs go into the document itself, and from there into a file once a
    // folder is given.
    const auto fromMemory = Read<GeocacheData_t>(Written(NotLoaded()));
    EXPECT_THAT(Read<GeocacheData_t>(Written(fromMemory, mB), mB).Logs(), ElementsAre(cLog));
}

TEST_F(GeocacheLogs, ThatAreAddedJoinThoseOnTheDisk) {
    GeocacheData_t cache = NotLoaded();
    cache.AddLog(cLog);
    // Writing the copy must not keep the original from storing the travel bug that it gets
    // afterwards.
    const GeocacheData_t copy = cache;
    Written(copy, mA);
    cache.AddTravelBug(cBug);

    const auto read = Read<GeocacheData_t>(Written(cache, mA), mA);
    EXPECT_THAT(read.Logs(), ElementsAre(cLog, cLog));
    EXPECT_THAT(read.TravelBugs(), ElementsAre(cBug, cBug));
    // L still holds its single log: the joined logs went elsewhere, so other documents that name L
    // are not changed.
    EXPECT_THAT(NotLoaded().Logs(), ElementsAre(cLog));
}

TEST_F(GeocacheLogs, WhoseFileIsDamagedOrMissingAreStillNamed) {
    const std::string sound = Content(L"a/GeocacheLogs/L");
    GeocacheData_t cache = NotLoaded();
    // An empty file, one that ends before the travel bugs, and one with unfit bytes. Each gives no
    // logs, yet the document goes on naming L and the file keeps its content.
    for (const std::string& content :
         {std::string(), HeaderBytes() + cLogs, Bytes("00000000 6600 00000000 58 0000")}) {
        Put(L"a/GeocacheLogs/L", content);
        EXPECT_THAT(cache.Logs(), IsEmpty());
        cache.Duplicate();
        EXPECT_EQ(Written(cache, mA), WithLogsIn("L"));
        EXPECT_EQ(Content(L"a/GeocacheLogs/L"), content);
    }
    plat::fs::Remove(Narrow(mFolder + L"a/GeocacheLogs/L"));
    EXPECT_EQ(Written(cache, mA), WithLogsIn("L"));
    // With nothing to copy, the name is still kept, and no file appears in b/.
    EXPECT_EQ(Written(cache, mB), WithLogsIn("L"));
    EXPECT_THAT(Names(L"b/GeocacheLogs"), IsEmpty());

    // The failed attempts are not final: once the file is sound again, its log is read and joins
    // the added one.
    Put(L"a/GeocacheLogs/L", sound);
    cache.AddLog(cLog);
    EXPECT_THAT(cache.Logs(), ElementsAre(cLog, cLog));
}

TEST_F(GeocacheLogs, AreNeverLookedForOutsideTheirFolder) {
    // From b/GeocacheLogs this path leads to the sound file in a/, so the logs can be missing only
    // because such a name is refused.
    const std::string outside = "../../a/GeocacheLogs/L";
    const auto cache = Read<GeocacheData_t>(WithLogsIn(outside), mB);
    EXPECT_THAT(cache.Logs(), IsEmpty());
    EXPECT_EQ(Written(cache, mB), WithLogsIn(""));
    EXPECT_THAT(Names(L"a/GeocacheLogs"), ElementsAre("L"));
}

TEST_F(GeocacheLogs, ThatCannotBeSavedAreReportedAndKept) {
    const GeocacheData_t cache = NotLoaded();
    // The folder missing/ was never made, so the logs cannot be written there. The cache must
    // still have them after the exception.
    EXPECT_THROW(Written(cache, {.folder = mFolder + L"missing/"}), base::file::Exception_t);
    EXPECT_THAT(cache.Logs(), ElementsAre(cLog));
}

TEST_F(GeocacheLogs, TravelToAnotherThreadLoadedOrNot) {
    thr::Stack_t stack;
    Sample().Push(stack);
    NotLoaded().Push(stack);
    for (int count = 0; count < 2; ++count) {
        // Starts out filled, so that a Pop() which appended to the lists instead of replacing them
        // would leave a log too many. The cache pushed last, the one not loaded, comes off first.
        GeocacheData_t popped = Sample();
        popped.Pop(stack);
        EXPECT_EQ(Written(popped), Written(Sample()));
    }
    EXPECT_TRUE(stack.empty());
}

TEST_F(GeocacheLogs, SurviveAnyDamageToTheirFile) {
    // Both layouts of the file are damaged in turn.
    for (const std::string& sound : {HeaderBytes() + cLogs + cBugs,
                                     HeaderBytes({145}) + cOneGroup + cLogs + cOneGroup + cBugs}) {
        ForEachDamaged(sound, [this](const std::string& bytes) {
            const std::string file = Narrow(mFolder + L"a/GeocacheLogs/L");
            plat::fs::Remove(file);  // Put(), or writing over it, would wait for the disk
            std::ofstream(file, std::ios::binary) << bytes;
            const GeocacheData_t cache = NotLoaded();
            // Damage may cost logs, so no fixed result is expected, only that those which were
            // read survive being stored and read again.
            EXPECT_EQ(Read<GeocacheData_t>(Written(cache)).Logs(), cache.Logs());
        });
    }
}
