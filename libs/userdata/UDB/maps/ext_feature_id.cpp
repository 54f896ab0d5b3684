/*
 * Keeps the last eight bytes of a map engine key and tells the kind of feature from the first of
 * them. Reading and writing move the raw bytes, and the overloads for documents pass on to those
 * for streams.
 */
#include "UDB/maps/ext_feature_id.h"

#include <algorithm>

#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/qmap_id.h"

namespace udb {

namespace {

// The engine's kinds of keys, as far as user data tells them apart.
enum Kind_t : std::uint8_t {
    Link = 1,
    ShapingPoint = 13,
    ShapingPointOnLink = 15,
    RouteNodeAtJunction = 31,
    RouteNodeAlongLink = 33
};

}  // namespace

ExtFeatureId_t::ExtFeatureId_t(const MDB_qmap_id_type& key) {
    const MDB_qmap_id_type::Bytes_t bytes = key.Bytes();
    // Counts back from the end, so that the byte with the kind lands in mBytes.front().
    std::copy(bytes.end() - mBytes.size(), bytes.end(), mBytes.begin());
}

bool ExtFeatureId_t::IsRouteNode() const {
    return mBytes.front() == RouteNodeAtJunction || mBytes.front() == RouteNodeAlongLink;
}

bool ExtFeatureId_t::IsShapingPoint() const {
    return mBytes.front() == ShapingPoint || mBytes.front() == ShapingPointOnLink;
}

// Of the two kinds of shaping point, only the one on a link counts. A cleared id starts with 0xFF
// and matches none of these tests.
bool ExtFeatureId_t::HasLinkId() const {
    return mBytes.front() == Link || mBytes.front() == ShapingPointOnLink;
}

void ExtFeatureId_t::Read(bin::istream& in) {
    Bytes_t bytes{};
    in.BinInput(bytes.data(), bytes.size());
    // The bytes go to a local array first, so a failed read leaves the old id whole.
    if (!in.fail()) {
        mBytes = bytes;
    }
}

void ExtFeatureId_t::Write(bin::ostream& out) const {
    out.write(mBytes.data(), mBytes.size());
}

void ExtFeatureId_t::Read(doc::Input_t& in) {
    Read(in.Stream());
}

void ExtFeatureId_t::Write(doc::Output_t& out) const {
    Write(out.Stream());
}

}  // namespace udb
