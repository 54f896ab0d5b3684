#pragma once

#include <string>

#include "GLO/optional.h"

namespace thr {
class CancelRequested_t;
}
namespace udb {
class Database_t;
}

// What is done to a database after a device has filled it. Each goes over all of its records of one
// kind, and leaves the transaction open.
namespace dxh {

void GiveRoutesCurrentProfile(udb::Database_t& database);

// "Model X (Europe)" is stored as "Model X". One of the two that is unknown clears its field; when
// both are, nothing is done. A cancel throws glo::Terminate_t.
void AddDeviceInfoToTracksInDb(udb::Database_t& database,
                               const thr::CancelRequested_t& cancelRequested,
                               const glo::Optional_t<std::wstring>& modelDescription,
                               const glo::Optional_t<std::wstring>& partNumber);

// Links that name a file below the folder, which ends in "/", become its whole path. Those of photo
// waypoints stay. Thumbnails are made anew.
void FixReceivedWptLinks(udb::Database_t& database, const std::wstring& baseFolder);

}  // namespace dxh
