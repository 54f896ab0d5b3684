#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "GLO/time.h"
#include "UDB/database/database.h"

namespace lbf {

// One day of a planned trip.
struct TravelDay_t {
    std::wstring tripName;
    std::uint32_t dayNumber = 0;
    std::optional<glo::Time_t> date;
    std::set<udb::RouteId_t> routes;  // a key that names no route does no harm
};

// The user's library: the records, and the travel days that their routes belong to. The days are
// kept in memory only.
class Database_t {
public:
    using TravelDays_t = std::map<std::uint32_t, TravelDay_t>;  // by identifier

    udb::Database_t& UserData() { return mUserData; }
    const udb::Database_t& UserData() const { return mUserData; }
    TravelDays_t& TravelDays() { return mTravelDays; }
    const TravelDays_t& TravelDays() const { return mTravelDays; }

    // Ends the open transaction, and tells the observers of the user data.
    void TransactionComplete() { mUserData.transaction_complete(); }

private:
    udb::Database_t mUserData;
    TravelDays_t mTravelDays;
};

}  // namespace lbf
