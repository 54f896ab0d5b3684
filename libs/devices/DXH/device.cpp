/*
 * Supplies the answers of a device whose class does not override a method of the interface.
 * Questions about abilities are worked out from the set that the concrete class returns, and
 * places for received items are paths in the cache of the device. A few receives have an empty
 * result; the remaining transfers and getters end in NotOffered, so callers must ask for the
 * ability first.
 */
#include "DXH/device.h"

#include <algorithm>

#include "DXH/files/device_cache.h"
#include "DXH/files/device_paths.h"
#include "GLO/time.h"
#include "IOA/product_inventory.h"
#include "UDB/data_folders.h"
#include "WIN/files/folders.h"
#include "base/except.h"

namespace dxh {

namespace {

// The caller did not ask whether the device can do this.
[[noreturn]] void NotOffered(std::source_location place = std::source_location::current()) {
    // The default argument is evaluated where NotOffered is called, so the reported place is the
    // method that the device lacks, not this helper.
    base::Unreachable(place);
}

std::wstring CacheLocation(const Device_t& device, const std::wstring& folder,
                           const std::wstring& name) {
    // The name is appended without a separator, so this relies on the normalized path ending in
    // one. The slash at the end lets callers append a file name directly.
    return win::NormalizePath(DeviceCacheDataPath(device, folder)) + name + L"/";
}

}  // namespace

const Capabilities_t& MapXferCapabilities() {
    // Built at the first call and kept until the program ends, so the returned reference stays
    // valid.
    static const Capabilities_t capabilities{Capability_t::MapsTo, Capability_t::CompressedMapsTo};
    return capabilities;
}

bool Device_t::Supports(const Capability_t& capability) const {
    return Capabilities().contains(capability);
}

bool Device_t::SupportsAny(const Capabilities_t& capabilities) const {
    // An empty set gives false, even for a device with many capabilities.
    return std::ranges::any_of(capabilities, [this](const Capability_t& c) { return Supports(c); });
}

bool Device_t::SupportsMapXfer(tui::MessageBoxIntf_t&) const {
    // One of the two forms is enough. The box goes unused, as the capabilities alone decide here.
    return SupportsAny(MapXferCapabilities());
}

void Device_t::AdditionalFilesInfo(const std::set<unsigned int>&,
                                   std::multimap<Capability_t, std::wstring>&,
                                   unsigned long long& bytes) const {
    // Only the size is set, so callers need not initialize it. Names that the map already holds
    // stay in it.
    bytes = 0;
}

std::set<std::wstring> Device_t::ReceiveMapNames(const thr::CancelRequested_t&,
                                                 TransferProgress_t*) const {
    // The progress may be null here, as it isn't touched. The empty set doesn't tell a device
    // without maps from one that can't list them.
    return {};
}

std::set<std::wstring> Device_t::ReceiveSystemMapNames(const thr::CancelRequested_t&,
                                                       TransferProgress_t*) const {
    return {};
}

std::list<Device_t::TelemetryFilePathPair_t> Device_t::ReceiveFitnessActivities(
    const telemetry::TelemetryFactoryIntf_t&, const TransferContext_t&) const {
    return {};
}

std::wstring Device_t::ReceiveLinkedPhotoLocation(const std::wstring& name) const {
    // For the unit 3900000000 and the name "Hike" this is
    // DeviceCache/3900000000/LinkedPhotos/Hike/ below the application data.
    return CacheLocation(*this, gcLinkedPhotosCacheName, name);
}

std::wstring Device_t::ReceiveGeoTaggedPhotoLocation(const std::wstring& name) const {
    return CacheLocation(*this, udb::gcGeotaggedPhotosFolder, name);
}

std::wstring Device_t::ReceiveKmlOverlayLocation(const std::wstring& name) const {
    // An answer here doesn't mean that the device can transfer overlays: ReceiveKmlOverlay still
    // ends in NotOffered unless it is overridden.
    return CacheLocation(*this, udb::gcKmlOverlaysFolder, name);
}

std::wstring Device_t::ReceiveJnxOverlayLocation(const std::wstring& name) const {
    return CacheLocation(*this, udb::gcJnxOverlaysFolder, name);
}

std::uint32_t Device_t::ReceiveUnitId() const {
    // NotOffered is [[noreturn]], which is why this and the methods below need no return
    // statement, whatever their result type.
    NotOffered();
}
glo::Time_t Device_t::ReceiveTime() const {
    NotOffered();
}
void Device_t::Rename(const std::wstring&) const {
    NotOffered();
}
ioa::ProductInventory_t Device_t::ReceiveProductInventory() const {
    NotOffered();
}
void Device_t::SendUpdates(const std::vector<std::wstring>&, thr::CancelRequested_t&,
                           TransferProgress_t&) const {
    NotOffered();
}
std::vector<std::wstring> Device_t::MapLocations() const {
    NotOffered();
}
std::vector<std::wstring> Device_t::BaseMapLocations() const {
    NotOffered();
}
std::uint64_t Device_t::ReceiveMapSpace() const {
    // A result of 0 would read as a device that is full, not as one that takes no maps.
    NotOffered();
}
void Device_t::BuildMapImage(const udb::Database_t&, win::SmartTempFile_t&,
                             const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendMapImage(const win::SmartTempFile_t&, const udb::Database_t&,
                            const std::wstring&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendAdditionalFiles(const std::set<unsigned int>&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveSupplementalMaps(udb::Database_t&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendDatabase(const udb::Database_t&, const XferTypes_t&,
                            const TransferContext_t&) const {
    // The overloads are separate virtual methods. A class that overrides one keeps this ending for
    // the other, and also hides it from calls through the concrete type.
    NotOffered();
}
void Device_t::SendDatabase(const lbf::Database_t&, const XferTypes_t&, const std::wstring&,
                            const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveDatabase(udb::Database_t&, const XferTypes_t&,
                               const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveDatabase(lbf::Database_t&, const XferTypes_t&, const std::wstring&,
                               const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveFitnessDatabase(udb::Database_t&, const XferTypes_t&,
                                      const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveFitnessDatabase(udb::Database_t&, std::map<udb::TrackId_t, std::wstring>&,
                                      const XferTypes_t&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveSonarRecording(udb::Database_t&, const std::wstring&,
                                     const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendAdventure(const adv::Adventure_t&, const std::wstring&,
                             const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveLinkedPhotos(udb::Database_t&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveGeotaggedPhoto(udb::Database_t&, const std::wstring&, const std::wstring&,
                                     const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendLinkedPhotos(udb::Database_t&, const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendGeotaggedPhoto(udb::Database_t&, const std::wstring&,
                                  const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveKmlOverlay(udb::Database_t&, const std::wstring&, const std::wstring&,
                                 const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveJnxOverlay(udb::Database_t&, const std::wstring&, const std::wstring&,
                                 const TransferContext_t&) const {
    NotOffered();
}
void Device_t::ReceiveMapJnxOverlay(udb::Database_t&, thr::CancelRequested_t&,
                                    const std::wstring&) const {
    NotOffered();
}
void Device_t::SendKmlOverlay(udb::Database_t&, const std::wstring&,
                              const TransferContext_t&) const {
    NotOffered();
}
void Device_t::SendJnxOverlay(udb::Database_t&, const std::wstring&,
                              const TransferContext_t&) const {
    NotOffered();
}
const DeviceXferIntf_t& Device_t::GetFileXferIntf() const {
    // There is no object to bind the reference to, so a device has to override SupportsFileIntf
    // and this getter together. The same goes for the three pairs below.
    NotOffered();
}
std::unique_ptr<AsyncFileXferIntf_t>& Device_t::GetAsyncFileXferIntf() {
    NotOffered();
}
const FileLocationIntf_t& Device_t::GetFileLocationIntf() const {
    NotOffered();
}
HideableIntf_t& Device_t::GetHideableIntf() const {
    NotOffered();
}

}  // namespace dxh
