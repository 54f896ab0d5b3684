/*
 * Brings angles in radians or degrees into one full turn.
 */
#include "base/angle.h"

#include <cmath>

#include "base/math.h"

namespace base::math {

double NormalizeRadians(const double& angle) {
    // fmod keeps the sign of the angle, so a negative rest needs one more turn.
    const double rest = std::fmod(angle, gcTwoPi);
    return rest < 0 ? rest + gcTwoPi : rest;
}

double NormalizeAngle(const double& angle) {
    // 370 gives |360 - 370| = 10, and -90 gives |360 - 90| = 270.
    return angle >= 0 && angle <= 360 ? angle : std::abs(360 - std::abs(angle));
}

}  // namespace base::math
