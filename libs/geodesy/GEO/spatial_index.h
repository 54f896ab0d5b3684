#pragma once

#include <vector>

#include "GEO/rtree.h"

namespace geo {

// Finds items by area, across the 180° meridian too. A functor tells the box of an item; its answer
// must stay the same while the item is in the index.
//
// Boxes that cross the meridian are filed as two, so a search may give their items twice. Results
// are in no particular order.
template <typename Item, typename BoxFunctor, typename VolumeFactor = VolumeFactor_t>
class SpatialIndex_t {
public:
    explicit SpatialIndex_t(const BoxFunctor& boxOf) : mBoxOf(boxOf) {}

    void Insert(const Item& item) {
        ForEachRectangle(mBoxOf(item),
                         [&](const BoundingBox_t& rectangle) { mTree.Insert(rectangle, item); });
    }

    void Remove(const Item& item) {
        bool isComplete = true;
        ForEachRectangle(mBoxOf(item), [&](const BoundingBox_t& rectangle) {
            isComplete = mTree.Remove(rectangle, item) && isComplete;
        });
        if (!isComplete) {  // its box changed meanwhile; what stayed would outlive the item
            while (mTree.Remove(item)) {
            }
        }
    }

    void RemoveAll() { mTree.RemoveAll(); }

    // Throws base::except::OutOfRange_t for an empty box.
    std::vector<Item> Find(const Box_t& box) const {
        std::vector<Item> found;
        ForEachRectangle(BoundingBox_t(box),
                         [&](const BoundingBox_t& rectangle) { Search(rectangle, found); });
        return found;
    }

    const RTree<Item, VolumeFactor>& Tree() const { return mTree; }

private:
    template <typename Function>
    static void ForEachRectangle(const BoundingBox_t& box, Function function) {
        if (box.east >= box.west) {
            function(box);
            return;
        }
        function(BoundingBox_t(box.north, gcMaxLon, box.south, box.west));
        function(BoundingBox_t(box.north, box.east, box.south, gcMinLon));
    }

    void Search(const BoundingBox_t& rectangle, std::vector<Item>& found) const {
        mTree.Search(rectangle, [&](const Item& item) {
            found.push_back(item);
            return true;
        });
    }

    BoxFunctor mBoxOf;
    RTree<Item, VolumeFactor> mTree;
};

}  // namespace geo
