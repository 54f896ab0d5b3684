/*
 * Finds a table in a sort file and reads the weights of characters from it. Opening goes from the
 * file's header through its two directories to the header of a table, whose places and sizes are
 * copied into the work area. Look-ups then take a byte or code point to its record, and the
 * record's place and a level to a weight. All of them read through fread_srt_wa(), which takes the
 * image in memory if there is one and the file otherwise. A table must be selected before the
 * look-ups make sense, and the plain weights kept with it belong to that table alone.
 */
#include "UNT/core/text/sort_table.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numeric>
#include <string_view>

#include "UNT/core/host.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"

namespace unt {

namespace {

using Srt_t = MDB_srt_wa_tag_type;

// These flags of a table decide how many bits its weights take on each level; WeightWidths() turns
// them into numbers.
constexpr std::uint32_t cLongPrimaryWeights = 1u << 8;
constexpr std::uint32_t cLongOtherWeights = 1u << 9;
constexpr std::uint32_t cWideWeights = 1u << 14;

constexpr std::uint32_t cCodePointsPerPage = 256;

Status_t ReadNumber(const Srt_t& srt, FilePos_t pos, std::size_t size, std::uint32_t& value) {
    // Bytes that are not read stay zero, so a number of one to three bytes, low byte first, comes
    // out right. `size` must not exceed 4.
    std::array<std::uint8_t, 4> bytes{};
    UNT_TRY(fread_srt_wa(srt, pos, std::span(bytes).first(size)));
    value = U32At(bytes, 0);
    return Status_t::Ok;
}

// A header begins with its length. What a short one lacks stays zero.
Status_t ReadHeader(const Srt_t& srt, FilePos_t pos, std::span<std::uint8_t> header) {
    std::uint32_t length = 0;
    UNT_TRY(ReadNumber(srt, pos, 2, length));
    // Starts at `pos` again, so the length is part of the header and offsets count from it. A
    // header longer than expected is read only as far as the buffer goes.
    return fread_srt_wa(srt, pos, header.first(std::min<std::size_t>(length, header.size())));
}

// The record size comes from the file, so records may be longer than the fields that are read
// here.
struct Directory_t {
    std::uint32_t count = 0;
    FilePos_t pos = 0;
    std::size_t recordSize = 0;
};
using Directories_t = std::array<Directory_t, 2>;

//      0  u16  header length         21  u16, u32, u16  first directory: count, place, record size
//      2  10   signature             29  u16, u32, u16  second directory
//     12  u16  version
Status_t ReadDirectories(const Srt_t& srt, Directories_t& directories) {
    constexpr std::string_view cSignature = "BRELKO SRT";
    std::array<std::uint8_t, 37> header{};
    UNT_TRY(ReadHeader(srt, 0, header));
    // A header too short for these fields has zeros there and is refused as well.
    if (!std::equal(cSignature.begin(), cSignature.end(), &header[2]) || U16At(header, 12) != 1) {
        return Status_t::Failure;
    }
    directories = {Directory_t{U16At(header, 21), U32At(header, 23), U16At(header, 27)},
                   Directory_t{U16At(header, 29), U32At(header, 31), U16At(header, 35)}};
    return Status_t::Ok;
}

// A directory's record:  0  two words   8  u32 place of the table's header
//
// The table's header, whose places count from its own start:
//
//      0  u16  length    6  u16  code page    12  characters: place, count, record size
//      2  u16  id        8  u32  flags        28  expansions: place, count, record size, a word
//      4  u16  version                        44  contractions: place, size
//                                             52  first and last page of code points
//                                             60  index of pages: place, word, record size, word
//                                             76  their characters: the same four
Status_t ReadTable(Srt_t& srt, const Directory_t& directory, std::uint32_t index,
                   mdb_srt_info_type& info) {
    std::array<std::uint8_t, 16> record{};
    UNT_TRY(fread_srt_wa(srt, directory.pos + index * directory.recordSize,
                         std::span(record).first(std::min(directory.recordSize, record.size()))));
    const FilePos_t start = U32At(record, 8);
    std::array<std::uint8_t, 92> header{};
    UNT_TRY(ReadHeader(srt, start, header));
    const auto word = [&header](std::size_t at) { return U32At(header, at); };

    // Both reads have succeeded by now, so a failure leaves `srt` and `info` as they were.
    info = {U16At(header, 2), U16At(header, 4)};
    // The plain weights were those of the table selected before.
    srt.plain = nullptr;
    srt.tbl_hdr_pos = start;
    srt.dir_word_a = U32At(record, 0);
    srt.dir_word_b = U32At(record, 4);
    srt.code_page = U16At(header, 6) != 0 ? U16At(header, 6) : gcDefaultCodePage;
    srt.srt_flags = word(8);
    // Places in the header count from its start; adding it here lets the look-ups use places in
    // the file.
    srt.chr_tbl_pos = start + word(12);
    srt.chr_count = word(16);
    srt.chr_rec_size = word(20);
    srt.exp_tbl_pos = start + word(28);
    srt.exp_count = word(32);
    srt.exp_rec_size = word(36);
    srt.exp_word = word(40);
    srt.cnt_tbl_pos = start + word(44);
    srt.cnt_tbl_size = word(48);
    srt.ext_first_page = word(52);
    srt.ext_last_page = word(56);
    srt.ext_page_pos = start + word(60);
    srt.ext_page_word = word(64);
    srt.ext_page_rec_size = word(68);
    srt.ext_page_word_b = word(72);
    srt.ext_chr_pos = start + word(76);
    srt.ext_chr_word = word(80);
    srt.ext_chr_rec_size = word(84);
    srt.ext_chr_word_b = word(88);
    return Status_t::Ok;
}

// Selects one table after the other in `srt`, until `isWanted` takes one.
template <typename IsWanted>
Status_t FindTable(Srt_t& srt, IsWanted isWanted) {
    // `srt` changes with each table tried and keeps the last one even if none is wanted, so
    // callers pass a work area that they can throw away.
    Directories_t directories;
    UNT_TRY(ReadDirectories(srt, directories));
    for (const Directory_t& directory : directories) {
        for (std::uint32_t index = 0; index < directory.count; ++index) {
            mdb_srt_info_type info;
            UNT_TRY(ReadTable(srt, directory, index, info));
            if (isWanted(info)) {
                return Status_t::Ok;
            }
        }
    }
    return Status_t::NotFound;
}

// Keeps just the file. The image and the plain weights are dropped along with the table.
Srt_t WithoutTable(const File_t& file) {
    Srt_t srt;
    srt.srt_file = file;
    return srt;
}

Status_t ReadEntry(const Srt_t& srt, FilePos_t pos, mdb_srt_ndx_tbl_entry_type& entry) {
    entry = {};
    UNT_TRY(fread_srt_wa(srt, pos, {&entry.entry_flags, 1}));
    entry.weights_pos = pos + 1;
    if (entry.MayBeginContraction()) {
        // The offset is as wide as the size of the contraction table requires: one byte for a size
        // of 16, two for 256. The | 1 makes it one byte when the table is empty.
        const std::size_t size = (std::bit_width(srt.cnt_tbl_size | 1) + 7) / 8;
        std::uint32_t offset = 0;
        UNT_TRY(ReadNumber(srt, pos + 1, size, offset));
        entry.cnt_pos = srt.cnt_tbl_pos + offset;
        // The weights come after the offset, if there is one.
        entry.weights_pos += size;
    }
    return Status_t::Ok;
}

std::array<unsigned, gcSortLevelCount> WeightWidths(std::uint32_t flags) {
    if ((flags & cWideWeights) != 0) {
        // The wide layout takes precedence over the two flags for long weights and fills 64 bits.
        return {16, 10, 6, 16, 16};
    }
    const unsigned other = (flags & cLongOtherWeights) != 0 ? 8 : 4;
    return {(flags & cLongPrimaryWeights) != 0 ? 16u : 8u, other, other, other, other};
}

// NotFound for a byte that is not plain.
Status_t ReadPlainWeights(const Srt_t& srt, std::uint8_t byte, PlainWeights_t& plain) {
    // A byte is plain if its weights don't depend on what follows. Bytes above 0x7F in UTF-8 and
    // lead bytes in double-byte tables do depend on it.
    const bool mayBeginMore =
        srt.Mode() == SortMode_t::Utf8
            ? !UNI_isascii_cp(byte)
            : srt.Mode() != SortMode_t::SingleByte && IsLeadByte(byte, srt.code_page);
    mdb_srt_ndx_tbl_entry_type entry;
    UNT_TRY(mdb_chr_get_ndx_info(srt, entry, byte));
    // Bytes that may begin a contraction, and those with several elements, need the full look-up.
    if (mayBeginMore || entry.MayBeginContraction() || entry.ElementCount() > 1) {
        return Status_t::NotFound;
    }
    // Levels above the table's highest are not read. If a read fails, some weights may be filled
    // in already, but the byte is not marked as plain.
    for (unsigned level = 0; level < gcSortLevelCount && level <= srt.HighestLevel(); ++level) {
        UNT_TRY(mdb_chr_get_lvl_weight(srt, entry.weights_pos, level, plain.by_level[level][byte]));
    }
    return Status_t::Ok;
}

// A record that can't be read is left to the comparison that meets it.
std::shared_ptr<const PlainWeights_t> LoadPlainWeights(const Srt_t& srt) {
    auto plain = std::make_shared<PlainWeights_t>();
    // Byte 0 ends a text and has no record, so the loop begins at 1.
    for (unsigned byte = 1; byte < plain->is_plain.size(); ++byte) {
        plain->is_plain[byte] = ReadPlainWeights(srt, byte, *plain) == Status_t::Ok;
    }
    return plain;
}

}  // namespace

Status_t mdb_open_srt_file(MDB_work_area_type& wa, const std::string& name) {
    // Closes the old table first, so that a failure at a later step leaves none open.
    MDB_init_srt_work_area(wa.srt_wa);
    if (!wa.user_hndl) {
        return Status_t::Failure;
    }
    Srt_t srt;
    UNT_TRY(mdb_fopen(*wa.user_hndl, srt.srt_file, name));
    // Drops the top bit of the version that the map asks for: 0x8002 means 2 or later.
    UNT_TRY(MDB_open_srt_work_area(srt, wa.sort_id1, Bits(wa.sort_id2, 0, 15)));
    wa.srt_wa = srt;
    return Status_t::Ok;
}

Status_t MDB_open_srt_work_area(Srt_t& srt, std::uint16_t id, std::uint16_t leastVersion) {
    // The search runs in a copy. If it fails, `srt` keeps its file but has no table.
    Srt_t found = srt = WithoutTable(srt.srt_file);
    UNT_TRY(FindTable(found, [=](const mdb_srt_info_type& table) {
        return table.id == id && table.version >= leastVersion;
    }));
    // Loaded once the right table is selected, not for those passed over on the way.
    found.plain = LoadPlainWeights(found);
    srt = found;
    return Status_t::Ok;
}

// `index` counts from 0 within one directory. No plain weights are loaded, so they have to be read
// from the records.
Status_t mdb_open_srt_wa_by_ndx(Srt_t& srt, std::uint32_t index, SortDirectory_t which) {
    Directories_t directories;
    UNT_TRY(ReadDirectories(srt, directories));
    const Directory_t& directory = directories[which == SortDirectory_t::First ? 0 : 1];
    mdb_srt_info_type info;
    return index < directory.count ? ReadTable(srt, directory, index, info) : Status_t::NotFound;
}

Status_t mdb_get_srt_file_info(const File_t& file, std::size_t capacity,
                               std::vector<mdb_srt_info_type>& tables) {
    tables.clear();
    Srt_t srt = WithoutTable(file);
    const Status_t status = FindTable(srt, [&](const mdb_srt_info_type& table) {
        if (tables.size() < capacity) {
            tables.push_back(table);
        }
        // Taking a table as wanted ends the search once the list is full. With capacity 0 that
        // happens at the first table, and the list stays empty.
        return tables.size() == capacity;
    });
    // NotFound means that the search reached the end, which is the normal case here. After another
    // error the list holds the tables found before it.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t fread_srt_wa(const Srt_t& srt, FilePos_t pos, std::span<std::uint8_t> bytes) {
    if (!srt.srt_image) {
        return mdb_fread(srt.srt_file, pos, bytes);
    }
    const Bytes_t image = *srt.srt_image;
    // Compares by subtraction, because pos + size could wrap for a place taken from a damaged
    // file.
    if (pos > image.size() || bytes.size() > image.size() - pos) {
        return Status_t::Failure;
    }
    std::ranges::copy(image.subspan(pos, bytes.size()), bytes.begin());
    return Status_t::Ok;
}

Status_t mdb_chr_get_ndx_info(const Srt_t& srt, mdb_srt_ndx_tbl_entry_type& entry,
                              std::uint8_t byte) {
    if (byte == 0 || byte > srt.chr_count) {
        return Status_t::Failure;
    }
    // The records begin with byte 1. With 7 bytes each, the one for "a", 97, lies 96 * 7 = 672
    // bytes into the table.
    return ReadEntry(srt, srt.chr_tbl_pos + FilePos_t{srt.chr_rec_size} * (byte - 1), entry);
}

Status_t mdb_chr_get_ext_ndx_info(const Srt_t& srt, mdb_srt_ndx_tbl_entry_type& entry,
                                  std::uint32_t codePoint, bool& isImplicit) {
    // Such a character has no record: the answer is Ok but `entry` is left untouched, so callers
    // must look at `isImplicit` first.
    isImplicit = ImplicitWeight(codePoint) != 0;
    if (isImplicit) {
        return Status_t::Ok;
    }
    // U+044F is on page 4, at place 0x4F.
    const FilePos_t page = codePoint / cCodePointsPerPage;
    if (page < srt.ext_first_page || page > srt.ext_last_page) {
        return Status_t::Failure;
    }
    std::uint32_t pageOffset = 0;
    // The index has entries just for the pages from first to last, each beginning with the offset
    // of the page's characters from ext_chr_pos.
    UNT_TRY(ReadNumber(srt, srt.ext_page_pos + (page - srt.ext_first_page) * srt.ext_page_rec_size,
                       4, pageOffset));
    const FilePos_t inPage = FilePos_t{codePoint % cCodePointsPerPage} * srt.ext_chr_rec_size;
    return ReadEntry(srt, srt.ext_chr_pos + pageOffset + inPage, entry);
}

// The weights of an element are packed lowest bit first, from level 0 up.
Status_t mdb_chr_get_lvl_weight(const Srt_t& srt, FilePos_t weightsPos, unsigned level,
                                std::uint16_t& weight) {
    // A level without weights answers 0 and Ok, so callers may ask for levels that don't exist.
    weight = 0;
    if (level >= gcSortLevelCount) {
        return Status_t::Ok;
    }
    const auto widths = WeightWidths(srt.srt_flags);
    // In the wide layout level 2 begins at bit 16 + 10 = 26: one byte is read at offset 3 and
    // shifted by 2. From the bytes 34 12 c5 ae that takes 0xAE and gives 0x2B.
    const unsigned firstBit = std::accumulate(widths.begin(), widths.begin() + level, 0u);
    std::uint32_t bits = 0;
    UNT_TRY(
        ReadNumber(srt, weightsPos + firstBit / 8, (firstBit % 8 + widths[level] + 7) / 8, bits));
    weight = static_cast<std::uint16_t>(Bits(bits, firstBit % 8, widths[level]));
    return Status_t::Ok;
}

// Gives the first of an ideograph's two weights, and 0 for other characters, which can't be
// mistaken for a weight because the bases are not zero. U+20000 shifted by 15 is 4, so it gets
// 0xFB84.
std::uint16_t ImplicitWeight(std::uint32_t codePoint) {
    constexpr struct {
        std::uint32_t first, last;
        std::uint16_t base;
    } cIdeographs[] = {
        {0x4E00, 0x9FBB, 0xFB40}, {0x3400, 0x4DBF, 0xFB80}, {0x20000, 0x2A6D6, 0xFB80}};
    for (const auto& range : cIdeographs) {
        if (range.first <= codePoint && codePoint <= range.last) {
            return static_cast<std::uint16_t>(range.base + (codePoint >> 15));
        }
    }
    return 0;
}

}  // namespace unt
