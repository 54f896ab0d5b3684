/*
 * Copies the two marks that bound a transaction, and claims borrowed files for good so that
 * erasures leave them alone.
 */
#include "UDB/database/actions.h"

namespace udb {

std::unique_ptr<jnl::Action_t> StartTransaction_t::Clone() const {
    return std::make_unique<StartTransaction_t>(*this);
}

std::unique_ptr<jnl::Action_t> TransactionComplete_t::Clone() const {
    return std::make_unique<TransactionComplete_t>();
}

void SpareFiles(Database_t& database, const FileClaims_t::Files_t& paths) {
    database.FileClaims().AddForGood(paths);
}

}  // namespace udb
