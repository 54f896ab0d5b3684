/*
 * Checks smart pointers, owning containers and the optional value. The ownership tests lean on one
 * int per test, which Counted_t raises in its constructors and lowers in its destructor: an object
 * kept too long leaves it too high, one deleted twice too low. Each test declares that int before
 * the pointers to it, because destructors still write to it at the end of the scope.
 */
#include <gtest/gtest.h>

#include <thread>

#include "GLO/optional.h"
#include "GLO/pointer_containers.h"
#include "GLO/smart_ptr.h"

namespace {

// The base class is a parameter so that both kinds of counter go through the same code.
template <typename Counter>
struct Counted_t : Counter {
    // Here `alive` is the parameter, so this raises the caller's int and not the pointer member of
    // the same name.
    explicit Counted_t(int& alive, int key = 0) : alive(&alive), key(key) { ++alive; }
    // A copy is one more living object. It starts with an empty `next`.
    Counted_t(const Counted_t& other) : Counter(other), alive(other.alive), key(other.key) {
        ++*alive;
    }
    // Overrides the counter's virtual destructor, so deleting through a glo::RefCounter_t pointer,
    // as the vector below does, still lowers the count.
    ~Counted_t() override { --*alive; }
    int* alive;
    int key;
    glo::SmartPtr_t<Counted_t> next;
};
using Single_t = Counted_t<glo::RefCounter_t>;
using Shared_t = Counted_t<glo::ThreadSafeRefCounter_t>;

TEST(SmartPtr, HoldsTheNewBeforeItLetsTheOldGo) {
    int alive = 0;
    glo::SmartPtr_t<Single_t> list(new Single_t(alive));
    list->next = new Single_t(alive);
    // Letting the first go deletes it together with `next`, the very pointer being assigned from.
    // The second survives if its count was raised before that.
    list = list->next;  // only the first held the second
    EXPECT_EQ(1, alive);
    // Setting the pointer to its own object would delete it if the old count were dropped first.
    list.Set(list.Get());
    EXPECT_EQ(1, alive);
    list.Set(nullptr);
    EXPECT_EQ(0, alive);
}

TEST(SmartPtr, IsCountedAcrossThreads) {
    int alive = 0;
    {
        const glo::SmartPtr_t<const Shared_t> object(new Shared_t(alive));
        // The lambda and both thread copies hold the object as well, so a lost update of the count
        // shows either as an early deletion or as an object still alive after the block.
        const auto hold = [object] {
            for (int i = 0; i < 1'000'000; ++i) {
                const glo::SmartPtr_t<const Shared_t> again = object;
            }
        };
        std::thread a(hold);
        std::thread b(hold);
        a.join();
        b.join();
        EXPECT_EQ(1, alive);
    }
    EXPECT_EQ(0, alive);
}

// Orders by key and not by address, so two objects with key 1 are equal to the set.
struct ByKey_t {
    bool operator()(const Single_t* a, const Single_t* b) const { return a->key < b->key; }
};

TEST(PointerContainers, OwnWhatTheyHold) {
    int alive = 0;
    {
        glo::PointerSet_t<Single_t, ByKey_t> set;
        glo::AutoPtr<Single_t> one(new Single_t(alive, 1));
        glo::AutoPtr<Single_t> equal(new Single_t(alive, 1));
        EXPECT_TRUE(set.insert(one).second);
        EXPECT_FALSE(set.insert(equal).second);
        // The rejected object was deleted by insert, which leaves the one in the set.
        EXPECT_EQ(1, alive);
        EXPECT_EQ(set.end(), set.erase(set.begin(), one));
        EXPECT_EQ(1, one->key);
        set.insert(one);

        glo::PointerQueue_t<Single_t> queue;
        queue.push(glo::AutoPtr<Single_t>(new Single_t(alive, 2)));
        queue.push(glo::AutoPtr<Single_t>(new Single_t(alive, 3)));
        // The popped pointer is a temporary, so the object with key 2 dies at the end of this
        // statement.
        EXPECT_EQ(2, queue.pop()->key);

        glo::PointerVector_t<glo::RefCounter_t> vector;
        vector.push_back(Single_t(alive, 4));
        // Keys 1, 3 and 4 live: one in the set, one in the queue, and the vector's copy, whose
        // original was a temporary.
        EXPECT_EQ(3, alive);
        glo::AutoPtr<Single_t> owned(new Single_t(alive, 5));
        const Single_t* address = owned.Get();
        vector.push_back(owned);
        EXPECT_FALSE(owned);
        EXPECT_EQ(address, vector.back());
    }
    EXPECT_EQ(0, alive);
}

TEST(Optional, AnUnknownValueComesFirst) {
    const glo::Optional_t<int> unknown;
    const glo::Optional_t<int> known(-5);
    EXPECT_TRUE(unknown.LessThan(known));
    EXPECT_FALSE(known.LessThan(unknown));
    EXPECT_FALSE(unknown.LessThan(unknown));
    EXPECT_TRUE(unknown.Equal(glo::Optional_t<int>()));
    EXPECT_TRUE(unknown.LessThan(-10));
    EXPECT_FALSE(unknown.GreaterThan(-10));
    // Reading an unknown value ends the process, so gtest runs this statement in a child process.
    EXPECT_DEATH((void)unknown.GetValue(), "");

    glo::Optional_t<double> real(0.0);
    real.SetValue(std::nan(""));
    EXPECT_FALSE(real.IsKnown());

    enum Colour_t { Red, Green };  // kept on the heap
    glo::Optional_t<Colour_t> colour(Green);
    glo::Optional_t<Colour_t> copy = colour;
    // The copy has a value of its own: changing it must leave `colour` at Green.
    copy.SetValue(Red);
    EXPECT_EQ(Green, colour.GetValue());
    colour = glo::Optional_t<Colour_t>();
    EXPECT_FALSE(colour.IsKnown());
}

TEST(Optional, ConvertsToAndFromTheStandardOne) {
    glo::Optional_t<std::wstring> ours = std::optional<std::wstring>(L"a");
    ours.GetValue() += L"b";
    std::optional<std::wstring> standard = ours;
    EXPECT_EQ(L"ab", standard.value());
    EXPECT_TRUE(ours == standard);

    ours = std::nullopt;
    EXPECT_TRUE(standard != ours);
    standard = ours;
    EXPECT_FALSE(standard.has_value());
    EXPECT_TRUE(ours == standard && standard == ours && !(standard != ours));

    // With bool a known false is easily mixed up with no value, so both directions are checked.
    const std::optional<bool> no = glo::Optional_t<bool>(false);
    EXPECT_EQ(std::optional(false), no);
    EXPECT_FALSE(glo::Optional_t<bool>(std::optional<bool>()).IsKnown());
}

}  // namespace
