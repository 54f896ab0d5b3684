#pragma once

#include "DOC/version.h"
#include "GLO/exception.h"
#include "base/files/file_error.h"

namespace doc {

// A record of one kind stands where another one belongs.
class InvalidRecordTypeException_t : public glo::Exception_t {
public:
    InvalidRecordTypeException_t(const char* sourceFile, unsigned short line, char encountered,
                                 char expected, const std::wstring& message);
};

// Thrown by those who open a document whose version they can't read.
class InvalidVersionException_t : public glo::Exception_t {
public:
    InvalidVersionException_t(const char* sourceFile, unsigned short line, Version_t received,
                              Version_t expected, const std::wstring& message);
};

// The document is saved, but for one or more of its side files, which can't be read.
class SavedInPart_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace doc
