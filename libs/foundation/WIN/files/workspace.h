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

// Without the slash or backslash at its beginning; one only.
std::wstring EnsureRelativePath(const std::wstring& path);

namespace wsp {

// Paths below the database folder of an earlier version lead to that of this one. Absolute paths
// stay as they are.
std::wstring RelativeToAbsolutePath(const std::wstring& path);
// Also for a path in the workspace before this one, or in the program's data folder on another
// computer. Others stay as they are.
std::wstring AbsoluteToRelativePath(const std::wstring& path);
// From whichever of those workspaces to the one in use.
std::wstring ToWorkspaceAbsolutePath(const std::wstring& path);

}  // namespace wsp
}  // namespace win
