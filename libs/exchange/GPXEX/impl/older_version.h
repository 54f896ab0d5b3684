#pragma once

#include <string>

namespace thr {
class CancelRequested_t;
}

namespace gpxex {

// Writes a GPX 1.0 file as GPX 1.1, as far as the reader uses it: waypoints, routes and tracks. The
// address of a record becomes its link, and elements of other namespaces move into `extensions`.
// Nothing is checked: what is invalid comes along, so that validation refuses the new file.
//
// Throws xml::Exception_t for a damaged file, and base::file::Exception_t with the folder when the
// new one can't be written.
void ConvertGpx10(const std::wstring& from, const std::wstring& to,
                  const thr::CancelRequested_t& cancelled);

}  // namespace gpxex
