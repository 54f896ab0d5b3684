#pragma once

#include <memory>

#include "DXH/description/device_file.h"
#include "DXH/description/locations.h"
#include "DXH/files/device_paths.h"
#include "DXH/kinds/file_device.h"
#include "DXH/kinds/hideable.h"

namespace dxh {

class UnreadableFiles_t;

// A volume without a description file, such as a memory card. It takes nearly everything, in a
// fixed layout of folders.
//
// Making one gives the volume an id, kept in a small file on it. Where that can't be written, the
// id is new each time.
class RemovableMedia_t : public FileDevice_t {
public:
    // The volume's path ends in "/".
    RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName);

    const std::wstring& DisplayName() const override { return mDisplayName; }
    int ModelType() const override { return 0; }
    const Capabilities_t& Capabilities() const override { return mCapabilities; }
    std::vector<unsigned int> SupportedJnxFileFormats() const override;
    const FileLocationIntf_t& GetFileLocationIntf() const override { return mLocations; }
    win::UniqueDeviceId_t UniqueDeviceId() const override;

    // A disk image and a GPX file are both sent, and the newer one is received.
    using FileDevice_t::ReceiveDatabase;
    using FileDevice_t::SendDatabase;
    void SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                      const TransferContext_t& context) const override;
    void ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                         const TransferContext_t& context) const override;
    // Receives by way of a file on this computer, which stays there.
    void ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                         const std::wstring& path, const std::wstring& localPath,
                         const TransferContext_t& context) const;
    // Places from the file of locations, and tracks from those of activities. The list tells the
    // file of each track. A cancel throws glo::Terminate_t, unless it comes before an activity. The
    // user is told of files that can't be read.
    using FileDevice_t::ReceiveFitnessDatabase;
    void ReceiveFitnessDatabase(udb::Database_t& database,
                                std::map<udb::TrackId_t, std::wstring>& files,
                                const XferTypes_t& types,
                                const TransferContext_t& context) const override;
    std::list<TelemetryFilePathPair_t> ReceiveFitnessActivities(
        const telemetry::TelemetryFactoryIntf_t& factory,
        const TransferContext_t& context) const override;

    // Maps (removable_maps.cpp) are in one image, or where the device says that this card is in.
    // Throws glo::CommunicationsError_t when that has no place for maps.
    std::vector<std::wstring> MapLocations() const override;
    std::vector<std::wstring> BaseMapLocations() const override { return {}; }
    std::wstring LocationForMapXfer(const udb::Database_t& maps, XferDirection_t direction) const;
    bool SupportsMapXfer(tui::MessageBoxIntf_t& box) const override;
    std::uint64_t ReceiveMapSpace() const override;
    void BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                       const TransferContext_t& context) const override;
    void SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                      const std::wstring& name, const TransferContext_t& context) const override;
    std::wstring PlaceForTrails() const override;
    void ReceiveSupplementalMaps(udb::Database_t& maps,
                                 const TransferContext_t& context) const override;

    std::wstring VolumePrefix() const { return mVolume; }
    // The device that this card is in. It decides where maps go, whether several images and
    // additional files make sense, and which GPX extensions do; received tracks bear its name. An
    // empty pointer changes no capability.
    void ParentDeviceFile(const glo::SmartPtr_t<const BrelkoDeviceFileIntf_t>& description);

    void SendHideFile() { mHiding.SendHideFile(); }
    void RemoveHideFile() { mHiding.RemoveHideFile(); }
    bool IsHidden() { return mHiding.IsHidden(); }

    // Where the files of the fixed layout (device_paths.h) are on this volume.
    std::wstring AdmPath() const { return GetFileXferIntf().AbsolutePath(dxh::AdmPath()); }
    std::wstring GpxPath() const { return GetFileXferIntf().AbsolutePath(dxh::GpxPath()); }
    std::wstring FitActivitiesPath() const {
        return GetFileXferIntf().AbsolutePath(dxh::FitActivitiesPath());
    }
    std::wstring FitLocationsPath() const {
        return GetFileXferIntf().AbsolutePath(dxh::FitLocationsPath());
    }
    std::wstring StandardMapFilePath() const {
        return GetFileXferIntf().AbsolutePath(dxh::StandardMapFilePath());
    }

    // The absolute path where a file of that name would go.
    std::wstring LocationForXfer(const std::wstring& extension, const std::wstring& folder,
                                 const std::wstring& baseName) const;
    // The absolute paths of the files that are there, or else the place where one of that name
    // would go.
    std::vector<std::wstring> LocationsForXfer(const std::wstring& extension,
                                               const std::wstring& folder,
                                               const std::wstring& baseName) const;

protected:
    // For a medium whose files are reached in another way.
    RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName,
                     std::shared_ptr<const DeviceXferIntf_t> files, Capabilities_t capabilities);

    void Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
              const TransferContext_t& context) const override;
    void Receive(const IncomingData_t& data, const std::wstring& path,
                 const std::wstring& localPath, const TransferContext_t& context) const override;

private:
    const BrelkoDeviceFileIntf_t* Reader() const override { return mParent.Get(); }
    const BrelkoDeviceFileIntf_t* Recorder(const IncomingData_t&) const override {
        return mParent.Get();
    }
    void WriteOtherFormat(const OutgoingData_t& data, const std::wstring& path,
                          const std::wstring& localPath) const override;
    void FinishSending(const std::wstring&, bool, const thr::CancelRequested_t&) const override {}
    void Fetch(const std::wstring& path, const std::wstring& localPath,
               const TransferContext_t& context) const override;
    void ReadGuarded(const std::wstring& path, tui::MessageBoxIntf_t& box,
                     const std::function<void()>& read) const override;
    std::wstring MessageFor(const glo::CommunicationsError_t& error) const override;
    // False when a request to cancel came between two files.
    bool ReceiveActivities(udb::Database_t& database, std::map<udb::TrackId_t, std::wstring>& files,
                           const TransferContext_t& context, UnreadableFiles_t& unreadable) const;

    std::wstring mVolume;
    std::wstring mDisplayName;
    RemovableMediaLocations_t mLocations{GetFileXferIntf()};
    MassStorageHidable_t mHiding{GetFileXferIntf()};
    glo::Optional_t<std::wstring> mCardId;
    Capabilities_t mCapabilities;
    glo::SmartPtr_t<const BrelkoDeviceFileIntf_t> mParent;
};

// What every such volume can do, however it is reached.
Capabilities_t CommonCapabilities();

}  // namespace dxh
