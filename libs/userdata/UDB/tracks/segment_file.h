#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "DOC/fwd.h"

namespace udb {

std::wstring SegmentsFolder(const std::wstring& documentFolder);  // both end in "/"
std::wstring MakeSegmentsPath(const std::wstring& documentFolder, const std::string& identity);

// The side file with the points of a track, and whether it still holds those that are in memory.
//
// A new file takes the old one's place only when its document is committed. By then the track may
// have been edited, copied or destroyed, so the commit only leaves a note that each copy finds.
//
// The copies of a track share one file, and an undo journal may bring back an older one. So when a
// file is replaced or deleted, its bytes stay in memory for the copies that still stand for it.
class SegmentFile_t {
public:
    const std::string& Identity() const { return mIdentity; }
    // The points in memory are no longer those of the file.
    void MarkChanged() { ++mEdit; }
    // Makes it a new file that is not written yet. The old one stays on the disk.
    void Renew();
    // Deletes the file. Throws base::file::Exception_t.
    void Remove();

    // The document holds the identity. One that is no plain file name is dropped.
    void ReadIdentity(doc::Input_t& in);
    void WriteIdentity(doc::Output_t& out, bool hasPoints);

    // Hands the file to `read`. False when it is missing or no such document, or `read` refuses it:
    // then it counts as changed, and is later kept as ".damaged" rather than replaced.
    bool Load(const std::function<bool(doc::Input_t&)>& read);
    // Whether the file beside a document in that folder holds the points as they are now.
    bool IsCurrentIn(const std::wstring& documentFolder);
    // Writes a new file, which the document's commit puts in place. Without `write` that commit
    // deletes the file. Throws base::file::Exception_t.
    void Save(doc::Output_t& document, const std::function<void(doc::Output_t&)>& write);

private:
    struct Content_t;
    struct Family_t;

    std::unique_lock<std::mutex> CatchUp();

    std::string mIdentity;
    unsigned long mEdit = 0;              // counts the edits
    std::shared_ptr<Content_t> mContent;  // last read or saved
    std::shared_ptr<Content_t> mPending;  // written, and perhaps committed since
    std::shared_ptr<Family_t> mFamily;    // there is one whenever there is an identity
};

}  // namespace udb
