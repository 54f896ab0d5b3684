#pragma once

#include <span>
#include <vector>

#include "UNT/index/address/house_search.h"
#include "UNT/nearest/address/house_numbers.h"

// How well the numbers of one link fit an address. For house_search.cpp.
namespace unt {

struct dsrd_adr_type {
    const MDB_dsrd_adr_type& request;
    std::span<const mdb_adr_fmt_nmbr_type> numbers;  // the ways to read its text
    std::size_t most_matches = 0;
    const mdb_apt_adr_srch_wa_type* point_table = nullptr;
    bool exact_street = false;  // of the link at hand
};

// The link's best matches, which lack their positions.
Status_t FindLinkMatches(MDB_work_area_type& wa, const dsrd_adr_type& wanted,
                         const NamedLink_t& link, std::vector<MDB_ainfo_type>& matches);

}  // namespace unt
