/*
 * A failed check throws with the file and line of its call; the build kind is looked up only then.
 */
#include "UNT/core/status.h"

#include "base/except.h"
#include "base/metadata.h"

namespace unt {

void MDB_utl_assert_impl(bool condition, std::source_location where) {
    if (condition) {
        return;
    }
    const auto& program = base::system::AppMetaData();
    if (!program.IsRelease() && !program.IsBeta()) {
        throw base::except::Assert_t(where.file_name(), where.line());
    }
}

}  // namespace unt
