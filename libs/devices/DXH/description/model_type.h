#pragma once

#include <string>

namespace dxh {

// The family of a device, by the words in its names: 1 to 13, or 0 for one that is not known. Other
// parts of the system treat some families in ways of their own.
int ModelTypeOf(const std::wstring& displayName, const std::wstring& modelDescription);

}  // namespace dxh
