/*
 * Checks how removable volumes are told apart as the maker's devices and plain media, and how the
 * two are matched. The first test mounts four made-up volumes, turns one into a device with a
 * description file and asks the finders about them. The second mounts nothing and hands volumes
 * straight to the naming function.
 */
#include "IOM/volumes.h"

#include <gmock/gmock.h>

#include "support/made_up_volumes.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<std::string> Folders(const std::vector<iom::Disk_t>& disks) {
    std::vector<std::string> folders;
    for (const iom::Disk_t& disk : disks) {
        folders.push_back(disk.folder);
    }
    return folders;
}

// Widening byte by byte is right for ASCII folders only.
std::wstring PathOf(const std::string& folder) {
    return std::wstring(folder.begin(), folder.end()) + L"/";
}

}  // namespace

TEST(Volumes, CardsBelongToTheDeviceThatTheyAreIn) {
    MadeUpVolumes_t made;
    // Card and device share everything up to "host4" and differ in the lun alone, which makes them
    // one unit. The stick hangs on another port, 1-3.
    const std::string card = made.Mount("CARD", "usb1/1-2/1-2:1.0/host4/lun1");
    const std::string stick = made.Mount("STICK", "usb1/1-3/1-3:1.0/host5/lun0");
    const std::string device = made.Mount("GPS", "usb1/1-2/1-2:1.0/host4/lun0");
    const std::string loose = made.Mount("LOOSE", "pci0/mmc0");
    // Folder and file differ in case from "Brelko/BrelkoDevice.xml", so the search must not mind
    // case. The file stays empty: that it exists is enough.
    std::filesystem::create_directory(device + "/BRELKO");
    std::ofstream(device + "/BRELKO/brelkodevice.XML");

    EXPECT_THAT(Folders(iom::FindAllBrelkoDevices()), ElementsAre(device));
    EXPECT_THAT(Folders(iom::FindAllRemovableMedia()), ElementsAre(card, stick, loose));

    EXPECT_THAT(Folders(iom::FindAllMStorsForMediaAtVolume(PathOf(card))), ElementsAre(device));
    EXPECT_THAT(Folders(iom::FindAllMediaForDeviceAtVolume(PathOf(device))), ElementsAre(card));
    EXPECT_THAT(iom::FindAllMStorsForMediaAtVolume(PathOf(stick)), IsEmpty());
    EXPECT_THAT(iom::FindAllMStorsForMediaAtVolume(PathOf(loose)), IsEmpty());
    EXPECT_THAT(iom::FindAllMediaForDeviceAtVolume(PathOf(card)), IsEmpty()) << "is no device";

    const auto names = iom::FindAllRemovableVolumes();
    EXPECT_EQ(4u, names.size());
    EXPECT_EQ(L"CARD", names.at(PathOf(card)));
}

TEST(Volumes, ANameIsTheLabelOrThePath) {
    // A label wins. Without one, the folder's own name serves below the usual mount roots, while
    // "/mnt/GPS" keeps its whole path.
    const struct {
        iom::Disk_t disk;
        const wchar_t* name;
    } cases[] = {
        {{"/media/me/disk", "MY GPS", ""}, L"MY GPS"},
        {{"/media/me/GPS", "", ""}, L"GPS"},
        {{"/run/media/me/GPS", "", ""}, L"GPS"},
        {{"/media/GPS", "", ""}, L"GPS"},
        {{"/Volumes/GPS", "", ""}, L"GPS"},
        {{"/mnt/GPS", "", ""}, L"/mnt/GPS"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.name, iom::GetBrelkoDeviceName(c.disk));
    }
}
