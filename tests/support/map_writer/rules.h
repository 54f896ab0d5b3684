#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/adjacency_lists.h"
#include "support/map_writer/network.h"

// The restrictions in a NOD subfile.
namespace map_writer {

// A record on links lies in the block of each of its nodes, and each of them refers to it.
class BlockRules_t {
public:
    // The rules of a block, with the ids that the nodes have at the time.
    BlockRules_t(const Network_t& network, std::size_t block, std::int64_t headerAt, int nodeShift,
                 Externals_t& externals);

    // The node's references to rules; empty for one without any.
    std::string ReferencesOf(std::size_t node) const;

    // Format 2 only, but for the first.
    std::string onLinks, ofBlock;
    bool linksHaveFlagByte = false, blockHasFlagByte = false;

private:
    struct Stored_t {
        const Rule_t* rule;
        std::size_t offset;
    };

    std::vector<Stored_t> mStored;
};

struct MapRules_t {
    explicit MapRules_t(const Network_t& network);

    std::string records;
    bool hasFlagByte = false;
};

// An area of a block behind its length, and how many bytes that takes. Nothing for an empty one.
int LengthSizeOf(const std::string& area);
std::string WithAreaLength(const std::string& area);

}  // namespace map_writer
