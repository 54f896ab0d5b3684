#pragma once

#include <compare>
#include <cstdint>
#include <map>

#include "GDI/paints/brush.h"
#include "GLO/auto_ptr.h"
#include "MAP/view/scale.h"
#include "TDB/product_selection.h"

namespace map {

// The brushes that areas are filled with, each made when it is first needed. A map view has one
// cache for each thread that draws.
//
// For the types of areas that a product draws in its own way, the view makes the brushes and keeps
// them here until another product is selected.
class BrushCache_t : public tdb::ProductSelectionListener_t,
                     public ScaleListener_t,
                     public glo::NonCopyable_t {
public:
    using BrushType_t = int;
    static constexpr BrushType_t cHighestType = 95;
    static constexpr BrushType_t cUnusedType = 77;

    struct CustomBrush_t {
        std::uint16_t type = 0;
        std::uint8_t subtype = 0;

        friend auto operator<=>(const CustomBrush_t&, const CustomBrush_t&) = default;
    };
    using CustomBrushes_t = std::map<CustomBrush_t, glo::AutoPtr<gdi::CoreGraphicsBrush_t>>;
    using const_iterator = CustomBrushes_t::const_iterator;

    // `selection` and `scale` must outlive the cache.
    BrushCache_t(const tdb::ProductSelection_t& selection, const Scale_t& scale);
    ~BrushCache_t() override;

    // The same object until the cache is cleared. There must be such a type.
    const gdi::CoreGraphicsBrush_t& find(BrushType_t type) const;

    const_iterator find(const CustomBrush_t& type) const { return mCustom.find(type); }
    const_iterator custom_end() const { return mCustom.end(); }
    // Takes the brush over. One that is there already stays.
    const_iterator insert(const CustomBrush_t& type, glo::AutoPtr<gdi::CoreGraphicsBrush_t>& brush);

    void ClearCustomCache() { mCustom.clear(); }
    void ClearStandardCache() { mStandard.clear(); }

    // Where the scale's reference position lies, in pixels from the equator and the meridian of
    // Greenwich; 0 until the scale changes. Patterns that start there stay in place on the map.
    int ReferenceX() const { return mReferenceX; }
    int ReferenceY() const { return mReferenceY; }

    void ProductUpdate() override { ClearCustomCache(); }
    void ScreenSizeChanged() override {}
    void ScaleUpdated() override;

private:
    const tdb::ProductSelection_t& mSelection;
    const Scale_t& mScale;
    mutable std::map<BrushType_t, gdi::CoreGraphicsBrush_t> mStandard;
    CustomBrushes_t mCustom;
    int mReferenceX = 0;
    int mReferenceY = 0;
};

}  // namespace map
