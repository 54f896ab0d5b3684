/*
 * Pins down the byte layout and the error states of the streams in memory. Values are written,
 * compared with literal bytes and read back, or a prepared buffer is read until it runs out.
 * Comparisons with rdstate() are exact, so an additional bit fails the test too.
 */
#include "BIN/stringstream.h"

#include <gtest/gtest.h>

#include "BIN/memstream.h"
#include "WIN/encoding.h"
#include "base/except.h"

namespace {

using bin::ios;

std::vector<char> Bytes(std::initializer_list<int> values) {
    return {values.begin(), values.end()};
}

TEST(Stream, HoldsValuesAsFilesDo) {
    bin::stringstream stream;
    stream << 258u << "abc" << true << 1.0f << -2L << glo::Time_t(2019, 3, 7, 14, 5, 9)
           << std::map<char, short>{{'a', 1}, {'b', -1}};
    // Low bytes come first: 258 is 2, 1, 0, 0, and 1.0f, which is 0x3F800000, ends in 0x80, 0x3F.
    // The time is 0x5C812515 seconds. The map starts with its count of 2 in four bytes, then has
    // three bytes for each pair.
    const auto expected =
        Bytes({2,    1,    0,    0,    'a',  'b',  'c',  0,    1,    0,    0,    0x80,
               0x3F, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x15, 0x25, 0x81,
               0x5C, 2,    0,    0,    0,    'a',  1,    0,    'b',  0xFF, 0xFF});
    EXPECT_EQ(expected, stream.Buffer());

    unsigned int number = 0;
    std::string text;
    bool truth = false;
    float real = 0;
    std::int64_t wide = 0;
    glo::Time_t time(0);
    std::map<char, short> map;
    stream >> number >> text >> truth >> real >> wide >> time >> map;
    // Reading the last byte sets eofbit at once; failbit would mean that some value wanted more
    // than was written.
    EXPECT_EQ(ios::eofbit, stream.rdstate());
    EXPECT_EQ(258u, number);
    EXPECT_EQ("abc", text);
    EXPECT_TRUE(truth);
    EXPECT_EQ(1.0f, real);
    EXPECT_EQ(-2, wide);
    EXPECT_EQ(L"2019-03-07T14:05:09Z", time.StrUtc());
    EXPECT_EQ((std::map<char, short>{{'a', 1}, {'b', -1}}), map);
}

TEST(Stream, CutsSixtyFourBitsOnlyWhenAskedTo) {
    bin::stringstream stream;
    stream << std::uint64_t{0x1122334455667788} << std::int64_t{-2};
    std::uint64_t whole = 0;
    std::int64_t half = 0;
    stream >> whole >> bin::LowerHalf_t(half);
    EXPECT_EQ(0x1122334455667788u, whole);
    // The lower half of -2 is 0xFFFFFFFE, which is widened without its sign.
    EXPECT_EQ(4294967294, half);
}

TEST(Stream, AReadThatFailsTakesNothing) {
    bin::stringstream in(Bytes({1, 2, 3}));
    int number = 7;
    in >> number;
    // An int wants 4 bytes and only 3 are there.
    EXPECT_EQ(ios::failbit, in.rdstate());
    EXPECT_EQ(7, number);
    in.clear();

    std::string text = "kept";
    in >> text;  // no zero byte
    EXPECT_EQ(ios::failbit, in.rdstate());
    EXPECT_EQ("kept", text);
    in.clear();

    // Neither failed read moved the position, so all three bytes are still to come.
    EXPECT_EQ(0, in.tellg());
    char three[8] = {};
    // Unlike the operators, read() accepts fewer bytes than asked for and reports them by
    // gcount(), without failbit.
    EXPECT_EQ(3u, in.read(three, sizeof three).gcount());
    EXPECT_EQ(ios::eofbit, in.rdstate());
    EXPECT_EQ(-1, in.peek());
    in.seekg(0);
    EXPECT_TRUE(in.eof());  // whoever wants to read again clears the state
    EXPECT_EQ(0u, in.read(three, 1).gcount());
    EXPECT_TRUE(in.fail());
}

TEST(Stream, WritesAndReadsAtTwoPositions) {
    bin::stringstream stream(Bytes({1, 2}));
    stream.seekp(4);
    stream << 'x';
    stream.seekp(1).put(9);
    // Seeking to 4 filled positions 2 and 3 with zeros; the 9 then replaced the 2 without
    // shortening the buffer.
    EXPECT_EQ(Bytes({1, 9, 0, 0, 'x'}), stream.Buffer());
    EXPECT_EQ(1, stream.get());
    EXPECT_EQ(9, stream.peek());
    // Only 4 bytes are left after position 1, so ignoring stops at 5, without an error.
    stream.ignore(100);
    EXPECT_EQ(5, stream.tellg());
    EXPECT_TRUE(stream.eof());
}

TEST(Stream, WideTextsTakeTheEncodingOfTheStream) {
    bin::stringstream stream;
    stream.encodingp(*win::EncodingFromCodePage(1250));
    stream << std::wstring(L"\u010D\0cut", 5);
    // In code page 1250 this letter is the single byte 0xE8; the text after the embedded zero is
    // not written.
    EXPECT_EQ(Bytes({0xE8, 0}), stream.Buffer());
    std::wstring text;
    // Reading has an encoding of its own, not set yet. The death happens in a child process, so
    // this stream has still read nothing.
    EXPECT_DEATH(stream >> text, "");
    stream.encodingg(stream.encodingp());
    stream >> text;
    EXPECT_EQ(L"\u010D", text);
}

TEST(Stream, ADamagedCountEndsWithTheData) {
    // The count says 4294967295 texts, but two are complete and the third has no zero byte.
    const auto damaged = Bytes({0xFF, 0xFF, 0xFF, 0xFF, 'a', 0, 'a', 0, 'b'});
    std::vector<std::string> texts;
    bin::stringstream in(damaged);
    in >> texts;
    EXPECT_TRUE(in.fail());
    EXPECT_EQ((std::vector<std::string>{"a", "a"}), texts);
    EXPECT_LT(texts.capacity(), 100u);  // not the gigabytes that the count asks for
}

TEST(Stream, RefusesTimesThatDoNotFit) {
    bin::stringstream out;
    out << glo::Time_t(0x7FFFFFFF);
    EXPECT_THROW(out << glo::Time_t(0x80000000), base::except::OutOfRange_t);
    // The 4 bytes are those of the last time that fits; the refused one, a second later, added
    // nothing.
    EXPECT_EQ(4u, out.Buffer().size());
}

TEST(MemoryStream, KeepsToItsSizeWhenItHasOne) {
    char memory[4] = {};
    bin::omemstream out(memory);
    out << short{513};
    // The text and its zero take the last two of the 4 bytes, just behind the number.
    out.seekp(2) << "x";
    bin::imemstream in(memory, sizeof memory);
    std::string text;
    in.seekg(2) >> text;
    EXPECT_EQ("x", text);
    EXPECT_EQ(0u, in.RemainingSize());
    in >> text;
    EXPECT_TRUE(in.fail());

    bin::imemstream unbounded(memory);
    short number = 0;
    unbounded >> number;
    EXPECT_EQ(513, number);
    // The unknown size is a marker, not a count, so the two bytes read are not subtracted from it.
    EXPECT_EQ(bin::imemstream::gcUnknownSize, unbounded.RemainingSize());
}

}  // namespace
