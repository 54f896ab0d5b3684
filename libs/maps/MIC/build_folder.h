#pragma once

#include <optional>
#include <string>

#include "plat/process_lock.h"

namespace thr {
class CancelRequested_t;
}

namespace mic {

// Who builds an image has files of fixed names in the program's temporary folder. All programs of a
// user share that, so they take turns.
class BuildLock_t {
public:
    // Waits for its turn. Throws glo::Terminate_t when cancelled.
    explicit BuildLock_t(const thr::CancelRequested_t& cancelled);

private:
    std::optional<plat::ProcessLock> mLock;
};

// Makes an empty folder for search indexes in the program's temporary folder, since an index is
// itself opened as a folder of maps. What an earlier build left there is removed. The path ends in
// "/". Throws glo::Terminate_t when cancelled.
std::wstring MakeIndexFolder(const thr::CancelRequested_t& cancelled);

}  // namespace mic
