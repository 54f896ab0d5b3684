#include "plat/file_manager.h"

#include <future>

#include "support/made_up_disk_service.h"

namespace {

int ShowItems(sd_bus_message* call, void* shown, sd_bus_error* /*error*/) {
    const char* item = nullptr;
    const char* startupId = nullptr;
    if (!sd_bus_message_is_method_call(call, "org.freedesktop.FileManager1", "ShowItems") ||
        sd_bus_message_read(call, "ass", 1, &item, &startupId) < 0) {
        return 0;
    }
    *static_cast<std::string*>(shown) = item;
    return sd_bus_reply_method_return(call, "");
}

TEST(FileManager, IsAskedOnTheUsersBus) {
    const PrivateBus_t bus;
    setenv("DBUS_SESSION_BUS_ADDRESS", getenv("DBUS_SYSTEM_BUS_ADDRESS"), true);

    std::string shown;
    sd_bus* service = nullptr;
    ASSERT_LE(0, sd_bus_open_user(&service));
    sd_bus_add_object(service, nullptr, "/org/freedesktop/FileManager1", ShowItems, &shown);
    EXPECT_LE(0, sd_bus_request_name(service, "org.freedesktop.FileManager1", 0));
    auto answer = std::async(std::launch::async, plat::ShowInFileManager, "file:///a%20b");
    while (answer.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready) {
        sd_bus_process(service, nullptr);
    }
    sd_bus_flush_close_unref(service);
    EXPECT_TRUE(answer.get());
    EXPECT_EQ("file:///a%20b", shown);

    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", true);
    EXPECT_FALSE(plat::ShowInFileManager("file:///a"));
}

}  // namespace
