/*
 * Checks the FIT writer byte by byte, through the reader, and under failures of the file system.
 * The fixture fills a database, writes it to out.fit in a test folder and compares the content or
 * the names found there. A last test checks the symbol numbers in both directions without any
 * file.
 */
#include "FITEX/writer.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "FITEX/reader.h"
#include "FITEX/symbols.h"
#include "FITEX/testing.h"
#include "UDB/database/database.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

// The file's id, its creator, and the definition of the import message.
const std::string cStart =
    "40 0000 0000 04 000100 010284 020284 03048c  00 08 0100 3930 39300000"
    "40 0000 3100 01 000284  00 0100"
    "40 0000 00ff 01 000100";

class FitWriter : public TestFolder_t {
protected:
    void Add(const std::wstring& name, const udb::Waypoint_t& waypoint = {},
             udb::WaypointType_t type = {}) {
        mDatabase.wpt_insert({udb::Name_t(name), type}, waypoint);
    }
    void Write() const { fitex::UdbFitWriter_t().Write(mDatabase, mFolder + L"out.fit", false); }
    // Cuts off the header of 14 bytes and the checksum of 2 at the end, 16 together.
    std::string WrittenRecords() const {
        Write();
        const std::string file = Content(L"out.fit");
        return file.substr(14, file.size() - 16);
    }

    udb::Database_t mDatabase;
};

TEST_F(FitWriter, WritesTheseBytes) {
    Put(L"out.fit", "old");
    Write();
    // The header gives the length of the records, 0x33 or 51 bytes: 49 of cStart and 2 of the
    // import message. The inner checksum is the header's own, the outer one covers the whole file.
    EXPECT_EQ(WithChecksum(WithChecksum(FromHex("0e10 6400 33000000 2e464954")) +
                           FromHex(cStart + "00 02")),
              Content(L"out.fit"));

    // A map point isn't the user's, so no location follows, yet the import message changes from 2
    // to 1 because the database isn't empty.
    Add(L"B", {}, udb::WaypointType_t::MapPoint);
    EXPECT_EQ(FromHex(cStart + "00 01"), WrittenRecords());

    udb::Waypoint_t full(geo::Position_t(1 << 29, -1));
    full.Description(L"é");
    full.CreationTime(glo::Time_t(631065600));
    // Altitudes are stored in steps of 0.2 m from -500 m: (123.49 + 500) * 5 is 3117.45, cut to
    // 3117 or 0x0C2D, and written as 2d0c.
    full.Altitude(123.49);
    Add(L"A", full);
    udb::Waypoint_t bare(geo::Position_t(0, 0x7FFFFFFF));
    bare.Symbol(udb::Symbol_t{2});
    bare.CreationTime(glo::Time_t(631065599));
    // This would be step -1, so the field is missing from the expected bytes, as are the symbol
    // without a number and the time before stamp 0.
    bare.Altitude(-500.2);
    Add(L"C", bare);
    bare.Altitude(12607);  // would be the invalid value
    Add(L"D", bare);
    // A definition is repeated only when the fields change: A has eight and C five, while D
    // follows C without a new one.
    EXPECT_EQ(
        FromHex(cStart + "00 01"
                         "40 0000 1d00 08 fe0284 000207 010485 020485 060307 fd0486 030284 040284"
                         "00 0000 4100 00000020 ffffffff c3a900 00000000 5300 2d0c"
                         "40 0000 1d00 05 fe0284 000207 010485 020485 060107"
                         "00 0100 4300 00000000 feffff7f 00"
                         "00 0200 4400 00000000 feffff7f 00"),
        WrittenRecords());
}

TEST_F(FitWriter, CutsATextAtAWholeCharacter) {
    udb::Waypoint_t waypoint;
    waypoint.Description(std::wstring(100, L'€'));
    Add(L"A", waypoint);
    Write();
    udb::Database_t read;
    fitex::ReadFitFiles_t().ReadLocationFitFile(mFolder + L"out.fit", read);
    ASSERT_FALSE(read.empty());
    // Each € takes 3 bytes, and a field holds at most 255 with its closing zero: 84 of them make
    // 252 and fit, 85 would need 256.
    EXPECT_EQ(std::wstring(84, L'€'), read.wpt_begin()->second.Description());
}

TEST_F(FitWriter, AFailureIsToldAndLeavesTheOldFile) {
    try {
        fitex::UdbFitWriter_t().Write(mDatabase, mFolder + L"no/such.fit", true);
        ADD_FAILURE() << "it was written";
    } catch (const base::file::Exception_t& error) {
        EXPECT_TRUE(error.Reason().starts_with(L"File not open"));
    }
    Put(L"out.fit", "old");
    EXPECT_FALSE(fitex::FitWriter_t(mFolder + L"out.fit", false).IsOpen());

    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit tiny{20, usual.rlim_max};
    // By default this signal ends the process. Ignored, it lets the write beyond 20 bytes fail
    // with an error that the stream can notice.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tiny);
    EXPECT_THROW(Write(), base::file::Exception_t);
    // The temporary is destroyed at the end of the statement. Its destructor tries to complete the
    // file, fails at the limit and keeps quiet.
    fitex::FitWriter_t(mFolder + L"out.fit", true).AppendMessage(fit::CourseMesg());
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ("old", Content(L"out.fit"));
    EXPECT_THAT(Names(), testing::ElementsAre("out.fit"));

    fitex::FitWriter_t(mFolder + L"out.fit", true).AppendMessage(fit::CourseMesg());
    // Header 14, a definition without fields 6, the message 1 and the checksum 2 make 23.
    EXPECT_EQ(23, Content(L"out.fit").size());
}

TEST_F(FitWriter, TakesAsManyPlacesAsCanBeNumbered) {
    for (int number = 0; number < 65535; ++number) {
        Add(std::to_wstring(number), udb::Waypoint_t(geo::Position_t(number, number)));
    }
    Write();
    const std::string old = Content(L"out.fit");
    Add(L"One more");
    EXPECT_THROW(Write(), base::file::Exception_t);
    EXPECT_TRUE(old == Content(L"out.fit"));
}

TEST(FitSymbols, EachWrittenNumberReadsBack) {
    const auto& numbers = fitex::SymbolImageMap();
    // The table has 137 entries, 8 of them only for reading.
    EXPECT_EQ(129, numbers.size());
    for (const auto& [symbol, number] : numbers) {
        EXPECT_EQ(symbol, fitex::SymbolForNumber(number));
    }
    EXPECT_EQ(69, numbers.at(udb::Symbol_t{49}));
    EXPECT_EQ(111, numbers.at(udb::Symbol_t{238}));
    EXPECT_EQ(udb::Symbol_t{248}, fitex::SymbolForNumber(136));
    // 137 is the first number past the table, so it gives the blue flag.
    EXPECT_EQ(udb::Symbol_t{141}, fitex::SymbolForNumber(137));
}

}  // namespace
