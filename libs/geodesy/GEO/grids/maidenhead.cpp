/*
 * Writes a place as a locator of six characters and reads one back, both driven by the same table.
 * The characters alternate between longitude and latitude, so each loop keeps two running values
 * and picks one by i % 2. Writing splits off whole steps and passes on the remainder; reading adds
 * up ever smaller steps.
 */
#include "GEO/grids/maidenhead.h"

#include <algorithm>

#include "GEO/grids/fields.h"
#include "GEO/radians.h"

namespace geo {

namespace {

// What the characters stand for, longitude and latitude in turn: each divides the step before it.
struct Character_t {
    wchar_t first;
    int count;
    const char* error;
};
constexpr Character_t cCharacters[] = {
    {L'A', 18, "IDS_GEO_192"}, {L'A', 18, "IDS_GEO_193"}, {L'0', 10, "IDS_GEO_194"},
    {L'0', 10, "IDS_GEO_195"}, {L'A', 24, "IDS_GEO_196"}, {L'A', 24, "IDS_GEO_197"},
};
constexpr std::size_t cLength = std::size(cCharacters);

}  // namespace

std::wstring Maidenhead_t::Write(const FloatPosition_t& place, const Datum_t&) const {
    double rest[] = {place.longitude * gcDegreesPerRadian / 20 + 9,  // in fields, at first
                     place.latitude * gcDegreesPerRadian / 10 + 9};
    std::wstring text;
    for (std::size_t i = 0; i < cLength; ++i) {
        const auto& [first, count, error] = cCharacters[i];
        double& steps = rest[i % 2];
        // The first pair is in fields already. Longitude 2.35° is 9.1175 fields, hence J; then
        // 0.1175 * 10 gives 1 and 0.175 * 24 gives 4, hence E.
        steps *= i < 2 ? 1 : count;
        // At 90° north steps is 18, one too many. Held at 17 it leaves a remainder of 1, so the
        // later characters are the last ones too: R, 9, X.
        const int index = std::min(static_cast<int>(steps), count - 1);  // the pole is inside
        steps -= index;
        text += static_cast<wchar_t>(first + index);
    }
    return text;
}

FloatPosition_t Maidenhead_t::Read(const std::wstring& text, const Datum_t&) const {
    // Characters after the sixth are passed over.
    if (text.size() < cLength) {
        impl::Refuse("IDS_GEO_191");
    }
    double sums[] = {0, 0};
    double steps[] = {1, 1};
    for (std::size_t i = 0; i < cLength; ++i) {
        const auto& [first, count, error] = cCharacters[i];
        const int index = text[i] - first;
        // Small letters are refused as well: 'a' lies 32 after 'A', beyond each count.
        if (index < 0 || index >= count) {
            impl::Refuse(error);
        }
        // A step is a fraction of the whole range: for longitude 1/18, 1/180 and at last 1/4320,
        // which is 5' of 360°.
        steps[i % 2] /= count;
        sums[i % 2] += index * steps[i % 2];
    }
    return {Radians((sums[1] + steps[1] / 2) * 180 - 90),
            Radians((sums[0] + steps[0] / 2) * 360 - 180)};
}

}  // namespace geo
