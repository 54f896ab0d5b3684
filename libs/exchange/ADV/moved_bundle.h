#pragma once

#include <string>

namespace udb {
class Database_t;
}

namespace adv {

// A database names files by where they were when it was saved. For a bundle that was renamed,
// copied or unpacked elsewhere, this finds the photos and overlays that came along in its folders.
// What is still at its old place stays there, unless that is another bundle. True when it has
// changed a record.
bool FindMovedFiles(udb::Database_t& database, const std::wstring& bundle);

}  // namespace adv
