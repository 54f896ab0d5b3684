/*
 * Makes the USB debug log at the first call and never destroys it, so late destructors can still
 * print.
 */
#include "IOU/impl/debug.h"

#include "base/settings.h"

namespace iou {

win::DebugServer_t& DebugServer() {
    static auto& log =
        *new win::DebugServer_t(L"IouUsbDebug", base::settings::GetBool("ShowUsbDebug", false));
    return log;
}

}  // namespace iou
