/*
 * Turns ratings into texts and back.
 */
#include "UDB/geocaches/rating.h"

#include <cmath>
#include <locale>
#include <sstream>

#include "GLO/number.h"

namespace udb {

std::wstring RatingText(float rating) {
    // 3.4 doubles to 6.8, rounds to 7 and is halved to 3.5.
    const double rounded = std::round(2.0 * rating) / 2;
    // Also catches minus zero, from -0.2 for example, which would print as "-0".
    if (!std::isfinite(rounded) || rounded == 0) {
        return L"0";  // "nan" could not be read back
    }
    std::wostringstream text;
    text.imbue(std::locale::classic());
    text << rounded;
    return text.str();
}

std::optional<float> RatingOf(const std::wstring& text) {
    try {
        return glo::StringToNum<float>(text, __FILE__, __LINE__);
    } catch (const glo::BadNumberFormat_t&) {
        return std::nullopt;
    }
}

}  // namespace udb
