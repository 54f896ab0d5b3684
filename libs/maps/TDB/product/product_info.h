#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "TDB/types.h"

namespace tdb {

// A text that the user is to read about a product.
struct Notice_t {
    std::wstring path;
    unsigned int encoding = 0;  // of its content; see WIN/encoding.h
};

// What is known about an installed product before its product file is read. Folders end in "/".
struct ProductInfo_t {
    std::wstring name{};  // that of its family
    std::wstring tdbFile{};
    std::wstring baseMapFolder{};
    std::wstring productFolder{};
    std::vector<std::wstring> startupLogos{};
    std::vector<std::wstring> aboutLogos{};
    std::optional<Notice_t> notice{};
    bool isPartiallyInstalled = false;  // the files in its folder tell which of its maps are there
    DataFormat_t dataFormat = DataFormat_t::Original;
    InstallType_t installType = InstallType_t::Legacy;
    std::optional<std::wstring> mapLogosFolder{};
    bool isCardProduct = false;
};

using ProductInfos_t = std::map<std::uint32_t, ProductInfo_t>;  // by product id

}  // namespace tdb
