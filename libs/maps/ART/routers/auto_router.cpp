/*
 * Lays straight legs first, then asks the manager which range to calculate and starts that if the
 * program, the product and the route allow it. A leg that is not calculated thus still has its
 * straight line.
 */
#include "ART/routers/auto_router.h"

#include "TDB/product_dir.h"
#include "base/metadata.h"
#include "base/string.h"

namespace art {

void AutoRouter_t::BuildRoute(Via_t first, Via_t last) {
    DirectRouter_t::BuildRoute(first, last);
    const auto [from, to] = mManager.TakeOver(mRoute, first, last);
    // A single via point has no leg, and an empty range has nothing to calculate.
    if (from != to && mRoute.via_size() > 1 && NeedsCalculation(from, to)) {
        mManager.CalculateRoute(*this, mRoute, mDatabase, from, to, mFactory.ProductId());
    }
}

bool AutoRouter_t::NeedsCalculation(Via_t first, Via_t last) const {
    constexpr const wchar_t* cProgramWithStraightLegs = L"QUAYMONT";
    const std::wstring program = base::string::ToUpper(base::system::AppMetaData().productName);
    // Both sides are in upper case, so the case of the product name does not matter.
    if (program.find(cProgramWithStraightLegs) != std::wstring::npos ||
        !mFactory.BaseMap().IsOpen()) {
        return false;
    }
    const tdb::Product_t* const product = tdb::ProductDir().ProductIfAny(mFactory.ProductId());
    if (product == nullptr) {
        return false;
    }
    // Without roads there are still ascents and descents to find.
    return product->IsRouteable() ? mRoute.RequiresAutoRouting(first, last)
                                  : product->HasElevationModel();
}

}  // namespace art
