#pragma once

#include <string>

#include "GLO/exception.h"

// The errors of a disk image as a whole. Those of the files in it are in FIL/error.h. A reason is
// for the log, not for the user.
namespace dsk {

// No room: for a partition in the image, or for a file or directory in its partition.
class DiskFull_t : public glo::Exception_t {
public:
    DiskFull_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

// The root directory needs another block, and the one behind it is in use.
class RootDirFull_t : public glo::Exception_t {
public:
    RootDirFull_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

// The storage holds no image, or a damaged one.
class BadStream_t : public glo::Exception_t {
public:
    BadStream_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

// A directory lists a block that its partition doesn't have.
class BadImageHeader_t : public glo::Exception_t {
public:
    BadImageHeader_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

// The files would need an image of more than 4 GiB.
class ExceededMaxDiskSize_t : public glo::Exception_t {
public:
    ExceededMaxDiskSize_t(const char* sourceFile, unsigned short line,
                          const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

}  // namespace dsk
