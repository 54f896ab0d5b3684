/*
 * Checks that keeping the computer awake reaches both the system and the session, ends with the
 * object, and never holds the program up for long when the desktop refuses, is silent or can't be
 * reached. Made-up services stand in for the desktop.
 */
#include "plat/awake.h"

#include <sys/socket.h>
#include <sys/un.h>

#include <cstring>

#include "support/made_up_inhibitors.h"

namespace {

using std::chrono::steady_clock;

// Polls every 10 ms for up to 20 seconds. The condition is asked once more at the end, so one that
// came true during the last sleep still counts.
template <typename Condition>
bool HoldsSoon(Condition condition) {
    const auto end = steady_clock::now() + std::chrono::seconds(20);
    while (!condition() && steady_clock::now() < end) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return condition();
}

// A bus that takes connections and never says a word.
class SilentBus_t {
public:
    SilentBus_t() {
        std::strcpy(mAddress.sun_path, (testing::TempDir() + "silent-bus").c_str());
        EXPECT_EQ(0, bind(mSocket, reinterpret_cast<sockaddr*>(&mAddress), sizeof mAddress));
        // Nothing ever accepts: the kernel completes connections from the backlog, so a client
        // gets through and then waits for an answer.
        EXPECT_EQ(0, listen(mSocket, 9));
    }
    ~SilentBus_t() { close(mSocket); }

    std::string Address() const { return std::string("unix:path=") + mAddress.sun_path; }

private:
    const int mSocket = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_un mAddress{.sun_family = AF_UNIX, .sun_path = {}};
};

void ExpectNoHarm() {
    const auto start = steady_clock::now();
    const plat::KeptAwake awake("Program", "reason");
    // Only construction is timed; the object is still alive here and is released afterwards.
    EXPECT_LT(steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(Awake, AsksSystemAndSession) {
    const MadeUpInhibitors_t desktop;
    // The optional lets the test end the object at a chosen moment, while the made-up desktop is
    // still there to be asked.
    std::optional<plat::KeptAwake> awake(std::in_place, "Program", "reason");
    EXPECT_EQ("block sleep:shutdown:idle:handle-lid-switch for Program", desktop.HeldBySystem());
    EXPECT_EQ("5 for Program", desktop.HeldBySession());
    awake.reset();
    // The release may arrive after reset returns, so it is waited for, whereas both requests must
    // be in place once the constructor is done.
    EXPECT_TRUE(HoldsSoon([&] { return desktop.HeldBySystem() + desktop.HeldBySession() == ""; }));
}

TEST(Awake, GoesOnWithoutThem) {
    for (const auto manner :
         {MadeUpInhibitors_t::Manner_t::Refuses, MadeUpInhibitors_t::Manner_t::IsSilent}) {
        const MadeUpInhibitors_t desktop(manner);
        ExpectNoHarm();
    }
    const SilentBus_t silent;
    // The first address fails at once, the second connects and then stalls.
    for (const std::string& address : {std::string("unix:path=/nowhere"), silent.Address()}) {
        setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), true);
        setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), true);
        ExpectNoHarm();
    }
}

}  // namespace
