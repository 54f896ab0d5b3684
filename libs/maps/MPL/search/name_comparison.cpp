/*
 * Compares names through the sort order, at its first level only. The narrow comparisons share one
 * helper that looks no further than the shorter text, and each adds its own rule for the lengths.
 * The partial and "less than" wide ones convert their texts and hand them to the narrow ones.
 */
#include "MPL/search/name_comparison.h"

#include <algorithm>

#include "GLO/text.h"
#include "UNT/core/text/collation.h"

namespace mpl {
namespace {

constexpr unsigned cFirstLevel = 0;

int CompareBeginnings(const unt::MDB_srt_wa_tag_type& order, const std::string& a,
                      const std::string& b) {
    return mdb_chr_strncmp_lvls(order, a, b, std::min(a.size(), b.size()), cFirstLevel);
}

}  // namespace

bool NameEqual_t::operator()(const std::string& a, const std::string& b) const {
    return a.size() == b.size() && CompareBeginnings(order, a, b) == 0;
}

bool NamePartialEqual_t::operator()(const std::string& a, const std::string& b) const {
    return CompareBeginnings(order, a, b) == 0;
}

bool NameLessThan_t::operator()(const std::string& a, const std::string& b) const {
    const int result = CompareBeginnings(order, a, b);
    // MAIN and MAINE are equal over the first four bytes, so the length decides and the shorter
    // one comes first.
    return result != 0 ? result < 0 : a.size() < b.size();
}

bool WNameEqual_t::operator()(const std::wstring& a, const std::wstring& b) const {
    // Comparing the wide lengths first spares both conversions when they differ.
    if (a.size() != b.size()) {
        return false;
    }
    const std::string narrow = glo::string(a, encoding);
    return mdb_chr_strncmp_lvls(order, narrow, glo::string(b, encoding), narrow.size(),
                                cFirstLevel) == 0;
}

bool WNamePartialEqual_t::operator()(const std::wstring& a, const std::wstring& b) const {
    return NamePartialEqual_t{order}(glo::string(a, encoding), glo::string(b, encoding));
}

bool WNameLessThan_t::operator()(const std::wstring& a, const std::wstring& b) const {
    return NameLessThan_t{order}(glo::string(a, encoding), glo::string(b, encoding));
}

}  // namespace mpl
