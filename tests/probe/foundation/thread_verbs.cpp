// Objects that are called from other threads.
#include <future>

#include "THR/object.h"
#include "THR/thread.h"
#include "probe/commands.h"

namespace probe {

namespace {

// The value makes no difference to the callee, whose Call ignores the function it is given.
constexpr thr::Function_t gcGreet = 3;

// Registers a single reference to itself when it is built, handing it over in an AutoPtr. The flag
// decides whether calls through that reference return normally or throw.
class Callee_t : public thr::Object_t {
public:
    explicit Callee_t(bool throws) {
        AddReference(glo::AutoPtr<thr::LocalReference_t>(new Reference_t(*this, throws)));
    }

private:
    class Reference_t : public thr::LocalReference_t {
    public:
        Reference_t(Callee_t& callee, bool throws) : LocalReference_t(callee), mThrows(throws) {}
        const char* Name() const override { return "probe::Callee_t::Reference_t"; }
        void Call(const thr::Function_t&, thr::Stack_t&) override {
            if (mThrows) {
                throw thr::Exception_t(__FILE__, __LINE__, L"throws, as it was asked to");
            }
        }

    private:
        // Fixed when the reference is built, before its address reaches another thread, so it can
        // be read there without a lock.
        const bool mThrows;
    };
};

// What the two threads have in common while the call is prepared.
struct Start_t {
    bool isGone;
    bool throws;
    std::promise<thr::Stack_t> address;
    std::promise<void> gone;
};

void Serve(thr::Stack_t& arguments) {
    Start_t* start = nullptr;
    arguments >> start;
    // Copied before the address is handed over. From then on the caller may finish and take start
    // with it, so start is touched again only in the "gone" case, where the caller waits for that.
    const bool isGone = start->isGone;
    {
        // The inner block destroys the callee before gone is set.
        const Callee_t callee(start->throws);
        thr::Stack_t address;
        callee.PushOnStack(address);
        start->address.set_value(address);
        if (!isGone) {
            callee.RunLoop();
            return;
        }
        thr::ProcessMessageWithInfiniteWait();  // the proxy says that it is there
    }
    // The future becomes ready only when this thread has really ended, its thread-local objects
    // included, so the caller's next call meets a thread that no longer exists.
    start->gone.set_value_at_thread_exit();
}

// Starts a thread that owns a callee, waits for its address, makes a proxy from it and calls it
// synchronously. start lives on this stack and the other thread gets a pointer to it, so the waits
// below also keep it alive for as long as it is used.
void ThreadCall(const std::vector<std::string>& arguments, Answer_t& answer) {
    const std::string& callee = arguments[0];
    if (callee != "live" && callee != "gone" && callee != "throwing") {
        throw WrongArguments_t();
    }
    Start_t start{callee == "gone", callee == "throwing", {}, {}};
    thr::Stack_t stack;
    thr::StartThread(Serve, stack << &start);
    thr::Stack_t address = start.address.get_future().get();
    thr::Proxy_t proxy;
    proxy.PopOffStack(address);
    // Only the "gone" case may wait here: otherwise the callee stays in its loop, gone is never
    // set, and the wait would not end.
    if (start.isGone) {
        start.gone.get_future().wait();
    }
    thr::Stack_t results;
    proxy.CallSync(gcGreet, results);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"thread call", "live/gone/throwing", "ok; a synchronous call to an object of another thread",
     ThreadCall},
};

}  // namespace

std::span<const Verb_t> ThreadVerbs() {
    return cVerbs;
}

}  // namespace probe
