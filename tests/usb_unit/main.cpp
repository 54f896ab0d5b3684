// Runs a program with an emulated unit of the maker plugged in:
//
//     usb_unit SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]
//
// The program is the ordinary one; it finds the unit through libusb like a real one. script.h tells
// what can stand in SCRIPT, unit.h how TRANSCRIPT reads. Ends with the program's exit status.
#include <fstream>
#include <stdexcept>
#include <string>

#include "usb_unit/run.h"
#include "usb_unit/unit.h"

namespace {

usb_unit::Script_t ScriptAt(const char* path) {
    std::ifstream file(path);
    if (!file) {
        throw std::runtime_error(std::string("cannot open ") + path);
    }
    usb_unit::Script_t script = usb_unit::ReadScript(file);
    const std::vector<usb_unit::Rule_t> ordinary = usb_unit::OrdinaryRules();
    script.rules.insert(script.rules.end(), ordinary.begin(), ordinary.end());
    return script;
}

}  // namespace

int main(int count, char** arguments) {
    return usb_unit::RunPluggedIn(count, arguments, [](const char* script, const char* transcript) {
        return std::make_unique<usb_unit::Unit_t>(ScriptAt(script), transcript);
    });
}
