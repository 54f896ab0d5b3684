#include "UDB/symbols/image_broadcaster.h"

#include "WIN/thread_id.h"
#include "plat/notifications.h"

namespace udb {

namespace {

using Hold_t = win::SmartReadWriteMutex_t;

}  // namespace

glo::SmartPtr_t<const WaypointImages_t> ImageBroadcaster_t::GetWaypointImageList() const {
    const Hold_t hold(mSymbolFiles, Hold_t::Reading);
    return WaypointImages();
}

void ImageBroadcaster_t::ChangeWaypointImageListSymbol(Symbol_t a, Symbol_t b) {
    {
        const Hold_t hold(mSymbolFiles, Hold_t::Writing);
        ForgetWaypointImages();  // the user may have changed the files too
        WaypointImages()->ChangeCustomSymbolId(a, b);
    }
    ResetWaypointImageList();
}

void ImageBroadcaster_t::ResetWaypointImageList() {
    {
        const Hold_t hold(mSymbolFiles, Hold_t::Writing);
        ForgetWaypointImages();
    }
    // Whoever hears of it asks for the new list at once, and would wait for ever for the files.
    plat::Notifications::Main().Post(gcCustomWaypointSymbolChanged);
}

// The caller holds the symbol files.
glo::SmartPtr_t<WaypointImages_t> ImageBroadcaster_t::WaypointImages() const {
    const unsigned int thread = win::GetThreadId();
    {
        const win::SmartCriticalSection_t lock(mLock);
        if (const auto made = mWaypointImages.find(thread); made != mWaypointImages.end()) {
            return made->second;
        }
    }
    const glo::SmartPtr_t<WaypointImages_t> images(new WaypointImages_t);
    const win::SmartCriticalSection_t lock(mLock);
    mWaypointImages[thread] = images;
    return images;
}

void ImageBroadcaster_t::ForgetWaypointImages() {
    const win::SmartCriticalSection_t lock(mLock);
    mWaypointImages.clear();
}

ImageBroadcaster_t& ImageBroadcaster() {
    static auto& broadcaster = *new ImageBroadcaster_t;
    return broadcaster;
}

}  // namespace udb
