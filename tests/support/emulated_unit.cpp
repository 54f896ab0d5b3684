/*
 * Runs parts of a test, or the probe program, under an emulator that plays the device. `Run` works
 * in two processes: the outer one puts the part's number and the folder into the environment and
 * starts this same program for this one test; the inner one comes to the same `Run` calls, counts
 * them alike, and executes just the part with that number. Script, transcript and output pass
 * between them as files in the shared folder, and the exit status carries the verdict back.
 */
#include "support/emulated_unit.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <stdlib.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

namespace {

// Set in the process that runs a part: which of the test's parts it is, and the unit's folder.
constexpr char cPart[] = "EMULATED_UNIT_PART";
constexpr char cFolder[] = "EMULATED_UNIT_FOLDER";

void Write(const std::string& path, const std::string& text) {
    std::ofstream(path) << text;
}

std::string Read(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

std::filesystem::path ThisProgram() {
    return std::filesystem::read_symlink("/proc/self/exe");
}

std::string ThisTest() {
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    return std::string(test.test_suite_name()) + "." + test.name();
}

// Counts the parts of each test from 1, also when several tests run in one process.
std::string NextPart() {
    static std::map<std::string, int> counts;
    return std::to_string(++counts[ThisTest()]);
}

}  // namespace

EmulatedUnit_t::EmulatedUnit_t(const std::string& script) : EmulatedUnit_t("usb_unit", script) {}

EmulatedUnit_t::EmulatedUnit_t(const std::string& emulator, const std::string& script)
    : mEmulator(emulator), mScript(script) {
    // The inner process must take over the folder it is given, or it would look for the transcript
    // elsewhere.
    const char* const folder = getenv(cFolder);
    mFolder = folder != nullptr ? folder : std::filesystem::temp_directory_path().string();
}

void EmulatedUnit_t::Run(const std::function<void()>& part) {
    const std::string number = NextPart();
    if (const char* const current = getenv(cPart)) {
        if (current == number) {
            part();
            // Proof for the outer process, which can't tell from an exit status of 0 whether the
            // part was reached.
            Write(mFolder + "/ran", number);
        }
        return;
    }
    setenv(cPart, number.c_str(), true);
    setenv(cFolder, mFolder.c_str(), true);
    const std::string output = mFolder + "/output";
    const int status = system((Command(ThisProgram().string() + " --gtest_filter=" + ThisTest()) +
                               " >" + output + " 2>&1")
                                  .c_str());
    unsetenv(cPart);
    unsetenv(cFolder);
    EXPECT_EQ(0, status) << Read(output) << "The unit saw:\n" << Transcript();
    // A test that returns or is skipped before this `Run` also ends with 0. A failed status has
    // been reported above and isn't reported twice.
    EXPECT_TRUE(status != 0 || Read(mFolder + "/ran") == number) << "This part did not run";
    std::filesystem::remove(mFolder + "/ran");
}

std::string EmulatedUnit_t::Probe(const std::string& commands) {
    const std::string probe = (ThisProgram().parent_path().parent_path() / "probe").string();
    Write(mFolder + "/commands", commands);
    const int status = system((Command(probe + " -") + " <" + mFolder + "/commands >" + mFolder +
                               "/output 2>" + mFolder + "/errors")
                                  .c_str());
    EXPECT_EQ(0, status) << Read(mFolder + "/errors");
    return Read(mFolder + "/output");
}

void EmulatedUnit_t::Forbid() const {
    const std::string node = std::string(getenv("UMOCKDEV_DIR")) + "/dev/bus/usb/001/002";
    std::filesystem::permissions(node, std::filesystem::perms::none);
    // Tests may run as root, who opens everything.
    __user_cap_header_struct thisThread{_LINUX_CAPABILITY_VERSION_3, 0};
    // Version 3 of the call takes its 64-bit sets as two structures; with one the kernel would
    // read past it.
    __user_cap_data_struct none[_LINUX_CAPABILITY_U32S_3] = {};
    ASSERT_EQ(0, syscall(SYS_capset, &thisThread, none));
}

std::string EmulatedUnit_t::Transcript() const {
    return Read(mFolder + "/transcript");
}

std::string EmulatedUnit_t::Command(const std::string& program) const {
    // Written anew for each start, so lines that were added to the file during an earlier run
    // don't carry over.
    Write(mFolder + "/script", mScript);
    const std::string emulator = (ThisProgram().parent_path() / mEmulator).string();
    return emulator + " " + mFolder + "/script " + mFolder + "/transcript " + program;
}
