/*
 * Applies a tile's two lists of type rules: one gives a feature another type and subtype, the
 * other hides it. Both searches pack kind, type and subtype into a single key, and the first rule
 * that matches wins. Without a list, nothing is renamed or hidden.
 */
#include "UNT/tile/features/type_rules.h"

#include <algorithm>

namespace unt {
namespace {

// Rules of higher classes are for other readers than ours.
constexpr std::uint32_t cHighestClass = 3;

const TypeRule_t* FindRule(const TypeRules_t& rules, FeatureKind_t kind, std::uint16_t type,
                           std::uint8_t subtype) {
    if (!rules) {
        return nullptr;
    }
    const std::uint32_t kindInKey =
        static_cast<std::uint32_t>(kind) / 2;  // area 0, line 1, point 2
    // A line of type 0x0A and subtype 0x03 gets the key 1 << 24 | 0x0A << 8 | 0x03 = 0x01000A03.
    const std::uint32_t key = kindInKey << 24 | std::uint32_t{type} << 8 | subtype;
    const auto found = std::ranges::find_if(*rules, [key](const TypeRule_t& rule) {
        return rule.key == key && rule.cls <= cHighestClass;
    });
    return found != rules->end() ? &*found : nullptr;
}

}  // namespace

void mdb_rgn_alias(const RgnFields_t& rgn, FeatureKind_t kind, std::uint16_t& type,
                   std::uint8_t& subtype) {
    if (const TypeRule_t* const alias = FindRule(rgn.type_aliases, kind, type, subtype)) {
        type = Bits(alias->replacement, 8, 16);
        subtype = Bits(alias->replacement, 0, 8);
    }
}

bool mdb_rgn_feature_filter(const RgnFields_t& rgn, FeatureKind_t kind, std::uint16_t type,
                            std::uint8_t subtype) {
    return FindRule(rgn.suppressed_types, kind, type, subtype) == nullptr;
}

}  // namespace unt
