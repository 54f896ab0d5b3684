/*
 * Unpacks the turn and its extra bits from a single byte, and stores that byte only in documents
 * whose version has room for it.
 */
#include "UDB/maps/maneuver.h"

#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithManeuvers = 110;

constexpr int cTurnBits = 5;
constexpr std::uint8_t cTurnMask = (1 << cTurnBits) - 1;
constexpr std::uint8_t cRampIsLeft = 0x40;
constexpr std::uint8_t cRampIsExit = 0x80;

}  // namespace

Maneuver_t::Turn_t Maneuver_t::Turn() const {
    return static_cast<Turn_t>(mByte & cTurnMask);
}

unsigned int Maneuver_t::MapJump() const {
    base::Assert(IsMapJump());
    // Byte 0x74 has 20 in its low five bits, BeforeMapBorder, and 3 above them, so the result is
    // 3.
    return mByte >> cTurnBits;
}

bool Maneuver_t::RampIsLeft() const {
    base::Assert(Turn() == Ramp);
    return (mByte & cRampIsLeft) != 0;
}

bool Maneuver_t::RampIsExit() const {
    base::Assert(Turn() == Ramp);
    // Byte 0x8A is turn 10, Ramp, with the exit bit set and the left bit clear.
    return (mByte & cRampIsExit) != 0;
}

void Maneuver_t::Read(doc::Input_t& in) {
    std::uint8_t byte = 0;
    // For older documents nothing is read and the byte stays 0, which is the turn None.
    if (in.DataVersion() >= cFirstVersionWithManeuvers) {
        in >> byte;
    }
    in.Deliver(byte, mByte);
}

void Maneuver_t::Write(doc::Output_t& out) const {
    if (out.DataVersion() >= cFirstVersionWithManeuvers) {
        out << mByte;
    }
}

}  // namespace udb
