// What a user's language may change, and what it must not.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "support/probe.h"

namespace {

// What probe answers to the commands, a line each, when it runs in that language.
std::string Answers(const std::string& language, const std::vector<std::string>& commands) {
    return ProbeAnswers(commands, "LANG=" + language);
}

// Makes the C library's locale, where 0.5 is "0,5"; few machines have it.
void MakeGermanLocale() {
    const std::string folder = std::string(getenv("HOME")) + "/locales";
    std::filesystem::create_directories(folder);
    const std::string command = "localedef -i de_DE -f UTF-8 " + folder + "/de_DE.UTF-8";
    ASSERT_EQ(0, system(command.c_str()));
    setenv("LOCPATH", folder.c_str(), 1);
    setenv("ASAN_OPTIONS", "detect_leaks=0", 1);  // the C library itself loses that folder's name
}

TEST(Locale, LeavesNumbersAndCodesAlone) {
    MakeGermanLocale();
    // A unit's position at 0,0; the byte that is set tells that it has one.
    const std::string packet = std::string(32, '0') + "03" + std::string(94, '0');
    const std::pair<std::string, std::string> cases[] = {
        {"qt", "ok"},  // from here on the C library speaks the user's language
        {"text number 0.5", "0.500000"},
        {"defaults set Half f64:0.25", "ok"},
        {"defaults get Half f64", "f64:0.25"},
        {"span show 5.25 0 2 0", "0:05.250"},
        {"packet position " + packet, "1989-12-31T00:00:00Z\t0.00000000,0.00000000\t0"},
        {"text lookup win IDS_WIN_3 0.5", "0.5 MB"},
        {"xml value duration PT0.5S", "0.5\tPT0.500S"},
        {"text upper 'straße i'", "STRASSE I"},
        {"text compare IMG img", "equal"},
        {"codepage write 1252 €", "80"},
        {"uri write param 'a b+c/ä'", "a%20b%2Bc%2F%C3%A4"},
        {"control field longitude -122.5 w8.25", "W122.5000\tw8.25\t-8.25"},
        {"control field geo 0.5 -1.25", "0.50\t-1.25\t-1.25"},
    };
    std::vector<std::string> commands;
    std::string expected;
    for (const auto& [command, answer] : cases) {
        commands.push_back(command);
        expected.append(answer).append("\n");
    }
    for (const char* language : {"en_US.UTF-8", "de_DE.UTF-8", "tr_TR.UTF-8", "C"}) {
        EXPECT_EQ(expected, Answers(language, commands)) << language;
    }
}

TEST(Locale, DecidesAboutDatesAndOrder) {
    const std::vector<std::string> commands = {"time show 2019-03-07T14:05:09Z 2 0",
                                               "text compare z ö"};
    EXPECT_EQ("March 7, 2019\ngreater\n", Answers("en_US.UTF-8", commands));
    EXPECT_EQ("March 7, 2019\ngreater\n", Answers("C", commands));
    EXPECT_EQ("7. März 2019\ngreater\n", Answers("de_DE.UTF-8", commands));
    EXPECT_EQ("7 mars 2019\nless\n", Answers("sv_SE.UTF-8", commands));
}

}  // namespace
