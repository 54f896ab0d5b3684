/*
 * Holds a message as an id and its bytes, filled from a stream or from memory, and prints it as a
 * hex dump.
 */
#include "IOL/frame.h"

#include <limits>

#include "GLO/hex_dump.h"
#include "IOL/exception.h"

namespace iol {

FrameStream_t::FrameStream_t(const Frame_t& frame) : stringstream(frame.Bytes()) {}

Frame_t::Frame_t(unsigned short id, FrameStream_t& stream) : mId(id), mData(new Data_t) {
    // Only what has not been read yet goes into the frame, and reading it uses up the stream.
    const std::uint64_t size = stream.RemainingSize();
    // Checked before the buffer is allocated; a frame's length must fit into 32 bits.
    if (size > std::numeric_limits<std::uint32_t>::max()) {
        throw Exception_t(__FILE__, __LINE__);
    }
    mData->bytes.resize(size);
    stream.read(mData->bytes.data(), size);
}

Frame_t::Frame_t(unsigned short id, const void* bytes, std::uint32_t count)
    : mId(id), mData(new Data_t) {
    const char* const first = static_cast<const char*>(bytes);
    mData->bytes.assign(first, first + count);
}

void Frame_t::Write(std::wostream& out) const {
    out << L"Frame: (ID,DATA)\nID: " << mId << L"\n";
    const std::vector<char>& bytes = Bytes();
    glo::HexValueDump({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, out,
                      true);
}

}  // namespace iol
