/*
 * Gives each test a folder named after it, with helpers that take names relative to that folder to
 * write, read and list files there.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "plat/fs.h"
#include "plat/utf8.h"

// An empty folder for each test; its path ends in "/".
class TestFolder_t : public testing::Test {
protected:
    TestFolder_t() { plat::fs::CreateFolders(Narrow(mFolder)); }

    static std::string Narrow(const std::wstring& path) { return plat::ReadableUtf8(path); }

    // Makes the folders on the way too.
    void Put(const std::wstring& name, const std::string& content = "") const {
        const std::string path = Narrow(mFolder + name);
        // There is a slash to find even for a plain name, as mFolder ends in one: "a/b.txt" makes
        // the folder "a" within it.
        plat::fs::CreateFolders(path.substr(0, path.rfind('/')));
        ASSERT_FALSE(plat::fs::WriteFile(path, content));
    }
    std::string Content(const std::wstring& name) const {
        std::string content = "(missing)";
        plat::fs::ReadFile(Narrow(mFolder + name), content);
        return content;
    }
    std::vector<std::string> Names(const std::wstring& folder = {}) const {
        std::vector<std::string> names;
        plat::fs::List(Narrow(mFolder + folder), names);
        // Sorted, so that a test can compare with a fixed list.
        std::sort(names.begin(), names.end());
        return names;
    }

    // Initialised before the constructor's body, which needs it. GoogleTest builds the fixture
    // while its test is the current one, so there is a name to ask for.
    const std::wstring mFolder =
        plat::ReadableWide(plat::fs::Folder(plat::fs::Place::Home) + "/" +
                           testing::UnitTest::GetInstance()->current_test_info()->name() + "/");
};
