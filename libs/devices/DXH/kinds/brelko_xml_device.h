#pragma once

#include <memory>
#include <optional>
#include <set>

#include "DXH/description/device_file.h"
#include "DXH/description/keywords.h"
#include "DXH/description/locations.h"
#include "DXH/kinds/file_device.h"

namespace dxh {

class UnreadableFiles_t;

// A device with a description file, however its files are reached. Its answers are those of the
// file as it was when the object was made.
//
// Paths that it takes are relative to the device or absolute; those that it gives are absolute
// unless a comment says that they are as the file has them.
class BrelkoXmlDevice_t : public FileDevice_t {
public:
    const std::wstring& DisplayName() const override { return mDisplayName; }
    int ModelType() const override { return mModelType; }
    const Capabilities_t& Capabilities() const override;
    std::uint32_t ReceiveUnitId() const override { return Description().UnitId(); }
    void Rename(const std::wstring& name) const override;
    ioa::ProductInventory_t ReceiveProductInventory() const override;
    std::vector<unsigned int> SupportedJnxFileFormats() const override;
    const FileLocationIntf_t& GetFileLocationIntf() const override;

    // Maps (brelko_xml_maps.cpp). The description file tells where they go; without such a place,
    // which `dataType` can choose, CommunicationsError_t is thrown. Map names are relative paths.
    std::vector<std::wstring> MapLocations() const override;
    std::vector<std::wstring> BaseMapLocations() const override;
    std::uint64_t ReceiveMapSpace() const override;
    std::wstring LocationForMapXfer(const udb::Database_t& maps, XferDirection_t direction,
                                    const std::wstring& dataType = gcSupplementalMaps) const;
    void BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                       const TransferContext_t& context) const override;
    void SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                      const std::wstring& name, const TransferContext_t& context) const override;
    std::wstring PlaceForTrails() const override;
    void ReceiveSupplementalMaps(udb::Database_t& maps,
                                 const TransferContext_t& context) const override;
    std::set<std::wstring> ReceiveMapNames(const thr::CancelRequested_t& cancelRequested,
                                           TransferProgress_t* progress) const override;
    std::set<std::wstring> ReceiveSystemMapNames(const thr::CancelRequested_t& cancelRequested,
                                                 TransferProgress_t* progress) const override;

    // The description file tells the formats. Devices can't read our disk images (.adm), nor we
    // theirs: one is sent only to a device without a place for GPX files, and received only from
    // one that has no GPX file. Throws glo::CommunicationsError_t when the description names no
    // format that we know, or no place that we may use. What is sent replaces what the device has
    // got before. Where that is also the device's own file, the kinds that are not sent stay in it.
    // When that is damaged, a copy of it is kept on this computer first, and the user is told
    // where.
    using FileDevice_t::ReceiveDatabase;
    using FileDevice_t::SendDatabase;
    void SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                      const TransferContext_t& context) const override;
    void ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                         const TransferContext_t& context) const override;

    // Photos that waypoints link to. Does nothing for a device that has no place for them.
    void SendLinkedPhotos(udb::Database_t& database,
                          const TransferContext_t& context) const override;
    void ReceiveLinkedPhotos(udb::Database_t& database,
                             const TransferContext_t& context) const override;

    // Places, and tracks from histories, activities and courses. The list tells the file of each
    // track, courses excepted. A history drops the kinds that are not asked for from the whole
    // database, and all tracks in it get the device's name: callers who want to keep what they have
    // receive into a fresh one. The caller completes the transaction. The user is told of files
    // that can't be read.
    //
    // A request to cancel ends this without an error, and what was read until then stays.
    using FileDevice_t::ReceiveFitnessDatabase;
    void ReceiveFitnessDatabase(udb::Database_t& database,
                                std::map<udb::TrackId_t, std::wstring>& files,
                                const XferTypes_t& types,
                                const TransferContext_t& context) const override;
    std::list<TelemetryFilePathPair_t> ReceiveFitnessActivities(
        const telemetry::TelemetryFactoryIntf_t& factory,
        const TransferContext_t& context) const override;
    bool SupportsSendingFitLocations() const { return Supports(Capability_t::FitLocationsTo); }

    // Receives one file of fitness data. Here a cancel throws glo::Terminate_t.
    void ReceiveSdxFile(const std::wstring& path, const XferTypes_t& types,
                        udb::Database_t& database, const TransferContext_t& context) const;
    void ReceiveFitCourses(const std::wstring& path, udb::Database_t& database,
                           const TransferContext_t& context) const;

    virtual std::wstring XmlFilePath() const = 0;
    // Makes the device treat the GPX file at that path as new.
    virtual bool EnsureFileIsMarkedUnread(const std::wstring& path) const = 0;

    std::wstring ModelDescription() const { return Description().ModelDescription(); }
    std::wstring PartNumber() const { return Description().PartNumber(); }
    std::uint16_t ModelVersion() const { return Description().ModelVersion(); }
    std::uint16_t CurrentVersion(const std::wstring& partNumber) const {
        return Description().CurrentVersion(partNumber);
    }
    std::wstring VolumePrefix() const { return GetFileXferIntf().AbsolutePath({}); }
    // The description file itself, with its paths unchanged.
    BrelkoDeviceFileIntf_t& Description() const { return *mDescription; }

    // File operations, forwarded to `GetFileXferIntf`.
    glo::Optional_t<glo::Time_t> FileCreationDate(const std::wstring& path) const {
        return GetFileXferIntf().CreationDate(path);
    }
    void CreateDirectory(const std::wstring& path) const {
        GetFileXferIntf().CreateDirectory(path);
    }
    void RemoveFile(const std::wstring& path) const { GetFileXferIntf().RemoveFile(path); }
    void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                     TransferProgress_t& progress, thr::CancelRequested_t& cancelRequested) const {
        GetFileXferIntf().ReceiveFile(path, localPath, progress, cancelRequested);
    }

    // Where an update goes; empty when the device has no place for it.
    std::wstring LocationForUpdate(const std::wstring& partNumber,
                                   const std::wstring& defaultFolder,
                                   const std::wstring& defaultName) const;
    std::wstring LocationForXfer(const std::wstring& dataType, const std::wstring& identifier,
                                 const std::wstring& defaultFolder, const std::wstring& defaultName,
                                 XferDirection_t direction) const;
    std::vector<std::wstring> LocationsForXfer(const std::wstring& dataType,
                                               const std::vector<std::wstring>& identifiers,
                                               const std::wstring& defaultFolder,
                                               const std::wstring& defaultName,
                                               XferDirection_t direction) const;
    // Leaves out files to which the description gives no name.
    std::vector<std::wstring> AllFilesForIdentifier(const std::vector<std::wstring>& identifiers,
                                                    const std::wstring& defaultFolder) const;
    std::set<std::wstring> AllLocationsForReceiving() const;

    // Whether the description file lets the computer read the file.
    bool IsReadableFilePath(const std::wstring& path) const;
    // Whether the device has not read the tracks yet that were sent to it last.
    bool HasUnreadFile() const;
    bool SupportsUserDataSync() const { return Supports(Capability_t::UserDataSync); }

protected:
    BrelkoXmlDevice_t() = default;

    // Derived classes call these when they are made, in this order.
    void Describe(glo::AutoPtr<BrelkoDeviceFileIntf_t> description);
    void ReachBy(std::shared_ptr<const DeviceXferIntf_t> files);

    // The file with the tracks that go that way; empty as long as there is none.
    std::wstring GpxFile(XferDirection_t direction) const;

private:
    // The folder for files to which the description gives none.
    static constexpr wchar_t cFolder[] = L"Brelko";
    // The name for files to which the description gives none.
    static constexpr wchar_t cName[] = L"Temp";

    // Whether the device keeps data of its own in the file that it gets.
    bool IsAlsoReceived(const std::wstring& path) const;
    void Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
              const TransferContext_t& context) const override;
    // Adds the records of those kinds that a file on the device has. A damaged one has none, and is
    // kept on this computer.
    void AddFromDevice(const std::wstring& path, const XferTypes_t& types,
                       udb::Database_t& database, const TransferContext_t& context) const;
    // Where files of the format lie; unknown when the description file does not have it.
    std::optional<std::wstring> UserDataLocation(const wchar_t* format,
                                                 XferDirection_t direction) const;
    DeviceXferIntf_t::Paths_t FitnessFiles(const wchar_t* dataType, const std::wstring& format,
                                           const wchar_t* defaultFolder,
                                           const TransferContext_t& context) const;
    DeviceXferIntf_t::Paths_t LocationFiles(const TransferContext_t& context) const;
    void ReceiveTracks(udb::Database_t& database, std::map<udb::TrackId_t, std::wstring>& files,
                       const XferTypes_t& types, const TransferContext_t& context,
                       UnreadableFiles_t& unreadable) const;
    const BrelkoDeviceFileIntf_t* Reader() const override { return &Description(); }
    const BrelkoDeviceFileIntf_t* Recorder(const IncomingData_t& data) const override {
        return data.isOfLibrary ? &Description() : nullptr;
    }
    void WriteOtherFormat(const OutgoingData_t& data, const std::wstring& path,
                          const std::wstring& localPath) const override;
    void FinishSending(const std::wstring& path, bool isNew,
                       const thr::CancelRequested_t& cancelRequested) const override;
    void ReadGuarded(const std::wstring& path, tui::MessageBoxIntf_t& box,
                     const std::function<void()>& read) const override;
    std::wstring MessageFor(const glo::CommunicationsError_t& error) const override;

    // The display name of a device that the user has given none.
    virtual std::wstring NameWhenUnnamed() const;
    std::wstring Absolute(const std::wstring& location) const;  // empty for an empty location
    // Paths, keyed by their upper-case form: volumes ignore letter case, but their mount points do
    // not.
    using Places_t = std::map<std::wstring, std::wstring>;
    Places_t PossibleBaseMaps() const;
    Places_t MapPatterns() const;
    std::wstring PlaceForImage(const udb::Database_t& maps) const;
    std::set<std::wstring> RelativePaths(const std::vector<std::wstring>& paths,
                                         const thr::CancelRequested_t& cancelRequested) const;

    glo::SmartPtr_t<BrelkoDeviceFileIntf_t> mDescription;
    std::wstring mDisplayName;
    int mModelType = 0;
    std::unique_ptr<const XmlDeviceLocations_t> mLocations;
};

}  // namespace dxh
