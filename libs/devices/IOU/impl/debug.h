#pragma once

#include "WIN/debug_server.h"

namespace iou {

// What happens on the wire, for those who look into it. Switched on by the setting "ShowUsbDebug".
win::DebugServer_t& DebugServer();

}  // namespace iou
