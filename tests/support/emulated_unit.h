#pragma once

#include <functional>
#include <string>

// A unit of the maker, plugged in for as long as a part of a test runs:
//
//     TEST(Link, TellsWhoIsThere) {
//         EmulatedUnit_t unit("on 0.5 \n send 0.6 u32:77");
//         unit.Run([&] {
//             EXPECT_EQ(77u, iou::UsbLink_t(…).UnitId());
//             EXPECT_THAT(unit.Transcript(), HasSubstr("> 0.16"));
//         });
//     }
//
// The unit can only be seen by programs that were started with it. So the part runs in a process of
// its own, which starts the same test anew: what stands outside of `Run` is done there again.
//
// `script` and the transcript are explained in tests/usb_unit, script.h and unit.h. What the script
// leaves open, the unit does like any good one.
class EmulatedUnit_t {
public:
    explicit EmulatedUnit_t(const std::string& script = {});

    void Run(const std::function<void()>& part);

    // Runs `probe -` on these lines with the unit plugged in, and gives its answers.
    std::string Probe(const std::string& commands);

    // Within `Run`: takes the right to open the unit from this thread and those that it starts.
    void Forbid() const;

    // All that the unit has seen since the latest run began.
    std::string Transcript() const;

protected:
    // Plugs in another kind of device, by the name of the program that plays it.
    EmulatedUnit_t(const std::string& emulator, const std::string& script);

    // A folder that is the same in the test's process and in those of its parts.
    const std::string& Folder() const { return mFolder; }

private:
    std::string Command(const std::string& program) const;

    std::string mFolder;
    std::string mEmulator;
    std::string mScript;
};
