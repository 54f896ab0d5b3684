/*
 * Writes times that may be unknown as 32-bit seconds, and unknown values whose type the caller
 * can't write.
 */
#include "DOC/optional.h"

#include <cstdint>
#include <limits>

#include "WIN/system_info.h"

namespace doc {

Output_t& operator<<(Output_t& out, const glo::Optional_t<glo::Time_t>& time) {
    using Seconds_t = glo::Optional_t<std::int32_t>;  // its filler is 0; a new time would be now
    // A time of exactly 2147483647 seconds is still stored; one second more would not fit the cast
    // below.
    if (time.GreaterThan(glo::Time_t(std::numeric_limits<std::int32_t>::max()))) {
        win::Log(L"A time after January 2038 is stored as unknown: " + time.GetValue().StrUtc());
        return out << Seconds_t();
    }
    return out << (time.IsKnown() ? Seconds_t(static_cast<std::int32_t>(time.GetValue().Seconds()))
                                  : Seconds_t());
}

void OutputUnknownOptional(Output_t& out) {
    base::Assert(!out.HasFillers());
    out << false;
}

}  // namespace doc
