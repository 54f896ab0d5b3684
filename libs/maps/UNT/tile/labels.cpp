/*
 * Turns label references into text and reads the tables that lead to labels. get_label_offset()
 * finds the label, decodes it, passes the extra data behind it, reads the transcription if asked,
 * and applies the options, all in the map's code page. mdb_get_lbl_offset() adds the change to the
 * system format, while MDB_get_lbl_id_ex() works through LabelText_t. A label group keeps its
 * place in a bit string between calls, so mdb_label_group_init() has to come before
 * mdb_label_group_get_next().
 */
#include "UNT/tile/labels.h"

#include <algorithm>
#include <array>
#include <string>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/host.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/label_codings.h"
#include "UNT/tile/names/label_text.h"

namespace unt {

namespace {

// Links and labels are stored in three bytes, whose two highest bits are flags.
constexpr std::size_t cReferenceSize = 3;
constexpr unsigned cReferenceBits = 22;

Status_t ReadReference(const File_t& file, FilePos_t pos, std::uint32_t& reference) {
    UNT_TRY(mdb_fread_number(file, pos, reference, cReferenceSize));
    // The bytes 01 02 c3 are read as 0xc30201; without the two flags that is 0x030201.
    reference = Bits(reference, 0, cReferenceBits);
    return Status_t::Ok;
}

// Moves the label's end behind its extra data.
MDB_lbl_extra_data_list_type PassExtraData(DecodedLabel_t& label, LabelFile_t file) {
    MDB_lbl_extra_data_list_type list;
    for (const LabelMarker_t& marker : label.markers) {
        // Data of a third marker are not listed, yet their size still counts, or the end would
        // fall inside them.
        if (list.count < list.entries.size()) {
            list.entries[list.count++] = {marker.kind, marker.size, file, label.end};
        }
        label.end += marker.size;
    }
    return list;
}

bool LeavesText(Status_t status) {
    return status == Status_t::Ok || status == Status_t::Full;
}

}  // namespace

Status_t mdb_get_lbl_offset(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                            std::uint32_t options, FilePos_t* after,
                            MDB_lbl_extra_data_list_type* extraData) {
    const Status_t status = get_label_offset(wa, reference, text, options, after, extraData);
    if ((options & lbl_option::gcRaw) == 0) {
        // Any status but Ok gives an empty text here, so what is left of a cut Huffman text, which
        // is Full, is seen only with gcRaw.
        PutSystemText(text, Widened(status == Status_t::Ok ? TextIn(text) : "", wa.code_page));
    }
    return status;
}

Status_t get_label_offset(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                          std::uint32_t options, FilePos_t* after,
                          MDB_lbl_extra_data_list_type* extraData) {
    PutText(text, "");
    if (extraData) {
        *extraData = {};
    }
    // Label 0 succeeds with an empty text and leaves `after` as the caller set it.
    if (reference == 0) {
        return Status_t::Ok;
    }
    File_t file;
    FilePos_t pos = 0;
    UNT_TRY(FindLabel(wa, reference, file, pos));

    // A transcription lies behind the whole label, however little room there is for it.
    const bool isPhonetic = (options & lbl_option::gcPhonetic) != 0;
    // Keeps the size of an empty span from wrapping round to a huge room.
    const std::size_t room = std::max<std::size_t>(text.size(), 1) - 1;
    DecodedLabel_t label;
    Status_t status =
        DecodeLabel(wa, file, pos, isPhonetic ? std::max(room, gcLabelBufferSize) : room, label);
    const auto list =
        PassExtraData(label, Bit(reference, 31) ? LabelFile_t::Rgn : LabelFile_t::Lbl);
    if (isPhonetic) {
        // Full ends it too: the end of a cut label is only behind what was taken, so the
        // transcription could not be found from there.
        UNT_TRY(status);
        status = DecodeTranscription(wa, file, label.end, room, label.text);
    }
    if (!LeavesText(status)) {
        return status;
    }
    if (after) {
        *after = label.end;
    }
    if (extraData) {
        *extraData = list;
    }
    PutText(text, label.text);
    // The character that names a phonetic alphabet is no mark, whatever it looks like.
    const std::size_t kept = isPhonetic && !label.text.empty() ? 1 : 0;
    // By now `after` and the extra data are set, and they stay so if the options fail.
    if (const Status_t applied = mdb_lbl_apply_options(wa, text.subspan(kept), options);
        applied != Status_t::Ok) {
        PutText(text, "");
        return applied;
    }
    return status;
}

Status_t FindEndOfLabel(MDB_work_area_type& wa, std::uint32_t reference, FilePos_t& end) {
    std::array<char, gcLabelBufferSize> text{};
    // For reference 0 this is Ok, but `end` is not written.
    return get_label_offset(wa, reference, text, lbl_option::gcPhonetic, &end);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                           std::uint32_t options, MDB_lbl_extra_data_list_type* extraData) {
    LabelText_t label(wa, text, options);
    if (label.IsWanted()) {
        // A failure in either step returns before Deliver().
        UNT_TRY(label.Decode(reference, extraData));
        UNT_TRY(label.AdjustCase());
        label.Deliver();
    }
    return Status_t::Ok;
}

bool MDB_get_preserve_lowercase(const MDB_work_area_type& wa) {
    return Bit(wa.lbl_case_flags, 0);
}

Status_t mdb_case_fltr_ex(std::uint16_t codePage, std::span<char> text,
                          const MDB_work_area_type& wa) {
    if (MDB_get_preserve_lowercase(wa)) {
        return Status_t::Ok;
    }
    // A missing host is a failure only here, where the case has to be changed.
    return wa.user_hndl ? mdb_case_fltr(*wa.user_hndl, codePage, text) : Status_t::Failure;
}

Status_t mdb_net2lnk_id(const MDB_work_area_type& wa, std::uint32_t netLine, std::uint32_t& link) {
    constexpr FilePos_t cLinkInRecord = 2;
    link = gcNone;
    FilePos_t pos = 0;
    UNT_TRY(PlaceInSection(wa.net_line_ofs, wa.net_line_sz, netLine, wa.net_line_shift, pos));
    return ReadReference(wa.net_file, pos + cLinkInRecord, link);
}

Status_t mdb_business_info2lbl_id(const MDB_work_area_type& wa, std::uint32_t poi,
                                  std::uint32_t& label) {
    label = gcNone;
    FilePos_t pos = 0;
    UNT_TRY(PlaceInSection(wa.poi_props.ofs, wa.poi_props.sz, poi, wa.poi_ofs_shift, pos));
    return ReadReference(wa.lbl_file, pos, label);
}

Status_t mdb_pcode2lbl_id(const MDB_work_area_type& wa, std::uint32_t index, std::uint32_t& label) {
    if (index == 0) {
        label = 0;
        return Status_t::Ok;
    }
    label = gcNone;
    // Records count from 0, so code 2 of a table at byte 2 with records of 3 bytes is read from 5.
    return index > wa.zip.cnt ? Status_t::NotFound
                              : ReadReference(wa.lbl_file, wa.zip.RecordPos(index - 1), label);
}

// A group is a string of bits: a count, then the three fields of each entry. The table's flags hold
// their widths less one: bits 0-3 of the count, 4-8 of a label, 9-11 and 12-14 of the two values.
Status_t mdb_label_group_init(const MDB_work_area_type& wa, mdb_label_group_type& group,
                              std::uint32_t offset) {
    // Cleared first, so that after a bad offset the count is 0 and the next call gives NotFound.
    group = {};
    if (offset >= wa.lbl_grp.sz) {
        return Status_t::Failure;
    }
    group.widths = wa.lbl_grp.flags;
    UNT_TRY(mdb_fbitbuf_init(wa.lbl_file, FilePos_t{wa.lbl_grp.ofs} + offset, 0, group.reader));
    return mdb_fbitbuf_fetch(group.reader, group.count, Bits(group.widths, 0, 4) + 1);
}

Status_t mdb_label_group_get_next(mdb_label_group_type& group) {
    if (group.count == 0) {
        return Status_t::NotFound;
    }
    // Counted down before the reads, so that a caller who goes on after a failure still comes to
    // an end.
    --group.count;
    std::uint32_t first = 0;
    std::uint32_t second = 0;
    UNT_TRY(mdb_fbitbuf_fetch(group.reader, group.label, Bits(group.widths, 4, 5) + 1));
    UNT_TRY(mdb_fbitbuf_fetch(group.reader, first, Bits(group.widths, 9, 3) + 1));
    UNT_TRY(mdb_fbitbuf_fetch(group.reader, second, Bits(group.widths, 12, 3) + 1));
    // A width of 3 bits plus one allows at most 8 bits for each value, so the casts lose nothing.
    group.first_value = static_cast<std::uint8_t>(first);
    group.second_value = static_cast<std::uint8_t>(second);
    return Status_t::Ok;
}

}  // namespace unt
