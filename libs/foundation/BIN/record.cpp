/*
 * Moves records between their own buffer and an outer stream, framed by a length and a letter.
 * Writing checks the length before the first byte goes out. Reading takes the two parts of the
 * frame in the order of each form, then leaves the rest to ReadRecord, which fills the buffer
 * directly and sets the record's state and positions to match.
 */
#include "BIN/record.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "base/except.h"

namespace bin {

namespace {

template <typename Length>
Length StoredLength(const stringstream& record) {
    // For an unsigned short, 65535 bytes still fit and 65536 throw.
    if (record.Buffer().size() > std::numeric_limits<Length>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"record too long for its length");
    }
    return static_cast<Length>(record.Buffer().size());
}

// A damaged length can ask for gigabytes, so room is made only as the bytes arrive.
void ReadContent(istream& in, std::uint64_t length, std::vector<char>& content) {
    constexpr std::uint64_t cBlock = 1 << 20;
    content.clear();
    while (content.size() < length) {
        const std::uint64_t start = content.size();
        const std::uint64_t wanted = std::min(cBlock, length - start);
        content.resize(start + wanted);
        in.read(content.data() + start, wanted);
        // A short read can leave failbit unset, so it is set here; the bytes that did arrive are
        // kept.
        if (in.gcount() < wanted) {
            content.resize(start + in.gcount());
            in.setstate(ios::badbit | ios::failbit);
            return;
        }
    }
}

// What follows the two parts of the frame.
template <typename Record>
istream& ReadRecord(istream& in, char type, std::uint64_t length, Record& record) {
    if (in.fail()) {  // a frame that was begun and not finished
        in.setstate(ios::badbit);
        return in;
    }
    record.type = type;
    ReadContent(in, length, record.Buffer());
    // The state comes first, because seekg does nothing while the record has failed. Filling the
    // buffer moved neither position: reading now starts at 0, and further writes append.
    record.clear();
    record.seekg(0);
    record.seekp(record.Buffer().size());
    record.encodingg(in.encodingg());
    return in;
}

}  // namespace

ostream& operator<<(ostream& out, record_t& record) {
    out << StoredLength<unsigned int>(record) << record.type;
    out.write(record.Buffer().data(), record.Buffer().size());
    record.clear();
    record.seekg(record.Buffer().size());
    record.seekp(0);
    return out;
}

ostream& operator<<(ostream& out, oldrecord_t& record) {
    const auto length = StoredLength<unsigned short>(record);
    out << record.type << length;
    out.write(record.Buffer().data(), length);
    record.clear();
    record.seekg(length);
    return out;
}

istream& operator>>(istream& in, record_t& record) {
    unsigned int length = 0;
    char type = '\0';
    in >> length;
    // The record is untouched so far, and no badbit is added: a source that ends between two
    // records is not damaged.
    if (in.fail()) {
        return in;
    }
    in >> type;
    return ReadRecord(in, type, length, record);
}

istream& operator>>(istream& in, oldrecord_t& record) {
    unsigned short length = 0;
    char type = '\0';
    in >> type;
    if (in.fail()) {
        return in;
    }
    in >> length;
    return ReadRecord(in, type, length, record);
}

}  // namespace bin
