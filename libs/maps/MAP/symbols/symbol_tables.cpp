/*
 * Maps kinds of points to picture numbers through fixed tables. The default lookup goes through
 * two levels, first the type and then the subtype, and each level has a fallback of its own.
 * Lights and buoys have further tables for the two buoyage systems, and symbols named by a map
 * have a flat one. The default table is built on its first use and then shared; the others are
 * constants.
 */
#include "MAP/symbols/symbol_tables.h"

#include <array>
#include <iterator>
#include <vector>

#include "GLO/lookup_table.h"

namespace map {

namespace {

using Subtypes_t = glo::LookupTable_t<std::uint8_t, int>;
using Types_t = glo::LookupTable_t<std::uint16_t, Subtypes_t>;

// A table without entries, so that every subtype gets the fallback.
Subtypes_t Always(int image) {
    return {image, {}};
}

constexpr int cPlace = 76;  // any place that has no picture of its own

// clang-format off
Types_t MakeDefaultImages() {
    // The tables named here are shared between types: food, for one, serves 0x2A, 0x45, 0x10B,
    // 0x135 and 0x136, so a change to it shows in all five. The first argument is the picture for
    // subtypes that are not listed.
    const Subtypes_t label = Always(gcNoImage);
    const Subtypes_t exit = Always(64);
    const Subtypes_t restrooms = Always(33);
    const Subtypes_t food = Always(15);
    // Subtypes 3, 5 and 6 share the campground picture of type 0x48.
    const Subtypes_t lodging(16, {{3, 3}, {5, 3}, {6, 3}, {7, 147}});
    const Subtypes_t attraction(cPlace, {
        {1, 9}, {2, 18}, {3, 24}, {4, 144}, {5, 21}, {6, 5}, {7, 23}, {8, 145}, {10, 151},
        {17, 18}, {18, 144}, {19, 145}, {20, 163}, {21, 21}, {22, 145}});
    const Subtypes_t entertainment(cPlace, {
        {1, 13}, {2, 6}, {3, 17}, {5, 32}, {7, 146}, {10, 147}, {12, 6}, {13, 6}, {14, 6},
        {15, 6}, {16, 17}, {17, 13}, {18, 32}, {19, 147}});
    const Subtypes_t shopping(7, {{1, 22}, {5, 19}, {6, 14}});
    const Subtypes_t service(cPlace, {
        {1, 14}, {2, 11}, {3, 10}, {4, 8}, {5, 20}, {6, 12}, {7, 149}, {8, 26}, {9, 2}, {10, 150},
        {11, 34}, {12, 33}, {15, 79}, {22, 137}, {28, 33}, {29, 12}, {30, 12}});
    const Subtypes_t community(cPlace, {{2, 4}, {3, 148}});
    // Subtypes 1 to 22 are at 40 plus the subtype, so 5 gives 45. Subtype 0 and those from 23 up
    // get 47, the same as subtype 7.
    const Subtypes_t navaid(47, {
        {1, 41}, {2, 42}, {3, 43}, {4, 44}, {5, 45}, {6, 46}, {7, 47}, {8, 48}, {9, 49}, {10, 50},
        {11, 51}, {12, 52}, {13, 53}, {14, 54}, {15, 55}, {16, 56}, {17, 57}, {18, 58}, {19, 59},
        {20, 60}, {21, 61}, {22, 62}});
    // Subtype 7 is not listed and gets 69 like the unknown ones.
    const Subtypes_t obstruction(69, {
        {1, 65}, {2, 66}, {3, 67}, {4, 72}, {5, 68}, {6, 68}, {8, 73}, {9, 70}, {10, 71}});
    // Subtypes 0 to 5, 8 and 11 are left to the fallback, 88. The pictures of 23 and 24 are the
    // same in both buoyage systems below.
    const Subtypes_t buoy(88, {
        {6, 83}, {7, 98}, {9, 90}, {10, 93}, {12, 100}, {13, 95}, {14, 83}, {15, 83}, {16, 83},
        {17, 83}, {18, 83}, {19, 85}, {20, 86}, {21, 83}, {22, 95}, {23, 92}, {24, 97}});
    // Subtypes 0 and 1 use the fallback, 129.
    const Subtypes_t danger(129, {
        {2, 133}, {3, 104}, {4, 132}, {5, 107}, {6, 102}, {7, 105}, {8, 131}, {9, 112}, {10, 130},
        {11, 122}, {12, 103}, {13, 130}, {14, 136}});
    // Subtypes 1 and 2 must be listed although they draw nothing; left out, they would get picture
    // 87.
    const Subtypes_t height(87, {
        {1, gcNoImage}, {2, gcNoImage}, {4, 110}, {6, 111}, {10, 120}, {12, 141}, {13, 142}});
    // Subtype 13 is not listed and shows as a dot, except on the chart series that have a picture
    // of their own for it. Picture 292 is the last of the fixed ones.
    const Subtypes_t chartPoint(gcDotImage, {
        {1, 109}, {2, 125}, {3, 134}, {4, 124}, {5, 121}, {6, 123}, {7, 126}, {8, 127}, {9, 82},
        {10, 128}, {11, 106}, {12, 108}, {14, 292}, {15, 292}});

    // The leading entry is for types that are not listed: 0x13 gives a dot for any subtype. Where
    // a pair of braces stands in place of a named table, it holds the fallback and then the
    // exceptions, so 0x59 gives 81 for subtype 4 and 8 for the rest.
    return {Always(gcDotImage), {
        {point_type::gcMarineServices, Always(135)},
        {0x14, label},
        {0x15, label},
        {0x16, navaid},
        {0x17, navaid},
        {0x18, navaid},
        {0x19, navaid},
        {0x1A, navaid},
        {0x1B, navaid},
        {0x1C, obstruction},
        {point_type::gcTideStation, Always(80)},
        {0x1E, label},
        {0x1F, label},
        {0x20, exit},
        {0x21, exit},
        {0x22, restrooms},
        {0x23, exit},
        {0x24, Always(74)},
        {0x25, Always(75)},
        {0x26, exit},
        {0x27, exit},
        {0x28, label},
        {0x29, Always(cPlace)},
        {0x2A, food},
        {0x2B, lodging},
        {0x2C, attraction},
        {0x2D, entertainment},
        {0x2E, shopping},
        {0x2F, service},
        {0x30, community},
        {0x31, Always(cPlace)},
        {0x40, Always(32)},  // golf
        {0x41, Always(31)},  // fishing
        {0x42, Always(39)},  // an obstruction
        {0x43, Always(2)},   // a marina
        {0x44, Always(14)},  // fuel
        {0x45, food},
        {0x46, Always(6)},   // a bar
        {0x47, Always(27)},  // a boat ramp
        {0x48, Always(3)},   // a campground
        {0x49, Always(5)},   // parks
        {0x4A, Always(25)},
        {0x4B, Always(4)},   // a hospital
        {0x4C, Always(63)},  // a rest area
        {0x4D, Always(34)},  // parking
        {0x4E, restrooms},
        {0x4F, Always(37)},  // further rest areas
        {0x50, Always(30)},
        {0x51, Always(35)},
        {0x52, Always(36)},  // a landmark
        {0x53, Always(38)},  // skiing
        {0x54, Always(40)},  // sports
        {0x55, Always(28)},
        {0x57, Always(29)},
        {0x59, {8, {{4, 81}}}},  // airports
        {0x5D, Always(45)},      // navigation aids
        {0x5E, Always(44)},
        {0x64, {cPlace, {{14, 5}}}},  // man-made places
        {0x65, Always(cPlace)},       // waters
        {0x66, {cPlace, {{22, 143}}}},  // land
        {0x72, {gcDotImage, {{0, 162}, {1, 161}}}},
        {point_type::gcLight, Always(114)},
        {point_type::gcBuoy, buoy},
        {0x103, height},
        {point_type::gcDanger, danger},
        {0x105, label},
        {0x106, label},
        {point_type::gcChartPoint, chartPoint},
        {point_type::gcChartNote, Always(113)},
        {0x109, {gcDotImage, {{2, 77}, {3, 78}}}},  // fishing
        {0x10B, food},
        {0x10C, lodging},
        {0x10D, attraction},
        {0x10E, entertainment},
        {0x10F, shopping},
        {0x110, service},
        {0x111, community},
        {0x135, food},
        {0x136, food},
        {0x137, {cPlace, {{1, 26}, {6, 34}, {7, 34}, {12, 33}}}},  // further services
        {0x13B, {gcDotImage, {{0, gcNoImage}, {1, gcNoImage}}}},
        {0x144, label},
        {0x145, {gcDotImage, {{0, 163}, {1, 163}}}},  // colleges
    }};
}
// clang-format on

const Types_t& DefaultImages() {
    // Initialisation of a local static runs once, even when several threads get here together. The
    // table is never deleted, so the reference stays valid for code that runs while the program
    // shuts down.
    static const Types_t& images = *new Types_t(MakeDefaultImages());
    return images;
}

// One picture serves lights of any subtype in both systems.
constexpr int cLightTemplate = 272;

// By subtype.
using Buoys_t = std::array<int, 25>;
// Where this system has 277 the other has 152. Apart from that they differ at subtypes 19, 20 and
// 22: 275, 276 and 279 here against 273, 273 and 160 there.
constexpr Buoys_t cNoaaBuoys = {277, 277, 277, 277, 277, 277, 273, 274, 277, 291, 277, 277, 277,
                                278, 273, 273, 273, 273, 273, 275, 276, 273, 279, 92,  97};
// Must have an entry for each subtype up to 24: the size is fixed at 25, and a missing entry would
// silently become 0, the blank picture.
constexpr Buoys_t cIalaBuoys = {152, 152, 152, 152, 152, 152, 273, 274, 152, 291, 152, 152, 152,
                                278, 273, 273, 273, 273, 273, 273, 273, 273, 160, 92,  97};
// Used for both systems, so an unknown subtype gives 277 even where subtype 0 is 152.
constexpr int cUnknownBuoy = 277;

// The subtype matters for buoys alone, and is checked before it is used as an index: 24 is the
// last one in the table.
int LookupNavaid(const Buoys_t& buoys, std::uint16_t type, std::uint8_t subtype) {
    switch (type) {
        case point_type::gcLight:
            return cLightTemplate;
        case point_type::gcBuoy:
            return subtype < buoys.size() ? buoys[subtype] : cUnknownBuoy;
        default:
            return gcDotImage;
    }
}

// By the number of the symbol.
constexpr short cOverrides[] = {
    168, 169, 217, 194, 176, 200, 208, 0,   248, 0,   278, 245, 260, 236, 172, 4,   264, 207, 189,
    238, 219, 236, 251, 180, 267, 253, 178, 188, 197, 212, 225, 265, 247, 204, 190, 230, 228, 184,
    203, 196, 209, 0,   256, 220, 285, 288, 284, 257, 234, 133, 133, 280, 104, 250, 263, 4,   232,
    266, 215, 201, 252, 221, 244, 239, 270, 243, 216, 183, 182, 181, 202, 174, 175, 242, 249, 241,
    237, 237, 186, 231, 237, 265, 173, 191, 254, 0,   237, 0,   289, 262, 214, 255, 227, 290, 198,
    247, 0,   0,   218, 236, 172, 177, 187, 258, 258, 258, 258, 226, 178, 185, 213, 192, 178, 178,
    267, 226, 0,   166, 268, 222, 222, 0,   205, 104, 104, 0,   250, 270, 278,
};

}  // namespace

// Neither step can fail, as each level falls back. Type 0x2D with subtype 18 gives 32, while its
// unlisted subtype 4 gives cPlace.
int LookupDefaultSymbolImage(std::uint16_t type, std::uint8_t subtype) {
    return DefaultImages().find(type).find(subtype);
}

int LookupNoaaSymbolImage(std::uint16_t type, std::uint8_t subtype) {
    return LookupNavaid(cNoaaBuoys, type, subtype);
}

int LookupIALASymbolImage(std::uint16_t type, std::uint8_t subtype) {
    return LookupNavaid(cIalaBuoys, type, subtype);
}

// Zeros in the table equal gcNoImage, so gaps such as 7 and numbers past the end look the same to
// the caller. The table ends at 128, which gives 278; as the number is unsigned, one comparison is
// enough.
int LookupOverrideSymbolImage(std::uint32_t localSymbol) {
    return localSymbol < std::size(cOverrides) ? cOverrides[localSymbol] : gcNoImage;
}

}  // namespace map
