#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "UNT/core/testing.h"

// For tests and benchmarks only: sort files out of literal records.
namespace unt::testing {

struct SortTable_t {
    std::uint16_t id = 7, version = 2, codePage = 1252;
    std::uint32_t flags = 0x202;  // three levels of a byte each
    // By byte. Records are filled up to 8 bytes, so one that is left out has no weights.
    std::array<std::string, 256> characters;
    std::string expansions, contractions;  // three bytes an element
    std::uint32_t page = 0;                // the one page of code points above 254
    std::array<std::string, 256> pageCharacters;

    std::string Bytes() const {
        std::string records, pageRecords = Stored(0, 4);
        for (int i = 0; i < 256; ++i) {
            records += i == 0 ? "" : (characters[i] + Stored(0, 8)).substr(0, 8);
            pageRecords += page == 0 ? "" : (pageCharacters[i] + Stored(0, 8)).substr(0, 8);
        }
        const std::size_t expansionsAt = 92 + records.size();
        const std::size_t contractionsAt = expansionsAt + expansions.size();
        const std::size_t pageAt = contractionsAt + contractions.size();
        std::string header =
            Stored(92, 2) + Stored(id, 2) + Stored(version, 2) + Stored(codePage, 2);
        for (const std::size_t word : std::initializer_list<std::size_t>{flags,
                                                                         92,
                                                                         255,
                                                                         8,
                                                                         0,
                                                                         expansionsAt,
                                                                         expansions.size() / 3,
                                                                         3,
                                                                         0,
                                                                         contractionsAt,
                                                                         contractions.size(),
                                                                         page,
                                                                         page,
                                                                         pageAt,
                                                                         0,
                                                                         4,
                                                                         0,
                                                                         pageAt + 4,
                                                                         0,
                                                                         8,
                                                                         0}) {
            header += Stored(word, 4);
        }
        return header + records + expansions + contractions + pageRecords;
    }
};

// The first table lies in the first directory, the others in the second.
inline std::string SortFile(const std::vector<SortTable_t>& tables) {
    std::string directories, bodies;
    for (const SortTable_t& table : tables) {
        directories += Stored(0, 8) + Stored(37 + 16 * tables.size() + bodies.size(), 8);
        bodies += table.Bytes();
    }
    return Hex("2500") + "BRELKO SRT" + Hex("0100 00000000000000 0100 25000000 1000") +
           Stored(tables.size() - 1, 2) + Hex("35000000 1000") + directories + bodies;
}

// Code page 1252: a blank, digits, letters, three with accents, and ß as ss. Small letters come
// before capitals, and all else has no weight.
inline SortTable_t LatinTable() {
    const auto weights = [](int letter, int accent, int letterCase) {
        return Stored(letter | accent << 8 | letterCase << 16, 3);
    };
    SortTable_t table;
    const auto add = [&](int byte, int letter, int accent, int letterCase) {
        table.characters[byte] = '\0' + weights(letter, accent, letterCase);
    };
    add(' ', ' ', 1, 1);
    for (int digit = '0'; digit <= '9'; ++digit) {
        add(digit, digit, 1, 1);
    }
    for (int letter = 'A'; letter <= 'Z'; ++letter) {
        add(letter, 2 * letter, 1, 2);
        add(letter + 'a' - 'A', 2 * letter, 1, 1);
    }
    add(0xE9, 2 * 'E', 2, 1);  // é
    add(0xF4, 2 * 'O', 3, 1);  // ô
    add(0xFC, 2 * 'U', 4, 1);  // ü
    table.characters[0xDF] = Hex("10 01");
    table.expansions = weights(2 * 'S', 1, 1) + weights(2 * 'S', 5, 1);
    return table;
}

}  // namespace unt::testing
