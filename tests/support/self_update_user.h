#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "UPD/auto_update.h"
#include "plat/notifications.h"
#include "plat/utf8.h"

// A user of the self-update: notes what happens, from whatever thread, and answers with the numbers
// of buttons. `Window` is the interface that the program under test asks.
template <typename Window = upd::AutoUpdateWindowIntf_t>
class SelfUpdateUser_t : public Window {
public:
    SelfUpdateUser_t() {
        for (const char* name : {"UpdateCheckComplete", "UpdateCheckCanceled"}) {
            plat::Notifications::Main().Add(name, [this, name](const plat::Value&) { Note(name); });
        }
    }

    void WillAnswer(const std::vector<int>& buttons) {
        const std::scoped_lock lock(mMutex);
        mAnswers = buttons;
    }
    // What has happened since the last call, as soon as it is that much.
    std::vector<std::string> Steps(std::size_t count) {
        std::unique_lock lock(mMutex);
        mChanged.wait_for(lock, std::chrono::seconds(60), [&] { return mSteps.size() >= count; });
        return std::exchange(mSteps, {});
    }

protected:
    void Note(const std::string& step) {
        const std::scoped_lock lock(mMutex);
        mSteps.push_back(step);
        mChanged.notify_all();
    }

private:
    int alert(const std::wstring& message, const std::wstring&,
              const std::vector<std::wstring>&) override {
        return Ask(plat::ReadableUtf8(message));
    }
    bool acceptsOffer(const typename Window::Offer_t& offer) override {
        return Ask("offer: " + plat::ReadableUtf8(offer.changes)) == 0;
    }
    void showChanges(const std::wstring& html) override { Note(plat::ReadableUtf8(html)); }
    void startProgressWindow(UPDAutoUpdateController&) override {}
    void endProgressWindow() override {}
    void terminate() override { Note("the end"); }

    int Ask(const std::string& question) {
        Note(question);
        const std::scoped_lock lock(mMutex);
        const int answer = mAnswers.at(0);
        mAnswers.erase(mAnswers.begin());
        return answer;
    }

    std::mutex mMutex;
    std::condition_variable mChanged;
    std::vector<std::string> mSteps;
    std::vector<int> mAnswers;
};
