/*
 * Describes the machine from what the kernel and the distribution offer as small text files, and
 * from uname and sysconf. Content reads a file, FirstLine and Value pick a text from it, and
 * Number converts it. No error is reported: a file that cannot be read gives an empty text, and
 * that in turn an empty answer, 0 or false.
 */
#include "plat/machine.h"

#include <stdlib.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <set>
#include <sstream>
#include <vector>

#include "plat/fs.h"

namespace plat::machine {

namespace {

std::string Content(const std::string& path) {
    std::string content;
    fs::ReadFile(path, content);
    return content;
}

std::string FirstLine(const std::string& path) {
    std::string line;
    std::istringstream content(Content(path));
    std::getline(content, line);
    return line.c_str();  // device trees end their texts with a zero byte
}

// The value of the first line that begins with the name, without what separates the two.
std::string Value(const std::string& path, const std::string& name) {
    std::istringstream lines(Content(path));
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with(name)) {
            // From NAME="Some Linux" this takes Some Linux, and from "model name : X" it takes X.
            // A line with nothing after the name gives an empty text.
            const auto start = line.find_first_not_of(" \t:=\"", name.size());
            const auto end = line.find_last_not_of(" \t\"");
            return start == line.npos ? "" : line.substr(start, end + 1 - start);
        }
    }
    return {};
}

double Number(const std::string& text) {
    double number = 0;
    // Always expects a decimal point, whatever the locale. What is no number leaves 0, and text
    // after the number is ignored.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

utsname Kernel() {
    utsname kernel{};
    uname(&kernel);
    return kernel;
}

std::vector<std::string> EntriesOf(const std::string& folder) {
    std::vector<std::string> names;
    fs::List(folder, names);
    return names;
}

}  // namespace

std::string SystemName() {
    const std::string name = Value("/etc/os-release", "NAME=");
    const std::string version = Value("/etc/os-release", "VERSION_ID=");
    return name.empty() || version.empty() ? name : name + " " + version;
}

std::string KernelName() {
    return Kernel().sysname;
}

std::string KernelRelease() {
    return Kernel().release;
}

std::string Architecture() {
    return Kernel().machine;
}

std::string Model() {
    const std::string model = FirstLine("/sys/class/dmi/id/product_name");
    // PCs describe themselves through DMI, many ARM boards through a device tree.
    return model.empty() ? FirstLine("/proc/device-tree/model") : model;
}

std::string ProcessorName() {
    return Value("/proc/cpuinfo", "model name");
}

std::string SerialNumber() {
    // As a rule only the administrator may read this file; others get an empty text.
    return FirstLine("/sys/class/dmi/id/product_serial");
}

int Processors() {
    return static_cast<int>(std::max(0L, sysconf(_SC_NPROCESSORS_ONLN)));
}

int PhysicalProcessors() {
    const std::string folder = "/sys/devices/system/cpu/";
    std::set<std::string> cores;  // each as the list of processors that share it
    for (const std::string& name : EntriesOf(folder)) {
        // Processors of one core show the same list, which the set keeps once: "0,2", "1,3",
        // "0,2", "1,3" are 2 cores.
        cores.insert(FirstLine(folder + name + "/topology/thread_siblings_list"));
    }
    // Left by entries of the folder that are no processors.
    cores.erase("");
    return static_cast<int>(cores.size());
}

double ProcessorHertz() {
    const std::string folder = "/sys/devices/system/cpu/cpu0/cpufreq/";
    for (const char* name : {"base_frequency", "cpuinfo_max_freq"}) {
        // These files count in kilohertz: 3400000 is 3.4e9 hertz. The base frequency is preferred
        // to the highest one.
        if (const double kilohertz = Number(FirstLine(folder + name)); kilohertz > 0) {
            return kilohertz * 1e3;
        }
    }
    return Number(Value("/proc/cpuinfo", "cpu MHz")) * 1e6;
}

std::uint64_t MemoryBytes() {
    // sysconf gives -1 on failure, which would become a huge number without the lower limit.
    return static_cast<std::uint64_t>(std::max(0L, sysconf(_SC_PHYS_PAGES))) *
           static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
}

bool IsOnBattery() {
    const std::string folder = "/sys/class/power_supply/";
    for (const std::string& name : EntriesOf(folder)) {
        // Looks for a mains supply that is not connected; a machine that lists none counts as not
        // on battery.
        if (FirstLine(folder + name + "/type") == "Mains" &&
            FirstLine(folder + name + "/online") == "0") {
            return true;
        }
    }
    return false;
}

bool HasDisplay() {
    return getenv("DISPLAY") != nullptr || getenv("WAYLAND_DISPLAY") != nullptr;
}

}  // namespace plat::machine
