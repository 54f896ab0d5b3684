/*
 * Turns stored labels, in one of six codings, and phonetic transcriptions into text. DecodeLabel()
 * resets the result, picks the decoder by the tile's coding and has it leave in `end` where
 * reading stopped. The Huffman codings are first undone into bytes, which may then be replaced by
 * words from a dictionary, and the outcome goes through the same eight-bit decoder as plain
 * labels. Words of the dictionary and of transcriptions are themselves labels, found with
 * FindLabel(). The caller's `room` bounds the text in bytes.
 */
#include "UNT/tile/label_codings.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/huffman_tables.h"
#include "UNT/tile/label_options.h"

namespace unt {

namespace {

using Reader_t = mdb_fbitbuf_tag_type;

enum class Coding_t : std::uint8_t {
    SixBits = 6,
    SevenBits = 7,
    EightBits = 9,
    DoubleBytes = 10,
    Huffman = 11,
    HuffmanWithWords = 12,
};

// Rounds up to whole bytes: bit 12 gives byte 2, and so does bit 16.
FilePos_t BehindBegunByte(const Reader_t& reader) {
    return (mdb_fbitbuf_tell_bit_pos(reader) + 7) / 8;
}

Status_t NextByte(Reader_t& reader, std::uint8_t& byte) {
    std::uint32_t value = 0;
    UNT_TRY(mdb_fbitbuf_fetch(reader, value, 8));
    byte = static_cast<std::uint8_t>(value);
    return Status_t::Ok;
}

// Control bytes that mean nothing in a label.
char BlankedIfMeaningless(std::uint8_t byte) {
    return (0x07 <= byte && byte <= 0x1A) || byte == 0x7F ? ' ' : static_cast<char>(byte);
}

// Six bits

// What the codes stand for: as they come, after a first shift, and after a second one.
constexpr std::string_view p_cset[] = {
    " ABCDEFGHIJKLMNOPQRSTUVWXYZ  \x1D\x1E\x1F"
    "0123456789\x01\x02\x03\x04\x05\x06",
    "`abcdefghijklmnopqrstuvwxyz{|}~            \x1B\x1C   ",
    "@!\"#$%&'()*+,-./          :;<=>?\xB0          [\\]^_",
};
// Row 0 has blanks at 27 and 28, since these codes shift there. After a shift they are characters
// again: 27 in row 1 is an opening brace.
constexpr std::uint32_t cFirstShift = 27;
constexpr std::uint32_t cSecondShift = 28;
constexpr std::uint32_t cFirstEndCode = 0x30;
// Keeps the lookup by code within each row, as every code below cFirstEndCode must have a
// character.
static_assert(std::ranges::all_of(p_cset, [](auto row) { return row.size() == cFirstEndCode; }));

Status_t mdb_unpack_6bit_lbl(Reader_t& reader, std::size_t room, DecodedLabel_t& label) {
    for (std::size_t row = 0;;) {
        // Two bits tell an end code, and the byte with its other four need not be stored.
        std::uint32_t high = 0;
        std::uint32_t low = 0;
        UNT_TRY(mdb_fbitbuf_fetch_rev(reader, high, 2));
        // Codes 0x30 to 0x3F all have 3 in their two high bits, and each of them ends the label.
        if (high << 4 == cFirstEndCode) {
            label.end = BehindBegunByte(reader);
            return Status_t::Ok;
        }
        // Checked after the end code, so a text that fills the room exactly still finds its end.
        if (label.text.size() == room) {
            return Status_t::Ok;
        }
        UNT_TRY(mdb_fbitbuf_fetch_rev(reader, low, 4));
        const std::uint32_t code = high << 4 | low;
        if (row == 0 && (code == cFirstShift || code == cSecondShift)) {
            // A shift holds for one character. Codes 27, 1 give a small a, and a further 1 gives a
            // capital A.
            row = code == cFirstShift ? 1 : 2;
        } else {
            label.text += p_cset[row][code];
            row = 0;
        }
        // Moved on after each code, so that a text cut for lack of room has an end too.
        label.end = BehindBegunByte(reader);
    }
}

// Seven bits: a byte each, and the last has its highest bit set.

Status_t Unpack7Bits(Reader_t& reader, std::size_t room, DecodedLabel_t& label) {
    // The last byte is a character as well: 0x41, 0xC2 give AB and move the end by two. With no
    // room left, nothing is read and the end stays put.
    for (std::uint8_t byte = 0; !Bit(byte, 7) && label.text.size() < room; ++label.end) {
        UNT_TRY(NextByte(reader, byte));
        label.text += BlankedIfMeaningless(Bits(byte, 0, 7));
    }
    return Status_t::Ok;
}

// Eight bits: up to a zero, with markers in between.

constexpr std::uint8_t cMarker = 0x07;
constexpr std::size_t cMostMarkers = 2;
constexpr std::size_t cMostHuffmanMarkers = 4;

// The byte after cMarker has the size in its two highest bits. When they are 0, the size follows.
std::uint8_t SizeInMarker(std::uint8_t kind) {
    return Bits(kind, 6, 2);
}

Status_t TakeMarker(Reader_t& reader, std::size_t mostMarkers, DecodedLabel_t& label) {
    if (label.markers.size() == mostMarkers) {
        return Status_t::Full;
    }
    LabelMarker_t marker;
    UNT_TRY(NextByte(reader, marker.kind));
    // A kind of 0x85 has 2 in its highest bits and is complete. A kind of 0x05 has 0 there, so the
    // next byte is the size.
    marker.size = SizeInMarker(marker.kind);
    if (marker.size == 0) {
        UNT_TRY(NextByte(reader, marker.size));
    }
    // Added when all its bytes are read, so a marker that breaks off leaves none behind.
    label.markers.push_back(marker);
    return Status_t::Ok;
}

// The defaults are the rules of plain eight-bit labels, for which DecodeLabel() passes an empty
// set.
struct ByteRules_t {
    std::size_t mostMarkers = cMostMarkers;
    std::uint16_t leadBytesOf = 0;  // a code page; 0 when every byte is a character
    bool checksTrailBytes = false;

    bool IsTrailByte(std::uint8_t byte) const {
        if (checksTrailBytes && leadBytesOf == gcCodePageJapanese) {
            // The second byte of a Shift-JIS character: 0x41 passes, 0x30 does not. For other code
            // pages a zero is the one value refused.
            return 0x40 <= byte && byte <= 0xFC && byte != 0x7F;
        }
        return byte != 0;
    }
};

Status_t unpack_8bit_lbl(Reader_t& reader, const ByteRules_t& rules, std::size_t room,
                         DecodedLabel_t& label) {
    // The end moves on in the loop's own step, which a `break` skips. A character that does not
    // fit is thus left unread as far as the end is concerned, while the closing zero is counted.
    for (std::uint8_t byte = 1; byte != 0; label.end = BehindBegunByte(reader)) {
        UNT_TRY(NextByte(reader, byte));
        if (byte == cMarker) {
            UNT_TRY(TakeMarker(reader, rules.mostMarkers, label));
        } else if (IsLeadByte(byte, rules.leadBytesOf)) {
            // A character of two bytes goes in whole or not at all. The difference cannot wrap,
            // because the text is kept from growing past the room.
            if (room - label.text.size() < 2) {
                break;
            }
            std::uint8_t trail = 0;
            UNT_TRY(NextByte(reader, trail));
            if (!rules.IsTrailByte(trail)) {
                return Status_t::Failure;
            }
            label.text += {static_cast<char>(byte), static_cast<char>(trail)};
        } else if (byte != 0) {
            if (label.text.size() == room) {
                break;
            }
            label.text += BlankedIfMeaningless(byte);
        }
    }
    return Status_t::Ok;
}

// Strings of bytes up to a zero, plain or in a Huffman code.

class StringSource_t {
public:
    static constexpr std::uint64_t cUnlimited = gcFilePosLimit;

    // Without a table the bytes are plain. With a `size` the string may end there without a zero.
    StringSource_t(const MDB_huffman_tbl_type* table, const File_t& file, FilePos_t pos,
                   std::uint64_t size = cUnlimited)
        : mTable(table), mBits{.file = file, .memory = {}, .file_pos = pos}, mSize(size) {}

    // Full when `text` would grow beyond `room`.
    Status_t AppendTo(std::string& text, std::size_t room) {
        if (!mTable) {
            // A copy is read, so mBits stays at the start of the string, from which End() counts.
            Reader_t bits = mBits;
            return Append(text, room, [&](std::uint8_t& byte) {
                return mUsedBytes++ < mSize ? NextByte(bits, byte) : Status_t::NotFound;
            });
        }
        HuffmanReader_t reader(*mTable, mBits, mSize);
        const Status_t status =
            Append(text, room, [&](std::uint8_t& byte) { return reader.NextByte(byte); });
        // A code can stop inside a byte, and what follows starts at the next whole one: 17 bits
        // use 3 bytes.
        mUsedBytes = (reader.ConsumedBits() + 7) / 8;
        return status;
    }

    // Call it after AppendTo(); before that it is the start of the string.
    FilePos_t End() const { return mBits.file_pos + mUsedBytes; }

private:
    template <typename Next>
    Status_t Append(std::string& text, std::size_t room, Next next) const {
        for (std::uint8_t byte = 0;; text += static_cast<char>(byte)) {
            const Status_t status = next(byte);
            if (status == Status_t::NotFound) {
                // A string of given size may simply stop there, but one without limit must reach
                // its zero.
                return mSize == cUnlimited ? Status_t::Failure : Status_t::Ok;
            }
            if (status != Status_t::Ok || byte == 0) {
                return status;
            }
            // The zero is looked for first, so a string that fills the room exactly is not Full.
            // The byte that did not fit is dropped.
            if (text.size() >= room) {
                return Status_t::Full;
            }
        }
    }

    const MDB_huffman_tbl_type* mTable;
    Reader_t mBits;
    std::uint64_t mSize;
    std::uint64_t mUsedBytes = 0;
};

Status_t AppendWord(const MDB_work_area_type& wa, const MDB_huffman_tbl_type* table,
                    std::uint32_t reference, std::size_t room, std::string& text) {
    File_t file;
    FilePos_t pos = 0;
    // Label 0 is no word: it adds nothing and is no error.
    if (reference == 0) {
        return Status_t::Ok;
    }
    // NotFound must not get out, as Append() and others take it for an end of data.
    if (FindLabel(wa, reference, file, pos) != Status_t::Ok) {
        return Status_t::Failure;
    }
    return StringSource_t(table, file, pos).AppendTo(text, room);
}

Status_t AppendCharacter(char character, std::size_t room, std::string& text) {
    if (text.size() >= room) {
        return Status_t::Full;
    }
    text += character;
    return Status_t::Ok;
}

// The word dictionary has an entry for each byte. One that is 0 leaves the byte as it is. Otherwise
// bits 0-22 are the label of a word, and bit 23 sets the word off with blanks.

Status_t ReadDictionary(const MDB_work_area_type& wa, std::uint8_t byte, std::uint32_t& entry) {
    const Table_t& dictionary = wa.lbl_tbl292;
    entry = 0;
    // Bytes past the end of the dictionary stand for themselves. With 384 bytes of 3-byte entries
    // there are 128 of them, so 0x80 is such a byte. The first test also avoids a division by
    // zero.
    if (dictionary.rec_sz == 0 || byte >= dictionary.sz / dictionary.rec_sz) {
        return Status_t::Ok;
    }
    return mdb_fread_number(wa.lbl_file, dictionary.RecordPos(byte), entry, dictionary.rec_sz);
}

bool IsShortStart(char c) {
    return c == lbl_mark::gcShortStart || c == lbl_mark::gcShortStartBlank;
}

bool IsShortEnd(char c) {
    return c == lbl_mark::gcShortEnd || c == lbl_mark::gcShortEndBlank;
}

Status_t ExpandWords(const MDB_work_area_type& wa, const MDB_huffman_tbl_type& table,
                     std::string_view bytes, std::size_t room, std::string& text) {
    char last = ' ';  // of the text without its markers
    bool wantsBlank = false;
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        const char byte = bytes[at];
        if (byte == cMarker) {
            // Markers are copied whole, because their kind and size bytes would otherwise be
            // looked up as words. They have three bytes when the size follows the kind, else two.
            const bool hasSizeByte = at + 1 < bytes.size() && SizeInMarker(bytes[at + 1]) == 0;
            const std::string_view marker = bytes.substr(at, hasSizeByte ? 3 : 2);
            text += marker;
            at += marker.size() - 1;
            continue;
        }
        std::uint32_t entry = 0;
        UNT_TRY(ReadDictionary(wa, byte, entry));
        const bool isSetOff = Bit(entry, 23);
        // A set-off word asks for a blank on both sides, but two blanks never meet here. Set-off
        // MAIN and ST followed by a plain 5 give MAIN ST 5. A word that is not set off joins on
        // directly, even after one that is.
        const bool needsBlank =
            entry == 0 ? wantsBlank && byte != ' ' && !IsShortEnd(byte) : isSetOff && last != ' ';
        if (needsBlank && !IsShortStart(last)) {
            UNT_TRY(AppendCharacter(' ', room, text));
        }
        UNT_TRY(entry == 0 ? AppendCharacter(byte, room, text)
                           : AppendWord(wa, &table, Bits(entry, 0, 23), room, text));
        // An entry may add no text, so the last character is taken from the result and not from
        // the byte.
        last = text.empty() ? ' ' : text.back();
        wantsBlank = isSetOff;
    }
    return Status_t::Ok;
}

// A tile that names a table and lacks it is damaged.
Status_t LoadTable(MDB_work_area_type& wa, std::uint32_t index, MDB_huffman_tbl_type& table) {
    return mdb_get_huffman_tbl(wa, index, table) == Status_t::Ok ? Status_t::Ok : Status_t::Failure;
}

Status_t unpack_8bit_huff_lbl(MDB_work_area_type& wa, const File_t& file, bool hasWords,
                              std::size_t room, DecodedLabel_t& label) {
    MDB_huffman_tbl_type table;
    UNT_TRY(LoadTable(wa, 0, table));
    // Reading starts at label.end, which DecodeLabel() has set to the label's position.
    StringSource_t source(&table, file, label.end);
    std::string bytes;
    Status_t status = source.AppendTo(bytes, room);
    if (hasWords && status != Status_t::Failure) {
        // The exchanged string is a temporary that lives until the call is over, so `bytes` can
        // take the result while the old bytes are still being read.
        const Status_t expanded = ExpandWords(wa, table, std::exchange(bytes, {}), room, bytes);
        status = expanded != Status_t::Ok ? expanded : status;
    }
    if (status == Status_t::Failure) {
        return status;
    }

    // The string's own closing zero is included, since unpack_8bit_lbl() reads until it meets one.
    const Bytes_t withZero(reinterpret_cast<const std::uint8_t*>(bytes.c_str()), bytes.size() + 1);
    Reader_t reader{.file = {}, .memory = withZero};
    const ByteRules_t rules{cMostHuffmanMarkers, hasWords ? wa.code_page : std::uint16_t{0}, true};
    const Status_t unpacked = unpack_8bit_lbl(reader, rules, room, label);
    // The decoder has just set the end to a place in the memory buffer. The place in the file is
    // known to the source.
    label.end = source.End();
    // A text that was cut may end inside a marker or a character.
    return status == Status_t::Full ? status : unpacked;
}

// Phonetic transcriptions

// The flags of the phonetic word table.
struct PhoneticFlags_t {
    std::uint32_t bits;

    bool HasTranscriptions() const { return Bit(bits, 0); }
    bool IsHuffmanCoded() const { return Bit(bits, 1); }
    std::uint32_t HeaderSize() const { return Bits(bits, 2, 2); }
    std::uint32_t HuffmanTable() const { return Bits(bits, 4, 4); }
    std::uint8_t DefaultAlphabet() const { return Bits(bits, 8, 8); }
};

constexpr std::size_t cMostPhoneticWords = 150;

char AlphabetCharacter(std::uint8_t alphabet) {
    // Seven bits are squeezed into a character: 0x25 gives (2 << 3) + 5 = 21. Bit 7 is ignored.
    return static_cast<char>((Bits(alphabet, 4, 3) << 3) + Bits(alphabet, 0, 4));
}

// Entries have three bytes and are counted from 1. With bit 23, bits 0-21 are the label of a word,
// and bit 22 puts a blank before it. Without, the low byte is a character.
Status_t AppendPhoneticWord(const MDB_work_area_type& wa, const MDB_huffman_tbl_type* table,
                            std::uint8_t number, std::size_t room, std::string& text) {
    constexpr std::uint32_t cEntrySize = 3;
    // The last byte of entry `number` is at number * 3 - 1, so a table of 30 bytes takes numbers
    // up to 10. The number must not be 0, or the subtraction below would go wrong.
    if (number * cEntrySize > wa.lbl_tbl278.sz) {
        return Status_t::Failure;
    }
    std::uint32_t entry = 0;
    const FilePos_t pos = FilePos_t{wa.lbl_tbl278.ofs} + (number - 1) * cEntrySize;
    UNT_TRY(mdb_fread_number(wa.lbl_file, pos, entry, cEntrySize));
    if (!Bit(entry, 23)) {
        return AppendCharacter(static_cast<char>(entry), room, text);
    }
    // The text already starts with the alphabet character, so a size of 1 means that no word has
    // come yet and no blank is due.
    if (Bit(entry, 22) && text.size() > 1) {
        UNT_TRY(AppendCharacter(' ', room, text));
    }
    return AppendWord(wa, table, Bits(entry, 0, 22), room, text);
}

}  // namespace

Status_t FindLabel(const MDB_work_area_type& wa, std::uint32_t reference, File_t& file,
                   FilePos_t& pos) {
    if (reference == gcNone) {
        return Status_t::Failure;
    }
    // Bit 31 selects the file: 0x80000120 is byte 0x120 of RGN, counted from its start. Other
    // references are places in the label section of LBL, scaled by its shift.
    if (Bit(reference, 31)) {
        file = wa.rgn_file;
        pos = Bits(reference, 0, 31);
        return Status_t::Ok;
    }
    file = wa.lbl_file;
    return PlaceInSection(wa.lbl_data.ofs, wa.lbl_data.sz, reference, wa.lbl_ofs_shift, pos);
}

Status_t DecodeLabel(MDB_work_area_type& wa, const File_t& file, FilePos_t pos, std::size_t room,
                     DecodedLabel_t& label) {
    // The end must be set here, as Unpack7Bits() counts on from it and the Huffman decoder starts
    // reading there.
    label = {.text = {}, .markers = {}, .end = pos};
    Reader_t reader{.file = file, .memory = {}, .file_pos = pos};
    switch (static_cast<Coding_t>(wa.lbl_coding)) {
        case Coding_t::SixBits:
            return mdb_unpack_6bit_lbl(reader, room, label);
        case Coding_t::SevenBits:
            return Unpack7Bits(reader, room, label);
        case Coding_t::EightBits:
            return unpack_8bit_lbl(reader, {}, room, label);
        case Coding_t::DoubleBytes:
            return unpack_8bit_lbl(reader, {.leadBytesOf = wa.code_page}, room, label);
        case Coding_t::Huffman:
            return unpack_8bit_huff_lbl(wa, file, false, room, label);
        case Coding_t::HuffmanWithWords:
            return unpack_8bit_huff_lbl(wa, file, true, room, label);
    }
    // A coding that is not listed gives an empty text, with the end still at the start.
    return Status_t::Ok;
}

//     var_fld   size of the rest
//     0 to 3    header; its first byte has the alphabet in bits 1-7, and bit 0 lets a Huffman code
//               run on to its zero whatever the size
//     ...       numbers of phonetic words
Status_t DecodeTranscription(MDB_work_area_type& wa, const File_t& file, FilePos_t& pos,
                             std::size_t room, std::string& text) {
    const PhoneticFlags_t flags{wa.lbl_tbl278.flags};
    text.clear();
    if (!flags.HasTranscriptions()) {
        return Status_t::Ok;
    }
    std::uint32_t size = 0;
    UNT_TRY(mdb_get_var_fld_size(file, pos, size));
    // The caller's position goes past the whole record before its content is looked at, so an
    // error further down does not hold up what comes next. With the size field in byte 100 and a
    // size of 6, the start is 101 and the position becomes 107.
    const FilePos_t start = std::exchange(pos, pos + size);
    if (size == 0) {
        return Status_t::Ok;
    }
    if (size < flags.HeaderSize() || !file.Holds(start, size)) {
        return Status_t::Failure;
    }
    std::uint8_t header = 0;
    UNT_TRY(mdb_fread_number(file, start, header, flags.HeaderSize()));

    MDB_huffman_tbl_type huffman;
    const MDB_huffman_tbl_type* const table = flags.IsHuffmanCoded() ? &huffman : nullptr;
    if (table) {
        UNT_TRY(LoadTable(wa, flags.HuffmanTable(), huffman));
    }
    const bool runsOn = table && Bit(header, 0);
    std::string numbers;
    // Unless the code runs on, the numbers end with the record and need no zero. More than
    // cMostPhoneticWords of them give Full, and the text stays empty.
    UNT_TRY(StringSource_t(table, file, start + flags.HeaderSize(),
                           runsOn ? StringSource_t::cUnlimited : size - flags.HeaderSize())
                .AppendTo(numbers, cMostPhoneticWords));

    // A header byte of 0x4A holds alphabet 0x25, which AlphabetCharacter() turns into 21.
    const std::uint8_t alphabet = flags.HeaderSize() > 0 ? header >> 1 : flags.DefaultAlphabet();
    UNT_TRY(AppendCharacter(AlphabetCharacter(alphabet), room, text));
    for (const char number : numbers) {
        // Where `char` is signed, numbers above 127 are negative here; the std::uint8_t parameter
        // brings them back. None is 0, because a zero ends the string.
        UNT_TRY(AppendPhoneticWord(wa, table, number, room, text));
    }
    return Status_t::Ok;
}

Status_t mdb_lbl_get_6bit_prim(std::uint8_t code, char& character) {
    if (code >= 1 << 6) {
        return Status_t::Failure;
    }
    // Looks in the unshifted row, so the shift codes 27 and 28 come out as blanks. End codes, 0x30
    // to 0x3F, are valid and give a zero character.
    character = code < cFirstEndCode ? p_cset[0][code] : '\0';
    return Status_t::Ok;
}

}  // namespace unt
