#pragma once

#include <set>
#include <string>
#include <vector>

#include "DOC/fwd.h"

// The folders of side files (side_file.h), which lie beside a document. All documents of a folder
// share them.
//
// A file whose record was erased stays, because it may be missed: by a copy of the document, by a
// program that has it open, by a user who takes a document away and brings it back. So only a save
// can tell that a file is not needed any more: the replaced document named it, and no document of
// the folder names it now. That save marks the file by its date. A month later another one deletes
// it, unless a document names it again. What was never marked stays for ever, such as the files of
// a document that is gone.
namespace udb {

// Takes the folder of a document, and ends in "/" as that does.
std::wstring LogsFolder(const std::wstring& documentFolder);
std::wstring ThumbnailFolder(const std::wstring& documentFolder);
std::wstring SegmentsFolder(const std::wstring& documentFolder);

// Makes the folders for side files; whoever writes a document with a folder does this first. A
// folder that can't be made shows when a file is to be written there. The document's own must be
// there: it may be that of a stick which was pulled out.
void MakeSideFolders(doc::Output_t& document);

// What a save drops: side files that the replaced document named, and no document of the folder
// names any more.
class DroppedSideFiles_t {
public:
    // Before the save.
    DroppedSideFiles_t(const std::wstring& documentPath, const std::wstring& documentFolder);
    // Once the new document is in place. Takes the marks off the files that it names, too. The time
    // is in seconds since 1970.
    void Mark(double now) const;

private:
    const std::string mDocument;
    const std::string mFolder;
    const std::set<std::string> mFiles;  // of all documents in the folder
    const std::set<std::string> mNamed;  // by the replaced one
};

// The side files that no document in that folder names. Only those whose names are made as ours
// are. None when a document can't be read, since it may name them.
std::vector<std::wstring> UnnamedSideFiles(const std::wstring& documentFolder);

// Deletes the side files that were marked a month ago. Those that a record in memory names, also
// for Undo, stay until a later look, and all of them do while a document in the folder can't be
// read.
void ClearSideFolders(const std::wstring& documentFolder, double now);

}  // namespace udb
