#pragma once

// The pages of the window's two panes, and the states that choose them. A page's name is also that
// of its widget.
namespace app {

inline constexpr char kStageSystemSoftwareNoDeviceSelected[] =
    "StageSystemSoftwareNoDeviceSelected";
inline constexpr char kStageSystemSoftwareCheckingForUpdate[] =
    "StageSystemSoftwareCheckingForUpdate";
inline constexpr char kStageSystemSoftwareFoundSameVersion[] =
    "StageSystemSoftwareFoundSameVersion";
inline constexpr char kStageSystemSoftwareFoundNewUpdate[] = "StageSystemSoftwareFoundNewUpdate";
inline constexpr char kStageSystemSoftwareDownloading[] = "StageSystemSoftwareDownloading";
inline constexpr char kStageSystemSoftwareInstalling[] = "StageSystemSoftwareInstalling";
inline constexpr char kStageSystemSoftwareDownloadFailed[] = "StageSystemSoftwareDownloadFailed";
inline constexpr char kStageSystemSoftwareInstallFailed[] = "StageSystemSoftwareInstallFailed";
inline constexpr char kStageSystemSoftwareCheckFailed[] = "StageSystemSoftwareCheckFailed";
inline constexpr char kStageSystemSoftwareUsbMassStorageInstallSuccess[] =
    "StageSystemSoftwareUsbMassStorageInstallSuccess";
inline constexpr char kStageSystemSoftwareBlankView[] = "StageSystemSoftwareBlankView";

inline constexpr char kStageAdditionalSoftwareNoDeviceSelected[] =
    "StageAdditionalSoftwareNoDeviceSelected";
inline constexpr char kStageAdditionalSoftwareErrorSystemSoftwareRequiresUpdate[] =
    "StageAdditionalSoftwareErrorSystemSoftwareRequiresUpdate";
inline constexpr char kStageAdditionalSoftwareCheckingForUpdate[] =
    "StageAdditionalSoftwareCheckingForUpdate";
inline constexpr char kStageAdditionalSoftwareUpdatesAvailable[] =
    "StageAdditionalSoftwareUpdatesAvailable";
inline constexpr char kStageAdditionalSoftwareDownloadingAndInstalling[] =
    "StageAdditionalSoftwareDownloadingAndInstalling";
inline constexpr char kStageAdditionalSoftwareInstallResults[] =
    "StageAdditionalSoftwareInstallResults";
inline constexpr char kStageAdditionalSoftwareUpdatesNotFound[] =
    "StageAdditionalSoftwareUpdatesNotFound";
inline constexpr char kStageAdditionalSoftwareUpdatesCheckNow[] =
    "StageAdditionalSoftwareUpdatesCheckNow";
inline constexpr char kStageAdditionalSoftwareBlankView[] = "StageAdditionalSoftwareBlankView";

// What the window shows. The numbers in between have no page of their own.
enum class State_t : int {
    DeviceGone = 0,
    Scanning = 4,
    CheckingSystem = 5,
    SystemCheckFailed = 6,
    SystemUnknown = 7,
    SystemCurrent = 8,
    SystemAgain = 9,
    SystemNewer = 10,
    DownloadingSystem = 11,
    InstallingSystem = 12,
    SystemInstalledOnUnit = 13,
    SystemInstalledOnVolume = 14,
    SystemDownloadFailed = 15,
    SystemInstallFailed = 16,
    CheckingAdditional = 17,
    AdditionalCheckCancelled = 18,
    NoAdditional = 19,
    AdditionalFound = 20,
    InstallingAdditional = 21,
    AdditionalResults = 22,
    AdditionalResultsEarly = 23,  // after a cancel, a full device or a damaged file
    Cancelled = 26,               // the running operation will choose the next one
};

// Heights in pixels, for text of the normal size.
struct WindowSize_t {
    int systemView;
    int additionsView;
    int window;
};
inline constexpr WindowSize_t gcSmall{140, 140, 360};
inline constexpr WindowSize_t gcMediumA{280, 140, 500};
inline constexpr WindowSize_t gcMediumB{140, 360, 580};
inline constexpr WindowSize_t gcLarge{280, 360, 720};

// A null pointer leaves the page or the size as it is.
struct Stage_t {
    State_t state;
    const char* systemPage;
    const char* additionalPage;
    const WindowSize_t* size;
};
const Stage_t* FindStage(State_t state);  // null for a state that changes nothing

}  // namespace app
