#include "firmwalder/mass_storage_device.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "DXH/finding/finders.h"
#include "TUI/message_box.h"
#include "UPD/registry.h"
#include "UPD/server_session.h"
#include "plat/utf8.h"
#include "support/machine_settings.h"
#include "support/made_up_volumes.h"
#include "support/update_server.h"

namespace {

class MassStorageDevice : public testing::Test {
protected:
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
    static std::string Content(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(missing)";
    }
    std::wstring NewSoftware() {
        const std::string path = testing::TempDir() + "new.bin";
        Put(path, "new");
        return plat::ReadableWide(path);
    }

    MadeUpVolumes_t mVolumes;
    app::BrelkoProgressController mProgress;
};

constexpr char cUsualPlace[] =
    "<UpdateFile><PartNumber>006-B0412-00</PartNumber><Version><Major>4</Major><Minor>20</Minor>"
    "</Version></UpdateFile>";

TEST_F(MassStorageDevice, ACopyOfItsFilesDoesNotGetItsUpdate) {
    const std::string copy = mVolumes.Mount("A copy", "usb1/1-3/1-3:1.0");
    const std::string root = mVolumes.MountModelX(cUsualPlace);
    std::filesystem::copy(root, copy, std::filesystem::copy_options::recursive);
    for (const std::string& chosen : {root, copy}) {
        DeviceAt(chosen)->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress);
        EXPECT_EQ("new", Content(chosen + "/Brelko/Update.RGN"));
        std::filesystem::remove(chosen + "/Brelko/Update.RGN");
        EXPECT_EQ("(missing)", Content((chosen == root ? copy : root) + "/Brelko/Update.RGN"));
    }
}

TEST_F(MassStorageDevice, AnotherDamagedDeviceInItsPlaceGetsNothing) {
    const std::string root = mVolumes.Mount("BROKEN", "usb1/1-2/1-2:1.0");
    const std::string description = root + "/Brelko/BrelkoDevice.xml";
    Put(description, "<Device><Model><PartNumber>006-B0412-00</PartNumber></Model>");
    const auto device = DeviceAt(root);
    Put(description, "<Device><Model><PartNumber>006-B0777-00</PartNumber></Model>");
    EXPECT_THROW(device->installSystemSoftwareWithUpdateFile(NewSoftware(), mProgress),
                 base::except::Exception_t);
    EXPECT_EQ("(missing)", Content(root + "/Brelko/QUPDATE.QCD"));
}

TEST_F(MassStorageDevice, IsNotUpToDateWithHalfOfItsSoftware) {
    const std::string cHost = "updates.example";
    UpdateServer_t server(cHost);
    server.Offer(R"({"host": ")" + cHost +
                 R"(", "units": {"006-B0412-00": [{"version": "4.20", "file": "unit.rgn"}]}})");
    UseAsUpdateServer(server);
    const auto device = DeviceAt(mVolumes.MountModelX(cUsualPlace));
    upd::ServerSession_t session;
    for (const bool isUnfinished : {true, false}) {
        upd::SetUnfinishedUpdate(device->unitId(), isUnfinished);
        device->loadSystemSoftwareUpdates(session);
        EXPECT_EQ(isUnfinished ? app::UpdateState_t::Newer : app::UpdateState_t::Same,
                  device->updateState());
    }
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
    std::string places = cUsualPlace;
    for (const char* partNumber : {"006-D1111-00", "006-D2222-00"}) {
        places += std::string("<UpdateFile><PartNumber>") + partNumber +
                  "</PartNumber><Version><Major>2</Major><Minor>5</Minor></Version></UpdateFile>";
    }
    const std::string root = mVolumes.MountModelX(places);
    const auto device = DeviceAt(root);
    upd::ServerSession_t session;
    ASSERT_TRUE(device->loadAdditionalSoftwareUpdates(session));
    ASSERT_EQ(2u, device->additionalUpdates().size());
    thr::CancelRequestedFunctor_t nobodyCancels;
    device->downloadAndInstallAdditionalSoftware(mProgress, nobodyCancels);
    EXPECT_EQ(app::InstallResult_t::Success, device->additionalUpdates()[0]->result());
    EXPECT_EQ(app::InstallResult_t::TransferError, device->additionalUpdates()[1]->result());
    EXPECT_EQ("voice", Content(root + "/Brelko/Update.RGN"));
}

}  // namespace
