#pragma once

namespace base::math {

// The same angle, from 0 to below a full turn.
double NormalizeRadians(const double& angle);

// The same angle, from 0 to 360 degrees, for angles from -360 to 720.
double NormalizeAngle(const double& angle);

}  // namespace base::math
