/*
 * Checks the conversion in both directions, by constructor and by binary stream, with the values
 * that mean no time and both ends of the range.
 */
#include "GLO/gps_time.h"

#include <gtest/gtest.h>

#include "BIN/stringstream.h"
#include "base/except.h"

namespace {

using glo::GpsTime_t;
using glo::Optional_t;
using glo::Time_t;

// Sends the number through a stream as a device's data would come; the return converts GpsTime_t
// to the optional.
Optional_t<Time_t> TimeFrom(unsigned int stored) {
    bin::stringstream stream;
    stream << stored;
    GpsTime_t time;
    time.Read(stream);
    return time;
}

TEST(GpsTime, IsStoredAsSecondsSinceTheEpochOfDevices) {
    bin::stringstream stream;
    GpsTime_t(Time_t(2019, 3, 7, 14, 5, 9)).Write(stream);
    // 920901909 is 0x36E3D915, and its lowest byte is written first.
    EXPECT_EQ("\x15\xd9\xe3\x36", stream.str());
    EXPECT_EQ(920901909u, GpsTime_t(Time_t(2019, 3, 7, 14, 5, 9)).Seconds());
    EXPECT_EQ(Time_t(2019, 3, 7, 14, 5, 9), Optional_t<Time_t>(GpsTime_t(920901909)).GetValue());
    EXPECT_EQ(Time_t(1989, 12, 31, 0, 0, 1), TimeFrom(1).GetValue());
    // The highest count that still is a time.
    EXPECT_EQ(Time_t(2126, 2, 6, 6, 28, 14), TimeFrom(0xFFFFFFFE).GetValue());
}

TEST(GpsTime, ThreeValuesMeanNoTime) {
    for (const unsigned int stored : {0u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
        EXPECT_FALSE(TimeFrom(stored).IsKnown()) << stored;
    }
}

TEST(GpsTime, RefusesWhatDevicesCannotCount) {
    // One day before the epoch the difference is negative.
    EXPECT_THROW(GpsTime_t(Time_t(1989, 12, 30)), base::except::OutOfRange_t);
    EXPECT_THROW(GpsTime_t(Time_t(2126, 2, 7)), base::except::OutOfRange_t);
}

}  // namespace
