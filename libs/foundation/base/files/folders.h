#pragma once

#include <string>

// Where the program keeps its files. Nothing here creates a folder. May be called from any thread.
namespace base::system {

// The user's folder for the data of programs, without a slash at the end. It lies outside the
// sandbox, also for a program that runs in one.
std::wstring UserAppSupportPath();
std::wstring UserAppCachePath();

// The user's folder for documents. Like those of the program itself, it ends in a slash.
std::wstring UserDocumentsPath();
std::wstring AppNeutralResourcesPath();
std::wstring AppDataPath();
std::wstring AppCachePath();
std::wstring AppTempPath();

bool IsAppSandboxed();

}  // namespace base::system
