/*
 * Applies a bound only when it is given; with crossed bounds such as 10 and 3, the value 5 gives
 * 10.
 */
#include "base/math.h"

namespace base::math {

double AdjustToRange(double value, const containers::optional<double>& minimum,
                     const containers::optional<double>& maximum) {
    if (minimum && value < *minimum) {
        return *minimum;
    }
    return maximum && value > *maximum ? *maximum : value;
}

}  // namespace base::math
