#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "support/map_writer/bytes.h"
#include "support/map_writer/recipe.h"

namespace map_writer {

// The Huffman code of a tile's shapes. Small numbers have short codes; the others get a long one
// when they are first used, so the table is written last.
class ShapeCodes_t {
public:
    void Put(Bits_t& bits, std::int64_t number);
    // Puts the size of a difference, and unless it is 0 or `hasFixedSign` its sign.
    void PutDifference(Bits_t& bits, std::int64_t difference, bool hasFixedSign = false);

    std::string Table() const;  // empty when nothing was coded

private:
    bool mIsUsed = false;
    std::map<std::int64_t, int> mLongCodes;
    std::string mLongSymbols;
};

// A stretch of a format-2 link, in the units of a level.
struct Stretch_t {
    Position_t from, to;  // its nodes
    std::vector<Position_t> points;
    std::vector<bool> marks;  // for each point
};

// The record of a stretch, in the order of reading. `flags` tell whether it ends its level, and the
// last one.
std::string ShapeRecord(const Stretch_t& stretch, bool withNodeBits, int flags,
                        ShapeCodes_t& codes);

}  // namespace map_writer
