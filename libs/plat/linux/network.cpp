/*
 * Looks for a default route in the kernel's IPv4 table, then in its IPv6 table, and stops at the
 * first that leaves through something other than loopback. A table that can't be opened gives no
 * rows, so it counts as having no such route.
 */
#include "plat/network.h"

#include <fstream>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

namespace plat {

namespace {

constexpr const char* cEverywhere4 = "00000000";
constexpr const char* cEverywhere6 = "00000000000000000000000000000000";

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

}  // namespace

// The kernel lists the routes whose interface is up.
bool HasNetwork() {
    for (const auto& row : Rows("/proc/net/route")) {  // interface, destination ...
        if (row.size() > 1 && row[1] == cEverywhere4 && row[0] != "lo") {
            return true;
        }
    }
    for (const auto& row : Rows("/proc/net/ipv6_route")) {  // destination, its length ... interface
        // The length must be zero too, since ::/128 has the same destination digits. The kernel
        // may list a default route on lo, which leads nowhere.
        if (row.size() > 1 && row[0] == cEverywhere6 && row[1] == "00" && row.back() != "lo") {
            return true;
        }
    }
    return false;
}

}  // namespace plat
