#include "BIN/impl/file_access.h"

#include <algorithm>
#include <cstring>

#include "base/files/file_error.h"

namespace bin::impl {

namespace {

template <typename Operation>
void Attempt(ios& state, Operation operation) {
    try {
        operation();
    } catch (const base::file::Exception_t&) {
        state.setstate(ios::badbit);
    }
}

bool IsUsable(const fil::File_t& file, const ios& state) {
    return file.IsOpen() && !state.fail();
}

// Whether the stream can move there; sets failbit beyond the end.
bool CanSeek(const fil::File_t& file, ios& state, std::uint64_t position) {
    if (!IsUsable(file, state)) {
        return false;
    }
    if (position > file.Size()) {
        state.setstate(ios::failbit);
    }
    return !state.fail();
}

// One before the start wraps round to a huge one, which lies beyond the end.
std::uint64_t PositionFrom(std::int64_t offset, std::ios_base::seekdir direction,
                           std::uint64_t current, const fil::File_t& file) {
    const std::uint64_t origin = direction == std::ios_base::cur                    ? current
                                 : direction == std::ios_base::end && file.IsOpen() ? file.Size()
                                                                                    : 0;
    return origin + static_cast<std::uint64_t>(offset);
}

}  // namespace

void FileReader_t::Start(std::uint64_t position) {
    EmptyWindow(position);
    if (mFile.Size() == 0) {
        mState.setstate(ios::eofbit);
    }
}

void FileReader_t::FileChanged() {
    EmptyWindow(Position());
    if (!mState.fail() && Remaining() > 0) {
        mState.clear();  // there is something to read again
    }
}

void FileReader_t::Read(void* destination, std::uint64_t count) {
    if (!CanRead(count)) {
        return;
    }
    Attempt(mState, [&] {
        if (count < cWindowSize) {
            LookAhead(count);
            std::memcpy(destination, mAhead.next, count);
        } else {
            ReadFile(destination, count);
        }
        MoveTo(Position() + count);
    });
}

void FileReader_t::ReadString(std::string& text) {
    std::string found;
    char next = '\0';
    do {
        Read(&next, 1);
        if (mState.fail()) {
            return;
        }
        found += next;
    } while (next != '\0');
    found.pop_back();
    text = std::move(found);
}

void FileReader_t::Skip(std::uint64_t count) {
    if (count > 0 && CanRead(0)) {
        MoveTo(Position() + std::min(count, Remaining()));
    }
}

int FileReader_t::Peek() {
    int next = -1;
    if (mState.good() && Remaining() > 0) {
        Attempt(mState, [&] {
            LookAhead(1);
            next = static_cast<unsigned char>(*mAhead.next);
        });
    }
    return next;
}

void FileReader_t::Seek(std::uint64_t position) {
    if (CanSeek(mFile, mState, position)) {
        mState.clear();
        MoveTo(position);
    }
}

void FileReader_t::Seek(std::int64_t offset, std::ios_base::seekdir direction) {
    Seek(PositionFrom(offset, direction, Position(), mFile));
}

std::int64_t FileReader_t::Tell() const {
    return IsUsable(mFile, mState) ? static_cast<std::int64_t>(Position()) : -1;
}

std::uint64_t FileReader_t::Remaining() const {
    return IsUsable(mFile, mState) ? mFile.Size() - Position() : 0;
}

void FileReader_t::EmptyWindow(std::uint64_t position) {
    mAhead = {mWindow, mWindow, &mState};
    mWindowEnd = position;
}

void FileReader_t::MoveTo(std::uint64_t position) {
    const std::uint64_t left = mWindowEnd - position;  // huge when it lies behind the window
    if (left <= static_cast<std::uint64_t>(mAhead.last - mWindow)) {
        mAhead.next = mAhead.last - left;
    } else {
        EmptyWindow(position);
    }
    if (Remaining() == 0) {
        mState.setstate(ios::eofbit);
    }
}

bool FileReader_t::CanRead(std::uint64_t count) {
    if (!mState.fail() && (!mFile.IsOpen() || mState.eof() || count > Remaining())) {
        mState.setstate(ios::failbit);
    }
    return !mState.fail();
}

// Sees to it that so many bytes, at most a window full, are ahead.
void FileReader_t::LookAhead(std::uint64_t count) {
    if (static_cast<std::uint64_t>(mAhead.last - mAhead.next) >= count) {
        return;
    }
    const std::uint64_t size = std::min(Remaining(), cWindowSize);
    EmptyWindow(Position());
    ReadFile(mWindow, size);
    mWindowEnd += size;
    mAhead.last += size;
}

void FileReader_t::ReadFile(void* destination, std::uint64_t count) {
    if (mFile.ReadAt(Position(), destination, count) < count) {  // somebody has cut it meanwhile
        throw base::file::Exception_t(__FILE__, __LINE__, mFile.Name());
    }
}

void FileWriter_t::Write(const void* source, std::uint64_t count) {
    if (!IsUsable(mFile, mState)) {
        return;
    }
    Attempt(mState, [&] {
        mFile.AbsoluteSeek(mPosition);
        mFile.Write(source, count);
        mPosition = mFile.CurrentPosition();  // in a file to append to, the end
    });
}

void FileWriter_t::Seek(std::uint64_t position) {
    if (CanSeek(mFile, mState, position)) {
        mPosition = position;
    }
}

void FileWriter_t::Seek(std::int64_t offset, std::ios_base::seekdir direction) {
    Seek(PositionFrom(offset, direction, mPosition, mFile));
}

std::int64_t FileWriter_t::Tell() const {
    return IsUsable(mFile, mState) ? static_cast<std::int64_t>(mPosition) : -1;
}

bool OpenFile(fil::File_t& file, ios& state, const std::wstring& path,
              fil::FileIntf_t::OpenFor_t mode, fil::FileIntf_t::ShareMode_t share) {
    Attempt(state, [&] { file.Open(path, mode, share); });
    return file.IsOpen();
}

void CloseFile(fil::File_t& file, ios& state) {
    if (file.IsOpen()) {
        state.clear();
        Attempt(state, [&] { file.Close(); });
    }
}

}  // namespace bin::impl
