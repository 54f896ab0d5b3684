#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

// The documents of the user's data in the folders where one was opened or saved. Those beside it
// count too, since they may be copies of it.
//
// They may name files of the workspace, which must stay for that long. While a medium is unplugged
// that was there in this run, all files stay. Of one that is away since an earlier run, as of a
// folder that was renamed or deleted, the list in the workspace knows what its documents named.
// Any thread may ask.
namespace udb {

void NoteDocumentFolder(const std::wstring& folder);  // until this program ends
// For later ones, in the workspace. When a document was opened, and before a save, the list takes
// the files that it names, relative to the workspace. Once it is saved, the list forgets those that
// no document of the folder names any more.
void ListDocumentFolder(const std::wstring& folder, const std::set<std::string>& files,
                        bool isSaved);

// The paths below the workspace's own folders that the documents name now, absolute and normalised.
// Nothing when a document can't be read, since it may name any.
std::optional<std::vector<std::wstring>> OwnFilesInDocuments();

}  // namespace udb
