#pragma once

#include <cstdint>
#include <cstring>
#include <string>

#include "BIN/ios.h"
#include "FIL/file.h"

namespace bin::impl {

// The reading half of the file streams, with a position of its own. Single values come out of a
// window: a part of the file that was read at once.
class FileReader_t {
public:
    FileReader_t(fil::File_t& file, ios& state) : mFile(file), mState(state) {}

    void Start(std::uint64_t position);       // in a file that was just opened
    void ForgetWindow() { mWindowSize = 0; }  // when the file is written to

    void Read(void* destination, std::uint64_t count) {
        // Most reads end before the window does, so they can't meet the end of the file.
        const std::uint64_t offset = mPosition - mWindowStart;
        if (mState.good() && offset < mWindowSize && count < mWindowSize - offset) {
            std::memcpy(destination, mWindow + offset, count);
            mPosition += count;
        } else {
            ReadAnywhere(destination, count);
        }
    }
    void ReadString(std::string& text);
    void Skip(std::uint64_t count);
    int Peek();
    void Seek(std::uint64_t position);
    std::int64_t Position() const;  // -1 when not open or failed
    std::uint64_t Remaining() const;

private:
    static constexpr std::uint64_t cWindowSize = 4096;

    void ReadAnywhere(void* destination, std::uint64_t count);

    fil::File_t& mFile;
    ios& mState;
    std::uint64_t mPosition = 0;
    std::uint64_t mWindowStart = 0;
    std::uint64_t mWindowSize = 0;
    char mWindow[cWindowSize];
};

}  // namespace bin::impl
