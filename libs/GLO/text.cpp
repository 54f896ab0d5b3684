/*
 * Converts text through the encoders of win, with "" in place of a failed conversion, and compares
 * texts through ICU.
 */
#include "GLO/text.h"

#include <unicode/coll.h>

#include <memory>

#include "GLO/units.h"
#include "WIN/encoding.h"

namespace glo {

std::string string(const std::wstring& text, unsigned int encoding) {
    // Without a zero character, find gives npos and substr keeps the whole text.
    return win::EncodedText(text.substr(0, text.find(L'\0')), encoding).value_or(std::string());
}

std::wstring wstring(const std::string& text, unsigned int encoding) {
    const auto end = std::min(text.find('\0'), text.size());
    return win::DecodedText({text.data(), end}, encoding).value_or(std::wstring());
}

int CompareNoCase(const std::wstring& a, const std::wstring& b) {
    // Created once, for the default locale at the first call, and kept from then on.
    static const icu::Collator* const collator = [] {
        UErrorCode error = U_ZERO_ERROR;
        icu::Collator* created = icu::Collator::createInstance(error);
        if (created != nullptr) {
            // Secondary strength looks at letters and accents but not at case.
            created->setStrength(icu::Collator::SECONDARY);
        }
        return created;
    }();
    const icu::UnicodeString unitsA = UnitsFromWide(a);
    const icu::UnicodeString unitsB = UnitsFromWide(b);
    if (collator == nullptr) {  // no data for any language
        return unitsA.caseCompare(unitsB, U_FOLD_CASE_DEFAULT);
    }
    return collator->compare(unitsA, unitsB);
}

}  // namespace glo
