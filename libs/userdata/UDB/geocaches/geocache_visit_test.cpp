/*
 * Checks the stored form of visits, how they travel on a stack, how their listing service is
 * recognised, and the names of sizes and types. cFull and cFullBytes are the same visit in memory
 * and as bytes.
 */
#include "UDB/geocaches/geocache_visit.h"

#include "THR/stack.h"
#include "UDB/geocaches/geocache_names.h"
#include "UDB/testing.h"

using namespace udb;
using namespace udb::testing;
using VisitType_t = GeocacheVisit_t::VisitType_t;

namespace {

const GeocacheVisit_t cFull(L"OX1", VisitType_t{4}, glo::Time_t(0x0102), L"süß", 1.0, {}, 2.0, true,
                            std::wstring(L"note"));
// A known value is 01 and eight bytes of a double, here 1.0 and 2.0; the unknown one between them
// is a single 00.
const std::string cFullBytes =
    Bytes("'OX1' 04000000 02010000 'süß' 01 000000000000f03f 00 01 0000000000000040 01 01 'note'");

}  // namespace

TEST(GeocacheVisit, IsStoredWithFillersUnderAnOldHeader) {
    EXPECT_EQ(Written(cFull), cFullBytes);
    EXPECT_EQ(Read<GeocacheVisit_t>(cFullBytes), cFull);

    const GeocacheVisit_t bare(L"A", VisitType_t::Found, glo::Time_t(0), {}, {}, {}, {}, false, {});
    // Here unknown values are filled up: three of nine bytes each, one byte for the flag and two
    // for the note.
    const std::string old = Bytes("'A' 01000000 00000000 ''") + std::string(3 * 9 + 1 + 2, '\0');
    EXPECT_EQ(Written(bare, {188, 101}), old);
    EXPECT_EQ(Read<GeocacheVisit_t>(old, {188, 101}), bare);
}

TEST(GeocacheVisit, TakesDefaultsForWhatItCannotRead) {
    GeocacheVisit_t visit = cFull;
    // Type 7 is out of range, and the first value is announced by 01 but breaks off after two
    // bytes.
    EXPECT_FALSE(ReadInto(visit, Bytes("'B' 07000000 05000000 'half' 01 0000")));
    EXPECT_EQ(visit, GeocacheVisit_t(L"B", VisitType_t::None, glo::Time_t(5), L"half", {}, {}, {},
                                     false, {}));
}

TEST(GeocacheVisit, FromTheFarFutureTravelsButCannotBeStored) {
    GeocacheVisit_t visit = cFull;
    visit.time = glo::Time_t(2100, 1, 1);
    EXPECT_THROW(Written(visit), base::except::OutOfRange_t);

    thr::Stack_t stack;
    GeocacheVisit_t popped;
    // The visit pushed has no second value, so Pop() must clear this one.
    popped.values[1] = 7.0;
    stack << visit;
    stack >> popped;
    EXPECT_EQ(popped, visit);
    EXPECT_TRUE(stack.empty());
}

TEST(GeocacheVisit, KnowsStashfieldByItsCode) {
    GeocacheVisit_t visit = cFull;
    EXPECT_TRUE(visit.IsStashfield());
    // The bare prefix, the wrong case, and the prefix in the wrong place.
    for (const wchar_t* code : {L"OX", L"ox1", L"AOX"}) {
        visit.cacheCode = code;
        EXPECT_FALSE(visit.IsStashfield()) << code;
    }
}

TEST(GeocacheNames, IgnoreCaseOnlyInSizes) {
    EXPECT_EQ(GeocacheContainerSizeForString(L"MiCro"), GeocacheSize_t{2});
    // The blank at the end is not trimmed, so the name matches nothing and becomes Other.
    EXPECT_EQ(GeocacheContainerSizeForString(L"small "), GeocacheSize_t{6});
    EXPECT_EQ(GeocacheTypeForString(L"Traditional Cache"), GeocacheType_t{7});
    EXPECT_EQ(GeocacheTypeForString(L"traditional cache"), GeocacheType_t{4});
    EXPECT_EQ(GeocacheContainerStringForSize(GeocacheSize_t{9}), L"other");
    EXPECT_EQ(GeocacheStringForType(GeocacheType_t{12}), L"Webcam Cache");
    // 13 is one past Webcam, the last type.
    EXPECT_EQ(GeocacheStringForType(GeocacheType_t{13}), L"Unknown Cache");
}
