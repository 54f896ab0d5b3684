// Runs a program with an emulated MTP device of the maker plugged in:
//
//     mtp_device SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]
//
// device.h tells what can stand in SCRIPT and how TRANSCRIPT reads. Lines that are added to SCRIPT
// while the program runs are done at once. Ends with the program's exit status.
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "mtp_device/device.h"
#include "usb_unit/run.h"

namespace {

struct Files_t {
    std::ifstream script;
    std::ofstream transcript;
};

class FollowingDevice_t : private Files_t, public mtp_device::Device_t {
public:
    FollowingDevice_t(const std::filesystem::path& scriptPath, const char* transcriptPath)
        : Files_t{std::ifstream(scriptPath), std::ofstream(transcriptPath)},
          Device_t(scriptPath.parent_path(), transcript) {
        if (!script) {
            throw std::runtime_error("cannot open " + scriptPath.string());
        }
        Follow(script);
    }

    void Tick() override {
        script.clear();
        Follow(script);
    }
};

}  // namespace

int main(int count, char** arguments) {
    return usb_unit::RunPluggedIn(count, arguments, [](const char* script, const char* transcript) {
        return std::make_unique<FollowingDevice_t>(script, transcript);
    });
}
