/*
 * Sums up an opened tile in one record: its contents, properties, resolutions, elevation data and
 * dates. Most of it comes from the work area, and the rest from the TRE header, which is read
 * again for each call. The full summary runs in two steps, first what needs the header and then
 * what the work area alone can tell, so that a failed read still leaves something useful. The
 * first step assigns the flag words and the second adds bits to them, so their order matters. A
 * shorter variant gives only the family, the kind and the resolutions.
 */
#include "UNT/tile/opening/map_info.h"

#include <algorithm>
#include <cmath>

#include "UNT/side/marine/chart_metadata.h"
#include "UNT/side/marine/sea_graph.h"
#include "UNT/tile/features/type_lists.h"
#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

constexpr std::uint16_t cCityTypes[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 0x114};
constexpr std::uint16_t cPoiTypes[] = {0x2A,  0x2B,  0x2C,  0x2D,  0x2E,  0x2F,  0x30,  0x10B,
                                       0x10C, 0x10D, 0x10E, 0x10F, 0x110, 0x111, 0x135, 0x136,
                                       0x137, 0x13E, 0x13F, 0x141, 0x142, 0x143, 0x144};
// A tile of this kind is not reported as fit for routing, even when it has a graph.
constexpr std::uint16_t cKindWithoutRouting = 42;
constexpr std::uint16_t cFirstYear = 1900;

// The summary repeats single bits of the tile's flag words in places of its own.
struct BitCopy_t {
    // Both are bit numbers counted from the lowest, so {30, 23} puts bit 30 of the source in bit
    // 23 of the summary.
    unsigned from;
    unsigned to;
};
constexpr BitCopy_t cPropertiesInFlags[] = {{0, 5},  {1, 6},  {2, 12}, {3, 13},
                                            {4, 15}, {6, 22}, {30, 23}};
// Kept apart from the row above because it is applied to the `map_props` of the work area, which
// needs no header.
constexpr BitCopy_t cKeptPropertiesInFlags[] = {{28, 21}};
constexpr BitCopy_t cProperties2InFlags[] = {{0, 7}};
constexpr BitCopy_t cPropertiesInW44[] = {{29, 26}};
constexpr BitCopy_t cGraphFlagsInW44[] = {{22, 25}, {28, 29}, {29, 31}};
constexpr BitCopy_t cGraphFlagsInW52[] = {{31, 4}};
constexpr BitCopy_t cGraphMarksInW52[] = {{3, 1}, {9, 2}, {11, 3}};

constexpr std::uint32_t cHasMarineLayers = 1u << 24;  // in `info_w44`, like the next three
constexpr std::uint32_t cElevationFlag = 1u << 27;
constexpr std::uint32_t cHasLandmarks = 1u << 28;
constexpr std::uint32_t cHasTable582 = 1u << 30;
constexpr std::uint32_t cHasTollCountries = 1u << 0;  // in `info_w52`

std::uint32_t Copied(std::uint32_t word, std::span<const BitCopy_t> copies) {
    std::uint32_t result = 0;
    for (const BitCopy_t& copy : copies) {
        // For a word of 0x40 and the pair {6, 22} this adds 1 << 22; source bits that no pair
        // names are dropped.
        result |= Bits(word, copy.from, 1) << copy.to;
    }
    return result;
}

constexpr std::uint32_t When(bool condition, std::uint32_t flags) {
    return condition ? flags : 0;
}

std::uint32_t ContentFlags(const MDB_work_area_type& wa) {
    using namespace info_flag;
    // Records alone are not enough: the flag from the LBL header must also say that bit 31 of the
    // city table is clear.
    const bool hasCityIndex = wa.city.cnt != 0 && (wa.csc_flags & csc_flag::gcCityBit31Clear) != 0;
    const bool hasPoiIndex = wa.poi_ndx.cnt != 0;
    return When(hasCityIndex, gcCityIndex) |
           When(hasCityIndex || is_nrst_srch_pssbl(wa, cCityTypes), gcCities) |
           When(hasPoiIndex, gcPoiIndex) |
           When(hasPoiIndex || is_nrst_srch_pssbl(wa, cPoiTypes), gcPois) |
           When(wa.lnk_sz != 0 || wa.lnk2_sz != 0, gcLinks) |
           When(wa.lnk_loc.cnt != 0, gcLinkLocations) | When(wa.net_line_sz != 0, gcNetLines) |
           When(wa.hwy.cnt != 0, gcHighways) | When(wa.zip.cnt != 0, gcPostalCodes);
}

std::uint16_t MapKind(const Header_t& header) {
    // A second word of 0x00120000 gives 0x12, or 18, which is the kind of a marine chart.
    return Bits(MapProps2(header), 16, 8);
}

// Adds to `info_flags`, so the content flags must be there already.
void TakeProperties(const Header_t& header, MDB_map_info_tag_type& info) {
    // A header that ends before byte 67 counts as having no properties set.
    const std::uint32_t properties = header.Reaches(67) ? header.U32(63) : 0;
    const bool hasSeries = Bits(properties, 18, 8) != 0 || mdb_is_fhs_map(header);
    info.info_flags |= Copied(properties, cPropertiesInFlags) |
                       Copied(MapProps2(header), cProperties2InFlags) |
                       When(hasSeries, info_flag::gcSeries) |
                       When(Bit(header.Version(), 15), info_flag::gcMarkedVersion);
    // Bits 8 to 12 become the low five, and bit 1 becomes bit 5, worth 32. A tile with bit 1 thus
    // outranks every tile without it, whose value is 31 at most: properties of 0x302 give 3 + 32 =
    // 35.
    info.info_b10 = Bits(properties, 8, 5) | Bits(properties, 1, 1) << 5;
    info.info_b11 = Bits(MapProps2(header), 8, 8);
    info.map_kind = MapKind(header);
    if (header.Reaches(124) && header.U32(120) != 0) {
        // A scale of 100000 has the logarithm 5 and gives 155. Zero is excluded above as it has no
        // logarithm, and the largest 32-bit scale still gives 62, so the result fits the byte.
        info.scale_byte = static_cast<std::uint8_t>(255 - 20 * std::log10(header.U32(120)));
    }
}

// What can be told even when the header cannot be read again.
void TakeKeptFlags(const MDB_work_area_type& wa, MDB_map_info_tag_type& info) {
    const bool hasAsciiLabels = wa.lbl_coding == 6 || wa.lbl_coding == 7;
    info.info_flags |=
        When(Bit(wa.sort_id2, 15) && !hasAsciiLabels, info_flag::gcMarkedSortOrder) |
        When(wa.HasRoutingGraph() && info.map_kind != cKindWithoutRouting, info_flag::gcRouting) |
        Copied(wa.map_props, cKeptPropertiesInFlags);
    info.info_w44 |= Copied(wa.nod_wa.nod_flags, cGraphFlagsInW44);
    info.info_w48 = wa.tre_w207;
    info.info_w52 |= Copied(wa.nod_wa.nod_flags, cGraphFlagsInW52) |
                     Copied(wa.nod_wa.lnk_ext_flags, cGraphMarksInW52);
    info.map_family = wa.map_family;
}

// Each record begins with a label (24 bits).
Status_t ReadCopyrights(const MDB_work_area_type& wa, const Header_t& header,
                        std::span<std::uint32_t> labels) {
    const Table_t table = header.Reaches(63) ? header.Table(49) : Table_t();
    // The shorter of table and span sets the end, so the default empty span reads nothing.
    for (std::uint32_t i = 0; i < table.cnt && i < labels.size(); ++i) {
        UNT_TRY(mdb_fread_number(wa.tre_file, table.RecordPos(i), labels[i], 3));
    }
    return Status_t::Ok;
}

void ListLevels(const MDB_work_area_type& wa, MDB_map_info_tag_type& info) {
    for (std::size_t level = 0; level < gcLevelCount; ++level) {
        if (!wa.HasOwnFeatures(level)) {
            continue;
        }
        // True only at the first level that has features, which is the finest. With features at
        // levels 0 and 2, `first_bits` comes from level 0 and `rsltn` gets two entries side by
        // side.
        if (info.rsltn_cnt == 0) {
            info.first_bits = wa.lvl_bits[level] + wa.ExtraResolutionBits();
        }
        info.rsltn[info.rsltn_cnt++] = wa.lvl_rsltn[level];
    }
}

// The distance between the rows of the finest raster.
std::uint32_t ElevationSummary(const MDB_work_area_type& wa) {
    if (!MDB_fopen_chk(wa.dem_wa.dem_file)) {
        return 0;
    }
    // This start value keeps the result within 24 bits, clear of the flags above. It remains when
    // there is a file but no raster at a level with features, whereas a tile without the file
    // gives 0.
    std::uint32_t smallest = 0xFFFFFF;
    for (std::uint8_t level = 0; level < gcLevelCount; ++level) {
        const MDB_dem_layer_info_t& layer = wa.dem_wa.layers[0][level];
        if (wa.HasOwnFeatures(level) && layer.HasRaster()) {
            smallest = std::min<std::uint32_t>(smallest, layer.lat_step);
        }
    }
    return smallest | When(Bit(wa.dem_wa.dem_flags2, 1), cElevationFlag);
}

bool HasMarineLayers(const MDB_work_area_type& wa) {
    mdb_mar_wa_t sea;
    // Only the status matters, and the header read is dropped. A failure of any sort means no
    // marine layers and does not spoil the summary.
    return mdb_mar_read_header(sea, wa.map_name, *wa.user_hndl, wa.map_id) == Status_t::Ok;
}

std::uint16_t DateCode(std::uint16_t year, std::uint8_t month) {
    // March 2009 gives 109 * 16 + 3 = 1747. Years before 1900 count as 1900, so that the
    // difference cannot be negative.
    return static_cast<std::uint16_t>((std::max(year, cFirstYear) - cFirstYear) * 16 + month);
}

// Any tile but a chart is as old as its file.
std::uint16_t DateOfData(const MDB_work_area_type& wa, const Header_t& header) {
    return MapKind(header) == gcMarineChartKind
               ? ChartDateCode(wa)
               : DateCode(header.Created().year, header.Created().month);
}

Status_t Summarise(MDB_work_area_type& wa, MDB_map_info_tag_type& info,
                   std::span<std::uint32_t> copyrights) {
    Header_t header;
    UNT_TRY(ReadTreHeader(wa, header));
    info.map_id = wa.map_id;
    info.bbox = wa.map_bbox;
    info.info_flags = ContentFlags(wa);
    TakeProperties(header, info);
    // A failure here leaves the levels, the dates and the other two flag words unset, though the
    // id, box and properties are already in place.
    UNT_TRY(ReadCopyrights(wa, header, copyrights));
    ListLevels(wa, info);
    info.info_w44 = ElevationSummary(wa) | Copied(wa.map_props, cPropertiesInW44) |
                    When(HasMarineLayers(wa), cHasMarineLayers) |
                    When(wa.lmk_base != 0, cHasLandmarks) |
                    When(wa.lbl_tbl582.sz != 0, cHasTable582);
    info.info_w52 = When(wa.toll_cntry.sz != 0, cHasTollCountries);
    info.date_code = DateOfData(wa, header);
    const Header_t::Created_t created = header.Created();
    info.crtn_day = created.day;
    info.crtn_hour = created.hour;
    info.crtn_min = created.minute;
    info.crtn_sec = created.second;
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_map_info(MDB_work_area_type& wa, MDB_map_info_tag_type& info,
                          std::span<std::uint32_t> copyrights) {
    info = {};
    const Status_t status = Summarise(wa, info, copyrights);
    // Runs whatever the status, and after Summarise(), which would otherwise overwrite the bits
    // added here.
    TakeKeptFlags(wa, info);
    return status;
}

Status_t MDB_get_map_fam_ser_rsltn(const MDB_work_area_type& wa, MDB_map_info_tag_type& info) {
    info = {};
    // Set before the header is read, so that the family survives a failure.
    info.map_family = wa.map_family;
    Header_t header;
    UNT_TRY(ReadTreHeader(wa, header));
    info.map_kind = MapKind(header);
    ListLevels(wa, info);
    return Status_t::Ok;
}

std::uint16_t ChartDateCode(const MDB_work_area_type& wa) {
    MDB_chart_meta_tag_type chart{.cm_index = 1};
    if (MDB_get_chart_metadata(wa, chart) != Status_t::Ok) {
        return 0;
    }
    // The codes can be compared as numbers, because the year counts sixteenfold and a month stays
    // below 16.
    return std::max(DateCode(chart.cm_date2.year, chart.cm_date2.month),
                    DateCode(chart.cm_date3.year, chart.cm_date3.month));
}

bool is_nrst_srch_pssbl(const MDB_work_area_type& wa, std::span<const std::uint16_t> types) {
    mpl::Filter_t filter(mpl::Filter_t::Inclusive);
    for (const std::uint16_t type : types) {
        filter.insert(type);
    }
    TypeList_t found;
    const Status_t status = ReadTypeList(wa, FeatureKind_t::Point, filter, {.types = 1}, found);
    // There is room for one type only, as one is enough. Full therefore also means success, while
    // Ok can come with an empty list.
    return (status == Status_t::Ok || status == Status_t::Full) && !found.types.empty();
}

}  // namespace unt
