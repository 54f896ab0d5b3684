#pragma once

#include <string>

#include "SQL/db_manager.h"

namespace usg {

// The file in which the program notes what its usage statistics may later tell the maker: the
// computer, maps, devices, counters and events. A plain SQLite file in the program's cache folder,
// made by the first statement.
class AppUsageDatabase_t : public sql::DBManager_t {
public:
    AppUsageDatabase_t();

protected:
    std::wstring DatabasePath() const override;
    void UpgradeDatabase(sql::DatabaseIntf_t& connection, int fromVersion) override;
};

AppUsageDatabase_t& AppUsageDatabase();

const std::wstring& DatabaseFilePath();

}  // namespace usg
