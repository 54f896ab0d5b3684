#pragma once

#include <array>
#include <cstddef>

#include "IOA/protocols.h"
#include "IOL/packet.h"

namespace ioa {

// Where one satellite will be. Units write it in four layouts, with and without the satellite's
// number and a byte at the end.
class AlmanacEntry_t : public iol::Packet_t {
public:
    using Parameters_t = std::array<float, 10>;  // carried, not interpreted

    AlmanacEntry_t() : Packet_t(31) {}
    // An entry in the unit's layout. Throws ProtocolNotSupportedException_t when it has none.
    explicit AlmanacEntry_t(const Protocols_t& protocols);
    AlmanacEntry_t(const iol::Frame_t& frame, const Protocols_t& protocols);
    AlmanacEntry_t(short week, const Parameters_t& parameters, bool hasSatellite,
                   unsigned char satellite, bool hasTrailer, unsigned char trailer);

    bool hasSatellite = false;
    unsigned char satellite = 0;
    short week = 0;
    Parameters_t parameters{};
    bool hasTrailer = false;
    unsigned char trailer = 0;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

private:
    void DetermineAvailability(const Protocols_t& protocols);
};

// The almanac of all satellites.
class Almanac_t {
public:
    static constexpr std::size_t gcSatellites = 32;
    enum class Age_t : int { Older = 0, Newer = 1, Same = 2 };

    AlmanacEntry_t& operator[](std::size_t satellite) { return mEntries[satellite]; }
    const AlmanacEntry_t& operator[](std::size_t satellite) const { return mEntries[satellite]; }

    // Whether this one is newer than the other. Weeks are counted up to 1023 and then from 0.
    Age_t ComparedTo(const Almanac_t& other) const;

private:
    std::array<AlmanacEntry_t, gcSatellites> mEntries;
};

}  // namespace ioa
