#pragma once

#include <vector>

#include "UNT/tile/features/records.h"

// The engine's positions, boxes and areas in the files that are kept for memory cards. Reading
// leaves a failure in the stream.
namespace bin {

// Latitude and longitude, 32 bits each.
ostream& operator<<(ostream& out, const scposn_type& position);
istream& operator>>(istream& in, scposn_type& position);

// The north-east corner, then the south-west one.
ostream& operator<<(ostream& out, const unt::MDB_bbox_type& box);
istream& operator>>(istream& in, unt::MDB_bbox_type& box);

// A count of 32 bits, and the positions. Reading appends them.
ostream& operator<<(ostream& out, const std::vector<scposn_type>& positions);
istream& operator>>(istream& in, std::vector<scposn_type>& positions);

// u16 type, u8 subtype, u32 feature reference, u32 label reference, box, positions. An area that
// was read has no local fields.
ostream& operator<<(ostream& out, const unt::mdb_ual_type_tag& area);
istream& operator>>(istream& in, unt::mdb_ual_type_tag& area);

}  // namespace bin
