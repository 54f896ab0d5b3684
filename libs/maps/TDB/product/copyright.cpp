#include "TDB/product/copyright.h"

#include "BIN/record.h"
#include "TDB/exception.h"

namespace tdb {

namespace {

// The flag word. Its highest byte is the number, in tenths.
constexpr std::uint32_t cHidden = 1 << 0;
constexpr std::uint32_t cEnabled = 1 << 8;
constexpr std::uint32_t cFlag1 = 1 << 9 | 1 << 2;
constexpr std::uint32_t cFlag2 = 1 << 9 | 1 << 1;
constexpr std::uint32_t cFlag3 = 1 << 11;
constexpr std::uint32_t cFlag4 = 1 << 10;
constexpr int cNumberShift = 24;

// All the bits have to be set: cFlag1 (0x204) and cFlag2 (0x202) share bit 9, so a test for any
// common bit would confuse them.
bool HasAll(std::uint32_t word, std::uint32_t bits) {
    return (word & bits) == bits;
}

// The oldest products have these two lines in capitals.
std::wstring Modernised(const std::wstring& line) {
    if (line == L"COPYRIGHT 1995-1999 BRELKO") {
        return gcDefaultCopyright;
    }
    return line == L"COPYRIGHT 1984-1999 EXAMPLE MAPS" ? L"© 1984-1999 Example Maps" : line;
}

}  // namespace

Copyright_t::CopyrightInfo_t::CopyrightInfo_t(const std::wstring& text)
    : CopyrightInfo_t(text, cEnabled | cFlag2 | (text.find(L"Brelko") != text.npos ? cFlag1 : 0)) {}

// The word 0x13000101, for example, gives a hidden and enabled line with the number 1.9, as its
// highest byte is 19.
Copyright_t::CopyrightInfo_t::CopyrightInfo_t(const std::wstring& text, std::uint32_t flagWord)
    : CopyrightInfo_t(text, HasAll(flagWord, cHidden), HasAll(flagWord, cEnabled),
                      HasAll(flagWord, cFlag2), HasAll(flagWord, cFlag1), HasAll(flagWord, cFlag4),
                      HasAll(flagWord, cFlag3), static_cast<float>(flagWord >> cNumberShift) / 10) {
}

Copyright_t::CopyrightInfo_t::CopyrightInfo_t(const std::wstring& text, bool isHidden,
                                              bool isEnabled, bool flag2, bool flag1, bool flag4,
                                              bool flag3, float number)
    : flag1(flag1),
      flag2(flag2),
      flag3(flag3),
      flag4(flag4),
      isHidden(isHidden),
      isEnabled(isEnabled),
      text(text),
      number(number) {}

void Copyright_t::Read(bin::istream& in) {
    // Earlier lines are dropped even when no record can be read afterwards.
    mLines.clear();
    bin::oldrecord_t record('\0');
    if ((in >> record).fail()) {
        return;
    }
    if (record.type == 'C') {
        ReadPlainLines(record);
    } else if (record.type == 'D') {
        ReadFlaggedLines(record);
    } else {
        throw BadProductInstallation_t(__FILE__, __LINE__, {}, L"Invalid copyright record type");
    }
}

void Copyright_t::AddShownCopyrights(const Copyright_t& other) {
    for (const CopyrightInfo_t& line : other) {
        if (line.IsShown()) {
            // Only the text is handed over; the flags and the number of the other line are not.
            AddCopyright(line.text);
        }
    }
}

void Copyright_t::ReadPlainLines(bin::istream& record) {
    for (std::wstring text; !(record >> text).fail();) {
        AddCopyright(Modernised(text));
    }
}

void Copyright_t::ReadFlaggedLines(bin::istream& record) {
    for (std::uint32_t flagWord = 0; !(record >> flagWord).fail();) {
        std::wstring text;
        // A flag word must be followed by its text. Running out before a flag word is the normal
        // end, but running out after one is damage.
        if ((record >> text).fail()) {
            throw BadProductInstallation_t(__FILE__, __LINE__, {},
                                           L"Error reading copyright string");
        }
        mLines.emplace(text, flagWord);
    }
}

}  // namespace tdb
