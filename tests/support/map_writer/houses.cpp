/*
 * Packs a tile's house lines into bit streams of numbers, positions and suffixes, one set per
 * road, and hands them to the roads as text. ResolveHouses groups the lines by road and runs three
 * packers over each group in the same order, so that the n-th position and the n-th suffix belong
 * to the same house. The packed bytes become hex digits in the road's options or, if the tile asks
 * for a table, go there while the road keeps a short key. The tile is changed in place, so
 * whatever writes its roads has to run afterwards.
 */
#include "support/map_writer/houses.h"

#include <map>
#include <vector>

#include "support/map_writer/places.h"

namespace map_writer {
namespace {

constexpr int cPointKind = 17;

// Every range has its own scheme and format, and numbers on one side only.
class PointNumbers_t {
public:
    PointNumbers_t() {
        // Seven bits: 2 in the lowest two and 31 - 1 = 30 above them, which makes 122. The second
        // copy starts at bit 7, and the last 6 of the 20 bits stay 0.
        constexpr int cSignedAndWide = 2 | (cFieldBits - 1) << 2;
        mBits.LowestFirst(cSignedAndWide | cSignedAndWide << 7, 20);
    }

    void SkipNode() { mBits.LowestFirst(0b110, 3 + 6); }

    // The first number is stored as its distance from the end of the range before. After first 10
    // and count 5 the end is 15, so a next range from 20 stores 5 and one from 3 stores -12. Calls
    // must therefore follow the order of the road.
    void Add(bool onB, std::int64_t first, std::int64_t count, int variant, bool endsNode) {
        constexpr int cAllNumbers = 3;
        mBits.LowestFirst(cAllNumbers << (onB ? 4 : 2), 6);
        mBits.LowestFirst(onB ? 2 : 1, 3);
        mBits.LowestFirst(cPointKind | variant << 5, 8);
        mBits.LowestFirst(1, 3);
        mBits.LowestFirst(first - mEnd, cFieldBits);
        mBits.LowestFirst(count, cFieldBits);
        mBits.LowestFirst(endsNode, 1);
        mEnd = first + count;
    }

    const std::string& Bytes() const { return mBits.Bytes(); }

private:
    static constexpr int cFieldBits = 31;

    Bits_t mBits;
    std::int64_t mEnd = 0;
};

std::string Numbers(const std::vector<Line_t>& houses) {
    PointNumbers_t numbers;
    std::int64_t segment = 0;
    for (auto house = houses.begin(); house != houses.end(); ++house) {
        // `segment` is the next one still open. With houses in segments 0, 0 and 2, the second
        // house closes 0, one skip stands for 1, and the third house closes 2. A house of segment
        // 0 behind them would fail here.
        Require(house->Value("segment", 0) >= segment,
                "houses come in the order of their segments");
        for (; segment < house->Value("segment", 0); ++segment) {
            numbers.SkipNode();
        }
        const bool endsNode = house + 1 == houses.end() || house[1].Value("segment", 0) != segment;
        const bool hasTrail = house->Has("trail");
        const int variant = house->Value("variant", hasTrail ? 1 : house->Has("suffix") ? 6 : 5);
        // With a trail the line becomes two ranges. The first takes variant 0 and leaves the node
        // open; the trail, a range of one number, carries the real variant and the end of the
        // node.
        numbers.Add(house->Has("B"), NumberOf(house->Word(0)),
                    house->Value("count", house->Texts("along").size()), hasTrail ? 0 : variant,
                    endsNode && !hasTrail);
        if (hasTrail) {
            numbers.Add(house->Has("B"), house->Value("trail", 0), 1, variant, endsNode);
        }
        segment += endsNode;
    }
    return numbers.Bytes();
}

// A house without `ahead` costs a single 0 bit. Otherwise the sign goes in its own bit, since the
// amount is stored without it, and the direction takes 8 bits only if it is given.
void PutOffset(Bits_t& bits, const Line_t& house) {
    bits.HighestFirst(house.Has("ahead"), 1);
    if (house.Has("ahead")) {
        bits.HighestFirst(house.Value("ahead", 0) < 0, 1);
        bits.HighestFirst(house.Has("direction"), 1);
        bits.HighestFirst(house.Value("direction", 0), house.Has("direction") ? 8 : 0);
        PutSmallNumber(bits, std::abs(house.Value("ahead", 0)));
        bits.HighestFirst(1, 1);
        PutSmallNumber(bits, house.Value("left", 0));
    }
}

// Steps have 19 bits, and the whole road is 2^18 of them.
std::string Positions(const std::vector<Line_t>& houses) {
    Bits_t bits;
    std::int64_t last = 0;
    for (const Line_t& house : houses) {
        for (const std::string& percent : house.Texts("along")) {
            // 50 percent gives 131072, and 100 percent gives 2^18, which is why a step needs a
            // 19th bit. `last` runs on from one house to the next, so steps are relative across
            // the whole road.
            const std::int64_t along = (NumberOf(percent) << 18) / 100;
            const bool isFirst = bits.Bytes().empty();
            bits.HighestFirst(isFirst ? 0b1111 : 0, isFirst ? 4 : 1);
            bits.HighestFirst(along - last, 19);
            PutOffset(bits, house);
            bits.HighestFirst(0, 1);
            last = along;
        }
    }
    return bits.Bytes();
}

// A suffix is in language 1, and may have a second one in English.
std::string Suffixes(const std::vector<Line_t>& houses, const Labels_t& labels) {
    Bits_t bits;
    bits.LowestFirst(0b1111, 4);
    const auto put = [&](bool goesOn, int language, const std::string& text) {
        bits.LowestFirst(goesOn | language << 1 | labels.references.at(text) << 7, 1 + 6 + 22);
    };
    for (const Line_t& house : houses) {
        // Repeats the suffix for each position of the house, to keep this stream in step with
        // Positions.
        for (std::size_t i = 0; i < house.Texts("along").size(); ++i) {
            put(house.Has("english"), 1, house.Text("suffix"));
            if (house.Has("english")) {
                put(false, 4, house.Text("english"));
            }
        }
    }
    return bits.Bytes();
}

std::string HexOf(const std::string& bytes) {
    std::string digits;
    // Unsigned, because a byte from 0x80 on would otherwise shift to a negative index.
    for (const unsigned char byte : bytes) {
        digits += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    }
    return digits;
}

// For one map, whose keys lead to places of four bytes.
std::string TableFile(const Tile_t& tile, const std::string& keys, const std::string& data) {
    // These offsets are the sums of the field sizes below: 10 + 4 + 12 + 12 + 4 = 42, then 36
    // bytes of body and 12 for the map. The key table has 16 bytes before its keys, so with two
    // keys the data begins at 90 + 16 + 8 = 114. A changed field must change them too.
    constexpr std::size_t cBodyAt = 42, cMapsAt = cBodyAt + 36, cKeysAt = cMapsAt + 12;
    const std::string keyTable = Number(12, 4) + Number(1 | 4 << 1, 12) + keys;
    return "BRELKO SID" + Number(28, 4) + Number(1, 12) + Number(1, 12) + Number(cBodyAt, 4) +
           Number(32, 4) + Number(0, 12) + Number(cMapsAt, 8) + Number(cKeysAt, 4) +
           Number(data.size(), 4) + Number(cKeysAt + keyTable.size(), 4) +
           Number(tile.Value("id", 1), 12) + keyTable + data;
}

}  // namespace

std::string ResolveHouses(Tile_t& tile) {
    std::map<std::size_t, std::vector<Line_t>> byRoad;
    for (const Line_t& house : tile.places.All("house")) {
        byRoad[house.Value("road", 0)].push_back(house);
    }
    // Comes before the check of the format, so that tiles of other formats pass as long as they
    // have no houses.
    if (byRoad.empty()) {
        return "";
    }
    Require(tile.Value("format", 1) == 2, "only format 2 has houses");
    const Labels_t labels(tile);
    const int numbersTable = !labels.huffmanTable.empty();
    tile.options["netflags"] =
        std::to_string(tile.Value("netflags", 0) | numbersTable << 6 | numbersTable << 10);
    std::string keys, data;
    for (const auto& [road, houses] : byRoad) {
        std::string points = Number(1, 1) + WithLength(Number(3, 1) + WithLength(Numbers(houses)) +
                                                       WithLength(Positions(houses)) +
                                                       WithLength(Suffixes(houses, labels)));
        if (tile.Has("house-table")) {
            // The number of the key is taken before the key is added, so it counts from 0. The key
            // itself is the place in `data` where the points are about to go.
            const std::size_t key = keys.size() / 4;
            keys += Number(data.size(), 4);
            data += WithLength(points);
            points = Number(2 << 1, 1) + Number(key, 2);
        }
        tile.roads.at(road).options["points"] = HexOf(points);
    }
    return tile.Has("house-table") ? TableFile(tile, keys, data) : "";
}

}  // namespace map_writer
