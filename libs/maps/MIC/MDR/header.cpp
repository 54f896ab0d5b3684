#include "MIC/MDR/header.h"

#include <ctime>
#include <limits>

#include "MIC/MDR/exception.h"
#include "UNT/index/file/header_tables.h"

namespace mdr {
namespace {

// The fields that every subfile has, and those of the texts.
constexpr std::size_t cCopiedLength = 29;
constexpr std::size_t cCreated = 14;

class HeaderWriter_t {
public:
    HeaderWriter_t() : bytes(gcHeaderLength) {}

    void Put(std::size_t at, std::uint32_t value, unsigned size) {
        Check(size == 4 || value >> 8 * size == 0, L"the new header can't describe a table");
        for (unsigned i = 0; i < size; ++i) {
            bytes[at + i] = static_cast<std::uint8_t>(value >> 8 * i);
        }
    }

    void Put(const unt::IndexTablePlace_t& place, const unt::Table_t& table) {
        using enum unt::IndexTableShape_t;
        const std::size_t more = place.at + 8;
        Put(place.at, table.ofs, 4);
        Put(place.at + 4, table.sz, 4);
        switch (place.shape) {
            case Section:
                break;
            case Coded:
                Put(more, table.flags, 1);
                break;
            case Flagged:
                Put(more, table.flags, 4);
                break;
            case Records:
            case Tokens:
                Put(more, table.rec_sz, 2);
                Put(more + 2, table.flags, 4);
                break;
            case WideRecords:
                Put(more, table.rec_sz, 4);
                Put(more + 4, table.flags, 4);
                break;
        }
    }

    void PutNow() {
        const std::time_t now = std::time(nullptr);
        std::tm local{};
        Check(localtime_r(&now, &local) != nullptr, L"the clock can't be read");
        Put(cCreated, local.tm_year + 1900, 2);
        std::size_t at = cCreated + 2;
        for (const int part :
             {local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec}) {
            Put(at++, part, 1);
        }
    }

    std::vector<std::uint8_t> bytes;
};

}  // namespace

std::vector<std::uint8_t> MakeHeader(const unt::File_t& source, const NewIndex_t& index) {
    using namespace unt::index_header;
    HeaderWriter_t header;
    Check(mdb_fread(source, 0, std::span(header.bytes).first(cCopiedLength)));
    header.Put(0, gcHeaderLength, 2);
    header.PutNow();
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
