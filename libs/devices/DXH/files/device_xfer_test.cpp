/*
 * Runs dxh::DeviceXfer_t against a plain folder on this computer that stands in for a device, and
 * checks what its calls leave there. The fixture's device has the test folder as its root, so a
 * file made with Put is at once a file of the device, and Content and Names show the outcome past
 * the device's own view. Tests that need another root or an owner build a second DeviceXfer_t. The
 * replaced sync_file_range notes in gOnMedium how far a copy has been waited for, against which
 * one test measures the reported progress.
 */
#include "DXH/files/device_xfer.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "DSK/media.h"
#include "DXH/description/device_file.h"
#include "DXH/exception.h"
#include "DXH/testing.h"
#include "FIL/file.h"
#include "support/test_folder.h"

namespace {

// End of the last range that was waited for, in bytes. It outlives a copy, so the test of progress
// sets it back to 0 before each one.
off64_t gOnMedium = 0;

}  // namespace

// In the place of the C library's: nothing reaches the medium unless somebody waits for it.
extern "C" int sync_file_range(int, off64_t start, off64_t size, unsigned int how) {
    // A call that merely starts the writing succeeds but leaves the mark where it is. A copy that
    // doesn't wait would therefore run ahead of gOnMedium and fail the check in Watched_t.
    if ((how & SYNC_FILE_RANGE_WAIT_AFTER) != 0) {
        gOnMedium = start + size;
    }
    return 0;
}

namespace {

class DeviceXfer : public TestFolder_t {
protected:
    std::vector<std::wstring> Find(const std::wstring& pattern) {
        std::vector<std::wstring> found;
        device.FindFiles(pattern, found);
        return found;
    }
    // The source lies in the device's own root under the name "computer", so listings of the root
    // show it too.
    void Send(const std::string& content, const std::wstring& path) {
        Put(L"computer", content);
        fil::File_t source(mFolder + L"computer");
        device.SendFile(source, path, progress, cancelled);
    }

    // mFolder ends with a separator: the tests append names to it directly.
    const dxh::DeviceXfer_t device{mFolder, L"My Device"};
    dxh::TransferProgress_t progress;
    thr::CancelRequestedFunctor_t cancelled;
};

TEST_F(DeviceXfer, TakesPathsFromItsRootAndFromThatOfTheComputer) {
    EXPECT_EQ(mFolder, device.AbsolutePath(L""));
    // With or without a leading slash of either kind, the path is taken from the root.
    for (const wchar_t* path : {L"Brelko", L"/Brelko", L"\\Brelko"}) {
        EXPECT_EQ(mFolder + L"Brelko", device.AbsolutePath(path));
    }
    // A path that already starts with the root isn't prefixed again, and one outside the root
    // comes back from RelativePath unchanged.
    EXPECT_EQ(mFolder + L"a", device.AbsolutePath(mFolder + L"a"));
    EXPECT_EQ(L"a/b", device.RelativePath(mFolder + L"a//b"));
    EXPECT_EQ(L"/Other/x", device.RelativePath(L"/Other/x"));
}

TEST_F(DeviceXfer, FindsNamesInAnyLetterCase) {
    Put(L"BRELKO/GPX/a.GPX", "track");
    EXPECT_EQ(5u, device.FileSize(L"Brelko/gpx/A.gpx"));
    // The new name must land in the existing BRELKO/GPX, not in a second folder spelled in small
    // letters.
    device.RenameFile(L"brelko/gpx/a.gpx", L"brelko/gpx/b.gpx");
    EXPECT_EQ("track", Content(L"BRELKO/GPX/b.gpx"));
    // As a pattern this would match b.gpx; FileExists takes the question mark literally.
    EXPECT_FALSE(device.FileExists(L"brelko/gpx/?.gpx"));
    EXPECT_THROW(device.FileSize(L"Brelko/gpx/a.gpx"), dxh::CommunicationsError_t);
}

TEST_F(DeviceXfer, NeverLeavesItsRoot) {
    Put(L"device/inside");
    Put(L"outside", "precious");
    // This root is one folder below the test folder, which makes "outside" a neighbour that a path
    // with ".." could reach.
    const dxh::DeviceXfer_t inner(mFolder + L"device/", L"My Device");
    EXPECT_THROW(inner.RemoveFile(L"../outside"), dxh::CommunicationsError_t);
    EXPECT_THROW(inner.FileExists(mFolder + L"device/../outside"), dxh::CommunicationsError_t);
    EXPECT_EQ("precious", Content(L"outside"));

    const std::string root = Narrow(mFolder);
    // Of the three links, "out" leads to the folder above, "b_tmp" to a name outside that doesn't
    // exist yet, and "link" to a file within the root. Only the last may be followed.
    std::filesystem::create_symlink(root, root + "device/out");
    std::filesystem::create_symlink(root + "new", root + "device/b_tmp");
    std::filesystem::create_symlink("inside", root + "device/link");
    EXPECT_THROW(inner.FileSize(L"out/outside"), dxh::CommunicationsError_t);
    EXPECT_THROW(inner.CreateDirectory(L"out/folder/"), dxh::CommunicationsError_t);
    fil::File_t source(mFolder + L"outside");
    // Writing through the link b_tmp would create "new" in the outer folder; the listing at the
    // end shows that neither it nor "folder" was made.
    EXPECT_THROW(inner.SendFile(source, L"b", progress, cancelled), dxh::CommunicationsError_t);
    EXPECT_TRUE(inner.FileExists(L"link"));
    EXPECT_EQ((std::vector<std::string>{"device", "outside"}), Names());
}

TEST_F(DeviceXfer, SearchesByExtension) {
    Put(L"Locations/a.fit");
    Put(L"Locations/b.txt");
    Put(L"Locations/old/c.fit");
    using Paths_t = std::vector<std::wstring>;
    EXPECT_EQ(Paths_t{L"Locations/a.fit"}, Find(L"Locations/*.FIT"));
    // These are a.fit and b.txt. The folder "old" isn't a match, nor is the file within it.
    EXPECT_EQ(2u, Find(L"Locations/*").size());
    EXPECT_EQ(2u, Find(L"/Locations/*.*").size());
    // Results keep the form of the pattern, here its leading slash.
    EXPECT_EQ(Paths_t{L"/Locations/a.fit"}, Find(L"/Locations/a.fit"));
    // A star works for a whole name, not for a part of one, so this finds nothing although a.fit
    // exists.
    EXPECT_EQ(Paths_t{}, Find(L"Locations/a*.fit"));
    Paths_t all{L"kept"};
    device.RecursiveFindFiles(L"Locations/*.fit", all);
    // Matches go behind what the list already held, those of the subfolder before those of the
    // folder itself.
    EXPECT_EQ((Paths_t{L"kept", L"Locations/old/c.fit", L"Locations/a.fit"}), all);
}

TEST_F(DeviceXfer, ReplacesAFileOnlyByAWholeOne) {
    Put(L"Brelko/Update.RGN", "old");
    Send("new one", L"Brelko/update.rgn");
    EXPECT_EQ("new one", Content(L"Brelko/Update.RGN"));

    // The flag is set before the copy starts. SendFile then returns without throwing, and the old
    // content stays.
    cancelled.Set();
    Send("half of one", L"Brelko/Update.RGN");
    EXPECT_EQ("new one", Content(L"Brelko/Update.RGN"));
    EXPECT_EQ(1u, Find(L"Brelko/*").size());  // no rest of the copy
}

// The system would take the whole file at once, and then write it for minutes.
TEST_F(DeviceXfer, ProgressAndCancelGoByWhatIsOnASlowDevice) {
    static constexpr std::uint32_t cMegabyte = 1 << 20;
    struct Watched_t : dxh::TransferProgress_t {
        void Update() const override {
            // Reports at 0 bytes don't count as steps.
            steps += Completed() > 0;
            // Progress may be at most 2 MB ahead of what was waited for.
            EXPECT_LE(Completed(), gOnMedium + 2 * cMegabyte);
            if (Completed() >= cancelAt) {
                cancel.Set();
            }
        }
        mutable int steps = 0;
        std::uint32_t cancelAt = 0;
        thr::CancelRequestedFunctor_t& cancel;
        explicit Watched_t(thr::CancelRequestedFunctor_t& flag) : cancel(flag) {}
    } watched(cancelled);
    Put(L"maps", "old");
    Put(L"computer", std::string(9 * cMegabyte, 'n'));
    // The first round cancels after 3 of the 9 MB, the second when the last byte is reported. Even
    // then the old file has to survive.
    for (const std::uint32_t cancelAt : {3 * cMegabyte, 9 * cMegabyte}) {
        fil::File_t source(mFolder + L"computer");
        gOnMedium = 0;
        watched.steps = 0;
        // Set before Phase, since with a limit of 0 the first Update would already cancel.
        watched.cancelAt = cancelAt;
        watched.Phase(thr::TransferPhase_t::Data, 9 * cMegabyte);
        // The round before has left the flag set, which would stop this copy at its start.
        cancelled.Clear();
        device.SendFile(source, L"maps", watched, cancelled);
        // One report per megabyte and none after the cancel: 3 steps, then 9.
        EXPECT_EQ(static_cast<int>(cancelAt / cMegabyte), watched.steps);
        EXPECT_EQ("old", Content(L"maps"));
        EXPECT_EQ((std::vector<std::string>{"computer", "maps"}), Names());
    }
}

TEST_F(DeviceXfer, WritesNothingWhereADeviceWas) {
    const dxh::DeviceXfer_t gone(mFolder + L"gone/", L"My Device");
    Put(L"file");
    fil::File_t source(mFolder + L"file");
    EXPECT_THROW(gone.SendFile(source, L"Brelko/Update.RGN", progress, cancelled),
                 dxh::CommunicationsError_t);
    // The missing root must not be created by the copy; otherwise "gone" would be listed here.
    EXPECT_EQ(std::vector<std::string>{"file"}, Names());
}

TEST_F(DeviceXfer, AnotherCardInItsPlaceIsLeftAlone) {
    Put(L"Id.txt", std::string("card A\0", 7));
    Put(L"file", "new");
    // The owner is "card A", while the file holds those letters and a zero behind them. The next
    // call passes, so the zero doesn't count.
    const dxh::DeviceXfer_t card(mFolder, L"My Card", dxh::CardAsOwner(L"card A"));
    EXPECT_FALSE(card.FileExists(L"Brelko/a"));
    fil::File_t source(mFolder + L"file");
    // The same card object that just worked has to throw now, so the id is compared again at later
    // calls and not just when the object is made. An empty id is as foreign as a different one.
    for (const char* other : {"card B", ""}) {
        Put(L"id.txt", other);
        plat::fs::Remove(Narrow(mFolder + L"Id.txt"));
        EXPECT_THROW(card.SendFile(source, L"Brelko/a", progress, cancelled),
                     dxh::CommunicationsError_t);
        EXPECT_THROW(card.CreateDirectory(L"Brelko/"), dxh::CommunicationsError_t);
        EXPECT_THROW(card.RemoveFile(L"file"), dxh::CommunicationsError_t);
        EXPECT_THROW(card.RenameFile(L"file", L"b"), dxh::CommunicationsError_t);
        EXPECT_THROW(card.FreeSpace(L"file"), dxh::CommunicationsError_t);
        // A foreign card gives an exception, not the false that a missing file would give.
        EXPECT_THROW(card.FileExists(L"missing"), dxh::CommunicationsError_t);
    }
    EXPECT_EQ((std::vector<std::string>{"file", "id.txt"}), Names());
    Put(L"id.txt", "card A");  // without a zero at its end, but the same
    card.RenameFile(L"file", L"b");
    EXPECT_EQ("new", Content(L"b"));
}

TEST_F(DeviceXfer, AUnitWithoutAnIdIsKnownByItsPartNumber) {
    std::string description = dxh::testing::DescriptionFile("");
    description.replace(description.find("<Id>77"), 6, "<Id>0");
    Put(L"unit.xml", description);
    const auto file = dxh::BrelkoDeviceFileFactory_t().GetDeviceFile(mFolder + L"unit.xml");
    const dxh::DeviceXfer_t unit(mFolder, L"Unit", dxh::UnitAsOwner(*file, L"unit.xml"));
    EXPECT_FALSE(unit.FileExists(L"a"));
    // Nothing but the part number differs from the file that the owner was made from, so the
    // exception below comes from that.
    description.replace(description.find("B0412"), 5, "B0413");
    Put(L"unit.xml", description);
    EXPECT_THROW(unit.FileExists(L"a"), dxh::CommunicationsError_t);
}

TEST_F(DeviceXfer, PassesOverWhatIsNoFile) {
    Put(L"Locations/a.fit");
    const std::string folder = Narrow(mFolder) + "Locations/";
    // Besides a.fit there are a link to nowhere, a link to a file outside the root, a link to a
    // folder outside it, and a pipe, whose opening could block. All but the folder have the
    // extension that is searched for.
    std::filesystem::create_symlink("nowhere", folder + "b.fit");
    std::filesystem::create_symlink("/proc/self/comm", folder + "c.fit");
    std::filesystem::create_directory_symlink("/proc/self", folder + "d");
    ASSERT_EQ(0, mkfifo((folder + "e.fit").c_str(), 0600));
    std::vector<std::wstring> found;
    device.RecursiveFindFiles(L"Locations/*.fit", found);
    EXPECT_EQ(std::vector<std::wstring>{L"Locations/a.fit"}, found);
}

TEST_F(DeviceXfer, NeverReplacesAFolder) {
    Put(L"Brelko/GPX/track.gpx", "track");
    Put(L"file");
    // Both ways of putting a file in place, sending and renaming, must refuse a folder as the
    // target.
    EXPECT_THROW(Send("new", L"Brelko/GPX"), dxh::CommunicationsError_t);
    EXPECT_THROW(device.RenameFile(L"file", L"Brelko/GPX"), dxh::CommunicationsError_t);
    EXPECT_EQ("track", Content(L"Brelko/GPX/track.gpx"));
}

TEST_F(DeviceXfer, ReceivesFilesWithProgress) {
    Put(L"empty");
    device.ReceiveFile(L"empty", mFolder + L"new/folder/copy", progress, cancelled);
    // Even a file of 0 bytes has a total above 0, so the total isn't the size alone.
    EXPECT_EQ(2u, progress.Total());
    // The folders of the target were made on the way. The copy goes into the device's root, where
    // FileExists can see it.
    EXPECT_TRUE(device.FileExists(L"new/folder/copy"));
    EXPECT_THROW(device.ReceiveFile(L"missing", mFolder + L"copy", progress, cancelled),
                 dxh::CommunicationsError_t);
    // Unlike ReceiveFile, opening a missing file reports it by its result and doesn't throw.
    EXPECT_FALSE(device.OpenReadOnlyFile(L"missing"));
}

TEST_F(DeviceXfer, OpensTheStorageOfAnImageButMakesNone) {
    Put(L"BRELKO/maps.img", "maps");
    EXPECT_EQ(4u, device.MediaPointer(L"Brelko/Maps.img", true, L"", cancelled)->Size());
    // One byte is written over the first of the existing four, which turns "maps" into "Maps"
    // without shortening the file.
    device.MediaPointer(L"Brelko/Maps.img", false, L"", cancelled)->Write("M", 1);
    EXPECT_EQ("Maps", Content(L"BRELKO/maps.img"));
    // Opening for writing must not create the image either, as the listing below confirms.
    for (const bool readOnly : {true, false}) {
        EXPECT_THROW(device.MediaPointer(L"Brelko/new.img", readOnly, L"", cancelled),
                     dxh::FileNotFound_t);
    }
    EXPECT_EQ(std::vector<std::string>{"maps.img"}, Names(L"BRELKO"));
}

}  // namespace
