#include "UNT/core/math/angles.h"

#include <cmath>

namespace unt {

namespace {

constexpr double cRadiansPerSemicircle = 1.4629180792671582e-9;

template <typename Real>
constexpr Real cPi = static_cast<Real>(geo::gcPi);

// For an angle that lies less than a period outside.
template <typename Real>
Real IntoPeriod(Real angle, Real period) {
    if (angle > period / 2) {
        return angle - period;
    }
    return angle <= -period / 2 ? angle + period : angle;
}

template <typename Real>
Real AngleOf(Real y, Real x) {
    if (x == 0) {
        return y == 0 ? 0 : std::copysign(cPi<Real> / 2, y);
    }
    const Real angle = std::atan(y / x);
    return x < 0 ? IntoPeriod(angle + cPi<Real>, 2 * cPi<Real>) : angle;
}

std::int32_t Wrapped(double value) {
    constexpr double cFullRange = 4294967296.0;
    if (!std::isfinite(value)) {
        return 0;
    }
    return static_cast<std::int32_t>(static_cast<std::int64_t>(std::fmod(value, cFullRange)));
}

}  // namespace

double MTH_atan4_d(double y, double x) {
    return AngleOf(y, x);
}

float MTH_atan4_s(float y, float x) {
    return AngleOf(y, x);
}

double MTH_mod_d(double angle) {
    return IntoPeriod(std::fmod(angle, 2 * geo::gcPi), 2 * geo::gcPi);
}

float MTH_mod_s(float angle, std::int32_t* removedTurns) {
    constexpr float cTurn = 2 * cPi<float>;
    const float turns = std::trunc(angle / cTurn);
    const float rest = angle - turns * cTurn;
    const float result = IntoPeriod(rest, cTurn);
    if (removedTurns) {
        *removedTurns = Wrapped(turns) + (result < rest) - (result > rest);
    }
    return result;
}

double MTH_mod_pi2_d(double angle) {
    return IntoPeriod(std::fmod(angle, geo::gcPi), geo::gcPi);
}

RadianPosition_t utl_cnvt_posn(const scposn_type& position) {
    return {position.lat * cRadiansPerSemicircle, position.lon * cRadiansPerSemicircle};
}

scposn_type utl_cnvt_posn(const RadianPosition_t& position) {
    return {utl_cnvt_sc_drad(position.lat), utl_cnvt_sc_drad(position.lon)};
}

float utl_cnvt_sc(std::int32_t semicircles) {
    const float radians =
        static_cast<float>(semicircles) * static_cast<float>(cRadiansPerSemicircle);
    return IntoPeriod(radians, 2 * cPi<float>);
}

std::int32_t utl_cnvt_sc(float radians) {
    return Wrapped(radians * static_cast<float>(geo::gcSemicirclesPerRadian));
}

double utl_cnvt_sc_drad(std::int32_t semicircles) {
    return IntoPeriod(semicircles * cRadiansPerSemicircle, 2 * geo::gcPi);
}

std::int32_t utl_cnvt_sc_drad(double radians) {
    return Wrapped(radians * geo::gcSemicirclesPerRadian);
}

}  // namespace unt
