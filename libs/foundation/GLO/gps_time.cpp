/*
 * Converts between Time_t and the stored count by subtracting or adding the seconds of the epoch,
 * and streams that count unchanged.
 */
#include "GLO/gps_time.h"

#include <limits>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "base/chrono.h"
#include "base/except.h"

namespace glo {

Time_t GpsEpoch() {
    return Time_t(static_cast<long>(base::chrono::gcGpsEpoch));
}

GpsTime_t::GpsTime_t(const Time_t& time) {
    const long seconds = time.Seconds() - GpsEpoch().Seconds();
    // Checked before the cast, which would turn a negative difference into a large count.
    if (seconds < 0 || seconds > std::numeric_limits<unsigned int>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    mSeconds = static_cast<unsigned int>(seconds);
}

GpsTime_t::operator Optional_t<Time_t>() const {
    // Without this check, 0 would come out as the epoch itself.
    if (mSeconds == 0 || mSeconds == 0x7FFFFFFF || mSeconds == 0xFFFFFFFF) {
        return {};
    }
    return Time_t(GpsEpoch().Seconds() + mSeconds);
}

bin::istream& GpsTime_t::Read(bin::istream& in) {
    return in >> mSeconds;
}

bin::ostream& GpsTime_t::Write(bin::ostream& out) const {
    return out << mSeconds;
}

}  // namespace glo
