#pragma once

#include <source_location>

#include "GLO/exception.h"
#include "UNT/core/status.h"

namespace mdr {

// The index could not be read or its copy not be written, or it holds what can't be carried over.
class Exception_t : public glo::Exception_t {
public:
    using glo::Exception_t::Exception_t;
};

// The index contradicts itself, or the maps that were asked for are not in it.
class Assert_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The progress callback wanted to stop.
class Abort_t : public glo::Terminate_t {
public:
    using glo::Terminate_t::Terminate_t;
};

// Throw Exception_t with the caller's place, unless all is well. For what a file can cause.
void Check(bool holds, const wchar_t* reason,
           std::source_location caller = std::source_location::current());
void Check(unt::Status_t status, std::source_location caller = std::source_location::current());

}  // namespace mdr
