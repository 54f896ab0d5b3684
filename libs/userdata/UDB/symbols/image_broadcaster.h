#pragma once

#include <map>

#include "GDI/images/image_list.h"
#include "GLO/smart_ptr.h"
#include "THR/thread_local_cache.h"
#include "UDB/symbols/waypoint_images.h"
#include "WIN/lock.h"

namespace udb {

// Posted (plat/notifications.h) when the user's own symbols have changed, on the thread that
// changed them. The lists are new by then.
inline constexpr char gcCustomWaypointSymbolChanged[] = "CustomWaypointSymbolChanged";

// Arrows for the turns of a route. The README tells which is which.
class DirectionImages_t : public gdi::ImageList_t {
public:
    static constexpr unsigned int cCount = 14;
    DirectionImages_t() : ImageList_t(L"directions_", {}, cCount, L"tiff") {}
};

// Folders and lists of the user's library. The README tells which is which.
class FolderImageList_t : public gdi::ImageList_t {
public:
    static constexpr unsigned int cCount = 17;
    FolderImageList_t() : ImageList_t(L"folder_", {}, cCount, L"tiff") {}
};

// Gives each thread its own lists of pictures, made when it first asks. Any thread may call.
class ImageBroadcaster_t : public glo::NonCopyable_t {
public:
    // Stays usable for whoever holds it, but shows the custom symbols of its time: ask again for
    // each use. Throws gdi::InvalidImage_t when one of the user's pictures can't be read.
    glo::SmartPtr_t<const WaypointImages_t> GetWaypointImageList() const;

    // See WaypointImages_t::ChangeCustomSymbolId. All threads get new lists afterwards, and whoever
    // listens is told.
    void ChangeWaypointImageListSymbol(Symbol_t a, Symbol_t b);
    // To be called after a change in the folder of custom symbols: all threads get new lists, and
    // whoever listens is told.
    void ResetWaypointImageList();

    // The list of the calling thread.
    const DirectionImages_t& GetDirectionImageList() const { return mDirections.GetInstance(); }
    const FolderImageList_t& GetFolderImageList() const { return mFolders.GetInstance(); }

private:
    glo::SmartPtr_t<WaypointImages_t> WaypointImages() const;
    void ForgetWaypointImages();

    // Held for reading while a list is made from the user's files and entered below, and for
    // writing while these change. So no list of an earlier state is entered late.
    mutable win::ReadWriteMutex_t mSymbolFiles;

    mutable win::CriticalSection_t mLock;  // guards the map
    mutable std::map<unsigned int, glo::SmartPtr_t<WaypointImages_t>> mWaypointImages;  // by thread

    thr::ThreadLocalCache_t<DirectionImages_t> mDirections;
    thr::ThreadLocalCache_t<FolderImageList_t> mFolders;
};

// The broadcaster of this process.
ImageBroadcaster_t& ImageBroadcaster();

}  // namespace udb
