/*
 * Writes a file that divides a rectangle into partitions by a binary tree and holds a table with a
 * row for each, either of costs between partitions or of radii. The tree is written first, since
 * its number of leaves must match the rows before the table is built. The header comes after both
 * because it states their sizes, yet it is put in front of them, followed by the table and then
 * the tree.
 */
#include "support/map_writer/partitions.h"

#include <algorithm>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

// Writes a full tree. Each letter of `splits` halves all parts: x from west to east, y from south
// to north.
struct TreeWriter_t {
    std::string splits;
    bool hasIds = false;
    Bits_t bits{};
    // The id of the next leaf while writing, and their number at the end.
    int leaves = 0;

    // Headers of 5 bits, and ids of 8.
    int Coding() const { return 4 | (hasIds ? 2 << 3 : 0); }

    // Writes a node, then its lower half, then its upper one. The splits `xy` thus give four
    // leaves in the order south-west, north-west, south-east, north-east.
    void Write(std::size_t depth, Position_t low, Position_t high, Position_t lastSplits) {
        if (depth == splits.size()) {
            bits.LowestFirst(0, 5);
            // The count goes up even without ids, when the number takes no bits.
            return bits.LowestFirst(leaves++, hasIds ? 8 : 0);
        }
        const bool byLongitude = splits[depth] == 'x';
        const auto axis = byLongitude ? &Position_t::east : &Position_t::north;
        const std::int64_t middle = (low.*axis + high.*axis) / 2;
        bits.LowestFirst((byLongitude ? 2 : 1) | 7 << 2, 5);
        // A split is stored relative to the last one above it on the same axis, or to 0 if there
        // is none. From 0 to 800 with `xx`, the first split at 400 gives 6400, and those at 200
        // and 600 give -3200 and 3200.
        bits.LowestFirst((middle - lastSplits.*axis) * 16, 32);
        Position_t lowerEnd = high, upperStart = low;
        lastSplits.*axis = lowerEnd.*axis = upperStart.*axis = middle;
        Write(depth + 1, low, lowerEnd, lastSplits);
        Write(depth + 1, upperStart, high, lastSplits);
    }
};

// Each block has the least of its costs for a base, in two bytes.
std::string CostBlock(const Partitions_t& recipe, int firstRow, int firstColumn, int side) {
    std::vector<std::string> costs;
    std::int64_t base = 0xFFFF;
    for (int i = 0; i < side * side; ++i) {
        costs.push_back(recipe.rows[firstRow + i / side].Word(firstColumn + i % side));
        // Entries of `none` do not lower the base. A block of nothing else keeps 0xFFFF.
        base = costs.back() == "none" ? base : std::min(base, NumberOf(costs.back()));
    }
    Bits_t bits;
    bits.HighestFirst(base, 16);
    for (const std::string& cost : costs) {
        // The value with all 11 bits set stands for `none`, so 0x7FE is the largest difference.
        // Costs of 100, 130 and `none` give base 100 and the values 0, 30 and 0x7FF.
        Require(cost == "none" || NumberOf(cost) - base < 0x7FF,
                "costs of a block lie too far apart");
        bits.LowestFirst(cost == "none" ? -1 : NumberOf(cost) - base, 11);
    }
    return bits.Bytes();
}

// What differs between the kinds: the table, and the header before and behind its tree.
struct Body_t {
    int type = 0;
    std::string table, before, behind;
};

constexpr int cTableAt = 64;

Body_t Costs(const Partitions_t& recipe) {
    const int count = recipe.rows.size();
    // By default the whole table is one block.
    const int side = recipe.Value("side", count);
    Require(side > 0 && count % side == 0, "the side of a block must divide the partitions");
    std::string table, block;
    for (int row = 0; row < count; row += side) {
        for (int column = 0; column < count; column += side) {
            // Blocks have the same number of entries and so the same size; the last one is kept to
            // state it.
            table += block = CostBlock(recipe, row, column, side);
        }
    }
    return {4, table,
            Number(count, 4) + Number(side, 4) + Number(0x13, 4) + Number(cTableAt, 4) +
                Number(table.size(), 4) + Number(block.size(), 4),
            Number(recipe.Value("family", 0), 4)};
}

// Radii of 20 bits.
Body_t Radii(const Partitions_t& recipe) {
    const int first = recipe.Value("first", 0);
    // A row holds four groups of equal length, and the first row sets that length for the others.
    // There is a first row because PartitionFile() has compared the rows with the leaves.
    const int levels = recipe.rows.front().words.size() / 4;
    std::string table;
    for (const Line_t& row : recipe.rows) {
        for (int quarter = 0; quarter < 4; ++quarter) {
            Bits_t bits;
            for (int level = 0; level < levels; ++level) {
                bits.LowestFirst(NumberOf(row.Word(quarter * levels + level)), 20);
            }
            // A group is turned into bytes by itself, so the next one starts on a whole byte:
            // three levels take 60 bits, stored in 8 bytes.
            table += bits.Bytes();
        }
    }
    // The packed field has the first level in its lowest three bits and the level after the last
    // one in the next three. First 0 with three levels gives 0 + 24 + 256 = 280.
    return {7, table,
            Number(recipe.Value("family", 0), 2) + Number(recipe.rows.size(), 4) +
                Number(first | (first + levels) << 3 | 4 << 6, 4) + Number(cTableAt, 4) +
                Number(table.size(), 4),
            ""};
}

std::string Corner(const Position_t& corner) {
    return Number(corner.north * 256, 4) + Number(corner.east * 256, 4);
}

}  // namespace

std::string PartitionFile(const Partitions_t& recipe) {
    Require(recipe.positions.size() == 2, "a partition file needs two corners");
    TreeWriter_t tree{recipe.Text("splits"), recipe.Has("ids")};
    tree.Write(0, recipe.positions[0], recipe.positions[1], {});
    Require(std::ssize(recipe.rows) == tree.leaves, "each partition needs a row");

    const Body_t body = recipe.command == "costs" ? Costs(recipe) : Radii(recipe);
    // The second corner is the upper one, as the tree takes the first for its low end. A tree
    // whose inner nodes all have two children has 2n - 1 nodes for n leaves, so 7 for 4.
    const std::string header =
        Corner(recipe.positions[1]) + Corner(recipe.positions[0]) + body.before +
        Number(tree.Coding(), 4) + Number(2 * tree.leaves - 1, 4) +
        Number(cTableAt + body.table.size(), 4) + Number(tree.bits.Bytes().size(), 4) + body.behind;
    // The size is taken before the padding. The zeros added next bring the table to cTableAt,
    // counted from this size field; a header for costs fills the space exactly, with 4 + 60 bytes.
    std::string start = Number(header.size(), 4) + header;
    start.resize(cTableAt);
    return "BRELKO SID" + Number(28, 4) + Number(body.type, 12) +
           Number(recipe.Value("version", 2), 12) + Number(42, 4) + start + body.table +
           tree.bits.Bytes();
}

}  // namespace map_writer
