#pragma once

#include <string>

#include "GLO/exception.h"

namespace gdi {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// A picture is missing or can't be decoded. The reason names its file or resource, if it has one.
class InvalidImage_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The bytes of a picture can't be read from its file, or written back.
class BadImageStream_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// A picture can't be made or encoded.
class RenderFailed_t : public Exception_t {
public:
    RenderFailed_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, {}) {}
};

// The reason is the name of the font.
class FontCreationException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

class LayerFactoryException_t : public Exception_t {
public:
    LayerFactoryException_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, {}) {}
};

}  // namespace gdi
