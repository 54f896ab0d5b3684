#pragma once

// How device description files name kinds of data, and the directions in which they go. They are
// compared without regard to letter case.
namespace dxh {

inline constexpr wchar_t gcCustomPOI[] = L"CustomPOI";
inline constexpr wchar_t gcGPSData[] = L"GPSData";
inline constexpr wchar_t gcUserDataSync[] = L"UserDataSync";
inline constexpr wchar_t gcLinkedPhotos[] = L"LinkedPhotos";
inline constexpr wchar_t gcGeotaggedPhotos[] = L"GeotaggedPhotos";
inline constexpr wchar_t gcInputToUnit[] = L"InputToUnit";
inline constexpr wchar_t gcInputOutput[] = L"InputOutput";
inline constexpr wchar_t gcOutputFromUnit[] = L"OutputFromUnit";
inline constexpr wchar_t gcSupplementalMaps[] = L"SupplementalMaps";
inline constexpr wchar_t gcPreinstalledMaps[] = L"PreProgrammedMaps";
inline constexpr wchar_t gcBuiltinMaps[] = L"BuiltInMaps";
inline constexpr wchar_t gcASR[] = L"ASR";
inline constexpr wchar_t gcFitnessData[] = L"FitnessHistory";
inline constexpr wchar_t gcLaneAssist[] = L"LaneAssist";
inline constexpr wchar_t gcPreinstalledLaneAssist[] = L"PreProgrammedLaneAssist";
inline constexpr wchar_t gcPreinstalledLaneAssistMedium[] = L"PreProgrammedLaneAssist";
inline constexpr wchar_t gcPreinstalledLaneAssistFull[] = L"PreProgrammedLaneAssistFull";
inline constexpr wchar_t gcPreinstalledLaneAssistPortrait[] = L"PreProgrammedLaneAssistPortrait";
inline constexpr wchar_t gcPreinstalledLaneAssistPortraitMedium[] =
    L"PreProgrammedLaneAssistPortraitMedium";
inline constexpr wchar_t gcPreinstalledLaneAssistPortraitFull[] =
    L"PreProgrammedLaneAssistPortraitFull";
inline constexpr wchar_t gcPreinstalledLaneAssistTemplatePortrait[] =
    L"PreProgrammedLaneAssistTemplatePortrait";
inline constexpr wchar_t gcKmlOverlays[] = L"CustomMaps";
inline constexpr wchar_t gcJnxOverlays[] = L"Skyquilt";
inline constexpr wchar_t gcBaseMaps[] = L"BaseMaps";
inline constexpr wchar_t gcGeocacheVisitsTxt[] = L"geocache_visits";
inline constexpr wchar_t gcFITLocations[] = L"FIT_TYPE_8";
inline constexpr wchar_t gcFITActivities[] = L"FIT_TYPE_4";
inline constexpr wchar_t gcFITCourses[] = L"FIT_TYPE_6";
inline constexpr wchar_t gcAdventures[] = L"Adventure";
inline constexpr wchar_t gcUIStats[] = L"UIStats";
inline constexpr wchar_t gcLBA[] = L"LBA";
inline constexpr wchar_t gcFCDProbes[] = L"FCDProbes";
inline constexpr wchar_t gcPOIFeedback[] = L"POIFeedback";
inline constexpr wchar_t gcErrorShutdownReports[] = L"ErrorShutdownReports";
inline constexpr wchar_t gcSpeedCorrections[] = L"SpeedCorrections";
inline constexpr wchar_t gcNMaps[] = L"NMaps";
inline constexpr wchar_t gcSystemNMaps[] = L"SystemNMaps";
inline constexpr wchar_t gcNamedTrails[] = L"NamedTrails";
inline constexpr wchar_t gcSupplementalMaps1[] = L"SupplementalMaps1";
inline constexpr wchar_t gcAdventureLogs[] = L"Adventure_Logs";
inline constexpr wchar_t gcSonarRecordings[] = L"SonarRecordings";
inline constexpr wchar_t gcPointAddressing[] = L"External Point Addressing";

}  // namespace dxh
