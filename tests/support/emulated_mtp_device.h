#pragma once

#include <string>

#include "support/emulated_unit.h"

// A device of the maker that speaks MTP, used like an EmulatedUnit_t. Its script and transcript are
// explained in tests/mtp_device/device.h.
class EmulatedMtpDevice_t : public EmulatedUnit_t {
public:
    explicit EmulatedMtpDevice_t(const std::string& script = {});

    // A file in the folder that holds the script's storages. Each test has its own folder.
    std::string Path(const std::string& name) const;
    void Put(const std::string& name, const std::string& content) const;  // with its folders
    std::string Content(const std::string& name) const;                   // or "(missing)"

    // Within `Run`: adds a line to the script, and waits until the device has done as it says.
    void Tell(const std::string& line);

private:
    int mLinesTold = 0;
};
