#pragma once

#include <string>
#include <string_view>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/work_area.h"

// The phone numbers of extended points. All texts are in the map's code page.
namespace unt {

// A label, or a country and an area out of the tile's tables with a subscriber's number. Failure
// for an index beyond its table; NotFound when the only country has no areas.
Status_t mdb_get_phone_num(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in, std::string& number);

// Reads which of the tile's patterns the number is shown by, and applies that. Without one it is
// shown as it is. Failure for a pattern that the tile lacks.
Status_t mdb_get_phone_format(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in,
                              std::string_view number, std::string& formatted);

// A digit of the pattern stands for so many characters of the number: "(3) 3" makes "(123) 456".
std::string FormattedPhoneNumber(const MDB_work_area_type& wa, std::string_view pattern,
                                 std::string_view number);

}  // namespace unt
