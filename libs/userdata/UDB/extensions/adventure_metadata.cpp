/*
 * Stores the adventure of a waypoint as five fields in a fixed order, which Read and Write must
 * share.
 */
#include "UDB/extensions/adventure_metadata.h"

#include "UDB/impl/stored_form.h"

namespace udb {

std::shared_ptr<base::containers::Extension_t> AdventureMetadata_t::Clone() const {
    return std::make_shared<AdventureMetadata_t>(*this);
}

void AdventureMetadata_t::Read(doc::Input_t& in) {
    UseUtf8(in);
    // The fields go into a new object first; this one is left to Deliver.
    AdventureMetadata_t read;
    in >> read.id >> read.description >> read.title >> read.type >> read.difficulty;
    in.Deliver(std::move(read), *this);
}

void AdventureMetadata_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << id << description << title << type << difficulty;  // the description first
}

}  // namespace udb
