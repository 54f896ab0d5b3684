// The TRE header. A group of fields counts only in a header of the length in the second column.
//
//      21    -  bounds: north, east, south, west (24 bits each)
//      33    -  level table: offset, size
//      41    -  region table: offset, size
//      49   63  copyright table
//      63   64  properties
//      67   71  more properties
//      74   75  list of line types, and a byte of flags
//      88   89  list of area types, the same
//     102  113  list of point types, the same
//     116  117  map id
//     120  124  scale
//     124  135  extended-offsets table, and `ext_flags`        } only in tiles made
//     138  149  lists of extended types, and their three counts } after the year 2000
//     174  188  family table
//     188  199  resolution of each level
//     206       words and tables for single readers: see TakeWordsOfReaders
#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

constexpr std::size_t cKnownLength = 295;
constexpr std::uint16_t cLastYearWithoutExtendedTypes = 2000;
constexpr std::uint16_t cFhsSeries = 71;
constexpr std::uint8_t cFhsResolutionOffset = 6;

MDB_bbox_type Bounds(const Header_t& header) {
    MDB_bbox_type box{header.Coordinate(21), header.Coordinate(24), header.Coordinate(27),
                      header.Coordinate(30)};
    if (box.east == box.west) {  // the tile goes all round the earth
        --box.east;
    }
    return box;
}

// "1234", "1F", or the same behind ":" or ":I".
std::optional<std::uint32_t> NumberInName(std::string_view name) {
    if (const std::size_t colon = name.find(':'); colon != name.npos) {
        name.remove_prefix(colon + 1);
        name.remove_prefix(name.starts_with('I') ? 1 : 0);
    }
    const int base = name.find_first_not_of("0123456789") == name.npos ? 10 : 16;
    const char* const end = name.data() + name.size();
    std::uint64_t number = 0;
    const auto [stop, error] = std::from_chars(name.data(), end, number, base);
    if (error != std::errc() || stop != end) {
        return std::nullopt;
    }
    return static_cast<std::uint32_t>(number);
}

// Old tiles state no id. Theirs is made up from the name, or else from the minute of the year.
std::uint32_t MapId(const Header_t& header, std::string_view name) {
    if (header.Reaches(117)) {
        return Bits(header.U32(116), 0, 28);
    }
    const Header_t::Created_t created = header.Created();
    if (const std::optional<std::uint32_t> number = NumberInName(name)) {
        return Bits(created.month, 0, 2) << 18 | Bits(*number, 0, 18);
    }
    const int day = (created.month - 1) * 31 + created.day - 1;
    const auto minute = static_cast<std::uint16_t>((day * 24 + created.hour) * 60 + created.minute);
    return minute != 0 ? minute : 0xFFFF;
}

// Regions are numbered from 1, from the highest level downwards.
void NumberRegions(TreFields_t& tre, const PerLevel_t<std::uint16_t>& counts) {
    std::uint16_t next = 1;
    for (std::size_t level = gcLevelCount; level-- > 0;) {
        tre.lvl_1st_subdiv[level] = counts[level] != 0 ? next : 0;
        next += counts[level];
    }
}

// A level's record:
//
//     0  u8   bits 0-6 its number; bit 7: it has no features of its own
//     1  u8   bits of a coordinate
//     2  u16  how many regions it has
Status_t ReadLevels(TreFields_t& tre, const Header_t& header) {
    std::array<std::uint8_t, 4> record{};
    const std::int16_t size = static_cast<std::int16_t>(header.U16(37));
    const std::size_t count = size > 0 ? size / record.size() : 0;
    if (count > gcLevelCount) {
        return Status_t::Failure;
    }
    PerLevel_t<std::uint16_t> regionCounts{};
    for (std::size_t i = 0; i < count; ++i) {
        UNT_TRY(mdb_fread(tre.tre_file, FilePos_t{header.U32(33)} + i * record.size(), record));
        const std::uint8_t level = Bits(record[0], 0, 7);
        if (level > gcHighestLevel) {
            return Status_t::Failure;
        }
        if (!Bit(record[0], 7)) {
            tre.lvl_inherit_mask &= ~(1u << level);
        }
        tre.lvl_bits[level] = tre.lvl_rsltn[level] = record[1];
        regionCounts[level] = U16At(record, 2);
        tre.n_subdivs += regionCounts[level];
        tre.min_lvl = std::min(tre.min_lvl, level);
        tre.max_lvl = std::max(tre.max_lvl, level);
    }
    NumberRegions(tre, regionCounts);
    return Status_t::Ok;
}

// A level may ask to be chosen at another resolution than that of its coordinates.
Status_t ReadLevelResolutions(TreFields_t& tre, const Header_t& header) {
    const Table_t table = header.Reaches(199) ? header.Table(188) : Table_t();
    for (std::uint32_t i = 0; i < table.cnt && tre.min_lvl + i <= tre.max_lvl; ++i) {
        std::uint8_t resolution = 0;
        UNT_TRY(mdb_fread_number(tre.tre_file, table.RecordPos(i), resolution));
        if (resolution != 0) {
            tre.lvl_rsltn[tre.min_lvl + i] = resolution;
        }
    }
    return Status_t::Ok;
}

void TakeProperties(TreFields_t& tre, const Header_t& header) {
    constexpr std::uint16_t cSeriesBonus = 64;
    if (header.Reaches(64)) {
        tre.map_props = header.U32(63);
        tre.map_rsltn_ofs = Bits(tre.map_props, 13, 5);
        tre.map_series = Bits(tre.map_props, 18, 8) + (Bit(tre.map_props, 26) ? cSeriesBonus : 0);
    }
    if (mdb_is_fhs_map(header)) {
        tre.map_series = cFhsSeries;
        tre.map_rsltn_ofs = cFhsResolutionOffset;
    }
}

Table_t TypeList(const Header_t& header, std::size_t at, std::size_t leastLength) {
    if (!header.Reaches(leastLength)) {
        return {};
    }
    Table_t list = header.Table(at);
    list.cnt = Bits(list.cnt, 0, 16);
    list.flags = Bits(header.U8(at + 10), 0, 6);
    return list;
}

// The three lists lie one behind the other.
void TakeExtendedTypeLists(TreFields_t& tre, const Header_t& header) {
    Table_t list{.ofs = header.U32(138), .rec_sz = header.U16(146)};
    std::size_t countAt = 148;
    for (Table_t* kept : {&tre.ext_line_ovw, &tre.ext_area_ovw, &tre.ext_pnt_ovw}) {
        list.cnt = Bits(header.U16(countAt), 0, 12);
        list.sz = list.cnt * list.rec_sz;
        *kept = list;
        list.ofs = std::min(list.RecordPos(list.cnt), gcFilePosLimit);
        countAt += 2;
    }
}

void TakeExtendedTypes(TreFields_t& tre, const Header_t& header) {
    const bool isRecent = header.Created().year > cLastYearWithoutExtendedTypes;
    if (isRecent && header.Reaches(135)) {
        const Table_t table = header.TableWithFlags(124);
        tre.ext_ofs_tbl_ofs = table.ofs;
        tre.ext_ofs_rec_sz = table.rec_sz;
        tre.ext_ofs_last = table.cnt > 0 ? table.cnt - 1 : 0;
        tre.ext_flags = table.flags;
    }
    tre.ext_ofs_1st_subdiv = tre.n_subdivs - tre.ext_ofs_last + 1;
    if (isRecent && header.Reaches(149)) {
        TakeExtendedTypeLists(tre, header);
    }
}

void TakeWordsOfReaders(TreFields_t& tre, const Header_t& header) {
    tre.tre_b206 = header.U8(206);
    tre.tre_w207 = header.U32(207);
    tre.tre_h211 = header.U16(211);
    if (header.Reaches(224)) {
        tre.tre_tbl213 = header.TableWithFlags(213);
    }
    if (header.Reaches(238)) {
        tre.tre_tbl227 = header.TableWithFlags(227);
    }
    if (header.Reaches(273)) {
        tre.tre_w241 = header.U32(241);
        tre.tre_h245 = header.U16(245);
        tre.tre_w247 = header.U32(247);
        tre.tre_w251 = header.U32(251);
        tre.tre_tbl261 = {.ofs = header.U32(261), .sz = header.U32(255), .rec_sz = header.U16(259)};
        tre.tre_tbl261.cnt = RecordCount(tre.tre_tbl261.sz, tre.tre_tbl261.rec_sz);
    }
    if (header.Reaches(282)) {
        tre.tre_w273 = header.U32(273);
        tre.tre_w277 = header.U32(277);
        tre.tre_w281 = header.U32(281);
    }
    tre.tre_w285 = header.U32(285);
    if (header.Reaches(292)) {
        tre.tre_h289 = header.U16(289);
        tre.tre_w291 = header.U32(291);
    }
}

}  // namespace

Status_t ReadTreFields(MDB_work_area_type& wa) {
    Header_t header;
    UNT_TRY(ReadTreHeader(wa, header));
    const std::uint32_t version = Bits(header.Version(), 0, 15);
    if (!header.HasSignature("TRE") || (version != 1 && version != 2)) {
        return Status_t::Failure;
    }
    UNT_TRY(ReadLevels(wa, header));
    UNT_TRY(ReadLevelResolutions(wa, header));
    UNT_TRY(mdb_set_map_family(wa, header));
    wa.map_bbox = Bounds(header);
    wa.map_id = MapId(header, wa.map_name);
    wa.subdiv_ofs = header.U32(41);
    wa.line_ovw = TypeList(header, 74, 75);
    wa.area_ovw = TypeList(header, 88, 89);
    wa.pnt_ovw = TypeList(header, 102, 113);
    TakeProperties(wa, header);
    TakeExtendedTypes(wa, header);
    TakeWordsOfReaders(wa, header);
    return Status_t::Ok;
}

Status_t ReadTreHeader(const TreFields_t& tre, Header_t& header) {
    return header.Read(tre.tre_file, tre.tre_base, cKnownLength);
}

std::uint32_t MapProps2(const Header_t& tre) {
    return tre.Reaches(71) ? tre.U32(67) : 0;
}

bool mdb_is_fhs_map(const Header_t& tre) {
    constexpr std::uint32_t cOtherMapOfThatDay = 2125566;
    constexpr std::uint32_t cFhsKind = 11;
    const Header_t::Created_t created = tre.Created();
    return created.year == 2001 && created.month == 2 && created.day == 2 &&
           tre.U32(116) != cOtherMapOfThatDay && MapProps2(tre) >> 16 == cFhsKind;
}

// The first record that names a family counts.
Status_t mdb_set_map_family(TreFields_t& tre, const Header_t& header) {
    const Table_t table = header.Reaches(188) ? header.Table(174) : Table_t();
    const std::size_t idSize = std::min<std::size_t>(table.rec_sz, sizeof tre.map_family);
    tre.map_family = 0;
    for (std::uint32_t i = 0; i < table.cnt && tre.map_family == 0; ++i) {
        UNT_TRY(mdb_fread_number(tre.tre_file, table.RecordPos(i), tre.map_family, idSize));
    }
    return Status_t::Ok;
}

}  // namespace unt
