/*
 * Makes up a set of mounts and checks that ListRemovable gives a removable disk once, under the
 * folder it was first mounted on.
 */
#include "plat/volumes.h"

#include <gtest/gtest.h>

#include "support/made_up_volumes.h"

using plat::volumes::ListRemovable;
using plat::volumes::Volume;

TEST(Volumes, OnlyWhatCanBeTakenOut) {
    MadeUpVolumes_t made;
    const std::string card = made.Mount("SD CARD", "pci0/usb1/1-2/1-2.3/1-2.3:1.0/host4");
    const std::string floppy = made.Mount("FLOPPY", "pci0/ata1");
    made.Mount("DISK", "pci0/ata2", false);
    made.AddLine("31 20 8:17 / /elsewhere rw - vfat /dev/none rw");        // the card once more
    // The fourth field is the folder inside the file system that is mounted, and here it isn't the
    // root.
    made.AddLine("32 20 8:33 /music /music rw - vfat /dev/none rw");       // a folder of the floppy
    made.AddLine("33 20 0:52 / /home/me/cloud rw - fuse.cloud cloud rw");  // has no disk

    const std::vector<Volume> volumes = ListRemovable();
    ASSERT_EQ(2u, volumes.size());
    EXPECT_EQ(card, volumes[0].folder);
    // The place of the device itself: the interface's ":1.0" is cut off, and the hub above it,
    // 1-2, is passed over.
    EXPECT_EQ("1-2.3", volumes[0].usbPlace);
    EXPECT_EQ(floppy, volumes[1].folder);
    EXPECT_EQ("", volumes[1].usbPlace);
}
