#pragma once

#include <string>

#include "DXH/device.h"

namespace udb {
class JnxOverlayData_t;
class KmlOverlayData_t;
class KmlOverlayDataId_t;
}  // namespace udb

// Pictures laid over the map that travel to and from devices: KMZ archives and JNX files. The rules
// are those of photo_files.h.
namespace dxh {

class DeviceXferIntf_t;

void SendKmlOverlayFile(const DeviceXferIntf_t& files, const udb::KmlOverlayDataId_t& key,
                        const udb::KmlOverlayData_t& overlay, const std::wstring& path,
                        const TransferContext_t& context);
// Sends nothing for an overlay without a file, and throws for one whose file is no imagery.
void SendJnxOverlayFile(const DeviceXferIntf_t& files, const udb::JnxOverlayData_t& overlay,
                        const std::wstring& path, const TransferContext_t& context);

// A damaged archive is logged and throws kml::InvalidKmlFile_t.
void ReceiveKmlOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                           const std::wstring& path, const std::wstring& cacheFolder,
                           const TransferContext_t& context);

// Leaves out the imagery of map products. A file that doesn't tell is taken for the user's own.
void ReceiveJnxOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                           const std::wstring& path, const std::wstring& cacheFolder,
                           const TransferContext_t& context);
// Takes only the imagery of map products, and does not copy the file: it stays on the device. A
// file that doesn't tell is tried too.
void ReceiveMapJnxOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                              const std::wstring& path,
                              const thr::CancelRequested_t& cancelRequested);

}  // namespace dxh
