#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GEO/with_alt.h"
#include "UDB/overlays/jnx_overlay_data.h"
#include "UDB/overlays/kml_ground_overlay.h"

// Overlays as the file versions 1.00 to 1.43 knew them: one kind of record for both KML and raster
// overlays, and one for both their pictures. The present records and keys are made from these.
namespace udb {

struct OldGroundOverlayId_t {
    std::wstring text;
};

struct OldOverlayDataId_t {
    const Name_t& Name() const { return name; }

    Name_t name;
};

// With tile metadata it becomes a JnxTile_t, and without a KmlGroundOverlay_t.
struct OldGroundOverlay_t {
    using Text_t = glo::Optional_t<std::wstring>;
    using Number_t = glo::Optional_t<double>;

    struct LookAt_t {
        std::optional<geo::PositionWithAlt_t> position;
        Number_t heading, tilt, range;
    };

    struct LatLonBox_t {
        Number_t north, south, east, west, rotation;
    };

    struct TileMetadata_t {
        double layerScale = 0;
        std::uint32_t layerNumber = 0;
        std::uint16_t width = 0;
        std::uint16_t height = 0;
        std::wstring source;
        geo::BoxWithAlt_t box;
    };

    Text_t name;
    bool isVisible = true;
    glo::Optional_t<bool> isOpen;
    Text_t address;
    Text_t phoneNumber;
    Text_t snippet;
    Text_t description;
    std::optional<LookAt_t> lookAt;
    Text_t styleUrl;
    glo::Optional_t<std::uint32_t> color;
    glo::Optional_t<std::int32_t> drawOrder;
    glo::Optional_t<KmlGroundOverlay_t::Icon_t> icon;
    Number_t altitude;
    glo::Optional_t<KmlGroundOverlay_t::AltitudeMode_t> altitudeMode;
    std::optional<LatLonBox_t> latLonBox;
    std::wstring filePath;
    std::wstring imagePath;
    bool isRelative = false;
    bool isDownloadable = false;
    DownloadState_t downloadState = DownloadState_t::Pending;
    float imageWidth = 0;
    float imageHeight = 0;
    std::uint32_t imageFileSize = 0;
    geo::BoxWithAlt_t tileBox;
    geo::BoxWithAlt_t clipBox;
    std::optional<TileMetadata_t> tileMetadata;
};

// With raster metadata it becomes a JnxOverlayData_t, and without a KmlOverlayData_t.
struct OldOverlayData_t {
    struct RasterMetadata_t {
        JnxOverlayData_t::Texts_t texts;
        std::uint16_t number = 0;
        geo::BoxWithAlt_t box;
        JnxOverlayData_t::ProviderLayers_t providerLayers;
    };

    std::vector<OldGroundOverlayId_t> groundOverlayIds;
    geo::BoxWithAlt_t box;
    std::optional<RasterMetadata_t> rasterMetadata;
    std::wstring folderPath;
    std::uint32_t downloadableCount = 0;
    bool isReady = true;
    glo::Optional_t<glo::Time_t> time;
};

}  // namespace udb
