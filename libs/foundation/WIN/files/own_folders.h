#pragma once

#include <string>

namespace win {

// For a file whose path may be the program's own or the user's choice: makes the folder that it is
// to lie in, if that belongs to the workspace or to the program's data, caches or temporary files.
// A folder of the user's must be there. It may be that of a stick which was pulled out, and a new
// one in its place would take the file without an error.
void EnsureOwnPath(const std::wstring& path);

}  // namespace win
