#pragma once

#include <string>

// Where the program keeps its files. Nothing here creates a folder. Those of the user end without a
// slash, those of the program with one. They are found once, on first use, from any thread.
namespace base::system {

std::wstring UserAppSupportPath();  // outside the sandbox, also for a program that runs in one
std::wstring UserAppCachePath();
std::wstring UserDocumentsPath();  // ends with a slash

std::wstring AppNeutralResourcesPath();
std::wstring AppDataPath();
std::wstring AppCachePath();
std::wstring AppTempPath();

bool IsAppSandboxed();

}  // namespace base::system
