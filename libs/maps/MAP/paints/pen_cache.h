#pragma once

#include <compare>
#include <cstdint>
#include <map>

#include "GDI/paints/pen.h"
#include "GLO/auto_ptr.h"
#include "MAP/view/scale.h"
#include "TDB/product_selection.h"

namespace map {

// The pens that lines are stroked with, each made when it is first needed. A map view has one cache
// for each thread that draws. The pens of roads become wider as the map is enlarged, so a pen is
// good until the scale changes.
//
// For the types of lines that a product draws in its own way, the view makes the pens and keeps
// them here until another product is selected.
class PenCache_t : public tdb::ProductSelectionListener_t,
                   public ScaleListener_t,
                   public glo::NonCopyable_t {
public:
    using PenType_t = int;
    static constexpr PenType_t cHighestType = 130;

    // The flags are the view's own.
    struct CustomPen_t {
        std::uint16_t type = 0;
        std::uint8_t subtype = 0;
        bool firstFlag = false;
        bool secondFlag = false;

        friend auto operator<=>(const CustomPen_t&, const CustomPen_t&) = default;
    };
    using CustomPens_t = std::map<CustomPen_t, glo::AutoPtr<gdi::CoreGraphicsPen_t>>;
    using const_iterator = CustomPens_t::const_iterator;

    // The selection and the scale must outlive the cache.
    PenCache_t(const tdb::ProductSelection_t& selection, const Scale_t& scale, bool forceZoomedIn);
    ~PenCache_t() override;

    // The same object until the pen is removed. There must be such a type.
    const gdi::CoreGraphicsPen_t& find(PenType_t type) const;
    void RemovePen(PenType_t type) { mStandard.erase(type); }

    const_iterator find(const CustomPen_t& type) const { return mCustom.find(type); }
    const_iterator custom_end() const { return mCustom.end(); }
    // Takes the pen over. One that is there already stays.
    const_iterator insert(const CustomPen_t& type, glo::AutoPtr<gdi::CoreGraphicsPen_t>& pen);

    void ClearCustomCache() { mCustom.clear(); }
    void ClearStandardCache() { mStandard.clear(); }

    // Whether the map is large enough for details, or the view wants them anyway.
    bool IsZoomedIn() const { return mIsZoomedIn; }

    void ProductUpdate() override { ClearCustomCache(); }
    void ScreenSizeChanged() override {}
    void ScaleUpdated() override;

private:
    void FollowScale(double scale);

    const tdb::ProductSelection_t& mSelection;
    const Scale_t& mScale;
    mutable std::map<PenType_t, gdi::CoreGraphicsPen_t> mStandard;
    CustomPens_t mCustom;
    float mZoomMultiplier = 1;  // of the width of roads
    bool mForceZoomedIn;
    bool mIsZoomedIn = false;
};

}  // namespace map
