/*
 * Finds a name for a map feature that has none of its own, from its kind, type and subtype.
 * GenericLabel first asks the draw types of the map's family; when they give no description, it
 * falls back on constant tables. There LookUp takes the first row that fits, KeyOf turns that row
 * into a text key, and the text table supplies the wording in wide characters, which Narrow
 * encodes for callers that want bytes. IconText uses the same lookup with a small table of its own
 * and stays wide. The order of rows within a table matters.
 */
#include "MPL/text/generic_labels.h"

#include <algorithm>
#include <array>
#include <span>

#include "GLO/text.h"
#include "MPL/text/custom_draw_types.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/labels.h"
#include "WIN/language.h"
#include "base/resource.h"

namespace mpl {
namespace {

using unt::FeatureKind_t;

constexpr base::string::TextTable_t Text("mpl");

// A closed range: both ends belong to it, so {0x04, 0x0E} takes in eleven numbers.
struct Range_t {
    // Being implicit, this lets a table row write a bare 0x28 where it means 0x28 to 0x28.
    constexpr Range_t(unsigned only) : first(only), last(only) {}
    constexpr Range_t(unsigned first, unsigned last) : first(first), last(last) {}
    bool Has(unsigned number) const { return first <= number && number <= last; }

    unsigned first;
    unsigned last;
};

// Used for subtypes, where it takes in every value, as a subtype is a std::uint8_t.
constexpr Range_t cAny(0, 255);

// Whether a row has one key, or its key is a number that counts up along one of its ranges.
enum Keys_t { OneKey, EachType, EachSubtype };

// The first row that has a type and its subtype counts.
struct Row_t {
    // Can go above 255: the point table reaches 0x13B.
    Range_t types;
    // A subtype outside this range goes on to the later rows, so one type can be spread over
    // several rows.
    Range_t subtypes;
    // In a row that counts, this must be a number, because KeyOf adds to it; a key such as "SAND"
    // fits only a OneKey row.
    const char* key;  // without "IDS_MPL_"; empty for no text
    // Decides which of the two ranges KeyOf measures from. A row that leaves it out has the same
    // key for its whole range, as areas 0x3C to 0x44 have "21".
    Keys_t keys = OneKey;
};

// For area types without a row, such as 0x0F. Some cAny rows of cAreas name the same key
// themselves.
constexpr char cUnknownArea[] = "43";
// For line and point types without a row, and for a kind that is neither area, line nor point.
constexpr char cUnknownFeature[] = "35";

// clang-format off
constexpr Row_t cAreas[] = {
    {{0x01, 0x03}, cAny, "1"},
    {{0x04, 0x0E}, cAny, "2", EachType},
    {{0x14, 0x16}, cAny, "13"},
    {{0x17, 0x1A}, cAny, "14", EachType},
    {{0x1E, 0x20}, cAny, "18"},
    {0x28, cAny, "19"},
    {0x32, cAny, "20"},
    {{0x3C, 0x44}, cAny, "21"},
    {{0x46, 0x49}, cAny, "22"},
    {{0x4C, 0x53}, cAny, "23", EachType},
    {0x80, cAny, "36"},
    {0x81, {1, 5}, "38", EachSubtype}, {0x81, cAny, "37"},
    {0x83, 1, "44"}, {0x83, cAny, "45"},
    {0x84, {1, 12}, "47", EachSubtype}, {0x84, cAny, "46"},
    {0x85, {1, 6}, "59", EachSubtype}, {0x85, 8, "65"}, {0x85, cAny, "32"},
    {0x86, 1, "67"}, {0x86, 18, "67"}, {0x86, {2, 5}, "68", EachSubtype}, {0x86, 6, "33"},
        {0x86, {7, 17}, "72", EachSubtype}, {0x86, cAny, "66"},
    {0x87, {1, 4}, "31", EachSubtype}, {0x87, cAny, "43"},
    {0x88, cAny, "1"},
    {0x89, {1, 11}, "2", EachSubtype}, {0x89, {12, 14}, "15", EachSubtype}, {0x89, 15, "479"},
        {0x89, cAny, "43"},
    {0x8A, {1, 3}, "13"}, {0x8A, 4, "14"}, {0x8A, {5, 7}, "18"}, {0x8A, cAny, "43"},
    {0x8B, 1, "19"}, {0x8B, 2, "20"}, {0x8B, {3, 11}, "21"}, {0x8B, {12, 15}, "22"},
        {0x8B, 16, "23"}, {0x8B, cAny, "43"},
    {0x8C, {1, 6}, "25", EachSubtype}, {0x8C, 8, "GRASSLAND"}, {0x8C, 9, "CROP"}, {0x8C, 10, "105"},
        {0x8C, 11, "SAND"}, {0x8C, 12, "OPEN_PIT"}, {0x8C, 13, "BOG"}, {0x8C, cAny, "24"},
    {0x8E, 2, "ARPT_CLSD_TAXIWAY"}, {0x8E, 3, "ARPT_CLST_RUNWAY"}, {0x8E, 4, "ARPT_RNWY_CNSTRCTN"},
        {0x8E, 5, "ARPT_PVD_AC_PRKNG"}, {0x8E, 6, "ARPT_UNPVD_AC_PRKNG"},
        {0x8E, 7, "ARPT_BUILDING"}, {0x8E, 8, "ARPT_EXTENTS"}, {0x8E, 9, "ARPT_RUNWAY"},
        {0x8E, 10, "ARPT_DISP_THRSHLD"}, {0x8E, 11, "ARPT_OVERRUN_AREA"},
        {0x8E, 12, "ARPT_CLEARWAY"}, {0x8E, 13, "ARPT_STOPWAY"}, {0x8E, 14, "ARPT_BLAST_PAD"},
        {0x8E, 15, "ARPT_UNPVD_RUNWAY"}, {0x8E, 16, "ARPT_WATER_AREA"},
        {0x8E, 17, "ARPT_HOTSPOT_AREA"}, {0x8E, cAny, "ARPT_TAXI_INTRSCT"},
};

// A cAny row has to stand after the narrower rows of its type, or it would hide them: 0x41 with
// subtype 2 gives "206", while subtype 12 fits none of 1 to 9 and ends at "205". A row with an
// empty key is not the same as no row: 0x20 yields an empty label, but 0x2C, which has no row,
// yields the text of cUnknownFeature.
constexpr Row_t cLines[] = {
    {{0x00, 0x06}, cAny, "183"},
    {0x07, cAny, "184"},
    {{0x08, 0x09}, cAny, "185"},
    {0x0A, cAny, "360"},
    {0x0B, cAny, "183"},
    {0x0C, cAny, "186"},
    {{0x14, 0x16}, cAny, "187", EachType},
    {0x18, cAny, "190"},
    {0x19, cAny, "191"},
    {{0x1A, 0x1B}, cAny, "192"},
    {{0x1C, 0x1E}, cAny, "193", EachType},
    {0x1F, cAny, "22"},
    {{0x20, 0x25}, cAny, ""},
    {0x26, cAny, "196"},
    {0x27, cAny, "12"},
    {{0x28, 0x2B}, cAny, "197", EachType},
    {0x2D, cAny, "CLIMBING_PATH"},
    {0x2E, cAny, "VIA_FERRATA"},
    {0x2F, cAny, "CABLE_CAR"},
    {0x40, cAny, "204"},
    {0x41, 1, "188"}, {0x41, 2, "206"}, {0x41, 3, "183"}, {0x41, 4, "207"}, {0x41, 5, "208"},
        {0x41, 6, "56"}, {0x41, 7, "42"}, {0x41, 8, "209"}, {0x41, 9, "210"}, {0x41, cAny, "205"},
    {0x43, {2, 6}, "212"}, {0x43, 7, "213"}, {0x43, cAny, "211"},
    {0x44, {1, 8}, "47", EachSubtype}, {0x44, 9, "215"}, {0x44, {10, 12}, "56", EachSubtype},
        {0x44, cAny, "214"},
    {0x45, {1, 5}, "59", EachSubtype}, {0x45, 6, "217"}, {0x45, 7, "32"}, {0x45, 8, "65"},
        {0x45, cAny, "216"},
    {0x46, 1, "206"}, {0x46, 2, "218"}, {0x46, {3, 5}, "69", EachSubtype}, {0x46, 6, "33"},
        {0x46, {7, 18}, "72", EachSubtype}, {0x46, {19, 20}, "FML_BLOCK"}, {0x46, cAny, "205"},
    {0x47, 1, "203"}, {0x47, 2, "201"}, {0x47, 6, "202"}, {0x47, cAny, "35"},
    {0x48, 6, "184"}, {0x48, {7, 8}, "185"}, {0x48, 9, "360"}, {0x48, 11, "186"}, {0x48, 12, "189"},
        {0x48, 13, "192"}, {0x48, cAny, "183"},
    {0x49, cAny, ""},
    {0x4A, 1, "22"}, {0x4A, 2, "196"}, {0x4A, 3, "188"}, {0x4A, cAny, "190"},
    {0x4B, 1, "191"}, {0x4B, {2, 4}, "193", EachSubtype}, {0x4B, {5, 6}, ""}, {0x4B, cAny, "35"},
    {0x4C, 1, "192"}, {0x4C, 2, "12"}, {0x4C, 3, "197"}, {0x4C, 4, "198"}, {0x4C, 5, "480"},
        {0x4C, 7, "150"}, {0x4C, cAny, "187"},
    {0x4D, 1, "ARPT_ROAD"}, {0x4D, 2, "ARPT_THRESH_LINE"}, {0x4D, 3, "ARPT_LAHSO_LINE"},
        {0x4D, 4, "ARPT_CNSTRCT_LINE"}, {0x4D, 5, "ARPT_HOTSPOT_LINE"},
        {0x4D, cAny, "ARPT_PAINT_LINE"},
};

// Where a row spans several types and counts by subtype, the type plays no part in the key: 0x16
// and 0x1B with subtype 2 both give "85". Subtypes that lie apart share a key through separate
// rows, as 1 and 17 of 0x2D do with "403".
constexpr Row_t cPoints[] = {
    {{0x16, 0x1B}, {1, 3}, "84", EachSubtype}, {{0x16, 0x1B}, {4, 6}, "87"},
        {{0x16, 0x1B}, {7, 14}, "88"}, {{0x16, 0x1B}, {15, 22}, "89"}, {{0x16, 0x1B}, cAny, "90"},
    {0x1C, {1, 9}, "92", EachSubtype}, {0x1C, 10, "182"}, {0x1C, 11, "101"}, {0x1C, cAny, "91"},
    {0x1D, {4, 5}, "506"}, {0x1D, {7, 8}, "506"}, {0x1D, cAny, "465"},
    {0x2A, cAny, "366"},
    {0x2B, 1, "391"}, {0x2B, 3, "392"}, {0x2B, 5, "392"}, {0x2B, cAny, "367"},
    {0x2C, {1, 6}, "393", EachSubtype}, {0x2C, 7, "515"}, {0x2C, 11, "402"}, {0x2C, 13, "402"},
        {0x2C, {15, 16}, "402"}, {0x2C, 14, "152"}, {0x2C, 23, "17"}, {0x2C, cAny, "368"},
    {0x2D, 1, "403"}, {0x2D, 17, "403"}, {0x2D, {2, 3}, "404"}, {0x2D, {12, 16}, "404"},
        {0x2D, 4, "406"}, {0x2D, 5, "407"}, {0x2D, 18, "407"}, {0x2D, 6, "408"}, {0x2D, 7, "409"},
        {0x2D, 9, "514"}, {0x2D, 10, "410"}, {0x2D, 11, "470"}, {0x2D, 19, "469"},
        {0x2D, cAny, "369"},
    {0x2E, cAny, "370"},
    {0x2F, 1, "468"}, {0x2F, 2, "442"}, {0x2F, 3, "423"}, {0x2F, 4, "443"}, {0x2F, 5, "424"},
        {0x2F, 6, "425"}, {0x2F, {29, 30}, "425"}, {0x2F, 7, "426"}, {0x2F, 8, "444"},
        {0x2F, 31, "444"}, {0x2F, 9, "427"}, {0x2F, 10, "428"}, {0x2F, 11, "107"},
        {0x2F, 24, "107"}, {0x2F, 12, "108"}, {0x2F, {13, 16}, "431", EachSubtype},
        {0x2F, 17, "435"}, {0x2F, 27, "435"}, {0x2F, {18, 22}, "436", EachSubtype},
        {0x2F, 23, "445"}, {0x2F, 25, "447"}, {0x2F, 28, "517"}, {0x2F, cAny, "516"},
    {0x30, 1, "446"}, {0x30, 9, "446"}, {0x30, {2, 5}, "447", EachSubtype}, {0x30, 6, "471"},
        {0x30, 7, "451"}, {0x30, 8, "452"}, {0x30, cAny, "35"},
    {0x64, 1, "42"}, {0x64, 2, "150"}, {0x64, 3, "17"}, {0x64, 4, "152"},
        {0x64, {5, 7}, "507", EachSubtype}, {0x64, 8, "9"}, {0x64, {11, 13}, "510", EachSubtype},
        {0x64, 14, "398"}, {0x64, 15, "424"}, {0x64, 16, "397"}, {0x64, 17, "154"},
        {0x64, 18, "189"}, {0x64, 19, "513"}, {0x64, 20, "160"}, {0x64, 21, "394"},
        {0x64, cAny, "103"},
    {0x65, {5, 6}, "203"}, {0x65, 8, "518"}, {0x65, 10, "24"}, {0x65, 11, "519"}, {0x65, 12, "520"},
        {0x65, 13, "21"}, {0x65, 17, "521"}, {0x65, 18, "190"}, {0x65, cAny, "104"},
    {0x66, 20, "105"}, {0x66, cAny, "106"},
    {0x101, {2, 10}, "113", EachSubtype}, {0x101, cAny, "112"},
    {0x102, {2, 24}, "123", EachSubtype}, {0x102, cAny, "122"},
    {0x103, {1, 8}, "147", EachSubtype}, {0x103, 9, "105"}, {0x103, 10, "155"}, {0x103, 11, "156"},
        {0x103, cAny, "146"},
    {0x104, 1, "46"}, {0x104, {2, 13}, "158", EachSubtype}, {0x104, 14, "363"}, {0x104, 15, "170"},
        {0x104, cAny, "157"},
    {0x107, {1, 4}, "172", EachSubtype}, {0x107, 5, "59"}, {0x107, 6, "60"},
        {0x107, {7, 11}, "176", EachSubtype}, {0x107, 12, "5"}, {0x107, cAny, "171"},
    {0x108, cAny, "181"},
    {0x109, {1, 3}, "109", EachSubtype}, {0x109, cAny, "35"},
    {0x110, 11, "107"}, {0x110, 12, "108"}, {0x110, cAny, "35"},
    {0x13B, 1, "505"}, {0x13B, cAny, "504"},
};
// clang-format on

std::string KeyOf(const Row_t& row, std::uint16_t type, std::uint8_t subtype) {
    // This has to come before the arithmetic, because such a key may be a word like "BOG" or be
    // empty, and std::stoul throws on both.
    if (row.keys == OneKey) {
        return row.key;
    }
    // The row must already have matched, or the unsigned difference could wrap round. Area type
    // 0x06 in the row from 0x04 with "2" is two steps in and gives "4"; area 0x86 with subtype 9,
    // in the row {7, 17} with "72", gives "74".
    const unsigned steps =
        row.keys == EachType ? type - row.types.first : subtype - row.subtypes.first;
    return std::to_string(std::stoul(row.key) + steps);
}

// The fallback is a key as well, so it takes the same way through the prefix and the text table as
// a key from a row.
std::wstring LookUp(std::span<const Row_t> table, const char* otherwise, std::uint16_t type,
                    std::uint8_t subtype) {
    // Stopping at the first match is what gives the row order its meaning. Both ranges have to
    // fit: area 0x85 with subtype 7 passes over {1, 6} and 8 and ends at the cAny row with "32".
    const auto found = std::ranges::find_if(
        table, [&](const Row_t& row) { return row.types.Has(type) && row.subtypes.Has(subtype); });
    const std::string key = found != table.end() ? KeyOf(*found, type, subtype) : otherwise;
    // An empty key is answered here, since with the prefix added it would no longer be empty and
    // would be looked up as "IDS_MPL_".
    return key.empty() ? L"" : Text("IDS_MPL_" + key);
}

// The encoding is the one that the header promises to callers of the three mdb_get_generic
// functions.
std::string Narrow(const std::wstring& text) {
    return glo::string(text, win::AppEncoding());
}

std::string BuiltInLabel(FeatureKind_t kind, std::uint16_t type, std::uint8_t subtype) {
    // There is no default case: a value outside the three kinds leaves the switch and gets the
    // general text below.
    switch (kind) {
        case FeatureKind_t::Area:
            return mdb_get_generic_area_lbl(type, subtype);
        case FeatureKind_t::Line:
            return mdb_get_generic_line_lbl(type, subtype);
        case FeatureKind_t::Point:
            return mdb_get_generic_pnt_lbl(type, subtype);
    }
    // Nothing can match in an empty table, so this always comes out as the text of
    // cUnknownFeature.
    return Narrow(LookUp({}, cUnknownFeature, type, subtype));
}

// unt::gcNone when the draw types have no names for the type.
std::uint32_t DescriptionId(const CustomDrawTypes_t& drawTypes, FeatureKind_t kind,
                            std::uint16_t type, std::uint8_t subtype) {
    // The structure is read only after the call has reported success; on failure its fields mean
    // nothing.
    if (kind == FeatureKind_t::Area) {
        unt::MDB_typ_carea_tag_type area;
        return drawTypes.GetAreaInfo(type, subtype, area) ? area.lbl_pos : unt::gcNone;
    }
    if (kind == FeatureKind_t::Line) {
        unt::MDB_typ_cline_tag_type line;
        return drawTypes.GetLineInfo(type, subtype, line) ? line.lbl_pos : unt::gcNone;
    }
    // For points the answer lies in the object, not in a returned bool: without a custom image
    // CustomImageInfo() is null, and the result is gcNone. A kind that is none of the three also
    // ends here, with the object as it was constructed.
    CustomDrawPoint_t point;
    if (kind == FeatureKind_t::Point) {
        drawTypes.GetPointInfo(type, subtype, point);
    }
    return point.CustomImageInfo() ? point.CustomImageInfo()->lbl_pos : unt::gcNone;
}

}  // namespace

std::string mdb_get_generic_area_lbl(std::uint16_t type, std::uint8_t subtype) {
    return Narrow(LookUp(cAreas, cUnknownArea, type, subtype));
}

std::string mdb_get_generic_line_lbl(std::uint16_t type, std::uint8_t subtype) {
    return Narrow(LookUp(cLines, cUnknownFeature, type, subtype));
}

std::string mdb_get_generic_pnt_lbl(std::uint16_t type, std::uint8_t subtype) {
    return Narrow(LookUp(cPoints, cUnknownFeature, type, subtype));
}

unt::CodedText_t GenericLabel(std::uint16_t familyId, FeatureKind_t kind, std::uint16_t type,
                              std::uint8_t subtype) {
    const CustomDrawTypes_t& drawTypes = CustomDrawTypesOfFamily(familyId);
    const std::uint32_t id = DescriptionId(drawTypes, kind, type, subtype);
    std::array<char, unt::gcLabelBufferSize> text{};
    // The family may have no id for the type, or an id for which no description can be read; both
    // lead to the built-in name. Testing the id first keeps gcNone from being passed on as if it
    // were a real one.
    if (id != unt::gcNone && drawTypes.GetDescription(id, text)) {
        // The name leaves with the code page of the draw types, which need not be the one given
        // with built-in names.
        return {std::string(unt::TextIn(text)), drawTypes.CodePage()};
    }
    return {BuiltInLabel(kind, type, subtype), win::WindowsCodePage()};
}

std::wstring IconText(std::uint8_t code, bool firstForm) {
    // Code 3 is left out although it shares the key "222" with these, so it keeps its text in the
    // first form too.
    constexpr Range_t cShieldsWithoutFirstForm(4, 6);
    // The code takes the place of the type here: 1 gives "219" and 2 gives "220".
    constexpr Row_t cIcons[] = {
        {{1, 2}, cAny, "219", EachType}, {{3, 6}, cAny, "222"}, {32, cAny, "221"}};
    // This has to precede the lookup, which would find "222" for these codes. Code 5 thus gives a
    // single space in the first form and the text of "222" otherwise.
    if (firstForm && cShieldsWithoutFirstForm.Has(code)) {
        return L" ";
    }
    // The subtype 0 is only a filler that cAny accepts. Code 7 fits no row, and the empty fallback
    // key then makes the result empty.
    return LookUp(cIcons, "", code, 0);
}

}  // namespace mpl
