#pragma once

#include <cstdint>
#include <ostream>
#include <vector>

#include "BIN/stringstream.h"
#include "GLO/smart_ptr.h"

namespace iol {

class Frame_t;

// What packets read their fields from, and write them to.
class FrameStream_t : public bin::stringstream {
public:
    FrameStream_t() = default;
    explicit FrameStream_t(const std::vector<char>& bytes) : stringstream(bytes) {}
    explicit FrameStream_t(const Frame_t& frame);

    // Takes all bytes that are left, which may be none.
    std::vector<char> Rest();
};

// One unit of a conversation with a device: what kind of packet it is, and its bytes. Copies share
// the bytes.
class Frame_t {
public:
    struct Data_t : public glo::RefCounter_t {
        std::vector<char> bytes;
    };

    // Takes what is left to be read in the stream.
    Frame_t(unsigned short id, FrameStream_t& stream);
    Frame_t(unsigned short id, const void* bytes, std::uint32_t count);

    unsigned short Id() const { return mId; }
    const std::vector<char>& Bytes() const { return mData->bytes; }

    // Writes a dump of the frame, for debugging.
    void Write(std::wostream& out) const;

private:
    unsigned short mId;
    glo::SmartPtr_t<Data_t> mData;
};

}  // namespace iol
