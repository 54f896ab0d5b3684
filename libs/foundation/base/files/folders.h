#pragma once

#include <string>

// Where the program keeps its files. Nothing here creates a folder. May be called from any thread.
namespace base::system {

// Without a slash at the end. The first lies outside the sandbox, also for a program that runs in
// one.
std::wstring UserAppSupportPath();
std::wstring UserAppCachePath();

// With a slash.
std::wstring UserDocumentsPath();
std::wstring AppNeutralResourcesPath();
std::wstring AppDataPath();
std::wstring AppCachePath();
std::wstring AppTempPath();

bool IsAppSandboxed();

}  // namespace base::system
