#pragma once

#include <map>
#include <mutex>
#include <string>

namespace tdb {

// The registry's texts for the user. Each is looked up once. May be used from any thread.
class Strings_t {
public:
    std::wstring BaseMapString() const { return Cached("IDS_TDB_BASEMAP"); }
    std::wstring NoMapString() const { return Cached("IDS_TDB_1"); }
    std::wstring NoProductPrintingString() const { return Cached("IDS_TDB_3"); }
    std::wstring ReducedWindowForPrintingString() const { return Cached("IDS_TDB_4"); }
    std::wstring ReducedWindowForDetailViewingString() const { return Cached("IDS_TDB_5"); }

private:
    std::wstring Cached(const char* key) const;

    mutable std::mutex mMutex;
    mutable std::map<std::string, std::wstring> mTexts;
};

const Strings_t& Strings();

// The language of the user interface in three letters: "enu".
std::wstring FindLangCode();

}  // namespace tdb
