#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "DOC/fwd.h"

namespace thr {
class Stack_t;
}

namespace udb {

// Whether a stored name can only mean a file right in its folder: it is not empty, "." or "..",
// holds no separator of any system, and a volume would take it.
bool IsPlainFileName(const std::string& name);

// The file with the large part of a record, such as the points of a track. It lies in a folder
// beside the document (side_folders.h), which holds its name.
//
// It is written once and never changed. So whoever knows its name finds what was meant: an older
// copy of the document, another program, a step of Undo. When the record's part changes, Renew()
// drops the name, and the next document gets a new file. Nothing here deletes one; that is the
// business of ClearSideFolders().
//
// A record that is saved in several folders knows the file in each, and reads the one that is
// there. When none is, the record is still saved with the name: the file may come later, as in a
// folder that is being synced. Copies of a record share what they know, also between threads.
class SideFile_t {
public:
    // Gives the content that is in memory, or nothing when it is not loaded or empty.
    using Content_t = std::function<std::optional<std::string>()>;

    // The file's name in the document that was last read or saved. Empty while there is no file
    // yet.
    std::string Name() const;
    bool HasName() const { return !Name().empty(); }

    // The part in memory is no longer that of the file.
    void Renew() { mFile.reset(); }

    // Hands the paths to `read` until it accepts the content of one. When none is sound, the log
    // tells it once, with these words.
    bool Load(const std::wstring& whatIsMissing,
              const std::function<bool(const std::wstring&)>& read) const;

    // The document holds the name. One that is not plain is dropped: there is no file then.
    void Read(doc::Input_t& in, const std::wstring& sideFolder);
    // Sees to it that the folder has the file, if there is any content to be found. Throws
    // base::file::Exception_t when it can't be written.
    void Write(doc::Output_t& out, const std::wstring& sideFolder, const Content_t& inMemory);

    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    friend bool operator==(const SideFile_t& a, const SideFile_t& b) {
        return a.Name() == b.Name();
    }

    // The names that all records in this process's memory know, also those for Undo and Redo.
    static std::set<std::string> NamesInMemory();

private:
    class Places_t;

    std::wstring PathIn(const std::wstring& folder, doc::Output_t& out, const Content_t& inMemory,
                        bool& mayBeHalf) const;

    std::shared_ptr<Places_t> mFile;  // null while there is no file
};

// A copy of a record, with side files of its own.
template <typename Record>
Record Duplicated(Record record) {
    record.Duplicate();
    return record;
}

}  // namespace udb
