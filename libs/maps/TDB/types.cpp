/*
 * Answers questions about install types from one table, and converts versions and code pages. The
 * table is indexed by the number of the enumeration, so its rows must keep that order; RowOf
 * refuses unknown numbers before it indexes.
 */
#include "TDB/types.h"

#include <iterator>

#include "WIN/encoding.h"
#include "base/except.h"

namespace tdb {

namespace {

struct InstallTypeRow_t {
    const wchar_t* name;
    bool includesBaseMap;
    bool isFromCard;
};

// In the order of their numbers.
constexpr InstallTypeRow_t cInstallTypes[] = {
    {L"Legacy", true, false},       {L"Bundle", true, false},
    {L"Card", true, true},          {L"CardWithoutBaseMap", false, true},
    {L"EncryptedCard", true, true}, {L"EncryptedCardWithoutBaseMap", false, true},
    {L"TdbCard", true, true},       {L"TdbCardWithoutBaseMap", false, true},
};

const InstallTypeRow_t& RowOf(InstallType_t type) {
    if (!IsKnown(type)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"unknown install type");
    }
    return cInstallTypes[static_cast<std::size_t>(type)];
}

}  // namespace

bool IsKnown(InstallType_t type) {
    // A negative number turns into a huge unsigned one, so a single comparison covers both ends:
    // -1 becomes 4294967295.
    return static_cast<std::uint32_t>(type) < std::size(cInstallTypes);
}

std::wstring InstallTypeToString(InstallType_t type) {
    return IsKnown(type) ? RowOf(type).name : L"Unknown";
}

bool ProductIncludesBasemap(InstallType_t type) {
    return RowOf(type).includesBaseMap;
}

bool ProductIsFromCard(InstallType_t type) {
    return RowOf(type).isFromCard;
}

std::wstring Version_t::String() const {
    // 523 gives "5.23". 507 leaves a fraction of 7, which needs the extra zero to become "5.07".
    const int fraction = hundredths % 100;
    return std::to_wstring(hundredths / 100) + (fraction < 10 ? L".0" : L".") +
           std::to_wstring(fraction);
}

unsigned int EncodingOfCodePage(std::int32_t codePage) {
    const auto known = codePage > 0 ? win::EncodingFromCodePage(codePage) : std::nullopt;
    return known.value_or(win::gcEncodingWindowsLatin1);
}

}  // namespace tdb
