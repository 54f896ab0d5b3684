/*
 * Passes on the current database folder that the workspace code reports.
 */
#include "LBF/paths.h"

#include "WIN/files/workspace.h"

namespace lbf {

std::wstring CurrentVersionPath() {
    return win::CurrentDatabaseFolder();
}

}  // namespace lbf
