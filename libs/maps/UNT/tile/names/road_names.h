#pragma once

#include <cstdint>
#include <set>
#include <span>

#include "UNT/core/work_area.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/features/records.h"

// A link has up to four names, and a road that has more goes on in a chain of links.
namespace unt {

// Walks a chain of links, and ends also where that is a ring.
class LinkChain_t {
public:
    // Replaces the header by that of the next link. NotFound at the end.
    Status_t Next(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link);

private:
    std::set<std::uint32_t> mSeen;
};

// The name by which people who live there know the road, rather than its number, and in the user's
// language if it has one. `linkId` becomes the link that has the name, `slot` its place there.
// With `shieldFirst`, a road whose first name begins with a shield keeps that one.
Status_t mdb_get_local_name(MDB_work_area_type& wa, std::uint32_t& linkId, std::uint32_t& label,
                            std::uint8_t& slot, bool followChain, bool shieldFirst);

// Appends a blank and the point of the compass that the link states for the line's label, if it
// does and there is room. `text` is in the map's code page, or with gcCodePageWide converted.
bool MDB_append_direction(MDB_work_area_type& wa, const MDB_uline_type& line, std::span<char> text,
                          std::uint16_t codePage);
bool mdb_append_direction_sys_cp(MDB_work_area_type& wa, const MDB_uline_type& line,
                                 std::span<char> text);

}  // namespace unt
