#pragma once

#include <cstdint>
#include <string_view>

#include "UNT/core/box.h"
#include "UNT/core/subfile.h"
#include "UNT/core/work_area.h"

// The headers of a tile's subfiles. Each reader wants its file and base in the work area, and
// fills in the rest. A wrong signature or version is a Failure.
namespace unt {

Status_t ReadTreFields(MDB_work_area_type& wa);  // also `map_id` and `map_bbox`
Status_t ReadRgnFields(RgnFields_t& rgn);
Status_t ReadLblFields(LblFields_t& lbl);
Status_t ReadNetFields(NetFields_t& net, const TreFields_t& tre);

// For what the work area does not keep of the TRE header.
Status_t ReadTreHeader(const TreFields_t& tre, Header_t& header);

// The second word of properties; 0 when the header has none.
std::uint32_t MapProps2(const Header_t& tre);

// One family of early maps states neither series nor resolution. It is known by the day on which
// it was made.
bool mdb_is_fhs_map(const Header_t& tre);

Status_t mdb_set_map_family(TreFields_t& tre, const Header_t& header);

}  // namespace unt
