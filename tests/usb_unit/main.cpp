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

std::vector<usb_unit::Rule_t> RulesOf(const char* path) {
    std::ifstream script(path);
    if (!script) {
        throw std::runtime_error(std::string("cannot open ") + path);
    }
    std::vector<usb_unit::Rule_t> rules = usb_unit::ReadScript(script);
    const std::vector<usb_unit::Rule_t> ordinary = usb_unit::OrdinaryRules();
    rules.insert(rules.end(), ordinary.begin(), ordinary.end());
    return rules;
}

}  // namespace

int main(int count, char** arguments) {
    return usb_unit::RunPluggedIn(count, arguments, [](const char* script, const char* transcript) {
        return std::make_unique<usb_unit::Unit_t>(RulesOf(script), transcript);
    });
}
