#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "UNT/core/bytes.h"
#include "UNT/core/status.h"

namespace fil {
class FileIntf_t;
}

namespace unt {

// A place in a file. Stored offsets have 32 bits and are summed in 64, so that no sum wraps round
// to a place that exists.
using FilePos_t = std::uint64_t;

// The engine reads nothing at or above this place.
inline constexpr FilePos_t gcFilePosLimit = FilePos_t{1} << 31;

// The guarded file under all that the engine reads: no place or count from a damaged map can lead
// outside it, and what the file underneath throws becomes Status_t::Failure.
//
// It is a handle, and may be empty. Copies share the file and its position; the last one closes
// it. All of them together serve one thread at a time. Use it through the functions below.
class File_t {
public:
    File_t() = default;

    // Nobody else may read `file` from now on, because its buffer is read in place. `failed` is
    // called when a read throws, with that as the current exception.
    explicit File_t(std::unique_ptr<fil::FileIntf_t> file, std::function<void()> failed = {});

    explicit operator bool() const { return mState != nullptr; }
    friend bool operator==(const File_t&, const File_t&) = default;

    // At most gcFilePosLimit; 0 for an empty handle.
    FilePos_t Size() const { return mState ? mState->size : 0; }

    // Whether `count` bytes lie at `pos`. Ask before a stored length sizes anything.
    bool Holds(FilePos_t pos, std::uint64_t count) const {
        return pos <= Size() && count <= Size() - pos;
    }

    // Some bytes around `pos` that are ready in memory, and where the first lies in the file.
    struct Page_t {
        FilePos_t start = 0;
        Bytes_t bytes;
    };

    // Has no bytes at the end of the file or when they can't be read. They hold until the next
    // read through this handle or a copy.
    Page_t PageAt(FilePos_t pos) const {
        if (mState && pos - mState->page.start < mState->page.bytes.size()) {
            return mState->page;
        }
        return LoadPage(pos);
    }

    FilePos_t Position() const { return mState ? mState->position : 0; }
    void MoveTo(FilePos_t pos) const {
        if (mState) {
            mState->position = pos;
        }
    }

private:
    struct State_t {
        FilePos_t size = 0;
        FilePos_t position = 0;
        Page_t page;
    };
    struct Source_t;

    Page_t LoadPage(FilePos_t pos) const;

    std::shared_ptr<State_t> mState;  // always a Source_t
};

inline bool MDB_fopen_chk(const File_t& file) {
    return static_cast<bool>(file);
}

// Empties the handle. Failure when it was empty.
Status_t mdb_fclose(File_t& file);

// The bytes from `pos` on that are ready in memory, one at least unless the file ends there or
// fails. They die with the next read of the file, so a reader keeps its place and asks again.
inline Bytes_t mdb_get_fbuf(const File_t& file, FilePos_t pos) {
    const File_t::Page_t page = file.PageAt(pos);
    return page.bytes.empty() ? Bytes_t() : page.bytes.subspan(pos - page.start);
}

// For reading backwards: the bytes that are ready in memory up to the one at `pos`, which is the
// last of them.
inline Bytes_t mdb_get_fbuf_back(const File_t& file, FilePos_t pos) {
    const File_t::Page_t page = file.PageAt(pos);
    return page.bytes.empty() ? Bytes_t() : page.bytes.first(pos - page.start + 1);
}

// Reads a window that may be longer than what is left: `count` tells how many bytes came, and the
// rest is zeroed. Failure when it begins at or beyond the end, unless it asks for no bytes.
Status_t mdb_fread_window(const File_t& file, FilePos_t pos, std::span<std::uint8_t> bytes,
                          std::size_t& count);

// Reads a header or record, all of which must be there. Every read leaves the file's position
// behind the last byte that came.
inline Status_t mdb_fread(const File_t& file, FilePos_t pos, std::span<std::uint8_t> bytes) {
    if (const Bytes_t ready = mdb_get_fbuf(file, pos); ready.size() > bytes.size()) {
        std::copy_n(ready.begin(), bytes.size(), bytes.begin());
        file.MoveTo(pos + bytes.size());
        return Status_t::Ok;
    }
    std::size_t count = 0;
    UNT_TRY(mdb_fread_window(file, pos, bytes, count));
    return count == bytes.size() ? Status_t::Ok : Status_t::Failure;
}

// Goes on where the last read ended, or where mdb_fseek() went.
inline Status_t mdb_fread_on(const File_t& file, std::span<std::uint8_t> bytes) {
    return mdb_fread(file, file.Position(), bytes);
}

// Reads a little-endian number of `size` bytes; more than four is a Failure. Of a number that is
// wider than `value` the low bits are kept. A failure leaves `value` as it was.
template <std::unsigned_integral Number>
requires(sizeof(Number) <= sizeof(std::uint32_t)) Status_t
    mdb_fread_number(const File_t& file, FilePos_t pos, Number& value,
                     std::size_t size = sizeof(Number)) {
    std::array<std::uint8_t, sizeof(std::uint32_t)> bytes{};
    if (size > bytes.size()) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fread(file, pos, std::span(bytes).first(size)));
    value = static_cast<Number>(U32At(bytes, 0));
    return Status_t::Ok;
}

// Failure, and no move, beyond the end. For the end itself ask File_t::Size().
Status_t mdb_fseek(const File_t& file, FilePos_t pos);

inline FilePos_t mdb_ftell(const File_t& file) {
    return file.Position();
}

}  // namespace unt
