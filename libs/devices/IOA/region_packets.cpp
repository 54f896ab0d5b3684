/*
 * Turns the region packets into bytes and back. Packet_t calls Read and Write, so each pair must
 * handle the same fields in the same order and width. A Read that meets an impossible value sets
 * failbit, which Packet_t::AcceptFrame turns into BadFrame_t. The 64-bit sizes of the checksum
 * packets travel as two 32-bit halves, split and joined by the helpers here.
 */
#include "IOA/region_packets.h"

#include <limits>

#include "IOA/exception.h"

namespace ioa {

namespace {

constexpr int cHighestStatus = 11;

unsigned int HighHalf(unsigned long long size) {
    return static_cast<unsigned int>(size >> 32);
}

unsigned int LowHalf(unsigned long long size) {
    return static_cast<unsigned int>(size);
}

// Widening comes before the shift, since shifting a 32-bit value by 32 is undefined. Halves 1 and
// 2 give 4294967298.
unsigned long long Joined(unsigned int high, unsigned int low) {
    return static_cast<unsigned long long>(high) << 32 | low;
}

}  // namespace

void RgnSize_t::Read(iol::FrameStream_t& in) {
    in >> size >> region;
}

void RgnSize_t::Write(iol::FrameStream_t& out) const {
    out << size << region;
}

// The lower half of the size comes first here, and last in the answer.
void RgnChecksumRqst_t::Read(iol::FrameStream_t& in) {
    unsigned char regionByte = 0;
    unsigned char reserved = 0;
    unsigned int low = 0;
    unsigned int high = 0;
    in >> regionByte >> reserved >> interval >> low >> high;
    region = regionByte;
    size = Joined(high, low);
}

void RgnChecksumRqst_t::Write(iol::FrameStream_t& out) const {
    // The region has one byte on the wire: without this test 256 would go out as region 0.
    if (region > std::numeric_limits<unsigned char>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"region above 255");
    }
    constexpr unsigned char cReserved = 0;
    out << static_cast<unsigned char>(region) << cReserved << interval << LowHalf(size)
        << HighHalf(size);
}

void RgnProgressPacket_t::Read(iol::FrameStream_t& in) {
    in >> completed >> second >> third;
}

void RgnProgressPacket_t::Write(iol::FrameStream_t& out) const {
    out << completed << second << third;
}

// The fields are read first, so they are filled in even when the status makes this throw. A frame
// that is too short throws BadFrame_t before the status is looked at.
void RgnChecksum_t::AcceptFrame(const iol::Frame_t& frame) {
    Packet_t::AcceptFrame(frame);
    if (status != 0) {
        throw ChecksumFailed_t(__FILE__, __LINE__);
    }
}

void RgnChecksum_t::Read(iol::FrameStream_t& in) {
    unsigned char reserved = 0;
    unsigned int low = 0;
    unsigned int high = 0;
    in >> status >> region >> reserved >> high >> low >> unused >> checksum;
    size = Joined(high, low);
}

void RgnChecksum_t::Write(iol::FrameStream_t& out) const {
    constexpr unsigned char cReserved = 0;
    out << status << region << cReserved << HighHalf(size) << LowHalf(size) << unused << checksum;
}

void RgnStatus_t::Read(iol::FrameStream_t& in) {
    short value = 0;
    in >> value;
    // The value is signed on the wire, so negative ones have to be ruled out as well.
    if (value < 0 || value > cHighestStatus) {
        in.setstate(bin::ios::failbit);
    }
    status = value;
}

void RgnStatus_t::Write(iol::FrameStream_t& out) const {
    out << static_cast<short>(status);
}

void RgnData_t::Read(iol::FrameStream_t& in) {
    in >> offset;
    // The data has no length field: it is whatever follows the offset, possibly nothing.
    data = in.Rest();
}

void RgnData_t::Write(iol::FrameStream_t& out) const {
    out << offset;
    out.write(data.data(), data.size());
}

}  // namespace ioa
