#include "WIN/files/workspace.h"

#include <gtest/gtest.h>

#include "WIN/files/folders.h"
#include "base/metadata.h"

namespace {

class Workspace : public testing::Test {
protected:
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
    EXPECT_EQ(L"a", win::wsp::AbsoluteToRelativePath(L"/W/a"));  // the last one still counts
    win::SetAppWorkspace(L" \t");
    EXPECT_EQ(otherwise, win::AppWorkspace());
}

TEST_F(Workspace, EndsInASlashHoweverItWasStored) {
    win::SetAppWorkspace(L"/W2");
    EXPECT_EQ(L"/W2/", win::AppWorkspace());
    EXPECT_EQ(L"/W2/JnxFiles/x.jnx", win::wsp::RelativeToAbsolutePath(L"JnxFiles/x.jnx"));
    EXPECT_EQ(L"JnxFiles/x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2/JnxFiles/x.jnx"));
    EXPECT_EQ(L"JnxFiles\\x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2\\JnxFiles\\x.jnx"));
    EXPECT_EQ(L"/W2b/x.jnx", win::wsp::AbsoluteToRelativePath(L"/W2b/x.jnx"));
}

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

TEST_F(Workspace, AbsolutePathsBecomeRelativeToWhereverItWas) {
    const struct {
        std::wstring path, relative;
    } cases[] = {
        {L"/W/Database/4.8/a.udb", L"Database/4.8/a.udb"},
        {L"/Old/JnxFiles/x.jnx", L"JnxFiles/x.jnx"},
        {win::AppDataPath(mProduct) + L"x", L"x"},
        {L"C:\\Data\\" + mProduct + L"\\KmlOverlays\\k.kml", L"KmlOverlays\\k.kml"},
        {L"/home/u/" + mProduct + L" photos/a.jpg", L"/home/u/" + mProduct + L" photos/a.jpg"},
        {L"/media/W/a.jpg", L"/media/W/a.jpg"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.relative, win::wsp::AbsoluteToRelativePath(c.path));
    }
    EXPECT_EQ(L"/W/KmlOverlays/k.kml",
              win::wsp::ToWorkspaceAbsolutePath(L"/Old/KmlOverlays/k.kml"));
}

}  // namespace
