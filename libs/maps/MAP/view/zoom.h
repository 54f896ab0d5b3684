#pragma once

namespace map {

// How much wider or smaller things are drawn than at the reference scale, where the factor is
// `base`. Scales are in semicircles a pixel.
float CalculateZoomMultiplier(double scale, double base, double maximum, double minimum,
                              double referenceScale);

}  // namespace map
