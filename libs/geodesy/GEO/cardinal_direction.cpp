/*
 * Turns a heading into one of eight compass points and gives its texts. The constructors meet in
 * the one that takes a number, which refuses anything outside 0 to 7. The stored direction can
 * thus index cTexts unchecked, provided that its rows keep the order of the enum.
 */
#include "GEO/cardinal_direction.h"

#include "GEO/line.h"
#include "WIN/resource.h"

namespace geo {

namespace {

constexpr int cDirections = 8;

constexpr struct {
    const wchar_t* abbreviationKey;
    const wchar_t* nameKey;
    const char* enuAbbreviation;
} cTexts[cDirections] = {
    {L"IDS_GEO_210", L"IDS_GEO_272", "N"}, {L"IDS_GEO_218", L"IDS_GEO_273", "NE"},
    {L"IDS_GEO_211", L"IDS_GEO_274", "E"}, {L"IDS_GEO_219", L"IDS_GEO_275", "SE"},
    {L"IDS_GEO_212", L"IDS_GEO_276", "S"}, {L"IDS_GEO_220", L"IDS_GEO_277", "SW"},
    {L"IDS_GEO_213", L"IDS_GEO_278", "W"}, {L"IDS_GEO_221", L"IDS_GEO_279", "NW"},
};

int Sector(double heading) {
    const double sector = NormalizeBearing(heading + 23) / 45;
    // 22° gives 45 / 45 = 1, which is NE. Anything outside the eight sectors, NaN too, must not
    // reach the cast, which is undefined for it; it becomes 8, and the constructor throws.
    return sector >= 0 && sector < cDirections ? static_cast<int>(sector) : cDirections;
}

}  // namespace

CardinalDirection_t::CardinalDirection_t(double heading) : CardinalDirection_t(Sector(heading)) {}

CardinalDirection_t::CardinalDirection_t(int direction)
    : mDirection(static_cast<CardinalDirections_t>(direction)) {
    if (direction < 0 || direction >= cDirections) {
        throw CardinalDirectionsAbbreviationNotFound_t(__FILE__, __LINE__);
    }
}

std::wstring CardinalDirection_t::Abbreviation() const {
    return win::ResourceString(L"geo", cTexts[mDirection].abbreviationKey, __FILE__, __LINE__);
}

std::string CardinalDirection_t::EnuAbbreviation() const {
    return cTexts[mDirection].enuAbbreviation;
}

std::wstring CardinalDirection_t::Name() const {
    return win::ResourceString(L"geo", cTexts[mDirection].nameKey, __FILE__, __LINE__);
}

}  // namespace geo
