#pragma once

#include <tuple>

namespace unt {

// Puts some members of a work area back as they were, on every way out of a search.
template <typename... Values>
class Restored_t {
public:
    explicit Restored_t(Values&... values) : mPlaces(values...), mSaved(values...) {}
    ~Restored_t() { mPlaces = std::move(mSaved); }
    Restored_t(const Restored_t&) = delete;
    Restored_t& operator=(const Restored_t&) = delete;

private:
    std::tuple<Values&...> mPlaces;
    std::tuple<Values...> mSaved;
};

}  // namespace unt
