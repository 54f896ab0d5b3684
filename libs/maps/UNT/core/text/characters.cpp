/*
 * Cuts texts into characters as a sort table sees them and gathers the weights of each at one
 * level. move_next_char() is the core: the table's mode picks the single-byte, double-byte or
 * UTF-8 path, where the index entry leads to a contraction, an expansion or the character's own
 * weights. Measuring, stepping back and moving text repeat that call from the start of a text,
 * with shortcuts for tables in which each byte is a character. The size it reports is at least 1,
 * so loops over a text come to an end.
 */
#include "UNT/core/text/characters.h"

#include <algorithm>
#include <bit>

#include "UNT/core/text/encoding.h"
#include "UNT/core/text/sort_table.h"

namespace unt {

namespace {

using Srt_t = MDB_srt_wa_tag_type;
using Entry_t = mdb_srt_ndx_tbl_entry_type;
using Level_t = std::optional<unsigned>;

constexpr std::uint32_t cLastCodePointByByte = 254;

// Past the end it answers 0, so callers can look at a second byte without testing the length; a
// cut UTF-8 sequence fails because 0 is no continuation byte.
std::uint8_t ByteAt(std::string_view text, std::size_t at) {
    return at < text.size() ? text[at] : 0;
}

bool BeginsDoubleByte(const Srt_t& srt, std::string_view text) {
    return srt.Mode() != SortMode_t::SingleByte && IsLeadByte(ByteAt(text, 0), srt.code_page);
}

// Contractions are what makes a character longer than one byte in a single-byte table. Without
// them, character counts and byte offsets are the same numbers.
bool EveryByteIsACharacter(const Srt_t& srt) {
    return !srt.IsOpen() || (srt.Mode() == SortMode_t::SingleByte && srt.cnt_tbl_size == 0);
}

bool EveryByteIsAnElement(const Srt_t& srt) {
    return !srt.IsOpen() || (EveryByteIsACharacter(srt) && srt.exp_count == 0);
}

// A weight of 0 is dropped, so weight_count can be lower than elements.
void AddWeight(SortCharacter_t& character, std::uint16_t weight) {
    if (weight != 0) {
        character.weights[character.weight_count++] = weight;
    }
}

// The elements of an expansion or a contraction follow each other.
Status_t AddWeights(const Srt_t& table, FilePos_t pos, Level_t level, SortCharacter_t& character) {
    for (unsigned i = 0; level && i < character.elements; ++i, pos += table.exp_rec_size) {
        std::uint16_t weight = 0;
        UNT_TRY(mdb_chr_get_lvl_weight(table, pos, *level, weight));
        AddWeight(character, weight);
    }
    return Status_t::Ok;
}

// With one element the entry points straight at its weights. With several, the level 0 weight
// found there is instead the number of an expansion, counted from 1.
Status_t TakeEntry(const Srt_t& table, const Entry_t& entry, Level_t level,
                   SortCharacter_t& character) {
    character.elements = entry.ElementCount();
    if (!level || character.elements == 1) {
        return AddWeights(table, entry.weights_pos, level, character);
    }
    std::uint16_t expansion = 0;
    UNT_TRY(mdb_chr_get_lvl_weight(table, entry.weights_pos, 0, expansion));
    if (expansion == 0 || expansion > table.exp_count) {
        return Status_t::Failure;
    }
    // Number 3 with records of 4 bytes lies 8 bytes into the table; number 0 would lie before it.
    const FilePos_t pos = table.exp_tbl_pos + FilePos_t{table.exp_rec_size} * (expansion - 1);
    return AddWeights(table, pos, level, character);
}

// For a text that begins with a lead byte: the table that it picks, and the entry there.
Status_t FindInSubTable(const Srt_t& srt, std::string_view text, Srt_t& table, Entry_t& entry) {
    // The entry of the lead byte is a signpost: its level 0 weight is the index of the sub-table.
    // `entry` is then overwritten with that of the second byte.
    UNT_TRY(mdb_chr_get_ndx_info(srt, entry, ByteAt(text, 0)));
    if (!entry.PicksSubTable()) {
        return Status_t::Failure;
    }
    std::uint16_t index = 0;
    UNT_TRY(mdb_chr_get_lvl_weight(srt, entry.weights_pos, 0, index));
    table = srt;
    if (mdb_open_srt_wa_by_ndx(table, index, SortDirectory_t::Second) != Status_t::Ok) {
        return Status_t::Failure;
    }
    return mdb_chr_get_ndx_info(table, entry, ByteAt(text, 1));
}

// Looks at the character after the first one. A failed lookup counts as no, so an unreadable
// neighbour doesn't spoil the character before it.
bool MayContinueContraction(const Srt_t& srt, std::string_view text) {
    Entry_t entry;
    Srt_t table;
    const bool isInSubTable =
        srt.Mode() == SortMode_t::DoubleByteSubTables && BeginsDoubleByte(srt, text);
    const Status_t status = isInSubTable ? FindInSubTable(srt, text, table, entry)
                                         : mdb_chr_get_ndx_info(srt, entry, ByteAt(text, 0));
    return status == Status_t::Ok && entry.MayContinueContraction();
}

// Makes the character the contraction that the text begins with; NotFound when there is none. Those
// with the same first character lie together in the table, each as
//
//     1 byte   bits 0-2 elements less one, bits 3-5 bytes less two
//     ...      the bytes
//     ...      the weights of each element
Status_t is_contraction(const Srt_t& table, const Srt_t& srt, std::string_view text,
                        const Entry_t& entry, Level_t level, SortCharacter_t& character) {
    const std::string_view first = text.substr(0, character.size);
    if (!entry.MayBeginContraction() || !MayContinueContraction(srt, text.substr(first.size()))) {
        return Status_t::NotFound;
    }
    for (FilePos_t pos = entry.cnt_pos; pos < table.cnt_tbl_pos + table.cnt_tbl_size;) {
        std::uint8_t counts = 0;
        UNT_TRY(fread_srt_wa(table, pos, {&counts, 1}));
        // A byte of 0x09 means 2 elements and 3 bytes. At most there are 7 + 2 = 9 bytes, which
        // fill the array, and 8 elements, which is cMaxElements.
        const unsigned elements = Bits(counts, 0, 3) + 1;
        const std::size_t size = Bits(counts, 3, 3) + 2;
        std::array<std::uint8_t, 9> bytes{};
        UNT_TRY(fread_srt_wa(table, pos + 1, std::span(bytes).first(size)));
        pos += 1 + size;

        const std::string_view letters(reinterpret_cast<const char*>(bytes.data()), size);
        if (!letters.starts_with(first)) {
            break;
        }
        // The first match in the table wins, even if a later one is longer. Without a match the
        // character stays unchanged, fit for TakeEntry().
        if (text.starts_with(letters)) {
            character.size = size;
            character.elements = elements;
            return AddWeights(table, pos, level, character);
        }
        pos += FilePos_t{elements} * table.exp_rec_size;
    }
    return Status_t::NotFound;
}

Status_t TakeContractionOrEntry(const Srt_t& table, const Srt_t& srt, std::string_view text,
                                const Entry_t& entry, Level_t level, SortCharacter_t& character) {
    const Status_t status = is_contraction(table, srt, text, entry, level, character);
    return status == Status_t::NotFound ? TakeEntry(table, entry, level, character) : status;
}

// A contraction has at least two bytes, so a size of 1 afterwards shows that none matched. The
// weights of an expansion stay even where its element count goes back to 1.
Status_t TakeSingleByte(const Srt_t& srt, std::string_view text, Level_t level,
                        SortCharacter_t& character) {
    Entry_t entry;
    UNT_TRY(mdb_chr_get_ndx_info(srt, entry, ByteAt(text, 0)));
    UNT_TRY(TakeContractionOrEntry(srt, srt, text, entry, level, character));
    // One that could have begun a contraction counts as one element, even if it expands.
    if (entry.MayBeginContraction() && character.size == 1) {
        character.elements = 1;
    }
    return Status_t::Ok;
}

Status_t TakeDoubleByte(const Srt_t& srt, std::string_view text, Level_t level,
                        SortCharacter_t& character) {
    if (text.size() < 2) {
        return Status_t::Failure;
    }
    character.size = 2;
    if (srt.Mode() != SortMode_t::DoubleByteSubTables) {
        // Without sub-tables the two bytes are the weight, at whatever level: 0x88 0x9F gives
        // 0x889F.
        AddWeight(character, ByteAt(text, 0) << 8 | ByteAt(text, 1));
        return Status_t::Ok;
    }
    Srt_t table;
    Entry_t entry;
    UNT_TRY(FindInSubTable(srt, text, table, entry));
    // The entry belongs to the sub-table, but the character after it is looked up from the main
    // table, so both go along.
    return TakeContractionOrEntry(table, srt, text, entry, level, character);
}

// As in the Unicode collation algorithm: two elements that sort by the code point, without accent.
void TakeIdeograph(std::uint32_t codePoint, unsigned level, SortCharacter_t& character) {
    constexpr std::uint16_t cNoAccent = 32;
    constexpr std::uint16_t cNoVariant = 2;
    character.elements = 2;
    if (level == 0) {
        AddWeight(character, ImplicitWeight(codePoint));
        // Keeps the low 15 bits and sets the top one: 0x4E00 gives 0xCE00. So this weight can't be
        // 0 and get dropped.
        AddWeight(character, static_cast<std::uint16_t>(codePoint | 0x8000));
    } else {
        AddWeight(character, level == 1 ? cNoAccent : cNoVariant);
    }
}

Status_t TakeUtf8(const Srt_t& srt, std::string_view text, Level_t level,
                  SortCharacter_t& character) {
    std::uint32_t codePoint = 0;
    UNT_TRY(mdb_chr_get_unicode_val(text, codePoint, character.size));
    Entry_t entry;
    bool isImplicit = false;
    // U+00FE is still looked up like a byte; U+00FF and above go through the extended index, which
    // may answer that the code point itself gives the weights.
    UNT_TRY(codePoint <= cLastCodePointByByte
                ? mdb_chr_get_ndx_info(srt, entry, codePoint)
                : mdb_chr_get_ext_ndx_info(srt, entry, codePoint, isImplicit));
    if (isImplicit) {
        TakeIdeograph(codePoint, level.value_or(0), character);
        return Status_t::Ok;
    }
    return TakeEntry(srt, entry, level, character);
}

}  // namespace

Status_t move_next_char(const Srt_t& srt, std::string_view text, SortCharacter_t& character,
                        Level_t level) {
    character = {};
    if (text.empty()) {
        return Status_t::Failure;
    }
    const std::uint8_t byte = text.front();
    if (!srt.IsOpen()) {
        AddWeight(character, byte);
        return Status_t::Ok;
    }
    // Without a level just size and elements count, and the fresh character already says one of
    // each.
    if (!level && (EveryByteIsAnElement(srt) || (srt.plain && srt.plain->is_plain[byte]))) {
        return Status_t::Ok;
    }
    if (srt.Mode() == SortMode_t::Utf8) {
        return TakeUtf8(srt, text, level, character);
    }
    return BeginsDoubleByte(srt, text) ? TakeDoubleByte(srt, text, level, character)
                                       : TakeSingleByte(srt, text, level, character);
}

std::size_t mdb_move_prev_char(const Srt_t& srt, std::string_view text, std::size_t at) {
    if (EveryByteIsACharacter(srt)) {
        return at - 1;
    }
    // Only from the start can a character be told from the end of another.
    std::size_t start = 0;
    SortCharacter_t character;
    // With characters of 1, 2 and 1 bytes and `at` 3, the walk stops at 1, since 1 + 2 is not
    // below 3. An unreadable character ends it too, and its start is the answer.
    while (move_next_char(srt, text.substr(start), character) == Status_t::Ok &&
           start + character.size < std::min(at, text.size())) {
        start += character.size;
    }
    return start;
}

std::size_t mdb_chr_strbytes(const Srt_t& srt, std::string_view text, std::size_t count) {
    if (EveryByteIsACharacter(srt)) {
        return std::min(count, text.size());
    }
    std::size_t size = 0;
    SortCharacter_t character;
    // The end of the text needs no test, as move_next_char() fails on an empty one. No character
    // reaches past the text, so substr() stays in range.
    while (count-- > 0 && move_next_char(srt, text.substr(size), character) == Status_t::Ok) {
        size += character.size;
    }
    return size;
}

TextLength_t mdb_chr_strlen(const Srt_t& srt, std::string_view text) {
    if (EveryByteIsAnElement(srt)) {
        return {text.size(), text.size()};
    }
    TextLength_t length;
    for (SortCharacter_t character; !text.empty(); text.remove_prefix(character.size)) {
        if (move_next_char(srt, text, character) != Status_t::Ok) {
            // Drops the counts so far: zero elements for a text that isn't empty tells
            // srt_strstr() that it can't be read.
            return {};
        }
        ++length.characters;
        length.elements += character.elements;
    }
    return length;
}

void mdb_move_chrs(const Srt_t& srt, std::span<char> buffer, std::size_t to, std::size_t from,
                   std::size_t count, std::uint16_t codePage) {
    if (srt.IsOpen() && srt.code_page == codePage) {
        const std::string_view text = TextIn(buffer);
        to = mdb_chr_strbytes(srt, text, to);
        // Must come before the count is converted, which is measured from this offset.
        from = mdb_chr_strbytes(srt, text, from);
        count = mdb_chr_strbytes(srt, text.substr(from), count) + 1;
    }
    if (to < from && from < buffer.size()) {
        // With "abcdef" and its zero, moving 3 characters from 3 to 1 copies 4 bytes and leaves
        // "adef". The forward copy may overlap because the target lies lower; a move upwards does
        // nothing.
        std::ranges::copy(buffer.subspan(from, std::min(count, buffer.size() - from)), &buffer[to]);
    }
}

Status_t mdb_chr_get_unicode_val(std::string_view text, std::uint32_t& codePoint,
                                 std::uint8_t& size) {
    const auto leadingOnes = [text](std::size_t at) { return std::countl_one(ByteAt(text, at)); };
    codePoint = 0;
    size = 1;
    // None is ASCII, 2 to 4 give the length of the sequence, and 1 marks a continuation byte,
    // which can't begin a character.
    const int length = leadingOnes(0);
    if (length == 1 || length > 4) {
        return Status_t::Failure;
    }
    // For E2 82 AC the lead byte leaves 4 bits, worth 2; then 2 * 64 + 2 = 130, and 130 * 64 + 44
    // = 8364, or U+20AC.
    std::uint32_t value = Bits(ByteAt(text, 0), 0, 7 - length);
    for (int i = 1; i < length; ++i) {
        if (leadingOnes(i) != 1) {
            return Status_t::Failure;
        }
        value = value << 6 | Bits(ByteAt(text, i), 0, 6);
    }
    codePoint = value;
    size = std::max(length, 1);
    return Status_t::Ok;
}

}  // namespace unt
