#pragma once

#include <functional>
#include <string>

#include "DOC/fwd.h"

namespace thr {
class Stack_t;
}

// Records keep their large parts in files of their own, in folders beside the document. Whoever
// writes a document with a folder makes those folders first.
namespace udb {

// Both take the folder of a document, and end in "/" as that does.
std::wstring LogsFolder(const std::wstring& documentFolder);
std::wstring ThumbnailFolder(const std::wstring& documentFolder);

// Whether a stored name can only mean a file right in its folder: it is not empty, "." or "..",
// holds no separator of any system, and a volume would take it.
bool IsPlainFileName(const std::string& name);

// The name and the place of a side file that is written once and never changed.
class SideFile_t {
public:
    bool HasName() const { return !mName.empty(); }
    const std::string& Name() const { return mName; }
    // Where it was last read from or written to. Empty while the record holds everything itself.
    const std::wstring& Path() const { return mPath; }

    // Makes it a new file that is not written yet. The old one stays on the disk.
    void Renew();

    // Forgets the path when no file is there.
    bool Exists();
    // Deletes the file and forgets the path. Throws base::file::Exception_t.
    void Remove();

    // The document holds the name. One that is not plain is dropped: there is no file then.
    void Read(doc::Input_t& in, const std::wstring& sideFolder);
    // Calls `create` with the path when a file of the name is missing in that folder. Until that
    // returns, Path() is still the earlier one. It also stays when a file of the workspace is
    // written to a folder outside: Remove() must not take it from the user's export.
    void Write(doc::Output_t& out, const std::wstring& sideFolder,
               const std::function<void(const std::wstring&)>& create);

    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    friend bool operator==(const SideFile_t&, const SideFile_t&) = default;

private:
    std::string mName;
    std::wstring mPath;
};

// A copy of a record, with side files of its own.
template <typename Record>
Record Duplicated(Record record) {
    record.Duplicate();
    return record;
}

}  // namespace udb
