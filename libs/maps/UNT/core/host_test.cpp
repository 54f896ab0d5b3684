#include "UNT/core/host.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "support/folder_host.h"

namespace unt {
namespace {

std::string SidFile(char type) {
    return std::string("BRELKO SID\2\0\0\0", 14) + type + '\0';
}

TEST(Host, OpensExactNamesIntoEmptyHandles) {
    FolderHost_t host({{"A.TRE", "one"}, {"B.TRE", "three"}});
    File_t file;
    EXPECT_EQ(Status_t::Failure, mdb_fopen(host, file, "a.tre"));
    EXPECT_EQ(Status_t::Ok, mdb_fopen(host, file, "A.TRE"));
    EXPECT_EQ(Status_t::Failure, standard_fopen(host, file, "B.TRE"));
    EXPECT_EQ(3u, file.Size());
}

TEST(Host, WhatItThrowsIsAFailure) {
    struct BrokenHost_t : FolderHost_t {
        BrokenHost_t() : FolderHost_t(Files_t{}) {}
        File_t OpenMapFile(const std::string&) override { throw std::runtime_error("gone"); }
        std::string TitleCase(const CodedText_t&) override { throw std::bad_alloc(); }
    } host;
    File_t file;
    char text[] = "MAIN";
    EXPECT_EQ(Status_t::Failure, mdb_fopen(host, file, "A.TRE"));
    EXPECT_EQ(Status_t::Failure, mdb_case_fltr(host, 1252, text));
    EXPECT_STREQ("MAIN", text);
}

TEST(Host, WalksTheSidFilesOfOneType) {
    FolderHost_t host({{"A.SID", SidFile(1)}, {"B.SID", SidFile(4)}, {"C.SID", SidFile(1)}});
    SidHandle_t handle = 0;
    EXPECT_EQ(Status_t::NotFound, MDB_sid_iterate_first(host, 7, handle));
    EXPECT_EQ(Status_t::Ok, MDB_sid_iterate_first(host, 1, handle));
    EXPECT_EQ(0, handle);
    EXPECT_EQ(Status_t::Ok, MDB_sid_iterate_next(host, 1, handle));
    EXPECT_EQ(Status_t::NotFound, MDB_sid_iterate_next(host, 1, handle));
    EXPECT_EQ(2, handle);
}

}  // namespace
}  // namespace unt
