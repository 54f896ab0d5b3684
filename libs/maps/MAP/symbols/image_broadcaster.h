#pragma once

#include "MAP/symbols/image_list.h"
#include "MAP/symbols/road_shields.h"
#include "MAP/symbols/trail_images.h"
#include "THR/thread_local_cache.h"

namespace map {

// Hands out the lists of pictures. A thread has its own symbols and road shields, made when it
// first asks and kept after it has ended; all share the icons of trails.
class ImageBroadcaster_t {
public:
    ImageList_t& GetMapImageList() const { return mMapImages.GetInstance(); }
    const RoadShieldImages_t& GetRoadIconImageList() const { return mRoadIcons.GetInstance(); }
    TrailImageList_t& GetTrailImageList() { return mTrailImages; }

private:
    thr::ThreadLocalCache_t<ImageList_t> mMapImages;
    thr::ThreadLocalCache_t<RoadShieldImages_t> mRoadIcons;
    TrailImageList_t mTrailImages;
};

ImageBroadcaster_t& ImageBroadcaster();

}  // namespace map
