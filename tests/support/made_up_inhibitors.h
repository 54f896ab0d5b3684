#pragma once

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include "support/made_up_service.h"

// Plays the two services that keep a computer from going to sleep. They answer like those of a
// desktop, or as `manner` says.
class MadeUpInhibitors_t {
public:
    enum class Manner_t { Usual, Refuses, IsSilent };

    explicit MadeUpInhibitors_t(Manner_t manner = Manner_t::Usual) : mManner(manner) {
        setenv("DBUS_SESSION_BUS_ADDRESS", getenv("DBUS_SYSTEM_BUS_ADDRESS"), true);
    }
    ~MadeUpInhibitors_t() { setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", true); }

    // What each was asked to hold back, as long as it does so; "" when it has let go.
    std::string HeldBySystem() const {
        pollfd end{.fd = mSystemEnd, .events = 0, .revents = 0};
        return poll(&end, 1, 0) == 0 ? mAskedOfSystem : std::string();
    }
    std::string HeldBySession() const {
        sd_bus* bus = nullptr;
        sd_bus_open_system(&bus);
        const bool isHeld = sd_bus_get_name_creds(bus, mSessionClient.c_str(), 0, nullptr) >= 0;
        sd_bus_close_unref(bus);
        return isHeld ? mAskedOfSession : std::string();
    }

private:
    int Answer(sd_bus_message* call, sd_bus_error* error) {
        if (mManner == Manner_t::IsSilent) {
            return 1;
        }
        if (mManner == Manner_t::Refuses) {
            return sd_bus_error_set(error, SD_BUS_ERROR_ACCESS_DENIED, "not you");
        }
        const bool isSystem =
            sd_bus_message_is_method_call(call, "org.freedesktop.login1.Manager", "Inhibit");
        return isSystem ? AnswerForSystem(call) : AnswerForSession(call);
    }

    // The system's service holds back until its client closes a file.
    int AnswerForSystem(sd_bus_message* call) {
        const char *what = "", *who = "", *why = "", *mode = "";
        sd_bus_message_read(call, "ssss", &what, &who, &why, &mode);
        int ends[2];
        EXPECT_EQ(0, pipe2(ends, O_CLOEXEC));
        mAskedOfSystem = std::string(mode) + " " + what + " for " + who;
        mSystemEnd = ends[0];
        const int status = sd_bus_reply_method_return(call, "h", ends[1]);
        close(ends[1]);
        return status;
    }

    // The session's service holds back until its client leaves the bus.
    int AnswerForSession(sd_bus_message* call) {
        const char *who = "", *why = "";
        std::uint32_t window = 0, flags = 0;
        sd_bus_message_read(call, "susu", &who, &window, &why, &flags);
        mAskedOfSession = std::to_string(flags) + " for " + who;
        mSessionClient = sd_bus_message_get_sender(call);
        return sd_bus_reply_method_return(call, "u", 1);
    }

    const Manner_t mManner;
    std::string mAskedOfSystem, mAskedOfSession, mSessionClient;
    int mSystemEnd = -1;
    const MadeUpService_t mService{
        {"org.freedesktop.login1", "org.gnome.SessionManager"},
        [this](sd_bus_message* call, sd_bus_error* error) { return Answer(call, error); }};
};
