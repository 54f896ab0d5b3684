/*
 * Packs what a node block says of its links: records of whole bytes for format 1, and for format 2
 * a stream of bits with the tables that its records refer to. The constructor for format 2 goes
 * over the block's links twice. The first pass finds the widths and masks that all records must
 * share, and the second writes the records with them. Links need their ids and shape bits by then,
 * and nodes their ids, as these go into the records.
 */
#include "support/map_writer/link_tables.h"

#include <algorithm>
#include <bit>
#include <span>
#include <vector>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

constexpr int cBackOffsetBits = 15;
constexpr int cPreferredIndexBits = 8;

// The bits of `attrs=` that each of the two optional groups can hold.
constexpr int cFirstGroup[] = {12, 13, 14, 20, 21, 22, 23, 25};
constexpr int cSecondGroup[] = {24, 26, 29, 27, 28, 30};

using Links_t = std::vector<const Link_t*>;

int WidthOf(std::int64_t value) {
    return std::bit_width(static_cast<std::uint64_t>(value));
}

// Two classes of three bits each, the first in the lower half. Without the option the speed class
// fills both: 5 times 0b1001 gives 0b101101.
int RushHourClasses(const Link_t& link) {
    const std::vector<std::int64_t> classes = link.Values("rush");
    return classes.empty() ? link.speedClass * 0b1001 : classes.front() | classes.back() << 3;
}

// Gathers scattered attribute bits into adjacent ones, in the order of the group. Bit 13 comes
// second in the first group, so `controlled` gives 2 there.
int GroupOf(const Link_t& link, std::span<const int> group) {
    const std::int64_t attrs =
        link.Value("attrs", 0) | link.Has("controlled") << 13 | link.Has("urban") << 26;
    int bits = 0;
    for (std::size_t i = 0; i < group.size(); ++i) {
        bits |= (attrs >> group[i] & 1) << i;
    }
    return bits;
}

// Bits outside the mask take no room. The mask unites those of all links in the block, so no set
// bit is lost and the records stay equally long.
void PutMasked(Bits_t& bits, int value, int mask) {
    for (int i = 0; i < 8; ++i) {
        bits.LowestFirst(value >> i, mask >> i & 1);
    }
}

// The different values that the links give an option. Records name them from 1.
class Entries_t {
public:
    Entries_t(const Links_t& links, const std::string& option) : mOption(option) {
        for (const Link_t* link : links) {
            // A value not yet listed gets the number past the end, which exceeds the size, so a
            // value is stored only once.
            if (link->Has(option) && NumberFor(*link) > values.size()) {
                values.push_back(link->Values(option));
            }
        }
    }

    std::size_t NumberFor(const Link_t& link) const {
        const auto found = std::ranges::find(values, link.Values(mOption));
        return link.Has(mOption) ? found - values.begin() + 1 : 0;
    }
    void PutNumber(Bits_t& bits, const Link_t& link) const {
        // The width has room for 0, which means no value, up to the count: three values take two
        // bits, and an empty list takes none.
        bits.LowestFirst(NumberFor(link), WidthOf(values.size()));
    }

    // Each value in `size` bytes.
    std::string Numbers(std::size_t size) const {
        std::string table;
        for (const auto& value : values) {
            table += Number(value.front(), size);
        }
        return table;
    }

    // Each value is a slot and its byte. The other slots of an entry get `otherwise`.
    std::string SlotTable(int otherwise) const {
        // Only slots that some value names get a column. The values 2,7 and 4,9 give the mask
        // 0b10100 and two bytes for each entry: 7 and `otherwise`, then `otherwise` and 9.
        int slots = 0;
        for (const auto& value : values) {
            slots |= 1 << value.front();
        }
        std::string table = Number(values.size(), 1) + Number(8, 1) + Number(slots, 2);
        for (const auto& value : values) {
            for (int slot = 0; slot < 16; ++slot) {
                table +=
                    Number(slot == value.front() ? value.back() : otherwise, slots >> slot & 1);
            }
        }
        return values.empty() ? "" : table;
    }

    std::vector<std::vector<std::int64_t>> values;

private:
    std::string mOption;
};

std::string TypeRuns(const Links_t& links) {
    std::string runs;
    for (std::size_t i = 0; i < links.size(); ++i) {
        // A pair is written only where the type changes, with the index of the first link that has
        // it. Types 1, 1, 3 give 1,0 and 3,2.
        if (i == 0 || links[i]->type != links[i - 1]->type) {
            runs += Number(links[i]->type, 1) + Number(i, 1);
        }
    }
    return runs;
}

}  // namespace

int BasicAttributes(const Link_t& link) {
    return link.speedClass | link.Has("one-way") << 3 | link.roadClass << 4 | link.Has("toll") << 7;
}

std::string Format1LinkRecord(const Link_t& link, bool withRushHours) {
    const std::int64_t closed = link.Value("access", 0);
    Require(link.id < 1 << 22 && closed < 1 << 10, "a link does not fit format 1");
    // The id fills 22 bits of the three bytes. Bits 8 and 9 of the access value go above it, and
    // the lower eight have their own byte.
    return Number(link.id | closed >> 8 << 22, 3) + Number(BasicAttributes(link), 1) +
           Number(closed, 1) + Number(RushHourClasses(link), withRushHours);
}

LinkTables_t::LinkTables_t(const Network_t& network, std::size_t block, std::int64_t headerAt,
                           int nodeShift, bool withRushHours) {
    Links_t links;
    std::vector<std::int64_t> ownIds;
    int idBits = 0;
    bool hasLimits = false;
    for (const std::size_t index : network.blocks[block].links) {
        const Link_t& link = *links.emplace_back(&network.links[index]);
        if (network.BlockOf(link) == block) {
            ownIds.push_back(link.id);
        }
        idBits = std::max(idBits, WidthOf(link.id));
        hasLimits = hasLimits || link.Has("limit");
        optionMask1 |= GroupOf(link, cFirstGroup);
        optionMask2 |= GroupOf(link, cSecondGroup);
    }
    optionMask1 |= optionMask1 >> 1 & 0x10;  // bit 5 alone would imply bit 4
    base = ownIds.empty() ? 0 : std::ranges::min(ownIds);
    const std::int64_t span = ownIds.empty() ? 0 : std::ranges::max(ownIds) - base;
    // Own and foreign links must take the same room. An own one splits it between its distance
    // from the base and the 15 bits of its node's offset, so a span of 300 asks for 9 + 15 = 24
    // bits even if the ids need fewer.
    idBits = std::max(idBits, cBackOffsetBits + WidthOf(span | 1));

    const Entries_t access(links, "access"), masks(links, "preferred");
    const Entries_t barred(links, "barred"), unmarked(links, "unmarked");
    Bits_t bits;
    for (const Link_t* link : links) {
        const bool isOwn = network.BlockOf(*link) == block;
        bits.LowestFirst(BasicAttributes(*link) | isOwn << 8 | link->shapeBits << 9, 12);
        if (isOwn) {
            const std::int64_t first = network.nodes[link->stops.front().node].id;
            bits.LowestFirst(link->id - base, idBits - cBackOffsetBits);
            bits.LowestFirst(headerAt - (first << nodeShift), cBackOffsetBits);
        } else {
            bits.LowestFirst(link->id, idBits);
        }
        access.PutNumber(bits, *link);
        bits.LowestFirst(RushHourClasses(*link), withRushHours ? 6 : 0);
        // One link with a limit gives every record of the block this field.
        bits.LowestFirst(link->Value("limit", 7), hasLimits ? 4 : 0);
        PutMasked(bits, GroupOf(*link, cFirstGroup), optionMask1);
        bits.LowestFirst(masks.NumberFor(*link), masks.values.empty() ? 0 : cPreferredIndexBits);
        PutMasked(bits, GroupOf(*link, cSecondGroup), optionMask2);
        barred.PutNumber(bits, *link);
        unmarked.PutNumber(bits, *link);
    }
    records = bits.Bytes();
    // All records are equally wide, so the bits without the final padding divide evenly.
    recordBits = (records.size() * 8 - bits.Spare()) / links.size();
    types = TypeRuns(links);
    classes = access.Numbers(2);
    flags = (idBits - 8) << 2 | cBackOffsetBits << 7 | !classes.empty() << 11 |
            (hasLimits ? 3 : 0) << 13;
    if (!masks.values.empty()) {
        preferred =
            Number(masks.values.size() - 1, 1) + Number(31, 1) + Number(-1, 4) + masks.Numbers(4);
    }
    modifiers = barred.SlotTable(0);
    markers = unmarked.SlotTable(0xFF);
}

}  // namespace map_writer
