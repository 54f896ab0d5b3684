#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// What a raster file tells about one of its layers. The texts are in the file's own order.
struct JnxProviderLayer_t {
    JnxProviderLayer_t() = default;
    JnxProviderLayer_t(const std::wstring& first, const std::wstring& second,
                       const std::wstring& third, std::uint32_t number)
        : texts{first, second, third}, number(number) {}

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend bool operator==(const JnxProviderLayer_t&, const JnxProviderLayer_t&) = default;

    std::array<std::wstring, 3> texts;
    std::uint32_t number = 0;
};

}  // namespace udb
