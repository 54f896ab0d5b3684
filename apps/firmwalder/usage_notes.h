#pragma once

#include <functional>
#include <future>

#include "firmwalder/device.h"

// What the usage statistics learn about devices and their updates. They never get a folder of this
// computer, nor the name that an owner gave to a device, and a unit id only as a digest.
//
// Whoever notes something goes on at once. It is written aside, since the server may have to be
// asked first whether it may be, and another program may hold the database.
namespace app::usage {

inline constexpr wchar_t gcServerError[] = L"fw_server_communication_error";
inline constexpr wchar_t gcNoSoftwareKnown[] = L"fw_update_avail_unknown";
inline constexpr wchar_t gcSystemFailure[] = L"fw_sys_update_failure";
inline constexpr wchar_t gcAdditionalFailure[] = L"fw_additional_update_failure";

// For the rest of this run nothing is collected or sent.
void Forbid();

void NoteFound(const BrelkoDevice& device);
// Notes one of the failures that have a name here, with the device that it concerns.
void NoteFailure(const wchar_t* event, const BrelkoDevice& device);
void NoteNoAnswer(const BrelkoDevice& device);
void NoteNoAnswer();  // of a device that is gone
void NoteSystemInstalled();
void NoteLostAfterInstallation();
void NoteOutcome(const BrelkoUpdate& update);  // of additional software

// Runs a step where the notes are written, behind all of them. The future tells when it is done.
std::future<void> AfterNotes(std::function<void()> step);

}  // namespace app::usage
