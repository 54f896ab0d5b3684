#include "firmwalder/arguments.h"

#include <gtest/gtest.h>

#include "support/test_folder.h"

namespace {

class Arguments : public TestFolder_t {
protected:
    app::Arguments_t Parse(std::vector<std::wstring> words) {
        mPrinted.clear();
        words.insert(words.begin(), L"Firmwalder");
        return app::ParseArguments(words, [this](const std::wstring& text) { mPrinted += text; });
    }
    std::wstring mPrinted;
};

TEST_F(Arguments, AreSwitchesWithTheirParameters) {
    Put(L"a.img");
    const std::wstring file = mFolder + L"a.img";
    using Words_t = std::vector<std::wstring>;
    const struct {
        Words_t words;
        bool isValid;
    } cases[] = {
        {{}, true},
        {{L"junk", L"/h"}, false},
        {{L"/h", L"junk"}, true},
        {{L"/debug", L"junk"}, false},
        {{L"/analytics", L"yes"}, false},
        {{L"/ANALYTICS", L"1"}, true},
        {{L"/unit", L"12"}, false},
        {{L"/unit", L"id=1=2"}, false},
        {{L"/autorun", L"usb", L"MassStorage"}, true},
        {{L"/autorun", L"usb", L"USB"}, false},
        {{L"/autorun", file, file}, false},
        {{L"/autorun", L"usb", L"massstorage", file}, false},
        {{L"/autorun", mFolder}, false},
        {{L"/upload_file", L"rgn=14"}, false},
        {{L"/upload_file", L"path=" + file, L"rgn=14", L"/debug"}, true},
        {{L"/upload_file", L"rgn=14", L"path=missing"}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.words.empty() ? "none" : Narrow(c.words.back()));
        EXPECT_EQ(c.isValid, Parse(c.words).isValid);
    }
}

TEST_F(Arguments, AUnitIdIsReadAsFarAsItIsANumber) {
    const struct {
        const wchar_t* word;
        std::optional<std::uint32_t> unitId;
        bool isTold;
    } cases[] = {
        {L"id=12", 12, false},         {L"ID=12abc", 12, false},
        {L"ID=-5", 4294967291, false}, {L"ID=5000000000", 4294967295, false},
        {L"ID=abc", {}, true},         {L"ID=", {}, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(Narrow(c.word));
        const app::Arguments_t arguments = Parse({L"/UNIT", c.word});
        EXPECT_TRUE(arguments.isValid);
        EXPECT_EQ(c.unitId, arguments.unitId);
        EXPECT_EQ(c.isTold, !mPrinted.empty());
    }
}

TEST_F(Arguments, ATildeIsTheHomeFolder) {
    Put(L"a.img");
    const std::wstring file = mFolder + L"a.img";
    const std::wstring typed = L"~/ATildeIsTheHomeFolder/a.img";
    EXPECT_EQ(file, Parse({L"/autorun", typed}).updateFile);
    EXPECT_EQ(file, Parse({L"/upload_file", L"rgn=3", L"path=" + typed}).uploadFile);
}

}  // namespace
