/*
 * Runs the search for devices, the download and the installation against made-up volumes and a
 * made-up server, and then looks at the files on the volume. The fixture finds a device by its
 * mount point, through the same finders for whole and damaged descriptions, so a test changes a
 * device by rewriting its description file. What waits for a restart is remembered outside the
 * device objects, which is why several tests search anew between two steps. Most contents are
 * short words such as "new" or "voice", so that the file at the destination tells which update got
 * there.
 */
#include "firmwalder/mass_storage_device.h"

#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>

#include <filesystem>
#include <fstream>

#include "DXH/finding/finders.h"
#include "TUI/message_box.h"
#include "UPD/downloads.h"
#include "UPD/registry.h"
#include "UPD/server_session.h"
#include "firmwalder/failure.h"
#include "plat/utf8.h"
#include "support/full_disk.h"
#include "support/machine_settings.h"
#include "support/made_up_volumes.h"
#include "support/update_file.h"
#include "support/update_server.h"

namespace {

using app::InstallResult_t;
using testing::ElementsAre;

class MassStorageDevice : public testing::Test {
protected:
    // Searches anew at each call, so the result knows nothing of what an earlier object did.
    // Places end in a slash, while the roots of the tests don't. Throws if there is no device at
    // the root, so callers need not test for null.
    static std::shared_ptr<app::BrelkoDevice> DeviceAt(const std::string& root) {
        dxh::Finders_t finders;
        finders.push_back(dxh::BrelkoMassStorageFinder_t());
        finders.push_back(dxh::InvalidMassStorageFinder_t());
        tui::ConsoleMessageBox_t box;
        dxh::Devices_t devices;
        dxh::AppendAvailableDevices(devices, finders, box, true, false);
        for (const auto& found : devices) {
            const auto device = app::BrelkoDevice::initWithDevice(found);
            if (device->place() == plat::ReadableWide(root + "/")) {
                return device;
            }
        }
        throw std::runtime_error("No device at " + root);
    }
    static void Put(const std::string& path, const std::string& content) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path, std::ios::binary) << content;
    }
    // A file that can't be opened gives "(missing)", which differs from the empty string of an
    // empty file.
    static std::string Content(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(missing)";
    }
    // The content has no package header, so it goes onto the device as it is.
    std::wstring NewSoftware() {
        const std::string path = testing::TempDir() + "new.bin";
        Put(path, "new");
        return plat::ReadableWide(path);
    }
    // With the system software "new" ready to be installed.
    std::shared_ptr<app::BrelkoDevice> DeviceWithDownload(const std::string& root) {
        // The server lives only until the download is done. What is installed afterwards must come
        // from this computer.
        UpdateServer_t server("updates.example");
        server.AddFile("unit.bin", "new");
        server.Offer(R"({"units": {"006-B0412-00": [{"file": "unit.bin", "version": "4.50"}]}})");
        UseAsUpdateServer(server);
        const auto device = DeviceAt(root);
        upd::ServerSession_t session;
        device->loadSystemSoftwareUpdates(session);
        device->systemUpdate()->downloadUpdate(*mProgress.watchNewNetProgress(), mNobodyCancels);
        return device;
    }
    // The part is installed in version 2.5. `file` may name a path or a file name; without it the
    // part shares the usual place with others.
    static std::string PlaceOf(const std::string& partNumber, const std::string& file = {}) {
        return "<UpdateFile><PartNumber>" + partNumber +
               "</PartNumber><Version><Major>2</Major><Minor>5</Minor></Version>" + file +
               "</UpdateFile>";
    }
    // Searches anew, ticks these of the additional updates, and gives their results.
    std::vector<InstallResult_t> InstallAdditional(const std::string& root,
                                                   const std::vector<bool>& ticks) {
        const auto device = DeviceAt(root);
        upd::ServerSession_t session;
        device->loadAdditionalSoftwareUpdates(session);
        for (std::size_t i = 0; i < ticks.size(); ++i) {
            // `at` makes the test fail with an exception if fewer updates were found than there
            // are ticks.
            device->additionalUpdates().at(i)->setSelected(ticks[i]);
        }
        device->downloadAndInstallAdditionalSoftware(mProgress, mNobodyCancels);
        std::vector<InstallResult_t> results;
        for (const auto& update : device->additionalUpdates()) {
            // Updates without a tick are left out, so the results can be fewer than the ticks.
            if (update->isSelected()) {
                results.push_back(update->result());
            }
        }
        return results;
    }

    thr::CancelRequestedFunctor_t mNobodyCancels;
    MadeUpVolumes_t mVolumes;
    app::BrelkoProgressController mProgress;
};

// Names neither a path nor a file, so the update goes to Brelko/Update.RGN.
constexpr char cUsualPlace[] =
    "<UpdateFile><PartNumber>006-B0412-00</PartNumber><Version><Major>4</Major><Minor>20</Minor>"
    "</Version></UpdateFile>";

TEST_F(MassStorageDevice, ACopyOfItsFilesDoesNotGetItsUpdate) {
    const std::string copy = mVolumes.Mount("A copy", "usb1/1-3/1-3:1.0");
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    // The copy includes the description, so both volumes tell the same unit id, and only the mount
    // point tells them apart.
    std::filesystem::copy(root, copy, std::filesystem::copy_options::recursive);
    for (const std::string& chosen : {root, copy}) {
        DeviceAt(chosen)->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress);
        EXPECT_EQ("new", Content(chosen + "/Brelko/Update.RGN"));
        // Clears the chosen volume for the next round, in which the other one gets the update and
        // this one must stay empty.
        std::filesystem::remove(chosen + "/Brelko/Update.RGN");
        EXPECT_EQ("(missing)", Content((chosen == root ? copy : root) + "/Brelko/Update.RGN"));
    }
}

TEST_F(MassStorageDevice, AnotherDamagedDeviceInItsPlaceGetsNothing) {
    const std::string root = mVolumes.Mount("BROKEN", "usb1/1-2/1-2:1.0");
    const std::string description = root + "/Brelko/BrelkoDevice.xml";
    // The closing tag of the device is left out, which makes the description damaged. Only the
    // part number can still be read from it.
    Put(description, "<Device><Model><PartNumber>006-B0412-00</PartNumber></Model>");
    const auto device = DeviceAt(root);
    // The object still holds the old part number. `lookAgain` compares it with the file and throws
    // before anything is written.
    Put(description, "<Device><Model><PartNumber>006-B0777-00</PartNumber></Model>");
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                 base::except::Exception_t);
    EXPECT_EQ("(missing)", Content(root + "/Brelko/QUPDATE.QCD"));
}

TEST_F(MassStorageDevice, NamesTheFolderWithoutRoomForAPackage) {
    constexpr std::size_t cRoom = 1 << 20;
    const std::string package = testing::TempDir() + "large.rgn";
    // The payload is twice as large as the room, so unpacking it must fail before the transfer
    // begins.
    Put(package, gcUpdateFileHeader + UpdateRegion(14, std::string(2 * cRoom, 'a')));
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    const auto device = DeviceAt(root);
    // Made last, as the package and the volume have to be written first.
    const FullDisk_t disk(cRoom);
    EXPECT_THROW(
        device->installSystemSoftwareWithUpdateFile(plat::ReadableWide(package), mProgress),
        base::except::Exception_t);
    EXPECT_THAT(plat::ReadableUtf8(app::RecentFailure(*device).advice),
                testing::HasSubstr(std::filesystem::temp_directory_path()));
    EXPECT_EQ("(missing)", Content(root + "/Brelko/Update.RGN"));
}

TEST_F(MassStorageDevice, KeepsOutOfAnUpdateThatAnotherRunHasBegun) {
    const std::string whole = mVolumes.MountModelX(cUsualPlace);
    const std::string damaged = mVolumes.Mount("BROKEN", "usb1/1-3/1-3:1.0");
    Put(damaged + "/Brelko/BrelkoDevice.xml",
        "<Device><Model><PartNumber>006-B0412-00</PartNumber></Model>");
    for (const std::string& root : {whole, damaged}) {
        const auto device = DeviceAt(root);
        {
            // A lock held here plays the other run. It ends with the block, after which the same
            // device object must work again.
            const plat::ProcessLock otherRun(app::UpdateLockOf(device->unitId(), device->place()));
            EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                         glo::Exception_t);
            EXPECT_EQ(app::kBREErrorTransferErrorDeviceBusy, device->recentTransferError());
            // The description is alone in its folder: not even an unfinished file was left there.
            // After the installation below, the update is the second entry.
            EXPECT_EQ(1, std::distance(std::filesystem::directory_iterator(root + "/Brelko"), {}));
        }
        device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress);
        EXPECT_EQ(2, std::distance(std::filesystem::directory_iterator(root + "/Brelko"), {}));
    }
}

TEST_F(MassStorageDevice, IsNotUpToDateWithHalfOfItsSoftware) {
    const std::string cHost = "updates.example";
    UpdateServer_t server(cHost);
    UseAsUpdateServer(server);
    const auto device = DeviceAt(mVolumes.MountModelX(cUsualPlace));
    upd::ServerSession_t session;
    // The installed version and an older one. Neither is a reason to update, so the answers below
    // depend on the mark of an unfinished update alone.
    for (const std::string version : {"4.20", "4.10"}) {
        server.Offer(R"({"units": {"006-B0412-00": [{"file": "unit.rgn", "version": ")" + version +
                     "\"}]}}");
        device->loadSystemSoftwareUpdates(session);
        EXPECT_FALSE(device->needsSystemUpdate());
        upd::SetUnfinishedUpdate(device->unitId(), true);
        EXPECT_TRUE(device->needsSystemUpdate());
        EXPECT_TRUE(device->hasUnfinishedUpdate());
        {
            // While another run holds the lock, the half-done state is its work in progress. The
            // device then counts as being updated, not as left unfinished.
            const plat::ProcessLock otherRun(app::UpdateLockOf(device->unitId()));
            device->loadSystemSoftwareUpdates(session);
            EXPECT_TRUE(device->needsSystemUpdate() && device->isBeingUpdated());
            EXPECT_FALSE(device->hasUnfinishedUpdate());
        }
        // A complete installation removes the mark. Otherwise the second round would fail at its
        // first expectation.
        device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress);
    }
}

TEST_F(MassStorageDevice, APackageIsKnownUnderAnyName) {
    UpdateServer_t server("updates.example");
    // Neither name ends in the usual extension, so both must be recognized as packages all the
    // same. The expected contents are the bare payloads, without the package around them.
    server.AddFile("Update.RGN.1", gcUpdateFileHeader + UpdateRegion(14, "system"));
    server.AddFile("voice", gcUpdateFileHeader + UpdateRegion(14, "voice"));
    server.Offer(R"({"units": {"006-B0412-00": [{"version": "4.50", "file": "Update.RGN.1"}],
                               "006-D1111-00": [{"version": "2.10", "file": "voice"}]}})");
    UseAsUpdateServer(server);
    // The voice part has a file name of its own. The system software waits in Update.RGN when the
    // voice is installed, and would block it in a shared place.
    const std::string root =
        mVolumes.MountModelX(cUsualPlace + PlaceOf("006-D1111-00", "<FileName>V</FileName>"));
    const auto device = DeviceAt(root);
    upd::ServerSession_t session;
    // False until the server has been asked, since nothing on offer is known before that.
    EXPECT_FALSE(device->hasMultipleUpdates());
    device->loadSystemSoftwareUpdates(session);
    EXPECT_TRUE(device->hasMultipleUpdates());
    device->systemUpdate()->downloadUpdate(*mProgress.watchNewNetProgress(), mNobodyCancels);
    device->installSystemSoftwareWithUpdateFile({}, mProgress);
    EXPECT_EQ("system", Content(root + "/Brelko/Update.RGN"));
    EXPECT_THAT(InstallAdditional(root, {true}), ElementsAre(InstallResult_t::Success));
    EXPECT_EQ("voice", Content(root + "/Brelko/V"));
}

TEST_F(MassStorageDevice, AnUpdateThatWaitsForARestartIsNotReplacedByTheNext) {
    const std::string cHost = "updates.example";
    UpdateServer_t server(cHost);
    server.AddFile("voice.bin", "voice");
    server.AddFile("signs.bin", "signs");
    server.Offer(R"({"host": ")" + cHost + R"(", "units": {
        "006-D1111-00": [{"version": "2.10", "file": "voice.bin"}],
        "006-D2222-00": [{"version": "2.10", "file": "signs.bin"}]}})");
    UseAsUpdateServer(server);
    // Neither part names a file, so both go to Update.RGN, as the system software does.
    const std::string root =
        mVolumes.MountModelX(cUsualPlace + PlaceOf("006-D1111-00") + PlaceOf("006-D2222-00"));
    const std::string place = root + "/Brelko/Update.RGN";
    for (int search = 0; search < 2; ++search) {  // an update may replace itself
        // The first takes the place, and the second finds it waiting there. In the second round
        // the voice meets its own file and may replace it.
        EXPECT_THAT(InstallAdditional(root, {true, true}),
                    ElementsAre(InstallResult_t::Success, InstallResult_t::TransferError));
    }
    // The voice is not installed this time, but its file from before still blocks the place.
    EXPECT_THAT(InstallAdditional(root, {false, true}),
                ElementsAre(InstallResult_t::TransferError));
    const auto device = DeviceAt(root);
    // The rule also holds for the system software from a file of the user's own, as its part
    // number is another one than that of the voice.
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                 glo::Exception_t);
    EXPECT_EQ(app::kBREErrorTransferErrorUpdateWaits, device->recentTransferError());
    EXPECT_EQ(plat::ReadableWide(place), device->waitingFile());
    EXPECT_EQ("voice", Content(place));

    std::filesystem::remove(place);  // as the device does when it has installed it
    EXPECT_THAT(InstallAdditional(root, {false, true}), ElementsAre(InstallResult_t::Success));
    EXPECT_EQ("signs", Content(place));

    // This time it leaves the file there, and only tells the new version.
    const std::string path = root + "/Brelko/BrelkoDevice.xml";
    // The last entry of version 2.5 is that of the signs, whose file waits. Telling 2.10 for it
    // means that it is installed, so the place is free again although the file is still there. The
    // signs are then up to date, and the voice is the one update to tick.
    std::string description = Content(path);
    const std::string oldVersion = "<Minor>5<";
    Put(path, description.replace(description.rfind(oldVersion), oldVersion.size(), "<Minor>10<"));
    EXPECT_THAT(InstallAdditional(root, {true}), ElementsAre(InstallResult_t::Success));
    EXPECT_EQ("voice", Content(place));
}

// The device tells its old version until it has restarted.
TEST_F(MassStorageDevice, KnowsTheSystemSoftwareThatWaitsOnIt) {
    UpdateServer_t server("updates.example");
    server.AddFile("unit.bin", "new");
    UseAsUpdateServer(server);
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    const std::string place = root + "/Brelko/Update.RGN";
    const auto offer = [&](const std::string& version) {
        server.Offer(R"({"units": {"006-B0412-00": [{"file": "unit.bin", "version": ")" + version +
                     "\"}]}}");
    };
    upd::ServerSession_t session;
    // Asks the server each time, because the answer depends on the version now on offer. A waiting
    // update is still one that the device needs, so both must hold together.
    const auto isWaiting = [&](app::BrelkoDevice& device) {
        device.loadSystemSoftwareUpdates(session);
        EXPECT_TRUE(device.needsSystemUpdate());
        return device.isUpdateWaiting();
    };
    offer("4.50");
    const auto device = DeviceAt(root);
    EXPECT_FALSE(isWaiting(*device));
    device->systemUpdate()->downloadUpdate(*mProgress.watchNewNetProgress(), mNobodyCancels);
    device->installSystemSoftwareWithUpdateFile({}, mProgress);
    EXPECT_EQ(L"4.20", device->currentVersion());
    EXPECT_TRUE(isWaiting(*device));
    // A new object knows it as well, so the knowledge comes from the record and not from the
    // object that installed it.
    EXPECT_TRUE(isWaiting(*DeviceAt(root)));
    // Newer than the 4.50 that waits, so the user should get the new one. The 4.40 below is older,
    // and what waits is enough.
    offer("4.60");
    EXPECT_FALSE(isWaiting(*device));
    offer("4.40");
    EXPECT_TRUE(isWaiting(*device));

    const auto time = std::filesystem::last_write_time(place);
    // Cuts off less than a second, as a volume with coarser times would. That is within the two
    // seconds allowed.
    std::filesystem::last_write_time(place, std::chrono::floor<std::chrono::seconds>(time));
    EXPECT_TRUE(isWaiting(*device)) << "it was away";
    // With three bytes like "new", the size gives nothing away. The time, a minute later, is what
    // tells that this is another file.
    Put(place, "odd");  // as long as it was
    std::filesystem::last_write_time(place, time + std::chrono::minutes(1));
    EXPECT_FALSE(isWaiting(*device));
    device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress);
    EXPECT_FALSE(isWaiting(*device)) << "nobody knows its version";

    const std::string path = root + "/Brelko/BrelkoDevice.xml";
    std::string description = Content(path);
    // The version in the description goes from 4.20 to 4.40, the one last offered, so nothing is
    // needed any more and nothing waits.
    Put(path, description.replace(description.find(">420<"), 5, ">440<"));
    device->loadSystemSoftwareUpdates(session);
    EXPECT_FALSE(device->needsSystemUpdate() || device->isUpdateWaiting());
    EXPECT_EQ(L"4.40", device->currentVersion());
}

// Between the download and the installation.
TEST_F(MassStorageDevice, ADeviceInThePlaceOfAnotherDoesNotGetItsSoftware) {
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    const auto device = DeviceWithDownload(root);
    const std::string path = root + "/Brelko/BrelkoDevice.xml";
    std::string description = Content(path);
    // Replaces the number wherever it occurs. Both numbers have 12 characters, and the new one
    // does not contain the old, so the loop ends. The unit id stays, so the device is still found
    // by it.
    for (std::size_t at; (at = description.find("006-B0412-00")) != description.npos;) {
        description.replace(at, 12, "006-B0999-00");
    }
    Put(path, description);
    // The download belongs to the old part number, for which the changed description has no place.
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile({}, mProgress), glo::Exception_t);
    EXPECT_EQ("(missing)", Content(root + "/Brelko/Update.RGN"));
}

// A run for another device downloads to the same place. It empties that first.
TEST_F(MassStorageDevice, GetsWhatWasDownloadedForItWhateverOtherRunsDo) {
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    const auto device = DeviceWithDownload(root);
    // Takes away the file that the download has left. The first round installs without it, and the
    // second with foreign content in its place. Both times the device must get its own "new".
    upd::RemoveOldFirmwareUpdate();
    for (const std::string others : {"", "for another device"}) {
        if (!others.empty()) {
            Put(plat::ReadableUtf8(upd::LocalFirmwareUpdatePath()), others);
        }
        device->installSystemSoftwareWithUpdateFile({}, mProgress);
        EXPECT_EQ("new", Content(root + "/Brelko/Update.RGN"));
        std::filesystem::remove(root + "/Brelko/Update.RGN");
    }
}

TEST_F(MassStorageDevice, TellsWhyItCannotTakeAnUpdate) {
    // Names the description itself as the place for the update. Installing there would overwrite
    // it, so this must count as having no place, and the description must stay as it was.
    const std::string root = mVolumes.MountModelX(
        PlaceOf("006-B0412-00", "<Path>Brelko</Path><FileName>BrelkoDevice.xml</FileName>"));
    const std::string description = Content(root + "/Brelko/BrelkoDevice.xml");
    const auto device = DeviceAt(root);
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                 glo::Exception_t);
    EXPECT_EQ(app::kBREErrorTransferErrorNoPlace, device->recentTransferError());
    EXPECT_EQ(description, Content(root + "/Brelko/BrelkoDevice.xml"));
}

TEST_F(MassStorageDevice, TellsThatItIsWriteProtected) {
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    // A mount namespace of its own, made private, keeps the mounts below from the rest of the
    // system. The folder is bound onto itself first and made read-only by a second call, because
    // Linux ignores the read-only flag when a bind mount is made. Without the needed rights the
    // first call fails, and the test is skipped.
    if (unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount(root.c_str(), root.c_str(), nullptr, MS_BIND, nullptr) != 0 ||
        mount(nullptr, root.c_str(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) != 0) {
        GTEST_SKIP() << "This user may not mount anything";
    }
    const auto device = DeviceAt(root);
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                 glo::Exception_t);
    EXPECT_EQ(app::kBREErrorTransferErrorWriteProtected, device->recentTransferError());
    // A folder can't be removed while something is mounted on it. The checks above don't leave the
    // test when they fail, so this line is still reached.
    umount(root.c_str());
}

}  // namespace
