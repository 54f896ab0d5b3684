#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <map>
#include <memory>
#include <string>

#include "DSK/file.h"

namespace dsk {

class DirectoryImpl_t;
using FileMap_t = std::map<std::wstring, std::unique_ptr<FileBuffer_t>>;

// A place among the entries of a directory, valid until that entry is removed. It shows the entry
// as a File_t that is bound but not open. If the caller opens it, it is closed at the next step.
class DirIterator_t {
public:
    using iterator_category = std::input_iterator_tag;
    using value_type = File_t;
    using difference_type = std::ptrdiff_t;
    using pointer = File_t*;
    using reference = File_t&;

    explicit DirIterator_t(FileMap_t::const_iterator entry) : mEntry(entry) {}
    DirIterator_t(const DirIterator_t& other) : mEntry(other.mEntry) {}
    DirIterator_t& operator=(const DirIterator_t& other);

    File_t& operator*() const;
    File_t* operator->() const { return &**this; }
    DirIterator_t& operator++();
    bool operator==(const DirIterator_t& other) const { return mEntry == other.mEntry; }

private:
    FileMap_t::const_iterator mEntry;
    mutable File_t mFile;
};

class DirectoryFindPredicateIntf_t {
public:
    virtual ~DirectoryFindPredicateIntf_t() = default;
    virtual bool operator()(const std::wstring& name, bool isFile) const = 0;
};

// A handle of a directory in an image. It is valid until the directory is removed, its partition is
// formatted or its disk is gone.
//
// Names go through File_t::Make8Dot3 and may throw its error. Every change is flushed at once. A
// flush that finds no room (DiskFull_t, RootDirFull_t) leaves the stored directory as it was: a new
// entry is then not made, and any other change waits in memory for the next flush. A read-only
// sub-directory refuses changes with fil::BadFile_t; a read-only root does not.
//
// The root directory lists itself, as a directory with the empty name. That entry comes first in
// every walk and counts in NumFiles(). An empty sub-directory is gone when the image is opened
// again.
class Directory_t {
public:
    explicit Directory_t(DirectoryImpl_t* directory = nullptr) : mDirectory(directory) {}
    explicit operator bool() const { return mDirectory != nullptr; }

    const std::wstring& Name() const;
    Directory_t ParentDirectory() const;  // of the root: a handle without a directory

    bool FileExists(const std::wstring& name) const;
    bool SubDirectoryExists(const std::wstring& name) const;

    // Nothing happens without such an entry. Being read-only is no protection. Throws
    // fil::BadFile_t for a directory, and fil::FileIsOpen_t.
    void RemoveFile(const std::wstring& name);

    // Marks a file or sub-directory. Throws fil::FileNotFound_t and fil::FileIsOpen_t.
    void SetReadOnly(const std::wstring& name);
    void ClearReadOnly(const std::wstring& name);

    // Throws fil::BadFile_t when the name is taken, or more than 100 directories would be nested.
    Directory_t CreateDirectory(const std::wstring& name);
    Directory_t SubDirectory(const std::wstring& name) const;  // throws fil::FileNotFound_t
    // Nothing happens without such a sub-directory. Throws fil::BadFile_t unless it is empty.
    void RemoveDirectory(const std::wstring& name);

    // Files replace those of the same name. A sub-directory that exists here already is skipped.
    void CopyFrom(const Directory_t& source);

    // Hands the changed records to the partition's cache; only Disk_t::Commit() makes them safe.
    // Does nothing while suspended. One ResumeFlush() ends any number of suspensions.
    void Flush();
    void SuspendFlush();
    void ResumeFlush();

    // Files and sub-directories together, in the order of their names.
    DirIterator_t begin() const;
    DirIterator_t end() const;
    bool empty() const;
    std::uint32_t NumFiles() const;

    // end() when there is none.
    DirIterator_t FindFile(const std::wstring& name) const;
    DirIterator_t FindSubDirectory(const std::wstring& name) const;
    DirIterator_t FindIf(DirIterator_t first, const DirIterator_t& last,
                         const DirectoryFindPredicateIntf_t& predicate) const;

private:
    friend class File_t;

    DirectoryImpl_t& Impl() const;
    DirIterator_t Find(const std::wstring& name, bool isDirectory) const;
    FileBuffer_t& Entry(const std::wstring& name) const;

    DirectoryImpl_t* mDirectory;
};

// Makes many changes to a directory cost one flush, at the end of its scope. An error of that flush
// comes up again in Disk_t::Commit().
class SuspendedFlush_t : public glo::NonCopyable_t {
public:
    explicit SuspendedFlush_t(const Directory_t& directory);
    ~SuspendedFlush_t();

private:
    Directory_t mDirectory;
};

}  // namespace dsk
