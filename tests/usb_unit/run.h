#pragma once

#include <functional>
#include <memory>

#include "usb_unit/gadget.h"

namespace usb_unit {

using MakeGadget_t =
    std::function<std::unique_ptr<Gadget_t>(const char* scriptPath, const char* transcriptPath)>;

// The `main` of an emulator. Takes the arguments SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…], runs the
// program with the device plugged in, and gives its exit status.
int RunPluggedIn(int count, char** arguments, const MakeGadget_t& make);

}  // namespace usb_unit
