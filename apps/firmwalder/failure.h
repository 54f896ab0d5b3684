#pragma once

#include <string>

namespace app {

class BrelkoDevice;

// Why the last transfer to a device failed, and what the user can do about it. Both are empty when
// the program doesn't know.
struct Failure_t {
    std::wstring reason;  // a sentence or a title
    std::wstring advice;
};
Failure_t RecentFailure(const BrelkoDevice& device);

}  // namespace app
