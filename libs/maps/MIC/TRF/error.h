#pragma once

#include <source_location>

#include "GLO/exception.h"

namespace trf {

// The source is damaged, or the new file can't be written.
class Assert_t : public glo::Exception_t {
public:
    using glo::Exception_t::Exception_t;
};

// The progress callback wanted to stop.
class Abort_t : public glo::Terminate_t {
public:
    using glo::Terminate_t::Terminate_t;
};

// Throws Assert_t with the caller's place, unless all is well.
inline void Check(bool holds, const wchar_t* reason,
                  std::source_location caller = std::source_location::current()) {
    if (!holds) {
        throw Assert_t(caller.file_name(), static_cast<unsigned short>(caller.line()), reason);
    }
}

}  // namespace trf
