/*
 * Checks which workspace is in use and how paths are turned from absolute to relative and back.
 * The fixture sets two workspaces, and the tests then change them or put files on the disk to see
 * which links move along. Expected values are built from the product name and version of the
 * running program where these matter.
 */
#include "WIN/files/workspace.h"

#include <gtest/gtest.h>

#include "WIN/files/folders.h"
#include "base/metadata.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

using namespace std::string_literals;

class Workspace : public testing::Test {
protected:
    // Two calls are needed: the second makes "/Old/" the last workspace and "/W/" the one in use.
    Workspace() {
        win::SetAppWorkspace(L"/Old/");
        win::SetAppWorkspace(L"/W/");
    }
    const std::wstring mDatabase =
        L"Database/" +
        base::system::MajorMinorStringFromVersion(base::system::AppMetaData().version) + L"/";
    const std::wstring mProduct = base::system::AppMetaData().productName;
};

TEST_F(Workspace, TheDefaultHoldsUntilTheUserChooses) {
    const std::wstring otherwise = win::AppDataPath(mProduct);
    EXPECT_EQ(L"/W/", win::AppWorkspace());
    win::UseDefaultAppWorkspace();
    EXPECT_EQ(otherwise, win::AppWorkspace());
    // The last one still counts.
    EXPECT_EQ(L"JnxFiles/a", win::wsp::AbsoluteToRelativePath(L"/W/JnxFiles/a"));
    // A blank choice is stored but counts as none.
    win::SetAppWorkspace(L" \t");
    EXPECT_EQ(otherwise, win::AppWorkspace());
}

TEST_F(Workspace, EndsInASlashHoweverItWasStored) {
    win::SetAppWorkspace(L"/W2");
    EXPECT_EQ(L"/W2/", win::AppWorkspace());
    EXPECT_EQ(L"/W2/JnxFiles/x.jnx", win::wsp::RelativeToAbsolutePath(L"JnxFiles/x.jnx"));
    EXPECT_EQ(L"JnxFiles/x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2/JnxFiles/x.jnx"));
    // The separators are matched in either form, yet the result keeps those of the input.
    EXPECT_EQ(L"JnxFiles\\x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2\\JnxFiles\\x.jnx"));
    EXPECT_EQ(L"/W2b/x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2b/x.jnx"));
}

// An older version's database folder is replaced when it is written with slashes; with backslashes
// "0.7" stays. "Databases/" is a different folder name and is left alone.
TEST_F(Workspace, RelativePathsLeadIntoIt) {
    const struct {
        std::wstring path, absolute;
    } cases[] = {
        {L"", L"/W/"},
        {mDatabase + L"a.udb", L"/W/" + mDatabase + L"a.udb"},
        {L"Database/0.7/a.udb", L"/W/" + mDatabase + L"a.udb"},
        {L"Database\\0.7\\a.udb", L"/W/Database/0.7/a.udb"},
        {L"Databases/my old/a.udb", L"/W/Databases/my old/a.udb"},
        {L"\\JnxFiles\\x.jnx", L"/W//JnxFiles/x.jnx"},
        {L"/Users/u/x.jnx", L"/Users/u/x.jnx"},
        {L"C:\\x", L"C:\\x"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.absolute, win::wsp::RelativeToAbsolutePath(c.path));
    }
}

// The version stays as it is in this direction, so "Database/4.8/" is kept. The cases go through
// the workspace in use, the last, the default and two folders known by the product name alone.
TEST_F(Workspace, AbsolutePathsBecomeRelativeToWhereverItWas) {
    const struct {
        std::wstring path, relative;
    } cases[] = {
        {L"/W/Database/4.8/a.udb", L"Database/4.8/a.udb"},
        {L"/Old/JnxFiles/x.jnx", L"JnxFiles/x.jnx"},
        {win::AppDataPath(mProduct) + L"SonarRecordings/x", L"SonarRecordings/x"},
        {L"C:\\Data\\" + mProduct + L"\\KmlOverlays\\k.kml", L"KmlOverlays\\k.kml"},
        {L"/home/v/" + mProduct + L"/Database/0.7/a.jpg", L"Database/0.7/a.jpg"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.relative, win::wsp::AbsoluteToRelativePath(c.path));
    }
    EXPECT_EQ(L"/W/KmlOverlays/k.kml",
              win::wsp::ToWorkspaceAbsolutePath(L"/Old/KmlOverlays/k.kml"));
}

TEST_F(Workspace, LinksLeadToTheUsersFilesWhereverTheyAre) {
    const std::wstring data = win::AppDataPath(mProduct);
    // The first folder of the data path with its closing slash: "/a/b/c/" would give "/a/".
    const std::wstring home = data.substr(0, data.find(L'/', 1) + 1);
    const std::wstring named = L"/home/u/Pictures/" + mProduct;
    // "Holiday" is not one of our folders, "/media/W/" is no known workspace, "GeotaggedPhotos 2"
    // merely begins like one of ours, and the product name followed by " 2" is another folder. So
    // these links stay.
    for (const std::wstring& path : {L"/Old/Holiday/a.jpg"s, L"/media/W/a.jpg"s, named + L"/a.jpg",
                                     named + L"/GeotaggedPhotos 2/a.jpg", named + L" 2/a.jpg"}) {
        EXPECT_EQ(path, win::wsp::ToWorkspaceAbsolutePath(path));
    }
    win::SetAppWorkspace(home);
    // The last workspace now encloses the one in use. Files in the data folder must be matched
    // with the inner one first, or they would become relative to the outer one.
    win::UseDefaultAppWorkspace();
    for (const std::wstring& path :
         {home + L"Pictures/a.jpg", data + L"GeotaggedPhotos/a.jpg", data + L"Holiday/a.jpg"}) {
        EXPECT_EQ(path, win::wsp::ToWorkspaceAbsolutePath(path));
    }
}

TEST_F(Workspace, LinksFollowFilesThatMove) {
    const std::wstring data = win::AppDataPath(mProduct);
    const auto put = [](const std::wstring& path) {
        // This makes a folder under the file's name, which is enough because the code under test
        // asks for existence alone.
        plat::fs::CreateFolders(plat::ReadableUtf8(path));
    };
    win::SetAppWorkspace(data + L"old");
    win::SetAppWorkspace(data + L"new");
    const std::wstring before = data + L"old/Holiday/a.jpg", after = data + L"new/Holiday/a.jpg";
    put(before);
    put(after);
    // With both present the old link stays; it moves once the old file is gone.
    EXPECT_EQ(before, win::wsp::ToWorkspaceAbsolutePath(before));
    plat::fs::Remove(plat::ReadableUtf8(before));
    EXPECT_EQ(after, win::wsp::ToWorkspaceAbsolutePath(before));

    // A copy of another computer's folder is here.
    const std::wstring parent = data.substr(0, data.size() - mProduct.size() - 1);
    const std::wstring copy = parent + L"copy/" + mProduct + L"/GeotaggedPhotos/a.jpg";
    put(copy);
    // "GeotaggedPhotos" is one of our folders and would move along, but the file exists where the
    // link points.
    EXPECT_EQ(copy, win::wsp::ToWorkspaceAbsolutePath(copy));
}

}  // namespace
