// Runs a program with an emulated unit of the maker plugged in:
//
//     usb_unit SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]
//
// The program is the ordinary one; it finds the unit through libusb like a real one. script.h tells
// what can stand in SCRIPT, unit.h how TRANSCRIPT reads. Ends with the program's exit status.
#include "usb_unit/run.h"
#include "usb_unit/unit.h"

int main(int count, char** arguments) {
    return usb_unit::RunPluggedIn(count, arguments, [](const char* script, const char* transcript) {
        return std::make_unique<usb_unit::Unit_t>(usb_unit::ReadUnitScript(script), transcript);
    });
}
