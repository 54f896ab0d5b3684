#include "firmwalder/usage_notes.h"

#include "DXH/kinds/brelko_xml_device.h"
#include "GLO/text.h"
#include "USG/analytics_collector.h"
#include "USG/usage_facade.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/usb_device.h"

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

void Note(const wchar_t* event, const std::wstring& information) {
    TSAppUsageDBManager::sharedInstance().createUsageHistory(event, information);
}

// A device without a name of its own is shown with its unit id.
std::wstring NameWithoutId(const BrelkoDevice& device) {
    return glo::StrReplaceOccurrences(device.deviceName(), dxh::NameWithUnitId({}, device.unitId()),
                                      L"");
}

std::wstring Description(const BrelkoDevice& device) {
    return NameWithoutId(device) + L"|" + device.partNumber() + L"|" + device.currentVersion();
}

}  // namespace

void Forbid() {
    struct Refusal_t : usg::AnalyticsPermissionIntf_t {
        bool AllowAppAnalytics() override { return false; }
    };
    static auto& refusal = *new Refusal_t;
    usg::AnalyticsCollector().SetPermission(refusal);
}

void NoteFound(const BrelkoDevice& device) {
    usg::DevicesInfoData_t record;
    const bool isUnit = dynamic_cast<const BrelkoUsbDevice*>(&device) != nullptr;
    const bool isVolume = dynamic_cast<const BrelkoMassStorageDevice*>(&device) != nullptr;
    if (isUnit || isVolume) {
        record.mDeviceId = usg::AnalyticsCollector_t::HashDeviceId(device.unitId());
    }
    record.mDeviceModel = NameWithoutId(device);
    record.mSoftwareVersion = device.currentVersion();
    const wchar_t* kind = isVolume ? L"BrelkoMassStorageDevice"
                          : isUnit ? L"BrelkoUsbDevice"
                                   : L"BrelkoInvalidMassStorageDevice";
    record.mDeviceInfo = std::wstring(kind);
    TSAppUsageDBManager::sharedInstance().saveDeviceInfoData(record);
}

void NoteFailure(const wchar_t* event, const BrelkoDevice& device) {
    Note(event, Description(device) + cStepFailed);
}

void NoteNoAnswer(const BrelkoDevice& device) {
    Note(cDeviceError, device.isDeviceAvailable() ? Description(device) : std::wstring());
}

void NoteSystemInstalled() {
    Note(cSystemSuccess, cSystemInstalled);
}

void NoteLostAfterInstallation() {
    Note(gcSystemFailure, cLostAfterInstallation);
}

void NoteOutcome(const BrelkoUpdate& update) {
    Note(update.isSuccessfullyUpdated() ? cAdditionalSuccess : gcAdditionalFailure,
         cAdditionalUpdate + update.name() + L"|" + update.partNumber() + L"|" + update.version());
}

}  // namespace app::usage
