#pragma once

#include <cstdint>

#include "DOC/fwd.h"

namespace udb {

// What to do at a point of a route, in one byte: the turn in the low five bits, and above them
// three bits whose meaning depends on the turn. The numbers are those that the map engine gives
// (Code_t in RTE/guide/maneuver.h), and ART adds the two ends of a leg.
class Maneuver_t {
public:
    enum Turn_t : std::uint8_t {
        None = 0,
        SlightRight = 1,
        Right = 2,
        SharpRight = 3,
        UTurn = 4,
        SharpLeft = 5,
        Left = 6,
        SlightLeft = 7,
        Straight = 8,
        JunctionView = 9,
        Ramp = 10,
        LeaveRamp = 11,
        EnterSpecialLink = 12,
        LeaveSpecialLink = 13,
        EnterRoundabout = 14,
        RoundaboutExitCounterClockwise = 15,  // the first four exits
        RoundaboutExitClockwise = 16,
        TurnOnWideAreaMap = 17,
        LateRoundaboutExitCounterClockwise = 18,  // the next four
        LateRoundaboutExitClockwise = 19,
        BeforeMapBorder = 20,
        AfterMapBorder = 21,
        StartOfLeg = 22,
        EndOfLeg = 23,
        KeepLeft = 24,  // at forks of any roads, not only motorways
        KeepRight = 25,
        RoadChange = 26,
        TollBooth = 27
    };

    Maneuver_t() = default;
    explicit Maneuver_t(std::uint8_t byte) : mByte(byte) {}

    std::uint8_t Byte() const { return mByte; }
    Turn_t Turn() const;
    bool IsMapJump() const { return Turn() == BeforeMapBorder || Turn() == AfterMapBorder; }

    // Asking this of a turn that is no map jump, or no ramp, ends the process.
    unsigned int MapJump() const;  // 0 to 7
    bool RampIsLeft() const;
    bool RampIsExit() const;

    // Documents before version 110 hold no maneuvers.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend bool operator==(const Maneuver_t&, const Maneuver_t&) = default;

private:
    std::uint8_t mByte = 0;
};

}  // namespace udb
