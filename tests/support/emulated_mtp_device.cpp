/*
 * Gives each test a folder named after it, which the script's first line tells to the device
 * program, and reads and writes files there directly on the disk. While the device runs, a test
 * can append lines to its script; each is followed by an echo with a new number, and the
 * transcript is polled for that echo for up to 30 seconds.
 */
#include "support/emulated_mtp_device.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

std::string TestName() {
    return testing::UnitTest::GetInstance()->current_test_info()->name();
}

}  // namespace

EmulatedMtpDevice_t::EmulatedMtpDevice_t(const std::string& script)
    : EmulatedUnit_t("mtp_device", "folder " + TestName() + "\n" + script + "\n") {}

std::string EmulatedMtpDevice_t::Path(const std::string& name) const {
    return Folder() + "/" + TestName() + "/" + name;
}

void EmulatedMtpDevice_t::Put(const std::string& name, const std::string& content) const {
    std::filesystem::create_directories(std::filesystem::path(Path(name)).parent_path());
    std::ofstream(Path(name)) << content;
}

std::string EmulatedMtpDevice_t::Content(const std::string& name) const {
    const std::ifstream file(Path(name));
    std::ostringstream content;
    content << file.rdbuf();
    return file ? content.str() : "(missing)";
}

void EmulatedMtpDevice_t::Tell(const std::string& line) {
    const std::string echo = "done " + std::to_string(++mLinesTold);
    std::ofstream(Folder() + "/script", std::ios::app) << line + "\necho '" + echo + "'\n";
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    // The line end belongs to the search: "done 1" alone would also be found in "done 12".
    while (Transcript().find(echo + "\n") == std::string::npos) {
        ASSERT_LT(std::chrono::steady_clock::now(), end) << "The device did not do: " << line;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}
