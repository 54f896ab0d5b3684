#pragma once

#include <set>
#include <string>

// The files that documents of the user's data name, found in their bytes, whatever their version
// is. A document is read again only when it has changed. Any thread may ask.
namespace udb {

struct DocumentNames_t {
    std::set<std::string> sideFiles;  // only names as win::CreateGUID() makes them
    std::set<std::string> ownFiles;   // of the workspace, and relative to it
    bool areAll = true;               // else a document can't be read, which may name any file

    void Add(const DocumentNames_t& other);
};

// Whether the name is made like those in DocumentNames_t::sideFiles.
bool IsSideFileName(const std::string& name);

// Files of other kinds name none.
DocumentNames_t NamesInDocument(const std::string& path);
DocumentNames_t NamesInDocumentsOf(const std::string& folder);  // it ends in "/"
// The same for one side file, without a copy of all names.
bool IsNamedInDocumentsOf(const std::string& folder, const std::string& sideFile);

}  // namespace udb
