/*
 * Gives access to the directories of an image through light handles. Directory_t holds just a
 * pointer, and its methods pass the work to the DirectoryImpl_t behind it. Lookups come in two
 * kinds: Find() answers with an iterator, or end() if the entry is absent or of the other kind,
 * while Entry() throws. DirIterator_t walks the map of entries and shows each through a single
 * File_t of its own, which it binds when dereferenced.
 */
#include "DSK/directory.h"

#include "DSK/impl/directory_impl.h"
#include "FIL/error.h"

namespace dsk {

// The binding of mFile is not copied; the next dereference compares it with the new entry and
// binds again.
DirIterator_t& DirIterator_t::operator=(const DirIterator_t& other) {
    mFile.Close();
    mEntry = other.mEntry;
    return *this;
}

File_t& DirIterator_t::operator*() const {
    // Binds only when the entry has changed. A file that the caller opened through the iterator
    // thus stays open from one dereference to the next.
    if (mFile.mBuffer != mEntry->second.get()) {
        mFile.Close();
        mFile.mBuffer = mEntry->second.get();
    }
    return mFile;
}

DirIterator_t& DirIterator_t::operator++() {
    // The same File_t serves the next entry, so a reference kept from before the step will show
    // that one.
    mFile.Close();
    ++mEntry;
    return *this;
}

const std::wstring& Directory_t::Name() const {
    return Impl().Name();
}

Directory_t Directory_t::ParentDirectory() const {
    return Directory_t(Impl().Parent());
}

bool Directory_t::FileExists(const std::wstring& name) const {
    return FindFile(name) != end();
}

bool Directory_t::SubDirectoryExists(const std::wstring& name) const {
    return FindSubDirectory(name) != end();
}

void Directory_t::RemoveFile(const std::wstring& name) {
    FileBuffer_t* const entry = Impl().GetFileBuffer(name);
    if (entry == nullptr) {
        return;
    }
    if (entry->IsDirectory()) {
        throw fil::BadFile_t(__FILE__, __LINE__, name);
    }
    Impl().Remove(*entry);
}

void Directory_t::SetReadOnly(const std::wstring& name) {
    Entry(name).SetReadOnly(true);
}

void Directory_t::ClearReadOnly(const std::wstring& name) {
    Entry(name).SetReadOnly(false);
}

Directory_t Directory_t::CreateDirectory(const std::wstring& name) {
    return Directory_t(&Impl().CreateDirectory(name));
}

Directory_t Directory_t::SubDirectory(const std::wstring& name) const {
    const Directory_t found(Impl().GetSubDirectory(name));
    if (!found) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, name);
    }
    return found;
}

void Directory_t::RemoveDirectory(const std::wstring& name) {
    const Directory_t found(Impl().GetSubDirectory(name));
    if (!found) {
        return;
    }
    if (!found.empty()) {
        throw fil::BadFile_t(__FILE__, __LINE__, found.Name());
    }
    // The entry belongs to this directory, not to the one found, so it is looked up here by name.
    Impl().Remove(Entry(name));
}

void Directory_t::CopyFrom(const Directory_t& source) {
    for (File_t& entry : source) {
        const std::wstring& name = entry.Name();
        if (!entry.IsDirectory()) {
            File_t copy(name, *this, File_t::WriteMode);
            copy.CopyFrom(entry);
            // An older file of this name may be longer than the source; this cuts off what is left
            // of it.
            copy.Truncate();
            copy.Close();
        } else if (!name.empty() && !SubDirectoryExists(name)) {
            // The entry with the empty name is the root itself, and following it would recurse
            // without end. An existing sub-directory is left as it is, not merged.
            CreateDirectory(name).CopyFrom(source.SubDirectory(name));
        }
    }
}

void Directory_t::Flush() {
    Impl().Flush();
}

void Directory_t::SuspendFlush() {
    Impl().SuspendFlush(true);
}

void Directory_t::ResumeFlush() {
    Impl().SuspendFlush(false);
}

DirIterator_t Directory_t::begin() const {
    return DirIterator_t(Impl().Files().begin());
}

DirIterator_t Directory_t::end() const {
    return DirIterator_t(Impl().Files().end());
}

bool Directory_t::empty() const {
    return Impl().Files().empty();
}

std::uint32_t Directory_t::NumFiles() const {
    return static_cast<std::uint32_t>(Impl().Files().size());
}

DirIterator_t Directory_t::FindFile(const std::wstring& name) const {
    return Find(name, /*isDirectory=*/false);
}

DirIterator_t Directory_t::FindSubDirectory(const std::wstring& name) const {
    return Find(name, /*isDirectory=*/true);
}

DirIterator_t Directory_t::FindIf(DirIterator_t first, const DirIterator_t& last,
                                  const DirectoryFindPredicateIntf_t& predicate) const {
    for (; first != last; ++first) {
        if (predicate(first->Name(), !first->IsDirectory())) {
            return first;
        }
    }
    // Not last: a caller that searches part of a directory must compare the result with end().
    return end();
}

DirectoryImpl_t& Directory_t::Impl() const {
    // ParentDirectory() of the root gives a handle without a directory. It can be tested with
    // bool, but not used.
    base::Assert(mDirectory != nullptr);
    return *mDirectory;
}

DirIterator_t Directory_t::Find(const std::wstring& name, bool isDirectory) const {
    const FileMap_t& files = Impl().Files();
    // The map is keyed by names in their 8.3 form, so the name must be converted before the
    // search. Files and sub-directories share the map, hence the check of the kind.
    const auto found = files.find(File_t::Make8Dot3(name));
    const bool matches = found != files.end() && found->second->IsDirectory() == isDirectory;
    return DirIterator_t(matches ? found : files.end());
}

FileBuffer_t& Directory_t::Entry(const std::wstring& name) const {
    FileBuffer_t* const entry = Impl().GetFileBuffer(name);
    if (entry == nullptr) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, name);
    }
    return *entry;
}

SuspendedFlush_t::SuspendedFlush_t(const Directory_t& directory) : mDirectory(directory) {
    mDirectory.SuspendFlush();
}

SuspendedFlush_t::~SuspendedFlush_t() {
    // Must come before Flush(), which does nothing while suspended. An exception from the flush
    // must not leave the destructor, since that would end the process.
    mDirectory.ResumeFlush();
    try {
        mDirectory.Flush();
    } catch (...) {  // the directory stays changed, and is flushed again by Commit()
    }
}

}  // namespace dsk
