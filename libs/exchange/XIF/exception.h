#pragma once

#include "GLO/exception.h"

namespace xif {

// What can be wrong with a photo. None has a reason text.
class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line)
        : glo::Exception_t(sourceFile, line, std::wstring()) {}
};

// There is no such file.
class UnknownImage_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// An angle that is not degrees, minutes and seconds.
class InvalidExifData_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// For callers that insist on EXIF data. A photo without any opens here without values.
class NoExifData_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The file is damaged, or of a kind whose metadata can't be read or written.
class ExivError_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace xif
