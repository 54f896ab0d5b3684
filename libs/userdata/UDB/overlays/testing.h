/*
 * Makes overlays and their keys from the few values a test cares about, and leaves the rest empty
 * or at plain defaults. KmlOverlay works out its box from the ground overlays it gets, so the two
 * always agree.
 */
#pragma once

#include <string>

#include "UDB/overlays/jnx_overlay_data.h"
#include "UDB/overlays/kml_overlay_data.h"

// Small overlays for tests.
namespace udb::testing {

inline KmlOverlayDataId_t Kml(const std::wstring& name) {
    return KmlOverlayDataId_t(Name_t(name));
}
inline JnxOverlayDataId_t Raster(const std::wstring& name) {
    return JnxOverlayDataId_t(Name_t(name));
}

// Takes north, south, east, west, but the box wants its north-east corner first and then the
// south-west one.
inline geo::Box_t BoxOfDegrees(double north, double south, double east, double west) {
    return {geo::Position_t::FromDegrees(north, east), geo::Position_t::FromDegrees(south, west)};
}

inline KmlGroundOverlay_t GroundOverlay(const DegreesBox_t& area = {47, 46, 8, 7, {}},
                                        const std::wstring& filePath = {},
                                        const std::wstring& imagePath = {}) {
    // Built in two steps: an overlay with nothing but its area, then one that adds the paths to
    // it.
    return {KmlGroundOverlay_t({}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, area), filePath,
            imagePath};
}

inline KmlOverlayData_t KmlOverlay(const KmlGroundOverlays_t& groundOverlays,
                                   const std::wstring& folder = {}) {
    geo::Box_t box;
    for (const auto& [id, groundOverlay] : groundOverlays) {
        // Starts from an empty box, which is also the result without ground overlays. Each of them
        // needs a LatLonBox.
        box = box.Union(groundOverlay.LatLonBox().GetValue().box);
    }
    return {{groundOverlays.begin(), groundOverlays.end()}, box, folder};
}

inline JnxOverlayData_t RasterOverlay(const std::wstring& path, const std::wstring& firstText = {},
                                      const geo::Box_t& box = BoxOfDegrees(47, 46, 8, 7)) {
    // The three zeros in a row are the tiles asked for, completed and failed.
    return {path,  firstText, {}, {}, {}, 0, box, {}, JnxSubscriptionType_t::Default,
            false, 0,         0,  0,  30};
}

}  // namespace udb::testing
