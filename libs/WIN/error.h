#pragma once

#include <string>

#include "GLO/exception.h"

namespace win {

// The system refused something that should always work.
class Error_t : public glo::Exception_t {
public:
    Error_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

}  // namespace win
