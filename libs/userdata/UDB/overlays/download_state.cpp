/*
 * Stores a download state as its plain 32-bit number and takes back whatever number it reads,
 * named or not.
 */
#include "UDB/overlays/download_state.h"

#include "UDB/impl/stored_form.h"

namespace udb {

doc::Output_t& operator<<(doc::Output_t& out, DownloadState_t state) {
    return out << static_cast<std::int32_t>(state);
}

doc::Input_t& operator>>(doc::Input_t& in, DownloadState_t& state) {
    in.Deliver(DownloadState_t{ReadValue<std::int32_t>(in)}, state);
    return in;
}

}  // namespace udb
