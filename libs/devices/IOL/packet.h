#pragma once

#include "IOL/frame.h"

namespace iol {

// A typed message: an id, and fields that can be read from a frame and written into one. A plain
// packet has none.
//
// A packet with fields says in `Read` and `Write` what they are, in the order on the wire. Lists
// grow with each frame that a packet accepts, so use a new packet for each wait.
class Packet_t {
public:
    explicit Packet_t(unsigned short id) : mId(id) {}
    virtual ~Packet_t() = default;

    // Throws BadFrame_t when the bytes are too few or invalid; extra bytes are ignored. A frame of
    // another id is a mistake of the caller, which ends the process.
    virtual void AcceptFrame(const Frame_t& frame);
    virtual Frame_t ProduceFrame() const;

    unsigned short Id() const { return mId; }

protected:
    // Sets failbit for a value that the field cannot have.
    virtual void Read(FrameStream_t& /*in*/) {}
    virtual void Write(FrameStream_t& /*out*/) const {}

private:
    unsigned short mId;
};

}  // namespace iol
