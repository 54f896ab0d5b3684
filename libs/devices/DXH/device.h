#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "DXH/capability.h"
#include "DXH/transfer/xfer_types.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "WIN/unique_device_id.h"

namespace adv {
class Adventure_t;
}
namespace glo {
class Time_t;
}
namespace ioa {
class ProductInventory_t;
}
namespace lbf {
class Database_t;
}
namespace telemetry {
class Telemetry_t;
class TelemetryFactoryIntf_t;
}  // namespace telemetry
namespace tui {
class MessageBoxIntf_t;
}
namespace udb {
class Database_t;
class TrackId_t;
}  // namespace udb
namespace win {
class SmartTempFile_t;
}

namespace dxh {

class AsyncFileXferIntf_t;
class DeviceXferIntf_t;
class FileLocationIntf_t;
class HideableIntf_t;

using TransferProgress_t = thr::PhasedProgress_t<thr::TransferPhase_t>;

// What a transfer needs from its caller: `{cancelRequested, progress, box}`. All three outlive the
// call.
struct TransferContext_t {
    thr::CancelRequested_t& cancelRequested;
    TransferProgress_t& progress;
    tui::MessageBoxIntf_t& box;  // for questions and error messages
};

// A device that is attached to the computer, however it is reached. Callers hold it by
// glo::SmartPtr_t and use only this interface.
//
// `Capabilities` and the four `Supports...Intf` tell what a device can do. Calling anything else is
// a programming error and ends the process, except where a comment names a default result.
//
// Transfers run on a worker thread of the caller. They end with glo::Terminate_t when cancelled and
// with glo::ExitThread_t after a failure that the message box has shown; other errors pass through.
class Device_t : public glo::ThreadSafeRefCounter_t {
public:
    // An activity, read by the caller's factory from a file on the device.
    struct TelemetryFilePathPair_t {
        std::shared_ptr<telemetry::Telemetry_t> telemetry;
        std::wstring path;
    };

    // Identity.
    virtual const std::wstring& DisplayName() const = 0;
    virtual int ModelType() const = 0;
    virtual const Capabilities_t& Capabilities() const = 0;
    virtual win::UniqueDeviceId_t UniqueDeviceId() const { return {}; }
    virtual std::uint32_t ReceiveUnitId() const;
    virtual glo::Time_t ReceiveTime() const;
    virtual void Rename(const std::wstring& name) const;

    // Software.
    virtual ioa::ProductInventory_t ReceiveProductInventory() const;
    virtual void SendUpdates(const std::vector<std::wstring>& updateFiles,
                             thr::CancelRequested_t& cancelRequested,
                             TransferProgress_t& progress) const;

    // Maps. Locations are absolute paths; file ids are those of the map products.
    virtual std::vector<std::wstring> MapLocations() const;
    virtual std::vector<std::wstring> BaseMapLocations() const;
    virtual bool SupportsMapXfer(tui::MessageBoxIntf_t& box) const;  // by the capabilities
    virtual bool DisableMapTransfer() const { return false; }
    virtual std::uint64_t ReceiveMapSpace() const;  // bytes that are free for maps
    virtual void BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                               const TransferContext_t& context) const;
    // On a device without Capability_t::SeveralMapImages the image replaces all maps, so it must
    // hold those that are to stay. AddImgFilesToDatabase() (maps/img_files.h) adds them, but only
    // those that are installed on this computer: the others are gone from the device.
    virtual void SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                              const std::wstring& name, const TransferContext_t& context) const;
    virtual void SendAdditionalFiles(const std::set<unsigned int>& files,
                                     const TransferContext_t& context) const;
    virtual void AdditionalFilesInfo(const std::set<unsigned int>& files,
                                     std::multimap<Capability_t, std::wstring>& names,
                                     unsigned long long& bytes) const;  // default: none
    virtual void ReceiveSupplementalMaps(udb::Database_t& maps,
                                         const TransferContext_t& context) const;
    virtual std::set<std::wstring> ReceiveMapNames(
        const thr::CancelRequested_t& cancelRequested,
        TransferProgress_t* progress) const;  // default: none
    virtual std::set<std::wstring> ReceiveSystemMapNames(
        const thr::CancelRequested_t& cancelRequested,
        TransferProgress_t* progress) const;  // default: none

    // The user's data.
    //
    // Sending to volumes and over MTP replaces the file that was sent before, and on some devices
    // what they have recorded themselves. So receive and merge first, then send all at once.
    virtual void SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                              const TransferContext_t& context) const;
    virtual void SendDatabase(const lbf::Database_t& library, const XferTypes_t& types,
                              const std::wstring& name, const TransferContext_t& context) const;
    // Receive into a fresh database, and merge that by std::move (UDB/database/merge.h). Of what a
    // database holds already, volumes take out the kinds that are not asked for, and Undo doesn't
    // bring them back. A unit's waypoint is dropped where the database has its name.
    //
    // Notes that were edited here and not sent are replaced, in the merge, by those that the device
    // has, unless its file is older than the edit: a GPX file has one date for all.
    virtual void ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                                 const TransferContext_t& context) const;
    virtual void ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                                 const std::wstring& name, const TransferContext_t& context) const;
    virtual void ReceiveFitnessDatabase(udb::Database_t& database, const XferTypes_t& types,
                                        const TransferContext_t& context) const;
    virtual void ReceiveFitnessDatabase(udb::Database_t& database,
                                        std::map<udb::TrackId_t, std::wstring>& files,
                                        const XferTypes_t& types,
                                        const TransferContext_t& context) const;
    virtual std::list<TelemetryFilePathPair_t> ReceiveFitnessActivities(
        const telemetry::TelemetryFactoryIntf_t& factory,
        const TransferContext_t& context) const;  // default: none
    virtual void ReceiveSonarRecording(udb::Database_t& database, const std::wstring& path,
                                       const TransferContext_t& context) const;
    virtual void SendAdventure(const adv::Adventure_t& adventure, const std::wstring& path,
                               const TransferContext_t& context) const;

    // Photos. SendGeotaggedPhoto sends only that of the first waypoint, and only if this is one of
    // a photo. So give it a database with no other.
    virtual void ReceiveLinkedPhotos(udb::Database_t& database,
                                     const TransferContext_t& context) const;
    virtual void ReceiveGeotaggedPhoto(udb::Database_t& database, const std::wstring& from,
                                       const std::wstring& to,
                                       const TransferContext_t& context) const;
    virtual void SendLinkedPhotos(udb::Database_t& database,
                                  const TransferContext_t& context) const;
    virtual void SendGeotaggedPhoto(udb::Database_t& database, const std::wstring& path,
                                    const TransferContext_t& context) const;

    // Overlays. Of a database's, only the first is sent.
    virtual void ReceiveKmlOverlay(udb::Database_t& database, const std::wstring& from,
                                   const std::wstring& to, const TransferContext_t& context) const;
    virtual void ReceiveJnxOverlay(udb::Database_t& database, const std::wstring& from,
                                   const std::wstring& to, const TransferContext_t& context) const;
    virtual void ReceiveMapJnxOverlay(udb::Database_t& database,
                                      thr::CancelRequested_t& cancelRequested,
                                      const std::wstring& path) const;
    virtual void SendKmlOverlay(udb::Database_t& database, const std::wstring& path,
                                const TransferContext_t& context) const;
    virtual void SendJnxOverlay(udb::Database_t& database, const std::wstring& path,
                                const TransferContext_t& context) const;
    virtual std::vector<unsigned int> SupportedJnxFileFormats() const { return {}; }  // versions

    // Where on the computer a received item of that name goes: a folder of its own in the cache of
    // this device.
    virtual std::wstring ReceiveLinkedPhotoLocation(const std::wstring& name) const;
    virtual std::wstring ReceiveGeoTaggedPhotoLocation(const std::wstring& name) const;
    virtual std::wstring ReceiveKmlOverlayLocation(const std::wstring& name) const;
    virtual std::wstring ReceiveJnxOverlayLocation(const std::wstring& name) const;

    // Further interfaces; ask whether there is one first. No device of ours has an asynchronous
    // one.
    virtual bool SupportsFileIntf() const { return false; }
    virtual bool SupportsAsyncFileIntf() const { return false; }
    virtual bool SupportsFileLocationIntf() const { return false; }
    virtual bool SupportsHideableIntf() const { return false; }
    virtual const DeviceXferIntf_t& GetFileXferIntf() const;
    virtual std::unique_ptr<AsyncFileXferIntf_t>& GetAsyncFileXferIntf();
    virtual const FileLocationIntf_t& GetFileLocationIntf() const;
    virtual HideableIntf_t& GetHideableIntf() const;

    bool Supports(const Capability_t& capability) const;
    bool SupportsAny(const Capabilities_t& capabilities) const;

    // Casts to a concrete class. Throws std::bad_cast when the device is of another.
    template <typename Concrete>
    const Concrete& GetIntf() const {
        return dynamic_cast<const Concrete&>(*this);
    }
};

// Devices in the order in which they were found.
class SmartDevices_t : public std::vector<glo::SmartPtr_t<Device_t>> {
public:
    using std::vector<glo::SmartPtr_t<Device_t>>::vector;

    // The index of the device that the memory card at `index` is in; unknown when there is none in
    // the list.
    glo::Optional_t<unsigned long> ParentDevice(std::size_t index) const;
};
using Devices_t = SmartDevices_t;

}  // namespace dxh
