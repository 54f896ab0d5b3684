/*
 * Turns what happens to devices and updates into records for the usage database. The texts are put
 * together on the calling thread, and a single worker then writes the records, so callers do not
 * wait for the database. AfterNotes uses the same worker, which lets a caller learn when the
 * earlier notes are through.
 */
#include "firmwalder/usage_notes.h"

#include "USG/analytics_collector.h"
#include "USG/usage_facade.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/usb_device.h"
#include "firmwalder/worker.h"

namespace app::usage {

namespace {

constexpr wchar_t cDeviceError[] = L"fw_device_communication_error";
constexpr wchar_t cSystemSuccess[] = L"fw_sys_update_success";
constexpr wchar_t cAdditionalSuccess[] = L"fw_additional_update_success";

// The codes by which the maker sorts the information of events.
constexpr wchar_t cStepFailed[] = L"|LSUF";
constexpr wchar_t cLostAfterInstallation[] = L"ISUF";
constexpr wchar_t cSystemInstalled[] = L"SUS";
constexpr wchar_t cAdditionalUpdate[] = L"AU:";

// Never destroyed, so notes can still be handed over while the program is ending.
Worker_t& Writer() {
    static auto& writer = *new Worker_t;
    return writer;
}

void Note(const wchar_t* event, const std::wstring& information) {
    // The record is built before the worker gets to it, so its time belongs to the call and not to
    // the writing.
    Writer().Run([record = usg::UsageHistoryData_t(event, glo::Time_t(), information)]() mutable {
        TSAppUsageDBManager::sharedInstance().createUsageHistoryData(record);
    });
}

// A device with a damaged description tells no more than its part number.
std::wstring Model(const BrelkoDevice& device) {
    const std::wstring model = device.modelDescription();
    return model.empty() ? device.partNumber() : model;
}

std::wstring Description(const BrelkoDevice& device) {
    // Without a model the part number stands twice: part P with version 2.05 gives "P|P|2.05".
    return Model(device) + L"|" + device.partNumber() + L"|" + device.currentVersion();
}

}  // namespace

void Forbid() {
    struct Refusal_t : usg::AnalyticsPermissionIntf_t {
        bool AllowAppAnalytics() override { return false; }
    };
    // Must outlive each later question for permission, so it is never destroyed.
    static auto& refusal = *new Refusal_t;
    usg::AnalyticsCollector().SetPermission(refusal);
}

void NoteFound(const BrelkoDevice& device) {
    usg::DevicesInfoData_t record;
    const bool isUnit = dynamic_cast<const BrelkoUsbDevice*>(&device) != nullptr;
    const bool isVolume = dynamic_cast<const BrelkoMassStorageDevice*>(&device) != nullptr;
    // Other kinds of device leave the id unset.
    if (isUnit || isVolume) {
        record.mDeviceId = usg::AnalyticsCollector_t::HashDeviceId(device.unitId());
    }
    record.mDeviceModel = Model(device);
    record.mSoftwareVersion = device.currentVersion();
    const wchar_t* kind = isVolume ? L"BrelkoMassStorageDevice"
                          : isUnit ? L"BrelkoUsbDevice"
                                   : L"BrelkoInvalidMassStorageDevice";
    record.mDeviceInfo = std::wstring(kind);
    // The record is copied into the step, which never touches the device: that may be gone by the
    // time the worker runs.
    Writer().Run(
        [record]() mutable { TSAppUsageDBManager::sharedInstance().saveDeviceInfoData(record); });
}

void NoteFailure(const wchar_t* event, const BrelkoDevice& device) {
    // The code brings its own bar, as in "P|P|2.05|LSUF".
    Note(event, Description(device) + cStepFailed);
}

void NoteNoAnswer(const BrelkoDevice& device) {
    Note(cDeviceError, Description(device));
}

void NoteNoAnswer() {
    Note(cDeviceError, {});
}

void NoteSystemInstalled() {
    Note(cSystemSuccess, cSystemInstalled);
}

void NoteLostAfterInstallation() {
    Note(gcSystemFailure, cLostAfterInstallation);
}

void NoteOutcome(const BrelkoUpdate& update) {
    // An update that was never tried counts as a failure here. The text looks like
    // "AU:Voice|006-D1111-00|2.05".
    Note(update.isSuccessfullyUpdated() ? cAdditionalSuccess : gcAdditionalFailure,
         cAdditionalUpdate + update.name() + L"|" + update.partNumber() + L"|" + update.version());
}

std::future<void> AfterNotes(std::function<void()> step) {
    // A promise can't be copied, so this function and the queued step share it. It is fulfilled
    // after the step has returned.
    const auto isDone = std::make_shared<std::promise<void>>();
    Writer().Run([step = std::move(step), isDone] {
        step();
        isDone->set_value();
    });
    return isDone->get_future();
}

}  // namespace app::usage
