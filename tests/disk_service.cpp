// Plays the service that ejects volumes, for a program with made-up ones
// (support/made_up_volumes.h):
//
//     disk_service MOUNTS
//
// Prints the address of the system bus that it is on. When it is asked to unmount a volume, it
// empties the list of mounts. Ends with its input.
#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "support/made_up_disk_service.h"

int main(int count, char** arguments) {
    if (count != 2) {
        return 2;
    }
    MadeUpDiskService_t service(MadeUpDiskService_t::Drives_t{{"/dev/made_up1", "/device"}});
    service.onUnmount = [&] { std::ofstream(arguments[1], std::ios::trunc); };
    std::puts(getenv("DBUS_SYSTEM_BUS_ADDRESS"));
    std::fflush(stdout);
    while (std::getchar() != EOF) {
    }
}
