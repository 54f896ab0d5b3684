// The field is a lead byte from 0xF0, its size, and these bits:
//
//     the name          its text if bit 0 of the lead is set, or else 22 bits of a label
//     house number, street, city, postal code, phone         each behind a presence bit
//     the early fields of DetailStream_t
//     the address line and the street in other languages
//     the late fields of DetailStream_t
//     what `ext_flags` and the tile's extension header announce
#include "UNT/tile/details/embedded_details.h"

#include <bit>
#include <string>

#include "UNT/core/host.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/details/address_line.h"
#include "UNT/tile/details/detail_stream.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/label_options.h"

namespace unt {
namespace {

constexpr std::uint8_t cFirstLead = 0xF0;
constexpr std::size_t cLineSize = sizeof MDB_upinfo_tag_type::street_txt;

Status_t ReadField(const File_t& file, std::uint32_t pos, ClassField_t& field) {
    UNT_TRY(mdb_fread_number(file, pos, field.lead));
    field.pos = FilePos_t{pos} + 1;
    return field.lead >= cFirstLead ? mdb_get_var_fld_size(file, field.pos, field.size)
                                    : Status_t::Failure;
}

Status_t OpenBehindName(MDB_work_area_type& wa, std::uint32_t pos, DetailStream_t& stream,
                        std::uint32_t& label) {
    ClassField_t field;
    UNT_TRY(ReadField(wa.rgn_file, pos, field));
    UNT_TRY(get_embedded_business_info_class_field_label_id(wa, field.pos, field.lead, label));
    stream.end = field.pos + field.size;
    const bool hasText = Bit(field.lead, 0);
    return hasText ? stream.SkipName(label)
                   : mdb_fbitbuf_init(wa.rgn_file, field.pos, gcLabelBits, stream.in);
}

// It takes as many bits as the table needs, and none in a table of one.
Status_t ReadIndex(DetailStream_t& stream, const Table_t& table, std::uint32_t& index) {
    bool isThere = false;
    UNT_TRY(stream.FetchFlag(isThere));
    if (isThere) {
        UNT_TRY(table.cnt > 0 ? stream.Fetch(index, std::bit_width(table.cnt - 1))
                              : Status_t::Failure);
        ++index;
    }
    return Status_t::Ok;
}

Status_t ReadAddress(MDB_work_area_type& wa, DetailStream_t& stream, std::string& houseNumber,
                     MDB_upinfo_tag_type& info) {
    bool hasNumber = false;
    UNT_TRY(stream.FetchFlag(hasNumber));
    if (hasNumber) {
        UNT_TRY(get_bcd_plus(wa, stream.in, cLineSize, houseNumber));
    }
    UNT_TRY(stream.FetchOptional(info.street_lbl, gcLabelBits));
    UNT_TRY(ReadIndex(stream, wa.city, info.city_idx));
    return ReadIndex(stream, wa.zip, info.zip_idx);
}

// Entries of a label, six bits of language, and a bit for "another follows". The last one in the
// user's language replaces `label`.
Status_t ReadTranslations(MDB_work_area_type& wa, DetailStream_t& stream, PoiField_t field,
                          std::uint32_t& label) {
    bool goesOn = false;
    std::uint8_t wanted = 0;
    UNT_TRY(stream.IsPresent(field, goesOn));
    if (goesOn) {
        UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, wanted) : Status_t::Failure);
    }
    while (goesOn) {
        std::uint32_t candidate = 0, language = 0;
        UNT_TRY(stream.Fetch(candidate, gcLabelBits));
        UNT_TRY(stream.Fetch(language, 6));
        UNT_TRY(stream.FetchFlag(goesOn));
        label = language == wanted ? candidate : label;
    }
    return Status_t::Ok;
}

Status_t ReadAddressLine(MDB_work_area_type& wa, DetailStream_t& stream, std::string houseNumber,
                         std::uint32_t options, MDB_upinfo_tag_type& info) {
    std::uint32_t translatedLine = gcNone;
    UNT_TRY(ReadTranslations(wa, stream, PoiField_t::LocalAddress, translatedLine));
    UNT_TRY(ReadTranslations(wa, stream, PoiField_t::LocalStreet, info.street_lbl));
    if (translatedLine != gcNone) {
        UNT_TRY(ReadRawLabel(wa, translatedLine, cLineSize, houseNumber));
    }
    std::string street;
    if (info.street_lbl != gcNone) {
        UNT_TRY(ReadRawLabel(wa, info.street_lbl, cLineSize, street, options));
    }
    return PutExtendedAddress(mdb_split_epnt_addr(houseNumber), street, cLineSize - 1, wa.code_page,
                              info);
}

// Each value has a bit behind it that is set for the last.
Status_t ReadExtensionList(DetailStream_t& stream, unsigned width, std::span<std::uint32_t> list) {
    for (bool isLast = false; !isLast;) {
        std::uint32_t value = 0;
        UNT_TRY(stream.Fetch(value, width));
        UNT_TRY(stream.FetchFlag(isLast));
        if (!list.empty()) {
            list[0] = value;
            list = list.subspan(1);
        }
    }
    return Status_t::Ok;
}

// The headers have each width less one.
Status_t ReadExtensions(const MDB_work_area_type& wa, DetailStream_t& stream,
                        MDB_upinfo_tag_type& info) {
    constexpr std::uint32_t cHasValue = 0x02, cHasList = 0x0C, cHasC = 0x10;
    const std::uint32_t biz_widths = wa.rgnx_w74[6], biz_tail = wa.rgnx_w146;
    if (!stream.HasEnded() && (info.ext_flags & cHasValue) != 0) {
        UNT_TRY(stream.Fetch(info.ext_flag_val, Bits(biz_widths, 10, 4) + 1));
    } else if (!stream.HasEnded() && (info.ext_flags & cHasList) == cHasList) {
        UNT_TRY(ReadExtensionList(stream, Bits(biz_widths, 14, 4) + 1, info.ext_list));
    }
    if (!stream.HasEnded() && Bit(biz_tail, 0)) {
        UNT_TRY(stream.Fetch(info.ext_a, Bits(biz_tail, 15, 5) + 1));
        --info.ext_a;
        UNT_TRY(stream.Fetch(info.ext_b, Bits(biz_tail, 20, 5) + 1));
        --info.ext_b;
    }
    if (!stream.HasEnded() && (info.ext_flags & cHasC) != 0) {
        UNT_TRY(stream.Fetch(info.ext_c, Bits(wa.biz_width_c, 0, 5) + 1));
    }
    return Status_t::Ok;
}

}  // namespace

Status_t ReadEmbeddedLabel(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t& label) {
    ClassField_t field;
    UNT_TRY(ReadField(wa.rgn_file, pos, field));
    return get_embedded_business_info_class_field_label_id(wa, field.pos, field.lead, label);
}

Status_t mdb_get_embedded_business_info(MDB_work_area_type& wa, std::uint32_t pos,
                                        std::uint32_t label, MDB_upinfo_tag_type& info,
                                        std::uint32_t options) {
    const auto convert = [&](std::span<char> text) {
        if ((options & (lbl_option::gcRaw | lbl_option::gcPhonetic)) == 0) {
            mdb_cnvt_str_to_sys_frmt(text, wa.code_page);
        }
    };
    mdb_init_upinfo(info, label);
    DetailStream_t stream(wa, info);
    std::uint32_t ownLabel = gcNone;
    UNT_TRY(OpenBehindName(wa, pos, stream, ownLabel));
    info.name_lbl = label != gcNone ? label : ownLabel;

    std::string houseNumber;
    UNT_TRY(ReadAddress(wa, stream, houseNumber, info));
    UNT_TRY(stream.ReadPhone());
    convert(info.phone_txt);
    UNT_TRY(stream.ReadEarlyFields());
    UNT_TRY(ReadAddressLine(wa, stream, houseNumber, options, info));
    convert(info.street_txt);
    UNT_TRY(stream.ReadLateFields());
    return ReadExtensions(wa, stream, info);
}

}  // namespace unt
