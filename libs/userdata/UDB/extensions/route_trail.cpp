/*
 * Compares, copies and stores the trail of a route: its name, then two 32-bit numbers.
 */
#include "UDB/extensions/route_trail.h"

#include "UDB/impl/stored_form.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithTrails = 152;

}  // namespace

bool RouteTrail_t::equals(const RouteTrail_t& other) const {
    return name == other.name && roadId == other.roadId && productId == other.productId;
}

std::shared_ptr<base::containers::Extension_t> RouteTrail_t::Clone() const {
    return std::make_shared<RouteTrail_t>(*this);
}

void RouteTrail_t::Read(doc::Input_t& in) {
    UseUtf8(in);
    // Filled in place of this object, which changes only through Deliver.
    RouteTrail_t read;
    in >> read.name >> read.roadId >> read.productId;
    in.Deliver(std::move(read), *this);
}

void RouteTrail_t::Write(doc::Output_t& out) const {
    // The payload has the header of the surrounding document, so that document's version decides
    // whether a trail may be written.
    base::Assert(out.DataVersion() >= cFirstVersionWithTrails);
    UseUtf8(out);
    out << name << roadId << productId;
}

}  // namespace udb
