#include "DOC/optional.h"

#include <cstdint>
#include <limits>

#include "WIN/system_info.h"

namespace doc {

Output_t& operator<<(Output_t& out, const glo::Optional_t<glo::Time_t>& time) {
    if (!time.GreaterThan(glo::Time_t(std::numeric_limits<std::int32_t>::max()))) {
        return operator<< <glo::Time_t>(out, time);
    }
    win::Log(L"A time after January 2038 is stored as unknown: " + time.GetValue().StrUtc());
    return operator<< <glo::Time_t>(out, glo::Optional_t<glo::Time_t>());
}

void OutputUnknownOptional(Output_t& out) {
    base::Assert(!out.HasFillers());
    out << false;
}

}  // namespace doc
