/*
 * Checks how files are told apart by their first four bytes, which header bytes are written, and
 * which version names people see. Files are written to one temporary path and rewritten for each
 * case.
 */
#include "UDB/doc_info.h"

#include <gtest/gtest.h>

#include "BIN/stringstream.h"
#include "plat/fs.h"
#include "plat/utf8.h"

TEST(DocInfo, TellsFilesOfTheUsersDataFromOthers) {
    const std::string path = plat::fs::Folder(plat::fs::Place::Temporary) + "/file";
    const struct {
        const char* content;
        // "PxR" lacks one byte of the magic number, so a file that is too short must be refused
        // too.
        bool isOurs;
    } cases[] = {{"PxRv and more", true}, {"PxRv", true}, {"PxR", false}, {"PK..", false}};
    for (const auto& c : cases) {
        ASSERT_FALSE(plat::fs::WriteFile(path, c.content));
        EXPECT_EQ(udb::IsKvxOrUdbFile(plat::ReadableWide(path)), c.isOurs) << c.content;
    }
    EXPECT_FALSE(udb::IsKvxOrUdbFile(L"/no/such/file"));
}

TEST(DocInfo, WritesTheHeadersThatReadersExpect) {
    // The bytes 0xbc 0 are 188 with the low byte first, the same number as
    // gcFirstVersionWithExtensions.
    const struct {
        const doc::Info_t& info;
        std::string beginning;
    } cases[] = {
        {udb::DatabaseInfo(), {'P', 'x', 'R', 'v', 102, 0, 2, 0, 0, 0, 'D', '\xbc', 0}},
        {udb::KvxInfo(), {'P', 'x', 'R', 'v', 100, 0, 2, 0, 0, 0, 'D', 105, 0}},
    };
    for (const auto& c : cases) {
        bin::stringstream stream;
        stream << c.info;
        // Only the beginning is compared, which leaves the rest of the header free to change.
        EXPECT_EQ(stream.str().substr(0, c.beginning.size()), c.beginning);
    }
}

TEST(DocInfo, NamesVersionsAsPeopleKnowThem) {
    EXPECT_EQ(udb::ExternalUdbVersion(udb::PreviousInfo()), L"2");
    EXPECT_NE(udb::FutureVersionMessage().find(L'3'), std::wstring::npos);
}
