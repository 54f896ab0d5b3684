/*
 * Plays the file manager on a D-Bus connection and checks that the call arrives there with the
 * file's address unchanged, and that a bus out of reach gives false.
 */
#include "plat/file_manager.h"

#include "support/made_up_service.h"

namespace {

TEST(FileManager, IsAskedOnTheUsersBus) {
    std::string shown;
    const auto showItems = [&](sd_bus_message* call, sd_bus_error* /*error*/) {
        const char* item = nullptr;
        const char* startupId = nullptr;
        // "ass" is an array of strings, of which one is read, and then a string.
        if (!sd_bus_message_is_method_call(call, "org.freedesktop.FileManager1", "ShowItems") ||
            sd_bus_message_read(call, "ass", 1, &item, &startupId) < 0) {
            return 0;
        }
        shown = std::string(sd_bus_message_get_path(call)) + " " + item;
        return sd_bus_reply_method_return(call, "");
    };
    const MadeUpService_t fileManager({"org.freedesktop.FileManager1"}, showItems);
    // Makes the bus at the system address the session bus too, so the call can find the service.
    setenv("DBUS_SESSION_BUS_ADDRESS", getenv("DBUS_SYSTEM_BUS_ADDRESS"), true);
    EXPECT_TRUE(plat::ShowInFileManager("file:///a%20b"));
    EXPECT_EQ("/org/freedesktop/FileManager1 file:///a%20b", shown);

    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", true);
    EXPECT_FALSE(plat::ShowInFileManager("file:///a"));
}

}  // namespace
