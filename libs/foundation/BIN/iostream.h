#pragma once

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace bin {

// An input and an output stream that share one error state.
class iostream : public istream, public ostream {};

}  // namespace bin
