/*
 * Finds the label of a map feature or table entry and writes its text. Most overloads complete the
 * caller's record from the stored feature or its link, may swap the label for a translation or an
 * alternative, and pass label and type to WriteName(). There a LabelText_t carries the text
 * through decoding, generic name, exit icon, case and direction to the caller's buffer. Highways
 * and postal codes go on to the form for a bare label instead. Labels found on the way stay in
 * records passed by reference, so a later call starts from them whatever its options. Label 0
 * means no name, gcNone not known.
 */
#include "UNT/tile/names/feature_names.h"

#include <array>

#include "UNT/core/text/encoding.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/details/embedded_details.h"
#include "UNT/tile/extended/aliases.h"
#include "UNT/tile/extended/point_fields.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/label_text.h"
#include "UNT/tile/names/road_names.h"

namespace unt {
namespace {

using namespace lbl_option;
using enum FeatureKind_t;
using ExtraData_t = MDB_lbl_extra_data_list_type;

constexpr std::uint16_t cLabelsHaveLanguages = 8;  // in the `kind` of mdb_lnk2lbl_id()
constexpr std::uint8_t cExitIcon = 32;
constexpr std::uint16_t cExtendedContour = 0x49;

// The kind is part of each test because the kinds share their numbers: 0x20 is a height contour as
// a line and an exit as a point. Ranges include both ends.
struct Type_t {
    FeatureKind_t kind;
    std::uint16_t type;
    std::uint8_t subtype;

    bool Is(FeatureKind_t of, std::uint16_t first, std::uint16_t last) const {
        return kind == of && first <= type && type <= last;
    }
    bool IsHeightContour() const { return Is(Line, 0x20, 0x22); }
    bool IsDepthContour() const { return Is(Line, 0x23, 0x25); }
    bool IsRamp() const { return Is(Line, line_type::gcSlowRamp, line_type::gcFastRamp); }
    bool IsExit() const { return Is(Point, 0x20, 0x27); }
};

constexpr struct {
    std::uint16_t type;
    std::uint32_t option;
} cPointOptions[] = {{0x62, gcIsDepth},
                     {0x63, gcIsElevation},
                     {0x64, gcHasElevation},
                     {0x65, gcHasDepth},
                     {0x66, gcHasElevation}};

// The labels of some types are heights or depths, or have one in them.
std::uint32_t OptionsOf(const Type_t& type) {
    // Here the subtype decides: 0 to 2 are heights, 3 to 5 depths, and from 6 on the label is
    // plain text. So 0x49.4 gets gcIsDepth.
    if (type.Is(Line, cExtendedContour, cExtendedContour)) {
        return type.subtype <= 2 ? gcIsElevation : type.subtype <= 5 ? gcIsDepth : 0;
    }
    for (const auto& row : cPointOptions) {
        if (type.Is(Point, row.type, row.type)) {
            return row.option;
        }
    }
    return type.IsHeightContour() ? gcIsElevation : type.IsDepthContour() ? gcIsDepth : 0;
}

// Tells whether the feature can be read from the tile. A record that the caller filled in by hand
// may have no reference, or one without a region.
bool IsReference(std::uint32_t ref) {
    return ref != gcNone && RefRegion(ref) != 0;
}

// Points always have a subtype, areas and lines only from the first extended type on. For the
// others 0 is passed, so whatever the record holds there can't miss the entry. The names come
// through the user handle, and without one this fails.
Status_t PutGenericName(const MDB_work_area_type& wa, const Type_t& type, LabelText_t& text) {
    const bool hasSubtypes =
        type.kind == Point ||
        type.type >= (type.kind == Area ? gcFirstExtAreaType : gcFirstExtLineType);
    CodedText_t name;
    UNT_TRY(wa.user_hndl ? mdb_typ_get_generic_lbl(*wa.user_hndl, wa.map_family, type.kind,
                                                   type.type, hasSubtypes ? type.subtype : 0, name)
                         : Status_t::Failure);
    text.Replace(name);
    return Status_t::Ok;
}

Status_t PutExitIcon(const MDB_work_area_type& wa, LabelText_t& text) {
    std::wstring icon;
    // As with generic names, no user handle means failure, and WriteName() then stops before
    // anything is delivered.
    UNT_TRY(wa.user_hndl ? mdb_get_icon_txt(*wa.user_hndl, cExitIcon, true, icon)
                         : Status_t::Failure);
    text.Prepend(icon);
    return Status_t::Ok;
}

// A feature whose label is still gcNone has no name. `line` is for its direction.
Status_t WriteName(MDB_work_area_type& wa, const Type_t& type, std::uint32_t label,
                   LabelText_t& text, ExtraData_t* extraData,
                   const MDB_uline_type* line = nullptr) {
    // By now the callers have filled in the label, which is all that a call without a buffer
    // wants.
    if (!text.IsWanted()) {
        return Status_t::Ok;
    }
    // This must come before Decode(), which hands the options to the decoder.
    text.AddOptions(OptionsOf(type));
    UNT_TRY(text.Decode(label != gcNone ? label : 0, extraData));
    // gcGenericName serves every type, gcGenericRampName only ramps. An unnamed area with the
    // latter alone stays empty.
    if (text.IsEmpty() &&
        (text.Has(gcGenericName) || (text.Has(gcGenericRampName) && type.IsRamp()))) {
        UNT_TRY(PutGenericName(wa, type, text));
    }
    // Placed after the generic name, so that an unnamed exit gets its icon in front of that as
    // well.
    if (type.IsExit() && !text.Has(gcAbbreviated | gcPhonetic)) {
        UNT_TRY(PutExitIcon(wa, text));
    }
    // The case is changed before the direction is added, so the suffix doesn't pass through the
    // case filter: "ELM" becomes "Elm" and then "Elm E".
    UNT_TRY(text.AdjustCase());
    if (line && text.Has(gcDirectionSuffix)) {
        // The result is ignored: a name with no room for the suffix is given without it. The code
        // page comes from the text, since a generic name may have changed it.
        MDB_append_direction(wa, *line, text.Buffer(), text.CodePage());
    }
    // The caller's buffer has been empty since the LabelText_t was made, so each early return
    // above leaves it empty.
    text.Deliver();
    return Status_t::Ok;
}

Status_t Translate(const MDB_work_area_type& wa, const MDB_lcl_field_type& fields,
                   const LabelText_t& text, std::uint32_t& label) {
    // Without aliases, or without a label to translate, the label stays as it is. The callers pass
    // a copy, so the record keeps the stored label and not the translation.
    if (!text.Has(gcUserLanguage) || fields.alias_pos == gcNone || label == gcNone) {
        return Status_t::Ok;
    }
    std::uint8_t index = 0;
    return mdb_get_alias_lang_idx(wa, fields.alias_pos, label, label, index);
}

// The caller's points are kept.
void TakeNameAndType(const mdb_ual_type_tag& stored, mdb_ual_type_tag& shape) {
    shape.type = stored.type;
    shape.subtype = stored.subtype;
    // A label that the caller brought wins over the stored one, while type, subtype and local
    // fields are overwritten in any case.
    shape.label_ref = shape.label_ref != gcNone ? shape.label_ref : stored.label_ref;
    shape.local_fields = stored.local_fields;
}

Status_t ReadFirstLine(MDB_work_area_type& wa, std::uint32_t link, MDB_uline_type& line) {
    // The reference has to be found first, as MDB_get_line() goes by it. No points are read, since
    // only type, label and link matter here.
    UNT_TRY(mdb_lnk2line_id(wa, link, line.shape.feature_ref));
    return MDB_get_line(wa, line, shape_mode::gcNoPoints);
}

// A caller may know no more of a line than its reference, or its link.
Status_t CompleteLine(MDB_work_area_type& wa, MDB_uline_type& line) {
    // Three cases: a line known by its link is read through it, one known only by its reference is
    // read by that, and all others are left alone. In format 2 a line known by its link alone
    // falls under the last and keeps the caller's type.
    const bool hasReference = IsReference(line.shape.feature_ref);
    MDB_uline_type stored;
    if (!hasReference && line.net_ofs != gcNone && !wa.nod_wa.IsFormat2()) {
        UNT_TRY(ReadFirstLine(wa, line.net_ofs, stored));
    } else if (hasReference && line.net_ofs == gcNone && line.shape.label_ref == gcNone) {
        // The line is read into a record of its own, because reading into the caller's would
        // replace the points.
        stored.shape.feature_ref = line.shape.feature_ref;
        UNT_TRY(MDB_get_line(wa, stored, shape_mode::gcNoPoints));
        line.net_ofs = stored.net_ofs;
    } else {
        return Status_t::Ok;
    }
    TakeNameAndType(stored.shape, line.shape);
    return Status_t::Ok;
}

Status_t FindLocalName(MDB_work_area_type& wa, std::uint32_t link, bool shieldFirst,
                       std::uint32_t& label) {
    std::uint8_t slot = 0;
    return mdb_get_local_name(wa, link, label, slot, true, shieldFirst);
}

// The link's first name, or with `byLanguage` its local one if its names have languages.
Status_t FindLinkName(MDB_work_area_type& wa, std::uint32_t link, bool byLanguage,
                      std::uint32_t& label) {
    std::uint16_t kind = 0;
    // The span of one takes just the first name. The same call gives the flags that tell whether
    // to look further, so it can't be skipped when a local name is wanted. For ORME and ELM with
    // languages 1 and 4 the result is ELM by language and ORME otherwise.
    UNT_TRY(mdb_lnk2lbl_id(wa, link, gcNone, 0, {&label, 1}, &kind));
    return byLanguage && (kind & cLabelsHaveLanguages) != 0 ? FindLocalName(wa, link, true, label)
                                                            : Status_t::Ok;
}

Status_t FindRoadName(MDB_work_area_type& wa, MDB_uline_type& line, const LabelText_t& text) {
    // An explicit wish for the local name comes before the user's language.
    if (text.Has(gcLocalName)) {
        return FindLocalName(wa, line.net_ofs, false, line.shape.label_ref);
    }
    // The language stays 0 without the option or without a user handle, and then the first name is
    // taken. Only whether it is 0 counts here, not which language it is.
    std::uint8_t language = 0;
    if (text.Has(gcUserLanguage) && wa.user_hndl) {
        UNT_TRY(MDB_get_language(*wa.user_hndl, language));
    }
    return FindLinkName(wa, line.net_ofs, language != 0, line.shape.label_ref);
}

Status_t FindOwnLabel(MDB_work_area_type& wa, MDB_upnt_type& point) {
    // The point is read only when nothing leads to its name yet: no label, no details, but a
    // usable reference.
    if (point.label_ref == gcNone && point.poi_ref == gcNone && IsReference(point.feature_ref)) {
        UNT_TRY(MDB_get_pnt(wa, point));
    }
    // A label wins over the details, which are consulted only in its absence.
    if (point.label_ref != gcNone || point.poi_ref == gcNone) {
        return Status_t::Ok;
    }
    // Plain points have their details in the business table, extended ones in a record of their
    // own. The type must therefore be right before this is reached.
    return point.type < gcFirstExtPointType
               ? mdb_business_info2lbl_id(wa, point.poi_ref, point.label_ref)
               : ReadEmbeddedLabel(wa, point.poi_ref, point.label_ref);
}

// For each of the two alternatives, the flags say whether the own name is one (bits 0 and 1), and
// whether the stored label is (bits 2 and 3). `label` becomes 0 when neither is, and stays gcNone
// when the own name is to be taken.
Status_t FindAlternativeName(const MDB_work_area_type& wa, const MDB_upnt_type& point,
                             const LabelText_t& text, std::uint32_t& label) {
    const std::uint32_t pos = point.local_fields.name_info_pos;
    if (pos == gcNone || !text.Has(gcFirstAlternativeName | gcSecondAlternativeName)) {
        return Status_t::Ok;
    }
    MDB_lcl_name_info_type name;
    UNT_TRY(MDB_get_lcl_name_info(wa, pos, name));
    // With both options set, the first alternative is taken.
    const unsigned which = text.Has(gcFirstAlternativeName) ? 0 : 1;
    // For the second alternative bits 3 and 1 are tested. Flags of 0x89 give it the stored label
    // by bit 3, and give the first one the own name by bit 0. Flags of 0x84 leave the second with
    // neither, so the label becomes 0.
    if (Bit(name.flags, which + 2) && name.label != gcNone) {
        label = name.label;
    } else if (!Bit(name.flags, which)) {
        label = 0;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    // Made before anything is read, so that the buffer is empty if the reading fails.
    LabelText_t name(wa, text, options);
    if (area.label_ref == gcNone && IsReference(area.feature_ref)) {
        mdb_ual_type_tag stored;
        stored.feature_ref = area.feature_ref;
        UNT_TRY(MDB_get_area(wa, stored, shape_mode::gcNoPoints));
        TakeNameAndType(stored, area);
    }
    // A copy, so that a translation doesn't reach the caller's record.
    std::uint32_t label = area.label_ref;
    UNT_TRY(Translate(wa, area.local_fields, name, label));
    return WriteName(wa, {Area, area.type, area.subtype}, label, name, extraData);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    LabelText_t name(wa, text, options);
    UNT_TRY(CompleteLine(wa, line));
    // The link is asked only if neither the caller nor the stored line brought a label. The result
    // goes into the record, where it also ends the search for later calls.
    if (line.shape.label_ref == gcNone && line.net_ofs != gcNone) {
        UNT_TRY(FindRoadName(wa, line, name));
    }
    // Taken after CompleteLine(), which may have replaced the type.
    const Type_t type{Line, line.shape.type, line.shape.subtype};
    std::uint32_t label = line.shape.label_ref;
    UNT_TRY(Translate(wa, line.shape.local_fields, name, label));
    // A contour that the caller made has no label of this map.
    const bool isMadeUp = !IsReference(line.shape.feature_ref) && line.net_ofs == gcNone;
    // Passing 0 drops whatever label such a contour carries, so it is not looked up in this map.
    return WriteName(wa, type, type.IsHeightContour() && isMadeUp ? 0 : label, name, extraData,
                     &line);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_nrst_linfo_type& line, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    LabelText_t name(wa, text, options);
    if (line.label_ref == gcNone && line.net_ofs != gcNone) {
        // The language always counts here, whatever the options say: ELM is chosen over ORME even
        // with options of 0.
        UNT_TRY(FindLinkName(wa, line.net_ofs, true, line.label_ref));
    }
    return WriteName(wa, {Line, line.line_type, line.line_subtype}, line.label_ref, name,
                     extraData);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_upnt_type& point, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    LabelText_t name(wa, text, options);
    std::uint32_t label = gcNone;
    // The own label comes first, because reading the point can also bring the local fields that
    // the alternative and the translation depend on.
    UNT_TRY(FindOwnLabel(wa, point));
    UNT_TRY(FindAlternativeName(wa, point, name, label));
    // There is no such alternative. The text stays empty even with gcGenericName, as a generic
    // name would pass for one.
    if (label == 0) {
        return Status_t::Ok;
    }
    // Only the own name is translated; a stored alternative is given as it is.
    if (label == gcNone) {
        label = point.label_ref;
        UNT_TRY(Translate(wa, point.local_fields, name, label));
    }
    return WriteName(wa, {Point, point.type, point.subtype}, label, name, extraData);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_ex_rd_type& highway, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    // Emptied here because the exit list is read before the form for a bare label gets to see the
    // buffer.
    PutSystemText(text, L"");
    UNT_TRY(MDB_get_road_exit_list(wa, highway));
    return MDB_get_lbl_id_ex(wa, highway.hwy_lbl, text, options, extraData);
}

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, PostalCodeName_t code, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    // Emptied before the lookup for the same reason: an index that fails must not leave old text
    // behind.
    PutSystemText(text, L"");
    std::uint32_t label = 0;
    UNT_TRY(mdb_pcode2lbl_id(wa, code.index, label));
    return MDB_get_lbl_id_ex(wa, label, text, options, extraData);
}

// Its type is read only for a generic name.
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, NetLineName_t& road, std::span<char> text,
                           std::uint32_t options, ExtraData_t* extraData) {
    LabelText_t name(wa, text, options);
    if (road.label_ref == gcNone) {
        // The path runs from network line to link to label, and the link is needed again below for
        // the type. With false the first name is taken, whatever the language.
        UNT_TRY(mdb_net2lnk_id(wa, road.net_line, road.lnk_id));
        UNT_TRY(FindLinkName(wa, road.lnk_id, false, road.label_ref));
    }
    MDB_uline_type line;
    if (road.label_ref == 0 && name.Has(gcGenericName | gcGenericRampName)) {
        UNT_TRY(ReadFirstLine(wa, road.lnk_id, line));
    }
    return WriteName(wa, {Line, line.shape.type, line.shape.subtype}, road.label_ref, name,
                     extraData);
}

}  // namespace unt
