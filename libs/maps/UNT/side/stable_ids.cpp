/*
 * Looks up which stable ids cover an adjacency or a line, reading bit-packed records from a G2S
 * file. An adjacency goes through one perfect hash to its node block and through the block's own
 * hash to a list; a line goes from its map to a region and by its index to a list. What is found
 * on the way lands at the front of a cache, where the next step takes it. When the open file lacks
 * the node block or the map, the provider opens another into the same work area and that step is
 * repeated.
 */
#include "UNT/side/stable_ids.h"

#include <algorithm>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/feature_ref.h"
#include "UNT/core/subfile.h"

namespace unt {
namespace {

using Reader_t = mdb_fbitbuf_tag_type;

constexpr std::size_t cHeaderSize = 109;
constexpr std::size_t cNodeBlockHeaderSize = 28;
constexpr std::size_t cDirectorySize = 20;
constexpr std::size_t cRegionHeaderSize = 30;
constexpr std::size_t cCacheSize = 32;
constexpr unsigned cShareBits = 16;
constexpr std::uint16_t cWholeStretch = 0xFFFF;

// Of up to 64 bits. `value` keeps as many of the low ones as it has.
template <typename Number>
Status_t Fetch(Reader_t& in, Number& value, std::uint32_t width) {
    const unsigned lowWidth = std::min(width, gcMaxFieldBits);
    std::uint32_t low = 0, high = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, low, lowWidth));
    UNT_TRY(mdb_fbitbuf_fetch(in, high, width - lowWidth));
    value = static_cast<Number>(std::uint64_t{high} << gcMaxFieldBits | low);
    return Status_t::Ok;
}

Status_t StartAtBit(const File_t& file, FilePos_t base, std::uint64_t bit, Reader_t& in) {
    return mdb_fbitbuf_init(file, base + bit / 8, bit % 8, in);
}

// Tables are packed: their records take any number of bits.
Status_t StartAtRecord(const File_t& file, FilePos_t table, std::uint32_t index,
                       std::uint32_t recordBits, Reader_t& in) {
    // The product is made in 64 bits, as it can pass 2^32. Record 5 of 13 bits begins at bit 65,
    // which StartAtBit turns into byte 8 and bit 1.
    return StartAtBit(file, table, std::uint64_t{index} * recordBits, in);
}

std::uint64_t U64Of(std::uint32_t low, std::uint32_t high) {
    return std::uint64_t{high} << 32 | low;
}

// The bytes of a hash key: some zeros, then the numbers.
template <std::size_t zeros = 0, typename... Words>
auto KeyOf(Words... words) {
    // Each number goes in with its lowest byte first, whatever the machine's own order: 0x01020304
    // becomes 04 03 02 01.
    std::array<std::uint8_t, zeros + 4 * sizeof...(words)> key{};
    std::size_t at = zeros;
    for (const std::uint32_t word : {words...}) {
        for (unsigned byte = 0; byte < 4; ++byte) {
            key[at++] = Bits(word, 8 * byte, 8);
        }
    }
    return key;
}

// Brings the entry to the front, and reads it first when it is not there.
template <typename Entry, typename Matches, typename Read>
Status_t UseCached(std::vector<Entry>& cache, Matches matches, Read read) {
    if (const auto hit = std::ranges::find_if(cache, matches); hit != cache.end()) {
        std::rotate(cache.begin(), hit, hit + 1);
        return Status_t::Ok;
    }
    // Read into a local, so that a failed read leaves no half-filled entry in the cache and pushes
    // none out.
    Entry entry;
    UNT_TRY(read(entry));
    // Makes room for one by dropping the entry unused for longest. The insertion moves the others,
    // so a reference into the cache holds only until the next look-up.
    cache.resize(std::min(cache.size(), cCacheSize - 1));
    cache.insert(cache.begin(), std::move(entry));
    return Status_t::Ok;
}

auto IsFor(std::uint32_t mapId, std::uint32_t number) {
    // The file is not compared: an entry read from an earlier file still answers after another was
    // opened, through the File_t it keeps.
    return [=](const G2sLists_t& lists) { return lists.map_id == mapId && lists.number == number; };
}

// Tries the open file, and then each that the provider opens.
template <typename Attempt>
Status_t InAnyFile(MDB_g2s_wa_type& wa, const G2sProvider_t& provider, Attempt attempt) {
    // Only NotFound leads on to another file; a Failure ends the search at once. The provider has
    // to answer something other than Ok in the end, or a missing entry would keep the loop
    // running.
    for (auto request = G2sRequest_t::First;; request = G2sRequest_t::Retry) {
        const Status_t status = wa.file ? attempt() : Status_t::NotFound;
        if (status != Status_t::NotFound || provider.provide == nullptr) {
            return status;
        }
        UNT_TRY(provider.provide(wa, request, provider.data));
    }
}

// The headers of a node block and of a region begin alike: bits 0-5 and 6-10 are the widths of an
// SSID and a share, less 1, and bits 11-16 that of the extra field. They also end alike: the base
// of the SSIDs (u64), that of the extra values (24 bits), and their width (5 bits).
Status_t TakeCoding(Bytes_t header, G2sLists_t& lists) {
    const std::uint32_t widths = U32At(header, 0);
    const Bytes_t tail = header.last(12);
    lists.ssid_bits = Bits(widths, 0, 6) + 1;
    lists.share_bits = Bits(widths, 6, 5) + 1;
    // Not stored less 1 like the two widths before it, since 0 stands for no such field.
    lists.extra_bits = Bits(widths, 11, 6);
    lists.ssid_base = U64Of(U32At(tail, 0), U32At(tail, 4));
    lists.extra_base = U24At(tail, 8);
    lists.extra_val_bits = Bits(tail[11], 0, 5);
    return lists.extra_val_bits <= lists.extra_bits ? Status_t::Ok : Status_t::Failure;
}

// A record holds the map, by which a wrong candidate is known, and the place of the header.
Status_t LocateNodeBlock(const G2sFile_t& g2s, const G2sNodeBlock_t& block, FilePos_t& pos) {
    std::uint32_t index = 0, storedMap = 0;
    Reader_t in;
    UNT_TRY(MDB_mph_get_index(g2s.nb_mph, KeyOf(block.map_id, block.number), index));
    UNT_TRY(StartAtRecord(g2s.file, g2s.nb_tbl_ofs, index, g2s.nb_rec_bits, in));
    UNT_TRY(Fetch(in, storedMap, g2s.map_id_bits));
    // Map ids are stored less the file's base: with a base of 1000, a stored 5 is map 1005. On a
    // mismatch, NotFound sends InAnyFile on to the next file.
    return storedMap + g2s.map_id_base == block.map_id ? Fetch(in, pos, g2s.nb_pos_bits)
                                                       : Status_t::NotFound;
}

//     0  u32      bits 17-24 and 25-29: widths of a record and of its list's place, less 1
//     4  3 × u32  from here to the hash table, the records and the lists
Status_t open_wa_for_map_id_node_block_id(const G2sFile_t& g2s, G2sNodeBlock_t& block) {
    FilePos_t pos = 0;
    UNT_TRY(LocateNodeBlock(g2s, block, pos));
    std::array<std::uint8_t, cNodeBlockHeaderSize> header{};
    // A shorter header leaves the rest of the array zero. With 16 bytes the whole tail is missing,
    // which gives an SSID base of 0 and no extra values.
    UNT_TRY(
        mdb_fread(g2s.file, pos,
                  std::span(header).first(std::min<std::size_t>(g2s.nb_hdr_sz, header.size()))));
    UNT_TRY(TakeCoding(header, block));
    block.file = g2s.file;
    block.rec_bits = Bits(U32At(header, 0), 17, 8) + 1;
    block.pos_bits = Bits(U32At(header, 0), 25, 5) + 1;
    block.rec_tbl_pos = pos + U32At(header, 8);
    block.list_pos = pos + U32At(header, 12);
    return MDB_mph_open_wa(g2s.file, pos + U32At(header, 4), g2s.mph_version, g2s.mph_hdr_len,
                           block.adj_mph);
}

Status_t ReadMap(const G2sFile_t& g2s, G2sMap_t& map) {
    MDB_mph_wa_type mph;
    std::uint32_t index = 0;
    Reader_t in;
    UNT_TRY(MDB_mph_open_wa(g2s.file, g2s.map_mph_ofs, g2s.mph_version, g2s.mph_hdr_len, mph));
    UNT_TRY(MDB_mph_get_index(mph, KeyOf(map.map_id), index));
    UNT_TRY(StartAtRecord(g2s.file, g2s.map_tbl_ofs, index, g2s.map_rec_bits, in));
    map.file = g2s.file;
    return Fetch(in, map.directory_pos, g2s.map_pos_bits);
}

// The directory is four u32: the first region, the width of a place, that of a record, and where
// the records lie.
Status_t LocateRegion(const G2sMap_t& map, std::uint32_t region, FilePos_t& pos) {
    std::array<std::uint8_t, cDirectorySize> directory{};
    UNT_TRY(mdb_fread(map.file, map.directory_pos, directory));
    const std::uint32_t first = U32At(directory, 0);
    // Regions before the first have no record, and the difference below would wrap round. With 4
    // as the first, region 7 has record 3.
    if (region < first) {
        return Status_t::NotFound;
    }
    Reader_t in;
    UNT_TRY(StartAtRecord(map.file, U32At(directory, 12), region - first, U32At(directory, 8), in));
    // Both widths in the directory are used as stored, not less 1 as in the other headers.
    return Fetch(in, pos, U32At(directory, 4));
}

//     0  u32  from bit 17, five bits each: widths of a list's place, a record and a length, less 1
//     4  u32  the first line        8  u32  from here to the records      14  u32  and to the lists
Status_t ReadRegion(const G2sMap_t& map, G2sRegion_t& region) {
    FilePos_t pos = 0;
    UNT_TRY(LocateRegion(map, region.number, pos));
    std::array<std::uint8_t, cRegionHeaderSize> header{};
    UNT_TRY(mdb_fread(map.file, pos, header));
    region.file = map.file;
    region.pos_bits = Bits(U32At(header, 0), 17, 5) + 1;
    region.rec_bits = Bits(U32At(header, 0), 22, 5) + 1;
    region.len_bits = Bits(U32At(header, 0), 27, 5) + 1;
    region.first_line = U32At(header, 4);
    region.rec_tbl_pos = pos + U32At(header, 8);
    region.list_pos = pos + U32At(header, 14);
    return TakeCoding(header, region);
}

Status_t StartAtList(const G2sLists_t& lists, std::uint32_t record, Reader_t& in) {
    std::uint32_t bit = 0;
    UNT_TRY(StartAtRecord(lists.file, lists.rec_tbl_pos, record, lists.rec_bits, in));
    UNT_TRY(Fetch(in, bit, lists.pos_bits));
    // The place is a number of bits, so a list can begin inside a byte: 100 means byte 12, bit 4
    // after `list_pos`.
    return StartAtBit(lists.file, lists.list_pos, bit, in);
}

// An entry begins with its SSID, the extra field, its direction, and whether it is the last.
Status_t AppendEntry(Reader_t& in, const G2sLists_t& lists, SsidList_t& list, bool& isLast) {
    // Checked before anything is fetched, as the arrays have 50 places: a 51st entry is a Failure
    // rather than a write past their end.
    if (list.count == gcMaxSsids) {
        return Status_t::Failure;
    }
    std::uint64_t ssid = 0;
    std::uint32_t extra = 0;
    bool direction = false;
    UNT_TRY(Fetch(in, ssid, lists.ssid_bits));
    UNT_TRY(Fetch(in, extra, lists.extra_bits));
    UNT_TRY(Fetch(in, direction, 1));
    UNT_TRY(Fetch(in, isLast, 1));
    // Bit 63 of the sum is replaced by the direction. A stored 0x25 with a base of 0x1000 becomes
    // 0x1025, or 0x8000000000001025 with the direction set.
    list.ssids[list.count] =
        ((ssid + lists.ssid_base) & ~gcSsidDirection) | (direction ? gcSsidDirection : 0);
    // The count goes up here, so both ReadList functions find the new entry at `count - 1`. With 4
    // value bits and a base of 100, a field of 0x35 gives 105.
    list.extras[list.count++] =
        lists.extra_val_bits > 0 ? Bits(extra, 0, lists.extra_val_bits) + lists.extra_base : gcNone;
    return Status_t::Ok;
}

Status_t FetchScaled(Reader_t& in, std::uint16_t& share, unsigned width) {
    // Brings the stored number to 16 bits: of 8 bits, 0x80 becomes 0x8000. Widths go up to 32, so
    // the shifted number needs more than 32 bits.
    std::uint64_t stored = 0;
    UNT_TRY(Fetch(in, stored, width));
    share = static_cast<std::uint16_t>(stored << cShareBits >> width);
    return Status_t::Ok;
}

// The last entry has what the others leave of the stretch.
Status_t ReadList(Reader_t& in, const G2sNodeBlock_t& block, MDB_adjacency_ssids_type& list) {
    list.count = 0;
    std::uint16_t rest = cWholeStretch;
    for (bool isLast = false; !isLast;) {
        UNT_TRY(AppendEntry(in, block, list, isLast));
        // `share` refers to the place in the list, which keeps the rest unless a stored share
        // replaces it. After 0x4000 and 0x8000 the last entry gets 0x3FFF.
        std::uint16_t& share = list.shares[list.count - 1] = rest;
        if (!isLast) {
            UNT_TRY(FetchScaled(in, share, block.share_bits));
            rest -= share;
        }
    }
    return Status_t::Ok;
}

Status_t ReadList(Reader_t& in, const G2sRegion_t& region, LineSsids_t& list) {
    // Unlike the other ReadList, this one does not set the count to 0; MDB_g2s_get_ssids_for_line
    // does so beforehand for both lists.
    for (bool isLast = false; !isLast;) {
        UNT_TRY(AppendEntry(in, region, list, isLast));
        const std::size_t i = list.count - 1;
        list.start[i] = list.len[i] = cWholeStretch;
        if (!isLast) {
            // The start is kept as stored, while the length is scaled to 16 bits. For the last
            // entry the file has neither.
            UNT_TRY(Fetch(in, list.start[i], region.share_bits));
            UNT_TRY(FetchScaled(in, list.len[i], region.len_bits));
        }
    }
    // Has to be fetched even if nobody wants it, because the flag for a second list comes right
    // behind it.
    return Fetch(in, list.end, region.share_bits);
}

void InvertDirections(SsidList_t& list) {
    for (std::uint64_t& ssid : std::span(list.ssids).first(list.count)) {
        ssid ^= gcSsidDirection;
    }
}

void TurnRound(MDB_adjacency_ssids_type& list) {
    // Seen the other way, the last segment comes first. The three arrays are reversed alike to
    // keep each entry together, and just up to the count, or unused places would come to the
    // front.
    std::ranges::reverse(std::span(list.ssids).first(list.count));
    std::ranges::reverse(std::span(list.shares).first(list.count));
    std::ranges::reverse(std::span(list.extras).first(list.count));
    InvertDirections(list);
}

//     21  u64, u32, u8, u8  kept             53  u32  node-block records     77  u32  map ids
//     35  u32  widths, each less 1           61  u32  base of the map ids    85  u32  their count
//     39  u16  size of a node block's header 65  u32  part numbers           89  u32  more widths
//     41  2 × u16  hash header, version      73  u16  size of one            93  u32  map hash
//     45  u32  node-block hash               75  u16  their count           101  u32  map records
void TakeHeader(const Header_t& header, G2sFile_t& g2s) {
    g2s.g2s_id = U64Of(header.U32(21), header.U32(25));
    g2s.g2s_w29 = header.U32(29);
    g2s.g2s_b33 = header.U8(33);
    g2s.g2s_b34 = header.U8(34);
    g2s.nb_rec_bits = Bits(header.U32(35), 0, 8) + 1;
    g2s.map_id_bits = Bits(header.U32(35), 8, 5) + 1;
    g2s.nb_pos_bits = Bits(header.U32(35), 13, 6) + 1;
    g2s.map_info_bits = Bits(header.U32(35), 19, 6) + 1;
    g2s.nb_hdr_sz = header.U16(39);
    g2s.mph_hdr_len = header.U16(41);
    g2s.mph_version = header.U16(43);
    g2s.nb_tbl_ofs = header.U32(53);
    g2s.map_id_base = header.U32(61);
    g2s.htf_tbl_ofs = header.U32(65);
    g2s.htf_rec_sz = header.U16(73);
    g2s.htf_cnt = header.U16(75);
    g2s.map_info_ofs = header.U32(77);
    g2s.map_cnt = header.U32(85);
    g2s.map_rec_bits = Bits(header.U32(89), 0, 8) + 1;
    g2s.map_pos_bits = Bits(header.U32(89), 8, 6) + 1;
    g2s.map_mph_ofs = header.U32(93);
    g2s.map_tbl_ofs = header.U32(101);
}

}  // namespace

Status_t MDB_g2s_open_wa(const File_t& file, MDB_g2s_wa_type& wa) {
    Header_t header;
    UNT_TRY(header.Read(file, 0, cHeaderSize));
    if (!header.HasSignature("G2S") || header.Version() != 1) {
        return Status_t::Failure;
    }
    // Put together apart from `wa` and moved in after the last step that can fail. The move
    // reaches just the G2sFile_t part, so the caches stay.
    G2sFile_t g2s;
    g2s.file = file;
    TakeHeader(header, g2s);
    UNT_TRY(MDB_mph_open_wa(file, header.U32(45), g2s.mph_version, g2s.mph_hdr_len, g2s.nb_mph));
    static_cast<G2sFile_t&>(wa) = std::move(g2s);
    return Status_t::Ok;
}

Status_t MDB_g2s_find_wa_for_map_node_block(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                            std::uint32_t mapId, std::uint32_t nodeBlock) {
    return UseCached(wa.nb_cache, IsFor(mapId, nodeBlock), [&](G2sNodeBlock_t& block) {
        // Set before the read, which makes its hash key from them; IsFor later finds the cached
        // entry by them.
        block.map_id = mapId;
        block.number = nodeBlock;
        return InAnyFile(wa, provider, [&] { return open_wa_for_map_id_node_block_id(wa, block); });
    });
}

Status_t MDB_g2s_find_wa_for_map_region(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                        std::uint32_t mapId, std::uint16_t region) {
    if (region == 0) {
        return Status_t::NotFound;
    }
    const auto isMap = [&](const G2sMap_t& map) { return map.map_id == mapId; };
    const auto readMap = [&](G2sMap_t& map) {
        map.map_id = mapId;
        return InAnyFile(wa, provider, [&] { return ReadMap(wa, map); });
    };
    // The map has to come first, because ReadRegion takes it from the front of its cache. The
    // region is read from that map's file, even if another is open by now, and the provider is not
    // asked for it.
    UNT_TRY(UseCached(wa.map_cache, isMap, readMap));
    return UseCached(wa.rgn_cache, IsFor(mapId, region), [&](G2sRegion_t& entry) {
        entry.map_id = mapId;
        entry.number = region;
        return ReadRegion(wa.map_cache.front(), entry);
    });
}

Status_t MDB_g2s_get_ssids_for_adjacency(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                         std::uint32_t mapId, std::uint32_t linkId,
                                         bool linkDirection, bool wantedDirection,
                                         std::uint32_t node, std::uint32_t neighbour,
                                         std::uint32_t nodeBlock,
                                         MDB_adjacency_ssids_type& result) {
    result.count = 0;
    if (mapId == 0 || nodeBlock == gcNone) {
        return Status_t::NotFound;
    }
    // Comes before the check of the link, so a call without a link still loads the node block, and
    // opens another file if that is needed.
    UNT_TRY(MDB_g2s_find_wa_for_map_node_block(wa, provider, mapId, nodeBlock));
    if (linkId == gcNone || node == gcNone || neighbour == gcNone) {
        return Status_t::NotFound;
    }
    const G2sNodeBlock_t& block = wa.nb_cache.front();
    // The key names the link's ends in the order in which the link runs, so both directions lead
    // to the same record: a link from 7 to 9 gives 7, 9 from either node.
    const auto key = linkDirection ? KeyOf<1>(mapId, linkId, node, neighbour)
                                   : KeyOf<1>(mapId, linkId, neighbour, node);
    std::uint32_t index = 0;
    Reader_t in;
    UNT_TRY(MDB_mph_get_index(block.adj_mph, key, index));
    UNT_TRY(StartAtList(block, index, in));
    UNT_TRY(ReadList(in, block, result));
    if (linkDirection == wantedDirection) {
        return Status_t::Ok;
    }
    bool hasSecondList = false;
    // The flag lies right behind the first list, so that list must be read to its end even when
    // the second replaces it.
    UNT_TRY(Fetch(in, hasSecondList, 1));
    if (hasSecondList) {
        return ReadList(in, block, result);
    }
    TurnRound(result);
    return Status_t::Ok;
}

Status_t MDB_g2s_get_ssids_for_line(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                    std::uint32_t mapId, std::uint32_t featureRef,
                                    bool oneDirection, MDB_line_ssids_type& result) {
    result.along.count = result.against.count = 0;
    if (mapId == 0 || featureRef == gcNone || !IsRoadRef(featureRef)) {
        return Status_t::NotFound;
    }
    UNT_TRY(MDB_g2s_find_wa_for_map_region(wa, provider, mapId, RefRegion(featureRef)));
    const G2sRegion_t& region = wa.rgn_cache.front();
    if (RefIndex(featureRef) < region.first_line) {
        return Status_t::NotFound;
    }
    Reader_t in;
    UNT_TRY(StartAtList(region, RefIndex(featureRef) - region.first_line, in));
    UNT_TRY(ReadList(in, region, result.along));
    if (oneDirection) {
        return Status_t::Ok;
    }
    bool hasSecondList = false;
    UNT_TRY(Fetch(in, hasSecondList, 1));
    if (hasSecondList) {
        return ReadList(in, region, result.against);
    }
    // Entry i of both lists is then the same segment. Starts, lengths and the end are copied as
    // they are, whereas TurnRound reverses an adjacency's list.
    result.against = result.along;
    InvertDirections(result.against);
    return Status_t::Ok;
}

Status_t MDB_g2s_htf_part_number_get_first(const MDB_g2s_wa_type& wa, HtfPartNumber_t& text,
                                           std::uint16_t& cursor) {
    cursor = 0;
    return MDB_g2s_htf_part_number_get_next(wa, text, cursor);
}

Status_t MDB_g2s_htf_part_number_get_next(const MDB_g2s_wa_type& wa, HtfPartNumber_t& text,
                                          std::uint16_t& cursor) {
    std::array<std::uint8_t, sizeof text - 1> stored{};
    // A record size of 0 means there is no such table, and 1 to 11 bytes can't hold the 12
    // characters. Of longer records the first 12 bytes are read.
    if (wa.htf_rec_sz < stored.size()) {
        return wa.htf_rec_sz == 0 ? Status_t::NotFound : Status_t::Failure;
    }
    if (cursor >= wa.htf_cnt) {
        return Status_t::NotFound;
    }
    UNT_TRY(mdb_fread(wa.file, wa.htf_tbl_ofs + FilePos_t{cursor} * wa.htf_rec_sz, stored));
    *std::ranges::copy(stored, text.begin()).out = '\0';
    // Moved on after a good read, so a failed one can be tried again with the same cursor.
    ++cursor;
    return Status_t::Ok;
}

Status_t MDB_g2s_map_info_get_first(const MDB_g2s_wa_type& wa, std::uint32_t& mapId,
                                    std::uint32_t& cursor) {
    cursor = 0;
    return MDB_g2s_map_info_get_next(wa, mapId, cursor);
}

Status_t MDB_g2s_map_info_get_next(const MDB_g2s_wa_type& wa, std::uint32_t& mapId,
                                   std::uint32_t& cursor) {
    if (cursor >= wa.map_cnt) {
        return Status_t::NotFound;
    }
    // The map id is the first field of a record, which therefore can't be narrower than the id.
    if (wa.map_info_bits < wa.map_id_bits) {
        return Status_t::Failure;
    }
    Reader_t in;
    UNT_TRY(StartAtRecord(wa.file, wa.map_info_ofs, cursor, wa.map_info_bits, in));
    UNT_TRY(Fetch(in, mapId, wa.map_id_bits));
    mapId += wa.map_id_base;
    ++cursor;
    return Status_t::Ok;
}

}  // namespace unt
