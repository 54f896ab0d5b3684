#pragma once

#include <cstdint>

#include "GLO/exception.h"
#include "base/files/file_error.h"

// The errors of fil::FileIntf_t, for files on the disk, in a disk image or on a device. To handle
// them all, catch base::file::Exception_t and MediaUnavailable_t.
namespace fil {

class FileNotFound_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

// Nothing is wrong with the file: the system has no memory or no descriptor left for it.
class OutOfResources_t : public FileNotFound_t {
public:
    using FileNotFound_t::FileNotFound_t;
};

class FilePermissionError_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

// The volume is read-only.
class FileWriteProtectError_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class BadFilePosition_t : public base::file::Exception_t {
public:
    BadFilePosition_t(const char* sourceFile, unsigned short line, const std::wstring& path,
                      std::uint64_t position)
        : Exception_t(sourceFile, line, path), mPosition(position) {}
    std::uint64_t Position() const { return mPosition; }

private:
    std::uint64_t mPosition;
};

// The operation does not suit this file: it is read-only, or it is an invalid or non-empty folder.
class BadFile_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class BadFileName_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

// The operation needs the file closed.
class FileIsOpen_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class FileNotOpen_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class FileInUse_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

// The card or device that holds the file went away.
class MediaUnavailable_t : public glo::Exception_t {
public:
    MediaUnavailable_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

}  // namespace fil
