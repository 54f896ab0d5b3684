#include "GLO/broadcaster.h"

#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>

namespace {

struct Observer_t {
    int heard = 0;
    std::function<void()> reaction = [] {};
};

class News_t : public glo::Broadcaster_t<Observer_t> {
public:
    void Tell() {
        Notify([](Observer_t& observer) {
            ++observer.heard;
            observer.reaction();
        });
    }
};

TEST(Broadcaster, LetsObserversComeAndGoMeanwhile) {
    News_t news;
    Observer_t observers[4];
    auto& [first, second, late, brief] = observers;
    news.Attach(&first);
    news.Attach(&second);
    first.reaction = [&] {
        news.Detach(&second);
        news.Attach(&late);
        news.Detach(&brief);
        news.Attach(&brief);
    };
    news.Tell();
    EXPECT_EQ(1, second.heard);  // still told this time
    EXPECT_EQ(0, late.heard);
    first.reaction = [] { throw std::runtime_error("stop"); };
    EXPECT_THROW(news.Tell(), std::runtime_error);
    first.reaction = [] {};
    news.Tell();
    EXPECT_EQ(3, first.heard);
    EXPECT_EQ(1, second.heard);
    EXPECT_EQ(1, late.heard);
    EXPECT_EQ(0, brief.heard);

    news.TurnNotifications(false);
    news.Tell();
    EXPECT_EQ(3, first.heard);
}

TEST(BroadcasterDeathTest, NotifiesOnceAtATime) {
    News_t news;
    Observer_t observer;
    observer.reaction = [&] { news.Tell(); };
    news.Attach(&observer);
    EXPECT_DEATH(news.Tell(), "");
    EXPECT_DEATH(news.Attach(nullptr), "");
}

}  // namespace
