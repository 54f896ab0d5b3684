/*
 * Turns the colour codes of lights and buoys into sets of drawing colours. Two constant tables
 * hold the sets, and a code is the position of its set, so moving or inserting an entry changes
 * what the codes after it mean. Both lookups go through one helper that sends a code past the end
 * of its table to entry 0. They return references into the tables, which last as long as the
 * program.
 */
#include "MAP/symbols/navaid_colors.h"

#include <iterator>

#include "MAP/colors/colors.h"

namespace map {

namespace {

using gdi::Color_t;

constexpr LightColors_t Light(Color_t color) {
    return {color, gcBlack, gcWhite};
}

// Entry 0 stands for no light. With nine entries, code 2 is green, code 8 is orange and code 9 is
// the first to fall back to entry 0.
constexpr LightColors_t cLights[] = {
    {gcTransparent, gcTransparent, gcTransparent},
    Light(gcRed),
    Light(gcMarineMapGreen),
    Light(gcWhite),
    Light(gcBlue),
    Light(gcYellow),
    Light(gcViolet),
    Light(gcAmber),
    Light(gcOrange),
};

constexpr BouyColors_t One(Color_t color) {
    return {color, color, color, color};
}
constexpr BouyColors_t Halves(Color_t upper, Color_t lower) {
    return {upper, upper, lower, lower};
}
// The band covers both middle quarters: code 20 gives yellow, black, black, yellow.
constexpr BouyColors_t Band(Color_t body, Color_t band) {
    return {body, band, band, body};
}

// Code 45 is spelled out because its three colours fit none of the helpers above.
constexpr BouyColors_t cBuoys[] = {
    // 0
    One(gcWhite),
    One(gcRed),
    One(gcMarineMapGreen),
    One(gcYellow),
    One(gcWhite),
    One(gcBlack),
    Halves(gcBlack, gcYellow),
    Halves(gcWhite, gcRed),
    // 8
    Halves(gcBlack, gcRed),
    Halves(gcWhite, gcMarineMapGreen),
    Halves(gcRed, gcYellow),
    Halves(gcRed, gcMarineMapGreen),
    One(gcOrange),
    Band(gcBlack, gcYellow),
    Halves(gcYellow, gcBlack),
    Band(gcYellow, gcBlack),
    // 16
    Halves(gcRed, gcWhite),
    Band(gcMarineMapGreen, gcRed),
    Band(gcRed, gcMarineMapGreen),
    Band(gcBlack, gcRed),
    Band(gcYellow, gcBlack),
    Halves(gcMarineMapGreen, gcRed),
    Halves(gcBlack, gcWhite),
    Halves(gcWhite, gcOrange),
    // 24
    Halves(gcOrange, gcWhite),
    Halves(gcMarineMapGreen, gcWhite),
    One(gcWhite),
    Halves(gcOrange, gcBlack),
    One(gcBlue),
    Halves(gcBlue, gcWhite),
    Band(gcRed, gcYellow),
    Band(gcRed, gcOrange),
    // 32
    Halves(gcYellow, gcRed),
    Band(gcWhite, gcMarineMapGreen),
    Band(gcRed, gcWhite),
    Band(gcMarineMapGreen, gcWhite),
    Halves(gcWhite, gcBlack),
    Band(gcWhite, gcRed),
    Halves(gcBlack, gcOrange),
    Halves(gcRed, gcBlack),
    // 40
    Halves(gcMarineMapGreen, gcYellow),
    Halves(gcBlack, gcMarineMapGreen),
    Band(gcBlack, gcWhite),
    Band(gcWhite, gcBlack),
    Halves(gcYellow, gcWhite),
    BouyColors_t{gcRed, gcMarineMapGreen, gcMarineMapGreen, gcYellow},
    One(gcLightGray),
    Halves(gcOrange, gcYellow),
};

// Count is deduced from the array, so the bounds check follows when a table grows. Of the 48
// buoys, code 47 is the last one found and 48 gives entry 0.
template <typename Colors, std::size_t Count>
const Colors& FindOrFirst(const Colors (&table)[Count], std::uint8_t code) {
    return table[code < Count ? code : 0];
}

}  // namespace

const LightColors_t& LightColors(std::uint8_t code) {
    return FindOrFirst(cLights, code);
}

const BouyColors_t& BouyColors(std::uint8_t code) {
    return FindOrFirst(cBuoys, code);
}

}  // namespace map
