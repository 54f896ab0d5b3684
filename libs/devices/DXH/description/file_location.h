#pragma once

#include <string>
#include <vector>

#include "DXH/transfer/xfer_types.h"

namespace dxh {

// Tells where on a device a kind of data lies. The file type is the name of its format
// (DXH/description/identifiers.h); path and name are taken where the device names none.
class FileLocationIntf_t {
public:
    virtual ~FileLocationIntf_t() = default;

    virtual std::wstring LocationForXfer(const std::wstring& dataType, const std::wstring& fileType,
                                         const std::wstring& defaultPath,
                                         const std::wstring& defaultName,
                                         XferDirection_t direction) const = 0;
    virtual void LocationsForXfer(const std::wstring& dataType, const std::wstring& fileType,
                                  const std::wstring& defaultPath, const std::wstring& defaultName,
                                  XferDirection_t direction,
                                  std::vector<std::wstring>& locations) const = 0;
    // Appends the locations of each file type in turn.
    virtual void LocationsForXfer(const std::wstring& dataType,
                                  const std::vector<std::wstring>& fileTypes,
                                  const std::wstring& defaultPath, const std::wstring& defaultName,
                                  XferDirection_t direction,
                                  std::vector<std::wstring>& locations) const;
};

}  // namespace dxh
