#pragma once

#include <string>

#include "DXH/device.h"
#include "MIC/map_image.h"

namespace dxh {

// Puts the maps of a database into a temporary file, as mic::CreateMapImage() does, and reports the
// phases of that as those of a transfer.
void BuildImage(const udb::Database_t& maps, const win::SmartTempFile_t& image,
                const std::wstring& deviceName, const mic::ImageOptions_t& options,
                const TransferContext_t& context);

}  // namespace dxh
