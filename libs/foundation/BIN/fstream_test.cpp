#include "BIN/fstream.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <numeric>

#include "plat/fs.h"

namespace {

using bin::ios;
constexpr auto cIn = std::ios_base::in;
constexpr auto cOut = std::ios_base::out;

class FileStream : public testing::Test {
protected:
    // The byte at each position is the lower half of that position.
    static std::string Counting(std::size_t size) {
        std::string bytes(size, '\0');
        std::iota(bytes.begin(), bytes.end(), '\0');
        return bytes;
    }
    void Put(const std::string& content) { ASSERT_FALSE(plat::fs::WriteFile("file", content)); }
    std::string Content() {
        std::string content;
        plat::fs::ReadFile("file", content);
        return content;
    }
    FileStream() { EXPECT_EQ(0, chdir(plat::fs::Folder(plat::fs::Place::Home).c_str())); }
};

// Both streams that read keep the same rules.
template <typename Stream>
class Reading : public FileStream {};
using Readers = testing::Types<bin::ifstream, bin::fstream>;
TYPED_TEST_SUITE(Reading, Readers);

void Open(bin::ifstream& in) {
    in.open(L"file");
}
void Open(bin::fstream& in) {
    in.open(L"file", cIn);
}

TYPED_TEST(Reading, GivesTheSameBytesInAnySteps) {
    const std::string bytes = this->Counting(20'000);
    this->Put(bytes);
    for (const std::size_t step : {1, 7, 1024, 4096, 5000}) {
        SCOPED_TRACE(step);
        TypeParam in;
        Open(in);
        std::string read;
        while (!in.eof()) {
            std::string part(step, '\0');
            part.resize(in.read(part.data(), step).gcount());
            ASSERT_FALSE(in.fail());
            read += part;
        }
        EXPECT_EQ(bytes, read);
        EXPECT_EQ(0u, in.RemainingSize());
    }
}

TYPED_TEST(Reading, MovesWithinTheFile) {
    this->Put(std::string("AB\0C", 4));
    TypeParam in;
    Open(in);
    std::string text;
    in >> text;
    EXPECT_EQ("AB", text);
    EXPECT_EQ(3, in.tellg());
    EXPECT_EQ('C', in.peek());
    in >> text;  // has no zero byte
    EXPECT_EQ(ios::failbit, in.rdstate() & ios::failbit);
    EXPECT_EQ("AB", text);
    EXPECT_EQ(-1, in.tellg());
    in.clear();
    in.seekg(4);
    EXPECT_EQ(ios::eofbit, in.rdstate());
    in.seekg(0).ignore(3);
    EXPECT_EQ('C', in.get());
    EXPECT_EQ(ios::eofbit, in.rdstate());
    in.seekg(5);
    EXPECT_TRUE(in.fail());
}

TYPED_TEST(Reading, StopsWhereTheCallerFindsBadData) {
    this->Put("abcd");
    TypeParam in;
    Open(in);
    EXPECT_EQ('a', in.get());
    in.setstate(ios::badbit);
    char next = 'x';
    in >> next;
    EXPECT_EQ('x', next);
    in.clear();
    EXPECT_EQ('b', in.get());
}

TYPED_TEST(Reading, TellsEmptyFromMissing) {
    this->Put("");
    TypeParam in;
    Open(in);
    EXPECT_EQ(ios::eofbit, in.rdstate());
    in.close();
    ASSERT_FALSE(plat::fs::Remove("file"));
    Open(in);
    EXPECT_EQ(ios::badbit, in.rdstate());
    EXPECT_FALSE(in.isopen());
}

TEST_F(FileStream, ReadsWhatItHasJustWritten) {
    Put(Counting(2000));
    bin::fstream stream(L"file", cIn | cOut);
    int number = 0;
    stream >> number;
    EXPECT_EQ(0x03020100, number);
    stream << 77;
    stream.seekg(0) >> number;
    EXPECT_EQ(77, number);
    stream.seekp(10).put(1);
    stream.seekp(3, std::ios_base::cur).put(2);
    EXPECT_EQ(15, stream.tellp());
    EXPECT_EQ(4, stream.tellg());

    stream.seekg(0, std::ios_base::end);
    EXPECT_TRUE(stream.eof());
    stream.seekp(0, std::ios_base::end).put(3);  // now there is something to read
    EXPECT_EQ(3, stream.get());
    stream.close();
    EXPECT_EQ(std::string({10 + 1, 12, 13, 2}), Content().substr(11, 4));
    EXPECT_EQ(2001u, Content().size());
}

TEST_F(FileStream, OpensAsTheModeSays) {
    const struct {
        const char* what;
        std::ios_base::openmode mode;
        ios::iostate state;
        std::int64_t position;
        std::string afterWriting;
    } cases[] = {
        {"update", cIn | cOut, ios::goodbit, 0, "xbcd"},
        {"update at the end", cIn | cOut | std::ios_base::ate, ios::goodbit, 4, "abcdx"},
        {"new", cOut, ios::eofbit, 0, "x"},
        {"new to read too", cIn | cOut | std::ios_base::trunc, ios::eofbit, 0, "x"},
        {"append", cOut | std::ios_base::app, ios::goodbit, 0, "abcdx"},
        {"no such mode", cIn | std::ios_base::trunc, ios::badbit, -1, "abcd"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Put("abcd");
        bin::fstream stream(L"file", c.mode | std::ios_base::binary);
        EXPECT_EQ(c.state, stream.rdstate());
        EXPECT_EQ(c.position, stream.tellp());
        stream.put('x');
        stream.close();
        EXPECT_EQ(c.afterWriting, Content());
    }
}

TEST_F(FileStream, ExpandsAndStaysWhereItWas) {
    bin::ofstream out(L"file");
    out.write("0123456789", 10).seekp(4);
    out.expand(3, 0).put('x');
    EXPECT_EQ(5, out.tellp());
    out.seekp(14);
    EXPECT_TRUE(out.fail());
    out.close();
    EXPECT_EQ(std::string("0123x56789\0\0\0", 13), Content());
}

TEST_F(FileStream, TellsWhenTheLastBytesAreLost) {
    bin::ofstream out(L"/dev/full");
    out << 1;
    EXPECT_TRUE(out.good());  // still waits to be written
    out.close();
    EXPECT_TRUE(out.bad());
    out.open(L"file");
    EXPECT_TRUE(out.good());
}

}  // namespace
