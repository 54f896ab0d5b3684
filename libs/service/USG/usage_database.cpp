#include "USG/usage_database.h"

#include "WIN/files/folders.h"
#include "WIN/resource.h"
#include "base/except.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace usg {

AppUsageDatabase_t::AppUsageDatabase_t() {
    mDatabaseName = "AppUsage";
    mCriticalTable = "system_info";
    mLatestVersion = 1;
}

std::wstring AppUsageDatabase_t::DatabasePath() const {
    win::EnsureValidPath(DatabaseFilePath());
    return DatabaseFilePath();
}

void AppUsageDatabase_t::UpgradeDatabase(sql::DatabaseIntf_t& connection, int fromVersion) {
    if (fromVersion < 0) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    if (fromVersion == 0) {
        connection.ExecuteBatch(win::LoadCustomResource(L"CreateUSGTables.sql"));
    }
}

AppUsageDatabase_t& AppUsageDatabase() {
    static auto& database = *new AppUsageDatabase_t;
    return database;
}

const std::wstring& DatabaseFilePath() {
    static const auto& path = *new std::wstring([] {
        const std::wstring folder = win::ApplicationCachePath(L"Analytics");
        // There earlier versions kept the names that owners had given to their devices.
        plat::fs::Remove(base::file::SystemPath(folder + L"AppUsage.db"));
        return folder + L"Usage.db";
    }());
    return path;
}

}  // namespace usg
