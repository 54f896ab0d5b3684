#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/tile/huffman_shapes.h"

// What lies before the NET record of a format-2 link, and is read backwards: where its nodes are,
// and the points between them. The README of this folder has the layout.
namespace unt {

struct LinkTrailer_t {
    std::uint8_t count = 1;  // of routing nodes; 1 also for a single stretch
    std::uint8_t index_bits = 0;
    std::array<std::uint16_t, 255> values{};  // for the node that ends each stretch

    std::size_t Stretches() const { return count > 1 ? count - 1 : count; }
    std::uint16_t SegmentPoint(std::size_t stretch) const {
        return Bits(values[stretch], 0, index_bits);
    }
    bool HasOwnRecord(std::size_t stretch) const { return Bit(values[stretch], index_bits); }
};

// `in` reads backwards.
Status_t mdb_rte_get_adj_cnts(mdb_fbitbuf_tag_type& in, LinkTrailer_t& trailer);

// The points between the nodes of one link, stretch after stretch.
class ShapeRecords_t {
public:
    // Reads the trailer, and stands on the most detailed level.
    Status_t Open(const NetFields_t& net, const MDB_rte_link_info_frmt2_type& link);
    const LinkTrailer_t& Trailer() const { return mTrailer; }

    // Right after Open(): goes so many levels up. NotFound when the link does not reach so high;
    // its stretches are then straight.
    Status_t GoUp(unsigned levels);

    // Appends the points of the next stretch that lie between `from` and the next node, the
    // segment points with their mark. The differences are for coordinates of `bits` bits.
    Status_t NextStretch(MDB_work_area_type& wa, unsigned bits, scposn_type from,
                         std::vector<scposn_type>& points);

    // Right after Open(): where the splits of a stretch lie, and whether their indexes have two
    // bytes. NotFound when it has none.
    Status_t FindSplits(std::size_t stretch, FilePos_t& pos, bool& isWide);

private:
    // The lead of a record, and the place of its first byte.
    struct Field_t : sm_var_sz_type {
        FilePos_t pos = 0;

        bool EndsLevel() const;
    };

    Status_t NextField(Field_t& field);
    Status_t SkipDetailedLevel();
    Status_t SkipLevel(bool& wasLast);
    unsigned RecordsAtStartOf(std::size_t stretch) const;
    Status_t BeginRecord(MDB_work_area_type& wa);
    Status_t ReadPoints(unsigned bits, scposn_type position, std::vector<scposn_type>& points);

    File_t mFile;
    FilePos_t mPos = 0;  // of the next field
    std::uint32_t mAttributes = 0;
    LinkTrailer_t mTrailer;
    std::size_t mStretch = 0;
    bool mIsDetailed = true, mLevelHasEnded = false;

    // The record that is being read, until it ends.
    std::optional<HuffmanReader_t> mPoints;
    DifferenceSigns_t mSigns;
    bool mHasMarks = false, mHasNodeBits = false;
};

}  // namespace unt
