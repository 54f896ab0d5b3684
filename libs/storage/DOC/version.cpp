/*
 * Formats a version with two decimals, so that 105 becomes "1.05", not "1.5".
 */
#include "DOC/version.h"

namespace doc {

std::wstring Version_t::String() const {
    const int hundredths = number % 100;
    return std::to_wstring(number / 100) + (hundredths < 10 ? L".0" : L".") +
           std::to_wstring(hundredths);
}

}  // namespace doc
