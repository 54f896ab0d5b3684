/*
 * Exercises the settings tree from the one-call helpers down to the stored file. Tests write
 * through RegistryUtils, stored::Write or value objects, then read the tree back, or bring about
 * the write with Synchronize() or a turn of the main loop and open the same file with a fresh
 * plat::Defaults. A second plat::Defaults on that path plays the other running program. Numbers
 * are stored as little-endian byte blocks, so {7, 0, 0, 0} below is the int 7.
 */
#include "WIN/registry.h"

#include <gtest/gtest.h>

#include <thread>

#include "WIN/files/folders.h"
#include "plat/bundle.h"
#include "plat/defaults.h"
#include "plat/fs.h"
#include "support/no_free_files.h"

namespace {

using namespace win;

const wchar_t* const cPath = L"Software\\Brelko\\Test";

TEST(RegistryStore, IsOneTreeForBothRoots) {
    // Written under root 2 and read under root 1, with the other separator and one more at the
    // end. The character lies beyond 16 bits, so it also shows that no half of it gets lost on the
    // way.
    RegistryUtils::SetRegistryValue(2, cPath, L"a", TXString(L"\U0001F600"));
    TXString text;
    EXPECT_TRUE(RegistryUtils::GetRegistryValue(1, L"Software/Brelko/Test/", L"a", text));
    EXPECT_EQ(L"\U0001F600", text.GetAsWide());
    EXPECT_FALSE(RegistryUtils::PathExists(1, L"Software\\Brelko\\test"));
    EXPECT_FALSE(RegistryUtils::PathExists(1, L"Software\\Brelko\\Test\\a"));  // a value
}

TEST(RegistryStore, TellsKindsApart) {
    const char block[] = {1, 2};
    RegistryUtils::SetRegistryValue(1, cPath, L"block", block, 2);
    RegistryUtils::SetRegistryValue(1, cPath, L"number", 0x01020304u);
    RegistryUtils::SetRegistryValue(1, cPath, L"text", TXString("x"));
    RegistryUtils::SetRegistryValue(1, L"Software\\Brelko\\Test\\key", L"v", TXString("x"));
    // The block, the number and the text count as values; the key is counted apart, and its own
    // entry "v" not at all.
    EXPECT_EQ(3, RegistryUtils::ValueCount(1, cPath));
    EXPECT_EQ(1, RegistryUtils::SubKeyCount(1, cPath));
    TXString name;
    EXPECT_TRUE(RegistryUtils::SubKeyName(1, cPath, 0, name));
    EXPECT_EQ(L"key", name.GetAsWide());
    // The three values have the indexes 0 to 2, so 3 is the first one past the end.
    EXPECT_FALSE(RegistryUtils::ValueName(1, cPath, 3, name));

    int number = 7;
    // Two bytes do not fill an int, so the read fails and the 7 must survive.
    EXPECT_FALSE(RegistryUtils::GetRegistryValue(1, cPath, L"block", number));
    EXPECT_EQ(7, number);
    unsigned char bytes[2] = {};
    // The stored length, 4, comes back although the buffer takes only 2. No byte of 0x01020304 is
    // zero, so even a partial copy would show in bytes[0].
    EXPECT_EQ(4, RegistryUtils::GetRegistryValue(1, cPath, L"number", bytes, 2));
    EXPECT_EQ(0, bytes[0]);
    EXPECT_EQ(0, RegistryUtils::GetRegistryValue(1, cPath, L"text", bytes, 2));
    EXPECT_EQ(-1, RegistryUtils::GetRegistryValue(1, cPath, L"none", bytes, 2));
    EXPECT_TRUE(RegistryUtils::KeyExists(1, cPath, L"key"));

    // This key does exist, as cPath lies below it, yet a path of a single name is refused.
    EXPECT_FALSE(RegistryUtils::RemoveTerminlNodeOfPath(1, L"Software"));
    EXPECT_TRUE(RegistryUtils::RemoveTerminlNodeOfPath(1, cPath));
    EXPECT_FALSE(RegistryUtils::PathExists(1, cPath));
}

TEST(RegistryStore, IsWrittenOnceAfterManyChanges) {
    auto& defaults = plat::Defaults::Standard();
    defaults.Set("Other", 5);
    RegKey_t key(SettingsKey());
    // The last turn has i = 99, an odd number, so true is what must arrive in the file, as the one
    // byte 1.
    for (int i = 0; i < 100; ++i) {
        stored::Write(key, L"X", i % 2 == 1);
    }
    // Read from the file itself: the main loop has not run since the writes, so nothing of the
    // tree may be there yet.
    EXPECT_EQ(std::nullopt, plat::Defaults(defaults.Path()).Get("RegistryRoot"));
    plat::RunLoop::Main().RunNext(std::chrono::minutes(1));
    const plat::Defaults after(defaults.Path());
    const plat::Value root = after.Get("RegistryRoot").value();
    EXPECT_EQ(plat::Value(plat::Value::Data{1}),
              *root.Find("Software")->Find("Brelko")->Find("Settings")->Find("X"));
    // Writing the tree must leave the entries beside it in the same file alone.
    EXPECT_EQ(plat::Value(5), after.Get("Other"));
}

TEST(RegistryStore, KeepsWhatAnotherProgramStoresMeanwhile) {
    RegKey_t key(SettingsKey());
    stored::Write(key, L"shared", 1);
    // Once this is written, "shared" no longer counts as changed here, so the later write has no
    // reason to touch it.
    ASSERT_TRUE(MacRegistryStore().Synchronize());

    const auto pathOf = [](const char* name) {
        return plat::Changes::Path{"RegistryRoot", "Software", "Brelko", "Settings", name};
    };
    plat::Defaults another(plat::Defaults::Standard().Path());
    for (const char* name : {"shared", "theirs", "default"}) {
        another.Change(plat::Changes::Set(pathOf(name), plat::Value::Data{7, 0, 0, 0}));
    }
    // Store() gives an error code, so false means success.
    ASSERT_FALSE(another.Store());

    stored::Write(key, L"ours", 2);
    // The entry is missing in this program's tree, so the constructor writes 3 there as a default.
    // Get() shows that 3, while the file already holds the other program's 7.
    const RegValue_t<int> missingHere(key, L"default", 3);
    EXPECT_EQ(3, missingHere.Get());
    ASSERT_TRUE(MacRegistryStore().Synchronize());
    const plat::Value after = plat::Defaults(another.Path()).Get("RegistryRoot").value();
    // Only "ours" comes from the second write. "shared" keeps the 7 because it was not changed
    // here again, and "default" keeps it because a mere default gives way to a stored value.
    const plat::Value::Dictionary expected = {{"default", plat::Value::Data{7, 0, 0, 0}},
                                              {"ours", plat::Value::Data{2, 0, 0, 0}},
                                              {"shared", plat::Value::Data{7, 0, 0, 0}},
                                              {"theirs", plat::Value::Data{7, 0, 0, 0}}};
    EXPECT_EQ(plat::Value(expected), *after.Find("Software")->Find("Brelko")->Find("Settings"));
}

TEST(RegistryStore, ReloadsWhatAnotherProgramHasStored) {
    RegKey_t key(SettingsKey(), L"Device");
    stored::Write(key, L"gone", 1);
    ASSERT_TRUE(MacRegistryStore().Synchronize());
    const auto in = [](const plat::Changes::Path& names) {
        plat::Changes::Path path = {"RegistryRoot", "Software", "Brelko", "Settings"};
        path.insert(path.end(), names.begin(), names.end());
        return path;
    };
    plat::Defaults another(plat::Defaults::Standard().Path());
    another.Change(plat::Changes::Remove(in({"Device", "gone"})));
    another.Change(plat::Changes::Set(in({"Device", "theirs"}), plat::Value::Data{7, 0, 0, 0}));
    another.Change(plat::Changes::Set(in({"Elsewhere"}), plat::Value::Data{7, 0, 0, 0}));
    ASSERT_FALSE(another.Store());

    // This change exists in memory only. Reloading must lay it over what the file holds, or it
    // would be lost.
    stored::Write(key, L"ours", 2);  // not stored yet
    key.Reload();
    EXPECT_FALSE(key.ValueExists(L"gone"));
    EXPECT_TRUE(key.ValueExists(L"theirs"));
    EXPECT_TRUE(key.ValueExists(L"ours"));
    // This entry lies beside the reloaded key, not below it, so it stays unseen.
    EXPECT_FALSE(SettingsKey().ValueExists(L"Elsewhere"));
    // A key that is neither in the tree nor in the file can be reloaded too, and is simply empty
    // afterwards.
    RegKey_t(SettingsKey(), L"Unknown").Reload();
    EXPECT_EQ(0, RegKey_t(SettingsKey(), L"Unknown").ValueCount());
}

// An exception makes the log, which asks for a setting. All of that needs descriptors.
TEST(RegistryStore, LosesNothingWhileNoFileCanBeOpened) {
    if (!gcCanLackFiles) {
        GTEST_SKIP();
    }
    const std::string path = plat::fs::Folder(plat::fs::Place::Configuration) + "/" +
                             plat::Bundle::Main().Identifier() + ".plist";
    // Stored before the store is first made. If a failed load were taken for an empty tree, this
    // entry would be missing at the end.
    plat::Defaults(path).Set("RegistryRoot", plat::Value::Dictionary{{"Stored", 5}});
    {
        const NoFreeFiles_t shortage;
        EXPECT_EQ(L"Reg name: 'x'; ", RegException_t(__FILE__, __LINE__, L"x").Reason());
        // This needs a process in which nothing has made the store yet, as the exception comes
        // from making it. The call after the shortage then has to make it anew.
        EXPECT_THROW(MacRegistryStore(), std::system_error);
    }
    MacRegistryStore();
    {
        const NoFreeFiles_t shortage;
        RegistryUtils::SetRegistryValue(1, cPath, L"first", 1u);
    }
    // The write that this one schedules must also carry "first", which was set while no file could
    // be opened.
    RegistryUtils::SetRegistryValue(1, cPath, L"second", 2u);
    plat::RunLoop::Main().RunNext(std::chrono::minutes(1));
    const plat::Value root = plat::Defaults(path).Get("RegistryRoot").value();
    EXPECT_TRUE(root.Find("Stored"));
    const plat::Value* key = root.Find("Software")->Find("Brelko")->Find("Test");
    EXPECT_TRUE(key->Find("first") && key->Find("second"));
}

TEST(RegistryStore, TriesAgainWhenItCouldNotWrite) {
    const std::string& path = plat::Defaults::Standard().Path();
    // Creating a folder below the file's own path turns that path into a folder, so the file
    // cannot be written there.
    ASSERT_FALSE(plat::fs::CreateFolders(path + "/in the way"));
    RegKey_t key(SettingsKey());
    stored::Write(key, L"X", true);
    MacRegistryStore().Synchronize();
    ASSERT_FALSE(plat::fs::RemoveAll(path));
    // Nothing was changed since the failed attempt, so the file can only appear if that attempt
    // kept its changes for the next one.
    MacRegistryStore().Synchronize();
    EXPECT_TRUE(plat::Defaults(path).Get("RegistryRoot"));
}

TEST(RegistryStore, KeepsToTheFileOfTheProgramsIdentifier) {
    const std::wstring before = MainBundleIdentifier();
    MainBundleIdentifier(L"com.example.other");
    MacRegistryStore_t store;
    // Only the change is told; the tree in memory stays as it is. That is enough for the file,
    // since changes are what gets written.
    store.HasSet({"RegistryRoot", "X"}, 5, true);
    ASSERT_TRUE(store.Synchronize());
    EXPECT_TRUE(plat::fs::Exists(plat::fs::Folder(plat::fs::Place::Configuration) +
                                 "/com.example.other.plist"));
    // A new store loads the file of the identifier that is set at this moment, so it finds the X.
    EXPECT_TRUE(MacRegistryStore_t().Root().contains("X"));
    // The identifier holds for the whole process, so it has to be put back for whatever runs next.
    MainBundleIdentifier(before);
    EXPECT_FALSE(MacRegistryStore_t().Root().contains("X"));
}

TEST(RegistryStore, ServesManyThreads) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([i] {
            // Threads 0 and 2 share the key "Test0", 1 and 3 share "Test1". So each key is written
            // and removed by two threads at once, and a removal may find it already gone; its
            // result is therefore not checked.
            const std::wstring path = cPath + std::to_wstring(i % 2);
            for (unsigned int n = 0; n < 500; ++n) {
                RegistryUtils::SetRegistryValue(1, path.c_str(), L"n", n);
                RegistryUtils::RemoveTerminlNodeOfPath(1, path.c_str());
            }
        });
    }
    for (auto& thread : threads) {
        thread.join();
    }
}

TEST(RegValue, WritesItsDefaultAndLetsAStoredValueWin) {
    const RegKey_t key(SettingsKey(), L"Values");
    const RegValue_t<bool> first(key, L"X", true);
    // The entry exists by now, so the default false is not written and the stored true wins.
    const RegValue_t<bool> second(key, L"X", false);
    EXPECT_TRUE(first.Get());
    EXPECT_TRUE(second.Get());
}

TEST(RegValue, ReplacesWhatItCannotRead) {
    RegKey_t key(SettingsKey(), L"Values");
    stored::Write(key, L"text", std::wstring(L"x"));
    // A short has two bytes where an int needs four, so it counts as unreadable, just like the
    // text.
    stored::Write(key, L"narrow", short{1});
    EXPECT_EQ(3, RegValue_t<int>(key, L"text", 3).Get());
    EXPECT_EQ(3, RegValue_t<int>(key, L"narrow", 3).Get());
    // Reads without a default, which proves that the 3 was stored and not merely returned.
    EXPECT_EQ(3, ConstRegValue_t<int>(key, L"narrow").Get());

    stored::Write(key, L"text", std::wstring(L"x"));
    // Without a default there is nothing to replace the text with, so the constructor throws. The
    // read-only kind just reports that it has no value.
    EXPECT_THROW(RegValue_t<int>(key, L"text"), RegError_t);
    EXPECT_FALSE(ConstRegValue_t<int>(key, L"text").HasValue());
}

TEST(RegValue, NeverForgetsByRefreshing) {
    RegKey_t key(SettingsKey(), L"Values");
    RegValue_t<double> value(key, L"d");
    EXPECT_THROW(value.Get(), RegException_t);
    value.Set(1.5);
    key.Delete(L"d");
    // The entry is gone from the tree, but refreshing keeps the last known value instead of
    // dropping it.
    value.Refresh();
    EXPECT_EQ(1.5, value.Get());
    // There is no default here, so going back to it leaves no value at all.
    value.SetToDefault();
    EXPECT_FALSE(value.HasValue());
    value.Set(std::nan(""));
    EXPECT_FALSE(key.ValueExists(L"d"));
}

TEST(Registry, MendsImpossibleSwitches) {
    RegKey_t key(SettingsKey(), L"Switches");
    // A switch is one byte, 0 or 1, so 2 is impossible. Making the Registry_t mends it: this one
    // becomes true and is stored so, while "ShowDebug" below is removed.
    stored::Write(key, L"UseLocalTime", static_cast<unsigned char>(2));
    stored::Write(key, L"ShowDebug", static_cast<unsigned char>(2));
    stored::Write(key, L"ShowUsbDebug", std::wstring(L"YES"));
    const Registry_t registry(key);
    EXPECT_TRUE(registry.mUseLocalTime.Get());
    EXPECT_EQ(true, ConstRegValue_t<bool>(key, L"UseLocalTime").Get());
    EXPECT_FALSE(key.ValueExists(L"ShowDebug"));
    EXPECT_FALSE(registry.mShowUsbDebug.HasValue());
}

TEST(RegKey, JoinsNames) {
    EXPECT_EQ(L"Software\\Brelko\\Settings", SettingsKey().Path());
    EXPECT_EQ(L"HKEY_LOCAL_MACHINE\\Software\\Brelko", BrelkoLocalMachineKey().Path());
    // An empty name adds nothing, not even a separator.
    EXPECT_EQ(L"Software\\Brelko", RegKey_t(BrelkoCurrentUserKey(), std::wstring()).Path());
    EXPECT_THROW(RegKey_t(RegKey_t(SettingsKey(), L"Nowhere"), 0u), RegException_t);
}

TEST(MachineSettings, AnswerWhereTheUserHasSetNothing) {
    const std::string folder = std::string(std::getenv("HOME")) + "/machine";
    // The variable lists folders separated by colons. The first one does not exist, so the search
    // has to go on to the second.
    setenv("XDG_CONFIG_DIRS", ("/nowhere:" + folder).c_str(), 1);
    plat::fs::CreateFolders(folder);
    // The lines hold one trap each: a comment with another port, an empty line, a carriage return
    // at the end, a tab before the name, and a value with "=" in it, which must be split at the
    // first one only. 65536 is one more than an unsigned short can hold.
    plat::fs::WriteFile(folder + "/brelko.conf",
                        "# UpdateServerPort = 1\n\nUpdateServerPort = 8443\r\n"
                        "\tUpdateUrlPath=a = b \nWide = 65536\nSwitch = 1\nHost = h\n");
    RegKey_t key = BrelkoLocalMachineKey();
    stored::Write(key, L"Host", std::wstring(L"own"));

    EXPECT_TRUE(BrelkoLocalMachineKeyExists());
    EXPECT_EQ(8443, ConstRegValue_t<unsigned short>(key, L"UpdateServerPort").Get());
    EXPECT_EQ(L"a = b", ConstRegValue_t<std::wstring>(key, L"UpdateUrlPath").Get());
    EXPECT_TRUE(ConstRegValue_t<bool>(key, L"Switch").Get());
    // The file says "h", but an entry in the tree goes before it.
    EXPECT_EQ(L"own", ConstRegValue_t<std::wstring>(key, L"Host").Get());
    EXPECT_FALSE(ConstRegValue_t<unsigned short>(key, L"Wide").HasValue());
    // The file answers for the key of the local machine only, not for the user's settings.
    EXPECT_FALSE(ConstRegValue_t<bool>(SettingsKey(), L"Switch").HasValue());
}

}  // namespace
