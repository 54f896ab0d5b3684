#pragma once

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace bin {

// Both ways over one state.
class iostream : public istream, public ostream {};

}  // namespace bin
