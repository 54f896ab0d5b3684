#pragma once

#include <cstdint>

#include "GEO/position.h"

// Angles in radians. π is geo::gcPi, and the float forms compute in float throughout.
namespace unt {

// The angle of (x, y), above -π and up to π; 0 for (0, 0). Mind that y comes first.
double MTH_atan4_d(double y, double x);
float MTH_atan4_s(float y, float x);

// The angle of the same direction that lies above -π and up to π.
double MTH_mod_d(double angle);
float MTH_mod_s(float angle, std::int32_t* removedTurns = nullptr);
// The angle of the same axis that lies above -π/2 and up to π/2.
double MTH_mod_pi2_d(double angle);

// Between semicircles and radians. Semicircles are cut towards 0 and wrap; what is no number gives
// 0. A single angle of half a turn becomes π, in a position -π.

struct RadianPosition_t {
    double lat = 0;
    double lon = 0;
};

RadianPosition_t utl_cnvt_posn(const scposn_type& position);
scposn_type utl_cnvt_posn(const RadianPosition_t& position);

float utl_cnvt_sc(std::int32_t semicircles);
std::int32_t utl_cnvt_sc(float radians);

double utl_cnvt_sc_drad(std::int32_t semicircles);
std::int32_t utl_cnvt_sc_drad(double radians);

}  // namespace unt
