/*
 * Reads and writes route keys and the record of a followed route, each read going into a temporary
 * that is delivered at the end.
 */
#include "UDB/routes/route_id.h"

#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

void RouteId_t::Read(doc::Input_t& in) {
    // Copies this key first, so that the unstored read-only flag is kept.
    RouteId_t read = *this;
    in >> read.mName >> read.mIsAutoNamed;
    in.Deliver(std::move(read), *this);
}

void RouteId_t::Write(doc::Output_t& out) const {
    out << mName << mIsAutoNamed;
}

void Route0_t::Read(doc::Input_t& in) {
    Route0_t read;
    in >> read.key >> read.hasStoredTwin;
    in.Deliver(std::move(read), *this);
}

void Route0_t::Write(doc::Output_t& out) const {
    out << key << hasStoredTwin;
}

RouteId_t NumberedRteKey(const RouteId_t& key, int number) {
    return {Name_t(key.Name().Str() + L" " + std::to_wstring(number)), key.IsAutoNamed(),
            key.IsReadOnly()};
}

}  // namespace udb
