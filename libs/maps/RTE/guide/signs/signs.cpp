/*
 * Reads the two blocks that a link can carry for road signs and turns a sign into text. The sign
 * list of a destination link names, for each sign, a link, key and block number that lead to label
 * codes in that link's text table. MDB_get_1st_road_sign must run first, as it decodes the record
 * layout that MDB_get_nxt_road_sign works from. A found sign passes to MDB_get_road_sign_text for
 * its codes, and mdb_get_road_sign_strs joins their labels into three strings. The storage formats
 * differ only in FileOf and get_dest_list_offset.
 */
#include "RTE/guide/signs/signs.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/host.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/link_nodes_record.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/label_options.h"

namespace unt {

namespace {

constexpr unsigned gcReferenceBits = 22, gcReferenceSize = 3, gcLists = 4;

const File_t& FileOf(const MDB_work_area_type& wa) {
    return wa.nod_wa.IsFormat2() ? wa.net_file : wa.nod_wa.nod_file;
}

Status_t SkipSized(mdb_fbuf_type& in) {
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    in.fbuf_pos += size;
    return Status_t::Ok;
}

enum class Block_t { SignList, TextTable };

// Puts the reader at the size of one of a link's two blocks; NotFound when it lacks that.
Status_t get_dest_list_offset(MDB_work_area_type& wa, std::uint32_t linkId, Block_t block,
                              mdb_fbuf_type& in) {
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link));
    // In format 2 this position is final and 0 means no block; otherwise the nodes record's
    // position replaces it below.
    FilePos_t pos = block == Block_t::SignList ? link.sign_pos : link.ext_pos;
    if (wa.nod_wa.IsFormat2()) {
        return pos == 0 ? Status_t::NotFound : mdb_fbuf_init(in, wa.net_file, pos);
    }
    LinkNodesRecord_t record;
    UNT_TRY(mdb_get_lnk_nodes_offset(wa, link, pos));
    if (ReadLinkNodesRecord(wa.nod_wa, pos, record) != Status_t::Ok || !record.has_guidance) {
        return Status_t::NotFound;
    }
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_init(in, FileOf(wa), record.has_nodes ? record.GuidancePos() : pos + 1));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (!Bit(flags, block == Block_t::SignList ? 0 : 1)) {
        return Status_t::NotFound;
    }
    // The sign list comes first, so it must be skipped to reach the text table.
    return block == Block_t::TextTable && Bit(flags, 0) ? SkipSized(in) : Status_t::Ok;
}

// A text table:
//
//     its size
//     a byte: bits 0-1 and 2-3 code the widths of key and offset; bit 4: the count has two bytes
//     the count, and for each a key and an offset into the texts, by rising key
//     texts: for each key some blocks, each behind its size
Status_t FindTextBlock(const MDB_rte_sign_loc_type& sign, mdb_fbuf_type& in) {
    std::uint32_t size = 0, count = 0;
    std::uint8_t layout = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    UNT_TRY(mdb_fbuf_fetch(in, layout));
    UNT_TRY(mdb_fbuf_fetch(in, count, Bit(layout, 4) ? 2 : 1));
    // Widths are 2, 4, 8 or 16 bits. A layout of 11 has 3 in bits 0-1 and 2 in bits 2-3: 16 key
    // and 8 offset bits, so entries of 3 bytes.
    const unsigned keyBits = 2 << Bits(layout, 0, 2), offsetBits = 2 << Bits(layout, 2, 2);
    const unsigned entrySize = (keyBits + offsetBits + 7) / 8;
    const FilePos_t texts = in.fbuf_pos + count * entrySize;
    std::uint32_t entry = 0;
    do {
        // Rising keys let the scan stop at the first one not below the wanted key: for 7 among 3
        // and 9 it stops at 9, and the test below gives NotFound.
        UNT_TRY(count-- == 0 ? Status_t::NotFound : mdb_fbuf_fetch(in, entry, entrySize));
    } while (Bits(entry, 0, keyBits) < sign.text_key);
    if (Bits(entry, 0, keyBits) != sign.text_key) {
        return Status_t::NotFound;
    }
    mdb_fbuf_seek(in, texts + Bits(entry, keyBits, offsetBits));
    for (unsigned block = 0; block < sign.text_block; ++block) {
        UNT_TRY(SkipSized(in));
    }
    return mdb_fbuf_get_var_fld_size(in, size);
}

struct Text_t {
    std::uint32_t code;
    std::optional<std::uint8_t> language{};

    unsigned List() const { return SignKindOf(code) / 2; }
};

// An entry is a reference, a bit for its variant, and a bit that ends the list.
Status_t ReadList(mdb_fbuf_type& in, unsigned list, std::vector<Text_t>& texts) {
    constexpr std::size_t cMostTexts = 64;
    for (std::uint32_t entry = 0; !Bit(entry, gcReferenceBits + 1);) {
        UNT_TRY(mdb_fbuf_fetch(in, entry, gcReferenceSize));
        // The variant bit is turned round for the last list: list 1 gives kind 3 with the bit and
        // 2 without, list 3 gives 6 with it and 7 without.
        const std::uint32_t kind =
            2 * list + (Bit(entry, gcReferenceBits) != (list == gcLists - 1));
        // Entries past the limit are still read, so that the reader ends where the next list or
        // the languages begin.
        if (texts.size() < cMostTexts) {
            texts.push_back({Bits(entry, 0, gcReferenceBits) | kind << 23});
        }
    }

    return Status_t::Ok;
}

// Each list keeps one language: the user's, or else its first.
Status_t ChooseLanguages(MDB_work_area_type& wa, mdb_fbuf_type& in, std::vector<Text_t>& texts) {
    std::uint8_t stored = 0, users = 0;
    // One byte for each text, in the order the lists were read: bits 0-5 the language, bit 6 the
    // end. Texts behind the end get no language and are kept.
    for (auto text = texts.begin(); text != texts.end() && !Bit(stored, 6); ++text) {
        UNT_TRY(mdb_fbuf_fetch(in, stored));
        text->language = Bits(stored, 0, 6);
    }

    UNT_TRY(MDB_get_language(*wa.user_hndl, users));
    std::array<std::optional<std::uint8_t>, gcLists> chosen;
    for (const Text_t& text : texts) {
        // With languages 3, 5 and 3 in a list, user language 5 keeps the second text, while 9
        // keeps the first and third.
        if (!chosen[text.List()] || text.language == users) {
            chosen[text.List()] = text.language;
        }
    }

    std::erase_if(texts, [&](const Text_t& text) {
        return text.language && text.language != chosen[text.List()];
    });
    return Status_t::Ok;
}

void append_str(std::span<char> buffer, std::string_view text, std::string_view joiner) {
    std::string whole(TextIn(buffer));
    // Without a joiner only the first text is kept. A joiner must leave room for the terminator:
    // after 6 characters in 10 bytes, 3 are accepted and 4 are not.
    if (!whole.empty() && (joiner.empty() || joiner.size() >= buffer.size() - whole.size())) {
        return;
    }
    PutText(buffer, whole.append(whole.empty() ? "" : joiner).append(text));
}

// The three fields share whole bytes: 8, 4 and 2 bits take 2 bytes, which with the text link makes
// a record of 5.
unsigned PrefixSize(const MDB_rte_sign_sws_type& signs) {
    return (signs.pos_bits + signs.key_bits + signs.block_bits + 7) / 8;
}

}  // namespace

// A sign list:
//
//     its size
//     a byte: bits 0-1 and 2-3 code the widths of position and key; bit 4: two bits of the block
//         follow them; bit 5: the length of the records follows, in one or two bytes
//     records: position, key and the block's upper bits; the text link and the block's lower two
Status_t MDB_get_1st_road_sign(MDB_work_area_type& wa, MDB_rte_sign_sws_type& signs) {
    // Sorts the bounds and resets the rest of the search, so the struct can be used again for
    // another link.
    signs = {std::min(signs.lower, signs.upper), std::max(signs.lower, signs.upper), signs.link_id};
    mdb_fbuf_type in;
    std::uint32_t size = 0;
    UNT_TRY(signs.link_id == gcNone
                ? Status_t::Failure
                : get_dest_list_offset(wa, signs.link_id, Block_t::SignList, in));
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    std::uint8_t layout = 0, low = 0, high = 0;
    // An empty block must end here, as size - 1 below would wrap round.
    UNT_TRY(size == 0 ? Status_t::NotFound : mdb_fbuf_fetch(in, layout));
    UNT_TRY(FetchIf(Bit(layout, 5), in, low));
    UNT_TRY(FetchIf(Bit(low, 0), in, high));
    signs.pos_bits = 2 << Bits(layout, 0, 2);
    signs.key_bits = 2 << Bits(layout, 2, 2);
    signs.block_bits = Bit(layout, 4) ? 2 : 0;
    // Bit 0 of the low byte only tells that a high byte follows, hence the shift: a low byte of 40
    // alone means 20 bytes, or 4 records of 5. Without a stored length the records fill the block
    // behind the layout byte.
    signs.count = (Bit(layout, 5) ? (high << 8 | low) >> 1 : size - 1) /
                  (PrefixSize(signs) + gcReferenceSize);
    signs.first_record = in.fbuf_pos;
    return MDB_get_nxt_road_sign(wa, signs);
}

Status_t MDB_get_nxt_road_sign(MDB_work_area_type& wa, MDB_rte_sign_sws_type& signs) {
    const unsigned prefixSize = PrefixSize(signs);
    while (signs.next < signs.count) {
        mdb_fbitbuf_tag_type in;
        std::uint32_t pos = 0, key = 0, block = 0, link = 0;
        UNT_TRY(mdb_fbitbuf_init(
            FileOf(wa), signs.first_record + signs.next++ * (prefixSize + gcReferenceSize), 0, in));
        UNT_TRY(mdb_fbitbuf_fetch(in, pos, signs.pos_bits));
        UNT_TRY(mdb_fbitbuf_fetch(in, key, signs.key_bits));
        // The padding is read along with the block, which brings the reader to the whole byte
        // where the text link begins.
        UNT_TRY(mdb_fbitbuf_fetch(in, block, 8 * prefixSize - signs.pos_bits - signs.key_bits));
        // The range excludes its upper bound, and stopping here relies on records sorted by
        // position.
        if (pos >= signs.upper) {
            break;
        }
        if (pos >= signs.lower) {
            UNT_TRY(mdb_fbitbuf_fetch(in, link, 8 * gcReferenceSize));
            block = signs.block_bits != 0 ? Bits(block, 0, signs.block_bits) : block;
            // The link field's top two bits are the block's lower two: upper bits 1 and lower bits
            // 2 make block 6.
            signs.sign = {signs.link_id, Bits(link, 0, gcReferenceBits),
                          static_cast<std::uint16_t>(pos), static_cast<std::uint16_t>(key),
                          static_cast<std::uint8_t>(block << 2 | link >> gcReferenceBits)};
            return Status_t::Ok;
        }
    }

    return Status_t::NotFound;
}

bool MDB_is_link_road_sign_dest(MDB_work_area_type& wa, std::uint32_t link) {
    mdb_fbuf_type in;
    return get_dest_list_offset(wa, link, Block_t::SignList, in) == Status_t::Ok;
}

// A block begins with a bit for each list that it has, and one for the languages behind them.
Status_t MDB_get_road_sign_text(MDB_work_area_type& wa, const MDB_rte_sign_loc_type& sign,
                                std::span<std::uint32_t> codes, std::uint8_t& count) {
    count = 0;
    mdb_fbuf_type in;
    std::uint8_t flags = 0;
    UNT_TRY(get_dest_list_offset(wa, sign.text_link, Block_t::TextTable, in));
    UNT_TRY(FindTextBlock(sign, in));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    std::vector<Text_t> texts;
    // The lists carry no sizes, so each must be read to its end to reach the next one or the
    // languages.
    for (unsigned list = 0; list < gcLists; ++list) {
        UNT_TRY(Bit(flags, list) ? ReadList(in, list, texts) : Status_t::Ok);
    }
    UNT_TRY(Bit(flags, gcLists) ? ChooseLanguages(wa, in, texts) : Status_t::Ok);
    for (; count < std::min(texts.size(), codes.size()); ++count) {
        codes[count] = texts[count].code;
    }
    return Status_t::Ok;
}

Status_t MDB_get_road_sign_label_ex(MDB_work_area_type& wa, std::uint32_t code,
                                    std::span<char> text, bool convert, std::uint32_t options,
                                    MDB_lbl_extra_data_list_type* extraData) {
    using namespace lbl_option;
    std::ranges::fill(text, '\0');
    if (extraData != nullptr) {
        *extraData = {};
    }
    const std::uint32_t reference = Bits(code, 0, gcReferenceBits);
    const bool isPhonetic = (options & gcSignPhonetic) != 0;
    // Kind 0 carries its number in the code itself, written in hex, so 26 gives 1A; other kinds
    // look up a label. A phonetic request for kind 0 leaves the text empty and returns Ok.
    if (SignKindOf(code) != 0) {
        const std::uint32_t form =
            gcShieldAsIcon | gcGenericName | gcGenericRampName | (isPhonetic ? gcPhonetic : 0) |
            (isPhonetic && convert ? 0 : gcRaw) | (SignKindOf(code) > 1 ? gcTitleCase : 0);
        UNT_TRY(MDB_get_lbl_id_ex(wa, reference, text, form, extraData));
    } else if (!isPhonetic &&
               std::snprintf(text.data(), text.size(), "%X", reference) >= std::ssize(text)) {
        return Status_t::Full;
    }
    if (convert && !isPhonetic) {
        mdb_cnvt_str_to_sys_frmt(text, wa.code_page);
    }
    return Status_t::Ok;
}

bool mdb_get_road_sign_strs(MDB_work_area_type& wa, std::span<const std::uint32_t> codes,
                            std::span<char> first, std::span<char> second, std::span<char> third,
                            std::string_view joiner) {
    const std::array strings = {first, second, third};
    const auto clear = [&] {
        for (const std::span<char> string : strings) {
            PutText(string, {});
        }
    };
    clear();
    // The first kind of the last list that occurs takes the second string for itself.
    std::optional<std::uint8_t> owner;
    for (const std::uint32_t code : codes) {
        std::array<char, gcLabelBufferSize - 1> text;
        // One label that fails or comes back empty voids the whole sign, so no partial text is
        // left behind.
        if (MDB_get_road_sign_label(wa, code, text, false, 0) != Status_t::Ok ||
            text.front() == '\0') {
            clear();
            return false;
        }
        const std::uint8_t kind = SignKindOf(code);
        const bool isOfLastList = kind / 2 == gcLists - 1;
        if (isOfLastList && !owner) {
            owner = kind;
            PutText(second, {});
        }
        const std::size_t target = isOfLastList ? 1 : kind / 2;
        // For kinds 2, 7, 6, 7 in turn, the 2 enters the second string, the first 7 clears it and
        // becomes owner, the 6 is dropped and the last 7 is appended.
        if (target != 1 || owner.value_or(kind) == kind) {
            append_str(strings[target], TextIn(text), joiner);
        }
    }

    // Conversion waits until the strings are joined, so the labels are fetched unconverted. An
    // empty list of codes leaves three empty strings and still returns true.
    for (const std::span<char> string : strings) {
        mdb_cnvt_str_to_sys_frmt(string, wa.code_page);
    }
    return true;
}

}  // namespace unt
