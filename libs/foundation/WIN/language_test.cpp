/*
 * Sets up localisation folders and language variables, then checks the names that result. The
 * tests expect different code pages and numbers, which the code under test keeps from its first
 * call, so each test needs a process of its own.
 */
#include "WIN/language.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "WIN/encoding.h"
#include "plat/fs.h"

namespace {

// Makes the program speak these languages to a user who wants to read them in this order.
void Speak(const std::string& languages, std::initializer_list<const char*> localisations) {
    const std::string folder = plat::fs::Folder(plat::fs::Place::Home) + "/resources/";
    for (const char* localisation : localisations) {
        plat::fs::CreateFolders(folder + localisation + ".lproj");
    }
    setenv("PLAT_RESOURCES", folder.c_str(), 1);
    // LANG takes one language, the first of the list: "he_IL" out of "he_IL:de". LANGUAGE gets
    // them all.
    setenv("LANG", languages.substr(0, languages.find(':')).c_str(), 1);
    setenv("LANGUAGE", languages.c_str(), 1);
}

TEST(Language, TellsTheTwoPortugueseApart) {
    Speak("pt_BR", {"pt", "pt-BR"});
    EXPECT_EQ(1252, win::WindowsCodePage());
    EXPECT_EQ(L"ptb", win::AppWinLangID());
    EXPECT_EQ(L"pt", win::AppWinDotNetLangID());
    EXPECT_EQ(L"pt", win::AppISOLangID());
    EXPECT_EQ(1046, win::AppLanguageId());
    EXPECT_EQ(L"pt-BR", win::BrelkoSupportLanguageCode());
}

TEST(Language, TakesTheNextOneThatHasANumber) {
    Speak("he_IL:de", {"he", "de"});
    EXPECT_EQ(1255, win::WindowsCodePage());
    EXPECT_EQ(0x505u, win::AppEncoding());
    // Hebrew has a code page in the table but no number, so the number is German's.
    EXPECT_EQ(1031, win::AppLanguageId());
    EXPECT_EQ((std::vector<std::wstring>{L"he-IL", L"de"}), win::PreferredISOLangIDs());
}

TEST(Language, CountsAsEnglishWhenUnknown) {
    Speak("vi_VN", {"vi"});
    EXPECT_EQ(1252, win::WindowsCodePage());
    EXPECT_EQ(L"enu", win::AppWinLangID());
    EXPECT_EQ(L"en", win::AppWinDotNetLangID());
    EXPECT_EQ(1033, win::AppLanguageId());
}

TEST(Language, NamesASupportPageForEveryCountry) {
    Speak("de_AT", {"de"});
    EXPECT_EQ(L"de-AT", win::BrelkoSupportLanguageCode());
    // With LANG alone changed, the language stays German but the country does not; "de-BR" is no
    // page.
    setenv("LANG", "de_BR", 1);
    EXPECT_EQ(L"de-DE", win::BrelkoSupportLanguageCode());
    Speak("ru_RU", {"ru"});
    EXPECT_EQ(L"en-GB", win::BrelkoSupportLanguageCode());
}

}  // namespace
