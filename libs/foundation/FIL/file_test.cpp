#include "FIL/file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <random>

#include "FIL/cached_read_file.h"
#include "FIL/error.h"
#include "plat/fs.h"

namespace {

using fil::FileIntf_t;

class Files : public testing::Test {
protected:
    Files() { EXPECT_EQ(0, chdir(plat::fs::Folder(plat::fs::Place::Home).c_str())); }
    static void Put(const std::string& content) {
        ASSERT_FALSE(plat::fs::WriteFile("file", content));
    }
    static std::string Content() {
        std::string content;
        plat::fs::ReadFile("file", content);
        return content;
    }
    static std::string Random(std::size_t size) {
        std::mt19937 engine;
        std::string bytes(size, '\0');
        std::generate(bytes.begin(), bytes.end(), [&] { return static_cast<char>(engine()); });
        return bytes;
    }
};

// Whatever reads a file gives the same bytes, by whichever way it is asked.
template <typename File>
class ReadFile : public Files {};
using Readers = testing::Types<fil::File_t, fil::CachedReadFile_t>;
TYPED_TEST_SUITE(ReadFile, Readers);

TYPED_TEST(ReadFile, GivesTheBytesOfEveryPlace) {
    const std::string bytes = this->Random(50'000);
    this->Put(bytes);
    TypeParam file(L"file");
    std::mt19937 engine;
    for (int i = 0; i < 2000; ++i) {
        const std::size_t offset = engine() % (bytes.size() + 1);
        const std::size_t size = engine() % 9000;
        std::string read(size, '\0');
        read.resize(file.ReadAt(offset, read.data(), size));
        ASSERT_EQ(bytes.substr(offset, size), read);
        ASSERT_EQ(offset + read.size(), file.CurrentPosition());

        file.AbsoluteSeek(offset);
        const unsigned char* place = nullptr;
        unsigned int back = 0;
        const unsigned int count = file.GetBuffer(place, &back);
        ASSERT_EQ(offset == bytes.size(), count == 0);
        if (count > 0) {
            const auto* first = reinterpret_cast<const char*>(place) - (back - 1);
            ASSERT_EQ(bytes.substr(offset - (back - 1), back - 1 + count),
                      std::string(first, back - 1 + count));
        }
        ASSERT_EQ(offset, file.CurrentPosition());
    }
}

TYPED_TEST(ReadFile, ClonesReadOnTheirOwn) {
    this->Put("abc");
    TypeParam file(L"file");
    file.AbsoluteSeek(2);
    const auto clone = file.CloneForRead();
    char byte = '\0';
    EXPECT_EQ(1u, clone->Read(&byte, 1));
    EXPECT_EQ('a', byte);
    EXPECT_EQ(2u, file.CurrentPosition());
    file.Close();
    EXPECT_THROW(file.CurrentPosition(), base::file::Exception_t);
    EXPECT_EQ(L"", file.Name());
}

TYPED_TEST(ReadFile, RefusesWhatIsNoFile) {
    EXPECT_THROW(TypeParam(L"missing"), fil::FileNotFound_t);
    EXPECT_THROW(TypeParam(L"."), fil::FileNotFound_t);
}

TEST_F(Files, TellWhyTheyDoNotOpen) {
    try {
        fil::File_t(L"missing");
        FAIL();
    } catch (const fil::FileNotFound_t& error) {
        EXPECT_EQ(L"Reason: 2 Path: missing\n", error.Reason());
    }
}

TEST_F(Files, ACachedOneKeepsToItsSize) {
    Put("abc");
    fil::CachedReadFile_t file(L"file", 0);
    EXPECT_EQ(3u, file.AbsoluteSeek(3));
    EXPECT_THROW(file.AbsoluteSeek(4), fil::BadFilePosition_t);
    EXPECT_THROW(file.RelativeSeek(1), base::file::Exception_t);
    EXPECT_THROW(file.RelativeSeek(-4), base::file::Exception_t);
    EXPECT_EQ(1u, file.RelativeSeek(-2));
    EXPECT_DEATH(file.Write("x", 1), "");
}

TEST_F(Files, WriteWhereTheModeSays) {
    const struct {
        const char* what;
        FileIntf_t::OpenFor_t mode;
        std::uint64_t start;
        std::string content;
    } cases[] = {
        {"write", FileIntf_t::OpenForWrite, 0, std::string("\0XY", 3)},
        {"append", FileIntf_t::OpenForAppend, 4, "abcdXY"},
        {"update", FileIntf_t::OpenForReadWrite, 0, "aXYd"},
        {"update a new one", FileIntf_t::OpenForReadWriteNew, 0, std::string("\0XY", 3)},
        {"append and read", FileIntf_t::OpenForReadAppend, 4, "abcdXY"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Put("abcd");
        fil::File_t file(L"file", c.mode);
        EXPECT_EQ(c.start, file.CurrentPosition());
        file.AbsoluteSeek(1);
        file.Write("XY", 2);
        EXPECT_EQ(c.content.size(), file.Size());
        EXPECT_EQ(c.content.find('Y') + 1, file.CurrentPosition());
        file.Close();
        EXPECT_EQ(c.content, Content());
    }
}

TEST_F(Files, TurnFromReadingToWritingAndBack) {
    Put("abcdef");
    fil::File_t file(L"file", FileIntf_t::OpenForReadWrite);
    char two[2];
    file.Read(two, 2);
    file.Write("X", 1);
    const unsigned char* place = nullptr;
    file.GetBuffer(place);
    file.Write("Y", 1);
    EXPECT_EQ(2u, file.GetBuffer(place));  // shows what was written meanwhile
    EXPECT_EQ('e', *place);
    file.RelativeSeek(-2);
    file.GetBuffer(place);
    EXPECT_EQ('X', *place);
    file.Close();
    EXPECT_EQ("abXYef", Content());
}

TEST_F(Files, TellWhenTheLastBytesAreLost) {
    fil::File_t file(L"/dev/full", FileIntf_t::OpenForWrite);
    file.Write("x", 1);
    EXPECT_THROW(file.Close(), base::file::Exception_t);
    EXPECT_FALSE(file.IsOpen());
}

}  // namespace
