#pragma once

#include "GLO/exception.h"

namespace adm {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// The file is damaged, or none of ours.
class InvalidFileFormat_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// A newer program has written it.
class VersionMismatch_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace adm
