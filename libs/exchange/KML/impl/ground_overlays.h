#pragma once

#include <string>
#include <vector>

#include "UDB/overlays/kml_ground_overlay.h"

namespace kml::impl {

// All GroundOverlay elements of a document, at any depth and in any namespace, still without files.
// A value that makes no sense counts as missing. Throws xml::ParseException_t.
std::vector<udb::KmlGroundOverlay_t> ReadGroundOverlays(std::string document);

}  // namespace kml::impl
