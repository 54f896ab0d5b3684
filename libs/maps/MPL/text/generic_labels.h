#pragma once

#include <cstdint>
#include <string>

#include "UNT/core/host.h"

// What to call a feature that has no name, in the user's language.
namespace mpl {

// The built-in names, in win::AppEncoding(). Contour lines have an empty one.
std::string mdb_get_generic_area_lbl(std::uint16_t type, std::uint8_t subtype);
std::string mdb_get_generic_line_lbl(std::uint16_t type, std::uint8_t subtype);
std::string mdb_get_generic_pnt_lbl(std::uint16_t type, std::uint8_t subtype);

// The name that the family's draw types give the type, or else the built-in one.
unt::CodedText_t GenericLabel(std::uint16_t familyId, unt::FeatureKind_t kind, std::uint16_t type,
                              std::uint8_t subtype);

// What stands before the number of a road (codes 1 to 6) or an exit (32); empty for other codes.
std::wstring IconText(std::uint8_t code, bool firstForm);

}  // namespace mpl
