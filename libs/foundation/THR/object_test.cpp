/*
 * Runs a worker object on its own thread and calls it from the thread of the test, and back. The
 * fixture hands Home_t to the new thread, the worker registers itself there, and the fixture
 * serves messages until it has a proxy for it. Tests then use Send and Note, which don't wait, or
 * Ask, which waits and returns the numbers from the stack. At the end the fixture lets its proxy
 * go, which ends the worker's run loop, and waits until the thread clears a shared flag.
 */
#include "THR/object.h"

#include <gmock/gmock.h>

#include <atomic>
#include <functional>
#include <stdexcept>
#include <vector>

#include "THR/thread.h"

namespace {

using testing::ElementsAre;

// The worker uses 3 and 4 as well, for other functions: a number has a meaning only for the object
// that receives it.
constexpr thr::Function_t gcRegister = 3;  // of the test's own object
constexpr thr::Function_t gcAnswer = 4;

// The functions of the worker.
constexpr thr::Function_t gcNote = 3;
constexpr thr::Function_t gcNotes = 4;
constexpr thr::Function_t gcAskBack = 5;
constexpr thr::Function_t gcWork = 6;  // until it is cancelled; then notes 0
constexpr thr::Function_t gcFail = 7;
constexpr thr::Function_t gcAbort = 8;
constexpr thr::Function_t gcReport = 9;  // twice, then clears; answers its cancel test each time

class WorkerProxy_t : public thr::Interface_t, public thr::Proxy_t {
public:
    void Cancel() override { RequestCancel(); }
    void Push(thr::Stack_t& stack) const override { PushOnStack(stack); }
    void Pop(thr::Stack_t& stack) override { PopOffStack(stack); }
};

using WorkerPtr_t = glo::SmartPtr_t<WorkerProxy_t>;

// Lives on the thread of the test and gets to know the worker.
class Home_t : public thr::Object_t {
public:
    Home_t() { AddReference(glo::AutoPtr<thr::LocalReference_t>(new Reference_t(*this))); }

    WorkerPtr_t worker;
    // Lets a test act while the worker is waiting for its answer.
    std::function<void()> beforeAnswering = [] {};

private:
    class Reference_t : public thr::LocalReference_t {
    public:
        explicit Reference_t(Home_t& home) : LocalReference_t(home), mHome(home) {}
        const char* Name() const override { return "Home_t::Reference_t"; }
        void Call(const thr::Function_t& function, thr::Stack_t& stack) override {
            if (function == gcAnswer) {
                mHome.beforeAnswering();
                stack << 42;
                return;
            }
            // Whatever is not gcAnswer counts as gcRegister. The pointer needs a proxy before the
            // worker can be popped into it, and popping sends the worker its first retain.
            mHome.worker.Set(new WorkerProxy_t);
            stack >> *mHome.worker;
        }

    private:
        Home_t& mHome;
    };
};

class Worker_t : public thr::Object_t {
public:
    explicit Worker_t(const thr::Proxy_t& home) : mHome(home) {
        // The reference has to be in place before the worker makes itself known: calls to it, such
        // as the retain, can be served while CallSync still waits.
        AddReference(glo::AutoPtr<thr::LocalReference_t>(new Reference_t(*this)));
        thr::Stack_t stack;
        PushOnStack(stack);
        mHome.CallSync(gcRegister, stack);
    }

    void Call(thr::Function_t function, thr::Stack_t& stack) {
        int number = 0;
        switch (function) {
            case gcNote:
                stack >> number;
                mNotes.push_back(number);
                return;
            case gcNotes:
                // The newest note ends up on top. Ask turns the order round again.
                for (const int note : mNotes) {
                    stack << note;
                }
                return;
            case gcAskBack:
                // Home pushes its 42 on this same stack, which makes it the worker's answer too.
                mHome.CallSync(gcAnswer, stack);
                return;
            case gcWork:
                // The loop needs no body: asking the test serves the waiting calls, among them the
                // cancel request that ends it.
                while (!CancelTest()()) {
                }
                mNotes.push_back(0);
                return;
            case gcReport:
                ReportTwice(stack);
                return;
            case gcFail:
                throw std::runtime_error("no luck");
            default:
                throw thr::AbortThread_t(__FILE__, __LINE__);
        }
    }

private:
    void ReportTwice(thr::Stack_t& answers) {
        for (int i = 0; i < 2; ++i) {
            thr::Stack_t report;
            mHome.CallSync(gcAnswer, report);
            // Pushed as int because Ask pops every number as an int.
            answers << int{CancelTest()()};
        }
        // This second test starts with its own flag down. Clear also drops the request in the
        // object, so the answer is no, although the object's own test may still have a yes noted.
        thr::CancelRequestedFunctor_t test(this);
        test.Clear();
        answers << int{test()};
    }

    class Reference_t : public thr::LocalReference_t {
    public:
        explicit Reference_t(Worker_t& worker) : LocalReference_t(worker), mWorker(worker) {}
        const char* Name() const override { return "Worker_t::Reference_t"; }
        void Call(const thr::Function_t& function, thr::Stack_t& stack) override {
            mWorker.Call(function, stack);
        }

    private:
        Worker_t& mWorker;
    };

    const thr::Proxy_t& mHome;
    std::vector<int> mNotes;
};

// Starts a worker on a thread of its own and waits for the thread's end.
class Object : public testing::Test {
protected:
    Object() {
        thr::Stack_t stack;
        mHome.PushOnStack(stack);
        // Set before the thread starts. Set afterwards, it could overwrite the false of a thread
        // that has already ended, and the destructor would wait forever.
        sWorkerIsRunning = true;
        thr::StartThread(RunWorker, stack);
        // The worker's constructor waits for the answer to gcRegister, which is served here.
        while (!mHome.worker) {
            thr::ProcessMessageWithInfiniteWait();
        }
    }
    ~Object() override {
        // With the last proxy gone, the worker's run loop ends and work in progress counts as
        // cancelled. The wait comes before mHome is destroyed, because the worker's thread still
        // uses it.
        mHome.worker.Set(nullptr);
        sWorkerIsRunning.wait(true);
    }

    void Send(thr::Function_t function, thr::Stack_t arguments = {}) const {
        mHome.worker->CallAsync(function, std::move(arguments));
    }
    void Note(int number) const {
        thr::Stack_t stack;
        Send(gcNote, stack << number);
    }

    // Calls the function and takes what it returns.
    std::vector<int> Ask(thr::Function_t function) const {
        thr::Stack_t stack;
        mHome.worker->CallSync(function, stack);
        std::vector<int> numbers;
        while (!stack.empty()) {
            // Each number goes to the front, since the stack gives the last one first: for the
            // notes 1 and 2 it yields 2, then 1, and the result is 1, 2.
            stack >> *numbers.emplace(numbers.begin());
        }
        return numbers;
    }

    Home_t mHome;

private:
    static void RunWorker(thr::Stack_t& stack) {
        {
            // The worker is destroyed before the proxy it refers to, and both are gone before the
            // flag falls.
            thr::Proxy_t home;
            home.PopOffStack(stack);
            const Worker_t worker(home);
            worker.RunLoop();
        }
        sWorkerIsRunning = false;
        sWorkerIsRunning.notify_one();
    }

    // Static because the thread's function receives nothing but a stack.
    static inline std::atomic<bool> sWorkerIsRunning = false;
};

TEST_F(Object, IsCalledInOrder) {
    Note(1);
    Note(2);
    EXPECT_THAT(Ask(gcNotes), ElementsAre(1, 2));
}

TEST_F(Object, MayCallBackWhoWaitsForIt) {
    EXPECT_THAT(Ask(gcAskBack), ElementsAre(42));
}

TEST_F(Object, FailureReachesWhoWaits) {
    EXPECT_THROW(Ask(gcFail), thr::Exception_t);
    Send(gcFail);  // nobody waits for this one
    Note(1);
    EXPECT_THAT(Ask(gcNotes), ElementsAre(1));
}

// Whether the call comes too late or is still in the queue when the object goes.
TEST_F(Object, GoneOneRefusesCalls) {
    Send(gcAbort);
    EXPECT_THROW(Ask(gcNotes), thr::Exception_t);
    EXPECT_THROW(Ask(gcNotes), thr::Exception_t);
}

TEST_F(Object, IsCancelledInTheMiddleOfItsWork) {
    Note(1);
    Send(gcWork);
    Note(2);  // served while the work goes on
    mHome.worker->Cancel();
    Note(3);  // behind the request: served when the work has ended
    // The work serves 2 before it sees the request, then stops asking and notes 0. Only after that
    // does the run loop get to 3.
    EXPECT_THAT(Ask(gcNotes), ElementsAre(1, 2, 0, 3));
}

TEST_F(Object, KeepsACancelThatComesWhileItReports) {
    int reports = 0;
    mHome.beforeAnswering = [&] {
        // The request is sent before the first answer, so the worker's first question already
        // finds it. The note behind it runs inside gcReport and leaves it alone, so the second
        // question gets a yes as well. The third follows Clear.
        if (++reports == 1) {
            mHome.worker->Cancel();
        }
        Note(reports);  // a call that is served in between
    };
    EXPECT_THAT(Ask(gcReport), ElementsAre(true, true, false));
}

TEST_F(Object, DropsACancelThatComesWhileNothingRuns) {
    mHome.worker->Cancel();
    // The request was a call of its own. Report begins as the next outermost call, with a fresh
    // test.
    EXPECT_THAT(Ask(gcReport), ElementsAre(false, false, false));
}

TEST_F(Object, LivesAsLongAsAnyProxy) {
    thr::Stack_t stack;
    // The empty pointer lies at the bottom as a single false, the worker above it with true on
    // top. They come off in reverse: first the worker, then the empty one, which resets handedOn.
    stack << WorkerPtr_t() << mHome.worker;
    WorkerPtr_t handedOn(new WorkerProxy_t);
    stack >> handedOn;
    // The new proxy's retain was sent before the old one's release, so the count goes from 1 to 2
    // and back to 1 and never reaches 0.
    mHome.worker = handedOn;  // lets the first one go
    Note(1);
    EXPECT_THAT(Ask(gcNotes), ElementsAre(1));

    stack >> handedOn;
    EXPECT_FALSE(handedOn);
}

TEST_F(Object, WithoutProxiesItsWorkIsCancelled) {
    // No cancel request is sent. The release brings the count to 0, which the cancel test also
    // takes as a yes; otherwise the fixture would never finish waiting.
    Send(gcWork);  // the fixture lets the proxy go and waits for the thread
}

}  // namespace
