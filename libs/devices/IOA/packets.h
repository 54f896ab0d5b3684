#pragma once

#include <set>
#include <string>

#include "IOA/packet.h"

// The small packets of the application channel. Texts are UTF-8 on the wire.
namespace ioa {

using UnitIdPacket_t = Packet_t<38, unsigned int>;
using DeviceDisconnectTimeout_t = Packet_t<1523, unsigned int>;

// What a unit shall report without being asked, each by the number of its bit.
class DataRqst_t : public iol::Packet_t {
public:
    using Rqst_t = unsigned int;  // 0 to 12

    explicit DataRqst_t(unsigned short id) : Packet_t(id) {}

    std::set<Rqst_t> requests;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// The unit's date and time, UTC. Nothing checks the fields.
class TimeData_t : public iol::Packet_t {
public:
    TimeData_t() : Packet_t(14) {}

    unsigned char month = 1;
    unsigned char day = 1;
    unsigned short year = 0;
    short hour = 0;
    unsigned char minute = 0;
    unsigned char second = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// Follows the date and time that a unit is to take over.
using TimeDataCmplt_t = Packet_t<47, short>;

// The name that the user gave the unit.
class UnitNamePacket_t : public iol::Packet_t {
public:
    explicit UnitNamePacket_t(const std::wstring& name = {}) : Packet_t(525), name(name) {}

    std::wstring name;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// How far the unit's first fix has come. All bits are set as long as it has not answered.
class InitFixData_t : public iol::Packet_t {
public:
    InitFixData_t() : Packet_t(1501) {}

    unsigned char first = 0xFF;
    unsigned char second = 0xFF;
    unsigned short third = 0xFFFF;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa
