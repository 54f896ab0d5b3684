/*
 * Puts the small packets of the application channel on the wire and takes them off again. Each
 * Read and Write pair must name the same fields in the same order, since the types of the fields
 * alone decide the layout.
 */
#include "IOA/packets.h"

#include "WIN/encoding.h"

namespace ioa {

namespace {

constexpr DataRqst_t::Rqst_t cLastRequest = 12;

}  // namespace

void DataRqst_t::Read(iol::FrameStream_t& in) {
    unsigned short mask = 0;
    in >> mask;
    // Bits above 12 are dropped, so a mask of F001 gives requests 0 and 12 and is written back as
    // 1001.
    for (Rqst_t request = 0; request <= cLastRequest; ++request) {
        if ((mask >> request & 1) != 0) {
            requests.insert(request);
        }
    }
}

void DataRqst_t::Write(iol::FrameStream_t& out) const {
    unsigned short mask = 0;
    for (const Rqst_t request : requests) {
        mask |= 1 << request;
    }
    out << mask;
}

void TimeData_t::Read(iol::FrameStream_t& in) {
    in >> month >> day >> year >> hour >> minute >> second;
}

void TimeData_t::Write(iol::FrameStream_t& out) const {
    out << month << day << year << hour << minute << second;
}

void UnitNamePacket_t::Read(iol::FrameStream_t& in) {
    // Has to come before the text, which is converted as it is read.
    in.encodingg(win::Utf8Encoding());
    in >> name;
}

void UnitNamePacket_t::Write(iol::FrameStream_t& out) const {
    out.encodingp(win::Utf8Encoding());
    out << name;
}

void InitFixData_t::Read(iol::FrameStream_t& in) {
    in >> first >> second >> third;
}

void InitFixData_t::Write(iol::FrameStream_t& out) const {
    out << first << second << third;
}

}  // namespace ioa
