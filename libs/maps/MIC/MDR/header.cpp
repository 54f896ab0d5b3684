/*
 * Builds the header bytes of a new index and of its companion file, and reads the local clock in
 * the form that their date field takes. Both headers begin as zeros, get their length and date,
 * and then one description for each entry in a list of table places. The full header also takes
 * its first bytes from the source, which has to happen before its own length and date are put over
 * them.
 */
#include "MIC/MDR/header.h"

#include <ctime>
#include <limits>

#include "MIC/MDR/exception.h"
#include "MIC/MDR/header_writer.h"

namespace mdr {
namespace {

// The fields that every subfile has, and those of the texts.
constexpr std::size_t cCopiedLength = 29;
constexpr std::size_t cCreated = 14;

using enum unt::IndexTableShape_t;
// Offsets of the descriptions within the companion's header. They leave no gaps: a Records
// description takes 14 bytes and a Flagged one 12, so 55 + 12 = 67 begins the next, and the last
// ends at 165 + 12 = 177, the header's length.
constexpr unt::IndexTablePlace_t cCompanionTablePlaces[] = {
    {27, Records, &unt::IndexTables_t::maps},
    {41, Records, &unt::IndexTables_t::feat_hdrs},
    {55, Flagged, &unt::IndexTables_t::feat_grps},
    {67, Records, &unt::IndexTables_t::features},
    {81, Records, &unt::IndexTables_t::feat_ext},
    {95, Records, &unt::IndexTables_t::other_types},
    {109, Records, &unt::IndexTables_t::area_types},
    {123, Records, &unt::IndexTables_t::pnt_types},
    {137, Records, &unt::IndexTables_t::ext_pnt_types},
    {151, Records, &unt::IndexTables_t::ext_area_types},
    {165, Flagged, &unt::IndexTables_t::accelerators},
};

}  // namespace

Date_t Now() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    Check(localtime_r(&now, &local) != nullptr, L"the clock can't be read");
    const int year = local.tm_year + 1900;
    Date_t date;
    // The year goes low byte first: 2024 is 0x07E8, stored as 0xE8, 0x07. Months count from 0 in
    // tm_mon, hence the 1.
    std::ranges::copy(std::array{year & 0xFF, year >> 8, local.tm_mon + 1, local.tm_mday,
                                 local.tm_hour, local.tm_min, local.tm_sec},
                      date.begin());
    return date;
}

std::vector<std::uint8_t> MakeCompanionHeader(const NewIndex_t& index) {
    constexpr std::size_t cLength = 177, cVersionAt = 23;
    // The date, and a part number that is none.
    constexpr std::size_t cDateAt = 4, cPartNumberAt = 11;
    constexpr std::string_view cPartNumber = "000-00000-00";
    HeaderWriter_t header(cLength);
    header.Put(0, cLength, 4);
    header.Put(cDateAt, index.created);
    // These twelve characters fill bytes 11 to 22, right up to the version.
    std::ranges::copy(cPartNumber, header.bytes.begin() + cPartNumberAt);
    header.Put(cVersionAt, 2, 1);
    for (const unt::IndexTablePlace_t& place : cCompanionTablePlaces) {
        header.Put(place, index.*place.table);
    }
    return header.bytes;
}

std::vector<std::uint8_t> MakeHeader(const unt::File_t& source, const NewIndex_t& index) {
    using namespace unt::index_header;
    HeaderWriter_t header(gcHeaderLength);
    // Must come before the other fields: the length at 0 and the date at 14 to 20 lie within these
    // 29 bytes.
    Check(mdb_fread(source, 0, std::span(header.bytes).first(cCopiedLength)));
    header.Put(0, gcHeaderLength, 2);
    header.Put(cCreated, index.created);
    for (const unt::IndexTablePlace_t& place : unt::gcIndexTablePlaces) {
        header.Put(place, index.*place.table);
    }
    for (const std::size_t i : {0, 1}) {
        header.Put(gcPrefixTokenValues + 4 * i, index.prefix_token_values[i], 4);
        header.Put(gcSuffixTokenValues + 4 * i, index.suffix_token_values[i], 4);
    }
    header.Put(gcPhoneWidths, index.phone_widths, 4);
    header.Put(gcDelimiters, index.delims_ofs, 4);
    header.Put(gcZoneLlocEnd, index.zone_lloc_end, 4);
    header.Put(gcText, index.hdr_text_ofs, 4);
    header.Put(gcMoreJapanLevels, index.more_japan_levels, 4);
    return header.bytes;
}

}  // namespace mdr
