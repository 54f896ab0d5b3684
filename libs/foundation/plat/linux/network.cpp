/*
 * Tells from the kernel's tables whether a default route exists, and reads names of this machine.
 * Nothing is sent to find the route: the interface of the first fitting row answers HasNetwork and
 * also leads HardwareAddress to its file.
 */
#include "plat/network.h"

#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

namespace plat {

namespace {

// Destinations of the default routes, in the hexadecimal form of the tables: 8 digits for the 4
// bytes of IPv4, 32 for the 16 of IPv6.
constexpr const char* cEverywhere4 = "00000000";
constexpr const char* cEverywhere6 = "00000000000000000000000000000000";

// A file that cannot be opened gives no rows, so a kernel without IPv6 needs no special case. An
// empty line gives an empty row, hence the checks of the size.
std::vector<std::vector<std::string>> Rows(const char* path) {
    std::ifstream file(path);
    std::vector<std::vector<std::string>> rows;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        rows.emplace_back(std::istream_iterator<std::string>(words),
                          std::istream_iterator<std::string>());
    }
    return rows;
}

// The interface that takes what is meant for elsewhere. The kernel lists the routes whose interface
// is up.
std::string WayOut() {
    for (const auto& row : Rows("/proc/net/route")) {  // interface, destination ...
        if (row.size() > 1 && row[1] == cEverywhere4 && row[0] != "lo") {
            return row[0];
        }
    }
    for (const auto& row : Rows("/proc/net/ipv6_route")) {  // destination, its length ... interface
        // The length must be zero too, since only both together mean every address. The kernel may
        // keep such a route on "lo" to reject packets, which leads nowhere.
        if (row.size() > 1 && row[0] == cEverywhere6 && row[1] == "00" && row.back() != "lo") {
            return row.back();
        }
    }
    return {};
}

}  // namespace

bool HasNetwork() {
    return !WayOut().empty();
}

std::string HostName() {
    char name[1024] = "";
    // One byte less than there is, so that a name that was cut off still ends with a zero.
    gethostname(name, sizeof name - 1);
    addrinfo hints{};
    hints.ai_flags = AI_CANONNAME;
    addrinfo* found = nullptr;
    // This may ask a name server and so take a while.
    if (getaddrinfo(name, nullptr, &hints, &found) != 0) {
        return {};
    }
    // Copied before the list that owns the text is freed.
    const std::string fullName = found->ai_canonname == nullptr ? "" : found->ai_canonname;
    freeaddrinfo(found);
    return fullName;
}

std::string HardwareAddress() {
    std::string address;
    // Without a way out, the path names no interface and the address stays empty.
    std::getline(std::ifstream("/sys/class/net/" + WayOut() + "/address"), address);
    std::transform(address.begin(), address.end(), address.begin(),
                   [](unsigned char digit) { return static_cast<char>(std::toupper(digit)); });
    return address;
}

}  // namespace plat
