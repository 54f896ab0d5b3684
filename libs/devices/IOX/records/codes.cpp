/*
 * Translates between the numbers in records and the values of the user's data. A table is a list
 * of runs, in which consecutive codes stand for consecutive values, and ValueOf and CodeOf search
 * the same runs in opposite directions. The Code_t fields are bound to a table at compile time and
 * use these lookups when they are built, read or asked for their value. Color110_t and Type154_t
 * add rules that a table cannot express.
 */
#include "IOX/records/codes.h"

namespace iox {

namespace {

using Run_t = CodeTable_t::Run_t;  // code, value, how many

constexpr int cDefaultColor = 255;  // whichever the unit likes
constexpr int cDefaultColorIn5Bits = 31;
constexpr int cNoClass = 255;

constexpr Run_t cColors107[] = {{0, 9, 3}, {3, 13}};
constexpr Run_t cColors108[] = {{0, 1, 16}, {cDefaultColor, 0}};
constexpr Run_t cColors109[] = {{0, 1, 16}, {cDefaultColorIn5Bits, 0}};
constexpr Run_t cColors110[] = {{0, 1, 17}};
constexpr Run_t cTrackColors[] = {{0, 1, 17}, {cDefaultColor, 0}};

constexpr Run_t cDisplays103[] = {{0, 1}, {1, 0}, {2, 2}};
constexpr Run_t cDisplays104[] = {{1, 0}, {3, 1}, {5, 2}};

// Codes and values may each occur in one run only, as both lookups stop at the first match. Code
// 7690 falls in {7680, 500, 64} and means value 510; code 20 lies in no run.
constexpr Run_t cSymbols102[] = {
    {0, 0, 20},     {21, 20, 17},    {150, 37, 18},  {169, 55, 11},  {181, 150},
    {184, 155, 10}, {7680, 500, 64}, {8195, 66, 6},  {8203, 72, 19}, {8226, 91, 2},
    {8233, 93, 14}, {8249, 151},     {8251, 152, 3}, {8255, 117, 2}, {8257, 136},
    {8258, 121, 2}, {8260, 137},     {8261, 131},    {8262, 119},    {8263, 127, 4},
    {8267, 135},    {8268, 132},     {8269, 138},    {8270, 134},    {8271, 123},
    {8272, 120},    {8273, 124, 3},  {8276, 133},    {8277, 221, 4}, {8282, 139},
    {8284, 141, 2}, {8286, 140},     {8287, 144, 2}, {8289, 143},    {8290, 147, 2},
    {8292, 146},    {8293, 149},     {8294, 165, 3}, {8299, 168, 7}, {8308, 175, 2},
    {8310, 179},    {8311, 182},     {8312, 185},    {8313, 177},    {8314, 183},
    {8315, 180},    {8316, 186},     {8317, 178},    {8318, 181},    {8319, 184},
    {8320, 187, 2}, {8322, 191},     {8323, 194},    {8324, 197},    {8325, 200},
    {8326, 203},    {8327, 206},     {8328, 209},    {8329, 212},    {8330, 215},
    {8331, 189},    {8332, 192},     {8333, 195},    {8334, 198},    {8335, 201},
    {8336, 204},    {8337, 207},     {8338, 210},    {8339, 213},    {8340, 216},
    {8341, 190},    {8342, 193},     {8343, 196},    {8344, 199},    {8345, 202},
    {8346, 205},    {8347, 208},     {8348, 211},    {8349, 214},    {8350, 217, 4},
    {8354, 228, 4}, {8364, 232, 17}, {8382, 225, 3}, {16384, 107},   {16388, 108, 8},
    {16402, 116},
};
constexpr Run_t cSymbols103[] = {
    {0, 18}, {1, 10}, {2, 8},   {3, 56},  {4, 7},   {5, 37},  {6, 0},   {7, 19},
    {8, 63}, {9, 14}, {10, 64}, {11, 38}, {12, 65}, {13, 57}, {14, 43}, {15, 67},
};

constexpr Run_t cTypes108[] = {{0, 0}, {64, 1, 7}, {128, 8, 5}};
constexpr Run_t cTypes110[] = {{0, 0}, {1, 13}, {64, 1, 7}, {128, 8, 5}};
constexpr Run_t cTypes150[] = {{0, 1, 4}, {4, 0}, {5, 5, 2}};
constexpr Run_t cTypes151[] = {{0, 1}, {1, 4}, {2, 0}};
constexpr Run_t cTypes152[] = {{0, 1, 4}, {4, 0}};
constexpr Run_t cTypes154[] = {{0, 1, 4}, {4, 0}, {5, 5, 3}};

constexpr Run_t cTypes210[] = {{0, 0, 4}};
constexpr Run_t cDirections210[] = {{0, 0, 3}};

bool IsOnlyReceived(udb::WaypointType_t::Type_t type) {
    return type >= udb::WaypointType_t::DeviceClass5 && type <= udb::WaypointType_t::DeviceClass7;
}

}  // namespace

namespace tables {

// A fallback must itself have a row, because Code_t::Value looks it up and uses the result
// unchecked.
constexpr CodeTable_t gcColors107{.runs = cColors107, .fallback = 0};
constexpr CodeTable_t gcColors108{.runs = cColors108, .fallback = cDefaultColor};
constexpr CodeTable_t gcColors109{.runs = cColors109, .fallback = cDefaultColorIn5Bits};
constexpr CodeTable_t gcColors110{.runs = cColors110, .fallback = 0};
constexpr CodeTable_t gcTrackColors{.runs = cTrackColors, .fallback = cDefaultColor};
constexpr CodeTable_t gcDisplays103{.runs = cDisplays103, .fallback = 0};
constexpr CodeTable_t gcDisplays104{.runs = cDisplays104, .fallback = 3, .rowless = 0};
constexpr CodeTable_t gcSymbols102{.runs = cSymbols102, .fallback = 36};
constexpr CodeTable_t gcSymbols103{.runs = cSymbols103, .fallback = 0};
constexpr CodeTable_t gcTypes108{.runs = cTypes108, .fallback = 0, .rowless = cNoClass};
constexpr CodeTable_t gcTypes110{.runs = cTypes110, .fallback = 0, .rowless = cNoClass};
constexpr CodeTable_t gcTypes150{.runs = cTypes150, .fallback = 4};
constexpr CodeTable_t gcTypes151{.runs = cTypes151, .fallback = 2, .locked = 3};
constexpr CodeTable_t gcTypes152{.runs = cTypes152, .fallback = 4, .locked = 5};
constexpr CodeTable_t gcTypes154{.runs = cTypes154, .fallback = 4, .rowless = 8, .locked = 9};
constexpr CodeTable_t gcTypes210{.runs = cTypes210, .fallback = 3, .rowless = cNoClass};
constexpr CodeTable_t gcDirections210{.runs = cDirections210, .fallback = 0};

}  // namespace tables

// Rowless and locked codes are in no run, so they give nullopt and need their own test, as in
// Admits. In gcTypes108 code 66 gives 1 + (66 - 64) = 3.
std::optional<int> CodeTable_t::ValueOf(int code) const {
    for (const Run_t& run : runs) {
        if (code >= run.code && code < run.code + run.count) {
            return run.value + (code - run.code);
        }
    }
    return std::nullopt;
}

// Going to a code and back can change a value that has no row: in gcTypes108 value 13 becomes code
// 0, which means value 0.
int CodeTable_t::CodeOf(int value) const {
    for (const Run_t& run : runs) {
        if (value >= run.value && value < run.value + run.count) {
            return run.code + (value - run.value);
        }
    }
    return fallback;
}

// Take leaves the field as it was for an unknown code, so without the reset a reused object would
// keep its previous colour. Byte 40 ends as code 255.
void Color110_t::Read(bin::istream& in) {
    std::uint8_t code = 0;
    in >> code;
    *this = {};
    Take(code);
}

// The table has rows for the types that are only received, so they are replaced before the lookup.
Type154_t::Type154_t(udb::WaypointType_t::Type_t type)
    : Code_t(IsOnlyReceived(type) ? udb::WaypointType_t::User : type) {}

// The locked code is tested first, since Value throws for it. The rowless code 8 needs its own
// test, because Value would report it as the fallback's type.
bool Type154_t::HasUniqueNames() const {
    return IsLocked() || (Code() != mcTable.rowless && !IsOnlyReceived(Value()));
}

}  // namespace iox
