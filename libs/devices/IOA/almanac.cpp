/*
 * Reads and writes almanac entries in one of four layouts, and compares the age of two almanacs.
 * The flags for the satellite number and the trailer decide which fields `Read` and `Write`
 * handle, so they must be set before a frame is accepted.
 */
#include "IOA/almanac.h"

#include "IOA/exception.h"

namespace ioa {

AlmanacEntry_t::AlmanacEntry_t(const Protocols_t& protocols) : Packet_t(31) {
    DetermineAvailability(protocols);
}

AlmanacEntry_t::AlmanacEntry_t(const iol::Frame_t& frame, const Protocols_t& protocols)
    : AlmanacEntry_t(protocols) {
    // The delegated constructor has set the layout by now, which `Read` relies on.
    AcceptFrame(frame);
}

AlmanacEntry_t::AlmanacEntry_t(short week, const Parameters_t& parameters, bool hasSatellite,
                               unsigned char satellite, bool hasTrailer, unsigned char trailer)
    : Packet_t(31),
      hasSatellite(hasSatellite),
      satellite(satellite),
      week(week),
      parameters(parameters),
      hasTrailer(hasTrailer),
      trailer(trailer) {}

void AlmanacEntry_t::DetermineAvailability(const Protocols_t& protocols) {
    constexpr struct {
        unsigned short dataType;
        bool hasSatellite;
        bool hasTrailer;
    } cLayouts[] = {{500, false, false}, {501, false, true}, {550, true, false}, {551, true, true}};
    // The first match wins: a unit that lists both D500 and D551 gets D500, with neither optional
    // byte.
    for (const auto& layout : cLayouts) {
        if (protocols.Contains({'D', layout.dataType})) {
            hasSatellite = layout.hasSatellite;
            hasTrailer = layout.hasTrailer;
            return;
        }
    }
    throw ProtocolNotSupportedException_t(__FILE__, __LINE__);
}

void AlmanacEntry_t::Read(iol::FrameStream_t& in) {
    if (hasSatellite) {
        in >> satellite;
    }
    in >> week;
    for (float& parameter : parameters) {
        in >> parameter;
    }
    if (hasTrailer) {
        in >> trailer;
    }
}

// The order of the fields must stay the same as in `Read`.
void AlmanacEntry_t::Write(iol::FrameStream_t& out) const {
    if (hasSatellite) {
        out << satellite;
    }
    out << week;
    for (const float parameter : parameters) {
        out << parameter;
    }
    if (hasTrailer) {
        out << trailer;
    }
}

Almanac_t::Age_t Almanac_t::ComparedTo(const Almanac_t& other) const {
    constexpr int cWeeks = 1024;
    // Only the week of the first entry is compared. Week 3 against 1020 gives -1017, which becomes
    // 7 and so `Newer`; the other way round, 1017 becomes -7 and `Older`. A difference of exactly
    // 512 is not wrapped.
    int difference = mEntries[0].week - other.mEntries[0].week;
    if (difference > cWeeks / 2) {
        difference -= cWeeks;
    } else if (difference < -cWeeks / 2) {
        difference += cWeeks;
    }
    return difference > 0 ? Age_t::Newer : difference == 0 ? Age_t::Same : Age_t::Older;
}

}  // namespace ioa
