#include "plat/file.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <utility>

namespace plat::fs {

namespace {

std::error_code LastError() {
    return {errno, std::generic_category()};
}

}  // namespace

std::error_code File::Open(const std::string& path, Mode mode) {
    static constexpr const char* cModes[] = {"rbe", "wbe", "abe", "r+be", "w+be", "a+be"};
    Close();
    std::error_code unknown;
    const std::filesystem::file_status target = std::filesystem::status(path, unknown);
    if (is_directory(target)) {  // the C library would open it, as a file without end
        return make_error_code(std::errc::is_a_directory);
    }
    if (is_fifo(target)) {  // opening it would wait for its other end
        return make_error_code(std::errc::invalid_seek);
    }
    mStream.reset(std::fopen(path.c_str(), cModes[static_cast<int>(mode)]));
    if (!mStream) {
        return LastError();
    }
    mAppends = mode == Mode::Append || mode == Mode::AppendUpdate;
    // A plain file tells its size. The seek that others need makes the stream read at their end.
    struct stat status;
    if (!mAppends && fstat(fileno(mStream.get()), &status) == 0 && S_ISREG(status.st_mode)) {
        mSize = static_cast<std::uint64_t>(status.st_size);
        return {};
    }
    if (MoveToEnd() || (!mAppends && Seek(0))) {
        Close();
        return make_error_code(std::errc::invalid_seek);
    }
    return {};
}

std::error_code File::Close() {
    mSize = 0;
    mPosition = 0;
    mLast = Last::Neither;
    mWriteError.clear();
    mWritesThrough = false;
    mSizeOnItsWay = 0;
    return mStream && std::fclose(mStream.release()) != 0 ? LastError() : std::error_code();
}

void File::WriteThrough() {
    WriteUnbuffered();
    mWritesThrough = true;
}

std::error_code File::Sync() {
    if (!mStream) {
        return make_error_code(std::errc::bad_file_descriptor);
    }
    if (std::fflush(mStream.get()) != 0 || fsync(fileno(mStream.get())) != 0) {
        return NoteWriteError();
    }
    return mWriteError;
}

std::error_code File::Read(void* destination, std::uint64_t count, std::uint64_t& done) {
    if (const auto error = Turn(Last::Read)) {
        return error;
    }
    done = count == 0 ? 0 : std::fread(destination, 1, count, mStream.get());
    mPosition += done;
    const auto error = std::ferror(mStream.get()) ? LastError() : std::error_code();
    if (done < count) {
        std::clearerr(mStream.get());  // the next read looks again
    }
    return error;
}

std::error_code File::ReadAt(std::uint64_t start, void* destination, std::uint64_t count,
                             std::uint64_t& done) const {
    done = 0;
    if (!mStream) {
        return make_error_code(std::errc::bad_file_descriptor);
    }
    while (done < count) {
        const ssize_t part = pread(fileno(mStream.get()), static_cast<char*>(destination) + done,
                                   count - done, static_cast<off_t>(start + done));
        if (part < 0 && errno != EINTR) {
            return LastError();
        }
        if (part == 0) {
            break;
        }
        done += std::max<ssize_t>(part, 0);
    }
    return {};
}

std::error_code File::Write(const void* source, std::uint64_t count) {
    if (const auto error = Turn(Last::Write)) {
        return error;
    }
    // An empty container gives a null pointer, which the C library does not take.
    if (count > 0 && std::fwrite(source, 1, count, mStream.get()) < count) {
        const auto error = NoteWriteError();
        Seek(mPosition);  // back over the part that was written
        return error;
    }
    if (const auto error = mWritesThrough ? SendOn(mPosition, count) : std::error_code()) {
        mWriteError = error;
        return error;
    }
    if (mAppends) {  // wherever the position was
        return MoveToEnd();
    }
    mPosition += count;
    mSize = std::max(mSize, mPosition);
    return {};
}

std::error_code File::Seek(std::uint64_t position) {
    if (!mStream) {
        return make_error_code(std::errc::bad_file_descriptor);
    }
    if (fseeko(mStream.get(), static_cast<off_t>(position), SEEK_SET) != 0) {
        return std::ferror(mStream.get()) ? NoteWriteError() : LastError();  // a seek flushes
    }
    mPosition = position;
    mLast = Last::Neither;
    return {};
}

std::error_code File::MoveToEnd() {
    if (fseeko(mStream.get(), 0, SEEK_END) != 0) {
        return LastError();
    }
    const off_t end = ftello(mStream.get());
    if (end < 0) {
        return LastError();
    }
    mSize = mPosition = static_cast<std::uint64_t>(end);
    mLast = Last::Neither;
    return {};
}

// The C library asks for a seek between reading and writing.
std::error_code File::Turn(Last direction) {
    if (!mStream || (mLast != direction && mLast != Last::Neither)) {
        if (const auto error = Seek(mPosition)) {
            return error;
        }
    }
    mLast = direction;
    return {};
}

// The C library drops what it could not write, so a later flush succeeds without it.
std::error_code File::NoteWriteError() {
    mWriteError = LastError();
    return mWriteError;
}

}  // namespace plat::fs
