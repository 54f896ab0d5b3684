/*
 * Checks listing and ejecting against a made-up mount list and device tree, and a made-up disk
 * service that notes what it is asked to do. The mount lines come first, then the service, then
 * the call under test, whose result and noted requests are compared. The Ejecting fixture holds
 * one stick with two volumes and one USB device with two more, so that a single call has several
 * to unmount.
 */
#include "plat/volumes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <thread>

#include "support/made_up_disk_service.h"
#include "support/made_up_volumes.h"

using plat::volumes::ListRemovable;
using plat::volumes::Volume;
using testing::ElementsAre;

TEST(Volumes, OnlyWhatCanBeTakenOut) {
    MadeUpVolumes_t made;
    const std::string card = made.Mount("SD CARD", "pci0/usb1/1-2/1-2.3/1-2.3:1.0/host4");
    const std::string floppy = made.Mount("FLOPPY", "pci0/ata1");
    made.Mount("DISK", "pci0/ata2", false);
    made.AddLine("31 20 8:17 / /elsewhere rw - vfat /dev/none rw");        // the card once more
    made.AddLine("32 20 8:33 /music /music rw - vfat /dev/none rw");       // a folder of the floppy
    made.AddLine("33 20 0:52 / /home/me/cloud rw - fuse.cloud cloud rw");  // has no disk

    const std::vector<Volume> volumes = ListRemovable();
    // Ends the test when the count is off, since the lines below index both entries.
    ASSERT_EQ(2u, volumes.size());
    EXPECT_EQ(card, volumes[0].folder);
    // The place is the last USB device on the path, not the interface "1-2.3:1.0" below it.
    EXPECT_EQ("1-2.3", volumes[0].usbPlace);
    EXPECT_EQ(floppy, volumes[1].folder);
    EXPECT_EQ("", volumes[1].usbPlace);
}

TEST(Volumes, ADiskMayBePulledOutAtAnyMoment) {
    MadeUpVolumes_t made;
    made.Mount("STICK", "usb1/1-2/1-2:1.0");
    const std::filesystem::path disk = std::string(getenv("PLAT_SYSFS")) + "/devices/usb1";
    std::atomic<bool> isOver = false;
    std::thread hand([&] {
        while (!isOver) {
            std::filesystem::rename(disk, disk.string() + "-gone");
            std::filesystem::rename(disk.string() + "-gone", disk);
        }
    });
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    while (std::chrono::steady_clock::now() < end) {
        // A list without the stick passes, since its tree may be away just then; a stick that is
        // listed must have its place.
        for (const Volume& volume : ListRemovable()) {
            EXPECT_EQ("1-2", volume.usbPlace);
        }
    }
    // Must come before join(), which would otherwise wait forever.
    isOver = true;
    hand.join();
}

class Ejecting : public testing::Test {
protected:
    // Two volumes and a folder of one of them, all on one stick, and a device with a card in it.
    Ejecting() {
        mVolumes.AddLine("40 20 9:1 / " + mFolder + " rw - vfat /dev/sdb1 rw");
        mVolumes.AddLine("41 20 9:2 / /media/maps rw - vfat /dev/sdb2 rw");
        mVolumes.AddLine("42 20 9:1 /music /music rw - vfat /dev/sdb1 rw");
    }

    const std::string mFolder = testing::TempDir();
    const MadeUpDiskService_t::Drives_t mDrives = {{"/dev/sdb1", "/stick"},
                                                   {"/dev/sdb2", "/stick"},
                                                   {"/dev/made_up1", "/card"},
                                                   {"/dev/made_up2", "/gps"}};
    // Has to stand above mCard and mDevice: members are initialized in this order, and both call
    // it.
    MadeUpVolumes_t mVolumes;
    const std::string mCard = mVolumes.Mount("CARD", "usb1/1-2/1-2:1.0/lun1");
    const std::string mDevice = mVolumes.Mount("DEVICE", "usb1/1-2/1-2:1.0/lun0");
};

TEST_F(Ejecting, UnmountsTheWholeDisk) {
    MadeUpDiskService_t service(mDrives);
    EXPECT_EQ(std::error_code(), plat::volumes::Eject(mFolder));
    // /dev/sdb1 comes twice because it is mounted in two places, and the ejecting waits for the
    // last unmount.
    EXPECT_THAT(service.done, ElementsAre("Unmount /dev/sdb1", "Unmount /dev/sdb2",
                                          "Unmount /dev/sdb1", "Eject /stick"));

    service.done.clear();
    service.isEjectable = false;
    EXPECT_EQ(std::error_code(), plat::volumes::Eject(mDevice + "/"));
    EXPECT_THAT(service.done, ElementsAre("Unmount /dev/made_up1", "Unmount /dev/made_up2"));
}

TEST_F(Ejecting, SaysWhenTheUserHasToDoIt) {
    {
        MadeUpDiskService_t service(mDrives);
        service.busy = "/dev/sdb2";
        EXPECT_EQ(std::errc::device_or_resource_busy, plat::volumes::Eject(mFolder));
        // /dev/sdb2 refuses, so neither the second mount of /dev/sdb1 nor the ejecting is tried.
        EXPECT_THAT(service.done, ElementsAre("Unmount /dev/sdb1"));
    }
    const PrivateBus_t withoutService;
    EXPECT_EQ(std::errc::function_not_supported, plat::volumes::Eject(mFolder));
}
