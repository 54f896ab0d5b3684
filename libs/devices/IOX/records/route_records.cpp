/*
 * Moves route headers and the links between route points from the user's data into record fields
 * and back. An Accept call fills the fields that Write sends; Read fills them from a frame, in the
 * same order, for a Produce call to hand out. Derived headers supply their name and active state
 * through Name() and IsActive().
 */
#include "IOX/records/route_records.h"

#include <utility>

#include "IOX/records/fields.h"

namespace iox {

void RouteHeader_t::ProduceUdbRouteId(std::string& ident, udb::RouteId_t& key,
                                      bool& isActive) const {
    ident = TextForUnit(Name());
    key = udb::RouteId_t({}, ident.empty());
    isActive = IsActive();
}

bool D200RteHdr_t::CanNumber(std::uint32_t number) const {
    return std::in_range<std::uint8_t>(number);
}

void D200RteHdr_t::AcceptUdbRouteId(const udb::RouteId_t&, std::uint32_t number) {
    // Without this check the cast would turn 256 into 0, the number of the active route.
    if (!CanNumber(number)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"route number above 255");
    }
    mNumber = static_cast<std::uint8_t>(number);
}

void D201RteHdr_t::AcceptUdbRouteId(const udb::RouteId_t& key, std::uint32_t number) {
    // Comes first because it may throw, and the old name then stays.
    D200RteHdr_t::AcceptUdbRouteId(key, number);
    mName.text = key.Name().Str();
}

void D201RteHdr_t::Read(iol::FrameStream_t& in) {
    D200RteHdr_t::Read(in);
    mName.Read(in);
}

void D201RteHdr_t::Write(iol::FrameStream_t& out) const {
    D200RteHdr_t::Write(out);
    mName.Write(out);
}

void D210RteLink_t::AcceptUdbPath(const udb::Path_t& leg) {
    // An empty leg goes through the same assignments, so no field keeps an earlier leg's value.
    if (!std::in_range<std::uint8_t>(leg.linkType)) {
        return AcceptUdbPath({});
    }
    mClass = Type210_t(leg.type);
    mDirection = Direction210_t(leg.direction);
    mLinkType = static_cast<std::uint8_t>(leg.linkType);
    mMapId = leg.mapId;
    mLinkId = leg.linkId;
    mExtFeatureId = leg.extFeatureId;
    mIdent.text = leg.ident;
}

void D210RteLink_t::ProduceUdbPath(udb::Path_t& leg) const {
    leg = {mClass.Value(), mLinkId, mExtFeatureId, mMapId, mLinkType, mDirection.Value(), {}};
    leg.ident = mIdent.text;
}

void D210RteLink_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mClass, mDirection, mLinkType, mMapId, mLinkId, mExtFeatureId, mIdent);
}

void D210RteLink_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mClass, mDirection, mLinkType, mMapId, mLinkId, mExtFeatureId, mIdent);
}

}  // namespace iox
