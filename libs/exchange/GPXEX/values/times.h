#pragma once

#include "GLO/optional.h"
#include "GLO/time.h"
#include "GPXEX/bindings/xml_schema.h"

// Converts between the suite's times and those of the bindings.
namespace gpxex {

xml_schema::date_time DateTimeOf(const glo::Time_t& time);  // in UTC
// A time without a zone is in UTC. Fractions of a second are dropped. None before 1970 or after
// 9999: programs write such times, as the year 1, where they have none.
glo::Optional_t<glo::Time_t> TimeOf(const xml_schema::date_time& time);

xml_schema::duration DurationOf(const glo::TimeSpan_t& span);  // in days and smaller units
// Years and months have no fixed length and count nothing.
glo::TimeSpan_t SpanOf(const xml_schema::duration& duration);

}  // namespace gpxex
