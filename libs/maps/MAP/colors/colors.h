/*
 * Holds the fixed colours that map drawing shares, as compile-time constants, and two functions
 * that go with them. The groups are general colours, water depths, marine charts by day and night,
 * and what is drawn over the map. Three numbers are red, green and blue; where there are four, the
 * opacity comes first. LookupColor() picks from the constants by number, and AlphaColor() derives
 * a more or less transparent colour from any of them.
 */
#pragma once

#include "GDI/color.h"
#include "GDI/overlay_colors.h"

// The colours of the map.
namespace map {

// All four numbers are 0, unlike gcBlack, which gives no opacity and is drawn solid.
inline constexpr gdi::Color_t gcTransparent(0, 0, 0, 0);
inline constexpr gdi::Color_t gcBlack(0, 0, 0);
inline constexpr gdi::Color_t gcBlue(0, 0, 255);
inline constexpr gdi::Color_t gcBrown(150, 115, 70);
inline constexpr gdi::Color_t gcCyan(0, 255, 255);
inline constexpr gdi::Color_t gcDarkGray(64, 64, 64);
inline constexpr gdi::Color_t gcDarkGreen(0, 96, 0);
inline constexpr gdi::Color_t gcDarkBlue(0, 0, 128);
inline constexpr gdi::Color_t gcLightBlue(140, 177, 215);
inline constexpr gdi::Color_t gcLightBrown(185, 148, 102);
inline constexpr gdi::Color_t gcLightGray(192, 192, 192);
inline constexpr gdi::Color_t gcLightGreen(185, 215, 170);
inline constexpr gdi::Color_t gcLightRed(255, 200, 200);
inline constexpr gdi::Color_t gcLightYellow(255, 255, 230);
inline constexpr gdi::Color_t gcMediumBlue(60, 157, 255);
inline constexpr gdi::Color_t gcMediumDarkBlue(0, 128, 255);
inline constexpr gdi::Color_t gcMediumGray(128, 128, 128);
inline constexpr gdi::Color_t gcRed(255, 0, 0);
inline constexpr gdi::Color_t gcVeryLightGray(235, 235, 235);
inline constexpr gdi::Color_t gcWhite(255, 255, 255);
inline constexpr gdi::Color_t gcYellow(255, 255, 0);
inline constexpr gdi::Color_t gcPeach(255, 240, 210);
// This is green at full strength, brighter than gcMediumDarkGreen with 160 and gcDarkGreen with
// 96.
inline constexpr gdi::Color_t gcMediumGreen(0, 255, 0);

// Depths, the shallowest first.
inline constexpr gdi::Color_t gcBlueDepth1(0, 191, 255);
// Deeper water is paler in this set: red climbs through 0, 85, 123, 165 and 206 while blue stays
// at 255.
inline constexpr gdi::Color_t gcBlueDepth2(85, 213, 255);
inline constexpr gdi::Color_t gcBlueDepth3(123, 232, 255);
inline constexpr gdi::Color_t gcBlueDepth4(165, 243, 255);
inline constexpr gdi::Color_t gcBlueDepth5(206, 255, 255);
// In this set blue drops with the depth instead, from 204 in the first two steps to 153 in the
// other three.
inline constexpr gdi::Color_t gcDarkBlueDepth1(51, 51, 204);
inline constexpr gdi::Color_t gcDarkBlueDepth2(0, 0, 204);
inline constexpr gdi::Color_t gcDarkBlueDepth3(51, 51, 153);
inline constexpr gdi::Color_t gcDarkBlueDepth4(0, 51, 153);
inline constexpr gdi::Color_t gcDarkBlueDepth5(0, 0, 153);
inline constexpr gdi::Color_t gcQ2Intertidal(152, 192, 100);
// Red and green rise by 16 with each step, from 160 to 224, and blue stays at 255. A further step
// would have to keep that spacing to look even.
inline constexpr gdi::Color_t gcQ2IsoDepth1(160, 160, 255);
inline constexpr gdi::Color_t gcQ2IsoDepth2(176, 176, 255);
inline constexpr gdi::Color_t gcQ2IsoDepth3(192, 192, 255);
inline constexpr gdi::Color_t gcQ2IsoDepth4(208, 208, 255);
inline constexpr gdi::Color_t gcQ2IsoDepth5(224, 224, 255);
inline constexpr gdi::Color_t gcQ2DarkIntertidal(90, 106, 66);
// The dark set runs the other way from the light one: deeper is darker, with red falling from 139
// to 54.
inline constexpr gdi::Color_t gcQ2DarkIsoDepth1(139, 157, 203);
inline constexpr gdi::Color_t gcQ2DarkIsoDepth2(111, 130, 177);
inline constexpr gdi::Color_t gcQ2DarkIsoDepth3(90, 109, 155);
inline constexpr gdi::Color_t gcQ2DarkIsoDepth4(73, 91, 135);
inline constexpr gdi::Color_t gcQ2DarkIsoDepth5(54, 72, 116);
inline constexpr gdi::Color_t gcQ2StillWater(173, 193, 232);

// Marine charts. The first fifteen are the palette that LookupColor() chooses from.
inline constexpr gdi::Color_t gcMarineMapGrey(200, 200, 200);
// The marine colours have values of their own. This blue is not gcBlue, so one cannot stand in for
// the other.
inline constexpr gdi::Color_t gcMarineMapBlue(0, 144, 252);
inline constexpr gdi::Color_t gcMarineMapGreen(0, 200, 0);
inline constexpr gdi::Color_t gcMarineMapLighterBlue(160, 240, 252);
inline constexpr gdi::Color_t gcMarineMapRed(252, 56, 64);
inline constexpr gdi::Color_t gcMarineMapMagenta(228, 0, 228);
inline constexpr gdi::Color_t gcMarineMapYellow(252, 220, 0);
inline constexpr gdi::Color_t gcMarineMapOrange(252, 104, 0);
inline constexpr gdi::Color_t gcMarineMapLightBlue(120, 228, 252);
inline constexpr gdi::Color_t gcMarineMapDarkBrown(120, 68, 0);
inline constexpr gdi::Color_t gcMarineMapLightestBlue(200, 252, 252);
inline constexpr gdi::Color_t gcMarineMapLightGreen(192, 240, 188);
inline constexpr gdi::Color_t gcMarineMapLightMagenta(252, 180, 252);
inline constexpr gdi::Color_t gcMarineMapLightBrown(220, 212, 148);
// From here on the marine colours have no number in LookupColor().
inline constexpr gdi::Color_t gcMarineMapPurple(185, 0, 170);
inline constexpr gdi::Color_t gcMarineGray(90, 90, 90);
inline constexpr gdi::Color_t gcMarineResidential(0, 128, 0);
inline constexpr gdi::Color_t gcMarineContour(144, 112, 0);
inline constexpr gdi::Color_t gcMarineLand(232, 224, 100);
inline constexpr gdi::Color_t gcMarineLandUrban(216, 168, 80);
inline constexpr gdi::Color_t gcMarineBridge(128, 112, 64);
inline constexpr gdi::Color_t gcMarineFishingContour(135, 164, 164);
// The night colours are written out, not calculated from those of the day: grey falls from 90 to
// 59, about two thirds, but the red of land from 232 to 116, a half. Whoever changes a day colour
// must choose its night colour, too.
inline constexpr gdi::Color_t gcMarineNightGray(59, 59, 59);
inline constexpr gdi::Color_t gcMarineResidentialNight(0, 83, 0);
inline constexpr gdi::Color_t gcMarineLandNight(116, 106, 50);
inline constexpr gdi::Color_t gcMarineLandUrbanNight(97, 69, 38);
inline constexpr gdi::Color_t gcMarineBridgeNight(60, 52, 28);

// Further colours.
inline constexpr gdi::Color_t gcDarkDarkGreen(0, 90, 0);
inline constexpr gdi::Color_t gcLightBlueGreen(0, 128, 128);
inline constexpr gdi::Color_t gcLightBlueGray(145, 177, 196);
inline constexpr gdi::Color_t gcOrange(255, 128, 0);
inline constexpr gdi::Color_t gcMediumLightYellow(255, 255, 176);
inline constexpr gdi::Color_t gcMediumDarkGreen(0, 160, 0);
inline constexpr gdi::Color_t gcViolet(128, 64, 192);
inline constexpr gdi::Color_t gcAmber(192, 144, 64);
inline constexpr gdi::Color_t gcGold(250, 170, 45);
inline constexpr gdi::Color_t gcPastelYellow(255, 245, 120);
inline constexpr gdi::Color_t gcPastelRed(255, 128, 128);
inline constexpr gdi::Color_t gcMiscAreaColor(100, 119, 134);
// The night counterpart of gcMiscAreaColor, again set by hand.
inline constexpr gdi::Color_t gcMiscAreaNightColor(63, 72, 90);
inline constexpr gdi::Color_t gcNamedTrailColor(40, 0, 175);

// What lies over the map: selections, measurements and callouts.
inline constexpr gdi::Color_t gcSelectionGray(150, 0, 0, 0);
// The only colour of this group without an opacity of its own.
inline constexpr gdi::Color_t gcSelectionBlue(56, 117, 215);
inline constexpr gdi::Color_t gcSubselectionColor(225, 255, 144, 0);
// An opacity of 64 is about a quarter, which keeps the map readable under a large area.
inline constexpr gdi::Color_t gcMeasurementAreaFill(64, 255, 192, 255);
inline constexpr gdi::Color_t gcMeasurementClosingLine(224, 220, 180, 220);
inline constexpr gdi::Color_t gcOverlaySelectionClosingLine(128, 128, 192, 255);
inline constexpr gdi::Color_t gcBubbleBackgroundFillColor(192, 255, 192, 255);

// The colour that a marine chart names by its number, which is at most gcHighestColorIndex.
inline constexpr unsigned char gcHighestColorIndex = 20;
// Several numbers share a colour, such as 17, 18 and 19, which are all gcBlue, so a colour cannot
// be turned back into its number. Numbers above the highest fail an assertion.
gdi::Color_t LookupColor(unsigned char index);

// The same colour, more or less opaque.
constexpr gdi::Color_t AlphaColor(unsigned char alpha, const gdi::Color_t& color) {
    // The opacity comes second here, but first among four plain numbers. AlphaColor(128, gcRed) is
    // red at about half opacity.
    return {color, alpha};
}

}  // namespace map
