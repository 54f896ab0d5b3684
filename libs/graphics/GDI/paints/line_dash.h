#pragma once

#include <cstddef>
#include <vector>

namespace gdi {

// The lengths along a line that are painted and left out in turn. Without any, the line is solid.
class CoreGraphicsLineDash_t {
public:
    CoreGraphicsLineDash_t() = default;
    // The phase is how far into the lengths a line begins.
    CoreGraphicsLineDash_t(double phase, const double* lengths, std::size_t count);
    CoreGraphicsLineDash_t(double phase, std::vector<double> lengths);

    static const CoreGraphicsLineDash_t& Solid();
    static const CoreGraphicsLineDash_t& Null() { return Solid(); }
    static const CoreGraphicsLineDash_t& Dash();
    static const CoreGraphicsLineDash_t& Dot();
    static const CoreGraphicsLineDash_t& DashDot();

    double Phase() const { return mPhase; }
    const std::vector<double>& Lengths() const { return mLengths; }
    bool IsSolid() const { return mLengths.empty(); }
    bool IsEqual(const CoreGraphicsLineDash_t& other) const;

    CoreGraphicsLineDash_t Scaled(double factor) const;

private:
    double mPhase = 0;
    std::vector<double> mLengths;
};

}  // namespace gdi
