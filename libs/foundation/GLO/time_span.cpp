/*
 * Words a span as hours and minutes, minutes alone, or seconds. The span is split into a clock,
 * leftover seconds may then round up the minutes, and the unit is picked last, so that 3570
 * seconds read as an hour and not as 60 minutes.
 */
#include "GLO/time_span.h"

#include <algorithm>
#include <limits>

#include "WIN/resource.h"

namespace glo {

namespace {

struct Clock_t {
    unsigned int hours;
    unsigned int minutes;
    unsigned int seconds;
};

// Adds a minute, which may fill the hour.
void NextMinute(Clock_t& clock) {
    if (++clock.minutes == 60) {
        ++clock.hours;
        clock.minutes = 0;
    }
}

Clock_t ClockFrom(double seconds) {
    constexpr double cLongest = std::numeric_limits<unsigned int>::max();
    // Converting a double outside the target's range is undefined, so it is clamped first. NaN
    // fails the comparison and becomes 0, as negative spans do. Fractions are cut off.
    const auto total = static_cast<unsigned int>(seconds > 0 ? std::min(seconds, cLongest) : 0);
    return {total / 3600, total % 3600 / 60, total % 60};
}

std::wstring Text(const Clock_t& clock, bool isEstimate) {
    if (clock.hours != 0) {
        return win::ResourceString(L"glo", isEstimate ? L"IDS_GLO_3" : L"IDS_GLO_6", __FILE__,
                                   __LINE__, clock.hours, clock.minutes);
    }
    if (clock.minutes != 0) {
        return win::ResourceString(L"glo", isEstimate ? L"IDS_GLO_4" : L"IDS_GLO_7", __FILE__,
                                   __LINE__, clock.minutes);
    }
    return win::ResourceString(L"glo", isEstimate ? L"IDS_GLO_5" : L"IDS_GLO_8", __FILE__, __LINE__,
                               clock.seconds);
}

}  // namespace

std::wstring TimeSpan_t::Duration(bool isEstimate) const {
    Clock_t clock = ClockFrom(mSeconds);
    // The seconds stay set, but Text does not reach them once a minute was added: 29 gives "1
    // min".
    if (clock.seconds != 0) {
        NextMinute(clock);
    }
    return Text(clock, isEstimate);
}

std::wstring TimeSpan_t::DurationWithRounding(bool isEstimate) const {
    Clock_t clock = ClockFrom(mSeconds);
    if (clock.seconds >= 30) {
        NextMinute(clock);
    }
    return Text(clock, isEstimate);
}

}  // namespace glo
