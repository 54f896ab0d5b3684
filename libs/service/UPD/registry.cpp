/*
 * Keeps the update state in the settings: when updates were last looked for, which device has an
 * installation that did not finish, and which updates wait on a volume. What belongs to a device
 * lies under a key named by its unit id, with further keys below it for the places on its volume.
 * A missing value carries meaning: no last check means that one is due, no mark means no
 * unfinished update, and an incomplete entry counts as none. The setters for unfinished and
 * waiting updates synchronize the store before they return.
 */
#include "UPD/registry.h"

#include "GLO/text.h"

namespace upd {

namespace {

constexpr wchar_t cLastCheck[] = L"LastCheckForUpdate";
constexpr wchar_t cDevices[] = L"Devices";  // a key for each device, named by its unit id
constexpr wchar_t cUnfinishedUpdate[] = L"HasUnfinishedUpdate";
constexpr wchar_t cWaitingUpdates[] = L"WaitingUpdates";  // keys as the paths on the volume
constexpr wchar_t cPartNumber[] = L"PartNumber";
constexpr wchar_t cSize[] = L"Size";
constexpr wchar_t cReplacedVersion[] = L"ReplacedVersion";
constexpr wchar_t cVersion[] = L"Version";
constexpr wchar_t cModified[] = L"Modified";

glo::Optional_t<glo::Time_t> Stored(const win::ConstRegValue_t<glo::Time_t>& time) {
    return time.HasValue() ? glo::Optional_t(time.Get()) : glo::Optional_t<glo::Time_t>();
}

// An unknown last check is due at once. With 1 day between checks the limit is 86400 seconds, and
// reaching it exactly is enough.
bool IsDue(const glo::Optional_t<glo::Time_t>& lastCheck, unsigned int daysBetween) {
    constexpr double cDay = 24 * 60 * 60;
    return !lastCheck.IsKnown() ||
           (glo::Time_t() - lastCheck.GetValue()).Seconds() >= daysBetween * cDay;
}

win::RegKey_t DeviceKey(unsigned int unitId) {
    return {win::RegKey_t(win::SettingsKey(), cDevices), std::to_wstring(unitId)};
}

// Volumes ignore letter case.
win::RegKey_t PlaceKey(unsigned int unitId, const std::wstring& place) {
    return {win::RegKey_t(DeviceKey(unitId), cWaitingUpdates), glo::tolowerstr(place)};
}

}  // namespace

// Callers append the servlet name directly, so the path has to end in a slash, also when it is
// configured: "support/" and "FWSoftwareUpdate.jsp" give "support/FWSoftwareUpdate.jsp".
std::wstring FilePath() {
    return win::MachineSetting(L"UpdateUrlPath", L"support/");
}

std::wstring FirmwalderServletName() {
    return win::MachineSetting(L"FirmwalderServletName", L"FWSoftwareUpdate.jsp");
}

std::wstring PCUpdateServletName() {
    return win::MachineSetting(L"UpdatePCUpdateServletName", L"PCSoftwareUpdate.jsp");
}

// The last check is the one value without a default here, so it stays unknown, and a check stays
// due, until one is recorded.
Registry_t::Registry_t()
    : mDaysBetweenUpdateChecks(win::SettingsKey(), L"DaysBetweenUpdateChecks", 1u),
      mLastCheckForUpdate(win::SettingsKey(), cLastCheck),
      mDaysBetweenDeviceUpdateChecks(win::SettingsKey(), L"DaysBetweenDeviceUpdateChecks", 1u),
      mHavePromptedForUpdate(win::SettingsKey(), L"HavePromptedForUpdate", false) {}

glo::Optional_t<glo::Time_t> Registry_t::GetLastCheckForUpdate() const {
    return Stored(mLastCheckForUpdate);
}

void Registry_t::SetLastCheckForUpdate() {
    mLastCheckForUpdate.Set(glo::Time_t());
}

glo::Optional_t<glo::Time_t> Registry_t::GetLastCheckForDeviceUpdate(unsigned int unitId) const {
    return Stored({DeviceKey(unitId), cLastCheck});
}

void Registry_t::SetLastCheckForDeviceUpdate(unsigned int unitId) {
    win::RegKey_t device = DeviceKey(unitId);
    win::stored::Write(device, cLastCheck, glo::Time_t());
}

Registry_t& Registry() {
    // Allocated once and never destroyed, so the reference stays valid even for code that runs
    // while static objects are torn down.
    static Registry_t& registry = *new Registry_t;
    return registry;
}

void ReloadDevice(unsigned int unitId) {
    DeviceKey(unitId).Reload();
}

bool HasUnfinishedUpdate(unsigned int unitId) {
    // The existence of the mark counts, not the value in it. Clearing it therefore means deleting
    // it; writing false would still read as unfinished.
    return DeviceKey(unitId).ValueExists(cUnfinishedUpdate);
}

void SetUnfinishedUpdate(unsigned int unitId, bool isUnfinished) {
    win::RegKey_t device = DeviceKey(unitId);
    if (isUnfinished) {
        win::stored::Write(device, cUnfinishedUpdate, true);
    } else if (HasUnfinishedUpdate(unitId)) {
        device.Delete(cUnfinishedUpdate);
    }
    win::MacRegistryStore().Synchronize();
}

std::optional<WaitingUpdate_t> WaitingUpdate(unsigned int unitId, const std::wstring& place) {
    const win::RegKey_t key = PlaceKey(unitId, place);
    const win::ConstRegValue_t<std::wstring> partNumber(key, cPartNumber);
    const win::ConstRegValue_t<std::uint64_t> size(key, cSize);
    const win::ConstRegValue_t<unsigned int> replacedVersion(key, cReplacedVersion);
    // An entry needs all three. A place that never got an update has none of them and is reported
    // as nullopt.
    if (!partNumber.HasValue() || !size.HasValue() || !replacedVersion.HasValue()) {
        return std::nullopt;
    }
    WaitingUpdate_t update{partNumber.Get(), size.Get(), replacedVersion.Get()};
    const win::ConstRegValue_t<unsigned int> version(key, cVersion);
    const win::ConstRegValue_t<double> modified(key, cModified);
    // Both are taken or neither: an entry stored without a version comes back with modified at 0,
    // whatever time was written with it.
    if (version.HasValue() && modified.HasValue()) {  // entries of older versions have neither
        update.version = version.Get();
        update.modified = modified.Get();
    }
    return update;
}

void SetWaitingUpdate(unsigned int unitId, const std::wstring& place,
                      const WaitingUpdate_t& update) {
    win::RegKey_t key = PlaceKey(unitId, place);
    win::stored::Write(key, cPartNumber, update.partNumber);
    win::stored::Write(key, cSize, update.size);
    win::stored::Write(key, cReplacedVersion, update.replacedVersion);
    win::stored::Write(key, cModified, update.modified);
    // The entry is overwritten in place, so a version left behind would be read as that of the new
    // update.
    if (update.version) {
        win::stored::Write(key, cVersion, *update.version);
    } else if (key.ValueExists(cVersion)) {  // of the update before
        key.Delete(cVersion);
    }
    win::MacRegistryStore().Synchronize();
}

bool IsTimeForSoftwareUpdate() {
    return IsDue(Registry().GetLastCheckForUpdate(), Registry().mDaysBetweenUpdateChecks.Get());
}

// Each device has a last check of its own, but the interval is one setting for all devices.
bool IsTimeForDeviceSoftwareUpdate(unsigned int unitId) {
    return IsDue(Registry().GetLastCheckForDeviceUpdate(unitId),
                 Registry().mDaysBetweenDeviceUpdateChecks.Get());
}

}  // namespace upd
