/*
 * Files features into numbered kinds by searching a sorted table. The table comes from rows of
 * type lists, in which a row's place is its kind; each type or subtype that a row names becomes an
 * entry with a 32-bit key. Lookup tries the exact subtype, then the whole type, and last falls
 * back to the number for unlisted ones. MapAreas, MapLines and MapPoints each build their table on
 * the first call and keep it from then on.
 */
#include "MAP/types/kinds.h"

#include <algorithm>

#include "MPL/type_list.h"

namespace map {
namespace {

// clang-format off
constexpr std::string_view cAreas[] = {
    /* 0 */ "00,80", "01-03,88", "04-0C,13,89", "0D 89/10", "0E 89/11",
    /* 5 */ "14 8A/1", "15,1E 8A/2,5", "16,1F 8A/3,6", "20 8A/7", "17-1A 89/12-14 8A/4",
    /* 10 */ "8A/19", "8A/20", "8A/21", "8A/22", "8A/23",
    /* 15 */ "89/15", "28 8B/1", "32 8B/2", "42 8B/9", "43 8B/10",
    /* 20 */ "44 8B/11", "3C,46 8B/3,12", "3D,47 8B/4,13", "3E,48 8B/5,14", "3F,49,8B 8B/6,15",
    /* 25 */ "40 8B/7", "41 8B/8", "4A,8D", "4B 8D/1", "4C 8B/16",
    /* 30 */ "4D,8C", "4E 8C/1", "4F 8C/2", "50 8C/3", "51 8C/4",
    /* 35 */ "52 8C/5", "53 8C/6", "8C/8", "8C/9", "8C/10",
    /* 40 */ "8C/11", "8C/12", "8C/13", "93/7-11,13", "54,81 8C/7",
    /* 45 */ "83", "84", "85", "86", "87",
    /* 50 */ "8E/9", "8E", "8E/1", "8E/8", "8E/17",
    /* 55 */ "8E/11", "8E/7", "8E/5", "8E/2", "8E/3",
    /* 60 */ "8E/14", "8E/10", "8E/15", "8E/4", "8E/6",
    /* 65 */ "8E/16", "8F-90",
};

// The last row has the same number as Unlisted, 75, but is needed all the same: without it, 4C/7
// would get kind 13 from the whole type 4C.
constexpr std::string_view cLines[] = {
    /* 0 */ "00,40", "01,48", "02 48/1", "03 48/2", "04 48/3",
    /* 5 */ "05 48/4", "06 48/5", "07 48/6", "08-09 48/7-8", "0A 48/9",
    /* 10 */ "0B 48/10", "0C 48/11", "0D-13", "14,4C", "15 4A/3",
    /* 15 */ "16 48/12", "18,4A", "19 4B/1", "1A-1B 48/13 4C/1", "1C-1E 4B/2-4",
    /* 20 */ "4B/5", "4B/6", "1F 4A/1", "20,49", "21 49/1",
    /* 25 */ "22 49/2", "23 49/3", "24 49/4", "25 49/5", "26 4A/2",
    /* 30 */ "27 4C/2", "4D", "4D/3", "4D/1", "4D/5",
    /* 35 */ "4D/2", "4D/4", "28-29 4C/3-4", "4C/5", "2B 4A/5",
    /* 40 */ "41", "43", "44", "45", "46",
    /* 45 */ "47", "2D-2E 48/15-16", "2F 48/17", "75/1", "75/2",
    /* 50 */ "75/3", "75/4", "75/5", "75/6", "75/7",
    /* 55 */ "75/8", "75/9", "75/10", "75/11", "75/12",
    /* 60 */ "75/13", "75/14", "75/15", "75/16", "75/17",
    /* 65 */ "75/18", "72/3", "72/4", "72/5", "72/6",
    /* 70 */ "72/7", "72/12", "72/13", "72/14", "4E-6D",
    /* 75 */ "4C/7",
};

// The enum in MapPoints_t repeats some of these row numbers, so a row put in or taken out shifts
// the kinds after it and the enum has to follow.
constexpr std::string_view cPoints[] = {
    /* 0 */ "00", "01 114/1", "02 114/2", "03 114/3", "04 114/4",
    /* 5 */ "05 114/5", "06 114/6", "07 114/7", "08 114/8", "09 114/9",
    /* 10 */ "0A 114/10", "0B 114/11", "0C 114/12", "0D,114", "12",
    /* 15 */ "14", "15", "16-1B", "1C", "1D",
    /* 20 */ "1E", "1F", "20-27", "28", "29-31,10B-111",
    /* 25 */ "43,47-49", "40-42,44-46,4A-58,5A-61", "59", "62", "63",
    /* 30 */ "64-66", "103", "104", "105", "106",
    /* 35 */ "108", "109", "13B", "107/16", "115-116",
};
// clang-format on

// A whole type is filed like its subtype 0, which no row names on its own.
constexpr std::uint32_t Key(std::uint16_t type, std::uint8_t subtype = 0) {
    // The type sits above the subtype, so 114/5 becomes 0x01140005 and the entries of one type lie
    // together once sorted.
    return std::uint32_t{type} << 16 | subtype;
}

}  // namespace

KindTable_t::KindTable_t(std::span<const std::string_view> rows, int unlisted)
    : mUnlisted(unlisted) {
    for (int kind = 0; const std::string_view row : rows) {
        for (const auto& [types, subtypes] : mpl::TypesIn(row)) {
            for (const std::uint16_t type : types) {
                // No subtypes means the whole type; the loop below then adds nothing.
                if (subtypes.empty()) {
                    mEntries.emplace_back(Key(type), kind);
                }
                for (const std::uint8_t subtype : subtypes) {
                    mEntries.emplace_back(Key(type, subtype), kind);
                }
            }
        }
        ++kind;
    }
    // Find needs this order. Pairs compare by key and then by kind, so if two rows name the same
    // key, the lower kind is the one found.
    std::ranges::sort(mEntries);
}

int KindTable_t::Lookup(std::uint16_t type, std::uint8_t subtype) const {
    if (const auto exact = Find(Key(type, subtype)); exact != mEntries.end()) {
        return exact->second;
    }
    // 49/9 has no entry and gets kind 23 from the whole type 49. Of type 93 only subtypes are
    // listed, so 93/12 ends as unlisted.
    const auto whole = Find(Key(type));
    return whole != mEntries.end() ? whole->second : mUnlisted;
}

auto KindTable_t::Find(std::uint32_t key) const -> std::vector<Entry_t>::const_iterator {
    const auto found = std::ranges::lower_bound(mEntries, key, {}, &Entry_t::first);
    // The search stops at the first key that is not lower, which may belong to another type.
    return found != mEntries.end() && found->first == key ? found : mEntries.end();
}

const MapAreas_t& MapAreas() {
    static const auto& table = *new MapAreas_t(cAreas, MapAreas_t::Unlisted);
    return table;
}

const MapLines_t& MapLines() {
    static const auto& table = *new MapLines_t(cLines, MapLines_t::Unlisted);
    return table;
}

const MapPoints_t& MapPoints() {
    static const auto& table = *new MapPoints_t(cPoints, MapPoints_t::Unlisted);
    return table;
}

}  // namespace map
