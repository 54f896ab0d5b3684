/*
 * Finds the entry of the street index that belongs to a link. The index is sorted by name and not
 * by link, so FindStreetEntry() fills a search with two texts of the link's first label, lets a
 * binary search ask for the order of single entries, and then looks through the run of equal names
 * for the link's id. A comparison reads an entry, gets the label through the link it names, and
 * makes its text with the same options as the wanted one. A failed read stops the search and stays
 * in its status, which must be looked at before the result.
 */
#include "UNT/road/addresses/street_index.h"

#include <algorithm>
#include <bit>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"

namespace unt {
namespace {

constexpr std::uint32_t cFullName = lbl_option::gcRaw;
constexpr std::uint32_t cBody = cFullName | lbl_option::gcAbbreviated | lbl_option::gcShieldAsIcon;

constexpr unsigned cLabelIndexBits = 2, cClassicLinkBits = 22;

// Counts from 1; 0 is none.
Status_t ReadPlace(mdb_fbitbuf_tag_type& in, std::uint32_t places, std::uint32_t& index) {
    // The width has room for 0 to `places`: five places take three bits.
    std::uint32_t stored = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, stored, std::bit_width(places)));
    index = stored != 0 ? stored : gcNone;
    return Status_t::Ok;
}

Status_t ReadPackedEntry(const MDB_work_area_type& wa, const File_t& file, std::uint32_t index,
                         mdb_lnk_loc_type& entry) {
    // Here the record size is in bits, so an entry may start inside a byte: with 37 bits, entry 3
    // starts at bit 111, which is bit 7 of byte 13.
    const std::uint64_t firstBit = std::uint64_t{index} * wa.lnk_loc.rec_sz;
    const std::uint32_t highestId = wa.lnk2_shift < 32 ? wa.lnk2_sz >> wa.lnk2_shift : 0;
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_init(file, wa.lnk_loc.ofs + firstBit / 8, firstBit % 8, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, entry.lbl_ndx, cLabelIndexBits));
    UNT_TRY(mdb_fbitbuf_fetch(in, entry.lnk_id, std::bit_width(highestId | 1)));
    UNT_TRY(ReadPlace(in, wa.zip.cnt, entry.zip_ndx));
    return ReadPlace(in, wa.city.cnt, entry.city_ndx);
}

// `order` is below 0 when the name that is looked for comes before the entry.
Status_t Compare(mdb_street_srch_type& search, std::int32_t index, bool wholeName, int& order) {
    MDB_work_area_type& wa = search.wa;
    mdb_lnk_loc_type entry;
    std::uint32_t label = 0;
    UNT_TRY(mdb_get_lnk_loc(wa, wa.net_file2, index, entry));
    UNT_TRY(mdb_lnk2lbl_id(wa, entry.lnk_id, gcNone, entry.lbl_ndx, {&label, 1}));
    const auto compare = [&](std::span<const char> wanted, std::uint32_t options) {
        std::array<char, gcLabelBufferSize> text{};
        UNT_TRY(mdb_get_lbl_offset(wa, label, text, options));
        order = mdb_chr_strncmp_lvls(wa.srt_wa, TextIn(wanted), TextIn(text), gcWholeTexts, 0);
        return Status_t::Ok;
    };
    UNT_TRY(compare(search.body, cBody));
    // The full names may only decide between equal bodies. Another order would disagree with the
    // sorting, and the binary search would miss entries.
    return wholeName && order == 0 ? compare(search.full, cFullName) : Status_t::Ok;
}

mdb_bscf_rslt_type PlaceOfEntry(mdb_street_srch_type& search, std::int32_t index, bool wholeName) {
    using enum mdb_bscf_rslt_type;
    int order = 0;
    search.status = Compare(search, index, wholeName, order);
    // The status comes first, since `order` can still be 0 after a failed read and would pass for
    // a match.
    return search.status != Status_t::Ok ? Stop : order < 0 ? After : order > 0 ? Before : Match;
}

}  // namespace

Status_t mdb_get_lnk_loc(const MDB_work_area_type& wa, const File_t& file, std::uint32_t index,
                         mdb_lnk_loc_type& entry) {
    entry = {};
    if (index >= wa.lnk_loc.cnt) {
        return Status_t::Failure;
    }
    if (wa.lnk2_sz != 0) {
        return ReadPackedEntry(wa, file, index, entry);
    }
    std::uint32_t record = 0;
    UNT_TRY(mdb_fread_number(file, wa.lnk_loc.RecordPos(index), record, 3));
    // Link and label share the three bytes with 22 and 2 bits: 0x800005 is label 2 of link 5.
    entry.lnk_id = Bits(record, 0, cClassicLinkBits);
    entry.lbl_ndx = Bits(record, cClassicLinkBits, cLabelIndexBits);
    return Status_t::Ok;
}

Status_t SetStreetLabel(mdb_street_srch_type& search, std::uint32_t label) {
    UNT_TRY(mdb_get_lbl_offset(search.wa, label, search.body, cBody));
    return mdb_get_lbl_offset(search.wa, label, search.full, cFullName);
}

mdb_bscf_rslt_type mdb_street_body_bscf(mdb_street_srch_type& search, std::int32_t index) {
    return PlaceOfEntry(search, index, false);
}

mdb_bscf_rslt_type mdb_street_lbl_bscf(mdb_street_srch_type& search, std::int32_t index) {
    return PlaceOfEntry(search, index, true);
}

Status_t FindStreetEntry(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                         mdb_lnk_loc_type& entry) {
    mdb_street_srch_type search{wa};
    UNT_TRY(SetStreetLabel(search, link.lbl[0].lbl_ref));
    const auto compare = [&](std::int32_t index) { return mdb_street_lbl_bscf(search, index); };
    std::int32_t first = 0;
    const std::uint32_t count = mdb_binary_search(compare, 0, wa.lnk_loc.cnt - 1, first);
    UNT_TRY(search.status);
    for (std::uint32_t i = 0; i < count; ++i) {
        mdb_lnk_loc_type candidate;
        UNT_TRY(mdb_get_lnk_loc(wa, wa.net_file, first + i, candidate));
        if (candidate.lnk_id == link.lnk_id) {
            entry = candidate;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

}  // namespace unt
