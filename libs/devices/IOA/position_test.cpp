// The almanac and the position of a unit.
#include <gmock/gmock.h>

#include <cmath>

#include "GLO/gps_time.h"
#include "IOA/almanac.h"
#include "IOA/exception.h"
#include "IOA/pvt_data.h"
#include "IOL/exception.h"
#include "support/scripted_link.h"

namespace {

// The C++ type of each argument sets its width in the frame, so a float must not become a double
// here. The angles are in radians: a quarter of pi is 45 degrees north, minus half of pi is 90
// degrees west.
iol::Frame_t Position(unsigned short fix) {
    constexpr float cUnused = 0;
    return FrameOf(51, 100.5f, cUnused, cUnused, cUnused, fix, 43200.4, std::acos(-1) / 4,
                   -std::acos(-1) / 2, cUnused, cUnused, cUnused, -40.25f, short{18}, 7300);
}

}  // namespace

TEST(Almanac, TheUnitsDataTypeDecidesTheLayout) {
    // Types 501 and 551 are one byte longer than 500 and 550, and 550 and 551 begin with the
    // satellite. The leading 7 therefore lands in the satellite or in the low byte of the week. In
    // the last row 500 wins although 551 is listed first.
    const struct {
        ioa::Protocols_t::Entries_t entries;
        std::size_t size;
        bool hasSatellite;
    } cases[] = {
        {{{'D', 500}}, 42, false},
        {{{'D', 501}}, 43, false},
        {{{'D', 550}}, 43, true},
        {{{'D', 551}}, 44, true},
        {{{'D', 551}, {'D', 500}}, 42, false},
    };
    for (const auto& c : cases) {
        ioa::Protocols_t protocols;
        protocols.entries = c.entries;
        std::string bytes(c.size, '\0');
        bytes.front() = '\7';
        const ioa::AlmanacEntry_t entry(Frame(31, bytes), protocols);
        EXPECT_EQ(c.hasSatellite ? 7 : 0, entry.satellite);
        EXPECT_EQ(c.hasSatellite ? 0 : 7, entry.week);
        EXPECT_EQ(bytes, BytesOf(entry.ProduceFrame()));
        EXPECT_THROW(ioa::AlmanacEntry_t(Frame(31, bytes.substr(1)), protocols), iol::BadFrame_t);
    }
    EXPECT_THROW(ioa::AlmanacEntry_t(ioa::Protocols_t()), ioa::ProtocolNotSupportedException_t);
}

TEST(Almanac, WeeksStartAgain) {
    using Age_t = ioa::Almanac_t::Age_t;
    // Weeks count modulo 1024, so week 1 is two weeks after 1023. At a distance of exactly 512
    // both directions are equally long, and the higher number counts as newer; 513 ahead is 511
    // behind, thus older.
    const struct {
        short week;
        short other;
        Age_t age;
    } cases[] = {
        {5, 5, Age_t::Same},     {6, 5, Age_t::Newer},   {1023, 1, Age_t::Older},
        {1, 1023, Age_t::Newer}, {512, 0, Age_t::Newer}, {513, 0, Age_t::Older},
        {0, 512, Age_t::Older},  {0, 513, Age_t::Newer},
    };
    for (const auto& c : cases) {
        ioa::Almanac_t almanac;
        ioa::Almanac_t other;
        almanac[0].week = c.week;
        other[0].week = c.other;
        EXPECT_EQ(c.age, almanac.ComparedTo(other)) << c.week << " " << c.other;
    }
}

TEST(PvtData, WhereAndWhen) {
    ioa::PvtData_t position(1, 1);
    position.AcceptFrame(Position(3));
    EXPECT_NEAR(45, position.Position().LatDegrees(), 1e-7);
    EXPECT_NEAR(-90, position.Position().LonDegrees(), 1e-7);
    // The sum of 100.5 and -40.25.
    EXPECT_EQ(60.25, position.Alt());
    // 7300 days are 630720000 seconds. The time of 43200.4 seconds is added, the 18 leap seconds
    // are taken off, and the fraction is dropped.
    EXPECT_EQ(glo::GpsEpoch().Seconds() + 630763182, position.Time().Seconds());
    EXPECT_EQ(BytesOf(Position(3)), BytesOf(position.ProduceFrame()));

    // Fix 2 has a position but no altitude, and fix 1 counts as no fix.
    position.AcceptFrame(Position(2));
    EXPECT_TRUE(std::isnan(position.Alt()));
    position.AcceptFrame(Position(1));
    EXPECT_FALSE(position.HasFix());
    // Asking for a position without a fix ends the process, so callers must ask HasFix() first.
    EXPECT_DEATH(position.Position(), "");
}

TEST(PvtData, SomeUnitsReportTheirFixTooHigh) {
    constexpr int cBad = -1;
    const struct {
        unsigned short product;
        short version;
        unsigned short reported;
        // Up to version 210 of this product the fix is one too high: 6 means 5 and 1 means 0.
        // After the correction it must lie in 0 to 5, so 0 and 7 are bad there, while version 211
        // is taken as it is.
        int fix;
    } cases[] = {
        {9301, 210, 6, 5},    {9301, 210, 1, 0}, {9301, 210, 0, cBad},
        {9301, 210, 7, cBad}, {9301, 211, 5, 5}, {9301, 211, 6, cBad},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.version << " " << c.reported);
        ioa::PvtData_t position(c.product, c.version);
        if (c.fix == cBad) {
            EXPECT_THROW(position.AcceptFrame(Position(c.reported)), iol::BadFrame_t);
        } else {
            position.AcceptFrame(Position(c.reported));
            EXPECT_EQ(c.fix, position.fix);
        }
    }
}
