#pragma once

#include "GLO/optional.h"
#include "GLO/time.h"

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace glo {

// 1989-12-31 00:00:00 UTC, from which devices count.
Time_t GpsEpoch();

// A point in time as devices store it: seconds since their epoch, in 32 bits. 0, 0x7FFFFFFF and
// 0xFFFFFFFF mean that there is no time.
class GpsTime_t {
public:
    GpsTime_t() = default;  // no time
    // Throws base::except::OutOfRange_t for times that 32 bits cannot count.
    explicit GpsTime_t(const Time_t& time);
    explicit GpsTime_t(unsigned int seconds) : mSeconds(seconds) {}

    unsigned int Seconds() const { return mSeconds; }  // the number as it is stored
    operator Optional_t<Time_t>() const;

    bin::istream& Read(bin::istream& in);
    bin::ostream& Write(bin::ostream& out) const;

private:
    unsigned int mSeconds = 0;
};

}  // namespace glo
