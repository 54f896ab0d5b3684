#pragma once

#include <vector>

#include "IOA/packet.h"

// Packets about the regions of a unit's memory: asking for their size and checksum, and filling
// them (IOA/file_sender.h).
namespace ioa {

using RgnSizeRqst_t = Packet_t<980, unsigned char>;

class RgnSize_t : public iol::Packet_t {
public:
    RgnSize_t() : Packet_t(981) {}

    long long size = 0;  // 0 or less for a region that the unit does not have
    unsigned char region = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

class RgnChecksumRqst_t : public iol::Packet_t {
public:
    RgnChecksumRqst_t() : Packet_t(932) {}
    RgnChecksumRqst_t(unsigned short region, unsigned long long size)
        : Packet_t(932), region(region), size(size) {}

    unsigned short region = 0;  // producing one above 255 throws base::except::OutOfRange_t
    unsigned short interval = 1000;
    unsigned long long size = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// How far the unit has come with a checksum.
class RgnProgressPacket_t : public iol::Packet_t {
public:
    RgnProgressPacket_t() : Packet_t(937) {}

    unsigned long long completed = 0;
    unsigned long long second = 0;
    unsigned char third = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Accepting one with another status than 0 throws ChecksumFailed_t.
class RgnChecksum_t : public iol::Packet_t {
public:
    RgnChecksum_t() : Packet_t(993) {}

    void AcceptFrame(const iol::Frame_t& frame) override;

    unsigned short status = 0;
    unsigned char region = 0;
    unsigned long long size = 0;
    unsigned int unused = 0;
    unsigned int checksum = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Announces data for a region; the unit answers with its status.
using RgnStart_t = Packet_t<75, short>;

class RgnStatus_t : public iol::Packet_t {
public:
    RgnStatus_t() : Packet_t(74) {}

    int status = 0;  // 0 accepts; 1 to 11 refuse

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

class RgnData_t : public iol::Packet_t {
public:
    RgnData_t() : Packet_t(36) {}
    RgnData_t(unsigned int offset, const char* bytes, std::size_t count)
        : Packet_t(36), offset(offset), data(bytes, bytes + count) {}

    unsigned int offset = 0;  // of the first byte in the region
    std::vector<char> data;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Ends the data of a region, whole or not.
using RgnCmplt_t = Packet_t<45, short>;

}  // namespace ioa
