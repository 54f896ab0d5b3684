#include "plat/awake.h"

#include <systemd/sd-bus.h>

#include <chrono>
#include <cstdint>

namespace plat {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds cPatience(1);  // with each service
constexpr std::uint64_t cSlice = 50'000;      // of a wait, in microseconds

struct Release {
    void operator()(sd_bus* bus) const { sd_bus_close_unref(bus); }
    void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
};

// What a service holds back for us. It does so until its answer is destroyed, which may hold a file
// for that, or the connection.
class Inhibitor {
public:
    // The arguments of its function `Inhibit` follow their types.
    template <typename... Arguments>
    Inhibitor(int (*openBus)(sd_bus**), const char* service, const char* object,
              const char* interface, const char* types, Arguments... arguments) {
        sd_bus* bus = nullptr;
        if (openBus(&bus) < 0) {
            return;
        }
        mBus.reset(bus);
        if (sd_bus_call_method_async(bus, nullptr, service, object, interface, "Inhibit", Take,
                                     this, types, arguments...) >= 0) {
            WaitForAnswer();
        }
        if (mAnswer == nullptr) {
            mBus.reset();  // which also takes the request back
        }
    }

private:
    static int Take(sd_bus_message* answer, void* inhibitor, sd_bus_error*) {
        static_cast<Inhibitor*>(inhibitor)->mAnswer.reset(sd_bus_message_ref(answer));
        return 0;
    }

    // A call that isn't `async` would also wait for a bus that never greets us. Whatever is there
    // to be read counts, even if we come late to it.
    void WaitForAnswer() {
        const auto end = Clock::now() + cPatience;
        int status = 1;  // of the latest reading; 0 when nothing was there
        while (mAnswer == nullptr && (status > 0 || (status == 0 && Clock::now() < end))) {
            if (status == 0) {
                sd_bus_wait(mBus.get(), cSlice);
            }
            status = sd_bus_process(mBus.get(), nullptr);
        }
    }

    std::unique_ptr<sd_bus, Release> mBus;
    std::unique_ptr<sd_bus_message, Release> mAnswer;
};

constexpr std::uint32_t cLogOut = 1;
constexpr std::uint32_t cSuspend = 4;

}  // namespace

// Some desktops ask only their own session before they go to sleep, and the system's service lets a
// user's wish to sleep pass what the same user holds back. So both are needed.
struct KeptAwake::Impl {
    Impl(const char* program, const char* reason)
        : system(sd_bus_open_system, "org.freedesktop.login1", "/org/freedesktop/login1",
                 "org.freedesktop.login1.Manager", "ssss", "sleep:shutdown:idle:handle-lid-switch",
                 program, reason, "block"),
          session(sd_bus_open_user, "org.gnome.SessionManager", "/org/gnome/SessionManager",
                  "org.gnome.SessionManager", "susu", program, std::uint32_t{0}, reason,
                  cLogOut | cSuspend) {}

    const Inhibitor system;
    const Inhibitor session;
};

KeptAwake::KeptAwake(const std::string& program, const std::string& reason)
    : mImpl(std::make_unique<Impl>(program.c_str(), reason.c_str())) {}

KeptAwake::~KeptAwake() = default;

}  // namespace plat
