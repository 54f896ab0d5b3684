#include "BIN/memstream.h"

#include <algorithm>
#include <cstring>

namespace bin {

istream& imemstream::ignore(std::uint64_t count) {
    if (!fail()) {
        mPosition += std::min(count, RemainingSize());
    }
    return *this;
}

istream& imemstream::ignore_string() {
    std::string skipped;
    StringInput(skipped);
    return *this;
}

int imemstream::peek() {
    return good() && RemainingSize() > 0 ? static_cast<unsigned char>(mFirst[mPosition]) : -1;
}

istream& imemstream::seekg(std::uint64_t position) {
    if (fail()) {
        return *this;
    }
    if (position > mSize) {
        setstate(failbit);
    } else {
        mPosition = position;
    }
    return *this;
}

std::int64_t imemstream::tellg() {
    return bad() ? -1 : static_cast<std::int64_t>(mPosition);
}

void imemstream::BinInput(void* destination, std::uint64_t count) {
    if (CanRead(count)) {
        std::copy_n(mFirst + mPosition, count, static_cast<char*>(destination));
        mPosition += count;
    }
}

std::uint64_t imemstream::RemainingSize() {
    return mSize == gcUnknownSize ? gcUnknownSize : mSize - mPosition;
}

void imemstream::StringInput(std::string& text) {
    if (fail()) {
        return;
    }
    const char* const first = mFirst + mPosition;
    const void* const zero = std::memchr(first, '\0', RemainingSize());
    if (zero == nullptr) {
        setstate(failbit);
        return;
    }
    text.assign(first, static_cast<const char*>(zero));
    mPosition += text.size() + 1;
}

bool imemstream::CanRead(std::uint64_t count) {
    if (!fail() && count > RemainingSize()) {
        setstate(failbit);
    }
    return !fail();
}

ostream& omemstream::seekp(std::uint64_t position) {
    mPosition = position;
    return *this;
}

std::int64_t omemstream::tellp() {
    return static_cast<std::int64_t>(mPosition);
}

void omemstream::BinOutput(const void* source, std::uint64_t count) {
    std::copy_n(static_cast<const char*>(source), count, mFirst + mPosition);
    mPosition += count;
}

}  // namespace bin
