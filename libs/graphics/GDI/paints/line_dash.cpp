/*
 * Makes the dash patterns for lines: the shared standard ones, and copies scaled to another size.
 */
#include "GDI/paints/line_dash.h"

#include <utility>

namespace gdi {

// A null pointer gives a solid line, whatever the count.
CoreGraphicsLineDash_t::CoreGraphicsLineDash_t(double phase, const double* lengths,
                                               std::size_t count)
    : mPhase(phase), mLengths(lengths, lengths != nullptr ? lengths + count : nullptr) {}

CoreGraphicsLineDash_t::CoreGraphicsLineDash_t(double phase, std::vector<double> lengths)
    : mPhase(phase), mLengths(std::move(lengths)) {}

const CoreGraphicsLineDash_t& CoreGraphicsLineDash_t::Solid() {
    // Never deleted, so the reference stays good even while other static objects are destroyed at
    // exit.
    static const auto& dash = *new CoreGraphicsLineDash_t;
    return dash;
}

const CoreGraphicsLineDash_t& CoreGraphicsLineDash_t::Dash() {
    static const auto& dash = *new CoreGraphicsLineDash_t(0, {6, 3.5});
    return dash;
}

const CoreGraphicsLineDash_t& CoreGraphicsLineDash_t::Dot() {
    static const auto& dash = *new CoreGraphicsLineDash_t(0, {2, 2});
    return dash;
}

const CoreGraphicsLineDash_t& CoreGraphicsLineDash_t::DashDot() {
    // Paints 6, skips 3, paints 2 and skips 3, then repeats after 14.
    static const auto& dash = *new CoreGraphicsLineDash_t(0, {6, 3, 2, 3});
    return dash;
}

bool CoreGraphicsLineDash_t::IsEqual(const CoreGraphicsLineDash_t& other) const {
    // Compares the numbers, not the look: {2, 2} and {2, 2, 2, 2} differ.
    return mPhase == other.mPhase && mLengths == other.mLengths;
}

CoreGraphicsLineDash_t CoreGraphicsLineDash_t::Scaled(double factor) const {
    // The phase is scaled too, so a line still begins at the same place in the pattern. By 2, {6,
    // 3.5} becomes {12, 7}.
    CoreGraphicsLineDash_t scaled(mPhase * factor, mLengths);
    for (double& length : scaled.mLengths) {
        length *= factor;
    }
    return scaled;
}

}  // namespace gdi
