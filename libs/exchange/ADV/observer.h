#pragma once

#include "ADV/metadata.h"
#include "UDB/database/observer.h"

namespace adv {

class Adventure_t;

// Hears all that an observer of the adventure's database would, but of vehicles, maps, route 0 and
// the volume. It must not change the adventure while it is being told.
class Observer_t : public udb::StdObserver_t {
public:
    // Never comes from a deleted adventure.
    virtual void DatabaseUpdated(const Adventure_t&) {}  // a transaction is complete
    virtual void MetadataUpdated(const Adventure_t&, const MetadataType_t&) {}
};

class Broadcaster_t : public udb::Broadcaster_t {
public:
    void DatabaseUpdated(const Adventure_t& adventure);
    void MetadataUpdated(const Adventure_t& adventure, const MetadataType_t& type);

protected:
    // Passes over the observers of another kind.
    template <typename Kind, typename... Parameters, typename... Arguments>
    void NotifyThose(void (Kind::*notification)(Parameters...), const Arguments&... arguments) {
        Notify([&](udb::Observer_t& observer) {
            if (auto* const interested = dynamic_cast<Kind*>(&observer)) {
                (interested->*notification)(arguments...);
            }
        });
    }
};

}  // namespace adv
