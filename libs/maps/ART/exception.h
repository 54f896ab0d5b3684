#pragma once

#include "GLO/exception.h"

namespace art {

// A route was not calculated, and it is nobody's error: the user cancelled, or there is nothing to
// calculate it with. Then there is a reason.
class RouteAborted_t : public glo::Exception_t {
public:
    RouteAborted_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : glo::Exception_t(sourceFile, line, reason) {}
};

// A calculated route passes through a map that the map cache does not have.
class AutoRoutingMapException_t : public glo::Exception_t {
public:
    AutoRoutingMapException_t(const char* sourceFile, unsigned short line)
        : glo::Exception_t(sourceFile, line, std::wstring()) {}
};

}  // namespace art
