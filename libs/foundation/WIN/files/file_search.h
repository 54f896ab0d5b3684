#pragma once

#include <set>
#include <string>
#include <vector>

#include "GLO/optional.h"

// Searches through folders. What cannot be read is not part of the answer, and a folder that links
// lead back to is not entered again.
namespace win {

// The paths of all files of a folder and, down to the given depth, of the folders in it. A depth of
// 1 is the folder alone, which ends in "/". The extension has its "."; letter case does not matter
// to it, but does to the names of folders to skip. The last subfolder's files come first, the
// folder's own last.
std::vector<std::wstring> RecursiveFindFile(const std::wstring& folder,
                                            const glo::Optional_t<std::wstring>& extension,
                                            unsigned int maximumDepth,
                                            const std::set<std::wstring>& foldersToSkip);

// Folders that systems keep on a volume for themselves.
const std::set<std::wstring>& SystemFolderNameIgnores();

// Whether there is no file anywhere below; folders do not count.
bool IsDirectoryEmpty(const std::wstring& path);

// The file that was changed last; of equally old ones the last of the list. Empty when none of the
// files is there.
std::wstring MostRecentlyEditedFile(const std::vector<std::wstring>& paths);

}  // namespace win
