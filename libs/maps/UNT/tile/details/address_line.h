#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/tile/details/point_details.h"

// House numbers as the details of points store them, and the line that they make with their
// street. All texts are in the map's code page.
namespace unt {

// The text of a label, of at most `size` bytes with its zero.
Status_t ReadRawLabel(MDB_work_area_type& wa, std::uint32_t label, std::size_t size,
                      std::string& text, std::uint32_t options = 0);

// A number that is packed two characters to a byte, or is a label. It is cut to `size` - 1 bytes.
Status_t get_bcd_plus(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in, std::size_t size,
                      std::string& text);
Status_t get_bcd_plus(MDB_work_area_type& wa, mdb_fbuf_type& in, std::size_t size,
                      std::string& text);

// "12-3B" is the number 12 and the unit "DEPT B": behind a single hyphen, a digit chooses the
// unit's word. A doubled hyphen belongs to the number.
struct HouseNumber_t {
    std::string number, unit;
};

// Splits the number of an extended point. A digit that chooses no unit's word gives no unit.
HouseNumber_t mdb_split_epnt_addr(std::string_view stored);
// Splits the number of a standard point. A digit that chooses no unit's word gives the unit "#".
HouseNumber_t SplitStandardHouseNumber(std::string_view stored);

// PutStandardAddress() and PutExtendedAddress() fill `street_txt` and the three lengths. The line
// of a standard point is cut to fit; that of an extended one is Full when its unit would make it
// longer than `longest`.
void PutStandardAddress(const HouseNumber_t& house, std::string_view street, std::uint16_t codePage,
                        MDB_upinfo_tag_type& info);
Status_t PutExtendedAddress(const HouseNumber_t& house, std::string_view street,
                            std::size_t longest, std::uint16_t codePage, MDB_upinfo_tag_type& info);

}  // namespace unt
