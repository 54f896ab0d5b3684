/*
 * Tests the finders on made-up volumes and real folders, from the search down to what the found
 * devices answer. The fixture mounts volumes, Put writes their files, and Find runs the two
 * finders that an updater uses and returns display names. Messages to the user are recorded in
 * mBox, so a test can check that there were none or how many. Tests that call a finder or an
 * append function directly bypass the reset that comes with a list of finders. The last test needs
 * no volumes and checks the part number search on raw text.
 */
#include "DXH/finding/finders.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "DXH/finding/drives.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "GLO/exception.h"
#include "TUI/message_box.h"
#include "plat/maker.h"
#include "plat/utf8.h"
#include "support/made_up_volumes.h"

namespace {

using testing::ElementsAre;

// A valid description of version 2. The id 3900000000 is above 2147483647, the largest signed
// 32-bit number, so it shows up code that handles ids as signed. The accent in the description
// does the same for text conversion.
const std::string cDescription =
    std::string("<Device xmlns='http://") + plat::maker::gcSchemaHost +
    "/xmlschemas/BrelkoDevice/v2'><Model><PartNumber>006-B0412-00</PartNumber>"
    "<SoftwareVersion>420</SoftwareVersion><Description>Montée 20</Description></Model>"
    "<Id>3900000000</Id><MassStorageMode><DataType><Name>GPSData</Name><File><Specification>"
    "<Identifier>http://www.topografix.com/GPX/1/1</Identifier></Specification><Location>"
    "<Path>Brelko/GPX</Path><FileExtension>gpx</FileExtension></Location>"
    "<TransferDirection>InputOutput</TransferDirection></File></DataType></MassStorageMode>"
    "</Device>";

// Records each question and answers Ok at once, so that no test waits for a user.
class Box_t : public tui::MessageBoxIntf_t {
public:
    int Ask(const std::wstring& question, std::uint32_t) override {
        questions.push_back(question);
        return tui::Ok;
    }
    std::vector<std::wstring> questions;
};

// Makes missing parent folders and replaces a file that exists. The path needs a folder part.
void Put(const std::string& path, const std::string& content) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path) << content;
}

class Finders : public testing::Test {
protected:
    // The names of the devices that the updater finds.
    std::vector<std::wstring> Find(const std::set<std::wstring>& folders = {}) {
        // There is no finder for plain media, since that would write ids on them. Reporting is off
        // too, so a damaged volume can get into the list only through the second finder.
        dxh::Finders_t finders;
        finders.push_back(dxh::BrelkoMassStorageFinder_t(folders));
        finders.push_back(dxh::InvalidMassStorageFinder_t());
        mFound.AppendAvailableDevices(finders, mBox, true, false);
        std::vector<std::wstring> names;
        for (const auto& device : mFound.Devices()) {
            names.push_back(device->DisplayName());
        }
        return names;
    }

    // Declared before mFound and so destroyed after it: the volumes are still there while the
    // devices go.
    MadeUpVolumes_t mVolumes;
    Box_t mBox;
    dxh::DeviceFinder_t mFound;
};

// Four volumes, two results. GOOD spells folder and file in other letter case and is still found,
// FIXED has a valid description but is not removable, and PLAIN has none and must stay empty.
TEST_F(Finders, ListsTheMakersVolumesAndWritesNothing) {
    const std::string good = mVolumes.Mount("GOOD", "usb1/1-2/1-2:1.0");
    const std::string broken = mVolumes.Mount("BROKEN", "usb1/1-3/1-3:1.0");
    const std::string plain = mVolumes.Mount("PLAIN", "usb1/1-4/1-4:1.0");
    const std::string fixed = mVolumes.Mount("FIXED", "pci0/ata1", false);
    Put(good + "/BRELKO/BrelkoDevice.XML", cDescription);
    // Cut off in the middle of a tag, so it can't be parsed. The space and the line break around
    // the part number must be gone from the result below.
    Put(broken + "/Brelko/BrelkoDevice.xml",
        "<Device><Model><PartNumber> 006-B9999-00\n"
        "</PartNumber></Model></Devi");
    Put(fixed + "/Brelko/BrelkoDevice.xml", cDescription);

    EXPECT_THAT(Find(), ElementsAre(L"Montée 20 (Unit ID 3900000000)", L"BROKEN"));
    EXPECT_TRUE(mBox.questions.empty());
    EXPECT_TRUE(std::filesystem::is_empty(plain));
    EXPECT_EQ(mFound.Devices()[0].Get(), mFound.Device(3900000000u));
    // The damaged device is in the list and throws when asked for its id, as checked below. The
    // lookup has to pass over it to reach null.
    EXPECT_EQ(nullptr, mFound.Device(1));

    const auto& damaged = mFound.Devices()[1]->GetIntf<dxh::InvalidMassStorage_t>();
    EXPECT_EQ(L"006-B9999-00", damaged.PartNumber());
    EXPECT_EQ(plat::ReadableWide(broken) + L"/Brelko/QUPDATE.QCD", damaged.LocationForUpdate());
    EXPECT_THROW(damaged.ReceiveUnitId(), dxh::Exception_t);

    // GOOD and BROKEN lie outside the folder. The second finder has no folders of its own, but it
    // uses the table that the first one filled, so BROKEN is left out as well.
    EXPECT_THAT(Find({plat::ReadableWide(plain)}), ElementsAre());
}

// There are no finders here, so the device comes from `reportInvalid` alone. The file holds no
// part number; InvalidMassStorageFinder_t would pass this volume over.
TEST_F(Finders, ADamagedDeviceMayAlsoCountAsAPlainVolume) {
    const std::string broken = mVolumes.Mount("BROKEN", "usb1/1-3/1-3:1.0");
    Put(broken + "/Brelko/BrelkoDevice.xml", "<Device");
    mFound.AppendAvailableDevices(dxh::Finders_t(), mBox, true, true);
    ASSERT_EQ(1u, mFound.Devices().size());
    EXPECT_EQ(plat::ReadableWide(broken) + L"/",
              mFound.Devices()[0]->GetIntf<dxh::RemovableMedia_t>().VolumePrefix());
    ASSERT_EQ(1u, mBox.questions.size());
    EXPECT_THAT(mBox.questions[0], testing::HasSubstr(L"BROKEN"));
}

// One of four folders counts. QCloud has a valid description but is skipped by name, Damaged fails
// to parse, and Empty has no description file.
TEST_F(Finders, AFolderOfThisComputerCanStandForADeviceAndBeHidden) {
    const std::string root = plat::ReadableUtf8(dxh::ProxyDevicePath());
    Put(root + "Old unit/BRELKODEVICE.xml", cDescription);
    Put(root + "QCloud/BrelkoDevice.XML", cDescription);
    Put(root + "Damaged/BrelkoDevice.XML", "<Device");
    Put(root + "Empty/notes.txt", "");
    dxh::ProxyBrelkoMassStorageFinder_t(dxh::ProxyDevicePath())
        .AppendDevices(mFound.Devices(), mBox);
    ASSERT_EQ(1u, mFound.Devices().size());
    const dxh::Device_t& device = *mFound.Devices()[0];
    EXPECT_EQ(dxh::ProxyDevicePath() + L"Old unit/", device.UniqueDeviceId().volumePath.GetValue());

    ASSERT_TRUE(device.SupportsHideableIntf());
    dxh::HideableIntf_t& hiding = device.GetHideableIntf();
    // Starts by removing a file that isn't there, then hides twice and shows twice: repeating a
    // call must neither fail nor flip the state.
    for (const bool isHidden : {false, true, true, false, false}) {
        isHidden ? hiding.SendHideFile() : hiding.RemoveHideFile();
        EXPECT_EQ(isHidden, hiding.IsHidden());
        EXPECT_EQ(isHidden, std::filesystem::exists(root + "Old unit/.brelko.hidden"));
    }
}

// An ordinary open of a pipe for reading waits until someone writes to it, and nobody does here.
// If a finder opened it that way, the test would hang rather than fail. Model X shows that the
// search gets past the pipe.
TEST_F(Finders, DoNotWaitForAPipeInThePlaceOfADescription) {
    const std::string folder = mVolumes.Mount("PIPE", "usb1/1-3/1-3:1.0") + "/Brelko";
    std::filesystem::create_directories(folder);
    ASSERT_EQ(0, mkfifo((folder + "/BrelkoDevice.xml").c_str(), 0600));
    mVolumes.MountModelX("");
    EXPECT_THAT(Find(), ElementsAre(L"Model X (Unit ID 77)"));
}

TEST_F(Finders, OneThatFailsHidesNoOther) {
    struct Failing_t : dxh::FinderIntf_t {
        void AppendDevices(dxh::Devices_t&, tui::MessageBoxIntf_t&) const override {
            throw glo::CommunicationsError_t(__FILE__, __LINE__, L"");
        }
    };
    Put(mVolumes.Mount("GOOD", "usb1/1-2/1-2:1.0") + "/Brelko/BrelkoDevice.xml", cDescription);
    dxh::Finders_t finders;
    // Comes first, so that the device below proves that the search went on after the error. The
    // single question is the message about this finder.
    finders.push_back(Failing_t());
    finders.push_back(dxh::BrelkoMassStorageFinder_t());
    mFound.AppendAvailableDevices(finders, mBox, true, false);
    EXPECT_EQ(1u, mFound.Devices().size());
    EXPECT_EQ(1u, mBox.questions.size());
}

// DEVICE and CARD are two interfaces, 1.0 and 1.1, of the same USB unit 1-2, which makes one the
// parent of the other. STICK is on unit 1-3 and has no parent.
TEST_F(Finders, ACardBelongsToTheDeviceThatItIsIn) {
    Put(mVolumes.Mount("DEVICE", "usb1/1-2/1-2:1.0") + "/Brelko/BrelkoDevice.xml", cDescription);
    mVolumes.Mount("CARD", "usb1/1-2/1-2:1.1");
    mVolumes.Mount("STICK", "usb1/1-3/1-3:1.0");
    dxh::Devices_t devices;
    // The append functions don't reset the table, so volumes of an earlier search could still be
    // in it.
    dxh::Drives().Clear();
    dxh::AppendAvailableRemovableMedia(devices, mBox);
    dxh::AppendAvailableBrelkoMassStorage(devices, mBox);
    ASSERT_EQ(3u, devices.size());
    // Media were appended first: the card is at 0, the stick at 1 and the device at 2. Index 3 is
    // past the end and gives an empty result, not an error.
    EXPECT_EQ(2u, devices.ParentDevice(0).GetValue());
    EXPECT_FALSE(devices.ParentDevice(1).IsKnown());
    EXPECT_FALSE(devices.ParentDevice(3).IsKnown());

    // The card got an id, and keeps it.
    const auto& card = devices[0]->GetIntf<dxh::RemovableMedia_t>();
    // A second object for the same volume must read the id that the first one wrote, not make a
    // new one.
    const dxh::RemovableMedia_t again(card.VolumePrefix(), L"CARD");
    EXPECT_EQ(card.UniqueDeviceId().cardId, again.UniqueDeviceId().cardId);
    EXPECT_EQ(card.VolumePrefix(), again.UniqueDeviceId().volumePath.GetValue());

    const std::string usersFile = plat::ReadableUtf8(card.VolumePrefix()) + "Id.txt";
    // A user's file of 1048576 bytes in the place of the id file. It must not be taken for an id,
    // and it must not be overwritten: the card id stays empty and the size unchanged.
    Put(usersFile, std::string(1 << 20, 'x'));  // by chance of the same name
    EXPECT_EQ(
        L"",
        dxh::RemovableMedia_t(card.VolumePrefix(), L"CARD").UniqueDeviceId().cardId.GetValue());
    EXPECT_EQ(1u << 20, std::filesystem::file_size(usersFile));
}

TEST_F(Finders, ADeviceTellsWhichOfItsFilesAreNew) {
    const std::string root = mVolumes.Mount("GOOD", "usb1/1-2/1-2:1.0");
    Put(root + "/Brelko/BrelkoDevice.xml", cDescription);
    Put(root + "/Brelko/GPX/Archive/old.gpx", "");
    ASSERT_EQ(1u, Find().size());
    const auto& device = mFound.Devices()[0]->GetIntf<dxh::BrelkoMassStorage_t>();
    // The description names Brelko/GPX and gpx. Subfolders count and the letter case of the
    // extension does not matter.
    EXPECT_TRUE(device.IsReadableFilePath(L"Brelko/GPX/Archive/old.GPX"));
    // Refused for a wrong extension, for a folder above the named one, and for a path that starts
    // in the right folder but climbs out of it with "..".
    for (const wchar_t* path : {L"Brelko/GPX/a.fit", L"Brelko/a.gpx", L"Brelko/GPX/../../a.gpx"}) {
        EXPECT_FALSE(device.IsReadableFilePath(path)) << plat::ReadableUtf8(path);
    }
    EXPECT_EQ(4, device.ModelType());
    EXPECT_FALSE(device.HasUnreadFile());
    EXPECT_FALSE(device.EnsureFileIsMarkedUnread(L"Brelko/GPX/missing.gpx"));
}

// The mount point has a letter outside ASCII and the map an extension in capitals. The result must
// be the full path, spelled as on disk.
TEST_F(Finders, ADeviceListsItsMapsWhereverItIsMounted) {
    const std::string root = mVolumes.Mount("Straße", "usb1/1-2/1-2:1.0");
    Put(root + "/Brelko/BrelkoDevice.xml", cDescription);
    Put(root + "/Brelko/map.IMG", "");
    ASSERT_EQ(1u, Find().size());
    EXPECT_THAT(mFound.Devices()[0]->MapLocations(),
                ElementsAre(plat::ReadableWide(root + "/Brelko/map.IMG")));
}

TEST(InvalidXml, FindsThePartNumberInTheRawText) {
    const std::string path = testing::TempDir() + "broken.xml";
    const std::string filler(60, ' ');
    // The filler makes the third and fourth text longer than the first, which is accepted, so
    // length can't be why they fail: one has its number outside Model, the other lacks the end
    // tags. In the last, the model starts after 2048 spaces, beyond the part of the file that is
    // searched.
    const struct {
        std::string text;
        std::wstring partNumber;
    } cases[] = {
        {"<Model><PartNumber>006-B9999-00</PartNumber></Model>", L"006-B9999-00"},
        {"<Model><PartNumber>006-B9999-0</PartNumber></Model>", L""},  // shorter than any
        {filler + "<Model></Model><PartNumber>006-B9999-00</PartNumber>", L""},
        {filler + "<Model><PartNumber>006-B9999-00", L""},
        {std::string(2048, ' ') + "<Model><PartNumber>006-B9999-00</PartNumber></Model>", L""},
    };
    for (const auto& c : cases) {
        Put(path, c.text);
        EXPECT_EQ(c.partNumber, dxh::PartNumberFromInvalidXml(plat::ReadableWide(path))) << c.text;
    }
}

}  // namespace
