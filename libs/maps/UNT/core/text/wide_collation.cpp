/*
 * Collates wide strings with ICU's root collator and falls back to comparing code points when ICU
 * can't answer. Each call makes its own collator at the strength asked for, so calls share no
 * state. The prefix comparison searches first, and orders the two texts only if the pattern isn't
 * found at the start.
 */
#include "UNT/core/text/wide_collation.h"

#include <unicode/stsearch.h>
#include <unicode/tblcoll.h>

#include <algorithm>
#include <memory>

namespace unt {

namespace {

constexpr unsigned cHighestLevel = UCOL_QUATERNARY;

icu::UnicodeString Units(std::wstring_view text) {
    return icu::UnicodeString::fromUTF32(reinterpret_cast<const UChar32*>(text.data()),
                                         static_cast<int32_t>(text.size()));
}

// Null when ICU lacks its tables.
std::unique_ptr<icu::Collator> RootCollator(unsigned level) {
    UErrorCode error = U_ZERO_ERROR;
    std::unique_ptr<icu::Collator> collator(
        icu::Collator::createInstance(icu::Locale::getRoot(), error));
    if (collator) {
        // Levels 0 to 3 have the same numbers as ICU's primary to quaternary strengths, so the
        // cast needs no table. A level of 4 is cut to 3.
        const auto strength = static_cast<UColAttributeValue>(std::min(level, cHighestLevel));
        collator->setAttribute(UCOL_STRENGTH, strength, error);
    }
    return collator;
}

}  // namespace

int MDB_chr_utf16_strncmp(std::wstring_view left, std::wstring_view right, std::size_t count,
                          unsigned level) {
    left = left.substr(0, count);
    right = right.substr(0, count);
    if (const auto collator = RootCollator(level)) {
        UErrorCode error = U_ZERO_ERROR;
        const int order = collator->compare(Units(left), Units(right), error);
        // At level 4 a tie goes on to the code points below, while at level 3 it is returned as 0.
        if (U_SUCCESS(error) && (order != 0 || level <= cHighestLevel)) {
            return order;
        }
    }
    return std::clamp(left.compare(right), -1, 1);
}

int MDB_chr_utf16_search_strncmp(std::wstring_view text, std::wstring_view pattern,
                                 std::size_t count, unsigned level) {
    if (MDB_chr_utf16_strstr(text, pattern.substr(0, count), level) == 0) {
        return 0;
    }
    return MDB_chr_utf16_strncmp(text, pattern, count, level);
}

std::size_t MDB_chr_utf16_strstr(std::wstring_view text, std::wstring_view pattern,
                                 unsigned level) {
    const auto collator = RootCollator(level);
    auto* const rules = dynamic_cast<icu::RuleBasedCollator*>(collator.get());
    // ICU's search reports an error for an empty text or pattern. With find(), an empty pattern is
    // found at 0.
    if (!rules || level > cHighestLevel || text.empty() || pattern.empty()) {
        return text.find(pattern);
    }
    UErrorCode error = U_ZERO_ERROR;
    const icu::UnicodeString units = Units(text);
    icu::StringSearch search(Units(pattern), units, rules, nullptr, error);
    const int32_t found = search.first(error);
    if (U_FAILURE(error) || found == USEARCH_DONE) {
        return text.npos;
    }
    // ICU counts UTF-16 units. After one character above U+FFFF, a match at unit 2 is character 1.
    return static_cast<std::size_t>(units.countChar32(0, found));
}

}  // namespace unt
