/*
 * Tests the manager against the real registry store, with raw values written below the keys
 * "Settings" and "Data" to play older or damaged settings. The fixture empties both keys before a
 * test. A test then makes one manager after another to see what outlasts a restart. The fixture is
 * a listener too: once a test has added it, it writes what it hears into one line of text, so that
 * the order of events can be compared.
 */
#include "PRO/profile_manager.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <tuple>

#include "UDB/routes/avoidances.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/except.h"
#include "base/string.h"
#include "plat/defaults.h"

namespace pro {
namespace {

using base::except::OutOfRange_t;
using Activity_t = ProfileVehicleType_t;
using Calc_t = Preferences_t::CalcType_t;
using Vehicle_t = Preferences_t::VehicleType_t;

// The north-east corner comes first: 400 is the northern latitude and 200 the southern one.
const geo::Box_t cBox({400, 300}, {200, 100});

// Each new manager is a start of the program, over the settings that the last one left.
class ProfileManagerTest : public testing::Test, protected ProfileListener_t {
protected:
    ProfileManagerTest() {
        win::RegKey_t root = win::BrelkoCurrentUserKey();
        root.DeleteSubKey(L"Settings");
        root.DeleteSubKey(L"Data");
    }

    static win::RegKey_t Key(const std::wstring& path) {
        return {win::BrelkoCurrentUserKey(), path};
    }

    // The type of the value decides how it is stored, so callers spell out std::uint8_t or
    // std::wstring where the width or kind matters.
    template <typename Type>
    static void Store(const std::wstring& path, const std::wstring& name, const Type& value) {
        win::RegKey_t key = Key(path);
        win::stored::Write(key, name, value);
    }

    // The file has to exist, because ChangeProfileImage() does nothing for a missing one. An
    // earlier file of that name is overwritten.
    static std::wstring Image(const std::string& name) {
        const std::filesystem::path path = std::filesystem::path(getenv("HOME")) / name;
        std::ofstream(path) << name;
        return path.wstring();
    }

    // Empties the record as it reads it, so a call gives only what was heard since the last one.
    std::string Heard() { return std::exchange(mHeard, {}); }
    void CurrentProfileChanged() override { mHeard += "current "; }
    void ProfileAdded(int id) override { mHeard += "+" + std::to_string(id) + " "; }
    void ProfileRemoved(int id) override { mHeard += "-" + std::to_string(id) + " "; }
    void AreaAvoidancesShown(int) override { mHeard += "shown "; }
    void AreaAvoidancesHidden(int) override { mHeard += "hidden "; }

    std::string mHeard;
};

TEST_F(ProfileManagerTest, StoresEachValueWithItsNameAndWidth) {
    ProfileManager_t manager;
    manager.Preferences(5).Weight(7500);
    // Not a number is no weight: the 7500 set before must still be there at the end.
    manager.Preferences(5).Weight(std::nan(""));
    manager.Preferences(5).HazmatType(Preferences_t::HazmatType_t::Last);

    const win::RegKey_t routing = Key(L"Settings/Profiles/5/Routing");
    // One for each of the six values of Profile_t, including those that nobody has set: loading a
    // profile writes them.
    EXPECT_EQ(6, Key(L"Settings/Profiles/5").ValueCount());
    EXPECT_EQ(31, routing.ValueCount());
    EXPECT_EQ(6, win::ConstRegValue_t<std::uint8_t>(routing, L"VehicleType").Get());
    EXPECT_EQ(7500, win::ConstRegValue_t<double>(routing, L"WeightTons").Get());
    EXPECT_EQ(9, win::ConstRegValue_t<int>(routing, L"HazardType").Get());
    // Read as 64 bits, so that the comparison is exact to the last bit.
    EXPECT_EQ(0x405bf0a3d70a3d71u,
              win::ConstRegValue_t<std::uint64_t>(routing, L"CustomSpeed1").Get());
    EXPECT_EQ(0, win::ConstRegValue_t<int>(Key(L"Settings/Profiles/CurrentProfile"), L"").Get());
    EXPECT_EQ(7500, manager.Preferences(5).Weight());

    // A reset leaves the vehicle's dimensions and load alone, so the next manager still reads
    // 7500.
    manager.ResetProfile(5);
    EXPECT_EQ(7500, ProfileManager_t().Preferences(5).Weight());
}

TEST_F(ProfileManagerTest, StoresEachAvoidanceByItself) {
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        SCOPED_TRACE(avoidance.name);
        // A key for each avoidance, so that none sees what another has stored.
        const win::RegKey_t key = Key(L"Settings/" + base::string::StrToWStr(avoidance.name));
        RegistryRoutePreferences_t changed(key, Activity_t::Direct);
        DirectRoutePreferences_t expected;
        (changed.*avoidance.set)(true);
        (expected.*avoidance.set)(true);
        // A second object reads the key anew. Comparing the whole shows that the one avoidance was
        // stored and that no other changed with it.
        EXPECT_TRUE(expected.Equals(RegistryRoutePreferences_t(key, Activity_t::Direct)));
    }
}

TEST_F(ProfileManagerTest, RepairsDamagedValuesAtTheStart) {
    // A flag is stored as 0 or 1; a 7 must give the default, which is false.
    Store(L"Settings/Profiles/4", L"IsHidden", std::uint8_t{7});
    Store(L"Settings/Profiles/4", L"TransportationMethod", 15);
    Store(L"Settings/Profiles/4/Routing", L"AvoidFerries", std::uint8_t{2});
    Store(L"Settings/Profiles/4/Routing", L"CalcType", 3);
    Store(L"Settings/Profiles/4/Routing", L"VehicleType", std::uint8_t{19});
    Store(L"Settings/Profiles/4/Routing", L"ElevationType", 5);
    Store(L"Settings/Profiles/4/Routing", L"CustomSpeed2", std::nan(""));
    // A whole number where a floating-point one belongs. In the next line a key stands where the
    // value should be, and further down a text stands in place of a number.
    Store(L"Settings/Profiles/4/Routing", L"Height", 1);
    Store(L"Settings/Profiles/4/Routing/Width", L"key", 1);
    Store(L"Settings/Profiles/4/Routing", L"RoadsPref", std::wstring(L"many"));
    Store(L"Settings/Routing", L"CalcType", -1);

    ProfileManager_t manager;
    BicycleRoutePreferences_t expected;
    expected.ElevationType(Preferences_t::ElevationType_t::MinimizeAscent);
    EXPECT_TRUE(expected.Equals(manager.Preferences(4)));
    EXPECT_FALSE(manager.Profile(4).IsHidden());
    EXPECT_EQ(Activity_t::Bicycling, manager.Profile(4).Activity());
    EXPECT_FALSE(manager.Preferences(0).UseAutoroute());  // no profile, so nothing switches it on
}

// Values are put in four places where the manager needs keys: a profile, the current id, the route
// preferences and the parent of the user's own profiles. ClaimKey() has to remove them, or the
// changes made by the first manager would be lost to the second.
TEST_F(ProfileManagerTest, KeepsChangesWhereAValueStoodInPlaceOfAKey) {
    Store(L"Settings/Profiles", L"3", 1);
    Store(L"Settings/Profiles", L"CurrentProfile", 1);
    Store(L"Settings/Profiles/4", L"Routing", 1);
    Store(L"Data", L"Profiles", 1);
    {
        ProfileManager_t manager;
        manager.HideProfile(3);
        manager.Preferences(4).AvoidTollRoads(true);
        // The new profile gets an id of its own below "Data", so finding it again by the current
        // id tests two of the four places at once.
        manager.CurrentProfile(manager.CreateProfile(L"Dog", L"dog", Activity_t::Walking));
    }
    ProfileManager_t manager;
    EXPECT_TRUE(manager.Profile(3).IsHidden());
    EXPECT_TRUE(manager.Preferences(4).AvoidTollRoads());
    EXPECT_EQ(L"Dog", manager.Profile(manager.CurrentProfile()).Name());
}

TEST_F(ProfileManagerTest, ResetsAtTheStartWhatAnActivityFixes) {
    {
        ProfileManager_t manager;
        manager.Preferences(1).VehicleType(Vehicle_t{8});
        // Walking fixes the way a route is calculated and cycling does not, so of these two
        // settings only the one for profile 4 outlasts the start.
        manager.Preferences(3).CalcType(Calc_t::FasterTime);
        manager.Preferences(4).CalcType(Calc_t::CurvyRoads);
        // Profile 6 is the direct one. It gets the settings of another activity and a speed
        // besides, and has to come out as if it were new.
        ProfileManager_t::MigratePreferences(AtvRoutePreferences_t(), manager.Preferences(6));
        manager.Preferences(6).CustomSpeed(Preferences_t::CustomSpeedCat_t::Last, 1);
        manager.RenameProfile(2, L"Mine");
        // Any id is accepted and stored. Only the next start finds that 42 names no profile, and
        // puts 0 in its place.
        manager.CurrentProfile(42);
    }
    ProfileManager_t manager;
    EXPECT_EQ(Vehicle_t::Automobile, manager.Preferences(1).VehicleType());
    EXPECT_EQ(Calc_t::ShorterDistance, manager.Preferences(3).CalcType());
    EXPECT_EQ(Calc_t::CurvyRoads, manager.Preferences(4).CalcType());
    EXPECT_TRUE(DirectRoutePreferences_t().Equals(manager.Preferences(6)));
    EXPECT_EQ(L"Motorcycling", manager.Profile(2).Name());
    EXPECT_EQ(0, manager.CurrentProfile());
}

TEST_F(ProfileManagerTest, MovesOldProfilesAndLeavesForeignKeysAlone) {
    Store(L"Settings/Profiles/20", L"ProfileName", std::wstring(L"Old"));
    Store(L"Settings/Profiles/20", L"TransportationMethod", 4);
    Store(L"Settings/Profiles/20", L"ShowAreaAvoidances", true);
    Store(L"Settings/Profiles/20/Routing", L"RoadsPref", -2);
    Store(L"Settings/Profiles/20/Routing", L"Height", 3.8);
    Store(L"Settings/Profiles/20/Routing/AreaAvoidances/Bog", L"North", 400);
    // Each name fails in its own way: "020" and "+20" are not how 20 is written, "20x" and "Other"
    // are no numbers, "-20" and "15" lie below 16, and 2147483648 does not fit an int.
    const std::wstring foreign[] = {L"020", L"+20", L"20x", L"-20", L"15", L"2147483648", L"Other"};
    for (const std::wstring& name : foreign) {
        // A value is stored below each, so that it is the name that keeps them out and not an
        // empty key.
        Store(L"Settings/Profiles/" + name, L"ProfileName", name);
        Store(L"Data/Profiles/" + name, L"ProfileName", name);
    }

    ProfileManager_t manager;
    // The fourteen built-in profiles and number 20.
    EXPECT_EQ(15u, manager.Profiles().size());
    EXPECT_EQ(L"Old", manager.Profile(20).Name());
    EXPECT_TRUE(manager.Preferences(20).AvoidStateHighways());
    EXPECT_FALSE(manager.Preferences(20).AvoidUnpavedRoads());
    EXPECT_EQ(3.8, manager.Preferences(20).Height());
    EXPECT_EQ(400, manager.AreaAvoidancesForProfile(20).at(L"Bog").NE().Lat());
    EXPECT_TRUE(manager.Profile(20).ShowsAreaAvoidances());
    EXPECT_FALSE(Key(L"Settings/Profiles").SubKeyExists(L"20"));
    for (const std::wstring& name : foreign) {
        // Still the one value stored above. Had the key been loaded as a profile, it would hold
        // six.
        EXPECT_EQ(1, Key(L"Settings/Profiles/" + name).ValueCount());
        EXPECT_EQ(1, Key(L"Data/Profiles/" + name).ValueCount());
    }
    // The largest id is 20, so the count for new profiles starts at 1000.
    EXPECT_EQ(1000, manager.CreateProfile(L"", L"", Activity_t::Rv));

    // The value makes the key count as a profile. With the largest int in use there is no next id
    // to give.
    Store(L"Data/Profiles/2147483647", L"IsHidden", false);
    EXPECT_THROW(ProfileManager_t().CreateProfile(L"", L"", Activity_t::Rv), OutOfRange_t);
}

TEST_F(ProfileManagerTest, TakesNoNumberThatAnotherProgramHasTaken) {
    ProfileManager_t manager;
    // Brings the manager's keys to the disk before the other program, played by a second
    // plat::Defaults, opens the same settings and takes number 1000.
    ASSERT_TRUE(win::MacRegistryStore().Synchronize());
    plat::Defaults another(plat::Defaults::Standard().Path());
    const auto nameOf = [](const char* id) {
        return plat::Changes::Path{"RegistryRoot", "Software", "Brelko",     "Data",
                                   "Profiles",     id,         "ProfileName"};
    };
    another.Change(plat::Changes::Set(nameOf("1000"), "theirs"));
    // False means success here: the value "theirs" is found in the settings below.
    ASSERT_FALSE(another.Store());

    // The manager has not loaded the foreign 1000 and starts counting there, but the key is taken,
    // so it gets 1001.
    EXPECT_EQ(1001, manager.CreateProfile(L"ours", L"dog", Activity_t::Walking));
    ASSERT_TRUE(win::MacRegistryStore().Synchronize());
    // Opened afresh, to see what is really stored: both entries must be there, neither having
    // replaced the other.
    plat::Value stored = plat::Defaults(another.Path()).Get("RegistryRoot").value();
    const plat::Value& profiles =
        *stored.Find("Software")->Find("Brelko")->Find("Data")->Find("Profiles");
    EXPECT_EQ(plat::Value("theirs"), *profiles.Find("1000")->Find("ProfileName"));
    EXPECT_EQ(plat::Value("ours"), *profiles.Find("1001")->Find("ProfileName"));
}

TEST_F(ProfileManagerTest, AlwaysFindsAProfileToBeCurrent) {
    ProfileManager_t manager;
    manager.AddListener(this);
    manager.CurrentProfile(3);
    manager.HideProfile(1);
    manager.HideProfile(2);
    manager.HideProfile(3);
    // Hiding 1 and 2 does not touch the current profile 3. Hiding 3 moves on before the removal is
    // told, so "current" stands before "-3". Next in the sort order after 1, 2 and 3 comes Hiking,
    // which is 7.
    EXPECT_EQ("current -1 -2 current -3 ", Heard());
    EXPECT_EQ(7, manager.CurrentProfile());

    const int own = manager.CreateProfile(L"Dog", L"dog", Activity_t::Walking);
    // With the built-in ones hidden only the new profile is left, and it becomes current without
    // being asked for.
    for (const int id : manager.ProfileSortOrder()) {
        manager.HideProfile(id);
    }
    EXPECT_EQ(own, manager.CurrentProfile());
    // Drops what was heard so far, so that the next check sees the removal alone.
    Heard();
    manager.RemoveProfile(own);
    // Nothing else is visible, so profile 1 is shown again, made current, and only then is 1000
    // reported as removed.
    EXPECT_EQ("+1 current -1000 ", Heard());
    EXPECT_THROW(manager.RemoveProfile(own), OutOfRange_t);

    // Now all are hidden and 1 remains current. The next start shows it again, which is why a new
    // manager finds it.
    manager.HideProfile(1);
    EXPECT_EQ(-1, manager.GetFirstValidProfile());
    EXPECT_EQ(1, ProfileManager_t().GetFirstValidProfile());
}

// Both listeners remove both. Whichever is called first, the other must not be called any more
// although the same event is still being told, so one call is counted.
TEST_F(ProfileManagerTest, CallsNoListenerThatWasRemovedMeanwhile) {
    struct Jealous_t : ProfileListener_t {
        void CurrentProfileChanged() override { action(); }
        std::function<void()> action;
    } listeners[2];
    ProfileManager_t manager;
    int calls = 0;
    for (Jealous_t& listener : listeners) {
        listener.action = [&] {
            ++calls;
            manager.RemoveListener(&listeners[0]);
            manager.RemoveListener(&listeners[1]);
        };
        manager.AddListener(&listener);
    }
    manager.CurrentProfile(1);
    EXPECT_EQ(1, calls);
}

TEST_F(ProfileManagerTest, KeepsAreasWhateverTheirNames) {
    // An area with only two of its sides, one of them invalid. The sides that are missing or
    // invalid are expected to read as 0, so a box from 5 to 0 remains.
    Store(L"Settings/Profiles/2/Routing/AreaAvoidances/Bare", L"North", 5);
    Store(L"Settings/Profiles/2/Routing/AreaAvoidances/Bare", L"South", 0x7fffffff);
    {
        ProfileManager_t manager;
        const int id = manager.CreateProfile(L"Dog", L"dog", Activity_t::Walking);
        EXPECT_EQ(L"A-B", manager.AddAreaAvoidance(id, L"A/B", cBox));
        // The three names are the same once cleaned, so the second and third get numbers.
        EXPECT_EQ(L"A-B 1", manager.AddAreaAvoidance(id, L"A\\B", cBox));
        EXPECT_EQ(L"A-B 2", manager.AddAreaAvoidance(id, L"A-B", cBox));
        EXPECT_THROW(manager.AddAreaAvoidance(id, L"", cBox), OutOfRange_t);
        EXPECT_THROW(manager.DeleteAreaAvoidance(id, L""), OutOfRange_t);
        // Becomes "-", which names no area here. Deleting what is not there is not an error.
        manager.DeleteAreaAvoidance(id, L"/");
        manager.DeleteAreaAvoidance(id, L"A/B 1");
        manager.AddListener(this);
        manager.HideAreaAvoidances(id);
        manager.ShowAreaAvoidances(id);
        EXPECT_EQ("hidden shown ", Heard());
    }
    ProfileManager_t manager;
    // "A-B" and "A-B 2" are left of the new profile's areas, and "Bare" of profile 2 makes three.
    EXPECT_EQ(3u, manager.AreaAvoidancesCount());
    EXPECT_TRUE(manager.Profile(1000).ShowsAreaAvoidances());
    EXPECT_TRUE(manager.AreaAvoidancesForProfile(1000).at(L"A-B 2").Equals(cBox));
    EXPECT_TRUE(manager.Preferences(2).AvoidAreaBoundingBoxes().at(0).Equals({{5, 0}, {0, 0}}));
}

TEST_F(ProfileManagerTest, DeletesOnlyItsOwnUnsharedImages) {
    const std::wstring precious = Image("precious.png");
    // The profile claims a custom image that lies outside the images folder. It must not be
    // deleted when the image changes.
    Store(L"Data/Profiles/1000", L"IsCustom", true);
    Store(L"Data/Profiles/1000", L"ImageName", precious);
    ProfileManager_t manager;
    const auto change = [&](const std::wstring& path) {
        manager.ChangeProfileImage(1000, path);
        return manager.Profile(1000).ImageName();
    };

    const std::wstring first = change(Image("dog.png"));
    EXPECT_EQ(ActivityImagesFilePath() + L"dog.png", first);
    EXPECT_TRUE(win::FileExists(precious));
    // A missing source leaves the profile with the image it had.
    EXPECT_EQ(first, change(precious + L".missing"));

    // With the old file gone its name is free again, so the new copy takes it. Old and new path
    // are then equal, and deleting the old one would delete the new image.
    win::RemoveFile(first);
    EXPECT_EQ(first, change(Image("dog.png")));
    EXPECT_TRUE(win::FileExists(first));

    // This time "dog.png" is still there, so the copy gets another name and the old file is
    // removed.
    const std::wstring second = change(Image("dog.png"));
    EXPECT_NE(first, second);
    EXPECT_FALSE(win::FileExists(first));

    // Another profile names the same file, so it has to outlast the next change.
    manager.CreateProfile(L"Twin", second, Activity_t::Walking);
    change(Image("cat.png"));
    EXPECT_TRUE(win::FileExists(second));

    // Built-in profiles keep the neutral name of their activity, even when the file exists.
    manager.ChangeProfileImage(7, precious);
    EXPECT_EQ(L"Hiking", manager.Profile(7).ImageName());
}

TEST_F(ProfileManagerTest, SplitsOffPreferencesOfAnotherActivity) {
    ProfileManager_t manager;
    manager.Preferences(4).VehicleType(Vehicle_t::Motorcycle);
    // A second profile with the same foreign vehicle, so that the two copies need different names.
    manager.Preferences(9).VehicleType(Vehicle_t::Motorcycle);
    manager.Preferences(9).AvoidTollRoads(true);
    // The eight values are all different, so that one copied into the wrong place would show.
    manager.Preferences(4).Height(3);
    manager.Preferences(4).Length(4);
    manager.Preferences(4).Width(5);
    manager.Preferences(4).Weight(6);
    manager.Preferences(4).WeightPerAxle(7);
    manager.Preferences(4).NumberOfTrailers(8);
    manager.Preferences(4).HazmatType(Preferences_t::HazmatType_t{9});
    manager.Preferences(4).TruckType(Preferences_t::TruckType_t{10});
    manager.AddAreaAvoidance(4, L"Bog", cBox);
    manager.MigrateCustomPreferencesOfProfiles();

    // Profiles are visited by rising id, so 1000 comes from profile 4 and 1001 from profile 9.
    EXPECT_EQ(L"Custom Motorcycling", manager.Profile(1000).Name());
    EXPECT_EQ(L"Custom Motorcycling 1", manager.Profile(1001).Name());
    EXPECT_TRUE(manager.Preferences(1001).AvoidTollRoads());
    const Preferences_t& lorry = manager.Preferences(1000);
    EXPECT_EQ(
        std::tuple(3, 4, 5, 6, 7, 8, 9, 10),
        std::tuple(lorry.Height(), lorry.Length(), lorry.Width(), lorry.Weight(),
                   lorry.WeightPerAxle(), lorry.NumberOfTrailers(),
                   static_cast<int>(lorry.HazmatType()), static_cast<int>(lorry.TruckType())));
    EXPECT_TRUE(manager.AreaAvoidancesForProfile(1000).at(L"Bog").Equals(cBox));
    // Profile 9 had no dimensions or areas of its own, which a reset would have left, and so
    // equals the defaults entirely.
    EXPECT_TRUE(TourBicycleRoutePreferences_t().Equals(manager.Preferences(9)));
}

}  // namespace
}  // namespace pro
