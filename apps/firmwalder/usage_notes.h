#pragma once

#include "firmwalder/device.h"

// What the usage statistics learn about devices and their updates. They never get a folder of this
// computer, and a unit id only as a digest.
namespace app::usage {

inline constexpr wchar_t gcServerError[] = L"fw_server_communication_error";
inline constexpr wchar_t gcNoSoftwareKnown[] = L"fw_update_avail_unknown";
inline constexpr wchar_t gcSystemFailure[] = L"fw_sys_update_failure";
inline constexpr wchar_t gcAdditionalFailure[] = L"fw_additional_update_failure";

// For the rest of this run nothing is collected or sent.
void Forbid();

void NoteFound(const BrelkoDevice& device);
// One of the events above, with the device that it concerns.
void NoteFailure(const wchar_t* event, const BrelkoDevice& device);
void NoteNoAnswer(const BrelkoDevice& device);  // names it only if it is there again
void NoteSystemInstalled();
void NoteLostAfterInstallation();
void NoteOutcome(const BrelkoUpdate& update);  // of additional software

}  // namespace app::usage
