#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "GLO/optional.h"
#include "GLO/time.h"
#include "WIN/registry.h"

namespace upd {

// Where the update server answers: a path, and behind it a name for devices and one for programs.
// Settings of the local machine.
std::wstring FilePath();
std::wstring FirmwalderServletName();
std::wstring PCUpdateServletName();

// When the user was last told about updates, and how often to look. Settings of the user.
class Registry_t {
public:
    Registry_t();

    glo::Optional_t<glo::Time_t> GetLastCheckForUpdate() const;  // of this program
    void SetLastCheckForUpdate();                                // now
    glo::Optional_t<glo::Time_t> GetLastCheckForDeviceUpdate(unsigned int unitId) const;
    void SetLastCheckForDeviceUpdate(unsigned int unitId);

    win::RegValue_t<unsigned int> mDaysBetweenUpdateChecks;
    win::RegValue_t<glo::Time_t> mLastCheckForUpdate;
    win::RegValue_t<unsigned int> mDaysBetweenDeviceUpdateChecks;
    win::RegValue_t<bool> mHavePromptedForUpdate;
};

// Throws win::RegException_t when a stored time cannot be read.
Registry_t& Registry();

// Reads again what the rest of this file tells of a device: another run of this program may have
// updated it since ours began.
void ReloadDevice(unsigned int unitId);

// An installation of system software that did not come to its end. The device may tell the new
// version all the same. The mark is on the disk at once: the program may be killed the next moment.
bool HasUnfinishedUpdate(unsigned int unitId);
void SetUnfinishedUpdate(unsigned int unitId, bool isUnfinished);

// An update that was copied onto a volume, where it waits for the device to restart.
struct WaitingUpdate_t {
    std::wstring partNumber;
    std::uint64_t size = 0;                 // of its file, in bytes
    unsigned int replacedVersion = 0;       // what the device told of that part then, in hundredths
    std::optional<unsigned int> version{};  // its own, where that is known
    double modified = 0;                    // when its file was, in seconds since 1970
};
// The last update that went to that place, a path on the volume. Its file may be gone since.
std::optional<WaitingUpdate_t> WaitingUpdate(unsigned int unitId, const std::wstring& place);
void SetWaitingUpdate(unsigned int unitId, const std::wstring& place,
                      const WaitingUpdate_t& update);

bool IsTimeForSoftwareUpdate();
bool IsTimeForDeviceSoftwareUpdate(unsigned int unitId);

}  // namespace upd
