#include "DXH/description/known_identifiers.h"

#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"

namespace dxh {

KnownIdentifiers_t KnownIdentifiers() {
    using Formats_t = std::vector<std::wstring>;
    const Formats_t userData{gcGPX, gcADM};
    const Formats_t maps{gcIMG, gcIMGFormat1, gcIMGFormat2};
    const Formats_t navigationMaps{gcIMG};
    const Formats_t laneAssist{gcJCV};
    const Formats_t fit{gcFIT};
    return {
        {gcGPSData, userData},
        {gcUserDataSync, userData},
        {gcLinkedPhotos, userData},
        {gcGeotaggedPhotos, {gcJPG}},
        {gcSupplementalMaps, maps},
        {gcPreinstalledMaps, maps},
        {gcCustomPOI, {gcQPI}},
        {gcLaneAssist, laneAssist},
        {gcPreinstalledLaneAssist, laneAssist},
        {gcPreinstalledLaneAssistMedium, laneAssist},  // the same name as the one before
        {gcPreinstalledLaneAssistFull, laneAssist},
        {gcPreinstalledLaneAssistPortrait, laneAssist},
        {gcPreinstalledLaneAssistPortraitMedium, laneAssist},
        {gcPreinstalledLaneAssistPortraitFull, laneAssist},
        {gcPreinstalledLaneAssistTemplatePortrait, laneAssist},
        {gcFitnessData, {gcSDX}},
        {gcFITLocations, fit},
        {gcFITActivities, fit},
        {gcSonarRecordings, {gcRSD}},
        {gcKmlOverlays, {gcKML}},
        {gcJnxOverlays, {gcJNX, gcJNX4}},
        {gcGeocacheVisitsTxt, {gcGCVTXT}},
        {gcAdventureLogs, {gcXML}},
        {gcAdventures, {gcADV}},
        {gcNMaps, navigationMaps},
        {gcSystemNMaps, navigationMaps},
        {gcNamedTrails, {gcNTRL}},
        {gcPointAddressing, {gcAPT}},
    };
}

}  // namespace dxh
