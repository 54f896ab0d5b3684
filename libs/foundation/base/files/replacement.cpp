/*
 * Creates a second file for the new content and moves it over the target only in Commit(). The
 * constructors set mIsPending last, Commit() clears it after the rename, and the destructor
 * removes the file only while it is set. With a suffix, mHeld ties the object to the very file it
 * made; Commit() and the destructor ask IsOwnFile() before they touch it.
 */
#include "base/files/replacement.h"

#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace base::file {

namespace {

// `path` is the one the caller gave, so that messages don't name the second file.
void ThrowOn(const std::error_code& error, const std::wstring& path) {
    if (!error) {
        return;
    }
    const std::wstring reason = plat::ReadableWide(error.message()) + L"\n";
    if (error == std::errc::read_only_file_system) {
        throw FileWriteProtectError_t(__FILE__, __LINE__, reason, path);
    }
    if (error == std::errc::permission_denied || error == std::errc::operation_not_permitted) {
        throw FilePermissionError_t(__FILE__, __LINE__, reason, path);
    }
    throw Exception_t(__FILE__, __LINE__, reason, path);
}

[[noreturn]] void ThrowInUse(const std::wstring& path) {
    throw Exception_t(__FILE__, __LINE__, L"Another program is writing this file\n", path);
}

}  // namespace

Replacement_t::Replacement_t(const std::wstring& path, unsigned int modeOfNewFile)
    : mGivenPath(path), mTarget(plat::fs::AfterLinks(SystemPath(path))) {
    ThrowOn(plat::fs::CreateBeside(mTarget, modeOfNewFile, {}, mNewFile), path);
    // When CreateBeside gives the target itself, nothing is pending: Commit() returns at once and
    // the destructor removes nothing.
    mIsPending = mNewFile != mTarget;
}

// The lock tells others that the file is no leftover. One of them may find it before it is locked,
// and remove it.
Replacement_t::Replacement_t(const std::wstring& path, const std::wstring& suffix)
    : mGivenPath(path), mTarget(SystemPath(path)), mNewFile(SystemPath(path + suffix)) {
    Assert(!suffix.empty());
    RefuseFolder();
    if (plat::fs::RemoveUnlessLocked(mNewFile) == std::errc::device_or_resource_busy) {
        ThrowInUse(path);
    }
    ThrowOn(plat::fs::CreateFile(mNewFile), path);
    mHeld.emplace(mNewFile);
    // The name is checked after locking; in the other order the file could be exchanged between
    // the two steps.
    if (!mHeld->Lock() || !IsOwnFile()) {
        ThrowInUse(path);
    }
    mIsPending = true;
}

Replacement_t::~Replacement_t() {
    if (mIsPending && IsOwnFile()) {
        plat::fs::Remove(mNewFile);
    }
}

std::wstring Replacement_t::Path() const {
    return plat::ReadableWide(mNewFile);
}

void Replacement_t::Commit() {
    if (!mIsPending) {
        return;
    }
    RefuseFolder();
    if (!IsOwnFile()) {
        ThrowInUse(mGivenPath);
    }
    plat::fs::CopyAttributes(mTarget, mNewFile);
    // Has to precede the rename, or a crash could leave the new name with incomplete content.
    ThrowOn(plat::fs::Sync(mNewFile), mGivenPath);
    ThrowOn(plat::fs::Replace(mNewFile, mTarget), mGivenPath);
    // Stays set when a step above throws, so that the destructor still cleans up.
    mIsPending = false;
}

bool Replacement_t::IsOwnFile() const {
    return !mHeld || mHeld->IsAt(mNewFile);
}

// plat::fs::Replace would remove it with all that it holds.
void Replacement_t::RefuseFolder() const {
    if (plat::fs::IsFolder(mTarget)) {
        ThrowOn(make_error_code(std::errc::is_a_directory), mGivenPath);
    }
}

}  // namespace base::file
