#pragma once

#include <string>
#include <vector>

// The folders of side files (side_file.h), which lie beside a document. All documents of a folder
// share them.
//
// A file whose record was erased stays, because it may be missed: by a copy of the document, by a
// program that has it open, by a user who takes a document away and brings it back. So it goes only
// when nobody has named it for a month. The first look that finds it unnamed marks it by its date.
// A look a month later that finds it marked and untouched deletes it. Whatever a document names, or
// has named until it was replaced, loses the mark.
namespace udb {

// Takes the folder of a document, and ends in "/" as that does.
std::wstring LogsFolder(const std::wstring& documentFolder);
std::wstring ThumbnailFolder(const std::wstring& documentFolder);
std::wstring SegmentsFolder(const std::wstring& documentFolder);

// Makes the folders for side files; whoever writes a document with a folder does this first. A
// folder that can't be made shows when a file is to be written there. The document's own must be
// there: it may be that of a stick which was pulled out.
void MakeSideFolders(const std::wstring& documentFolder);

// The side files that a look has marked as unnamed. As a rule there are none.
std::vector<std::string> MarkedSideFiles(const std::wstring& documentFolder);
// Takes the marks off the side files that the document names: one that is about to be replaced, so
// that their month begins only now, or a new one.
void KeepSideFilesOf(const std::wstring& documentPath, const std::vector<std::string>& marked);

// The side files that no document in that folder names. Only those whose names are made as ours
// are. None when a document can't be read, since it may name them.
std::vector<std::wstring> UnnamedSideFiles(const std::wstring& documentFolder);

// Looks for unnamed side files that no record in memory names either, also for Undo, and deletes
// what was found so a month ago too. The time is in seconds since 1970.
void ClearSideFolders(const std::wstring& documentFolder, double now);

}  // namespace udb
