/*
 * Turns the text of a recipe into named byte strings, and on request into files in a folder. For a
 * tile, a writer first does the work that the subfiles share: it places the regions in one flat
 * table, measures them, and collects their data, the road graph and the shape codes. The subfiles
 * are then written from that state, each as a file of its own or one behind the other in a
 * container. Tiles go first because transit files and views are given the ids collected from them.
 */
#include "support/map_writer/map_writer.h"

#include <fstream>
#include <optional>
#include <utility>
#include <vector>

#include "support/map_writer/bytes.h"
#include "support/map_writer/details.h"
#include "support/map_writer/graph.h"
#include "support/map_writer/guidance.h"
#include "support/map_writer/houses.h"
#include "support/map_writer/index.h"
#include "support/map_writer/links.h"
#include "support/map_writer/network.h"
#include "support/map_writer/partitions.h"
#include "support/map_writer/places.h"
#include "support/map_writer/recipe.h"
#include "support/map_writer/records.h"
#include "support/map_writer/side_files.h"
#include "support/map_writer/texts.h"
#include "support/map_writer/traffic.h"
#include "support/map_writer/transit.h"

namespace map_writer {
namespace {

// The smallest box around what was added, with both corners inside it. The corners mean nothing
// until a first position is added, which then becomes both of them.
class Extent_t {
public:
    void Add(Position_t p) {
        low = mIsEmpty ? p : Position_t{std::min(low.east, p.east), std::min(low.north, p.north)};
        high =
            mIsEmpty ? p : Position_t{std::max(high.east, p.east), std::max(high.north, p.north)};
        mIsEmpty = false;
    }
    void Add(const Extent_t& other) {
        // An empty extent must not count, or its unset corners would be merged as if they were
        // positions. This happens for a region with neither features nor children.
        if (!other.mIsEmpty) {
            Add(other.low);
            Add(other.high);
        }
    }

    Position_t low, high;

private:
    bool mIsEmpty = true;
};

// A region in the tile's table.
struct Placed_t {
    const Level_t* level;
    const Region_t* region;
    // An index from 0 into the same vector, or nothing on the first level.
    std::optional<std::size_t> parent;
    Extent_t extent = {};        // of its features and its children
    // Stays 0 for a region without children, which is why the numbers start at 1.
    std::size_t firstChild = 0;  // from 1
    bool isLastChild = true;
};

// The children of each parent follow each other, so a recipe names them in the parents' order.
std::vector<Placed_t> PlaceRegions(const Tile_t& tile) {
    // Puts the regions of all levels into one vector, a level's parents lying directly before it.
    // `start` is where the current level begins and `parentsStart` where the one above does.
    std::vector<Placed_t> placed;
    std::size_t parentsStart = 0;
    for (const Level_t& level : tile.levels) {
        const std::size_t start = placed.size();
        for (const Region_t& region : level.regions) {
            Placed_t next{&level, &region, std::nullopt};
            if (start > 0) {
                // The recipe counts parents from 1 within the level above. With two regions on the
                // first level and three on the second, the third level has parentsStart 2, so its
                // `parent` 3 becomes index 2 + 3 - 1 = 4.
                next.parent = parentsStart + region.Value("parent", 1) - 1;
                // A parent of 0 is caught here too: it gives the index before parentsStart, or on
                // the second level wraps round to a huge number that fails the other test.
                Require(next.parent >= parentsStart && next.parent < start, "no such parent");
                std::size_t& firstChild = placed[*next.parent].firstChild;
                // The region is not in the vector yet, so its number from 1 is the present size
                // plus one. Later children leave the number alone.
                firstChild = firstChild != 0 ? firstChild : placed.size() + 1;
            }
            if (placed.size() > start) {
                // On the first level both parents are empty and so equal. The test passes there,
                // and just the last region of that level stays marked as a last child.
                Require(placed.back().parent <= next.parent,
                        "children out of their parents' order");
                placed.back().isLastChild = placed.back().parent != next.parent;
            }
            placed.push_back(next);
        }
        parentsStart = start;
    }
    return placed;
}

// Gives that of the tile.
Extent_t MeasureRegions(std::vector<Placed_t>& placed) {
    // Going backwards meets children before their parents, so an extent is complete by the time it
    // is added to its parent's. Regions of the first level go to the tile's extent instead.
    Extent_t whole;
    for (auto entry = placed.rbegin(); entry != placed.rend(); ++entry) {
        for (const Feature_t& feature : entry->region->features) {
            for (const Position_t& position : feature.positions) {
                entry->extent.Add(position);
            }
        }
        (entry->parent ? placed[*entry->parent].extent : whole).Add(entry->extent);
    }
    return whole;
}

// The constructor does all the collecting, and the const methods for the subfiles read the result,
// with `base` the offset at which the subfile will lie. The members are built in the order they
// are declared, and this order matters: the details and links take references to labels and shape
// codes, and the graph comes after the links because it may need what they set in the network. The
// tile is held by reference and must outlive the writer.
class TileWriter_t {
public:
    explicit TileWriter_t(const Tile_t& tile)
        : mTile(tile),
          mLabels(tile),
          mNetwork(tile),
          mLinks(tile, mLabels, mNetwork, mShapeCodes),
          mGraph(tile, mNetwork) {
        std::vector<Placed_t> placed = PlaceRegions(tile);
        mExtent = MeasureRegions(placed);
        for (const Placed_t& entry : placed) {
            AddRegion(entry);
        }
        // Closes the table with the end of the last region's data, as a region's data otherwise
        // ends where the next one's offset begins. The extended offsets get a closing row for the
        // same reason.
        mRegionTable += Number(mStandard.size(), 4);
        AddExtendedOffsets();
    }

    std::string Tre(std::size_t base) const;
    std::string Rgn(std::size_t base) const;
    std::string Lbl(std::size_t base) const;
    std::string Net(std::size_t base) const { return mLinks.Net(base, ShapeTableNumber()); }
    std::string Nod(std::size_t base) const { return mGraph.Nod(base); }
    std::string Dem(std::size_t base) const { return ElevationFile(mTile, base); }
    std::string Mar(std::size_t base) const { return SeaFile(mTile, base); }

    const Network_t& Network() const { return mNetwork; }
    const TileIds_t::Named_t& Points() const { return mPoints; }

private:
    void AddRegion(const Placed_t& entry);
    void NumberPoints(const Region_t& region);
    void AddExtendedOffsets();
    std::string TypeList(Kind_t kind, bool extended) const;
    void AddTypeLists(Subfile_t& tre) const;
    // It follows the other Huffman tables.
    int ShapeTableNumber() const {
        // Adds two truth values, so the number is 0, 1 or 2. It must agree with the order in which
        // Rgn() joins the tables.
        return !mLabels.huffmanTable.empty() + !SmallNumbersTable(mTile).empty();
    }

    const Tile_t& mTile;
    Labels_t mLabels;
    Network_t mNetwork;
    ShapeCodes_t mShapeCodes;
    Details_t mDetails{mTile, mLabels, mShapeCodes};
    Links_t mLinks;
    Graph_t mGraph;
    Extent_t mExtent;
    std::string mRegionTable, mExtendedOffsets, mStandard, mExtended[3];
    std::uint32_t mRegionCount = 0;
    TileIds_t::Named_t mPoints;  // the ids of those that have names
};

// Appends a region's row to the tables and its data to the sections. Call it once for a region and
// in the order of `placed`, since offsets, first children and point ids all count on that order.
void TileWriter_t::AddRegion(const Placed_t& entry) {
    const int shift = 24 - entry.level->Value("bits", 24);
    Require(shift >= 0 && shift < 24, "a level has 1 to 24 bits");
    const Position_t& low = entry.extent.low;
    const Position_t& high = entry.extent.high;
    // Rounds down to the grid of the level. With 20 bits the shift is 4, and a middle of 1003
    // becomes 62 * 16 = 992. A centre stated by the recipe is taken as it is.
    const Position_t middle{(low.east + high.east) / 2 >> shift << shift,
                            (low.north + high.north) / 2 >> shift << shift};
    const Position_t centre = entry.region->positions.empty() ? middle : entry.region->positions[0];
    const auto halfSize = [&](std::int64_t Position_t::*axis) {
        // Takes the farther side, in units of the level. The added unit makes up for what the
        // shift cuts off: 100 at shift 4 gives 6 + 1 = 7 units, which reach 112. The result must
        // fit 15 bits because bit 15 of the same field holds a flag.
        const std::int64_t units =
            (std::max(high.*axis - centre.*axis, centre.*axis - low.*axis) >> shift) + 1;
        Require(units <= 0x7FFF, "a region is too large for the bits of its level");
        return units;
    };
    const Region_t stored = mDetails.Stored(*entry.region);
    NumberPoints(stored);
    const RegionData_t data =
        WriteRegion({mTile, mLabels, mNetwork, mShapeCodes}, stored, centre, shift);
    const bool hasRoadReferences = data.kinds >> 4;
    const bool isLeaf = entry.level == &mTile.levels.back();
    // The offset is the section's size before this region's data is appended. It shares its four
    // bytes with the kinds, which start at bit 28, so the flag for road references goes to the top
    // bit of the half height. The last level has no children and leaves out the final field, which
    // makes its rows 14 bytes long instead of 16.
    mRegionTable += Number(mStandard.size() | std::int64_t{data.kinds} << 28, 4) +
                    Number(centre.east, 3) + Number(centre.north, 3) +
                    Number(halfSize(&Position_t::east) | entry.isLastChild << 15, 2) +
                    Number(halfSize(&Position_t::north) | hasRoadReferences << 15, 2) +
                    Number(entry.firstChild, isLeaf ? 0 : 2);
    // Has to come before the appending below, so that the row holds where this region's extended
    // data starts.
    AddExtendedOffsets();
    mStandard += data.standard;
    for (const Kind_t kind : gcKinds) {
        mExtended[kind] += data.extended[kind];
    }
}

// The indexed points come before the others, and extended ones are numbered by themselves.
void TileWriter_t::NumberPoints(const Region_t& region) {
    constexpr std::uint32_t cExtended = 0x8000;
    // The region's number, from 1, fills the upper 16 bits, and the point's number in the region
    // the lower ones. In the first region with two ordinary indexed points these get 0x10001 and
    // 0x10002, the first plain one 0x10003 and the first extended one 0x18001.
    std::uint32_t indexed = ++mRegionCount << 16;
    std::uint32_t extended = indexed | cExtended;
    std::uint32_t plain = indexed + std::ranges::count_if(region.features, [](const Feature_t& f) {
                              return f.kind == Point && f.Has("indexed");
                          });
    for (const Feature_t& feature : region.features) {
        if (feature.kind == Point) {
            std::uint32_t& last = feature.IsExtended()     ? extended
                                  : feature.Has("indexed") ? indexed
                                                           : plain;
            // Points without a name use up a number too, since the ids follow positions in the
            // data. If two points share a name, the later one keeps it.
            ++last;
            if (feature.Has("name")) {
                mPoints[feature.Text("name")] = last;
            }
        }
    }
}

// Adds one row of three offsets, 12 bytes in all, as declared in Tre().
void TileWriter_t::AddExtendedOffsets() {
    for (const std::string& section : mExtended) {
        mExtendedOffsets += Number(section.size(), 4);
    }
}

// Each type with its highest level, and with its subtype where the list has them.
std::string TileWriter_t::TypeList(Kind_t kind, bool extended) const {
    std::map<std::pair<int, int>, int> highestLevels;
    for (const Level_t& level : mTile.levels) {
        for (const Region_t& region : level.regions) {
            for (const Feature_t& feature : region.features) {
                if (feature.kind == kind && feature.IsExtended() == extended) {
                    // Does nothing for a type already seen, so the first level that has it counts.
                    // This gives the highest one because the levels run from parents to children.
                    highestLevels.try_emplace({feature.type, feature.subtype},
                                              NumberOf(level.Word(0)));
                }
            }
        }
    }
    std::string list;
    for (const auto& [type, level] : highestLevels) {
        // An entry has three bytes for points and extended types and two for other lines and
        // areas. The record sizes stated in AddTypeLists() must match this.
        list += Number(type.first - (extended ? gcFirstExtendedType[kind] : 0), 1) +
                Number(level, 1) + Number(type.second, extended || kind == Point);
    }
    return list;
}

void TileWriter_t::AddTypeLists(Subfile_t& tre) const {
    tre.Table(74, TypeList(Line, false), Number(2, 2));
    tre.Table(88, TypeList(Area, false), Number(2, 2));
    tre.Table(102, TypeList(Point, false), Number(3, 2));
    std::string lists, counts;
    for (const Kind_t kind : {Line, Area, Point}) {
        const std::string list = TypeList(kind, true);
        lists += list;
        // The three extended lists are joined without a mark between them, so their lengths in
        // entries of three bytes follow in the same order.
        counts += Number(list.size() / 3, 2);
    }
    tre.Table(138, lists, Number(3, 2) + counts);
}

std::string TileWriter_t::Tre(std::size_t base) const {
    constexpr int cAllThreeKinds = 0b111;
    Subfile_t tre("TRE", mTile.Value("tre", 295), base);
    // One is added to the upper bounds because the extent includes its outermost positions.
    tre.Put(21, Number(mExtent.high.north + 1, 3) + Number(mExtent.high.east + 1, 3) +
                    Number(mExtent.low.north, 3) + Number(mExtent.low.east, 3));
    std::string levels;
    for (const Level_t& level : mTile.levels) {
        // Bit 7 of the level's number is the flag `inherited`; the lower bits hold the number.
        levels += Number(NumberOf(level.Word(0)) | level.Has("inherited") << 7, 1) +
                  Number(level.Value("bits", 24), 1) + Number(level.regions.size(), 2);
    }
    tre.Table(33, levels);
    tre.Table(41, mRegionTable);
    std::string copyrights;
    for (const std::string& text : mTile.copyrights) {
        copyrights += Number(mLabels.references.at(text), 3);
    }
    tre.Table(49, copyrights, Number(3, 2));
    tre.Put(63, Number(mTile.Value("properties", 0), 4));
    tre.Put(69, Number(mTile.Value("kind", 0), 1));
    tre.Put(116, Number(mTile.Value("id", 1), 4));
    tre.Put(120, Number(mTile.Value("scale", 0), 4));
    tre.Table(124, mExtendedOffsets, Number(12, 2) + Number(cAllThreeKinds, 4));
    tre.Table(174, Number(mTile.Value("family", 0), 2), Number(2, 2));
    if (!mTile.Has("unlisted")) {
        AddTypeLists(tre);
    }
    return tre.Bytes();
}

std::string TileWriter_t::Rgn(std::size_t base) const {
    // Indexed by Kind_t, so the order of these offsets depends on the values of that enum.
    constexpr std::size_t cExtendedSectionAt[] = {29, 57, 85};
    Subfile_t rgn("RGN", mTile.Value("rgn", 125), base);
    rgn.Table(21, mStandard);
    for (const Kind_t kind : gcKinds) {
        rgn.Table(cExtendedSectionAt[kind], mExtended[kind], FieldDeclarations(mTile, kind));
    }
    rgn.Table(113, mLabels.huffmanTable + SmallNumbersTable(mTile) + mShapeCodes.Table());
    // The shape table is the last one, so its number plus one is the count of tables. With both
    // others present this is 3, stored as 6.
    rgn.Put(121, Number(mTile.Has("huffman") ? (ShapeTableNumber() + 1) << 1 : 0, 4));
    return rgn.Bytes();
}

std::string TileWriter_t::Lbl(std::size_t base) const {
    Subfile_t lbl("LBL", mTile.Value("lbl", 681), base);
    lbl.Table(21, mLabels.data,
              Number(mTile.Value("shift", 0), 1) + Number(mTile.Value("coding", 9), 1));
    lbl.Put(170, Number(mTile.Value("codepage", 1252), 2) + Number(mTile.Value("sort", 1), 2));
    lbl.Table(208, mTile.charts, Number(46, 2));
    lbl.Table(292, mLabels.dictionary, Number(3, 2));
    lbl.Table(422, mTile.zones);
    AddPlaces(mTile, mLabels, lbl);
    mDetails.AddTables(lbl);
    AddPrepositions(mTile, mLabels, lbl);
    return lbl.Bytes();
}

// A further subfile gets a row here.
constexpr struct {
    const char* extension;
    // Where the container's header keeps the subfile's offset; not used when the subfiles are
    // files of their own.
    std::size_t slotInContainer;
    std::string (TileWriter_t::*write)(std::size_t base) const;
} cSubfiles[] = {
    {".TRE", 25, &TileWriter_t::Tre}, {".RGN", 29, &TileWriter_t::Rgn},
    {".LBL", 33, &TileWriter_t::Lbl}, {".NET", 37, &TileWriter_t::Net},
    {".NOD", 41, &TileWriter_t::Nod}, {".DEM", 45, &TileWriter_t::Dem},
    {".MAR", 49, &TileWriter_t::Mar},
};

template <typename Named>
std::map<std::string, std::uint32_t> IdsOf(const std::vector<Named>& all) {
    std::map<std::string, std::uint32_t> ids;
    for (const Named& each : all) {
        // Nameless entries are left out, as they would all fall on the same empty key.
        if (!each.name.empty()) {
            ids[each.name] = each.id;
        }
    }
    return ids;
}

void AddTile(const Tile_t& tile, Files_t& files, Ids_t* ids) {
    const TileWriter_t writer(tile);
    // Read before any subfile is written, so the ids must be final once the writer is constructed.
    if (ids != nullptr) {
        (*ids)[tile.Word(0)] = {IdsOf(writer.Network().nodes), IdsOf(writer.Network().links),
                                writer.Points()};
    }
    if (!tile.Has("container")) {
        for (const auto& subfile : cSubfiles) {
            // The base is 0 because the subfile starts its own file. An empty one makes no file.
            if (const std::string bytes = (writer.*subfile.write)(0); !bytes.empty()) {
                files[tile.Word(0) + subfile.extension] = bytes;
            }
        }
        return;
    }
    Subfile_t container("QMP", tile.Value("qmp", 61));
    for (const auto& subfile : cSubfiles) {
        // The subfile must be written for the very place it will take, so End() is read for the
        // base and the slot before Append() moves it. A subfile without content leaves 0 in its
        // slot.
        const std::string bytes = (writer.*subfile.write)(container.End());
        container.Put(subfile.slotInContainer, Number(bytes.empty() ? 0 : container.End(), 4));
        container.Append(bytes);
    }
    files[tile.Word(0) + ".QMP"] = container.Bytes();
}

}  // namespace

Files_t MakeFiles(const std::string& text, Ids_t* ids) {
    Ids_t ownIds;
    // The views and transit files below need the ids even if the caller does not want them.
    ids = ids != nullptr ? ids : &ownIds;
    Recipe_t recipe = ReadRecipe(text);
    Files_t files;
    for (Tile_t& tile : recipe.tiles) {
        // Must run before AddTile(), which writes the tile in the state this call leaves it in.
        if (const std::string table = ResolveHouses(tile); !table.empty()) {
            files[tile.Word(0) + ".SID"] = table;
        }
        AddTile(tile, files, ids);
    }
    for (const Partitions_t& file : recipe.partitionFiles) {
        files[file.Word(0) + ".SID"] = PartitionFile(file);
    }
    for (const Line_t& sort : recipe.sortFiles) {
        files[sort.Word(0) + ".SRT"] = SortFile(sort);
    }
    for (const Group_t& index : recipe.indexes) {
        files[index.Word(0) + ".MDR"] = IndexFile(recipe, index);
    }
    for (const Group_t& side : recipe.sideFiles) {
        // The order of the tests matters: an option `maps` decides for any command not matched
        // above it, `traffic` included. What matches nothing is written as stable ids.
        files[side.Word(0)] = side.command == "types"     ? TypesFile(side)
                              : side.command == "transit" ? TransitFile(side, recipe, *ids)
                              : side.command == "views"   ? ViewsFile(side, recipe, *ids)
                              : side.Has("maps")          ? TrafficRecords(side)
                              : side.command == "traffic" ? TrafficFile(side)
                                                          : StableIdsFile(side);
    }
    return files;
}

Files_t WriteFiles(const std::string& recipe, const std::filesystem::path& folder, Ids_t* ids) {
    const Files_t files = MakeFiles(recipe, ids);
    WriteFiles(files, folder);
    return files;
}

void WriteFiles(const Files_t& files, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    for (const auto& [name, bytes] : files) {
        // A name may itself contain folders, which have to exist before the stream can open the
        // file.
        std::filesystem::create_directories((folder / name).parent_path());
        // The flush makes a failed write show up in this test; otherwise the last bytes would go
        // out in the destructor, which reports nothing. Binary mode keeps line-feed bytes from
        // being translated on Windows.
        if (!(std::ofstream(folder / name, std::ios::binary) << bytes << std::flush)) {
            throw std::runtime_error("cannot write " + name);
        }
    }
}

}  // namespace map_writer
