// The field, behind its length:
//
//     u8   bits 0-5 the language of the own name; bit 6: entries follow
//     u32  each: bits 0-21 label, 22-23 kind of name, 24-29 language; bit 30: it has a type;
//          bit 31: it is the last
#include "UNT/tile/extended/aliases.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>

#include "UNT/core/host.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/extended/field_reader.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

// Kinds 0 and 1 pass as proper names in the search by language. The own name is delivered with
// kind 0, so it can be found there too.
constexpr std::uint8_t cLastProperNameKind = 1;

Status_t NextName(const RgnFields_t& rgn, mdb_lcl_alias_info_type& info,
                  mdb_lcl_alias_type& alias) {
    // The exchange clears the own label, so it is delivered once and the next call goes on to the
    // entries. If there is no own label, the first entry comes first and takes index 0.
    if (info.own_label != gcNone) {
        alias = {info.own_lang, 0, std::exchange(info.own_label, gcNone), 0};
        return Status_t::Ok;
    }
    if (info.next_pos >= info.end_pos) {
        return Status_t::NotFound;
    }
    std::uint32_t entry = 0;
    UNT_TRY(mdb_fread_number(rgn.rgn_file, info.next_pos, entry));
    // Bit 31 ends the list even before `end_pos`. The entry 0x85400012, for example, is label 0x12
    // of kind 1 in language 5, without a type, and the last one.
    info.next_pos = Bit(entry, 31) ? gcNone : info.next_pos + sizeof entry;
    alias.label = Bits(entry, 0, 22);
    alias.name_kind = Bits(entry, 22, 2);
    alias.lang = Bits(entry, 24, 6);
    alias.alias_type = Bit(entry, 30) ? gcAliasTypeStoredApart : 0;
    return Status_t::Ok;
}

struct Found_t {
    std::uint32_t label = gcNone;
    std::uint8_t index = 0;
};

// The first name that `matches(alias, index)`. NotFound leaves `found` as it was.
template <typename Matches>
Status_t FindName(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t ownLabel,
                  Found_t& found, Matches matches) {
    // Each search opens the field anew, so the index counts from the first name whatever was read
    // before.
    mdb_lcl_alias_info_type info;
    UNT_TRY(mdb_get_lcl_alias_info(wa, pos, ownLabel, info));
    // The counter is wider than the index it yields: a byte would wrap from 255 to 0 and the loop
    // would not end. Names beyond the 256th are not looked at.
    for (unsigned index = 0; index <= std::numeric_limits<std::uint8_t>::max(); ++index) {
        mdb_lcl_alias_type alias;
        UNT_TRY(NextName(wa, info, alias));
        if (matches(alias, index)) {
            found = {alias.label, static_cast<std::uint8_t>(index)};
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// A label that cannot be read counts as different, so the search goes on to the next name.
bool ReadAlike(MDB_work_area_type& wa, std::uint32_t label, std::uint32_t other) {
    std::array<char, gcLabelBufferSize - 1> text{}, otherText{};
    return MDB_get_lbl_id_ex(wa, label, text, lbl_option::gcRaw) == Status_t::Ok &&
           MDB_get_lbl_id_ex(wa, other, otherText, lbl_option::gcRaw) == Status_t::Ok &&
           mdb_chr_strncmp_lvls(wa.srt_wa, TextIn(text), TextIn(otherText), text.size(), 0) == 0;
}

}  // namespace

Status_t mdb_get_lcl_alias_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t ownLabel, mdb_lcl_alias_info_type& info) {
    info = {.own_label = ownLabel};
    if (pos == gcNone) {
        return Status_t::Ok;
    }
    FieldReader_t field(wa, pos);
    std::uint8_t first = 0;
    UNT_TRY(field.OpenMaybeEmpty());
    // An empty field has no flag byte to take. `first` then stays 0, which means language 0 and no
    // entries.
    UNT_TRY(field.Take(first, field.Length() > 0 ? 1 : 0));
    info.own_lang = Bits(first, 0, 6);
    info.next_pos = Bit(first, 6) ? field.Pos() : gcNone;
    info.end_pos = field.End();
    return Status_t::Ok;
}

Status_t mdb_get_lcl_aliases(const MDB_work_area_type& wa, mdb_lcl_alias_info_type& info,
                             std::span<mdb_lcl_alias_type> aliases, std::size_t& count) {
    // Places behind the last name delivered keep the default values, with gcNone as label.
    std::ranges::fill(aliases, mdb_lcl_alias_type());
    for (count = 0; count < aliases.size(); ++count) {
        if (const Status_t status = NextName(wa, info, aliases[count]); status != Status_t::Ok) {
            // Running out after at least one name is a success, and `count` tells how many. Only a
            // call that finds none reports NotFound; other errors pass through even if names were
            // already delivered.
            return status == Status_t::NotFound && count > 0 ? Status_t::Ok : status;
        }
    }
    // Reached when the span is full, so a count of 0 here means that the caller gave an empty
    // span.
    return count > 0 ? Status_t::Ok : Status_t::Failure;
}

Status_t MDB_get_alias_id(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t ownLabel,
                          std::uint32_t& label, std::uint8_t index) {
    Found_t found;
    const Status_t status =
        FindName(wa, pos, ownLabel, found, [&](const auto&, unsigned at) { return at == index; });
    label = found.label;
    return status;
}

Status_t mdb_get_alias_lang_idx(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t ownLabel, std::uint32_t& label, std::uint8_t& index) {
    label = ownLabel;
    index = 0;
    std::uint8_t language = 0;
    UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, language) : Status_t::Failure);
    // The search starts from the own name as its answer. Since NotFound leaves it untouched,
    // having no name in the user's language ends as Ok with the own label and index 0.
    Found_t found{ownLabel};
    const Status_t status = FindName(wa, pos, ownLabel, found, [&](const auto& alias, unsigned) {
        return alias.lang == language && alias.name_kind <= cLastProperNameKind;
    });
    label = found.label;
    index = found.index;
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

std::uint8_t mdb_get_alias_idx(MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t ownLabel,
                               std::uint32_t wantedLabel) {
    Found_t found;
    Status_t status = FindName(wa, pos, ownLabel, found, [&](const auto& alias, unsigned) {
        return alias.label == wantedLabel;
    });
    // Texts are read only after no label was equal, so an equal label late in the list wins over
    // an earlier name that merely reads alike. An error other than NotFound skips this second pass
    // and gives 0.
    if (status == Status_t::NotFound) {
        status = FindName(wa, pos, ownLabel, found, [&](const auto& alias, unsigned) {
            return ReadAlike(wa, alias.label, wantedLabel);
        });
    }
    return status == Status_t::Ok ? found.index : 0;
}

Status_t mdb_get_lcl_type_info(const MDB_work_area_type& wa, std::uint32_t pos,
                               mdb_lcl_ha_type_info_type& types) {
    types = {};
    if (pos == gcNone) {
        return Status_t::Ok;
    }
    FieldReader_t field(wa, pos);
    UNT_TRY(field.OpenMaybeEmpty());
    if (field.Length() > 0) {
        types = {field.Pos(), field.End()};
    }
    return Status_t::Ok;
}

Status_t mdb_get_lcl_ha_types(const MDB_work_area_type& wa, mdb_lcl_alias_type& alias,
                              const mdb_lcl_ha_type_info_type& types) {
    if (alias.alias_type != gcAliasTypeStoredApart) {
        return Status_t::Ok;
    }
    // The default is set first and then overwritten if the field has a byte. `types` does not
    // advance, so aliases resolved with the same `types` get the same byte.
    alias.alias_type = Bits(wa.rgn_ext_pnt.sect_misc, 0, 8);
    return types.pos < types.end ? mdb_fread_number(wa.rgn_file, types.pos, alias.alias_type)
                                 : Status_t::Ok;
}

}  // namespace unt
