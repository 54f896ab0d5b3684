/*
 * Derives capabilities from one kind of data that a device describes: its name, its files, their
 * direction and their format. A table says what each kind gives. The public CapabilitiesOf selects
 * the rows that fit the name, the version and the caller's known identifiers, and the overload for
 * a single row weighs the files; the results are united. Speech recognition and the formats of
 * supplemental maps are decided in code beside the table.
 */
#include "DXH/impl/data_type_capabilities.h"

#include <algorithm>

#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "GLO/text.h"

namespace dxh {

namespace {

using File_t = DataTypeFiles_t::File_t;
using Files_t = std::vector<File_t>;

const glo::WNoCaseEqualTo_t cSameText;

// What a kind of data lets a device do: when files go to it, when they come from it, and in any
// case. Some rows hold for files of one version.
struct CapabilityRow_t {
    // Compared with the description's name without regard to case, and also the key under which
    // the caller's known formats are looked up.
    const wchar_t* dataType;
    std::vector<Capability_t> to;
    std::vector<Capability_t> from;
    std::vector<Capability_t> always = {};
    // 0 lets the row hold for every version; any other value must match exactly, so a row for 2
    // does not hold for 3.
    int onlyVersion = 0;
};

// A kind of data may have several rows, and all that fit are united, so their order does not
// matter. gcFITActivities gives FitnessHistoryFrom in version 1, but FitActivitiesTo and
// FitActivitiesFrom in version 2.
const std::vector<CapabilityRow_t>& CapabilityRows() {
    using C = Capability_t;
    static const std::vector<CapabilityRow_t> rows = {
        {gcGPSData,
         {C::WaypointsTo, C::RoutesTo, C::TracksTo},
         {C::WaypointsFrom, C::RoutesFrom, C::TracksFrom},
         {C::LinkedPhotos}},
        {gcUserDataSync,
         {},
         {},
         {C::UserDataSync, C::WaypointsTo, C::RoutesTo, C::TracksTo, C::WaypointsFrom,
          C::RoutesFrom, C::TracksFrom}},
        {gcLinkedPhotos, {}, {}, {C::LinkedPhotos}},
        {gcGeotaggedPhotos, {C::GeotaggedPhotosTo}, {C::GeotaggedPhotosFrom}},
        {gcCustomPOI, {C::CustomPoiTo}, {}},
        {gcSupplementalMaps, {}, {C::MapsFrom}},  // to the device: see MapCapabilities
        {gcPreinstalledMaps, {C::PreprogrammedMapsTo}, {}},
        {gcNMaps, {C::SeveralMapImages}, {}, {}, 2},
        {gcSystemNMaps, {C::SeveralMapImages}, {}, {}, 2},
        {gcNamedTrails, {}, {}, {C::AdditionalMapFiles}, 2},
        {gcPointAddressing, {}, {}, {C::PointAddressing}, 2},
        {gcLaneAssist, {C::LaneAssistTo}, {C::LaneAssistFrom}},
        {gcPreinstalledLaneAssist, {C::PreprogrammedLaneAssistTo}, {}},
        {gcPreinstalledLaneAssistFull, {C::PreprogrammedLaneAssistTo}, {}, {}, 2},
        {gcPreinstalledLaneAssistPortrait, {C::PreprogrammedLaneAssistTo}, {}, {}, 2},
        {gcPreinstalledLaneAssistPortraitMedium, {C::PreprogrammedLaneAssistTo}, {}, {}, 2},
        {gcPreinstalledLaneAssistPortraitFull, {C::PreprogrammedLaneAssistTo}, {}, {}, 2},
        {gcPreinstalledLaneAssistTemplatePortrait, {C::PreprogrammedLaneAssistTo}, {}, {}, 2},
        {gcKmlOverlays, {C::KmlOverlaysTo}, {C::KmlOverlaysFrom}},
        {gcJnxOverlays, {C::JnxOverlaysTo}, {C::JnxOverlaysFrom}},
        {gcGeocacheVisitsTxt, {}, {C::GeocacheVisitsFrom}},
        {gcAdventureLogs, {}, {C::AdventureLogsFrom}},
        {gcSonarRecordings, {}, {C::SonarRecordingsFrom}, {}, 2},
        {gcFitnessData, {}, {C::FitnessHistoryFrom}},
        {gcFITActivities, {}, {C::FitnessHistoryFrom}, {}, 1},
        {gcFITLocations, {}, {C::FitnessHistoryFrom}, {}, 1},
        {gcFITActivities, {C::FitActivitiesTo}, {C::FitActivitiesFrom}, {}, 2},
        {gcFITCourses, {C::FitCoursesTo}, {C::FitCoursesFrom}, {}, 2},
        {gcFITLocations, {C::FitLocationsTo}, {C::FitLocationsFrom}, {}, 2},
    };
    return rows;
}

// A file that names no format does not match, whatever its direction.
bool TakesFormat(const Files_t& files, const wchar_t* format) {
    return std::ranges::any_of(files, [&](const File_t& file) {
        return file.goesToDevice && file.format && cSameText(*file.format, format);
    });
}

// gcIMG or gcIMGFormat2 gives plain and compressed maps, gcIMGFormat1 plain maps alone. If no file
// going to the device has one of these formats, the set stays empty.
Capabilities_t MapCapabilities(const Files_t& files) {
    Capabilities_t capabilities;
    if (TakesFormat(files, gcIMG) || TakesFormat(files, gcIMGFormat2)) {
        capabilities = {Capability_t::MapsTo, Capability_t::CompressedMapsTo};
    }
    if (TakesFormat(files, gcIMGFormat1)) {
        capabilities.insert(Capability_t::MapsTo);
    }
    return capabilities;
}

Capabilities_t CapabilitiesOf(const CapabilityRow_t& row, const Files_t& files,
                              const std::vector<std::wstring>& knownFormats) {
    Files_t known;
    std::ranges::copy_if(files, std::back_inserter(known), [&](const File_t& file) {
        // A file without a format passes as known; one with a format must have it in the caller's
        // list. With only A known, files in A and B leave just the one in A to decide the
        // directions below.
        return !file.format || std::ranges::count(knownFormats, *file.format) > 0;
    });
    // These do not depend on the files, so they are given even when no known file is left.
    Capabilities_t capabilities(row.always.begin(), row.always.end());
    if (std::ranges::any_of(known, &File_t::comesFromDevice)) {
        capabilities.insert(row.from.begin(), row.from.end());
    }
    if (std::ranges::any_of(known, &File_t::goesToDevice)) {
        capabilities.insert(row.to.begin(), row.to.end());
        // The view makes this a comparison of characters; two plain pointers would be compared by
        // address.
        if (std::wstring_view(row.dataType) == gcSupplementalMaps) {
            // Looks at all files, not just the known ones, so a map format counts even if the
            // caller's list lacks it. Still, some known file must go to the device to get this
            // far.
            capabilities.merge(MapCapabilities(files));
        }
    }
    return capabilities;
}

}  // namespace

Capabilities_t CapabilitiesOf(const DataTypeFiles_t& dataType, const KnownIdentifiers_t& known,
                              int version) {
    Capabilities_t capabilities;
    // Needs neither a row in the table nor an entry among the known identifiers.
    if (version == 2 && cSameText(dataType.name, gcASR)) {  // whatever its files are
        capabilities.insert(Capability_t::SpeechRecognition);
    }
    for (const CapabilityRow_t& row : CapabilityRows()) {
        const auto formats = known.find(row.dataType);
        const bool isOfVersion = row.onlyVersion == 0 || row.onlyVersion == version;
        // A kind of data that the caller does not know gives nothing, not even what its row grants
        // in any case. For gcFITCourses in version 2, with a known file that only comes from the
        // device, the row fits and adds FitCoursesFrom; in version 1 it is passed over.
        if (isOfVersion && formats != known.end() && cSameText(dataType.name, row.dataType)) {
            capabilities.merge(CapabilitiesOf(row, dataType.files, formats->second));
        }
    }
    return capabilities;
}

}  // namespace dxh
