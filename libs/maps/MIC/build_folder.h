#pragma once

#include <optional>
#include <string>

#include "plat/process_lock.h"

namespace thr {
class CancelRequested_t;
}

namespace mic {

// Who builds an image has files of fixed names in the program's temporary folder. All programs of a
// user share that, so they take turns. Both throw glo::Terminate_t when cancelled.
class BuildLock_t {
public:
    explicit BuildLock_t(const thr::CancelRequested_t& cancelled);  // waits for its turn

private:
    std::optional<plat::ProcessLock> mLock;
};

// An empty folder in it for search indexes, which themselves are opened as a folder of maps. What
// an earlier build left there is removed. The path ends in "/".
std::wstring MakeIndexFolder(const thr::CancelRequested_t& cancelled);

}  // namespace mic
