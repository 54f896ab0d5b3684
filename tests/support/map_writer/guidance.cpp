/*
 * Encodes what guidance needs beyond the graph: sign lists and text tables of links, prepositions
 * in the label subfile, landmark data and a separate file of junction views. GuidanceTexts() names
 * the texts that the labels must contain before WriteSigns() and AddPrepositions() look them up.
 * WriteSigns() also needs the links' ids, and must run before a format 1 graph is built, which
 * copies its results. ViewsFile() stands apart and groups paths by map and link, taking the ids of
 * a finished recipe.
 */
#include "support/map_writer/guidance.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

namespace map_writer {
namespace {

constexpr int cBytesForBoth = 0b1010;  // as a layout byte
constexpr const char* cSignLists[] = {"exit", "route", "towards"};

// `sign=LINK,KEY,POSITION`.
std::string SignList(const Link_t& link, const Network_t& network) {
    // A `sign` is encoded from its parts and takes precedence over `signs`, which gives the bytes
    // as they are. With neither, the list is empty.
    const std::vector<std::string> sign = link.Texts("sign");
    if (sign.empty()) {
        return link.Has("signs") ? WithLength(BytesOf(link.Text("signs"))) : "";
    }
    return WithLength(Number(cBytesForBoth, 1) + Number(NumberOf(sign.at(2)), 1) +
                      Number(NumberOf(sign.at(1)), 1) +
                      Number(network.links[network.LinkNamed(sign[0])].id, 3));
}

std::string TextTable(const Link_t& link, const Labels_t& labels) {
    int lists = 0;
    std::string entries;
    for (int list = 0; list < 3; ++list) {
        const std::vector<std::string> texts = link.Texts(cSignLists[list]);
        for (const std::string& text : texts) {
            lists |= 1 << list;
            // An exit is a hexadecimal number, not a label. Bit 23 marks the last entry of each
            // list, so a lone exit 12 becomes 0x800012. The test compares addresses because a list
            // may hold the same text twice.
            entries += Number((list == 0 ? NumberOf("0x" + text) : labels.references.at(text)) |
                                  (&text == &texts.back()) << 23,
                              3);
        }
    }
    if (lists == 0) {
        return link.Has("texts") ? WithLength(BytesOf(link.Text("texts"))) : "";
    }
    return WithLength(Number(cBytesForBoth, 1) + Number(1, 1) + Number(link.Value("key", 0), 1) +
                      Number(0, 1) + WithLength(Number(lists, 1) + entries));
}

struct Path_t : Line_t {
    std::vector<std::pair<Line_t, std::size_t>> images;  // with the index of its resource
    std::uint32_t node = 0;
};

// `moves=VALUE:BITS,…`. The area's size begins at any bit, and counts from its first byte.
void PutMoves(const Path_t& path, Bits_t& bits) {
    std::vector<std::pair<int, int>> fields;
    // Starts with the bits already used in the last byte, as the area counts from there. In a path
    // record that is one bit, so moves of 3 and 5 bits make 9, thus 2 bytes, and the size is
    // written as 2 << 1 | 1 = 5.
    int width = (8 - bits.Spare()) % 8;
    for (const std::string& move : path.Texts("moves")) {
        const std::size_t colon = move.find(':');
        width +=
            fields.emplace_back(NumberOf(move.substr(0, colon)), NumberOf(move.substr(colon + 1)))
                .second;
    }
    bits.LowestFirst((width + 7) / 8 << 1 | 1, fields.empty() ? 0 : 8);
    for (const auto& [value, count] : fields) {
        bits.LowestFirst(value, count);
    }
}

std::string PathRecord(const Path_t& path, bool isLast, int resourceBits) {
    Bits_t bits, images;
    // The number of positions has only bit 0, as bit 1 is taken, so a path can have at most one.
    bits.LowestFirst(path.positions.size() | path.Has("by-link") << 1 |
                         path.Value("count", path.Texts("moves").size()) << 2 | isLast << 7 |
                         path.Has("special") << 14,
                     16);
    bits.LowestFirst(path.node | !path.Has("against") << 24, 25);
    // Map units become 28-bit units, hence the factor of 16.
    for (const Position_t& position : path.positions) {
        bits.LowestFirst(position.north * 16, 28);
        bits.LowestFirst(position.east * 16, 28);
    }
    PutMoves(path, bits);
    for (const auto& [image, resource] : path.images) {
        images.LowestFirst(resource, resourceBits);
        images.LowestFirst((image.Has("night") ? 0 : 1) | image.Value("language", 4) << 1 |
                               (&image == &path.images.back().first) << 7,
                           8);
    }
    return WithLength(bits.Bytes() + WithLength(images.Bytes()));
}

std::string PathList(const std::vector<Path_t>& paths, int resourceBits) {
    constexpr int cFlagsOfTwoBytes = 1 << 1;
    int flags = cFlagsOfTwoBytes;
    std::string records;
    for (const bool second : {false, true}) {
        const auto belongs = [&](const Path_t& path) { return path.Has("second") == second; };
        auto left = std::ranges::count_if(paths, belongs);
        // Paths without `second` come first, then those with it. Each group has its own flag and
        // its own last record, for which `left` counts down. One path of each kind gives 1 + 2 + 8
        // = 11.
        flags |= (left > 0) << (second ? 3 : 0);
        for (const Path_t& path : paths) {
            records += belongs(path) ? PathRecord(path, --left == 0, resourceBits) : "";
        }
    }
    return Number(flags, 1) + records;
}

}  // namespace

std::vector<std::string> GuidanceTexts(const Tile_t& tile) {
    std::vector<std::string> texts = tile.Texts("prepositions");
    for (const Line_t& road : tile.roads) {
        // Skips the exits, which need no label.
        for (const char* const list : {cSignLists[1], cSignLists[2]}) {
            std::ranges::copy(road.Texts(list), std::back_inserter(texts));
        }
    }
    return texts;
}

void WriteSigns(Network_t& network, const Labels_t& labels) {
    for (Link_t& link : network.links) {
        link.signList = SignList(link, network);
        link.textTable = TextTable(link, labels);
    }
}

std::string LandmarkData(const Line_t& rule) {
    constexpr int cHasIds = 1 << 10;
    return Number(rule.Value("attributes", 0) | cHasIds, 2) + Number(rule.Value("distance", 0), 4) +
           Number(rule.Value("preposition", 0), 1) + Number(rule.Value("name", 0), 3);
}

// Each has one text, in English.
void AddPrepositions(const Tile_t& tile, const Labels_t& labels, Subfile_t& lbl) {
    constexpr int cEnglish = 4, cWidths = 7 << 4 | 7 << 9 | 23 << 12 | 6 << 22;
    std::string records, texts;
    for (const std::string& text : tile.Texts("prepositions")) {
        // The record gives the place of its text in bytes: 0, 4, 8 and so on. It is taken before
        // the text is added.
        records += Number(texts.size(), 1) + Number(1, 1);
        texts += Number(labels.references.at(text), 3) + Number(cEnglish, 1);
    }
    if (!records.empty()) {
        // End() is read before the records are added, so adding their size gives the place where
        // the texts go right afterwards.
        lbl.Table(596, records,
                  Number(16, 2) + Number(cWidths, 4) + Number(lbl.End() + records.size(), 4));
        lbl.Append(texts);
    }
}

std::string ViewsFile(const Group_t& views, const Recipe_t& recipe, const Ids_t& ids) {
    constexpr int cDeltaBits = 22, cLinkRecordBits = 43, cMapRecordSize = 18;
    std::map<std::int64_t, std::map<std::uint32_t, std::vector<Path_t>>> byMap;
    std::string resources;
    Path_t* path = nullptr;
    for (const Line_t& item : views.items) {
        if (item.command == "path") {
            const TileIds_t& named = ids.at(item.Word(0));
            const auto tile = std::ranges::find(recipe.tiles, item.Word(0),
                                                [](const Tile_t& t) { return t.Word(0); });
            // The maps sort by map id and then link id, and the output follows that order. The
            // pointer is valid until the next path is added to the same list, and by then it has
            // been set anew.
            path = &byMap[tile->Value("id", 0)][named.links.at(item.Word(1))].emplace_back(
                Path_t{item, {}, named.nodes.at(item.Word(2))});
            continue;
        }
        Require(path != nullptr, "an image belongs to no path");
        // The size at this moment is the byte offset at which the image's data will begin.
        path->images.emplace_back(item, resources.size());
        std::string data = BytesOf(item.Word(0));
        // The mask covers the data but not the length before it. A mask of 0 changes nothing.
        for (char& byte : data) {
            byte ^= views.Value("mask", 0);
        }
        resources += WithLength(data);
    }

    Bits_t links;
    std::string paths, maps;
    // Kept for a second loop, because the widths of the last two fields depend on the final sizes
    // of all links and paths.
    std::vector<std::array<std::int64_t, 3>> starts;
    std::size_t linkCount = 0;
    for (const auto& [mapId, byLink] : byMap) {
        const std::size_t base = paths.size();
        starts.push_back({mapId, std::int64_t(linkCount * cLinkRecordBits), std::int64_t(base)});
        for (const auto& [link, itsPaths] : byLink) {
            // Path offsets count from the map's own base, in the bits above the link id. Link
            // records are packed without padding, so after a map with 3 links the next one starts
            // at bit 129.
            links.LowestFirst(link | std::int64_t(paths.size() - base) << cDeltaBits,
                              cLinkRecordBits);
            // All resources are known by now, so one width suits every offset. The `| 1` keeps it
            // at one bit or more.
            paths += PathList(itsPaths, std::bit_width(resources.size() | 1));
            ++linkCount;
        }
    }
    for (const auto& [mapId, linkBit, pathBase] : starts) {
        maps += Number(mapId, 4) + Number(0, 3) + Number(cDeltaBits - 9, 1) +
                Number(cLinkRecordBits, 2) + Number(linkBit, WidthFor(links.Bytes().size() * 8)) +
                Number(pathBase, WidthFor(paths.size()));
        // Fills up the record just written. With 14 bytes in a second record, 32 / 18 + 1 = 2
        // records make 36 bytes. The fields must take fewer than 18 bytes for this.
        maps.resize((maps.size() / cMapRecordSize + 1) * cMapRecordSize);
    }
    Subfile_t file("JCV", 108);
    file.Put(21, views.Word(0).substr(0, 12));
    // End() gives the place of the maps only because it is read before they are appended. The same
    // holds for the resources below.
    file.Put(33, Number(file.End(), 4) + Number(cMapRecordSize, 2) + Number(maps.size(), 4));
    file.Append(maps);
    file.Table(60, links.Bytes());
    file.Table(68, paths);
    file.Put(47, Number(file.End(), 4) + Number(0, 4) + Number(resources.size(), 4) +
                     Number(views.Value("mask", 0), 1));
    file.Append(resources);
    return file.Bytes();
}

}  // namespace map_writer
