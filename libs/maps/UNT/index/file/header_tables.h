/*
 * Maps fixed byte positions in the index header to the members that hold the tables. An entry of
 * gcIndexTablePlaces joins a position, a shape that gives the length and meaning of the fields
 * there, and a pointer to the member that they describe, so one loop over the array can serve
 * reading as well as writing. The constants in index_header give positions that the array doesn't
 * list as tables, some of them inside or directly behind a table's fields.
 */
#pragma once

#include <cstddef>

#include "UNT/index/file/work_area.h"

// Where the header of an index tells of each table, for those who read one and those who write one.
namespace unt {

// How the header tells of a table. Each shape begins with an offset and a size; its value is the
// length of the whole.
enum class IndexTableShape_t : std::size_t {
    // The offset and the size take 4 bytes each, and the rest adds up from there: Records is 8 + 2
    // + 4 = 14, and WideRecords is 16 because its record size takes 4 bytes instead of 2. As the
    // value is also the length, two shapes of equal length would be the same value and couldn't be
    // told apart.
    Section = 8,
    Coded = 9,         // flags (u8)
    Flagged = 12,      // flags
    Records = 14,      // record size (u16), flags
    WideRecords = 16,  // record size, flags
    Tokens = 22,       // as Records, and two values
};

// The member pointer binds an entry to no particular index; it is applied to whichever
// IndexTables_t is being read or written.
struct IndexTablePlace_t {
    std::size_t at;
    IndexTableShape_t shape;
    Table_t IndexTables_t::*table;

    // The first byte behind the table's fields. A header holds them whole only if it is at least
    // this long: for `maps` 29 + 14 = 43, which is also where `other_types` begins.
    std::size_t End() const { return at + static_cast<std::size_t>(shape); }
};

// Sorted by rising position, without overlaps. A wrong shape shows when End() runs past the next
// entry: `feat_grps` at 155 is Flagged and ends at 155 + 12 = 167, where `features` begins. Gaps
// do occur, as between `japan_levels`, which ends at 616, and `addr_formats` at 624; fields of
// index_header lie there.
inline constexpr IndexTablePlace_t gcIndexTablePlaces[] = {
    {29, IndexTableShape_t::Records, &IndexTables_t::maps},
    {43, IndexTableShape_t::Records, &IndexTables_t::other_types},
    {57, IndexTableShape_t::Records, &IndexTables_t::area_types},
    {71, IndexTableShape_t::Records, &IndexTables_t::pnt_types},
    {85, IndexTableShape_t::Records, &IndexTables_t::cities},
    {99, IndexTableShape_t::Records, &IndexTables_t::pcodes},
    {113, IndexTableShape_t::Records, &IndexTables_t::streets},
    {127, IndexTableShape_t::Records, &IndexTables_t::street_ndx},
    {141, IndexTableShape_t::Records, &IndexTables_t::feat_hdrs},
    {155, IndexTableShape_t::Flagged, &IndexTables_t::feat_grps},
    {167, IndexTableShape_t::Records, &IndexTables_t::features},
    {181, IndexTableShape_t::Records, &IndexTables_t::feat_ndx},
    {195, IndexTableShape_t::Records, &IndexTables_t::states},
    {209, IndexTableShape_t::Records, &IndexTables_t::countries},
    {223, IndexTableShape_t::Coded, &IndexTables_t::labels},
    {232, IndexTableShape_t::Records, &IndexTables_t::huffman},
    {246, IndexTableShape_t::Flagged, &IndexTables_t::accelerators},
    {258, IndexTableShape_t::Records, &IndexTables_t::feat_type_ndx},
    {272, IndexTableShape_t::Records, &IndexTables_t::feat_rec_list},
    {286, IndexTableShape_t::Records, &IndexTables_t::city_lloc},
    {300, IndexTableShape_t::Records, &IndexTables_t::state_lloc},
    {314, IndexTableShape_t::Records, &IndexTables_t::cntry_lloc},
    {328, IndexTableShape_t::Records, &IndexTables_t::state_alpha},
    {342, IndexTableShape_t::Records, &IndexTables_t::cntry_alpha},
    {356, IndexTableShape_t::Records, &IndexTables_t::cntry_cities},
    {370, IndexTableShape_t::Records, &IndexTables_t::cntry_states},
    {384, IndexTableShape_t::Records, &IndexTables_t::state_cities},
    {398, IndexTableShape_t::Records, &IndexTables_t::state_spl},
    {412, IndexTableShape_t::Records, &IndexTables_t::cntry_spl},
    {426, IndexTableShape_t::Tokens, &IndexTables_t::prefix_tokens},
    {448, IndexTableShape_t::Tokens, &IndexTables_t::suffix_tokens},
    {470, IndexTableShape_t::Records, &IndexTables_t::ext_pnt_types},
    {484, IndexTableShape_t::Records, &IndexTables_t::ext_area_types},
    {498, IndexTableShape_t::Records, &IndexTables_t::feat_ext},
    {512, IndexTableShape_t::Records, &IndexTables_t::pcode_fndrs},
    {526, IndexTableShape_t::Records, &IndexTables_t::pcode_fndr_blks},
    {540, IndexTableShape_t::Records, &IndexTables_t::state_fndrs},
    {554, IndexTableShape_t::Records, &IndexTables_t::cntry_fndrs},
    {568, IndexTableShape_t::WideRecords, &IndexTables_t::phones0},
    {584, IndexTableShape_t::WideRecords, &IndexTables_t::phones1},
    {600, IndexTableShape_t::WideRecords, &IndexTables_t::japan_levels},
    {624, IndexTableShape_t::WideRecords, &IndexTables_t::addr_formats},
    {644, IndexTableShape_t::WideRecords, &IndexTables_t::cntry_zones},
    {668, IndexTableShape_t::Flagged, &IndexTables_t::bloom1},
    {680, IndexTableShape_t::Flagged, &IndexTables_t::bloom2},
    {692, IndexTableShape_t::Flagged, &IndexTables_t::bloom3},
    {732, IndexTableShape_t::Section, &IndexTables_t::phones0_part2},
    {740, IndexTableShape_t::Section, &IndexTables_t::phones1_part2},
    {748, IndexTableShape_t::WideRecords, &IndexTables_t::phone_area_codes},
    {764, IndexTableShape_t::Section, &IndexTables_t::japan_pois},
};

// The header's fields that belong to no table, by the members that keep them.
namespace index_header {
inline constexpr std::size_t gcCodePage = 21;
inline constexpr std::size_t gcSortId = 23;
inline constexpr std::size_t gcSortVersion = 25;
// Inside the Tokens shape, behind the 14 bytes that it shares with Records: 426 + 14 = 440, and
// for the suffixes 448 + 14 = 462.
inline constexpr std::size_t gcPrefixTokenValues = 440;
inline constexpr std::size_t gcSuffixTokenValues = 462;
// This and the next fill the gap of 8 bytes between `japan_levels` and `addr_formats`.
inline constexpr std::size_t gcPhoneWidths = 616;
inline constexpr std::size_t gcDelimiters = 620;
inline constexpr std::size_t gcZoneLlocEnd = 640;
inline constexpr std::size_t gcSurveyGrid = 660;
// Directly behind `bloom3`: 692 + 12 = 704.
inline constexpr std::size_t gcText = 704;
inline constexpr std::size_t gcMoreJapanLevels = 728;  // bytes of `japan_levels` beyond its size
inline constexpr std::size_t gcJapanLanguages = 772;
}  // namespace index_header

}  // namespace unt
