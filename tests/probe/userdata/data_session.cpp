/*
 * Keeps the one session of the process, which Session() begins with a new database on first use
 * and BeginSession() replaces.
 */
#include "probe/userdata/data_session.h"

#include <utility>

namespace probe {

namespace {

// It lives until the process ends.
Session_t*& CurrentSession() {
    static Session_t* session = nullptr;
    return session;
}

}  // namespace

Session_t& Session() {
    if (!CurrentSession()) {
        BeginSession(std::make_unique<udb::Database_t>());
    }
    return *CurrentSession();
}

void BeginSession(std::unique_ptr<udb::Database_t> database) {
    // The old session must leave the superjournal before the new one joins; references to its
    // database end here.
    delete std::exchange(CurrentSession(), nullptr);
    CurrentSession() = new Session_t(std::move(database));
}

}  // namespace probe
