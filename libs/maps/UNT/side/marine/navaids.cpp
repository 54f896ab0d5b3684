/*
 * Reads a navigation aid from the region file, then its lights one at a time, then the sectors of
 * a light. MDB_get_lcl_navaid() gives the count and position of the lights, from which the caller
 * builds the state for MDB_get_nxt_lcl_navaid_light(); a light in turn gives those of its sectors.
 * The states carry the position from call to call, so the items come in file order and cannot be
 * picked by index.
 */
#include "UNT/side/marine/navaids.h"

#include "UNT/side/marine/reading.h"

namespace unt {
namespace {

// Seven bits a character; the eighth tells that another follows.
Status_t ReadText(mdb_fbuf_type& in, std::span<char> text) {
    std::uint8_t byte = 0;
    std::size_t length = 0;
    do {
        UNT_TRY(mdb_fbuf_fetch(in, byte));
        // Letters that do not fit are still read, so that the cursor ends behind the text. The
        // last place is not written and keeps the zero that the caller put there; `nav_text` thus
        // takes three letters.
        if (length + 1 < text.size()) {
            text[length++] = static_cast<char>(Bits(byte, 0, 7));
        }
    } while (Bit(byte, 7));
    return Status_t::Ok;
}

Status_t SkipLights(mdb_fbuf_type& in, unsigned count) {
    for (std::uint32_t length = 0; count > 0; --count) {
        // The length counts the bytes behind itself, so a light is passed over without being
        // decoded.
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
        in.fbuf_pos += length;
    }
    return Status_t::Ok;
}

// A byte with the colour in bits 0-5 and the size of the value in 6-7, the value, and the bearing.
Status_t ReadSectorStart(mdb_fbuf_type& in, bool hasBearing,
                         MDB_lcl_navaid_light_sector_type& sector) {
    std::uint8_t head = 0;
    sector = {};
    UNT_TRY(mdb_fbuf_fetch(in, head));
    UNT_TRY(mdb_fbuf_fetch(in, sector.value, Bits(head, 6, 2)));
    // Without a bearing the start stays 0 from the reset above.
    UNT_TRY(FetchIf(hasBearing, in, sector.start));
    sector.colour = Bits(head, 0, 6);
    sector.start = Bits(sector.start, 0, gcBearingBits);
    return Status_t::Ok;
}

}  // namespace

// Behind its length comes a u32. Bits 0-5 tell which of the values follow, and the others:
//
//     6-8  number of lights      10     `nav_flag`      13  a u16 follows the lights
//     9    a text follows        11-12  `nav_d`
Status_t MDB_get_lcl_navaid(const MDB_work_area_type& wa, std::uint32_t pos,
                            MDB_lcl_navaid_type& aid) {
    aid = {};
    // Both values stand for a point without a navigation aid.
    if (pos == 0 || pos == gcNone) {
        return Status_t::Failure;
    }
    mdb_fbuf_type in{wa.rgn_file, pos};
    std::uint32_t length = 0, flags = 0;
    // Read only to move the cursor past it.
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    UNT_TRY(FetchIf(Bit(flags, 0), in, aid.nav_buoy_colour));
    UNT_TRY(FetchIf(Bit(flags, 1), in, aid.nav_b));
    UNT_TRY(FetchIf(Bit(flags, 2), in, aid.nav_c));
    UNT_TRY(FetchIf(Bit(flags, 3), in, aid.nav_v1, 3));
    UNT_TRY(FetchIf(Bit(flags, 4), in, aid.nav_v3, 3));
    UNT_TRY(FetchIf(Bit(flags, 5), in, aid.nav_v2, 3));
    if (Bit(flags, 9)) {
        UNT_TRY(ReadText(in, aid.nav_text));
    }
    aid.nav_buoy_colour = Bits(aid.nav_buoy_colour, 0, 7);
    aid.nav_b = Bits(aid.nav_b, 0, 6);
    aid.nav_flag = Bit(flags, 10);
    aid.nav_d = Bits(flags, 11, 2);
    aid.light_cnt = Bits(flags, 6, 3);
    // The lights begin where the cursor stands now, so this must come after the last optional
    // value and the text.
    aid.lights_pos = aid.light_cnt > 0 ? in.fbuf_pos : gcNone;
    if (!Bit(flags, 13)) {
        return Status_t::Ok;
    }
    // The tail lies behind the lights, so they are walked over only when there is one.
    UNT_TRY(SkipLights(in, aid.light_cnt));
    return mdb_fbuf_fetch(in, aid.nav_tail);
}

// Behind its length comes a u32:
//
//     0-4   number of sectors     12-13  form of the period     19  sectors have attributes
//     5-10  `nl_a`    11  `nl_b`  17-18  size of `nl_val`       20  `nl_c` and `nl_d` follow
Status_t MDB_get_nxt_lcl_navaid_light(const MDB_work_area_type& wa,
                                      MDB_lcl_navaid_light_sws_type& state,
                                      MDB_lcl_navaid_light_type& light) {
    light = {};
    if (state.done >= state.total) {
        return Status_t::Failure;
    }
    mdb_fbuf_type in{wa.rgn_file, state.pos};
    std::uint32_t length = 0, flags = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
    // Set from the length before the light is decoded, so the next call finds the next light
    // whether or not the caller reads the sectors, and even if a fetch below fails.
    state.pos = in.fbuf_pos + length;
    ++state.done;

    std::uint8_t extra = 0, more = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    UNT_TRY(mdb_fbuf_fetch(in, light.nl_val, Bits(flags, 17, 2)));
    UNT_TRY(FetchPeriod(in, Bits(flags, 12, 2), light.nl_period));
    UNT_TRY(FetchIf(Bit(flags, 20), in, extra));
    // Bit 7 of the first byte announces a second. Without bit 20 `extra` stays 0, and neither is
    // read.
    UNT_TRY(FetchIf(Bit(extra, 7), in, more));
    light.nl_a = Bits(flags, 5, 6);
    light.nl_b = Bit(flags, 11);
    light.nl_c = Bits(extra, 0, 4);
    light.nl_d = Bits(extra, 4, 3);
    light.nl_e = Bits(more, 0, 3);
    light.sctr_first = Bit(flags, 19);
    light.sctr_cnt = Bits(flags, 0, 5);
    light.sctrs_pos = light.sctr_cnt > 0 ? in.fbuf_pos : 0;
    return Status_t::Ok;
}

Status_t MDB_get_nxt_lcl_navaid_light_sector(const MDB_work_area_type& wa,
                                             MDB_lcl_navaid_light_sector_sws_type& state,
                                             MDB_lcl_navaid_light_sector_type& sector) {
    if (state.done >= state.total) {
        return Status_t::Failure;
    }
    mdb_fbuf_type in{wa.rgn_file, state.pos};
    std::uint8_t attribute = 0;
    // A lone sector has no bearing in the file. It starts at 0 and, by the last branch below, ends
    // at 3600.
    UNT_TRY(ReadSectorStart(in, state.total > 1, sector));
    UNT_TRY(FetchIf(state.first_flag, in, attribute));
    UNT_TRY(FetchPeriod(in, Bits(attribute, 6, 2), sector.attr2));
    sector.attr = Bits(attribute, 0, 6);
    state.first_start = state.done == 0 ? sector.start : state.first_start;
    // Kept before the look at the next sector, which the next call has to read again as its own.
    state.pos = in.fbuf_pos;
    if (++state.done == state.total) {
        // The last sector closes the circle. Starts of 900, 1800 and 2700 give the ends 1800, 2700
        // and 900. A first start of 0 becomes 3600, so that the end does not fall before the
        // start.
        sector.end = state.first_start != 0 ? state.first_start : gcFullCircleBearing;
        return Status_t::Ok;
    }
    MDB_lcl_navaid_light_sector_type next;
    // At least two sectors are known here, so the next one has a bearing.
    UNT_TRY(ReadSectorStart(in, true, next));
    sector.end = next.start;
    return Status_t::Ok;
}

}  // namespace unt
