/*
 * Packs the levels of Japanese addresses for the kept maps, and the directory that describes them.
 * The constructor marks the kept addresses of every level before anything is written, because
 * links and child counts depend on what stays in other levels. Each address is then read once for
 * the fields that decide its new values, and a kept one a second time to replace those fields and
 * copy the rest.
 */
#include "UNT/index/special/japanese_addresses.h"

#include <ranges>

#include "MIC/MDR/special/special.h"

namespace mdr {
namespace {

struct Level_t : unt::JapaneseLevel_t {
    KeptRecords_t kept = {};

    // Each label that is present has the same width, so this is zero, one or two times label_bits.
    unsigned LabelBits() const { return label_bits * (has_label1 + has_label2); }
};

// The fields of an address that are written anew.
struct Address_t {
    std::uint32_t map = 0;
    std::uint32_t link = 0;
    std::uint32_t children = 0;
    std::uint32_t type = 0;
    bool links_in_level = false;  // else to the first of its children

    std::uint32_t LevelBelow() const { return unt::MDB_prefecture_addr_get_next_level(type); }
};

class AddressPacker_t {
public:
    // The map field becomes just wide enough for the highest new number: 5 maps need 3 bits.
    AddressPacker_t(Trim_t& trim, const std::vector<unt::JapaneseLevel_t>& levels)
        : mTrim(trim), mMapBits(std::bit_width(trim.maps.size())) {
        for (const unt::JapaneseLevel_t& level : levels) {
            FindKept(mLevels.emplace_back(level));
        }
    }

    // The lowest level comes first, and behind them all the directory that tells of each.
    void Pack() {
        const std::uint32_t start = mTrim.out.Position();
        std::vector<unt::Table_t> packed;
        for (const Level_t& level : mLevels | std::views::reverse) {
            // Inserting at the front undoes the reversed order of writing, so packed[0] describes
            // level 1, as PackDirectory() expects.
            packed.insert(packed.begin(), pack_japan_addr_lvl(level));
        }
        // When no level wrote a byte, there is nothing for a directory to describe.
        if (mTrim.out.Position() != start) {
            PackDirectory(packed);
        }
    }

private:
    // An address stays when its map does. The map is the record's first field, so one read
    // decides. Counting here makes the level ready for questions about new numbers.
    void FindKept(Level_t& level) {
        level.kept = NoRecordsOf(mTrim.source, level.records);
        for (std::uint32_t number = 1; number <= level.records.cnt; ++number) {
            unt::RecordReader_t in = Record(level, number);
            const std::uint32_t map = in.TakeBits(level.map_bits);
            Check(in.Status());
            if (mTrim.maps.Find(map) != 0) {
                level.kept.Add(number);
            }
        }
        level.kept.Count();
    }

    unt::RecordReader_t Record(const Level_t& level, std::uint32_t number) const {
        return unt::RecordReader_t::Packed(mTrim.source.mdr_file, level.records, number);
    }

    unt::Table_t pack_japan_addr_lvl(const Level_t& level) {
        TableWriter_t table(mTrim.out);
        bool isFirstOfNameKept = true;
        for (std::uint32_t number = 1; number <= level.records.cnt; ++number) {
            // Dropped addresses are read too: one without the skip flag begins a name, and its
            // loss matters to the flagged ones behind it. If the first of three is dropped, both
            // others lose the flag.
            Address_t address = Read(level, number);
            const bool isKept = level.kept.contains(number);
            if ((address.type & unt::japan_addr_flag::gcSkipped) == 0) {
                isFirstOfNameKept = isKept;
            }
            if (isKept) {
                // Steps from one address to the next would pass over the name.
                address.type &= isFirstOfNameKept ? ~0u : ~unt::japan_addr_flag::gcSkipped;
                Write(level, number, address, table);
            }
        }
        // The record size of these packed tables counts bits, and only the map field changes its
        // width: 70 bits with a map field of 10 become 63 with one of 3.
        return table.Finish(level.records.rec_sz - level.map_bits + mMapBits, 0);
    }

    // Packed fields can only be reached in their order, so those not needed are taken and dropped.
    // Write() goes through the same order and has to match it.
    Address_t Read(const Level_t& level, std::uint32_t number) const {
        unt::RecordReader_t in = Record(level, number);
        Address_t address;
        address.map = in.TakeBits(level.map_bits);
        in.TakeBits(level.has_label2 ? level.label_bits : 0);
        in.TakeBits(level.has_label1 ? level.label_bits : 0);
        address.link = in.TakeBits(level.link_bits);
        address.children = in.TakeBits(level.value_bits);
        address.type = in.TakeBits(level.type_bits);
        in.TakeBits(level.coordinate_bits);
        in.TakeBits(level.coordinate_bits);
        const std::uint32_t code1 = in.TakeBits(level.code1_bits);
        const std::uint32_t code2 = in.TakeBits(level.code2_bits);
        // A nonzero code turns the link towards the address's own level. A link of 0 leads
        // nowhere, whatever the codes say.
        address.links_in_level = address.link != 0 && (code1 != 0 || code2 != 0);
        Check(in.Status());
        return address;
    }

    void Write(const Level_t& level, std::uint32_t number, const Address_t& address,
               TableWriter_t& table) const {
        unt::RecordReader_t in = Record(level, number);
        // Bits of the source record not yet dealt with. Each step lowers it, so that the last copy
        // takes exactly what remains behind the type.
        std::uint64_t left = level.records.rec_sz;
        const auto replace = [&](unsigned width, std::uint32_t value, unsigned newWidth) {
            in.TakeBits(width);
            table.Put(value, newWidth);
            left -= width;
        };
        replace(level.map_bits, mTrim.maps.Renumber(address.map), mMapBits);
        table.Copy(in, level.LabelBits());
        left -= level.LabelBits();
        // Dropping records does not raise the number of one that stays, nor a count of children,
        // so the old widths still suffice.
        replace(level.link_bits, NewLink(level, address), level.link_bits);
        replace(level.value_bits, CountKeptChildren(address), level.value_bits);
        replace(level.type_bits, address.type, level.type_bits);
        table.Copy(in, left);
    }

    std::uint32_t NewLink(const Level_t& level, const Address_t& address) const {
        if (!address.links_in_level && address.LevelBelow() == 0) {
            return 0;
        }
        if (mTrim.maps.AreAll()) {
            return address.link;
        }
        // A link to a dropped address of the same level becomes 0. A link to children moves on to
        // the first that stays: if it led to 4 and only 5 and 6 are left, it gets the new number
        // of 5.
        if (address.links_in_level) {
            return level.kept.find_old_rnum_idx(address.link);
        }
        return CountKeptChildren(address) != 0 ? Below(address).kept.FirstFrom(address.link) : 0;
    }

    std::uint32_t CountKeptChildren(const Address_t& address) const {
        if (address.LevelBelow() == 0) {
            return 0;
        }
        if (mTrim.maps.AreAll()) {
            return address.children;
        }
        const Level_t& below = Below(address);
        // The children are a run that begins at the link. With link 10 and 5 children, of which 11
        // and 13 stay behind 3 earlier kept records, FirstFrom(15) - FirstFrom(10) is 6 - 4 = 2.
        // The end is added in 64 bits and held to the table's end before it is narrowed.
        const std::uint64_t end = std::uint64_t{address.link} + address.children;
        const std::uint32_t tableEnd = below.records.cnt + 1;
        return below.kept.FirstFrom(std::min<std::uint64_t>(end, tableEnd)) -
               below.kept.FirstFrom(std::min(address.link, tableEnd));
    }

    // Levels count from 1, and 0 means that there is none, so callers rule out 0 before they ask.
    const Level_t& Below(const Address_t& address) const {
        if (address.LevelBelow() > mLevels.size()) {
            throw Assert_t(__FILE__, __LINE__, L"an address refers to a level that does not exist");
        }
        return mLevels[address.LevelBelow() - 1];
    }

    // An entry begins with the place and the size of the level's table, the size of its records and
    // the widths of their fields, that of the map in the lowest bits.
    void PackDirectory(const std::vector<unt::Table_t>& levels) {
        constexpr unsigned cWord = 32, cNewWords = 4, cMapWidthBits = 6;
        const unt::Table_t& source = mTrim.source.japan_levels;
        TableWriter_t table(mTrim.out);
        for (std::uint32_t number = 1; number <= levels.size(); ++number) {
            const unt::Table_t& level = levels[number - 1];
            unt::RecordReader_t in(mTrim.source.mdr_file, source, number);
            std::uint32_t widths = 0;
            // Each turn overwrites the last, which leaves the fourth word, the widths; the three
            // before it are replaced by the new table's values.
            for (unsigned word = 0; word < cNewWords; ++word) {
                widths = in.TakeBits(cWord);
            }
            Check(in.Status());
            for (const std::uint32_t word : {level.ofs, level.sz, level.rec_sz,
                                             unt::WithBits(widths, 0, cMapWidthBits, mMapBits)}) {
                table.Put(word, cWord);
            }
            table.Copy(in, std::uint64_t{8} * source.rec_sz - cNewWords * cWord);
        }
        // As in the source, the size may leave some levels out.
        unt::Table_t& directory = mTrim.index.japan_levels;
        directory = table.Finish(source.rec_sz, source.flags);
        // Rounds the source's size down to whole entries. With entries of 32 bytes, three levels
        // and a source size of 64, the new directory has 96 bytes, tells of 64, and
        // more_japan_levels gets 32.
        const std::uint32_t told = source.sz / source.rec_sz * source.rec_sz;
        mTrim.index.more_japan_levels = directory.sz - told;
        directory.sz = told;
    }

    Trim_t& mTrim;
    unsigned mMapBits;
    std::vector<Level_t> mLevels;
};

}  // namespace

void pack_japan_addr_to_poi_tbl(Trim_t& trim) {
    trim.index.japan_pois = trim.out.copy_tbl(trim.source.mdr_file, trim.source.japan_pois);
}

// An index with more levels than a reader takes loses them.
void pack_japan_addr_tbls(Trim_t& trim) {
    unt::MDB_mdr_japan_addr_sws_type search;
    // Unless as many levels were read as the table counts, nothing is packed and the directory's
    // description is left as it was.
    if (MDB_mdr_init_japan_addr_sws(trim.source, search) == unt::Status_t::Ok &&
        search.levels.size() == trim.source.japan_levels.cnt) {
        AddressPacker_t(trim, search.levels).Pack();
    }
}

}  // namespace mdr
