#pragma once

#include <cstdint>
#include <fstream>
#include <map>
#include <string>

#include "usb_unit/script.h"

namespace usb_unit {

// Regions of an emulated unit's memory that are files on this computer. It writes whatever it is
// sent for them, also when its script has it refuse or vanish on the way.
class Regions_t {
public:
    explicit Regions_t(std::map<std::uint16_t, std::string> paths) : mPaths(std::move(paths)) {}

    // Takes any packet, and passes over those that do not matter.
    void Take(const Record_t& packet);

private:
    void Write(const Bytes_t& data);

    std::map<std::uint16_t, std::string> mPaths;
    std::uint16_t mRegion = 0;  // the last that was announced
    std::ofstream mFile;
};

}  // namespace usb_unit
