/*
 * Refuses to read or write: both entry points go straight to one helper, which throws with the
 * document's data version and the one that DatabaseInfo() gives, before touching the stream's
 * contents.
 */
#include "UDB/legacy/database_100to143.h"

#include "DOC/exception.h"
#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/doc_info.h"

namespace udb {

namespace {

[[noreturn]] void Refuse(const doc::Document_t& document) {
    throw doc::InvalidVersionException_t(__FILE__, __LINE__, document.Info().dataVersion.version,
                                         DatabaseInfo().dataVersion.version,
                                         PreviousVersionMessage());
}

}  // namespace

void Import100to143_t::read(doc::Input_t& in) {
    Refuse(in);
}

doc::Output_t& Export100to143_t::write(doc::Output_t& out) {
    // No return follows, because Refuse never comes back.
    Refuse(out);
}

}  // namespace udb
