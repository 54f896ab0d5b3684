/*
 * Checks which paths count as the workspace's own files, how workspace paths are stored in a
 * document, which files pass for pictures, and which names a side file may have. All tests but the
 * last use a temporary folder as the application's workspace. So the answers rest on real files,
 * links and pipes, which the tests lay out before they ask.
 */
#include <sys/stat.h>

#include <filesystem>

#include "UDB/data_folders.h"
#include "UDB/files/copies.h"
#include "UDB/files/image_files.h"
#include "UDB/files/side_file.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_form.h"
#include "UDB/testing.h"
#include "WIN/files/workspace.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;

namespace {

// The test's folder is the workspace.
class Workspace : public TestFolder_t {
protected:
    Workspace() { win::SetAppWorkspace(mFolder); }
    // The workspace is set outside this object, so without this later tests would still point to
    // the folder of this one.
    ~Workspace() override { win::UseDefaultAppWorkspace(); }
};

// Read and Write must keep the same order. In the bytes that the tests expect, 00 or 01 before the
// optional path tells whether one follows.
struct Paths_t {
    void Read(doc::Input_t& in) {
        UseUtf8(in);
        path = ReadWorkspaceFilePath(in);
        optional = ReadOptionalWorkspaceFilePath(in);
    }
    void Write(doc::Output_t& out) const {
        UseUtf8(out);
        WriteWorkspaceFilePath(path, out);
        WriteOptionalWorkspaceFilePath(optional, out);
    }

    std::wstring path;
    glo::Optional_t<std::wstring> optional = {};
};

}  // namespace

TEST_F(Workspace, OwnsOnlyWhatLiesBelowItsFiveFolders) {
    Put(L"GeotaggedPhotos/a.jpg");
    Put(L"Private/b.jpg");
    std::filesystem::create_symlink("../Private", Narrow(mFolder + L"GeotaggedPhotos/out"));
    std::filesystem::create_symlink("GeotaggedPhotos", Narrow(mFolder + L"in"));
    std::filesystem::create_symlink("../GeotaggedPhotos/a.jpg", Narrow(mFolder + L"Private/link"));
    // The place that a path leads to decides, not its spelling: in/a.jpg ends in GeotaggedPhotos
    // through the link. The file needn't exist, as with SonarRecordings/x.
    for (const wchar_t* own :
         {L"GeotaggedPhotos/a.jpg", L"Private/../GeotaggedPhotos/a.jpg", L"in/a.jpg",
          L"SonarRecordings/x", L"JnxFiles/x", L"KmlOverlays/Hike/", L"GcsOverlays/x/y"}) {
        EXPECT_TRUE(IsOwnFile(mFolder + own)) << own;
    }
    // GeotaggedPhotos/out/b.jpg ends in Private, and KmlOverlays/Hike/.. is one of the five
    // folders itself, not something below it. Private/link counts where it lies: a link at the
    // very end is not followed.
    for (const wchar_t* other :
         {L"Private/b.jpg", L"GeotaggedPhotos/../Private/b.jpg", L"GeotaggedPhotos/out/b.jpg",
          L"GeotaggedPhotos/missing/../out/b.jpg", L"GeotaggedPhotos2/a.jpg", L"GeotaggedPhotos",
          L"GeotaggedPhotos/", L"KmlOverlays/", L"KmlOverlays/.", L"KmlOverlays/Hike/..",
          L"Private/link"}) {
        EXPECT_FALSE(IsOwnFile(mFolder + other)) << other;
    }
    EXPECT_FALSE(IsOwnFile(L""));
}

TEST_F(Workspace, PathsAreRelativeInADocumentWithAFolder) {
    const Paths_t inside{mFolder + L"JnxFiles/a", mFolder + L"b"};
    const Form_t withFolder{.folder = L"/db/"};
    EXPECT_EQ(Written(inside, withFolder), Bytes("'JnxFiles/a' 01 'b'"));
    EXPECT_EQ(Written(Paths_t{L"/else/where"}, withFolder), Bytes("'/else/where' 00"));
    EXPECT_EQ(Read<Paths_t>(Written(inside), {}).path, inside.path);
    EXPECT_EQ(Read<Paths_t>(Bytes("'a' 00"), {}).path, L"a");
    // An empty path stays empty and doesn't turn into the workspace folder.
    EXPECT_EQ(Read<Paths_t>(Bytes("'' 00"), withFolder).path, L"");
    EXPECT_EQ(Read<Paths_t>(Written(inside, withFolder), withFolder).optional, inside.optional);

    // An old document's absolute paths move along with the workspace.
    const std::string absolute = Written(inside);
    win::SetAppWorkspace(L"/moved/");
    EXPECT_EQ(Read<Paths_t>(absolute, {165, 102, L"/db/"}).path, L"/moved/JnxFiles/a");
    // With 166 instead of 165 the same bytes keep the absolute path that they hold.
    EXPECT_EQ(Read<Paths_t>(absolute, {166, 102, L"/db/"}).path, inside.path);
}

TEST_F(Workspace, ImageFilesAreToldByTheirExtension) {
    for (const wchar_t* name : {L"a.jpg", L"a.TIFF", L"a.b.Png", L"a.jpe"}) {
        EXPECT_TRUE(HasSupportedImageExtension(name)) << name;
    }
    for (const wchar_t* name : {L"a.bmp", L"jpg", L"a.jpg/b", L""}) {
        EXPECT_FALSE(HasSupportedImageExtension(name)) << name;
    }
    Put(L"there.gif");
    EXPECT_TRUE(IsSupportedImageFile(mFolder + L"there.gif"));
    EXPECT_FALSE(IsSupportedImageFile(mFolder + L"missing.gif"));
}

// A path may come from a stranger. Nothing is read that no record may bring, nor a pipe, which
// would wait for ever.
TEST_F(Workspace, AFolderOfContentIsNamedAfterAWholeFileOnly) {
    // Two names with the same bytes get the same folder, so 5456fc54 comes from the content alone.
    Put(L"DSC_0001.JPG", "picture");
    Put(L"Alm.kmz", "picture");
    Put(L"id_rsa", "picture");
    Put(L"empty.jpg");
    Put(L"locked.jpg", "picture");
    plat::fs::SetMode(Narrow(mFolder + L"locked.jpg"), 0);
    mkfifo(Narrow(mFolder + L"pipe.jpg").c_str(), 0600);
    mkfifo(Narrow(mFolder + L"pipe").c_str(), 0600);
    std::filesystem::create_symlink("id_rsa", Narrow(mFolder + L"link.jpg"));
    for (const wchar_t* name : {L"DSC_0001.JPG", L"Alm.kmz"}) {
        EXPECT_EQ(FolderOfContent(L"/to/", mFolder + name), L"/to/5456fc54/") << name;
    }
    // Whatever is refused gives the folder unchanged. link.jpg has a fitting name, but the id_rsa
    // behind it counts.
    for (const wchar_t* name :
         {L"id_rsa", L"empty.jpg", L"pipe.jpg", L"pipe", L"link.jpg", L"missing.jpg", L""}) {
        EXPECT_EQ(FolderOfContent(L"/to/", mFolder + name), L"/to/") << name;
    }
    if (!plat::fs::IsAccessible(Narrow(mFolder + L"locked.jpg"),
                                4)) {  // an administrator may read it
        EXPECT_EQ(FolderOfContent(L"/to/", mFolder + L"locked.jpg"), L"/to/");
    }
}

TEST(SideFile, NamesStayInTheirFolder) {
    EXPECT_TRUE(IsPlainFileName("0BEB892E-CDE2-48C4-A544-C61FD79DAD70"));
    EXPECT_TRUE(IsPlainFileName("..a"));
    // The backslash is refused too, though only other systems part paths with it, and so is C0 AF,
    // an overlong form of the slash that isn't valid UTF-8.
    for (const char* name : {"", ".", "..", "../a", "/a", "a\\b", "\xc0\xaf"}) {
        EXPECT_FALSE(IsPlainFileName(name)) << name;
    }
    EXPECT_FALSE(IsPlainFileName(std::string(256, 'a')));
}
