// Postal codes, and those that a map's finder locates.
#include <algorithm>
#include <bit>

#include "support/map_writer/index_writer.h"

namespace map_writer {

void IndexWriter_t::AddCodes() {
    // By default the number of a code within its map takes two bytes, as the lowest two flag bits
    // hold its size less one.
    const std::int64_t flags = Flags("code", 1 | mHasLabels << 2);
    Records_t records;
    for (const Named_t& code : mNames.codes) {
        records.push_back(Map(code) + Number(code.number, (flags & 3) + 1) +
                          Label(code.text, Any(flags, 4)));
        ListInMap(Codes, code.map);
    }
    AddTable("codes", records, flags);
}

void IndexWriter_t::AddFinders() {
    constexpr int cOffsetBits = 20;
    const std::size_t blockCount = mNames.finderBlocks.size();
    // Blocks count from 0, so five need 3 bits, and a single one still gets 1. Without blocks
    // there are no finders either, and AddPacked writes nothing.
    const int blockBits = std::max<int>(std::bit_width(blockCount - 1), 1);
    const int labelBits = mHasLabels ? 8 * mLabelSize : 0;
    Bits_t finders;
    for (const Finder_t& finder : mNames.finders) {
        finders.LowestFirst(finder.block, blockBits);
        finders.LowestFirst(finder.subEntry, 8);
        finders.LowestFirst(mLabels.at(finder.text), labelBits);
        ListInMap(Finders, finder.map);
    }
    // The width must be the sum of the three fields above, in which a label may take 0 bits.
    AddPacked("finders", finders, mNames.finders.size(), blockBits + 8 + labelBits, mHasLabels);

    // Maps and regions count from 1, so here the size itself must fit, not the size less one.
    const int mapBits = std::bit_width(mNames.maps.size());
    const int regionBits = std::bit_width(Regions().size());
    Bits_t blocks;
    for (const FinderBlock_t& block : mNames.finderBlocks) {
        blocks.LowestFirst(block.map, mapBits);
        blocks.LowestFirst(block.offset, cOffsetBits);
        blocks.LowestFirst(block.region, regionBits);
    }
    AddPacked("finder-blocks", blocks, blockCount, mapBits + cOffsetBits + regionBits,
              (cOffsetBits - 1) | !mNames.HasStates() << 5);
}

}  // namespace map_writer
