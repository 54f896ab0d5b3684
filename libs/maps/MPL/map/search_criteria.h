#pragma once

#include "MPL/map/map.h"

namespace mpl {

// Changes the search state of an open map for the length of a scope, and then puts it back. The
// members act on the map at once; Map_t explains them.
class SearchCriteria_t : public glo::NonCopyable_t {
public:
    explicit SearchCriteria_t(const Map_t& map)
        : mMap(map),
          mLevel(map.WorkArea().cur_lvl),
          mBox(map.BoundingBox()),
          mExclusion(map.ExclusionaryBoundingBox()),
          mAreaTypes(map.AreaTypes()),
          mLineTypes(map.LineTypes()),
          mPointTypes(map.PointTypes()) {}

    ~SearchCriteria_t() {
        mMap.WorkArea().cur_lvl = mLevel;
        BoundingBox(mBox);
        ExclusionaryBoundingBox(mExclusion);  // after the box, which ends it
        AreaTypes(mAreaTypes);
        LineTypes(mLineTypes);
        PointTypes(mPointTypes);
    }

    std::uint8_t Resolution() const { return mMap.Resolution(); }
    void Resolution(std::uint8_t resolution) { mMap.Resolution(resolution); }

    geo::Box_t BoundingBox() const { return mMap.BoundingBox(); }
    void BoundingBox(const geo::Box_t& box) { mMap.BoundingBox(box); }
    void BoundingCircle(const geo::Circle_t& circle) { mMap.SearchCircle(circle); }

    glo::Optional_t<geo::Box_t> ExclusionaryBoundingBox() const {
        return mMap.ExclusionaryBoundingBox();
    }
    void ExclusionaryBoundingBox(const glo::Optional_t<geo::Box_t>& box) {
        mMap.ExclusionaryBoundingBox(box);
    }
    void ExclusionaryBoundingCircle(const glo::Optional_t<geo::Circle_t>& circle) {
        mMap.ExclusionarySearchCircle(circle);
    }

    const Filter_t& AreaTypes() const { return mMap.AreaTypes(); }
    const Filter_t& LineTypes() const { return mMap.LineTypes(); }
    const Filter_t& PointTypes() const { return mMap.PointTypes(); }
    void AreaTypes(const Filter_t& types) { mMap.ValidAreaTypes(types); }
    void LineTypes(const Filter_t& types) { mMap.ValidLineTypes(types); }
    void PointTypes(const Filter_t& types) { mMap.ValidPointTypes(types); }

private:
    const Map_t mMap;     // a copy, since a cache may close the caller's meanwhile
    std::uint8_t mLevel;  // not its resolution, which may lead to another level
    geo::Box_t mBox;
    glo::Optional_t<geo::Box_t> mExclusion;
    Filter_t mAreaTypes, mLineTypes, mPointTypes;
};

}  // namespace mpl
