/*
 * Builds the bytes of the sea, types, traffic and stable id subfiles from their recipe groups.
 * Each public function fills a Subfile_t: tables are appended at its end, and their positions are
 * put at fixed places in its header. Place does both halves, appending a table and returning its
 * position as bytes, so a table that points to others must be finished after they are placed. The
 * hash and id list helpers serve the stable ids alone.
 */
#include "support/map_writer/side_files.h"

#include <tuple>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

std::string Place(Subfile_t& file, const std::string& table) {
    // The end has to be read before the append moves it.
    const std::size_t at = file.End();
    file.Append(table);
    return Number(at, 4);
}

// The entry holds the position, the size of a record in `sizeOfThat` bytes, and the length of the
// table in bytes, not in records.
std::string Sized(Subfile_t& file, const std::string& table, int recordSize, int sizeOfThat) {
    return Place(file, table) + Number(recordSize, sizeOfThat) + Number(table.size(), 4);
}

// 255 needs 1 byte, 256 needs 2 and 65536 needs 3. Nothing larger than 3 is returned, so sizes
// must stay below 0x1000000.
int BytesNeeded(std::size_t size) {
    return size < 0x100 ? 1 : size < 0x10000 ? 2 : 3;
}

// All tables stay below 256 records, so every index is a byte.
std::string AddSeaLayer(const Group_t& sea, Subfile_t& mar) {
    std::string nodes, adjacencies, back, vertices, bridges;
    const std::vector<Line_t> passages = sea.All("passage");
    Bits_t radii;
    int node = 0, radiusBits = 0;
    for (const Line_t& haven : sea.All("haven")) {
        // Both counts are taken before this haven's passages are added, so they are the indexes of
        // its first entries. The mark takes bit 7, which leaves 7 bits for the adjacency. The
        // radius is found by its bit offset, 10 for the third one, and 0xFF means none.
        nodes += Number(adjacencies.size() / 4 | haven.Has("marked") << 7, 1) +
                 Number(back.size(), 1) + Number(haven.Has("radius") ? radiusBits : 0xFF, 1);
        if (haven.Has("radius")) {
            // A radius has 4 bits above a low bit of 1, so it may go up to 15: 3 is written as 7.
            radii.LowestFirst(haven.Value("radius", 0) << 1 | 1, 5);
            radiusBits += 5;
        }
        bridges += haven.Has("bridge") ? Number(node, 1) + Number(haven.Value("bridge", 0), 2) : "";
        for (std::size_t i = 0; i < passages.size(); ++i) {
            const std::int64_t from = NumberOf(passages[i].Word(0)),
                               to = NumberOf(passages[i].Word(1));
            if (from == node) {
                // Passage i must become adjacency i, since its vertices are numbered 2 * i and 2 *
                // i + 1 and `back` refers to it by i. That holds only if the passages are sorted
                // by their first haven.
                Require(adjacencies.size() / 4 == i && passages[i].positions.size() == 2,
                        "passages have two positions, and the order of their first havens");
                adjacencies += Number(from + 1, 1) + Number(to + 1, 1) + Number(2 * i, 1) +
                               Number(2 * i + 1, 1);
                for (const Position_t& p : passages[i].positions) {
                    // North times 16 has the low 15 bits and east times 16 the ones above, so
                    // north must lie from 0 to 2047. North 2 and east 1 give 32 + 16 * 32768 =
                    // 524320.
                    vertices += Number(p.north * 16 | p.east * 16 << 15, 4);
                }
            }
            // Passages that end at this haven. As the havens are taken in turn, those of one haven
            // lie together.
            back += to == node ? Number(i, 1) : "";
        }
        ++node;
    }
    // The tables are placed while the header is put together, so its entries and the tables have
    // the same order. The finished header has 92 bytes: 8, five entries of 12, 8 for the radii, 12
    // for the bridges and 4. SeaFile states that size.
    std::string header = Number(NumberOf(sea.Word(0)), 4) + Number(2, 4);
    for (const auto& [table, size] :
         {std::pair{nodes, 3}, {vertices, 4}, {Number(0, 12), 12}, {adjacencies, 4}, {back, 1}}) {
        header += Sized(mar, table, size, 4);
    }
    header += Place(mar, radii.Bytes()) + Number(radii.Bytes().size(), 4);
    return header + Sized(mar, bridges, 3, 4) + Number(7, 1) + Number(1, 1) + Number(4, 1) +
           Number(0, 1);
}

// Records by key, in a section that two indexes may share.
struct Section_t {
    void Add(std::int64_t key, const std::string& record, int whichIndex = 0) {
        // The offset is the length before the record is added. If a key comes twice, the later
        // record takes over the index entry, and the bytes of the earlier one stay in the data.
        offsets[whichIndex][key] = data.size();
        data += record;
    }
    // The width of the offsets depends on the size of the data, so all records must have been
    // added. The map yields the keys in rising order.
    std::string Index(Subfile_t& typ, int keySize, int whichIndex = 0) const {
        std::string index;
        for (const auto& [key, offset] : offsets[whichIndex]) {
            index += Number(key, keySize) + Number(offset, BytesNeeded(data.size()));
        }
        return Sized(typ, index, keySize + BytesNeeded(data.size()), 2);
    }

    std::string data;
    std::map<std::int64_t, std::size_t> offsets[2];
};

void AddStyles(const Group_t& types, Subfile_t& typ) {
    for (const auto& [name, kind, dataAt, indexAt] :
         {std::tuple{"point", Point, 23, 51}, {"line", Line, 31, 61}, {"area", Area, 39, 71}}) {
        Section_t section;
        for (const Line_t& style : types.All("style")) {
            if (style.Word(0) == name) {
                const std::int64_t type = NumberOf(style.Word(1)),
                                   first = gcFirstExtendedType[kind];
                // The low 5 bits of a key are the subtype, the type is above them, and qualifiers
                // begin at bit 16. Type 2 with subtype 3 gives 2 * 32 + 3 = 67. Extended types are
                // moved to start at 0x100, so that they don't meet the plain ones.
                section.Add((type < first ? type : type - first + 0x100) * 32 +
                                style.Value("subtype", 0) + (style.Value("qualifiers", 0) << 16),
                            BytesOf(style.Word(2)), style.Has("qualifiers"));
            }
        }
        typ.Table(dataAt, section.data);
        typ.Put(indexAt, section.Index(typ, 2));
        // Styles with qualifiers are kept in the second index, as their keys need more than 2
        // bytes. It is written for lines only.
        if (kind == Line) {
            typ.Put(164, section.Index(typ, 4, 1));
        }
    }
}

void AddBrands(const Group_t& types, Subfile_t& typ) {
    Section_t logos;
    for (const Line_t& logo : types.All("logo")) {
        // Word 0 is the id of the logo; the other words are its images.
        std::string images = Number(logo.words.size() - 1, 1);
        for (std::size_t i = 1; i < logo.words.size(); ++i) {
            images += WithLength(BytesOf(logo.words[i]));
        }
        logos.Add(NumberOf(logo.Word(0)), images);
    }
    typ.Put(91, logos.Index(typ, 2) + Number(8, 1));
    typ.Table(102, logos.data);
    std::string labels, byId, byName;
    std::multimap<std::string, std::string> named;
    for (const Line_t& brand : types.All("brand")) {
        // The label is the offset of the name, so it is taken before the name is appended below.
        const std::string id = Number(NumberOf(brand.Word(0)), 2), label = Number(labels.size(), 2);
        byId += id + label + Number(brand.Value("language", 0) | brand.Has("default") << 7, 1);
        named.emplace(brand.Word(1), label + id);
        labels += brand.Word(1) + '\0';
    }
    // The multimap sorts by name and keeps equal names in the order of the recipe, while byId
    // follows the recipe throughout.
    for (const auto& [name, record] : named) {
        byName += record;
    }
    typ.Table(114, labels);
    // A record of byName has 4 bytes, and one of byId 5. The leading zeros make 022 and 0122
    // octal: 18 and 82.
    typ.Put(122, Number(4, 4) + Number(022, 4));
    typ.Table(130, byName);
    typ.Put(138, Number(5, 4) + Number(0122, 4));
    typ.Table(146, byId);
}

// The published hash lookup2.
std::uint32_t Hash(const std::string& key, std::uint32_t seed) {
    std::uint32_t s[3] = {0x9E3779B9, 0x9E3779B9, seed};
    auto& [a, b, c] = s;
    // The `<=` gives each key a last round with fewer than 12 bytes, even an empty one: a key of
    // 12 bytes takes two rounds. That round also adds the length to c.
    for (std::size_t at = 0; at <= key.size(); at += 12) {
        const bool isRest = key.size() - at < 12;
        c += isRest ? key.size() : 0;
        for (std::size_t i = 0; i < 12 && at + i < key.size(); ++i) {
            // Bytes fill a, b and c from the low end. In the last round the bytes of c move up by
            // one, since its lowest byte is taken by the length. The cast keeps bytes above 0x7F
            // from being extended with their sign.
            s[i / 4] += std::uint32_t{static_cast<std::uint8_t>(key[at + i])}
                        << 8 * (i % 4 + (isRest && i >= 8));
        }
        // a, b and c are names for the elements of s, so mixing them prepares the next round. The
        // arithmetic relies on unsigned wrapping.
        for (const auto& [x, y, z] : {std::tuple{13, 8, 13}, {12, 16, 5}, {3, 10, 15}}) {
            a = (a - b - c) ^ c >> x;
            b = (b - c - a) ^ a << y;
            c = (c - a - b) ^ b >> z;
        }
    }
    return c;
}

// One table of 256 slots, with a seed under which no keys meet. Most other keys get no index.
std::string HashTable(const std::vector<std::string>& keys) {
    for (int seed = 0;; ++seed) {
        Require(seed < 100'000, "too many keys, or one twice");
        std::string slots(256, '\xff');
        for (std::size_t i = 0; i < keys.size(); ++i) {
            // A slot holds the place of its key in `keys`, so callers must keep their records in
            // the same order.
            slots[Hash(keys[i], seed) % 256] = static_cast<char>(i);
        }
        // Keys that meet overwrite each other and leave too many empty slots. Three keys need 253
        // empty ones. Equal keys meet under every seed, and index 255 looks like an empty slot, so
        // 255 keys are the most.
        if (std::ranges::count(slots, '\xff') + keys.size() == slots.size()) {
            // The fields before the slots take 41 bytes, which is the value of the last of them.
            return Number(3, 1) + Number(seed, 4) + Number(1, 4) + Number(256, 4) +
                   Number(keys.size(), 16) + Number(256, 4) + Number(1, 4) + Number(41, 4) + slots;
        }
    }
}

// Ids of 40 bits above a base of 1000, and shares of 8. The word `back` begins the second list.
// An extra field has 12 bits, of which the low 8 hold the id's place in the line.
std::string IdLists(const Line_t& line, bool hasExtras) {
    Bits_t bits;
    for (std::size_t i = 0; i < line.words.size(); ++i) {
        // A list ends before the word `back` or at the end of the line. "1001 back 1002" gives two
        // lists of one id each: 1 with a closing bit of 1, as more follows, then 2 with a closing
        // bit of 0.
        const bool endsAll = i + 1 == line.words.size();
        const bool isLast = endsAll || line.words[i + 1] == "back";
        const int shares = !isLast + (line.command == "roadline");
        bits.LowestFirst(NumberOf(line.words[i]) - 1000, 40);
        // The place counts the word `back` too, and must stay below 256 to leave the upper 4 bits
        // as they are.
        bits.LowestFirst(0xF00 | i, hasExtras ? 12 : 0);
        bits.LowestFirst(line.Value("direction", 0), 1);
        bits.LowestFirst(isLast, 1);
        bits.LowestFirst(0x4040, 8 * shares);
        bits.LowestFirst(!endsAll, isLast);
        // Steps over the word `back`.
        i += isLast;
    }
    return bits.Bytes();
}

// A record of 16 bits for each line, and the lists that they lead to.
std::pair<std::string, std::string> RecordsAndLists(const Group_t& stable,
                                                    const std::string& command) {
    std::string records, lists;
    for (const Line_t& line : stable.All(command)) {
        // Records hold bit offsets, though each list starts on a whole byte. An adjacency of one
        // id without extras takes 43 bits, so 6 bytes, and the next record is 48. Two bytes for
        // the offset mean that lists must start below byte 8192.
        records += Number(lists.size() * 8, 2);
        lists += IdLists(line, stable.Has("extras"));
    }
    return {records, lists};
}

std::int64_t EntryWidths(const Group_t& stable) {
    return 39 | 7 << 6 | (stable.Has("extras") ? 12 << 11 : 0);
}

// The 1000 must match what IdLists subtracts. The 12 bytes returned here are counted in the fixed
// sizes 28 and 30 of the two callers.
std::string EntryBases(const Group_t& stable) {
    return Number(1000, 8) + Number(stable.Value("extras", 0), 3) +
           Number(stable.Has("extras") ? 8 : 0, 1);
}

std::string NodeBlock(const Group_t& stable, const std::string& map) {
    std::vector<std::string> keys;
    for (const Line_t& a : stable.All("adjacency")) {
        // Keys and records both follow the order of the adjacencies, so the index found by the
        // hash is also that of the record.
        keys.push_back('\0' + map + Number(a.Value("link", 0), 4) + Number(a.Value("from", 0), 4) +
                       Number(a.Value("to", 0), 4));
    }
    const std::string hash = HashTable(keys);
    const auto [records, lists] = RecordsAndLists(stable, "adjacency");
    // Four fields of 4 bytes and the 12 bytes of the bases make 28, where the hash table begins;
    // the records and then the lists come after it.
    return Number(EntryWidths(stable) | 15 << 17 | 15 << 25, 4) + Number(28, 4) +
           Number(28 + hash.size(), 4) + Number(28 + hash.size() + records.size(), 4) +
           EntryBases(stable) + hash + records + lists;
}

std::string RegionOfLines(const Group_t& stable) {
    const auto [records, lists] = RecordsAndLists(stable, "roadline");
    // Fields of 4, 4, 6 and 4 bytes and the bases make 30, where the records begin.
    return Number(EntryWidths(stable) | 15 << 17 | 15 << 22 | 7 << 27, 4) + Number(1, 4) +
           Number(30, 6) + Number(30 + records.size(), 4) + EntryBases(stable) + records + lists;
}

}  // namespace

std::string SeaFile(const Tile_t& tile, std::size_t base) {
    Subfile_t mar("MAR", 53, base);
    std::string layers;
    for (const Group_t& sea : tile.seas) {
        // The tables of a layer go into the subfile at once; the layer headers are gathered and
        // placed together behind them.
        layers += AddSeaLayer(sea, mar);
    }
    mar.Put(21, Place(mar, layers) + Number(0, 4) + Number(92, 8) + Number(layers.size(), 4));
    return layers.empty() ? "" : mar.Bytes();
}

std::string TypesFile(const Group_t& types) {
    Subfile_t typ("TYP", types.Value("header", 174));
    typ.Put(21, Number(1252, 2));
    AddStyles(types, typ);
    std::string order;
    for (const Line_t& layer : types.All("layer")) {
        for (const std::string& word : layer.words) {
            const std::int64_t type = NumberOf(word);
            // Types from 0x80 up are written as their low 7 bits with a mask: 0x85 becomes 5 with
            // a mask of 1 unless the recipe has another. Plain types have a mask of 0, and a
            // record of zeros closes each layer.
            order += Number(type % 0x80, 1) + Number(type >= 0x80 ? layer.Value("mask", 1) : 0, 4);
        }
        order += Number(0, 5);
    }
    typ.Put(81, Sized(typ, order, 5, 2));
    AddBrands(types, typ);
    return typ.Bytes();
}

// Locations, roads and areas have records of 7, 5 and 3 bytes, all zeros.
std::string TrafficFile(const Group_t& traffic) {
    constexpr std::pair<const char*, int> cTables[] = {
        {"locations", 7}, {"roads", 5}, {"areas", 3}};
    // Running offsets into one block of zeros, with the total at the end. One country with 2
    // locations and 1 road gives 0, 14, 19, 19.
    std::vector<std::size_t> starts{0};
    for (const Line_t& country : traffic.items) {
        for (const auto& [name, size] : cTables) {
            starts.push_back(starts.back() + country.Value(name, 0) * size);
        }
    }
    // The width depends on the total, so the offsets are worked out in a first pass and written in
    // a second one that visits the tables in the same order.
    const int width = BytesNeeded(starts.back());
    std::string countries;
    auto start = starts.begin();
    for (const Line_t& country : traffic.items) {
        countries += Number(23 << 18, 3) + Number(country.Value("value", 0), 6);
        for (const auto& [name, size] : cTables) {
            countries += Number(*start++, width) + Number(size, 2);
        }
        countries += Number(0, 4);
    }
    Subfile_t trf("TRF", 73);
    trf.Put(21, Number(12, 1));
    trf.Table(23, std::string(starts.back(), '\0'));
    // A country takes 3 + 6 + 4 bytes and, for each of the three tables, `width` + 2, so 19 + 3 *
    // width.
    trf.Put(49, Sized(trf, countries, 19 + 3 * width, 2));
    trf.Put(59, Sized(trf, Number(traffic.Value("map", 1), 4), 4, 2));
    return trf.Bytes();
}

// One map with one region. Its node blocks are all alike.
std::string StableIdsFile(const Group_t& stable) {
    Subfile_t g2s("G2S", 109);
    const std::string map = Number(stable.Value("map", 1), 4);
    g2s.Put(35, Number(39 | 7 << 8 | 31 << 13 | 7 << 19, 4) + Number(28, 2) + Number(41, 2) +
                    Number(1, 2));
    // The node block is placed once, and each record of `blocks` points to it. Only the keys
    // differ, so that each block can be looked up by its own number.
    const std::string block = Number(0, 1) + Place(g2s, NodeBlock(stable, map));
    std::vector<std::string> blockKeys;
    std::string blocks;
    for (int i = 0; i < stable.Value("blocks", 1); ++i) {
        blockKeys.push_back(map + Number(stable.Value("block", 0) + i, 4));
        blocks += block;
    }
    g2s.Put(45, Place(g2s, HashTable(blockKeys)));
    g2s.Put(53, Place(g2s, blocks));
    g2s.Put(61, map + Place(g2s, stable.Text("part")) + Number(0, 4) + Number(12, 2) +
                    Number(stable.Text("part").size() / 12, 2));
    g2s.Put(77, Place(g2s, Number(0, 1)) + Number(0, 4) + Number(1, 4) + Number(31 | 31 << 8, 4));
    g2s.Put(93, Place(g2s, HashTable({map})));
    // The inner call places the region and returns its position; the outer one places that
    // position as a table of its own. The directory below is reached by the same two steps.
    const std::string regions = Place(g2s, Place(g2s, RegionOfLines(stable)));
    const std::string directory = Number(stable.Value("region", 1), 4) + Number(32, 4) +
                                  Number(32, 4) + regions + Number(0, 4);
    g2s.Put(101, Place(g2s, Place(g2s, directory)));
    return g2s.Bytes();
}

}  // namespace map_writer
