// The preferences and the names of categories.
#include <gmock/gmock.h>

#include "UDB/registry.h"
#include "UDB/waypoints/category_names.h"
#include "base/string.h"

namespace {

class Settings : public testing::Test {
protected:
    // The key bears the name of the running test, so values stored by one test don't reach
    // another.
    const win::RegKey_t mKey{
        win::SettingsKey(),
        base::string::StrToWStr(testing::UnitTest::GetInstance()->current_test_info()->name())};
};

}  // namespace

TEST_F(Settings, RepairWaypointPreferencesThatAreOutOfRange) {
    // The numbers lie at the edges of the ranges: 266 is one past the last built-in symbol and
    // becomes 141, 499 is one before the first custom symbol and becomes 18, while 563, the last
    // custom symbol, stays.
    const struct {
        const wchar_t* name;
        int stored;
        int afterwards;
    } cases[] = {{L"Symbol", 266, 141},
                 {L"Symbol", 563, 563},
                 {L"ViaSymbol", 499, 18},
                 {L"Display", 6, 1},
                 {L"Display", -1, 1},
                 {L"Display", 5, 5},
                 {L"User's Options", 2, 1},
                 {L"User's Options", 0, 0},
                 {L"Waypoint Name Length", 2, 32},
                 {L"Waypoint Name Length", 3, 3}};
    for (const auto& c : cases) {
        win::RegValue_t<int> value(win::RegKey_t(mKey, L"Waypoint"), c.name);
        value.Set(c.stored);
        // Constructing this object does the repair, so the number is stored before it and read
        // afresh after it.
        const udb::Registry_t registry(mKey);
        value.Refresh();
        EXPECT_EQ(value.Get(), c.afterwards) << c.name << " " << c.stored;
    }
}

TEST_F(Settings, ReadTheThresholdOnceAndIgnoreWhatIsNoNumber) {
    // The whole text must be a number with a decimal point. A unit behind it, a space before it, a
    // comma or no text at all gives 0.25.
    const std::pair<const wchar_t*, double> cases[] = {
        {L"0.5", 0.5}, {L"0.5 m/s", 0.25}, {L" 0.5", 0.25}, {L"0,5", 0.25}, {L"", 0.25}};
    for (const auto& [text, threshold] : cases) {
        win::RegValue_t<std::wstring>(mKey, L"MovingSpeedThreshold").Set(text);
        udb::Registry_t registry(mKey);
        EXPECT_EQ(registry.MovingSpeedThreshold(), threshold) << text;
        // "9" would be a valid number, so the unchanged answer shows that the stored text isn't
        // read again.
        registry.mMovingSpeedThreshold.Set(L"9");
        EXPECT_EQ(registry.MovingSpeedThreshold(), threshold) << text;
    }
}

TEST_F(Settings, KeepCategoryNamesThatAreShortEnough) {
    udb::WaypointCategoryNames_t names(mKey);
    names.SetCategoryName(0, std::wstring(16, L'a'));
    // One character too many to be stored, yet this object keeps the name while it lives. The
    // second object below finds the default instead.
    names.SetCategoryName(15, std::wstring(17, L'b'));
    EXPECT_EQ(names.CategoryNames().back().size(), 17u);
    EXPECT_THROW(names.SetCategoryName(16, L"c"), std::out_of_range);
    EXPECT_THROW(names.DefaultValue(16), std::out_of_range);

    const auto nextStart = udb::WaypointCategoryNames_t(mKey).CategoryNames();
    ASSERT_EQ(nextStart.size(), 16u);
    EXPECT_EQ(nextStart.front(), std::wstring(16, L'a'));
    EXPECT_EQ(nextStart.back(), L"Category 16");
    const win::RegKey_t stored(mKey, L"WaypointCategoryNames");
    EXPECT_EQ(win::ConstRegValue_t<std::wstring>(stored, L"Category16").Get(), L"Category 16");
}

TEST_F(Settings, TellListenersOfANewCategoryName) {
    struct : udb::WptCatNamesListener_t {
        // Reads the names during the call, so the new one must be in place before listeners are
        // told.
        void CategoryNamesChanged() override { seen.push_back(names->CategoryNames()[1]); }
        udb::WaypointCategoryNames_t* names;
        std::vector<std::wstring> seen;
    } listener;
    udb::WaypointCategoryNames_t names(mKey);
    listener.names = &names;
    names.AddListener(&listener);
    // Added twice, the listener still hears of a change once, and a single removal ends it.
    names.AddListener(&listener);
    names.SetCategoryName(1, L"Fishing");
    names.RemoveListener(&listener);
    names.SetCategoryName(1, L"Diving");
    EXPECT_THAT(listener.seen, testing::ElementsAre(L"Fishing"));
}
