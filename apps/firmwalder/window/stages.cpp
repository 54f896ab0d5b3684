/*
 * Keeps a table that gives the pages of both panes and the window's size for a state, and looks a
 * state up in it. The rows hold pointers to the constants of the header, so nothing is copied or
 * freed.
 */
#include "firmwalder/window/stages.h"

#include <algorithm>
#include <iterator>

namespace app {

namespace {

using S = State_t;

// The first page is that of the system pane, the second that of the additional one. SystemAgain
// and SystemNewer share the first and differ in the second. The states of the additional software
// have null for the first, so the system pane keeps what the step before left there.
// State_t::Cancelled has no row on purpose of its meaning: the running operation sets the next
// state.
constexpr Stage_t cStages[] = {
    {S::DeviceGone, kStageSystemSoftwareNoDeviceSelected, kStageAdditionalSoftwareNoDeviceSelected,
     &gcSmall},
    {S::Scanning, kStageSystemSoftwareNoDeviceSelected, kStageAdditionalSoftwareNoDeviceSelected,
     &gcSmall},
    {S::CheckingSystem, kStageSystemSoftwareCheckingForUpdate, kStageAdditionalSoftwareBlankView,
     &gcSmall},
    {S::SystemCheckFailed, kStageSystemSoftwareCheckFailed, nullptr, nullptr},
    {S::SystemUnknown, kStageSystemSoftwareBlankView, nullptr, nullptr},
    {S::SystemCurrent, kStageSystemSoftwareFoundSameVersion, kStageAdditionalSoftwareBlankView,
     &gcSmall},
    {S::SystemAgain, kStageSystemSoftwareFoundNewUpdate, kStageAdditionalSoftwareBlankView,
     &gcMediumA},
    {S::SystemNewer, kStageSystemSoftwareFoundNewUpdate,
     kStageAdditionalSoftwareErrorSystemSoftwareRequiresUpdate, &gcMediumA},
    {S::DownloadingSystem, kStageSystemSoftwareDownloading, kStageAdditionalSoftwareBlankView,
     &gcSmall},
    {S::InstallingSystem, kStageSystemSoftwareInstalling, nullptr, nullptr},
    {S::SystemInstalledOnUnit, kStageSystemSoftwareFoundSameVersion, nullptr, &gcSmall},
    {S::SystemInstalledOnVolume, kStageSystemSoftwareUsbMassStorageInstallSuccess, nullptr,
     &gcSmall},
    {S::SystemDownloadFailed, kStageSystemSoftwareDownloadFailed, nullptr, nullptr},
    {S::SystemInstallFailed, kStageSystemSoftwareInstallFailed, nullptr, nullptr},
    {S::CheckingAdditional, nullptr, kStageAdditionalSoftwareCheckingForUpdate, &gcSmall},
    {S::AdditionalCheckCancelled, nullptr, kStageAdditionalSoftwareUpdatesCheckNow, nullptr},
    {S::NoAdditional, nullptr, kStageAdditionalSoftwareUpdatesNotFound, nullptr},
    {S::AdditionalFound, nullptr, kStageAdditionalSoftwareUpdatesAvailable, &gcMediumB},
    {S::InstallingAdditional, nullptr, kStageAdditionalSoftwareDownloadingAndInstalling, &gcSmall},
    {S::AdditionalResults, nullptr, kStageAdditionalSoftwareInstallResults, &gcMediumB},
    {S::AdditionalResultsEarly, nullptr, kStageAdditionalSoftwareInstallResults, &gcMediumB},
};

}  // namespace

// A state without a row gives null, so callers have to check. Otherwise the pointer leads into the
// table and stays valid as long as the program runs.
const Stage_t* FindStage(State_t state) {
    const auto stage = std::ranges::find(cStages, state, &Stage_t::state);
    return stage == std::end(cStages) ? nullptr : stage;
}

}  // namespace app
