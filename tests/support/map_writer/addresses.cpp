/*
 * Turns the address options of a road into the bytes that a map stores, in two formats. House
 * numbers become a stream of bits in which each range is told by its distance from the one before;
 * places become runs of segments with the same values. The classic functions pack the forms of the
 * parts into a two-byte head, the packed one uses a byte of flags. Both build on the same streams
 * and runs, but format 2 leaves out the first place of a road, which FirstPlace() supplies.
 */
#include "support/map_writer/addresses.h"

#include <array>
#include <vector>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

// "A/B", or one text for both sides.
std::array<std::string, 2> Sides(const std::string& text) {
    // Without a slash, npos makes both parts the whole text, since npos + 1 is 0. "5/" gives "5"
    // and an empty side B.
    const std::size_t slash = text.find('/');
    return {text.substr(0, slash), text.substr(slash + 1)};
}

// The values are stored in two bits, and All is Even | Odd.
enum Parity_t { NoNumbers, Even, Odd, All };

// As it is stored: the end lies one beyond the last number.
struct Range_t {
    Parity_t parity = NoNumbers;
    std::int64_t start = 0, end = 0;
};

// "1-9" gives Odd, 1 and 10; the falling "9-1" gives Odd, 9 and 0. A single "7" is its own first
// and last number, so it gives 7 and 8. Ends of different parity make the range All.
Range_t RangeOf(const std::string& text) {
    if (text.empty() || text == "none") {
        return {};
    }
    const std::size_t dash = text.find('-');
    const std::int64_t first = NumberOf(text.substr(0, dash));
    const std::int64_t last = NumberOf(text.substr(dash + 1));
    const Parity_t parity = first % 2 != last % 2 ? All : first % 2 == 0 ? Even : Odd;
    return {parity, first, last + (last < first ? -1 : 1)};
}

// Every field is signed, and as wide as can be.
class NumberStream_t {
public:
    NumberStream_t() {
        constexpr int cSignedAndWidest = 2 | 15 << 2;
        mBits.LowestFirst(cSignedAndWidest, 6);
        mBits.LowestFirst(cSignedAndWidest, 6);
        mBits.LowestFirst(0, 1 + 4 + 5);  // the numbers count from 0
    }

    void Add(Range_t a, Range_t b) {
        // Returns before the parities are compared, so a gap changes neither them nor the ends
        // that the next range counts from.
        if (a.parity == NoNumbers && b.parity == NoNumbers) {
            mBits.LowestFirst(0b110, 3 + 6);
            return;
        }
        if (const int parities = a.parity | b.parity << 2; parities != mParities) {
            mParities = parities;
            mBits.LowestFirst(parities << 2, 6);
        }
        if (a.parity == NoNumbers || b.parity == NoNumbers) {
            const bool isOnA = a.parity != NoNumbers;
            mBits.LowestFirst(1, 3);
            PutRange(isOnA ? a : b, isOnA ? mEndA : mEndB);
            // Both sides go on from the end of the side that has numbers, so a later range on the
            // other side counts from there too.
            mEndA = mEndB = isOnA ? mEndA : mEndB;
            return;
        }
        mBits.LowestFirst(1, 5);
        PutRange(a, mEndA);
        mBits.LowestFirst(0, 2);
        PutRange(b, mEndB);
    }

    const std::string& Bytes() const { return mBits.Bytes(); }

private:
    void PutRange(Range_t range, std::int64_t& lastEnd) {
        // Below 2^17, the difference of end and start fits a signed field of 18 bits.
        Require(std::max(range.start, range.end) < 1 << 17, "a house number is too high");
        // After 1-9 the last end is 10, so that 11-19 is written as 1 and 9.
        mBits.LowestFirst(range.start - lastEnd, 21);
        mBits.LowestFirst(range.end - range.start, 18);
        lastEnd = range.end;
    }

    Bits_t mBits;
    // A road that begins with odd numbers on A and even ones on B needs no change of parity.
    int mParities = Odd | Even << 2;
    std::int64_t mEndA = 0, mEndB = 0;
};

std::string Numbers(const Link_t& link) {
    if (!link.Has("numbers")) {
        return BytesOf(link.Text("stream"));
    }
    NumberStream_t stream;
    for (const std::string& segment : link.Texts("numbers")) {
        const auto [a, b] = Sides(segment);
        stream.Add(RangeOf(a), RangeOf(b));
    }
    return stream.Bytes();
}

std::size_t Segments(const Link_t& link) {
    return link.segmentPoints.size() - 1;
}

struct Places_t {
    std::int64_t a = 0, b = 0;

    friend bool operator==(const Places_t&, const Places_t&) = default;
};

// For each segment; the last that the road names holds for the rest.
std::vector<Places_t> PlacesOf(const Link_t& link, const std::string& option) {
    std::vector<Places_t> places;
    for (const std::string& segment : link.Texts(option)) {
        const auto [a, b] = Sides(segment);
        places.push_back({a.empty() ? 0 : NumberOf(a), b.empty() ? 0 : NumberOf(b)});
    }
    // A 0 stands for no place. Surplus entries are cut off; a road that names none keeps an empty
    // list, which differs from a list of zeros.
    if (!places.empty()) {
        places.resize(Segments(link), Places_t(places.back()));
    }
    return places;
}

enum Run_t { Both, SideA, SideB, Each, NoneOnBoth, NoneOnA, NoneOnB };

// The first run of format 2 leaves its first value to the street index.
std::string Run(Places_t before, Places_t now, int width, bool isDefaulted) {
    const auto run = [&](Run_t kind, std::int64_t first, std::int64_t second = 0) {
        return Number(kind << 5, 1) + Number(first, first != 0 && !isDefaulted ? width : 0) +
               Number(second, second != 0 ? width : 0);
    };
    if (now.a != 0 && now.b != 0) {
        return now.a == now.b ? run(Both, now.a) : run(Each, now.a, now.b);
    }
    if (now == Places_t()) {
        return run(NoneOnBoth, 0);
    }
    // When the other side was empty already, the value is written out. Otherwise that side ends
    // here and the run carries no value, so the remaining side must keep its own: 5/7 may become
    // 5/ but not 6/.
    if (now.a != 0 ? before.b == 0 : before.a == 0) {
        return run(now.a != 0 ? SideA : SideB, now.a + now.b);
    }
    Require(now.a == before.a || now.b == before.b, "one side can't end where the other changes");
    return run(now.a != 0 ? NoneOnB : NoneOnA, 0);
}

std::string Runs(const std::vector<Places_t>& places, int width, bool isDefaulted) {
    constexpr int cLongestRun = 32;
    std::string runs;
    std::size_t lead = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The low five bits count the further segments, up to 31. Forty equal segments make a run
        // of 32 and one of 8; a count beyond that would spill into the kind.
        if (i > 0 && places[i] == places[i - 1] && (runs[lead] + 1) % cLongestRun != 0) {
            ++runs[lead];
        } else {
            lead = runs.size();
            runs +=
                Run(i > 0 ? places[i - 1] : Places_t(), places[i], width, isDefaulted && i == 0);
        }
    }
    return runs;
}

struct PlaceKind_t {
    const char *option, *command;

    // As 0 means no place, one byte has room for 255 others.
    int Width(const Tile_t& tile) const { return tile.places.All(command).size() < 256 ? 1 : 2; }
};
// The order is part of the format: it decides the order of the lists and which bits of the head or
// flags belong to each.
constexpr PlaceKind_t cPlaceKinds[] = {{"codes", "code"}, {"towns", "town"}};

// Behind a size of one or two bytes; `form` tells which.
std::string WithShortLength(const std::string& bytes, int& form) {
    form = bytes.size() > 255;
    return Number(bytes.size(), 1 + form) + bytes;
}

std::string ClassicList(const std::vector<Places_t>& places, int width, int& form) {
    constexpr int cSingleValue = 2, cNoValues = 3;
    if (places.empty()) {
        form = cNoValues;
        return "";
    }
    const std::int64_t first = places.front().a;
    // A road with the same place on both sides of all its segments needs one value and no runs. A
    // list of zeros doesn't qualify and is stored as runs.
    if (first != 0 && std::ranges::count(places, Places_t{first, first}) == std::ssize(places)) {
        form = cSingleValue;
        return Number(first, width);
    }
    return WithShortLength(Runs(places, width, false), form);
}

std::string ExtraLists(const Link_t& link) {
    std::string lists;
    for (const std::string& list : link.Texts("lists")) {
        lists += BytesOf(list);
    }
    return lists;
}

}  // namespace

bool HasAddresses(const Link_t& link) {
    return std::ranges::any_of(
        std::array{"numbers", "stream", "towns", "codes", "extended", "lists", "masks", "points"},
        [&](const char* option) { return link.Has(option); });
}

std::string ClassicAddresses(const Tile_t& tile, const Link_t& link) {
    constexpr int cNoStream = 2;
    // The number of segments less one has the lowest ten bits of the head, hence 1024 at most.
    Require(Segments(link) <= 1024, "a road has too many segments for addresses");
    int forms[3] = {0, 0, cNoStream};
    std::string bytes;
    for (int i = 0; i < 2; ++i) {
        const PlaceKind_t& kind = cPlaceKinds[i];
        bytes += ClassicList(PlacesOf(link, kind.option), kind.Width(tile), forms[i]);
    }
    if (const std::string numbers = Numbers(link); !numbers.empty()) {
        bytes += WithShortLength(numbers, forms[2]);
    }
    // Three segments with one code throughout, no towns and no numbers give 2 | 2 << 10 | 3 << 12
    // | 2 << 14 = 47106, followed by the code.
    return Number((Segments(link) - 1) | forms[0] << 10 | forms[1] << 12 | forms[2] << 14, 2) +
           bytes;
}

std::string ClassicExtraAddresses(const Link_t& link, int& flags) {
    Require(link.Texts("lists").size() <= 3, "format 1 has three extra lists at most");
    // The number of lists takes bits 5 and 6, which is why three is the limit; bit 7 tells of the
    // extended stream.
    flags = link.Texts("lists").size() << 5 | link.Has("extended") << 7;
    int form = 0;
    const std::string stream = WithShortLength(BytesOf(link.Text("extended")), form);
    return ExtraLists(link) +
           (link.Has("extended") ? WithLength(Number(1 | form << 1, 1) + stream) : "");
}

std::string PackedAddresses(const Tile_t& tile, const Link_t& link) {
    std::vector<std::string> fields;
    for (const PlaceKind_t& kind : cPlaceKinds) {
        // The first run omits its value, so a label is needed to carry it.
        Require(FirstPlace(link, kind.option) == 0 || link.Has("label"),
                "in format 2 a road needs a label to begin with a place");
        fields.push_back(Runs(PlacesOf(link, kind.option), kind.Width(tile), true));
    }
    fields.push_back(Numbers(link));
    fields.push_back(BytesOf(link.Text("extended")));
    int flags = link.Texts("lists").size() << 4 | link.Has("points") << 7;
    std::string bytes;
    for (std::size_t i = 0; i < fields.size(); ++i) {
        // Bits 0 to 3 tell which fields follow: codes and numbers alone give 1 | 4 = 5. An empty
        // field has neither a bit nor a length.
        flags |= !fields[i].empty() << i;
        bytes += fields[i].empty() ? "" : WithLength(fields[i]);
    }
    return WithLength(Number(flags, 1) + bytes + ExtraLists(link) + BytesOf(link.Text("points")));
}

// Gives the value that Run() leaves out of a road's first run: that of side A, or of side B when A
// has none. 0 means that the road begins without a place.
std::int64_t FirstPlace(const Link_t& link, const std::string& option) {
    const std::vector<Places_t> places = PlacesOf(link, option);
    return places.empty() ? 0 : places.front().a != 0 ? places.front().a : places.front().b;
}

}  // namespace map_writer
