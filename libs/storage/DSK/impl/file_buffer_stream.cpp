#include "DSK/impl/file_buffer_stream.h"

#include <algorithm>

namespace dsk {

bin::istream& IFileBufStream_t::ignore(std::uint64_t count) {
    if (!fail()) {
        mPosition += std::min(count, RemainingSize());
        NoteEnd();
    }
    return *this;
}

bin::istream& IFileBufStream_t::ignore_string() {
    std::string skipped;
    StringInput(skipped);
    return *this;
}

int IFileBufStream_t::peek() {
    if (!isopen() || fail() || RemainingSize() == 0) {
        return -1;
    }
    std::uint8_t byte = 0;
    std::uint64_t position = mPosition;
    mBuffer.Read(&byte, 1, position);
    return byte;
}

bin::istream& IFileBufStream_t::seekg(std::uint64_t position) {
    if (position > mBuffer.Size()) {
        setstate(failbit);
    } else if (!fail()) {
        mPosition = position;
    }
    return *this;
}

std::int64_t IFileBufStream_t::tellg() {
    return isopen() && !fail() ? static_cast<std::int64_t>(mPosition) : -1;
}

void IFileBufStream_t::BinInput(void* destination, std::uint64_t count) {
    if (!good() || count > RemainingSize()) {
        setstate(failbit);
        return;
    }
    mBuffer.Read(destination, count, mPosition);
    NoteEnd();
}

std::uint64_t IFileBufStream_t::RemainingSize() {
    return mBuffer.Size() - std::min(mPosition, mBuffer.Size());
}

void IFileBufStream_t::StringInput(std::string& text) {
    int byte = get();
    if (fail()) {
        return;
    }
    for (text.clear(); byte != 0; byte = eof() ? 0 : get()) {
        text += static_cast<char>(byte);
    }
}

void IFileBufStream_t::NoteEnd() {
    if (RemainingSize() == 0) {
        setstate(eofbit);
    }
}

bin::ostream& OFileBufStream_t::seekp(std::uint64_t position) {
    if (position > mBuffer.Size()) {
        setstate(failbit);
    } else if (!fail()) {
        mPosition = position;
    }
    return *this;
}

std::int64_t OFileBufStream_t::tellp() {
    return isopen() && !fail() ? static_cast<std::int64_t>(mPosition) : -1;
}

void OFileBufStream_t::BinOutput(const void* source, std::uint64_t count) {
    if (!fail()) {
        mBuffer.Write(source, count, mPosition);
    }
}

}  // namespace dsk
