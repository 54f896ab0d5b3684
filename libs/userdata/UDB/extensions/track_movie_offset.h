#pragma once

#include <memory>

#include "base/extensions.h"

namespace udb {

// When a track begins against the movie that was taken along it. Never stored.
struct TrackMovieOffset_t : base::containers::Extension_t {
    static const char* Guid() { return "2fecce63-abd4-4e74-8546-83822b4acd94"; }

    explicit TrackMovieOffset_t(double seconds = 0) : seconds(seconds) {}

    std::shared_ptr<Extension_t> Clone() const override {
        return std::make_shared<TrackMovieOffset_t>(*this);
    }

    double seconds;
};

}  // namespace udb
