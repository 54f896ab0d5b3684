#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "DSK/directory.h"
#include "DSK/impl/file_buffer.h"

namespace dsk {

// A directory in memory, behind the handles of DSK/directory.h, which tell the rules and errors. It
// is read whole when its partition is opened, and written whole by each flush.
//
// A directory is itself a file, of records. That of a sub-directory is an entry of its parent and
// ends with its last record. That of the root is its own first entry, under the empty name. It lies
// on blocks 0, 1, 2 …, begins with the partition's first sectors, and is filled up with blank
// records.
class DirectoryImpl_t : public glo::NonCopyable_t {
public:
    static std::unique_ptr<DirectoryImpl_t> ReadRoot(PrivPartition_t& partition);
    // The root of a partition whose blocks are all free. Yet to be flushed.
    static std::unique_ptr<DirectoryImpl_t> MakeRoot(PrivPartition_t& partition,
                                                     std::uint64_t blockCount, bool isReadOnly);
    // Takes the entries from another root, and reads the sub-directories.
    static std::unique_ptr<DirectoryImpl_t> CopyRoot(PrivPartition_t& partition,
                                                     const DirectoryImpl_t& other);

    const std::wstring& Name() const { return mBuffer->Name(); }
    DirectoryImpl_t* Parent() const { return IsRoot() ? nullptr : &mBuffer->Directory(); }
    const FileMap_t& Files() const { return mFiles; }

    // Null when there is none.
    FileBuffer_t* GetFileBuffer(const std::wstring& name) const;
    DirectoryImpl_t* GetSubDirectory(const std::wstring& name) const;

    // The entry, new and empty if there was none.
    FileBuffer_t& CreateFileBuffer(const std::wstring& name, bool isDirectory);
    DirectoryImpl_t& CreateDirectory(const std::wstring& name);
    void Remove(FileBuffer_t& entry);  // a file or an empty sub-directory

    // Throws fil::BadFile_t when a change could not be stored; asked before anything is changed.
    void CheckChangeable() const;
    void CheckAllClosed() const;  // here and below; throws fil::FileIsOpen_t

    // A directory stays changed until a flush has succeeded. So an error that a destructor had to
    // swallow comes up again in FlushTree(), which heeds no suspension.
    void MarkChanged() { mIsChanged = true; }
    void SuspendFlush(bool isSuspended) { mIsSuspended = isSuspended; }
    void Flush();
    void FlushTree();

private:
    using SubDirList_t = std::map<std::wstring, std::unique_ptr<DirectoryImpl_t>>;

    DirectoryImpl_t(PrivPartition_t& partition, FileDescription_t root);
    DirectoryImpl_t(FileBuffer_t& buffer, unsigned int depth);

    bool IsRoot() const { return mDepth == 0; }
    std::uint64_t FirstRecordPosition() const;

    void Read();
    void AddStoredEntry(FileDescription_t file);
    FileBuffer_t& AddEntry(FileDescription_t file);
    DirectoryImpl_t& AddSubDirectory(FileBuffer_t& entry);

    void WriteIfChanged();
    std::uint64_t CountRecords() const;  // without those of the root for itself
    void MakeRoom();
    void MakeRoomInRoot();
    void MakeRoomInSubDirectory();
    void WriteRecords();

    PrivPartition_t& mPartition;
    unsigned int mDepth;
    FileMap_t mFiles;
    SubDirList_t mSubDirectories;
    FileBuffer_t* mBuffer;  // holds the records
    bool mIsChanged = false;
    bool mIsSuspended = false;
};

}  // namespace dsk
