#pragma once

#include <algorithm>
#include <cstdint>
#include <stdexcept>
#include <string>

namespace map_writer {

inline void Require(bool condition, const std::string& what) {
    if (!condition) {
        throw std::invalid_argument(what);
    }
}

// The low bytes of a number, the lowest first.
inline std::string Number(std::int64_t value, std::size_t size) {
    std::string bytes;
    for (; bytes.size() < size; value >>= 8) {
        bytes += static_cast<char>(value);
    }
    return bytes;
}

// How many bytes a reference to one of `count` records takes.
inline int WidthFor(std::int64_t count) {
    return count < 1 << 8 ? 1 : count < 1 << 16 ? 2 : count < 1 << 24 ? 3 : 4;
}

// A number whose low bits tell its length.
inline std::string VarNumber(std::int64_t value) {
    for (int size = 1; size <= 3; ++size) {
        if (value < 1 << 7 * size) {
            return Number(value << size | 1 << (size - 1), size);
        }
    }
    return Number(value << 3, 4);
}

inline std::string WithLength(const std::string& bytes) {
    return VarNumber(bytes.size()) + bytes;
}

class Bits_t {
public:
    void LowestFirst(std::int64_t value, int width) {
        for (int i = 0; i < width; ++i) {
            Put(value >> i & 1, mCount % 8);
        }
    }
    void HighestFirst(std::int64_t value, int width) {
        while (width-- > 0) {
            Put(value >> width & 1, 7 - mCount % 8);
        }
    }
    int Spare() const { return mBytes.size() * 8 - mCount; }
    const std::string& Bytes() const { return mBytes; }

private:
    void Put(bool bit, int place) {
        mBytes.resize(mCount++ / 8 + 1);
        mBytes.back() |= bit << place;
    }

    std::string mBytes;
    std::size_t mCount = 0;
};

// A header of any length, and the tables behind it. Fields that the header is too short for are
// lost. `base` is where the subfile is to lie in its file.
class Subfile_t {
public:
    Subfile_t(const std::string& kind, std::size_t headerLength, std::size_t base = 0)
        : mHeader(headerLength, '\0'), mBase(base) {
        const std::string created = Number(2019, 2) + "\3\7\16\5\11";  // 7 March, 14:05:09
        Put(0, Number(headerLength, 2) + "BRELKO " + kind + Number(1, 2) + created);
    }

    void Put(std::size_t at, const std::string& field) {
        if (at < mHeader.size()) {
            field.copy(&mHeader[at], mHeader.size() - at);
        }
    }

    // Where the next table will lie.
    std::size_t End() const { return mBase + mHeader.size() + mTables.size(); }
    void Append(const std::string& table) { mTables += table; }

    // Appends a table, and puts its offset, its size and `more` at `at`.
    void Table(std::size_t at, const std::string& table, const std::string& more = {}) {
        Put(at, Number(End(), 4) + Number(table.size(), 4) + more);
        Append(table);
    }

    std::string Bytes() const { return mHeader + mTables; }

private:
    std::string mHeader;
    std::string mTables;
    std::size_t mBase;
};

}  // namespace map_writer
