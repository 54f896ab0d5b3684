#pragma once

#include <string>

#include "GLO/optional.h"

// The folder that the user's data files lie in. It is the program's own data folder until the user
// chooses another. Databases keep paths relative to it, so that they stay true when it moves.
namespace win {

glo::Optional_t<std::wstring> ApplicationWorkspace();  // what the user chose
std::wstring AppWorkspace();                           // the one in use; ends in "/"
void SetAppWorkspace(const std::wstring& path);
void UseDefaultAppWorkspace();
std::wstring CurrentDatabaseFolder();  // this version's own in it; ends in "/"

// The path without the slash or backslash at its beginning; one only.
std::wstring EnsureRelativePath(const std::wstring& path);

namespace wsp {

// Paths below the database folder of an earlier version lead to that of this one. Absolute paths
// stay as they are.
std::wstring RelativeToAbsolutePath(const std::wstring& path);
// The path relative to its workspace: the one in use, the one before it, or the program's data
// folder, also of another computer. Of those that are not in use only the program's own folders
// count, and files that are in the one in use by now. Other paths stay as they are.
std::wstring AbsoluteToRelativePath(const std::wstring& path);
// The path in the workspace in use, from any that AbsoluteToRelativePath knows.
std::wstring ToWorkspaceAbsolutePath(const std::wstring& path);

}  // namespace wsp
}  // namespace win
