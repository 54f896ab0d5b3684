/*
 * Replaces a raster's pixels with their blurred black shadow. The alphas are taken out as floats,
 * blurred in two passes along rows, and written back as black pixels. Each pass also swaps rows
 * and columns, so the passes must come in pairs.
 */
#include "GDI/impl/shadow.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "GDI/color.h"

namespace gdi::impl {

namespace {

constexpr float cOpacity = 1.0f / 3;
constexpr double cVisibleDeviations = 3;

double DeviationOf(double blur) {
    return blur / 2;
}

std::vector<float> GaussianWeights(double blur) {
    // A blur of 10 has a deviation of 5 and a reach of 15, which makes 31 weights.
    const int reach = ShadowReach(blur);
    std::vector<float> weights;
    for (int i = -reach; i <= reach; ++i) {
        // A blur of 0 leaves only the middle weight, and this keeps it from being 0 / 0.
        const double deviations = i == 0 ? 0 : i / DeviationOf(blur);
        weights.push_back(static_cast<float>(std::exp(-deviations * deviations / 2)));
    }
    // With a sum of 1, the inside of a large even area keeps its alpha.
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
    for (float& weight : weights) {
        weight /= sum;
    }
    return weights;
}

// Blurs along the rows and makes them columns. Done twice, it blurs both ways and turns back.
std::vector<float> BlurredAndTurned(const std::vector<float>& values, std::ptrdiff_t width,
                                    const std::vector<float>& weights) {
    const std::ptrdiff_t height = std::ssize(values) / width;
    const std::ptrdiff_t reach = std::ssize(weights) / 2;
    std::vector<float> turned(values.size());
    for (std::ptrdiff_t y = 0; y < height; ++y) {
        const float* const row = &values[y * width];
        for (std::ptrdiff_t x = 0; x < width; ++x) {
            // Near an edge the window is cut, and what lies beyond counts as transparent. At x = 3
            // with a reach of 15, it starts at weight 12, so that the middle weight 15 still meets
            // pixel 3.
            const std::ptrdiff_t before = std::min(reach, x);
            const std::ptrdiff_t end = std::min(x + reach + 1, width);
            turned[x * height + y] =
                std::inner_product(row + x - before, row + end, &weights[reach - before], 0.0f);
        }
    }
    return turned;
}

}  // namespace

int ShadowReach(double blur) {
    return static_cast<int>(std::ceil(cVisibleDeviations * DeviationOf(blur)));
}

void TurnIntoShadow(const Raster_t& raster, double blur) {
    std::vector<float> alphas(raster.Pixels().size());
    std::ranges::transform(raster.Pixels(), alphas.begin(), [](std::uint32_t pixel) {
        return Color_t(pixel).GetAlpha() * cOpacity;
    });
    const std::vector<float> weights = GaussianWeights(blur);
    alphas = BlurredAndTurned(alphas, raster.Width(), weights);
    // The values are turned now, so a row is as long as the raster is high.
    alphas = BlurredAndTurned(alphas, raster.Height(), weights);
    std::ranges::transform(alphas, raster.Pixels().begin(), [](float alpha) {
        return Color_t(gcBlack, static_cast<unsigned char>(std::lround(alpha))).GetValue();
    });
}

}  // namespace gdi::impl
