#pragma once

#include <string>

#include "GLO/optional.h"

namespace win {

// What a device or memory card is known by. A device on USB has its unit id only, a plain card no
// unit id. As keys, those without a unit id come first.
struct UniqueDeviceId_t {
    glo::Optional_t<unsigned int> unitId;
    glo::Optional_t<std::wstring> volumePath;
    glo::Optional_t<std::wstring> cardId;

    friend bool operator==(const UniqueDeviceId_t&, const UniqueDeviceId_t&) = default;

    // Compares the most specific part that either of them has.
    friend bool operator<(const UniqueDeviceId_t& a, const UniqueDeviceId_t& b) {
        if (a.unitId.IsKnown() || b.unitId.IsKnown()) {
            return a.unitId < b.unitId;
        }
        if (a.cardId.IsKnown() || b.cardId.IsKnown()) {
            return a.cardId < b.cardId;
        }
        return a.volumePath < b.volumePath;
    }
};

}  // namespace win
