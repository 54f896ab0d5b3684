#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "support/map_writer/bytes.h"
#include "support/map_writer/recipe.h"

namespace map_writer {

// The text in the code page that the line names.
std::string InCodePage(std::string utf8, const Line_t& line);

// The most frequent bytes have codes that are one bit shorter than the others.
class Huffman_t {
public:
    explicit Huffman_t(const std::string& allTexts);

    void Put(Bits_t& bits, char byte) const;
    std::string Coded(const std::string& text) const;  // with its closing zero
    std::string Table() const;

private:
    std::string mSymbols;
    int mLongest = 0;
    int mShortCodes = 0;
};

// The labels of a tile's features, each stored once, in the order in which they are first used.
struct Labels_t {
    explicit Labels_t(const Tile_t& tile);

    std::map<std::string, std::uint32_t> references;  // by text; the empty one has 0
    std::string data;
    std::string dictionary;    // of coding 12; three bytes an entry
    std::string huffmanTable;  // of codings 11 and 12
};

std::string SortFile(const Line_t& recipe);

}  // namespace map_writer
