/*
 * Looks up texts by key and keeps them in a map behind one lock.
 */
#include "TDB/texts.h"

#include "WIN/language.h"
#include "base/resource.h"

namespace tdb {

namespace {

constexpr base::string::TextTable_t Text("tdb");

}  // namespace

std::wstring Strings_t::Cached(const char* key) const {
    const std::scoped_lock lock(mMutex);
    std::wstring& text = mTexts[key];
    // An empty text does not count as cached, so its key is looked up again.
    if (text.empty()) {
        text = Text(key);
    }
    return text;
}

const Strings_t& Strings() {
    static const auto& strings = *new Strings_t;
    return strings;
}

std::wstring FindLangCode() {
    return win::AppWinLangID();
}

}  // namespace tdb
