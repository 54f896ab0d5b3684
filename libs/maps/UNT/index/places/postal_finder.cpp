// A record, highest bit first:
//
//     1 bit      it has a label
//     symbol     the number of sub-entries, less one
//     bits       the postal code, less one
//     6 bits     for each character of each sub-entry's suffix; then up to the next byte
//     24 + 24    longitude and latitude of the first sub-entry
//     1-2 bits   for each of the two: 0 its steps have signs, 10 all go up, 11 all go down
//     symbols    the two steps to each further sub-entry
//
// The section's flags: bits 0-2 the Huffman table, 3-5 the length of a suffix; with bit 6 or 7 the
// records end behind the postal code.
#include "UNT/index/places/postal_finder.h"

#include <array>
#include <bit>
#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/huffman_tables.h"
#include "UNT/tile/label_codings.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

constexpr std::uint32_t cMostSubEntries = 256;

Status_t ReadSuffix(HuffmanReader_t& in, unsigned length, std::uint32_t count, std::uint32_t wanted,
                    std::string& suffix) {
    std::uint32_t code = 0;
    for (std::uint32_t i = 0; i < count * length; ++i) {
        UNT_TRY(in.NextBits(code, 6));
        if (i / length == wanted) {
            UNT_TRY(mdb_lbl_get_6bit_prim(code, (suffix += ' ').back()));
        }
    }
    return in.NextBits(code, -in.ConsumedBits() % 8);
}

// One coordinate on its way from sub-entry to sub-entry.
struct Axis_t {
    std::uint32_t value = 0;  // in 24 bits
    std::uint32_t has_one_sign = 0;
    std::uint32_t goes_down = 0;

    Status_t ReadSigns(HuffmanReader_t& in) {
        UNT_TRY(in.NextBits(has_one_sign, 1));
        return in.NextBits(goes_down, has_one_sign);
    }
    Status_t ReadStep(HuffmanReader_t& in) {
        std::uint32_t step = 0;
        UNT_TRY(in.NextSymbol(step));
        UNT_TRY(step != 0 && !has_one_sign ? in.NextBits(goes_down, 1) : Status_t::Ok);
        value += goes_down ? -step : step;
        return Status_t::Ok;
    }
};

Status_t ReadPosition(HuffmanReader_t& in, std::uint32_t count, std::uint32_t wanted,
                      scposn_type& position) {
    Axis_t lon, lat;
    UNT_TRY(in.NextBits(lon.value, 24));
    UNT_TRY(in.NextBits(lat.value, 24));
    UNT_TRY(lon.ReadSigns(in));
    UNT_TRY(lat.ReadSigns(in));
    for (std::uint32_t subEntry = 0; subEntry < count; ++subEntry) {
        if (subEntry != 0) {
            UNT_TRY(lon.ReadStep(in));
            UNT_TRY(lat.ReadStep(in));
        }
        if (subEntry == wanted) {
            position = {static_cast<std::int32_t>(lat.value << 8),
                        static_cast<std::int32_t>(lon.value << 8)};
        }
    }
    return Status_t::Ok;
}

Status_t ReadRecord(MDB_work_area_type& wa, std::uint32_t record, std::uint32_t subEntry,
                    FinderEntry_t& entry, std::string& suffix) {
    const Table_t& section = wa.pcode_fndr;
    if (record >= section.sz || wa.zip.cnt == 0) {
        return Status_t::Failure;
    }
    MDB_huffman_tbl_type table;
    mdb_fbitbuf_tag_type bits;
    UNT_TRY(mdb_get_huffman_tbl(wa, Bits(section.flags, 0, 3), table));
    UNT_TRY(mdb_fbitbuf_init(wa.lbl_file, FilePos_t{section.ofs} + record, 0, bits));
    HuffmanReader_t in(table, bits, section.sz - record);

    std::uint32_t hasLabel = 0, last = 0, code = 0;
    UNT_TRY(in.NextBits(hasLabel, 1));
    UNT_TRY(in.NextSymbol(last));
    UNT_TRY(in.NextBits(code, std::max<unsigned>(std::bit_width(wa.zip.cnt - 1), 1)));
    if (last >= cMostSubEntries || subEntry > last) {
        return Status_t::Failure;
    }
    entry = {.pcode_ndx = code + 1, .has_label = hasLabel != 0};
    if (Bits(section.flags, 6, 2) != 0) {
        return Status_t::Ok;
    }
    UNT_TRY(ReadSuffix(in, Bits(section.flags, 3, 3), last + 1, subEntry, suffix));
    return ReadPosition(in, last + 1, subEntry, entry.posn);
}

}  // namespace

Status_t MDB_get_pcode_fndr_info(MDB_work_area_type& wa, std::uint32_t record,
                                 std::uint32_t subEntry, FinderEntry_t& entry, std::span<char> name,
                                 std::uint32_t options) {
    std::string suffix;
    if (ReadRecord(wa, record, subEntry, entry, suffix) != Status_t::Ok) {
        entry = {};
        return Status_t::Failure;
    }
    if (name.empty()) {
        return Status_t::Ok;
    }
    std::uint32_t label = 0;
    UNT_TRY(mdb_pcode2lbl_id(wa, entry.pcode_ndx, label));
    UNT_TRY(MDB_get_lbl_id_ex(wa, label, name, options | lbl_option::gcRaw));
    PutText(name, std::string(TextIn(name)) + suffix);
    if ((options & lbl_option::gcRaw) == 0) {
        mdb_cnvt_str_to_sys_frmt(name, wa.code_page);
    }
    return Status_t::Ok;
}

}  // namespace unt
