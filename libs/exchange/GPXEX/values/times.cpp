/*
 * Converts points in time and time spans between the suite's types and the XML Schema types.
 * Points in time go by way of UTC and seconds since 1970, spans by way of plain seconds.
 */
#include "GPXEX/values/times.h"

#include <chrono>
#include <cmath>
#include <limits>

namespace gpxex {

namespace {

constexpr long cMinute = 60;
constexpr long cHour = 60 * cMinute;
constexpr long cDay = 24 * cHour;
// The longest span whose days still fit the unsigned int that TakeUnits returns.
constexpr double cLongestSpan = double{cDay} * std::numeric_limits<unsigned int>::max();
constexpr int cLastYear = 9999;
constexpr long cLastSecond = 253402300799;  // of that year
constexpr int cFirstYearOfTm = 1900;

// Takes the whole units out of the seconds.
unsigned int TakeUnits(double& seconds, long unit) {
    const double rest = std::fmod(seconds, unit);
    // Rounded before the cast, which would otherwise cut a quotient just below a whole number down
    // by one.
    const double units = std::round((seconds - rest) / unit);
    seconds = rest;
    return static_cast<unsigned int>(units);
}

}  // namespace

xml_schema::date_time DateTimeOf(const glo::Time_t& time) {
    const std::tm utc = time.Utc();
    return xml_schema::date_time(utc.tm_year + cFirstYearOfTm, utc.tm_mon + 1, utc.tm_mday,
                                 utc.tm_hour, utc.tm_min, utc.tm_sec, 0, 0);
}

glo::Optional_t<glo::Time_t> TimeOf(const xml_schema::date_time& time) {
    using namespace std::chrono;
    // Checked before the date is built, as std::chrono::year holds only a limited range.
    if (time.year() < 1 || time.year() > cLastYear) {
        return {};
    }
    const sys_days date = year(time.year()) / month(time.month()) / day(time.day());
    const long zone =
        time.zone_present() ? time.zone_hours() * cHour + time.zone_minutes() * cMinute : 0;
    // The zone is subtracted to reach UTC: 12:00 at +02:00 is 10:00.
    const long since1970 = date.time_since_epoch().count() * cDay + time.hours() * cHour +
                           time.minutes() * cMinute + static_cast<long>(time.seconds()) - zone;
    // The zone can push a time over either limit: 1970-01-01 00:00 at +01:00 gives -3600.
    if (since1970 < 0 || since1970 > cLastSecond) {
        return {};
    }
    return glo::Time_t(since1970);
}

xml_schema::duration DurationOf(const glo::TimeSpan_t& span) {
    double seconds = std::fmin(std::abs(span.Seconds()), cLongestSpan);
    // From the largest unit down, each call leaving the rest to the next: 90061.5 seconds become 1
    // day, 1 hour, 1 minute and 1.5 seconds.
    const unsigned int days = TakeUnits(seconds, cDay);
    const unsigned int hours = TakeUnits(seconds, cHour);
    const unsigned int minutes = TakeUnits(seconds, cMinute);
    return {span.Seconds() < 0, 0, 0, days, hours, minutes, seconds};
}

glo::TimeSpan_t SpanOf(const xml_schema::duration& duration) {
    const long whole =
        duration.days() * cDay + duration.hours() * cHour + duration.minutes() * cMinute;
    const glo::TimeSpan_t span(static_cast<double>(whole) + duration.seconds());
    return duration.negative() ? -span : span;
}

}  // namespace gpxex
