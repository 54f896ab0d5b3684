#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/network.h"
#include "support/map_writer/shape_codes.h"
#include "support/map_writer/texts.h"

namespace map_writer {

// The NET subfile. The links get their ids here; format 1 needs their `nodesAt` only for Net().
class Links_t {
public:
    Links_t(const Tile_t& tile, const Labels_t& labels, Network_t& network, ShapeCodes_t& codes);

    // Empty for a tile without roads. `shapeTable` is the number of the table of `codes`.
    std::string Net(std::size_t base, int shapeTable) const;

private:
    void FindLines();
    std::string Shapes(Link_t& link, std::size_t index, ShapeCodes_t& codes) const;

    // What lies before a link's record, and the record.
    struct Record_t {
        std::string before, body;
    };
    Record_t ClassicRecord(std::size_t index) const;
    Record_t Record2(std::size_t index) const;
    std::string LabelEntries(const Link_t& link) const;
    std::string NextLink(const Link_t& link) const;

    std::string Section(std::vector<std::uint32_t>& ids) const;
    std::string BlockKeys() const;
    std::string StreetIndex(std::size_t sectionSize, int& recordSize) const;

    const Tile_t& mTile;
    const Labels_t& mLabels;
    const Network_t& mNetwork;
    int mShift;
    std::vector<std::size_t> mOrder;  // of the records

    // For each link: the references of its lines on each level that draws it, the most detailed
    // first; and in format 2 its shapes.
    std::vector<std::vector<std::string>> mLines;
    std::vector<std::string> mShapes;
};

// The road references of a region of a format-2 tile.
std::string RoadReferences(const Network_t& network, const Region_t& region);

}  // namespace map_writer
