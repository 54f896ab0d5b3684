#pragma once

#include <cstdint>

#include "FIL/file.h"

// A family's pictures of junctions. Null when the family is unknown, or has none.
namespace mpl {

glo::AutoPtr<fil::FileIntf_t> JunctionViewFileOfFamily(std::uint16_t familyId);
glo::AutoPtr<fil::FileIntf_t> JunctionViewFileOfProduct(std::uint32_t productId);

}  // namespace mpl
