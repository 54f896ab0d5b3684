#pragma once

#include <optional>
#include <string>
#include <vector>

// The documents of the user's data in the folders where one was opened or saved. Those beside it
// count too, since they may be copies of it.
//
// They may name files of the workspace, which must stay for that long. So they stay while a medium
// is unplugged that was there in this run. One of an earlier run doesn't count until it is back.
// Any thread may ask.
namespace udb {

void NoteDocumentFolder(const std::wstring& folder);  // until this program ends
void ListDocumentFolder(const std::wstring& folder);  // for later ones, in the workspace

// The paths below the workspace's own folders that the documents name now, absolute and normalised.
// Nothing when a document can't be read, since it may name any.
std::optional<std::vector<std::wstring>> OwnFilesInDocuments();

}  // namespace udb
