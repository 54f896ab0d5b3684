#pragma once

#include <string>
#include <utility>
#include <vector>

#include "UDB/database/observer.h"

namespace udb::testing {

// Notes the names of all notifications of a user's database.
class NotificationLog_t : public Observer_t {
public:
    std::vector<std::string> Take() { return std::exchange(mNames, {}); }  // since the last call

#define LOG_NOTIFICATION(name, parameters) \
    void name parameters override {        \
        Heard(#name);                      \
    }
    UDB_NOTIFICATIONS(LOG_NOTIFICATION)
#undef LOG_NOTIFICATION

protected:
    virtual void Heard(const std::string& name) {
        mNames.push_back(name);
    }

private:
    std::vector<std::string> mNames;
};

}  // namespace udb::testing
