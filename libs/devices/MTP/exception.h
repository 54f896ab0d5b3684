#pragma once

#include "GLO/exception.h"

namespace mtp {

// The device did not do what it was asked, or it could not be asked. A failure of USB itself is a
// plain glo::CommunicationsError_t.
class Exception_t : public glo::CommunicationsError_t {
public:
    using glo::CommunicationsError_t::CommunicationsError_t;
};

// The device does not want a file of that name or kind.
class NameRefused_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The device denies us a new file. That may be for its name, or it takes none at all.
class NewFileDenied_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The handles of a tree have come to stand for other objects: it has to be built anew.
class OutdatedTree_t : public Exception_t {
public:
    OutdatedTree_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, L"The device has numbered its files anew") {}
};

// A file does not fit on its storage.
class StorageFull_t : public Exception_t {
public:
    StorageFull_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, L"The storage is full") {}
};

// A file can't travel, whatever the device does.
class TooLarge_t : public Exception_t {
public:
    TooLarge_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, L"The file is too large for MTP") {}
};

}  // namespace mtp
