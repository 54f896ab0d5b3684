#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "DXH/device.h"
#include "DXH/files/device_xfer.h"

namespace glo {
class CommunicationsError_t;
}

namespace dxh {

class BrelkoDeviceFileIntf_t;

// What devices with a description file and plain volumes have in common: they show their files, and
// the user's data travels in these.
//
// The extension of a path tells the format: ".gpx", or ".adm" for a disk image. Paths may be
// relative to the device or absolute. A file on the device is replaced as a whole or not at all,
// and a damaged one changes nothing in the database. Receiving otherwise drops the kinds that are
// not asked for from the whole database, also from what it held before: see ReadGpxFile().
//
// A request to cancel ends a transfer without an error, except where a comment says that it throws,
// and while data is being written for a device with a description file: that is glo::Terminate_t.
class FileDevice_t : public Device_t {
public:
    bool SupportsFileIntf() const override { return true; }
    bool SupportsFileLocationIntf() const override { return true; }
    const DeviceXferIntf_t& GetFileXferIntf() const override { return *mFiles; }

    // Bytes that a file of that name may fill.
    std::uint64_t BytesAvailable(const std::wstring& path) const { return mFiles->FreeSpace(path); }
    void SendFile(fil::FileIntf_t& source, const std::wstring& path, TransferProgress_t& progress,
                  thr::CancelRequested_t& cancelRequested) const {
        mFiles->SendFile(source, path, progress, cancelRequested);
    }

    using Device_t::ReceiveDatabase;
    using Device_t::SendDatabase;
    // Sends the library with the travel days of its routes. GPX files take all kinds.
    void SendDatabase(const lbf::Database_t& library, const XferTypes_t& types,
                      const std::wstring& path, const TransferContext_t& context) const override;
    // Photo waypoints of a GPX file become map points.
    void ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                         const std::wstring& path, const TransferContext_t& context) const override;
    void SendDatabaseFile(const udb::Database_t& database, const XferTypes_t& types,
                          const std::wstring& path, const TransferContext_t& context) const;
    void ReceiveDatabaseFile(udb::Database_t& database, const XferTypes_t& types,
                             const std::wstring& path, const TransferContext_t& context) const;

    // Receives one file of places or activities (FIT). A cancel throws glo::Terminate_t.
    void ReceiveFitLocation(const std::wstring& path, udb::Database_t& database,
                            const TransferContext_t& context) const;
    void ReceiveFitActivities(const std::wstring& path, udb::Database_t& database,
                              const TransferContext_t& context) const;
    // Does not tell the files of the tracks.
    using Device_t::ReceiveFitnessDatabase;
    void ReceiveFitnessDatabase(udb::Database_t& database, const XferTypes_t& types,
                                const TransferContext_t& context) const override;

    // Photos, overlays and adventures, one file each (file_device_media.cpp). Paths are those on
    // the device; what is received is kept in the given cache folder. Of a database only the first
    // waypoint is sent, if it is a photo, or the first overlay. A cancel throws glo::Terminate_t.
    void SendGeotaggedPhoto(udb::Database_t& database, const std::wstring& path,
                            const TransferContext_t& context) const override;
    void ReceiveGeotaggedPhoto(udb::Database_t& database, const std::wstring& from,
                               const std::wstring& to,
                               const TransferContext_t& context) const override;
    void SendKmlOverlay(udb::Database_t& database, const std::wstring& path,
                        const TransferContext_t& context) const override;
    void ReceiveKmlOverlay(udb::Database_t& database, const std::wstring& from,
                           const std::wstring& to, const TransferContext_t& context) const override;
    void SendJnxOverlay(udb::Database_t& database, const std::wstring& path,
                        const TransferContext_t& context) const override;
    void ReceiveJnxOverlay(udb::Database_t& database, const std::wstring& from,
                           const std::wstring& to, const TransferContext_t& context) const override;
    void ReceiveMapJnxOverlay(udb::Database_t& database, thr::CancelRequested_t& cancelRequested,
                              const std::wstring& path) const override;
    void SendAdventure(const adv::Adventure_t& adventure, const std::wstring& path,
                       const TransferContext_t& context) const override;

    // Sends the databases of named trails that go with the maps of these products.
    void SendAdditionalFiles(const std::set<unsigned int>& products,
                             const TransferContext_t& context) const override;
    // The databases of named trails that go with the maps of these products, and their size.
    void AdditionalFilesInfo(const std::set<unsigned int>& products,
                             std::multimap<Capability_t, std::wstring>& files,
                             unsigned long long& bytes) const override;
    // The path of a database of named trails on the device. Others go beside it. Empty when it has
    // no place for them.
    virtual std::wstring PlaceForTrails() const = 0;

protected:
    struct OutgoingData_t {
        const udb::Database_t& records;
        const XferTypes_t& types;
        const lbf::Database_t* library;  // that has them, or null
    };
    struct IncomingData_t {
        udb::Database_t& records;
        const XferTypes_t& types;
        bool isOfLibrary;
    };

    // A device that is made without its files gets them before it is used.
    explicit FileDevice_t(std::shared_ptr<const DeviceXferIntf_t> files = {})
        : mFiles(std::move(files)) {}
    void ReachBy(std::shared_ptr<const DeviceXferIntf_t> files) { mFiles = std::move(files); }

    // Whether any of these kinds travels in files of the user's data.
    static bool HoldsUserData(const XferTypes_t& types) {
        return types.Waypoints() || types.Routes() || types.Tracks();
    }
    // The later of the two files, and of equal ones the GPX file. Empty when neither exists; an
    // empty path is that of no file.
    std::wstring LatestUserData(const std::wstring& admPath, const std::wstring& gpxPath) const;

    // Turns the errors of a transfer into messages to the user, and ends the thread then.
    void Reporting(tui::MessageBoxIntf_t& box, const std::function<void()>& transfer) const;
    // Hands `read` the host path of the file, when that can be read. A cancel throws
    // glo::Terminate_t.
    void ReadFile(const std::wstring& path, const TransferContext_t& context,
                  const std::function<void(const std::wstring& hostPath)>& read) const;
    // Adds what the factory makes of the activity files. False when a request to cancel ended this.
    bool MakeTelemetry(const DeviceXferIntf_t::Paths_t& activityFiles,
                       const std::optional<std::wstring>& unitId,
                       const telemetry::TelemetryFactoryIntf_t& factory,
                       const TransferContext_t& context,
                       std::list<TelemetryFilePathPair_t>& telemetry) const;

    // Maps travel as disk images (file_device_maps.cpp). `place` is where the device wants one. A
    // device that keeps several takes only the folder and the extension from it, and each image
    // gets a name of its own.
    bool KeepsSeveralImages() const { return Supports(Capability_t::SeveralMapImages); }
    // How a description file may name the format of an image, the preferred name first. On the way
    // to a device the first of the maps decides.
    static std::vector<std::wstring> ImageFormats();
    static std::vector<std::wstring> ImageFormats(const udb::Database_t& maps,
                                                  XferDirection_t direction);
    // Ends the thread when the maps at that place came with the device and the user keeps them.
    void AskToReplaceMaps(const std::wstring& place, tui::MessageBoxIntf_t& box) const;
    void BuildImage(const std::wstring& place, const udb::Database_t& maps,
                    const win::SmartTempFile_t& image, const TransferContext_t& context) const;
    // An old image stays until the new one is whole, unless there is no room for both. Then it is
    // removed just before the new one is sent.
    void SendImage(const std::wstring& place, const win::SmartTempFile_t& image,
                   const std::wstring& name, thr::TransferPhase_t phase,
                   const TransferContext_t& context) const;
    // Adds the maps that images on the device list. One that is missing or damaged has none.
    void ReceiveMapLists(const DeviceXferIntf_t::Paths_t& images, thr::TransferPhase_t phase,
                         udb::Database_t& maps, const TransferContext_t& context) const;

    // Writes the same data into each of the files. None is replaced unless there is room for all.
    virtual void Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
                      const TransferContext_t& context) const;
    // Receives by way of a file on this computer.
    virtual void Receive(const IncomingData_t& data, const std::wstring& path,
                         const std::wstring& localPath, const TransferContext_t& context) const;
    // Copies a file that is to be read to this computer.
    virtual void Fetch(const std::wstring& path, const std::wstring& localPath,
                       const TransferContext_t& context) const;

private:
    // A file on this computer, and the path that it is for.
    struct Written_t {
        std::wstring path;
        glo::SmartPtr_t<win::SmartTempFile_t> local;
    };

    // The description file that tells which GPX extensions are understood; null for none.
    virtual const BrelkoDeviceFileIntf_t* Reader() const = 0;
    // The description file of the device that has recorded the tracks; null when they are not to be
    // marked.
    virtual const BrelkoDeviceFileIntf_t* Recorder(const IncomingData_t& data) const = 0;
    // Writes a format that other devices don't take, or throws.
    virtual void WriteOtherFormat(const OutgoingData_t& data, const std::wstring& path,
                                  const std::wstring& localPath) const = 0;
    // Called after a file was sent, or a cancel was requested meanwhile.
    virtual void FinishSending(const std::wstring& path, bool isNew,
                               const thr::CancelRequested_t& cancelRequested) const = 0;
    // Reads the copy, and decides what it means when that is damaged.
    virtual void ReadGuarded(const std::wstring& path, tui::MessageBoxIntf_t& box,
                             const std::function<void()>& read) const = 0;
    virtual std::wstring MessageFor(const glo::CommunicationsError_t& error) const = 0;

    void RequireRoomFor(const std::vector<Written_t>& files, tui::MessageBoxIntf_t& box) const;
    void Write(const OutgoingData_t& data, const std::wstring& path, const std::wstring& localPath,
               const TransferContext_t& context) const;
    void Read(const IncomingData_t& data, const std::wstring& path, const std::wstring& localPath,
              const TransferContext_t& context) const;

    std::shared_ptr<const DeviceXferIntf_t> mFiles;
};

}  // namespace dxh
