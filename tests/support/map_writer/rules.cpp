/*
 * Writes restrictions as records, for the links of a block, for a whole block and for the whole
 * map. Each begins with HeadOf's packed three bytes and ends with DataOf's bytes for its type;
 * what stands between depends on the sort. A set of records shares one decision on the flag byte,
 * made before the first is written. BlockRules_t keeps the offset of each record on links, from
 * which ReferencesOf later makes the references of a node. It also keeps pointers into the
 * network's rules, so these must stay in place for as long as it is used.
 */
#include "support/map_writer/rules.h"

#include <algorithm>

#include "support/map_writer/bytes.h"
#include "support/map_writer/guidance.h"

namespace map_writer {
namespace {

enum Type_t { Sign = 8, Transport = 17, Administrative = 19, Propane = 32 };

// `limit=KIND` or `limit=KIND,VALUE`, or for kind 13 `limit=13,AXLES,WEIGHT`.
std::string TransportLimit(const Rule_t& rule) {
    // Must hold at least the kind. With nothing more, only the load and the position are written,
    // and a missing position counts as zero.
    const std::vector<std::int64_t> limit = rule.Values("limit");
    const Position_t end = rule.positions.empty() ? Position_t() : rule.positions.front();
    const std::int64_t kind = limit.front(), load = rule.Value("load", 0);
    Bits_t bits;
    if (limit.size() > 1 && kind == 5 && load == 16) {
        // Stored less one, so 1 to 16 fit in four bits.
        bits.LowestFirst(limit[1] - 1, 4);
    } else if (limit.size() > 1 && kind == 10) {
        bits.LowestFirst(limit[1], load == 17 || load == 18 ? 8 : 0);
    } else if (limit.size() > 1) {
        const bool isLength = kind == 0 || kind == 3 || kind == 4;
        bits.LowestFirst(!rule.Has("imperial"), 1);
        // For kind 13 this is the axles in 4 bits, and the weight follows in 15, which makes 20
        // bits with the one for the units.
        bits.LowestFirst(limit[1], isLength ? 15 : kind < 9 ? 14 : kind == 9 ? 7 : 4);
        bits.LowestFirst(limit.back(), kind == 13 ? 15 : 0);
    }
    return Number(load, 1) + Number(end.north, 3) + Number(end.east, 3) + bits.Bytes();
}

// `if=KIND:VALUE,KIND:VALUE`.
std::string Modifiers(const Rule_t& rule) {
    const std::vector<std::string> all = rule.Texts("if");
    std::string bytes;
    for (const std::string& modifier : all) {
        const std::size_t colon = modifier.find(':');
        // Compares addresses, so the loop must go by reference over this same vector; equal
        // modifiers stay distinct. A single metric one gets the flags 2 + 8 + 16 = 26.
        const bool isLast = &modifier == &all.back();
        bytes += Number(NumberOf(modifier.substr(0, colon)), 1) +
                 Number(2 | !rule.Has("imperial") << 3 | isLast << 4, 2) +
                 Number(NumberOf(modifier.substr(colon + 1)), 2);
    }
    return bytes;
}

// HeadOf splits this into the lowest four bits and the rest. A sign with subtype 1 and speed 50
// gives 1 | 10 << 4 = 161, so 1 and 10.
std::int64_t SubtypeOf(const Rule_t& rule) {
    const std::int64_t stated = rule.Value("subtype", 0);
    if (rule.type == Sign) {
        return stated | rule.Value("speed", 0) / 5 << 4 | rule.Has("imperial") << 9;
    }
    if (const std::vector<std::int64_t> limit = rule.Values("limit"); !limit.empty()) {
        // The kind starts at bit 4 because the head of a type from 16 to 30 has no room for the
        // lowest four bits. `limit=13,3,400` gives 208 + 256 = 464, of which HeadOf keeps 29.
        return limit.front() << 4 | (limit.size() > 1) << 8;
    }
    return stated | rule.Has("if") << 4;
}

// The data of its type, with the flag byte at its place among them.
std::string DataOf(const Rule_t& rule, bool hasFlagByte) {
    std::string data = BytesOf(rule.Text("data"));
    if (rule.Has("limit")) {
        data = TransportLimit(rule);
    } else if (rule.type == Administrative) {
        data = Number(rule.Value("speed", 0) / 5 | rule.Has("imperial") << 5, 1) + Modifiers(rule);
    } else if (rule.Has("preposition")) {
        data = LandmarkData(rule);
    } else if (rule.type == Propane) {
        data = Number(data.size(), 1) + data;
    }
    const std::int64_t class12 = rule.Value("exempt", 0) >> 12 & 1;
    // Bit 0 is for a group and bit 2 for class 12. `hasFlagByte` is the whole set's, so a rule
    // that needs no flags gets a zero byte if another one does need them.
    const std::string flags = Number(rule.Has("group") | class12 << 2, hasFlagByte);
    return rule.type < 27 ? data + flags : flags + data;
}

// `between` is what stands between the fixed bits and the subtype's upper ones, at `subtypeAt`.
std::string HeadOf(const Rule_t& rule, std::int64_t between, int subtypeAt) {
    const std::int64_t subtype = SubtypeOf(rule);
    // Type 17 becomes 15 | 1 << 4 = 0x1F. From 32 on the byte is 0xFF, and the type less 32 takes
    // the place of the upper subtype.
    const std::int64_t type = rule.type < 15   ? rule.type | (subtype & 15) << 4
                              : rule.type < 31 ? 15 | (rule.type - 16) << 4
                                               : 0xFF;
    const std::int64_t upper = rule.type < 32 ? subtype >> 4 : rule.type - 32;
    // The head has 24 bits: 6 are left for this at place 18, and 12 at place 12.
    Require(upper < 1 << (24 - subtypeAt), "the subtype is too large");

    // Classes 4 and 8 change places.
    const std::int64_t exempt = rule.Value("exempt", 0);
    // Bits 8 and 9 go into the head, and the lower eight get a byte of their own only when one is
    // set. So 0x10 is stored as 0x100 without a byte, and 0x100 as 0x10 with one. Class 12 is
    // dropped here, as DataOf puts it in the flag byte.
    const std::int64_t stored = (exempt & 0x2EF) | (exempt & 0x10) << 4 | (exempt & 0x100) >> 4;
    const bool hasByte = (stored & 0xFF) != 0;
    return Number(type | rule.Has("when") << 8 | (stored >> 8) << 9 | hasByte << 11 |
                      between << 12 | upper << subtypeAt,
                  3) +
           Number(stored, hasByte);
}

// Takes a pointer to suit the vectors of RulesThat.
bool NeedsFlagByte(const Rule_t* rule) {
    return rule->Has("group") || (rule->Value("exempt", 0) >> 12 & 1) != 0;
}

// Keeps the recipe's order. The pointers hold only while `network.rules` isn't changed.
std::vector<const Rule_t*> RulesThat(const Network_t& network, const auto& belongs) {
    std::vector<const Rule_t*> rules;
    for (const Rule_t& rule : network.rules) {
        if (belongs(rule)) {
            rules.push_back(&rule);
        }
    }
    return rules;
}

// These name no nodes or links, so their subtype can start at 12. Unlike records on links, they
// give the length of their data.
std::string AreaRecords(const std::vector<const Rule_t*>& rules, bool& hasFlagByte) {
    hasFlagByte = std::ranges::any_of(rules, NeedsFlagByte);
    std::string records;
    for (const Rule_t* const rule : rules) {
        records += HeadOf(*rule, 0, 12) + BytesOf(rule->Text("when")) +
                   WithLength(DataOf(*rule, hasFlagByte));
    }
    return records;
}

}  // namespace

BlockRules_t::BlockRules_t(const Network_t& network, std::size_t block, std::int64_t headerAt,
                           int nodeShift, Externals_t& externals) {
    const auto rules =
        RulesThat(network, [&](const Rule_t& r) { return network.Touches(r, block); });
    // Must be known before the first record, since the byte changes the length of each and so the
    // offsets.
    linksHaveFlagByte = std::ranges::any_of(rules, NeedsFlagByte);
    Require(network.format == 2 || !linksHaveFlagByte, "format 1 has no groups, and no class 12");
    for (const Rule_t* const rule : rules) {
        // The offset is taken before the record is added, so that it points to the head.
        mStored.push_back({rule, onLinks.size()});
        // One bit for both ways, then five for the nodes less one: three nodes one way give 2 << 1
        // = 4.
        onLinks += HeadOf(*rule, rule->Has("both-ways") | (rule->nodes.size() - 1) << 1, 18);
        for (const std::size_t index : rule->nodes) {
            const Node_t& node = network.nodes[index];
            // A node of this block is given by its distance before the header, with the top bit as
            // a flag, so the distance must stay below 0x8000. With the header at 0x340, id 3 and a
            // shift of 6 it is 0x280, stored as 0x8280. Other nodes go by their index among the
            // externals.
            onLinks += node.block == block ? Number(0x8000 | (headerAt - (node.id << nodeShift)), 2)
                                           : Number(externals.IndexOf(index), 2);
        }
        for (const std::size_t link : rule->links) {
            onLinks += Number(network.blocks[block].IndexOf(link), 1);
        }
        onLinks += BytesOf(rule->Text("when")) + DataOf(*rule, linksHaveFlagByte);
    }
    const auto isOfBlock = [&](const Rule_t& rule) {
        return rule.Has("block") &&
               network.nodes[network.NodeNamed(rule.Text("block"))].block == block;
    };
    ofBlock = AreaRecords(RulesThat(network, isOfBlock), blockHasFlagByte);
    Require(network.format == 2 || ofBlock.empty(), "format 1 has no rules for a block");
}

// All references of a block have one size, chosen by the length of all its records. The top bit of
// the last byte ends the list. Offsets 0 and 40 among 90 bytes of records give 0x00 and 0xA8.
std::string BlockRules_t::ReferencesOf(std::size_t node) const {
    const std::size_t size = onLinks.size() < 128 ? 1 : onLinks.size() < 32767 ? 2 : 3;
    std::string references;
    for (const auto& [rule, offset] : mStored) {
        // A rule without this node adds zero bytes, and one that names it twice is still referred
        // to once.
        references += Number(offset, std::ranges::count(rule->nodes, node) > 0 ? size : 0);
    }
    if (!references.empty()) {
        references.back() |= '\x80';
    }
    return references;
}

MapRules_t::MapRules_t(const Network_t& network) {
    const auto isOfMap = [](const Rule_t& rule) {
        return rule.nodes.empty() && !rule.Has("block");
    };
    records = AreaRecords(RulesThat(network, isOfMap), hasFlagByte);
}

// The length doesn't tell its own size, so a reader has to learn that from elsewhere: 255 bytes
// need one byte, 256 need two.
int LengthSizeOf(const std::string& area) {
    return area.empty() ? 0 : area.size() <= 0xFF ? 1 : area.size() <= 0xFFFF ? 2 : 3;
}

std::string WithAreaLength(const std::string& area) {
    return Number(area.size(), LengthSizeOf(area)) + area;
}

}  // namespace map_writer
