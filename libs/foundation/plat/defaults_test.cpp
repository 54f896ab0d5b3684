/*
 * Checks property lists, the conversions of values, and settings that several owners change in one
 * file. The Defaults tests make two or more objects for the same path, which then know of each
 * other only through that file, as separate processes would. A further object made at the end
 * reads what was really stored. Error codes are false on success, so EXPECT_FALSE around a Set or
 * Store means that it worked.
 */
#include "plat/defaults.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <limits>
#include <thread>

#include "plat/fs.h"
#include "plat/process_lock.h"
#include "plat/property_list.h"

namespace {

using plat::Changes;
using plat::Value;

std::string SettingsPath() {
    return plat::fs::Folder(plat::fs::Place::Configuration) + "/below/settings.plist";
}

TEST(PropertyList, KeepsEveryKindOfValue) {
    // The text holds what XML treats specially: markup characters, spaces at the ends, and a
    // carriage return, which a parser turns into a line feed unless it is written as a character
    // reference. The last four bytes are one character beyond U+FFFF.
    const Value value = Value::Dictionary{
        {"list", Value::Array{true, 5, -0.1, Value::Date{1551967509}, Value::Dictionary{}}},
        {"bytes", Value::Data{0, 255, 7}},
        {"none", Value::Data{}},
        {"text", " <&> \r\n\t\xF0\x9F\x98\x80"},
    };
    EXPECT_EQ(value, plat::ReadPropertyList(plat::WritePropertyList(value)));
}

TEST(PropertyList, LeavesOutWhatXmlCannotHold) {
    // A control character, a byte that UTF-8 never uses, and U+FFFF, which XML excludes. The
    // literal is in pieces because a hex escape takes in all hex digits that follow: "\x01b" would
    // be one escape.
    const std::string xml =
        plat::WritePropertyList(std::string("a\x01"
                                            "b\xFF"
                                            "c\xEF\xBF\xBF"
                                            "d"));
    EXPECT_EQ(Value("abcd"), plat::ReadPropertyList(xml));
}

TEST(PropertyList, ReadsAgainWhatIsNestedTooDeeply) {
    Value nested = 1;
    for (int i = 0; i < 300; ++i) {
        nested = Value::Dictionary{{"below", nested}, {"beside", i}};
    }
    const auto read = plat::ReadPropertyList(plat::WritePropertyList(nested));
    ASSERT_TRUE(read);
    // The last turn, i = 299, made the outermost dictionary, so the one just below it holds 298.
    EXPECT_EQ(Value(298), *read->Find("below")->Find("beside"));
}

TEST(PropertyList, ReadsNumbersAsOthersWriteThem) {
    // The second number is 2^64 - 1, too large for a signed 64-bit integer. It is expected as the
    // nearest double, which is 2^64.
    const struct {
        const char* xml;
        Value value;
    } cases[] = {
        {"<integer>+5</integer>", 5},
        {"<integer>18446744073709551615</integer>", 18446744073709551616.0},
        {"<real>+infinity</real>", std::numeric_limits<double>::infinity()},
    };
    for (const auto& [xml, value] : cases) {
        EXPECT_EQ(value, plat::ReadPropertyList("<plist>" + std::string(xml) + "</plist>")) << xml;
    }
}

TEST(PropertyList, RefusesWhatIsNone) {
    // Neither of the two large texts is ever closed. One is long and the other 5000 levels deep,
    // and both must be refused without using up the stack.
    const std::string deep = "<plist>" + std::string(200000, ' ');
    std::string nested = "<plist>";
    for (int i = 0; i < 5000; ++i) {
        nested += "<array>";
    }
    for (const std::string& text :
         {std::string(), std::string("<plist>"), std::string("<other/>"), std::string("<plist/>"),
          std::string("<plist><dict><key>a</key></dict></plist>"),
          std::string("<plist><integer>x</integer></plist>"), deep, nested}) {
        EXPECT_EQ(std::nullopt, plat::ReadPropertyList(text)) << text.substr(0, 50);
    }
}

TEST(Value, ConvertsAsUserDefaultsDo) {
    EXPECT_EQ(5, Value("5").ToInteger());
    EXPECT_EQ(0, Value("five").ToInteger());
    EXPECT_EQ(2, Value(2.9).ToInteger());
    // Space before the number is skipped, and what follows it is ignored.
    EXPECT_EQ(0.5, Value(" 0.5 km").ToDouble());
    EXPECT_EQ("5", Value(5).ToText());
    // 0.1 counts as true, so a number is not cut to an integer first. "01" is true although it
    // begins with a zero.
    for (const Value& yes : {Value("YES"), Value("true"), Value(3), Value(0.1), Value("01")}) {
        EXPECT_TRUE(yes.ToBool());
    }
    for (const Value& no : {Value("no"), Value("0"), Value(0), Value(), Value(Value::Data{1})}) {
        EXPECT_FALSE(no.ToBool());
    }
}

TEST(Defaults, KeepWhatOthersStored) {
    // Both objects are made before anything is stored, so neither has read the other's entry. If a
    // Set wrote only what its own object knows, the last one would drop "Theirs".
    plat::Defaults ours(SettingsPath());
    plat::Defaults theirs(SettingsPath());
    EXPECT_FALSE(ours.Set("Ours", 1));
    EXPECT_FALSE(theirs.Set("Theirs", 2));
    EXPECT_FALSE(ours.Set("Ours", std::nullopt));

    const plat::Defaults after(SettingsPath());
    EXPECT_EQ(std::nullopt, after.Get("Ours"));
    EXPECT_EQ(Value(2), after.Get("Theirs"));
    plat::fs::Status status;
    plat::fs::GetStatus(SettingsPath(), status);
    EXPECT_EQ(0600u, status.mode);
}

TEST(Defaults, ChangeSingleEntriesWithinAnEntry) {
    plat::Defaults ours(SettingsPath());
    ours.Change(Changes::Set({"Root", "Shared", "a"}, 1));
    ours.Change(Changes::Set({"Root", "Gone", "a"}, 1));
    ASSERT_FALSE(ours.Store());

    plat::Defaults theirs(SettingsPath());
    theirs.Change(Changes::Set({"Root", "Shared", "b"}, 2));
    theirs.Change(Changes::Set({"Root", "Shared", "language"}, "fr"));
    theirs.Change(Changes::Remove({"Root", "Gone"}));
    ASSERT_FALSE(theirs.Store());

    // This object has not reloaded: it still knows "Gone" and no language. Its default must give
    // way to the "fr" in the file, and removing an entry inside "Gone" must not bring that
    // dictionary back.
    ours.Change(Changes::Set({"Root", "Shared", "c"}, 3));
    ours.Change(Changes::SetDefault({"Root", "Shared", "language"}, "en"));
    ours.Change(Changes::Remove({"Root", "Gone", "a"}));
    ASSERT_FALSE(ours.Store());
    const Value both = Value::Dictionary{
        {"Shared", Value::Dictionary{{"a", 1}, {"b", 2}, {"c", 3}, {"language", "fr"}}}};
    EXPECT_EQ(both, plat::Defaults(SettingsPath()).Get("Root"));

    // What is removed first has no other value to give way to.
    ours.Change(Changes::Remove({"Root", "Shared", "language"}));
    ours.Change(Changes::SetDefault({"Root", "Shared", "language"}, "en"));
    // "a" holds the number 1 until now. A path that leads through it puts a dictionary in its
    // place.
    ours.Change(Changes::Set({"Root", "Shared", "a", "below"}, 4));
    ASSERT_FALSE(ours.Store());
    const auto root = plat::Defaults(SettingsPath()).Get("Root");
    EXPECT_EQ(Value("en"), *root->Find("Shared")->Find("language"));
    EXPECT_EQ(Value(4), *root->Find("Shared")->Find("a")->Find("below"));
}

TEST(Defaults, MakeEachChangeOnlyOnce) {
    plat::Defaults ours(SettingsPath());
    ours.Set("A", "ours");
    plat::Defaults(SettingsPath()).Set("A", "theirs");
    // Storing "B" must not store "A" again, since that change already reached the file and has
    // been replaced there.
    ours.Set("B", 1);
    EXPECT_EQ(Value("theirs"), plat::Defaults(SettingsPath()).Get("A"));
}

TEST(Defaults, GiveANumberToOneProcessOnly) {
    plat::Defaults ours(SettingsPath());
    plat::Defaults theirs(SettingsPath());
    EXPECT_EQ(1000, ours.AddNumbered({"Root", "Profiles"}, 1000));
    // This object was made before 1000 was given away, so it can learn that only from the file.
    // The next call begins at 1001, finds that taken too, and gets 1002.
    EXPECT_EQ(1001, theirs.AddNumbered({"Root", "Profiles"}, 1000));
    EXPECT_EQ(1002, ours.AddNumbered({"Root", "Profiles"}, 1001));
}

TEST(Defaults, WaitForALockAtMostASecond) {
    plat::Defaults defaults(SettingsPath());
    ASSERT_FALSE(defaults.Set("A", 1));
    // The folder's path with its slash at the end. A lock on it must not hinder a store, which
    // uses the settings path with ".lock" added.
    const std::string folder = SettingsPath().substr(0, SettingsPath().rfind('/') + 1);
    const plat::ProcessLock others(folder);  // of no concern to us
    ASSERT_TRUE(others.IsHeld());
    EXPECT_FALSE(defaults.Set("A", 2));
    {
        const plat::ProcessLock another(SettingsPath() + ".lock");
        ASSERT_TRUE(another.IsHeld());
        const auto start = std::chrono::steady_clock::now();
        // The store gives up, yet the change counts in this object: it sees 3 while the file still
        // holds 2.
        EXPECT_EQ(std::errc::device_or_resource_busy, defaults.Set("A", 3));
        // The wait itself is one second; the wide limit leaves room for a slow machine.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
        EXPECT_EQ(Value(3), defaults.Get("A"));
        EXPECT_EQ(Value(2), plat::Defaults(SettingsPath()).Get("A"));
    }
    // With the lock free again, storing "B" takes the waiting change of "A" along.
    EXPECT_FALSE(defaults.Set("B", 1));
    EXPECT_EQ(Value(3), plat::Defaults(SettingsPath()).Get("A"));
}

TEST(Defaults, LoseNothingBetweenThreads) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([i] {
            // One object for each thread, so that the threads meet at the file's lock and not at a
            // shared mutex.
            plat::Defaults own(SettingsPath());
            for (int n = 0; n < 10; ++n) {
                // The names run from 0 to 39, and the value is the last digit: thread 2 stores 7
                // under "27". The result may be ignored here, because a change that failed stays
                // with the object for the loop below.
                own.Set(std::to_string(i * 10 + n), n);
            }
            while (own.Store()) {  // on a busy machine, the others may have kept the lock too long
            }
        });
    }
    for (auto& thread : threads) {
        thread.join();
    }
    const plat::Defaults after(SettingsPath());
    for (int i = 0; i < 40; ++i) {
        EXPECT_EQ(Value(i % 10), after.Get(std::to_string(i)));
    }
}

TEST(Defaults, PutADamagedFileAside) {
    plat::Defaults running(SettingsPath());
    ASSERT_FALSE(running.Set("Before", 1));
    plat::fs::WriteFile(SettingsPath(), "<plist><dict>");
    // A new object finds no sound file and starts empty, while the running one keeps its entries.
    EXPECT_FALSE(plat::Defaults(SettingsPath()).Get("Before"));
    // This store finds the damaged file, which ends up under ".damaged". The new file gets
    // "Before" as well as "A", from the entries in memory.
    EXPECT_FALSE(running.Set("A", 1));
    EXPECT_EQ(Value(1), plat::Defaults(SettingsPath()).Get("A"));
    EXPECT_EQ(Value(1), plat::Defaults(SettingsPath()).Get("Before"));
    std::string damaged;
    EXPECT_FALSE(plat::fs::ReadFile(SettingsPath() + ".damaged", damaged));
    EXPECT_EQ("<plist><dict>", damaged);
}

TEST(Defaults, DoNotWaitForAPipeInTheirPlace) {
    const std::string path = plat::fs::Folder(plat::fs::Place::Configuration) + "/pipe.plist";
    // Opening a pipe to read normally blocks until someone writes, so without a check this test
    // would hang.
    ASSERT_EQ(0, mkfifo(path.c_str(), 0600));
    plat::Defaults defaults(path);
    EXPECT_TRUE(defaults.Set("A", 1));  // an error
    EXPECT_EQ(Value(1), defaults.Get("A"));
}

}  // namespace
