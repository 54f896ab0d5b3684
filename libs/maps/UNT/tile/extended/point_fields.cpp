/*
 * Decodes the fields of points that are packed by bits or form lists: landmarks, names, external
 * records, yellow pages and relations between points. A field's place comes from the walk over the
 * local fields, except for relations, which lie in a table with a base of its own. An opening call
 * reads the header and leaves widths, counts and places in a state object; the calls that follow
 * rely on it, so they must come after it with the same work area. Numbers are taken lowest bit
 * first, and many widths are set by the tile rather than fixed.
 */
#include "UNT/tile/extended/point_fields.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/tile/extended/field_reader.h"

namespace unt {
namespace {

// Reads numbers of the given widths from a bit of RGN on, and moves that place behind them.
Status_t ReadBits(const RgnFields_t& rgn, std::uint64_t& bitPos,
                  std::initializer_list<std::pair<std::uint32_t&, unsigned>> fields) {
    // The pairs hold references, so the values land in the caller's variables, in the order
    // listed. `bitPos` moves only when the whole group was read.
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(rgn.rgn_file, bitPos / 8, bitPos % 8, reader));
    for (const auto& [value, width] : fields) {
        UNT_TRY(mdb_fbitbuf_fetch(reader, value, width));
    }
    bitPos = mdb_fbitbuf_tell_bit_pos(reader);
    return Status_t::Ok;
}

// Of a record that begins with its length, only the kind is known to us.
Status_t ReadKindAndSkip(const RgnFields_t& rgn, std::uint64_t& bitPos, std::uint32_t& kind,
                         unsigned kindWidth) {
    mdb_fbitbuf_tag_type reader;
    std::uint32_t length = 0;
    UNT_TRY(mdb_fbitbuf_init(rgn.rgn_file, bitPos / 8, bitPos % 8, reader));
    UNT_TRY(mdb_fbitbuf_get_var_sz(reader, length));
    // The end is counted from behind the length, before the kind is taken, so the unknown rest is
    // skipped. For 05 f3 ff at bit 16 the length ends at 24 and the next record starts at 24 + 16
    // = 40. The product is made in 64 bits so that a large length can't wrap.
    bitPos = mdb_fbitbuf_tell_bit_pos(reader) + std::uint64_t{length} * 8;
    return mdb_fbitbuf_fetch(reader, kind, kindWidth);
}

// The widths of fields are stored less 1, five bits each.
std::uint8_t Width(std::uint32_t widths, unsigned index, unsigned bits = 5) {
    // Five bits give widths from 1 to 32. With 3 << 5 in `widths`, index 1 gives 4.
    return Bits(widths, 5 * index, bits) + 1;
}

}  // namespace

Status_t MDB_get_lcl_landmark_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                   MDB_lcl_landmark_info_type& landmark) {
    landmark = {};
    if (pos == gcNone) {
        return Status_t::NotFound;
    }
    FieldReader_t field(wa, pos);
    UNT_TRY(field.Open());
    // Open has moved behind the length, so the bits are counted from the field's content.
    std::uint64_t bitPos = field.Pos() * 8;
    UNT_TRY(ReadBits(wa, bitPos, {{landmark.landmark_id, wa.lmk_bits}}));
    // The tile stores ids relative to a base, so the stored number alone is of no use to callers.
    landmark.landmark_id += wa.lmk_base;
    return Status_t::Ok;
}

// Bit 7 of the flags announces the label.
Status_t MDB_get_lcl_name_info(const MDB_work_area_type& wa, std::uint32_t pos,
                               MDB_lcl_name_info_type& name) {
    name = {};
    if (pos == gcNone) {
        return Status_t::NotFound;
    }
    FieldReader_t field(wa, pos);
    UNT_TRY(field.Open());
    UNT_TRY(field.Take(name.flags));
    // Without the bit the label keeps the value it was reset to, and the result is still Ok.
    return Bit(name.flags, 7) ? field.Take(name.label) : Status_t::Ok;
}

// The header:
//
//     bits 0-2, 8-19  the number of records, less 1
//     bit  3          kinds have eight bits, not four
//     bit  4          records begin with their lengths
//     bits 6-7        the header's size, less 1
Status_t MDB_get_lcl_pnt_extrnal_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                      MDB_lcl_external_id_info_type& info) {
    info = {};
    FieldReader_t field(wa, pos);
    std::uint32_t first = 0, rest = 0;
    UNT_TRY(field.Open());
    UNT_TRY(field.Take(first, 1));
    // The top two bits of the first byte say how many header bytes are left, 0 to 3. With 0 `rest`
    // adds nothing, and the count can't exceed 8.
    UNT_TRY(field.Take(rest, Bits(first, 6, 2)));
    info.header = rest << 8 | first;
    // The low three bits of the count are in the first byte and twelve higher ones behind it, so
    // it runs from 1 to 32768. A first byte of 11 gives 1 + 1 = 2.
    info.rec_count = (Bits(rest, 0, 12) << 3 | Bits(first, 0, 3)) + 1;
    info.field_len = field.Length();
    info.data_pos = field.Pos();
    return Status_t::Ok;
}

Status_t MDB_get_1st_external_record(const MDB_work_area_type& wa,
                                     MDB_external_info_sws_type& state) {
    // `info` must have been filled in by MDB_get_lcl_pnt_extrnal_info. Calling this again starts
    // the list over.
    state.remaining = state.info.rec_count;
    state.bit_pos = state.info.data_pos * 8;
    return MDB_get_nxt_external_record(wa, state);
}

Status_t MDB_get_nxt_external_record(const MDB_work_area_type& wa,
                                     MDB_external_info_sws_type& state) {
    if (state.remaining == 0) {
        return Status_t::NotFound;
    }
    // Reset before reading, so that a failed read doesn't show the previous record's kind and
    // value. A record with a length keeps the value 0.
    state.rec_kind = 0xFF;
    state.rec_value = 0;
    const unsigned kindWidth = Bit(state.info.header, 3) ? 8 : 4;
    std::uint32_t kind = 0;
    if (Bit(state.info.header, 4)) {
        UNT_TRY(ReadKindAndSkip(wa, state.bit_pos, kind, kindWidth));
    } else {
        // Such a record takes 36 or 40 bits, so with short kinds every second one starts in the
        // middle of a byte. That is why the state keeps a place in bits.
        UNT_TRY(ReadBits(wa, state.bit_pos, {{kind, kindWidth}, {state.rec_value, 32}}));
    }
    state.rec_kind = kind;
    // Goes down only after a record was read in full.
    --state.remaining;
    return Status_t::Ok;
}

// Bits: the category, a flag, the number of texts (8), and for each its reference and its key.
Status_t MDB_get_lcl_pnt_yellow_pages_init(const MDB_work_area_type& wa,
                                           MDB_lcl_yellow_pages_wa_type& pages, std::uint32_t pos) {
    pages = {Width(wa.yp_widths, 0), Width(wa.yp_widths, 1), Width(wa.yp_widths, 2)};
    FieldReader_t field(wa, pos);
    UNT_TRY(field.Open());
    pages.pos = field.Pos();
    // Skips the category and the flag to reach the number of texts. ReadBits then moves this place
    // over that number, to the first text: with the content at byte 1 and a category of 7 bits,
    // from 16 to 24.
    pages.text_bit_pos = pages.pos * 8 + pages.yp_w_cat + 1;
    std::uint32_t count = 0;
    UNT_TRY(ReadBits(wa, pages.text_bit_pos, {{count, 8}}));
    pages.text_count = count;
    return Status_t::Ok;
}

Status_t MDB_get_lcl_pnt_yellow_pages_info(const MDB_work_area_type& wa,
                                           const MDB_lcl_yellow_pages_wa_type& pages,
                                           MDB_lcl_yellow_pages_poi_type& poi) {
    // Works on a place of its own, so `pages` stays as it was and the calls after the opening one
    // can come in any order or be repeated.
    std::uint64_t bitPos = pages.pos * 8;
    UNT_TRY(ReadBits(wa, bitPos, {{poi.category, pages.yp_w_cat}, {poi.flag, 1}}));
    poi.category += wa.yp_cat_base;
    return Status_t::Ok;
}

Status_t mdb_get_lcl_pnt_yellow_pages_desc_text_list(
    const MDB_work_area_type& wa, const MDB_lcl_yellow_pages_wa_type& pages,
    std::vector<MDB_lcl_yellow_pages_desc_text_type>& texts) {
    // Sized from the count, so if a read fails midway the list has its full length, with zeros in
    // the entries not reached.
    texts.assign(pages.text_count, {});
    std::uint64_t bitPos = pages.text_bit_pos;
    for (MDB_lcl_yellow_pages_desc_text_type& text : texts) {
        UNT_TRY(
            ReadBits(wa, bitPos, {{text.text_ref, pages.yp_w_text}, {text.key, pages.yp_w_key}}));
    }
    return Status_t::Ok;
}

Status_t MDB_get_lcl_pnt_yellow_text_info(const MDB_work_area_type& wa,
                                          const MDB_lcl_yellow_pages_wa_type& pages,
                                          std::uint8_t key,
                                          MDB_lcl_yellow_pages_desc_text_type& text) {
    text = {};
    std::vector<MDB_lcl_yellow_pages_desc_text_type> texts;
    UNT_TRY(mdb_get_lcl_pnt_yellow_pages_desc_text_list(wa, pages, texts));
    if (!texts.empty()) {
        // With several texts of the same key the first one wins.
        const auto found = std::ranges::find(texts, key, &MDB_lcl_yellow_pages_desc_text_type::key);
        // A key that isn't there gives the first text instead of an error. Without any texts the
        // result is zeros with Ok.
        text = found != texts.end() ? *found : texts.front();
    }
    return Status_t::Ok;
}

Status_t MDB_get_lcl_pnt_poi_to_poi_open_wa(const MDB_work_area_type& wa,
                                            MDB_lcl_poi_to_poi_wa_type& table,
                                            std::uint32_t offset) {
    const std::uint32_t p2p_widths = wa.rgnx_w52[1];
    const FilePos_t p2p_base = wa.rgnx_w52[2];
    table = {Width(p2p_widths, 0), Width(p2p_widths, 1), Width(p2p_widths, 2),
             Width(p2p_widths, 3, 4)};
    table.pos = p2p_base + offset;
    // A copy, as `table.pos` must stay at the start of the table: the next function finds the
    // relations from it.
    std::uint64_t bitPos = table.pos * 8;
    return ReadBits(wa, bitPos, {{table.count, table.w3}});
}

Status_t MDB_get_lcl_pnt_poi_to_poi_info(const MDB_work_area_type& wa,
                                         const MDB_lcl_poi_to_poi_wa_type& table,
                                         std::vector<MDB_lcl_poi_to_poi_rel_type>& relations) {
    relations.clear();
    // The relations begin right behind the count, which is `w3` bits wide.
    std::uint64_t bitPos = table.pos * 8 + table.w3;
    while (relations.size() < table.count) {
        std::uint32_t low = 0, high = 0, flag = 0, a = 0, b = 0;
        UNT_TRY(
            ReadBits(wa, bitPos, {{low, 12}, {high, 16}, {flag, 1}, {a, table.w2}, {b, table.w1}}));
        // The flag goes to bit 15, between the 12 low bits and the 16 high ones, and bits 12 to 14
        // stay 0. From 0x123, 0x9876 and a set flag comes 0x98768123. If a later read fails, the
        // relations found so far stay in the list.
        relations.push_back({high << 16 | flag << 15 | low, a, b});
    }
    return Status_t::Ok;
}

}  // namespace unt
