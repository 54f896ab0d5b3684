/*
 * Makes the shared broadcaster on first use and never destroys it.
 */
#include "MAP/symbols/image_broadcaster.h"

namespace map {

ImageBroadcaster_t& ImageBroadcaster() {
    static auto& broadcaster = *new ImageBroadcaster_t;
    return broadcaster;
}

}  // namespace map
