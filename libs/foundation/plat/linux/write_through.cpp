#include <fcntl.h>

#include <utility>

#include "plat/file.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

namespace {

// Of the content alone: a whole sync would write the tables of the file system each time, too, and
// cheap sticks are slow with such small pieces. A size of 0 would mean the rest of the file.
std::error_code Order(int file, std::uint64_t start, std::uint64_t size, unsigned what) {
    const int result = size == 0 ? 0
                                 : sync_file_range(file, static_cast<off64_t>(start),
                                                   static_cast<off64_t>(size), what);
    const bool isUnknownHere = errno == EINVAL || errno == ENOSYS || errno == ESPIPE;
    return result < 0 && !isUnknownHere ? impl::LastError() : std::error_code();
}

}  // namespace

std::error_code File::SendOn(std::uint64_t start, std::uint64_t size) {
    const int file = fileno(mStream.get());
    if (const auto error = Order(file, start, size, SYNC_FILE_RANGE_WRITE)) {
        return error;
    }
    return Order(file, std::exchange(mStartOnItsWay, start), std::exchange(mSizeOnItsWay, size),
                 SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER);
}

}  // namespace plat::fs
