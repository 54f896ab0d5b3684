/*
 * Decodes the bit-packed address tables of an index and finds addresses by name within one level.
 * MDB_mdr_init_japan_addr_sws comes first, since it empties the search and reads the field widths
 * of the levels; the caller then sets level, range, key and filters. The nearest search compares
 * the key with names read from the maps, passes its hit through the housing-area filter and leaves
 * the number in `cur`. The next and previous steps go on from there. ReadAddress serves them all,
 * and depends on the widths that ReadLevel stored.
 */
#include "UNT/index/special/japanese_addresses.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "UNT/core/subfile.h"
#include "UNT/core/text/characters.h"
#include "UNT/core/text/collation.h"
#include "UNT/index/file/names.h"
#include "UNT/index/record_reader.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Search_t = MDB_mdr_japan_addr_sws_type;
using Address_t = MDB_mdr_japan_addr_type;

constexpr std::uint32_t cMostLevels = 12;

// The values are those of the low three bits of the flags of the levels' table. The nearest search
// fails on others.
enum Order_t : std::uint32_t { Collated, Natural };

// Five words, of which a short record lacks the last: offset, size, the bits of a record, and two
// of widths.
Status_t ReadLevel(const Index_t& index, std::uint32_t number, JapaneseLevel_t& level) {
    RecordReader_t in(index.mdr_file, index.japan_levels, number);
    // Starts as zeros, so the fifth word of a 16-byte record gives widths of 0 and its fields take
    // no bits from an address.
    std::array<std::uint8_t, 20> bytes{};
    for (std::uint8_t& byte :
         std::span(bytes).first(std::min<std::size_t>(index.japan_levels.rec_sz, bytes.size()))) {
        byte = in.Take(1);
    }
    Table_t records{.ofs = U32At(bytes, 0), .sz = U32At(bytes, 4), .rec_sz = U32At(bytes, 8)};
    // The record size is in bits but the table size in bytes, hence the 8. The product is made in
    // 64 bits, as 32 would overflow from 512 MiB on.
    records.cnt = RecordCount(std::uint64_t{8} * records.sz, records.rec_sz);
    // Six bits from the given one on. A word of 0xCA0000C0 gives labels of 3 bits and types of 10,
    // and its top two bits announce both labels.
    const auto width = [&](std::size_t word, unsigned firstBit) {
        return static_cast<std::uint8_t>(Bits(U32At(bytes, word), firstBit, 6));
    };
    level = {.records = records,
             .map_bits = width(12, 0),
             .label_bits = width(12, 6),
             .coordinate_bits = width(12, 12),
             .link_bits = width(12, 18),
             .type_bits = width(12, 24),
             .value_bits = width(16, 0),
             .code1_bits = width(16, 11),
             .code2_bits = width(16, 17),
             .poi_bits = width(16, 23),
             .has_label1 = Bit(U32At(bytes, 12), 30),
             .has_label2 = Bit(U32At(bytes, 12), 31)};
    return in.Status();
}

// All ones, and no bits at all, stand for none.
std::uint32_t TakeOptional(RecordReader_t& in, unsigned width) {
    const std::uint32_t value = in.TakeBits(width);
    // Counts the ones: of 3 bits, 7 has three and becomes gcNone, while 5 has two and stays. A
    // width of 0 has no ones to count and matches as well, so callers pass 0 for a field that the
    // level lacks.
    return std::cmp_equal(std::popcount(value), width) ? gcNone : value;
}

// A type of 10 to 12 bits has a gap behind its ninth, unless the table of languages says otherwise.
std::uint32_t TakeType(RecordReader_t& in, const Index_t& index, unsigned width) {
    const std::uint32_t type = in.TakeBits(width);
    const bool hasGap = width < 13 && !Bit(index.japan_langs.flags, 31);
    // The low nine bits stay and the others move up to bit 13: 0x201 becomes 0x2001. A type of
    // nine bits or fewer has nothing to move and comes out unchanged.
    return hasGap ? Bits(type, 0, 9) | type >> 9 << 13 : type;
}

// With the coordinates as they are stored.
Status_t ReadAddress(const Search_t& search, std::uint32_t number, std::uint32_t levelNumber,
                     Address_t& address) {
    // Cleared before the checks, so that a number or level out of range leaves defaults and not an
    // earlier record.
    address = {};
    // Level 0 wraps to the largest number and fails like a level too high. This test must stay
    // first, because the second one indexes with the level.
    if (levelNumber - 1 >= search.levels.size() ||
        !RecordRun_t::Of(search.levels[levelNumber - 1].records).Contains(number)) {
        return Status_t::NotFound;
    }
    const Index_t& index = *search.index;
    const JapaneseLevel_t& level = search.levels[levelNumber - 1];
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, level.records, number);
    Address_t read;
    // The fields follow each other without padding, so the order of these reads is the layout,
    // with the second label ahead of the first. A read moved or left out would shift the fields
    // behind it.
    read.map_rnum = in.TakeBits(level.map_bits);
    read.lbl_ref2 = TakeOptional(in, level.has_label2 ? level.label_bits : 0);
    read.lbl_ref1 = TakeOptional(in, level.has_label1 ? level.label_bits : 0);
    read.link = in.TakeBits(level.link_bits);
    read.addr_val = in.TakeBits(level.value_bits);
    read.addr_type = TakeType(in, index, level.type_bits);
    // Without coordinates the two keep their unset value; a read of no bits would overwrite it.
    if (level.coordinate_bits != 0) {
        read.lat = in.TakeBits(level.coordinate_bits);
        read.lon = in.TakeBits(level.coordinate_bits);
    }
    read.code1 = in.TakeBits(level.code1_bits);
    read.code2 = in.TakeBits(level.code2_bits);
    read.poi_ofs = TakeOptional(in, level.poi_bits);
    // Stored relative to the table of points of interest, and made an offset into the file here.
    // gcNone is kept as it is, since the readers of the list test for it.
    read.poi_ofs += read.poi_ofs != gcNone ? index.japan_pois.ofs : 0;
    return in.Deliver(read, address);
}

// Tells whether an address may be a result. One that is no housing area passes; a housing area
// needs the filter switched on, and then either of its two codes in the list, or an empty list.
bool valid_ha_type(const Search_t& search, const Address_t& address) {
    const auto isListed = [&](std::uint8_t code) {
        return std::ranges::count(search.ha_types, code) != 0;
    };
    return (address.addr_type & japan_addr_flag::gcHousingArea) == 0 ||
           (search.ha_fltr &&
            (search.ha_types.empty() || isListed(address.code1) || isListed(address.code2)));
}

// Moves `number` by `step` within the range until a record passes the test.
template <typename Test>
Status_t MoveUntil(const Search_t& search, int step, Test passes, std::uint32_t& number) {
    // Starts at the neighbour, not at `number` itself, which changes only on success; at the end
    // of the range a caller's position therefore stays. A step of -1 works by unsigned wrapping: 3
    // becomes 2.
    for (std::uint32_t other = number + step; search.range.Contains(other); other += step) {
        Address_t address;
        UNT_TRY(ReadAddress(search, other, search.lvl, address));
        if (passes(address)) {
            number = other;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// Replaces a housing area that is hit by the record to show for it. Other addresses stay, and so
// do all when the filter is off.
Status_t filter_ha(const Search_t& search, std::uint32_t& number) {
    Address_t address;
    UNT_TRY(ReadAddress(search, number, search.lvl, address));
    if (search.no_ha_fltr || (address.addr_type & japan_addr_flag::gcHousingArea) == 0) {
        return Status_t::Ok;
    }
    if (valid_ha_type(search, address)) {
        // An accepted area gives way to the record it links to, unless that lies outside the
        // searched range; then the area itself is the result.
        number = search.range.Contains(address.link) ? address.link : number;
        return Status_t::Ok;
    }
    // Bound by reference, to spare a copy of the search with its vectors. It must not outlive this
    // call.
    const auto isAccepted = std::bind_front(valid_ha_type, std::cref(search));
    // Looks ahead first, then back from the same place, as a fruitless move leaves `number` alone.
    // Only NotFound turns the search round; a failed read is returned. The neighbour found is
    // taken as it is, without following its link.
    const Status_t status = MoveUntil(search, 1, isAccepted, number);
    return status == Status_t::NotFound ? MoveUntil(search, -1, isAccepted, number) : status;
}

// Asked by next and previous but not by the nearest search, which can land on a record that they
// would pass over.
bool IsListed(const Address_t& address) {
    return (address.addr_type & japan_addr_flag::gcSkipped) == 0;
}

// Takes the digits off the front of a text, and gives them as ASCII without leading zeros. In UTF-8
// the digits of full width count too. Nothing when the text begins otherwise.
std::optional<std::string> TakeNumber(std::string_view& text, std::uint16_t codePage) {
    constexpr std::uint32_t cWideZero = 0xFF10;
    // Nothing and an empty text differ: "0" gives an empty text, as a number was there, while "A"
    // gives nothing. "007" gives "7".
    std::optional<std::string> number;
    while (!text.empty()) {
        std::uint32_t character = static_cast<std::uint8_t>(text.front());
        std::uint8_t size = 1;
        if (codePage == gcCodePageUtf8 &&
            mdb_chr_get_unicode_val(text, character, size) != Status_t::Ok) {
            break;
        }
        // Unsigned, so a character below the zero wraps to a huge value and fails the one test for
        // digits. 0xFF17 gives 7 just as '7' does.
        const std::uint32_t digit = character - (character >= cWideZero ? cWideZero : '0');
        if (digit > 9) {
            break;
        }
        number = number.value_or("");
        number->append(digit != 0 || !number->empty() ? 1 : 0, static_cast<char>('0' + digit));
        // Moves on only past an accepted digit, so the text is left at the first character that is
        // none. A wide digit takes three bytes in UTF-8.
        text.remove_prefix(size);
    }
    return number;
}

Status_t TakeWeights(const MDB_srt_wa_tag_type& srt, std::string_view& text,
                     std::array<std::uint16_t, SortCharacter_t::cMaxElements>& weights) {
    SortCharacter_t character;
    UNT_TRY(move_next_char(srt, text, character, 0));
    // The rest stays zero, so characters with different counts of weights can be compared as whole
    // arrays.
    weights = {};
    std::copy_n(character.weights.begin(), character.weight_count, weights.begin());
    text.remove_prefix(character.size);
    return Status_t::Ok;
}

// The width of the count that begins a list. Reading an entry needs it too, to step over the
// count.
unsigned PoiCountBits(const Index_t& index) {
    return Bits(index.japan_levels.flags, 3, 6);
}

Status_t ReadLanguage(const Index_t& index, std::uint32_t number, JapaneseLanguage_t& language) {
    const std::uint32_t size = index.japan_langs.rec_sz;
    RecordReader_t in(index.mdr_file, index.japan_langs, number);
    language.code = in.Take(4);
    language.value_a = in.TakeIf(size >= 8, 4);
    language.value_b = in.TakeIf(size >= 12, 4);
    return in.Status();
}

}  // namespace

Status_t MDB_mdr_init_japan_addr_sws(Index_t& index, Search_t& search) {
    search = {};
    // Only a pointer is kept, so the index must outlive the search.
    search.index = &index;
    search.code_page = index.srt_wa.code_page;
    for (std::uint32_t number = 1; number <= std::min(index.japan_levels.cnt, cMostLevels);
         ++number) {
        UNT_TRY(ReadLevel(index, number, search.levels.emplace_back()));
    }
    return search.levels.empty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t MDB_mdr_find_nrst_japan_addr(Search_t& search) {
    if (!search.index) {
        return Status_t::Failure;
    }
    const MDB_srt_wa_tag_type& srt = search.index->srt_wa;
    const std::uint32_t sorting = Bits(search.index->japan_levels.flags, 0, 3);
    // Natural order needs the weights of an open sort table for whatever is not a digit, so it is
    // refused without one.
    if (sorting != Collated && (sorting != Natural || !srt.IsOpen())) {
        return Status_t::Failure;
    }
    std::string name;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(get_japan_addr_lbl(search, number, name));
        if (sorting == Natural) {
            return japan_addr_compare_natural(srt, search.key, name, order);
        }
        // Compares no more elements than the key has, so that a name which goes on after the key
        // still matches.
        order =
            mdb_chr_strncmp_lvls(srt, search.key, name, MDB_chr_coll_elem_cnt(srt, search.key), 0);
        return Status_t::Ok;
    };
    RecordRun_t matches;
    UNT_TRY(search.range.IsEmpty() ? Status_t::NotFound : FindRun(search.range, compare, matches));
    // Without a match the run is empty and begins where the key would stand. Behind the last
    // record that is one too far: in a range of 1 to 5, 6 becomes 5.
    std::uint32_t number = std::min(matches.first, search.range.Last());
    UNT_TRY(filter_ha(search, number));
    // Set after the last step that can fail, so an error keeps the former result. The count is
    // that of the names that match, taken before the filter.
    search.cur = number;
    search.mtch_cnt = matches.count;
    return Status_t::Ok;
}

Status_t MDB_mdr_find_nxt_japan_addr(Search_t& search) {
    return MoveUntil(search, 1, IsListed, search.cur);
}

Status_t MDB_mdr_find_prev_japan_addr(Search_t& search) {
    return MoveUntil(search, -1, IsListed, search.cur);
}

// The coordinates have the bits of their map's most detailed level.
Status_t MDB_mdr_get_japan_addr_rec(const Search_t& search, std::uint32_t number,
                                    std::uint32_t level, Address_t& address) {
    UNT_TRY(ReadAddress(search, number, level, address));
    // Indexing relies on ReadAddress having turned down level 0 and levels beyond the last.
    if (search.levels[level - 1].coordinate_bits == 0) {
        return Status_t::Ok;
    }
    return WithMap(*search.index, address.map_rnum, [&](const MDB_work_area_type& tile) {
        const unsigned bits = tile.lvl_bits[tile.min_lvl];
        // A shift by 32 or more is undefined, which 0 bits would ask for, and more than 32 bits
        // would make it negative.
        if (bits == 0 || bits > 32) {
            return Status_t::Failure;
        }
        // Aligns the value to the top of the word, which also puts its sign in place: 24 bits move
        // up by 8.
        address.lat <<= 32 - bits;
        address.lon <<= 32 - bits;
        return Status_t::Ok;
    });
}

Status_t get_japan_addr_lbl(const Search_t& search, std::uint32_t number, std::string& name) {
    Address_t address;
    UNT_TRY(ReadAddress(search, number, search.lvl, address));
    // Prefers the second label, by which the table is sorted; the search depends on comparing the
    // names in that order.
    const std::uint32_t label = address.lbl_ref2 != gcNone ? address.lbl_ref2 : address.lbl_ref1;
    return ReadName(*search.index, MDB_mdr_qmap_lbl_info_type{address.map_rnum, label}, name);
}

// A list has its count less one, and the entries. The flags of the levels' table hold both widths.
Status_t MDB_mdr_get_japan_addr_to_poi_count(const Search_t& search, std::uint32_t poiOffset,
                                             std::uint32_t& count) {
    count = 0;
    if (poiOffset == gcNone || !search.index) {
        return Status_t::Failure;
    }
    const unsigned width = PoiCountBits(*search.index);
    if (width == 0) {
        return Status_t::NotFound;
    }
    RecordReader_t in(search.index->mdr_file, poiOffset, 0, width);
    // A stored 1 means two entries, so a list cannot be empty.
    return in.Deliver(in.TakeBits(width) + 1, count);
}

Status_t MDB_mdr_get_japan_addr_to_poi_id(const Search_t& search, std::uint32_t poiOffset,
                                          std::uint32_t number, std::uint32_t& feature) {
    std::uint32_t count = 0;
    UNT_TRY(MDB_mdr_get_japan_addr_to_poi_count(search, poiOffset, count));
    const Index_t& index = *search.index;
    const unsigned width = Bits(index.japan_levels.flags, 9, 6);
    // Number 0 wraps and is NotFound like one beyond the count.
    if (width == 0 || number - 1 >= count) {
        return Status_t::NotFound;
    }
    // The offset is in bits: with a count of 4 bits and entries of 20, the second entry begins at
    // bit 24.
    RecordReader_t in(index.mdr_file, poiOffset,
                      PoiCountBits(index) + std::uint64_t{number - 1} * width, width);
    return in.Deliver(FeatureRefOfWideKey(in.TakeBits(width)), feature);
}

Status_t MDB_mdr_init_japan_addr_multi_language(const Index_t& index, std::uint8_t code,
                                                JapaneseLanguage_t& language) {
    const Table_t& table = index.japan_langs;
    if (table.cnt == 0) {
        return Status_t::NotFound;
    }
    language = {};
    // Goes backwards, so of several records with the code the last one wins.
    for (std::uint32_t number = table.cnt; number >= 1; --number) {
        UNT_TRY(ReadLanguage(index, number, language));
        if (language.code == code) {
            break;
        }
    }
    // A record whose `value_b` is 0 counts as missing. The default's number is stored from 0,
    // beside the top bit that TakeType asks for.
    return language.code == code && language.value_b != 0
               ? Status_t::Ok
               : ReadLanguage(index, Bits(table.flags, 0, 31) + 1, language);
}

Status_t japan_addr_compare_natural(const MDB_srt_wa_tag_type& srt, std::string_view key,
                                    std::string_view name, int& order) {
    // Ends at the first difference or with the key. A key used up without a difference is a
    // beginning of the name and leaves 0.
    for (order = 0; order == 0 && !key.empty();) {
        if (name.empty()) {
            order = 1;
            break;
        }
        const auto keyNumber = TakeNumber(key, srt.code_page);
        const auto nameNumber = TakeNumber(name, srt.code_page);
        if (keyNumber && nameNumber) {
            // Without leading zeros the longer number is the greater, so "10" follows "7" and no
            // length can overflow. Numbers match only as a whole: "1" sorts before "10" and is no
            // beginning of it.
            order = OrderOf(std::pair(keyNumber->size(), *keyNumber),
                            std::pair(nameNumber->size(), *nameNumber));
        } else if (keyNumber || nameNumber) {
            order = keyNumber ? -1 : 1;
        } else {
            std::array<std::uint16_t, SortCharacter_t::cMaxElements> keyWeights, nameWeights;
            UNT_TRY(TakeWeights(srt, key, keyWeights));
            UNT_TRY(TakeWeights(srt, name, nameWeights));
            order = OrderOf(keyWeights, nameWeights);
        }
    }
    return Status_t::Ok;
}

}  // namespace unt
