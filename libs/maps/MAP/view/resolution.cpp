/*
 * Turns the scale of a view into the resolution to ask the maps with, into the size of track
 * points, and into a notice when the maps fall short. The resolution functions share one formula
 * and differ in the detail level they give it; the notice compares their result with the best that
 * the shown maps have.
 */
#include "MAP/view/resolution.h"

#include <algorithm>
#include <cmath>

#include "GEO/semicircle.h"
#include "MAP/settings/display_settings.h"
#include "base/resource.h"

namespace map {
namespace {

constexpr base::string::TextTable_t Text("map");

// Each doubling of the scale costs one bit, and each detail level adds about 0.58. A scale of 100
// gives 31 - 6.64 = 24.36, rounded up to 25; at level 4 it is 26.70, so 27. A scale of 0 makes the
// logarithm minus infinity and ends at 32.
std::uint8_t ResolutionFor(double scale, int detailLevel) {
    constexpr double cAtScale1 = 31;
    constexpr double cHighest = 32;
    static const double cDetailStep = std::log2(1.5);
    const double resolution = cAtScale1 - std::log2(scale) + detailLevel * cDetailStep;
    // No number is not above 0 either.
    return resolution > 0 ? static_cast<std::uint8_t>(std::ceil(std::min(resolution, cHighest)))
                          : 0;
}

}  // namespace

std::uint8_t CalculateResolution(double scale) {
    return ResolutionFor(scale, DisplaySettings().DetailLevel());
}

std::uint8_t CalculateResolution(const GeoProjectorIntf_t& projector) {
    return CalculateResolution(projector.MapScale());
}

std::uint8_t CalculateRawResolution(const GeoProjectorIntf_t& projector) {
    return ResolutionFor(projector.MapScale(), 0);
}

float MaxPointDiameterForLineWidth(float width) {
    constexpr float cWideLine = 5;
    return width > cWideLine ? 3 : 2;
}

float DrawnPointDiameter(double scale, float maximum) {
    constexpr double cGround = 100;  // metres
    // A scale of 0 has no diameter to divide out; the 0 set here becomes one pixel below.
    const double diameter = scale != 0 ? cGround / (scale * geo::gcMetersPerSemicircle) : 0;
    return std::min(diameter != 0 ? static_cast<float>(diameter) : 1, maximum);
}

// The first reason that applies wins, and isShown is true exactly when there is a text for it.
std::wstring ScaleNotationText(const GeoProjectorIntf_t& projector, const ScaleInfoIntf_t& maps,
                               bool& isShown) {
    isShown = maps.MayNeedNotice();
    if (!isShown) {
        return {};
    }
    if (maps.ShowsOnlyBaseMap()) {
        return Text("IDS_MAP_288");
    }
    const DisplaySettings_t& settings = DisplaySettings();
    // Either setting is enough to have detailed maps.
    if (!settings.DetailedMaps() && !settings.AlwaysDetailedMaps()) {
        return Text("IDS_MAP_670");
    }
    // Whoever asks for more detail than usual is not told that there is none.
    const std::uint8_t wanted = settings.DetailLevel() > 0 ? CalculateRawResolution(projector)
                                                           : CalculateResolution(projector);
    // One bit short is tolerated: with 25 wanted, maps of 24 pass and maps of 23 bring the notice.
    isShown = maps.HighestResolution() + 1 < wanted;
    return isShown ? Text("IDS_MAP_36") : L"";
}

}  // namespace map
