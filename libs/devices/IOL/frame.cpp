/*
 * Moves bytes between streams and frames. A frame gets its bytes once, in its constructor, and
 * then hands them out as const, so copies can share them.
 */
#include "IOL/frame.h"

#include <limits>

#include "GLO/hex_dump.h"
#include "IOL/exception.h"

namespace iol {

FrameStream_t::FrameStream_t(const Frame_t& frame) : stringstream(frame.Bytes()) {}

std::vector<char> FrameStream_t::Rest() {
    std::vector<char> bytes(RemainingSize());
    if (!bytes.empty()) {  // reading nothing at the end would count as a failure
        BinInput(bytes.data(), bytes.size());
    }
    return bytes;
}

Frame_t::Frame_t(unsigned short id, FrameStream_t& stream) : mId(id), mData(new Data_t) {
    // Keeps to the 32-bit count that the other constructor takes; a longer rest throws before any
    // byte is read.
    if (stream.RemainingSize() > std::numeric_limits<std::uint32_t>::max()) {
        throw Exception_t(__FILE__, __LINE__);
    }
    mData->bytes = stream.Rest();
}

Frame_t::Frame_t(unsigned short id, const void* bytes, std::uint32_t count)
    : mId(id), mData(new Data_t) {
    const char* const first = static_cast<const char*>(bytes);
    // The bytes are copied, so the caller may reuse its buffer at once; a count of 0 gives an
    // empty frame.
    mData->bytes.assign(first, first + count);
}

void Frame_t::Write(std::wostream& out) const {
    out << L"Frame: (ID,DATA)\nID: " << mId << L"\n";
    const std::vector<char>& bytes = Bytes();
    glo::HexValueDump({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, out,
                      true);
}

}  // namespace iol
