#pragma once

#include <cmath>
#include <optional>

#include "GLO/optional.h"
#include "GLO/time.h"
#include "GLO/time_span.h"

namespace udb {

inline constexpr double gcSameMoment = 0.0001;  // seconds

// A span that is unknown or no number counts as 0.
inline double SecondsOf(const glo::Optional_t<glo::TimeSpan_t>& span) {
    return span.IsKnown() && !std::isnan(span.GetValue().Seconds()) ? span.GetValue().Seconds() : 0;
}

// Negative when the second is the earlier one.
inline std::optional<double> SecondsBetween(const glo::Optional_t<glo::Time_t>& from,
                                            const glo::Optional_t<glo::Time_t>& to) {
    if (!from.IsKnown() || !to.IsKnown()) {
        return std::nullopt;
    }
    return static_cast<double>(to.GetValue().Seconds() - from.GetValue().Seconds());
}

}  // namespace udb
