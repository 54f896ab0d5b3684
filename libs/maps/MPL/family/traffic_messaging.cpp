/*
 * Opens a TRF file through the engine, and initialises the work area anew before each attempt and
 * after a failed one.
 */
#include "MPL/family/traffic_messaging.h"

#include "FIL/error.h"

namespace mpl {

void TrafficMessaging_t::Open(const std::wstring& path) {
    Close();
    if (TRF_open(mWorkArea, mHost.TakeFolderOf(path), mHost) != unt::Status_t::Ok) {
        Close();
        throw fil::FileNotFound_t(__FILE__, __LINE__, path);
    }
}

}  // namespace mpl
