#pragma once

#include "DOC/version.h"
#include "GLO/exception.h"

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

}  // namespace doc
