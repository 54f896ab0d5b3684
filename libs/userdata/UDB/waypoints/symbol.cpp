/*
 * Decides which symbol numbers are valid, gives each of them the key of its name, and stores them
 * as plain numbers. The keys come from two tables of ranges, which MakeKeys() unfolds into one map
 * at the first call of SymbolImageMap(). Writing replaces a symbol that the document's version
 * can't hold, while reading accepts every valid number whatever the version.
 */
#include "UDB/waypoints/symbol.h"

#include <limits>

#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

namespace {

// Symbols whose keys are numbered in a row: "IDS_UDB_21", "IDS_UDB_22" ...
constexpr struct {
    // Both ends of a range belong to it. Symbol 120 lies in the range from 119, whose first key is
    // 368, so its key is 368 + 120 - 119 = 369, "IDS_UDB_369".
    int first;
    int last;
    int firstKey;
} cNumberedKeys[] = {
    {0, 118, 21},    {119, 121, 368}, {122, 122, 377}, {123, 128, 371}, {129, 139, 378},
    {140, 154, 392}, {155, 220, 411}, {221, 231, 512}, {232, 235, 524}, {236, 248, 529},
};

// The others. These go before a numbered key.
constexpr struct {
    // Here all symbols of a range share one key, as the custom symbols 500 to 563 do.
    int first;
    int last;
    const wchar_t* key;
} cOtherKeys[] = {
    {63, 63, L"IDS_UDB_84 "},  // the text tables have it with this blank
    {249, 249, L"IDS_UDB_DOG_RUNNING"},
    {250, 250, L"IDS_UDB_DOG_POINTING"},
    {251, 251, L"IDS_UDB_DOG_TREED"},
    {252, 252, L"IDS_UDB_DOG_SITTING"},
    {253, 253, L"IDS_UDB_DOG_UNKNOWN"},
    {254, 256, L"IDS_UDB_27"},
    {257, 257, L"sad_face_symbol_name"},
    {258, 258, L"favorite_symbol_name"},
    {259, 259, L"ferry_symbol_name"},
    {260, 260, L"funicular_symbol_name"},
    {261, 261, L"railway_symbol_name"},
    {262, 262, L"pay_parking_symbol_name"},
    {263, 263, L"IDS_UDB_66"},
    {264, 264, L"pay_parking_symbol_name"},
    {265, 265, L"IDS_UDB_64"},
    {500, 563, L"IDS_UDB_511"},
};

std::map<Symbol_t, std::wstring> MakeKeys() {
    std::map<Symbol_t, std::wstring> keys;
    for (const auto& [first, last, firstKey] : cNumberedKeys) {
        for (int symbol = first; symbol <= last; ++symbol) {
            keys[Symbol_t{symbol}] = L"IDS_UDB_" + std::to_wstring(firstKey + symbol - first);
        }
    }
    // Has to run after the numbered keys, because it overwrites some of them: symbol 63 first gets
    // "IDS_UDB_84" and here the same key with the blank.
    for (const auto& [first, last, key] : cOtherKeys) {
        for (int symbol = first; symbol <= last; ++symbol) {
            keys[Symbol_t{symbol}] = key;
        }
    }
    return keys;
}

// The readers of old versions refuse the symbols that came after them.
Symbol_t LastSymbolOf(unsigned short dataVersion) {
    constexpr struct {
        unsigned short version;
        Symbol_t last;
    } cOldReaders[] = {{105, Symbol_t{139}}, {108, Symbol_t{220}}};
    // The first row that fits wins, so the versions must ascend. Version 105 stops at symbol 139,
    // version 107 at 220, and from 109 on there is no limit.
    for (const auto& [version, last] : cOldReaders) {
        if (dataVersion <= version) {
            return last;
        }
    }
    return Symbol_t{std::numeric_limits<int>::max()};
}

}  // namespace

bool IsValid(Symbol_t symbol) {
    return (symbol >= Symbol_t::FirstBuiltIn && symbol <= Symbol_t::LastBuiltIn) ||
           (symbol >= Symbol_t::FirstCustom && symbol <= Symbol_t::LastCustom);
}

const std::map<Symbol_t, std::wstring>& SymbolImageMap() {
    static const auto& keys = *new std::map(MakeKeys());
    return keys;
}

doc::Output_t& operator<<(doc::Output_t& out, const Symbol_t& symbol) {
    // Validity comes first, since the replacement may itself be too new. For version 105, the
    // invalid number 300 becomes BlueFlag (141), which is above 139, and so ends as Dot (18).
    const Symbol_t readable = IsValid(symbol) ? symbol : Symbol_t::BlueFlag;
    const bool isTooNew = readable > LastSymbolOf(out.DataVersion());
    return out << static_cast<int>(isTooNew ? Symbol_t::Dot : readable);
}

doc::Input_t& operator>>(doc::Input_t& in, Symbol_t& symbol) {
    int number = 0;
    in >> number;
    // The enumeration has int as its fixed type, so any number can be cast before it is checked.
    if (!IsValid(Symbol_t{number})) {
        in.Fail();
    }
    in.Deliver(Symbol_t{number}, symbol);
    return in;
}

}  // namespace udb
