/*
 * Reads small known files through the guarded handle and checks the status, bytes, count and
 * position that come back. The fakes underneath differ in how much they show in memory at a time,
 * and the answers must not depend on it. Two more stand for a medium that fails midway and for a
 * file beyond the size limit.
 */
#include "UNT/core/file.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "support/fickle_file.h"

namespace unt {
namespace {

using Buffer_t = std::vector<std::uint8_t>;

// Like a plain file on the disk, it has no bytes to show.
struct UnbufferedFile_t : FickleFile_t {
    using FickleFile_t::FickleFile_t;
    unsigned int GetBuffer(const unsigned char*&, unsigned int*) override { return 0; }
};

// Lies on a card that can be pulled.
struct CardFile_t : FickleFile_t {
    using FickleFile_t::FickleFile_t;
    std::uint64_t AbsoluteSeek(std::uint64_t position) override {
        if (pulled) {
            throw fil::BadFile_t(__FILE__, __LINE__, L"card");
        }
        return FickleFile_t::AbsoluteSeek(position);
    }
    bool pulled = false;
};

std::vector<File_t> EveryKindOfFile(const std::string& bytes) {
    std::vector<File_t> files{File_t(std::make_unique<UnbufferedFile_t>(bytes, 1))};
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        files.emplace_back(std::make_unique<FickleFile_t>(bytes, pageSize));
    }
    return files;
}

TEST(GuardedFile, TellsWhatCameAtTheEnd) {
    // Of the five bytes, a window of 4 at 3 gets 4 and 5, two zeros and a count of 2, which is too
    // few for a record. Cut to 32 bits, 0x1'0000'0001 would be place 1, and the highest place plus
    // 2 would wrap round to 1; both must fail.
    const struct {
        FilePos_t pos;
        std::size_t wanted;
        Status_t window, record;
        Buffer_t bytes;
        std::size_t count;
    } cases[] = {
        {1, 4, Status_t::Ok, Status_t::Ok, {2, 3, 4, 5}, 4},
        {3, 4, Status_t::Ok, Status_t::Failure, {4, 5, 0, 0}, 2},
        {5, 1, Status_t::Failure, Status_t::Failure, {0}, 0},
        {0x1'0000'0001, 1, Status_t::Failure, Status_t::Failure, {0}, 0},
        {~FilePos_t{0}, 2, Status_t::Failure, Status_t::Failure, {0, 0}, 0},
        {99, 0, Status_t::Ok, Status_t::Ok, {}, 0},
    };
    for (const File_t& file : EveryKindOfFile("\1\2\3\4\5")) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.pos);
            // Neither 0xEE nor 77 is an expected value, so even a window that fails must have set
            // the bytes and the count to zero.
            Buffer_t bytes(c.wanted, 0xEE);
            std::size_t count = 77;
            EXPECT_EQ(c.window, mdb_fread_window(file, c.pos, bytes, count));
            EXPECT_EQ(c.bytes, bytes);
            EXPECT_EQ(c.count, count);
            EXPECT_EQ(c.record, mdb_fread(file, c.pos, bytes));
        }
    }
}

TEST(GuardedFile, GoesOnWhereItsCopyStopped) {
    for (File_t& file : EveryKindOfFile(std::string(4094, 'x') + "\1\2\3\4\5")) {
        const File_t copy = file;
        std::uint32_t number = 0;
        // The bytes 1, 2 and 3 at 4094 to 4096 make 0x030201 and leave the position at 4097. The
        // two failures that follow must not move it: 5 bytes are too many for a number, and 4100
        // lies beyond the size of 4099.
        EXPECT_EQ(Status_t::Ok, mdb_fread_number(file, 4094, number, 3));
        EXPECT_EQ(0x030201u, number);
        EXPECT_EQ(Status_t::Failure, mdb_fread_number(file, 0, number, 5));
        EXPECT_EQ(Status_t::Failure, mdb_fseek(file, 4100));
        EXPECT_EQ(Status_t::Ok, mdb_fclose(file));
        EXPECT_EQ(Status_t::Failure, mdb_fclose(file));

        std::array<std::uint8_t, 2> rest{};
        EXPECT_EQ(Status_t::Failure, mdb_fread_on(file, rest));
        // The copy keeps the file open after the close and reads the last two bytes, 4 and 5, from
        // 4097 on.
        EXPECT_EQ(Status_t::Ok, mdb_fread_on(copy, rest));
        EXPECT_EQ(0x0504, U16At(rest, 0));
        EXPECT_EQ(4099u, mdb_ftell(copy));
        EXPECT_EQ(2, mdb_get_fbuf(copy, 4095).front());
        EXPECT_EQ(4, mdb_get_fbuf_back(copy, 4097).back());
    }
}

TEST(GuardedFile, FailsWhileTheCardIsOut) {
    auto owned = std::make_unique<CardFile_t>("\1\2\3\4\5\6", 3);
    CardFile_t& card = *owned;
    const File_t file(std::move(owned));
    std::array<std::uint8_t, 4> bytes{};
    std::size_t count = 0;
    // Readies the first page, so that the window from 1 can begin in memory and break off later.
    ASSERT_EQ(Status_t::Ok, mdb_fread(file, 0, std::span(bytes).first(1)));

    card.pulled = true;  // a window that breaks off is not one that met the end of the file
    EXPECT_EQ(Status_t::Failure, mdb_fread_window(file, 1, bytes, count));
    card.pulled = false;
    EXPECT_EQ(Status_t::Ok, mdb_fread(file, 1, bytes));
    EXPECT_EQ(0x05040302u, U32At(bytes, 0));
}

TEST(GuardedFile, EndsAtTwoGigabytes) {
    struct HugeFile_t : FickleFile_t {
        HugeFile_t() : FickleFile_t("", 1) {}
        // Four times gcFilePosLimit, so that the limit and not the file sets the end.
        std::uint64_t Size() const override { return std::uint64_t{1} << 33; }
        unsigned int GetBuffer(const unsigned char*& bytes, unsigned int*) override {
            bytes = page;
            return sizeof page;
        }
        unsigned char page[8] = {};
    };
    const File_t file(std::make_unique<HugeFile_t>());
    std::uint16_t number = 0;
    // Two bytes at 0x7FFFFFFE end exactly at the limit; one place further, half the number lies
    // beyond it.
    EXPECT_EQ(Status_t::Ok, mdb_fread_number(file, 0x7FFFFFFE, number));
    EXPECT_EQ(Status_t::Failure, mdb_fread_number(file, 0x7FFFFFFF, number));
    EXPECT_EQ(Status_t::Failure, mdb_fread_number(file, 0x80000000, number));
}

}  // namespace
}  // namespace unt
