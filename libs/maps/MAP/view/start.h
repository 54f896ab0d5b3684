#pragma once

namespace map {

// Make one before threads draw, and none of them has to wait for what all share: tables, filters
// and settings. It also reads the calling thread's symbols. Needs no Qt application object.
struct RenderingSingletonInitializer_t {
    RenderingSingletonInitializer_t();
};

}  // namespace map
