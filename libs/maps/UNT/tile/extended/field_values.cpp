#include "UNT/tile/extended/field_values.h"

#include <algorithm>

#include "UNT/tile/extended/field_reader.h"
#include "UNT/tile/extended/local_fields.h"

namespace unt {
namespace {

// Where the tile declares the fields of fixed size.
constexpr unsigned cStyleDeclaration = 0;
constexpr unsigned cSymbolDeclaration = 3;
constexpr unsigned cGeneralisationDeclaration = 9;

constexpr std::uint32_t cAllLevels = 0xFFFFFFFF;

// Clears the result, and has `decode` fill it when there is a field.
template <typename Result, typename Decode>
Status_t ReadField(const RgnFields_t& rgn, std::uint32_t pos, Result& result, Decode decode) {
    result = {};
    if (pos == gcNone) {
        return Status_t::Ok;
    }
    FieldReader_t field(rgn, pos);
    UNT_TRY(field.Open());
    return decode(field);
}

// Bits 0-5 style, 6-9 colour, 10-15 fill.
Status_t ReadStyle(const RgnFields_t& rgn, std::uint32_t pos, bool isDeclaredFitly,
                   std::uint8_t& fill, std::uint8_t& style, std::uint8_t& colour) {
    std::uint16_t word = 0;
    if (pos == 0 || !isDeclaredFitly) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fread_number(rgn.rgn_file, pos, word));
    style = Bits(word, 0, 6);
    colour = Bits(word, 6, 4);
    fill = Bits(word, 10, 6);
    return Status_t::Ok;
}

Status_t ReadOneOrTwoBytes(const RgnFields_t& rgn, std::uint32_t pos, unsigned sizeCode,
                           std::uint32_t& value) {
    value = 0;
    return sizeCode <= 1 ? mdb_fread_number(rgn.rgn_file, pos, value, sizeCode + 1)
                         : Status_t::Failure;
}

// A byte of the field that tells at which resolutions a feature is shown.
struct LevelRule_t {
    enum Operation_t { AllBut, Only, Range, From };

    std::uint8_t byte = 0;

    unsigned Level() const { return Bits(byte, 0, 5); }
    Operation_t Operation() const { return static_cast<Operation_t>(Bits(byte, 5, 2)); }
    bool IsCompound() const { return Bit(byte, 7); }  // then Level() counts the rules that follow
};

std::uint32_t LevelsOf(LevelRule_t rule) {
    const unsigned level = rule.Level();
    switch (rule.Operation()) {
        case LevelRule_t::AllBut:
            return ~(1u << level);
        case LevelRule_t::Only:
            return 1u << level;
        case LevelRule_t::Range:
            return (2u << (level - 2) % 32) - 1;
        default:
            return cAllLevels << level;
    }
}

// A range runs from the level of the rule before. Of two in a row, the second is cut out again.
Status_t CombineLevelRules(FieldReader_t& field, unsigned count, std::uint32_t& levels) {
    bool isInRange = false;
    unsigned previous = 0;
    for (unsigned i = 0; i < count; ++i) {
        LevelRule_t rule;
        UNT_TRY(field.Take(rule.byte));
        const unsigned level = rule.Level();
        const std::uint32_t range = Bits(cAllLevels, 0, level + 1) >> previous << previous;
        switch (rule.Operation()) {
            case LevelRule_t::AllBut:
                levels = (levels != 0 ? levels : cAllLevels) & LevelsOf(rule);
                break;
            case LevelRule_t::Only:
                levels |= LevelsOf(rule);
                break;
            case LevelRule_t::Range:
                levels = isInRange ? (levels & ~range) | cAllLevels << level : levels | range;
                break;
            case LevelRule_t::From:
                levels |= i + 1 == count ? LevelsOf(rule) : 0;
                break;
        }
        isInRange = rule.Operation() == LevelRule_t::Range && !isInRange;
        previous = level;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_lcl_color_style(const MDB_work_area_type& wa, std::uint32_t pos,
                                 std::uint8_t& colour, std::uint8_t& style) {
    std::uint8_t noFill = 0;
    return ReadStyle(wa, pos, SizeCode(wa.rgn_ext_line, cStyleDeclaration) == 1, noFill, style,
                     colour);
}

Status_t MDB_get_lcl_fill_style(const MDB_work_area_type& wa, std::uint32_t pos, std::uint8_t& fill,
                                std::uint8_t& style, std::uint8_t& colour) {
    return ReadStyle(wa, pos, SizeCode(wa.rgn_ext_area, cStyleDeclaration) != 0, fill, style,
                     colour);
}

Status_t MDB_get_lcl_pnt_symbol(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t& symbol) {
    return ReadOneOrTwoBytes(wa, pos, SizeCode(wa.rgn_ext_pnt, cSymbolDeclaration), symbol);
}

Status_t MDB_get_lcl_line_genlvl(const MDB_work_area_type& wa, std::uint32_t pos,
                                 MDB_lcl_genlvl_type& levels) {
    std::uint32_t word = 0;
    UNT_TRY(
        ReadOneOrTwoBytes(wa, pos, SizeCode(wa.rgn_ext_line, cGeneralisationDeclaration), word));
    levels.genlvl_lo = Bits(word, 0, 4);
    levels.genlvl_hi = Bits(word, 4, 4);
    return Status_t::Ok;
}

// The flags have three bits for each value; the upper two give its size.
Status_t MDB_get_lcl_clear_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                MDB_lcl_clear_info_tag_type& clearance) {
    return ReadField(wa, pos, clearance, [&](FieldReader_t& field) {
        UNT_TRY(field.Take(clearance.flags));
        UNT_TRY(field.Take(clearance.clear_val1, Bits(clearance.flags, 1, 2)));
        UNT_TRY(field.Take(clearance.clear_val2, Bits(clearance.flags, 4, 2)));
        UNT_TRY(field.Take(clearance.clear_val3, Bits(clearance.flags, 7, 2)));
        return field.Take(clearance.clear_val4, Bits(clearance.flags, 10, 2));
    });
}

// Bits 3-4 of the flags give the value's size, less 1.
Status_t MDB_get_lcl_hgtdepth(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_hgtdepth_type& height) {
    return ReadField(wa, pos, height, [&](FieldReader_t& field) {
        UNT_TRY(field.Take(height.flags, 1));
        return field.Take(height.value, Bits(height.flags, 3, 2) + 1);
    });
}

//     u8  flags: 0 `flag_a`; 1 the font counts; 2 a size follows; 3 the size's ninth bit;
//         4 `flag_b`; 5 `extra` follows
//     u8  font: bits 0-3, 4-5 and 6-7
Status_t MDB_get_lcl_txtfnt(const MDB_work_area_type& wa, std::uint32_t pos,
                            MDB_lcl_txtfnt_type& font) {
    constexpr std::uint32_t cNoFont = 8;
    return ReadField(wa, pos, font, [&](FieldReader_t& field) {
        std::uint8_t flags = 0, face = 0, size = 0;
        UNT_TRY(field.Take(flags));
        UNT_TRY(field.Take(face));
        UNT_TRY(field.Take(size, Bits(flags, 2, 1)));
        UNT_TRY(field.Take(font.extra, Bits(flags, 5, 1)));
        font.flag_a = Bits(flags, 0, 1);
        font.present = Bits(flags, 1, 1) | Bits(flags, 5, 1) << 1;
        font.font = cNoFont;
        if (Bit(flags, 1)) {
            font.font = Bits(face, 0, 4);
            font.font_b = Bits(face, 4, 2);
            font.font_c = Bits(face, 6, 2);
            font.size = size | Bits(flags, 3, 1) << 8;
            font.flag_b = Bits(flags, 4, 1);
        }
        return Status_t::Ok;
    });
}

// Bit 1 of the first byte announces a second; bits 4-6 give the value's size, less 1.
Status_t MDB_get_lcl_airptdat(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_airptdat_type& airport) {
    return ReadField(wa, pos, airport, [&](FieldReader_t& field) {
        std::uint8_t first = 0, second = 0;
        UNT_TRY(field.Take(first));
        UNT_TRY(field.Take(second, Bits(first, 1, 1)));
        airport.flags = second << 8 | first;
        return field.Take(airport.value,
                          std::min<std::size_t>(Bits(first, 4, 3) + 1, sizeof airport.value));
    });
}

Status_t MDB_get_lcl_group_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                MDB_lcl_group_info_type& group) {
    return MDB_get_lcl_group_id(wa, pos, group.group_id);
}

Status_t MDB_get_lcl_group_id(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t& id) {
    return ReadField(wa, pos, id, [&](FieldReader_t& field) { return field.Take(id); });
}

Status_t MDB_get_lcl_resodisp(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_resodisp_type& shown) {
    return ReadField(wa, pos, shown, [&](FieldReader_t& field) {
        LevelRule_t rule;
        UNT_TRY(field.Take(rule.byte));
        if (!rule.IsCompound()) {
            shown.levels = LevelsOf(rule);
            return Status_t::Ok;
        }
        return rule.Level() >= 2 ? CombineLevelRules(field, rule.Level(), shown.levels)
                                 : Status_t::Failure;
    });
}

Status_t MDB_get_lcl_labelvertex_cnt(const MDB_work_area_type& wa, std::uint32_t pos,
                                     std::uint8_t& count) {
    return ReadField(wa, pos, count, [&](FieldReader_t& field) { return field.Take(count); });
}

Status_t MDB_get_lcl_labelvertex_recs(const MDB_work_area_type& wa, std::uint32_t pos,
                                      std::span<MDB_lcl_labelvertex_type> vertices) {
    std::uint8_t count = 0;
    return ReadField(wa, pos, count, [&](FieldReader_t& field) {
        UNT_TRY(field.Take(count));
        for (std::size_t i = 0; i < vertices.size() && field.Pos() < field.End(); ++i) {
            UNT_TRY(field.Take(vertices[i].vertex));
            UNT_TRY(field.Take(vertices[i].attr));
        }
        return Status_t::Ok;
    });
}

// A header of 24 bits, whose top four announce a byte each.
Status_t MDB_get_lcl_marine_restriction_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                             MDB_lcl_marine_restriction_info_type& info) {
    return ReadField(wa, pos, info, [&](FieldReader_t& field) {
        std::uint32_t header = 0;
        UNT_TRY(field.Take(header, 3));
        info.restr_code = Bits(header, 0, 12);
        info.restr_val = Bits(header, 12, 7);
        info.restr_flag = Bits(header, 19, 1);
        UNT_TRY(field.Take(info.opt_a, Bits(header, 20, 1)));
        UNT_TRY(field.Take(info.opt_b, Bits(header, 23, 1)));
        UNT_TRY(field.Take(info.count_a, Bits(header, 21, 1)));
        UNT_TRY(field.Take(info.count_b, Bits(header, 22, 1)));
        info.entries_pos = info.count_a != 0 || info.count_b != 0 ? field.Pos() : 0;
        return Status_t::Ok;
    });
}

Status_t MDB_get_nxt_lcl_marine_restriction(const MDB_work_area_type& wa,
                                            MDB_lcl_marine_restriction_sws_type& state,
                                            MDB_lcl_marine_restriction_type& entry) {
    entry = {};
    if (state.done >= state.total) {
        return Status_t::Failure;
    }
    FieldReader_t field(wa, state.pos);
    UNT_TRY(field.Take(entry.code));
    UNT_TRY(field.Take(entry.value, state.form == 1 ? 1 : 4));
    state.pos = field.Pos();
    ++state.done;
    return Status_t::Ok;
}

}  // namespace unt
