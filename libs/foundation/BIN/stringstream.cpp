/*
 * Keeps a growing byte buffer, with reads at mGet and writes at mPut moving independently. Reads
 * ask CanRead first and finish with Advance, which sets eofbit as soon as the last byte is taken,
 * not when a later read misses it. Both directions share one error state: after a failed read,
 * BinOutput drops its bytes until the state is cleared.
 */
#include "BIN/stringstream.h"

#include <algorithm>

namespace bin {

istream& stringstream::ignore(std::uint64_t count) {
    // CanRead(0) needs no bytes but still fails when eofbit is set.
    if (count > 0 && CanRead(0)) {
        Advance(std::min(count, RemainingSize()));
    }
    return *this;
}

istream& stringstream::ignore_string() {
    std::string skipped;
    StringInput(skipped);
    return *this;
}

int stringstream::peek() {
    return good() && RemainingSize() > 0 ? static_cast<unsigned char>(mBuffer[mGet]) : -1;
}

istream& stringstream::seekg(std::uint64_t position) {
    if (fail()) {
        return *this;
    }
    // The end itself is a valid position. An eofbit stays set, so reading again needs clear() as
    // well.
    if (position > mBuffer.size()) {
        setstate(failbit);
    } else {
        mGet = position;
    }
    return *this;
}

std::int64_t stringstream::tellg() {
    return bad() ? -1 : static_cast<std::int64_t>(mGet);
}

void stringstream::BinInput(void* destination, std::uint64_t count) {
    if (CanRead(count)) {
        std::copy_n(mBuffer.begin() + mGet, count, static_cast<char*>(destination));
        Advance(count);
    }
}

std::uint64_t stringstream::RemainingSize() {
    // Buffer() lets a caller shrink the buffer below mGet; the minimum keeps the difference from
    // wrapping around.
    return mBuffer.size() - std::min<std::uint64_t>(mGet, mBuffer.size());
}

void stringstream::StringInput(std::string& text) {
    if (!CanRead(1)) {
        return;
    }
    const auto first = mBuffer.begin() + mGet;
    const auto zero = std::find(first, mBuffer.end(), '\0');
    // Without a zero byte, the caller's text and the position stay as they were.
    if (zero == mBuffer.end()) {
        setstate(failbit);
        return;
    }
    text.assign(first, zero);
    Advance(text.size() + 1);
}

ostream& stringstream::seekp(std::uint64_t position) {
    mBuffer.resize(std::max<std::uint64_t>(mBuffer.size(), position));
    mPut = position;
    return *this;
}

std::int64_t stringstream::tellp() {
    return static_cast<std::int64_t>(mPut);
}

void stringstream::BinOutput(const void* source, std::uint64_t count) {
    if (fail()) {
        return;
    }
    // Grows only past the end: one byte written at position 1 of 5 leaves the size at 5.
    mBuffer.resize(std::max<std::uint64_t>(mBuffer.size(), mPut + count));
    std::copy_n(static_cast<const char*>(source), count, mBuffer.begin() + mPut);
    mPut += count;
}

bool stringstream::CanRead(std::uint64_t count) {
    if (!fail() && (eof() || count > RemainingSize())) {
        setstate(failbit);
    }
    return !fail();
}

void stringstream::Advance(std::uint64_t count) {
    mGet += count;
    if (mGet == mBuffer.size()) {
        setstate(eofbit);
    }
}

}  // namespace bin
