/*
 * Runs the same expectations over both record forms with typed tests, then checks the exact bytes
 * and length limits of single forms. Written supplies the framed bytes, which the tests compare,
 * read back or cut short. Failures are looked for on the outer stream, and on the record only when
 * its fields are read.
 */
#include "BIN/record.h"

#include <gtest/gtest.h>

#include "BIN/memstream.h"
#include "WIN/encoding.h"
#include "base/except.h"

namespace {

using bin::ios;

template <typename Record>
std::string Written(Record& record) {
    bin::stringstream out;
    out << record;
    return out.str();
}

template <typename Record>
struct Framed : testing::Test {};
using Framings = testing::Types<bin::record_t, bin::oldrecord_t>;
TYPED_TEST_SUITE(Framed, Framings);

TYPED_TEST(Framed, ComesBackAsItWasWritten) {
    TypeParam record('A');
    record.encodingp(win::Utf8Encoding());
    record << 7 << L"\u00E4";
    const std::string bytes = Written(record);
    // Writing moves the record's positions but keeps its content, so a second time gives the same
    // bytes.
    EXPECT_EQ(bytes, Written(record));  // again

    bin::stringstream in({bytes.begin(), bytes.end()});
    // Reading a record hands this encoding on to it; without that, the wide text below could not
    // be decoded.
    in.encodingg(win::Utf8Encoding());
    TypeParam read('?');
    in >> read;
    EXPECT_EQ(ios::eofbit, in.rdstate());
    EXPECT_EQ('A', read.type);
    int number = 0;
    std::wstring text;
    read >> number >> text;
    EXPECT_EQ(7, number);
    EXPECT_EQ(L"\u00E4", text);
}

TYPED_TEST(Framed, CutAnywhereItFailsTheSource) {
    TypeParam whole('A');
    whole << 0x04030201;
    const std::string bytes = Written(whole);
    for (std::size_t size = 0; size < bytes.size(); ++size) {
        SCOPED_TRACE(size);
        bin::stringstream in({bytes.begin(), bytes.begin() + size});
        TypeParam record('?');
        in >> record;
        EXPECT_TRUE(in.fail());
        // The content has 4 bytes, so the frame takes 5 bytes in record_t and 3 in oldrecord_t.
        // With 7 of record_t's 9 bytes, the content is "\1\2".
        const std::size_t frame = bytes.size() - 4;
        EXPECT_EQ(size < frame ? '?' : 'A', record.type);
        EXPECT_EQ(size < frame ? "" : bytes.substr(frame, size - frame), record.str());
        // A cut in the first part of the frame need not set badbit, so it is demanded only once
        // the frame is whole.
        EXPECT_TRUE(in.bad() || size < frame);
    }
}

TYPED_TEST(Framed, ForgetsWhatItHeldBefore) {
    bin::stringstream stream;
    TypeParam empty('E');
    stream << empty;
    TypeParam record('A');
    record << 1 << 2;
    int number = 0;
    // Leaves the read position at 4, which must not survive the next reading of a record.
    record >> number;
    stream >> record;
    EXPECT_EQ('E', record.type);
    record >> number;
    EXPECT_TRUE(record.fail());
    EXPECT_EQ(1, number);
}

TEST(Record, HasItsLengthFirst) {
    bin::record_t record('A');
    record << short{258};
    // 258 is 0x0102, so its low byte 2 comes first.
    EXPECT_EQ(std::string("\2\0\0\0A\2\1", 7), Written(record));
    bin::oldrecord_t old('P');
    old << short{258};
    EXPECT_EQ(std::string("P\2\0\2\1", 5), Written(old));
}

TEST(Record, ADamagedLengthTakesNoMemory) {
    const char bytes[] = {'\xFF', '\xFF', '\xFF', '\xFF', 'A', 'x'};
    bin::imemstream in(bytes, sizeof bytes);
    bin::record_t record('?');
    in >> record;
    EXPECT_TRUE(in.bad());
    EXPECT_EQ("x", record.str());
    // The length asks for 4294967295 bytes, but the first block of 1 MiB already comes up short,
    // and no further room is made.
    EXPECT_LT(record.Buffer().capacity(), 10'000'000u);
}

TEST(Record, TheOlderFormRefusesLongContent) {
    bin::oldrecord_t record('A');
    // One byte more than 16 bits can count.
    record.fill('x', 65536);
    bin::stringstream out;
    EXPECT_THROW(out << record, base::except::OutOfRange_t);
    EXPECT_TRUE(out.Buffer().empty());
}

}  // namespace
