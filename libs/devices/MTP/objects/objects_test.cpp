/*
 * Checks the operations on objects and the tree against a simulated device that serves the folder
 * "card" and follows a script of refusals, silences and odd manners. Plug makes a new device and
 * scans it; Walk, Send, Receive and Remove then act on paths below the storage, and share the
 * device, the tree and the progress. The tests compare the files on both sides, the size of the
 * tree and the operations that the device has recorded. Tell changes the script midway, so that
 * the first scan can pass and only what follows is disturbed.
 */
#include <gmock/gmock.h>

#include "FIL/file.h"
#include "MTP/exception.h"
#include "MTP/objects/file_operations.h"
#include "MTP/objects/tree.h"
#include "support/mtp_in_memory.h"
#include "support/test_folder.h"
#include "support/varied_bytes.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Error_t = glo::CommunicationsError_t;

class MtpObjects : public TestFolder_t {
protected:
    // The storage's files lie in "card/".
    void Plug(const std::string& script = "") {
        mDevice.emplace(Narrow(mFolder), "storage 1 3 card Card\n" + script);
        mStorage.objectId = L"1";
        mStorage.name = L"Card";
        mStorage.parentPath = mFolder + L"mirror";
        mStorage.isStorage = true;
        mStorage.storageType = 3;
        // The old handles mean nothing to the new device. This empties only the multimap; keys
        // that were once shared stay marked.
        mTree.clear();
        ASSERT_TRUE(mtp::ScanFileSystem(mDevice->manager, mStorage, mTree));
    }
    std::wstring At(const std::wstring& path) const { return mStorage.Path() + L"/" + path; }
    bool Walk(const std::wstring& path) {
        return mtp::ScanFileSystemAt(mDevice->manager, mStorage, At(path), mTree);
    }
    void Send(const std::string& content, const std::wstring& path) {
        // The local file stays behind, and some tests go on to use it.
        Put(L"source", content);
        fil::File_t source(mFolder + L"source");
        Send(source, path);
    }
    void Send(fil::File_t& source, const std::wstring& path) {
        mtp::TransferToDevice(mDevice->manager, mTree, mStorage, source, At(path), mProgress);
    }
    void Receive(const std::wstring& path, const std::wstring& localPath) {
        // The path must have been listed or sent before, since Find gives null for one that is not
        // in the tree.
        const std::wstring id = mTree.Find(At(path))->objectId;
        const auto size = mtp::KnownSize(mDevice->manager, id);
        // With a known size, a copy that ends early counts as a failure; 0 accepts any length.
        mtp::TransferFromDevice(mDevice->manager, id, size.value_or(0), localPath);
    }
    void Remove(const std::wstring& path) {
        mtp::RemoveFromDevice(mDevice->manager, mTree, At(path));
    }

    std::optional<MtpInMemory_t> mDevice;
    mtp::Object_t mStorage;
    mtp::FileSystemMap_t mTree;
    mtp::TransferProgress_t mProgress;
};

TEST_F(MtpObjects, FilesGoThereAndBack) {
    for (const char* manner : {"", "no-empty-packet", "split", "split\nno-empty-packet"}) {
        for (const std::string packet : {"64", "512", "1024"}) {
            Plug("packet " + packet + "\n" + manner);
            // The header of a data container takes 12 bytes, so 52, 500, 1012 and 4084 fill their
            // last packet exactly: 500 + 12 = 512. When the header travels apart, sizes such as
            // 4096 and 65536 do so. 499 and 501 lie on either side of a boundary.
            for (const int size : {0, 1, 52, 499, 500, 501, 1012, 4084, 4096, 65536, 200000}) {
                SCOPED_TRACE(packet + " " + manner + " " + std::to_string(size));
                const std::string content = VariedBytes(size);
                mProgress.Phase(thr::TransferPhase_t::Data, 1000000);
                // From the second size on, this replaces the file of the round before.
                Send(content, L"file");
                EXPECT_EQ(size, mProgress.Completed());
                Receive(L"FILE", mFolder + L"back");
                EXPECT_TRUE(Content(L"card/file") == content && Content(L"back") == content);
            }
            EXPECT_THAT(mDevice->Transcript(), Not(HasSubstr("empty packet")));
        }
    }
}

TEST_F(MtpObjects, SendsHeadersAsTheDeviceDoes) {
    // 1012 + 12 = 1024 bytes make two full packets of 512. With the header apart, 12 bytes go
    // first, then 512 and the remaining 500.
    for (const auto& [manner, packets] : {std::pair{"", "2\\*512"}, {"split", "12 512 500"}}) {
        Plug(manner);
        Send(VariedBytes(1012), L"file");
        // The first four bytes are the length 1024, lowest byte first. The eight dots stand for
        // the transaction's number, which may vary.
        EXPECT_THAT(mDevice->Transcript(),
                    testing::ContainsRegex("> data 00040000 0200 0d10 ........ packets " +
                                           std::string(packets) + "\n"));
    }
}

TEST_F(MtpObjects, ListsOnlyWhatPathsLeadThrough) {
    Put(L"card/BRELKO/BrelkoDevice.XML", "described");
    Put(L"card/.System/Maps/secret");
    Put(L"card/Other/file");
    // None of the phantoms has a name that is a single step of a path, so Add takes none of them.
    Plug("hide .System\nhide secret\nphantom 1 ..\nphantom 1 a/b\nphantom 1 .\nphantom 1 ''");
    EXPECT_EQ("described", Content(L"mirror/Card/BRELKO/BrelkoDevice.XML"));
    // The storage itself is one of the five.
    EXPECT_EQ(5u, mTree.size());
    EXPECT_FALSE(mTree.Find(At(L"other"))->vendorListed);
    // Reading the record also empties it, so the operations below belong to the next walk alone.
    mDevice->Transcript();
    EXPECT_TRUE(Walk(L".system\\maps/SECRET"));
    EXPECT_EQ("GetObjectInfo GetAllObjectHandles GetObjectInfo GetAllObjectHandles GetObjectInfo",
              mDevice->Operations());
    // Both folders on the way have been listed by now, so the tree alone gives the answer.
    EXPECT_FALSE(Walk(L".System/Maps/other"));
    // Without the slash this is "CardOther", which begins with the storage's path as a text but
    // lies outside of it.
    EXPECT_FALSE(
        mtp::ScanFileSystemAt(mDevice->manager, mStorage, mStorage.Path() + L"Other", mTree));
    EXPECT_EQ("", mDevice->Operations());

    Put(L"card/brelko/other");
    Plug("hide brelko");
    EXPECT_EQ("described", Content(L"mirror/Card/BRELKO/BrelkoDevice.XML"));
    plat::fs::RemoveAll(Narrow(mFolder + L"card/brelko"));

    Plug("hide .System\non GetAllObjectHandles refuse 0x2005");
    // A device that refuses the maker's listing merely has no such folder to show; that is no
    // error.
    EXPECT_FALSE(Walk(L".System"));
    plat::fs::RemoveAll(Narrow(mFolder + L"card/BRELKO"));
    Plug("hide .System");
    // Here the device would answer the maker's listing, but without the BRELKO folder on the card
    // the hidden one is not found.
    EXPECT_FALSE(Walk(L".System"));
}

TEST_F(MtpObjects, AListingThatFailedIsTriedAgain) {
    Put(L"card/Folder/file");
    for (const char* trouble :
         {"GetObjectHandles refuse 0x2002", "GetObjectHandles silent", "GetObjectHandles stall",
          "GetObjectInfo stall", "GetObjectInfo refuse 0x2019", "GetObjectInfo refuse 0x2002"}) {
        Plug();
        // Told only after the scan in Plug, so that the trouble strikes the walk.
        mDevice->Tell(std::string("on ") + trouble);
        EXPECT_THROW(Walk(L"Folder/file"), Error_t) << trouble;
        EXPECT_TRUE(Walk(L"Folder/file")) << trouble;
    }
    Put(L"card/Good");
    Plug("on GetObjectInfo refuse 0x200F");  // one object that is refused spoils no other
    EXPECT_TRUE(!Walk(L"Folder") && Walk(L"Good"));

    // While "Folder/file" is not described, its neighbour can be used, but no name is free.
    Put(L"card/Folder/good");
    Plug();
    mDevice->Tell("on GetObjectInfo none");  // of the folder
    mDevice->Tell("on GetObjectInfo refuse 0x2002\non GetObjectInfo none");
    // The requests use up the rules in turn: the folder passes, "file" is refused and "good"
    // passes. Later ones are all refused, so "file" stays undescribed.
    mDevice->Tell("always GetObjectInfo refuse 0x2002");
    EXPECT_TRUE(Walk(L"Folder/good"));
    EXPECT_THROW(Send("new", L"Folder/file"), Error_t);
    EXPECT_THROW(Send("new", L"Folder/GOOD"), Error_t);  // it could be that one's exact name
    EXPECT_THAT(mDevice->Operations(), Not(HasSubstr("Send")));
    mDevice->Tell("calm");
    // That "other" is missing can be said only now that each child has been described.
    EXPECT_TRUE(Walk(L"Folder/file") && !Walk(L"Folder/other"));
}

TEST_F(MtpObjects, NothingIsDeletedForAFileThatCannotBeSent) {
    Put(L"card/old", std::string(60, 'o'));
    Put(L"card/Folder/file");
    Plug("capacity 1 100");
    // One byte more than the whole capacity, so that even deleting the old file would not make
    // room.
    EXPECT_THROW(Send(std::string(101, 'n'), L"old"), mtp::StorageFull_t);
    // In turn: a folder, a way through a file, a way out of the storage, a path without a file
    // name, and a name too long for MTP, whose strings hold at most 255 characters with the
    // closing null.
    for (const std::wstring& path :
         {std::wstring(L"Folder"), {L"old/below"}, {L"../up"}, {L"a/"}, std::wstring(255, L'x')}) {
        EXPECT_THROW(Send("n", path), mtp::Exception_t);
    }
    // With the 12 bytes of the header this makes 0x100000000, one more than a 32-bit length can
    // state.
    std::filesystem::resize_file(mFolder + L"source", 0xFFFFFFF4);
    fil::File_t huge(mFolder + L"source");
    // There is room enough now, so only the size can be the reason to refuse.
    mDevice->Tell("capacity 1 9000000000");
    EXPECT_THROW(Send(huge, L"old"), mtp::Exception_t);
    EXPECT_THAT(mDevice->Operations(), Not(testing::ContainsRegex("Delete|Send")));

    mDevice->Tell("capacity 1 100");
    // 100 bytes fit only in place of the 60 old ones. The other spelling still finds the old file,
    // and the new one gets the name as it was asked for.
    Send(std::string(100, 'n'), L"OLD");
    EXPECT_THAT(mDevice->Operations(), testing::EndsWith("DeleteObject SendObjectInfo SendObject"));
    EXPECT_THAT(Names(L"card"), ElementsAre("Folder", "OLD"));
}

TEST_F(MtpObjects, AFailedSendingLeavesNoFileAndSaysSo) {
    Plug("on SendObject refuse 0x2002");
    EXPECT_THROW(Send("new", L"a/b/file"), mtp::Exception_t);
    // The device has made the object by the time its data is refused. Its handle is checked before
    // the deletion, so that no other object is hit.
    EXPECT_THAT(mDevice->Operations(), testing::EndsWith("SendObject GetObjectInfo DeleteObject"));
    EXPECT_FALSE(Walk(L"a/b/file"));

    struct Shrinking_t : fil::File_t {
        using File_t::File_t;
        // The file holds the three bytes of "new", so the data ends long before the announced
        // size.
        std::uint64_t Size() const override { return 2000; }
    } source(mFolder + L"source");
    EXPECT_THROW(Send(source, L"a/b/file"), mtp::Exception_t);
    EXPECT_THAT(Names(L"card/a/b"), ElementsAre());

    // What could not be cleared away is found and replaced the next time.
    mDevice->Tell("on SendObjectInfo silent");
    // The answer that is missing here would have told the handle of the new object.
    EXPECT_THROW(Send("new", L"a/b/file"), Error_t);
    Send("new", L"a/b/file");
    EXPECT_EQ("new", Content(L"card/a/b/file"));
}

TEST_F(MtpObjects, AFailedReceivingLeavesTheLocalFileAndTheDeviceAsTheyWere) {
    Put(L"card/file", VariedBytes(100000));
    Put(L"local/old", "old");
    // One trouble for each of the three attempts below.
    Plug("on GetObject stall 3\non GetObject refuse 0x2002\non GetObject refuse 0x2001");
    for (int i = 0; i < 3; ++i) {
        EXPECT_THROW(Receive(L"file", mFolder + L"local/old"), Error_t);
    }
    // No partial copy may be left beside the old file either.
    EXPECT_THAT(Names(L"local"), ElementsAre("old"));
    EXPECT_EQ("old", Content(L"local/old"));
    // Each write to this device fails for lack of space. The next transfer must work all the same.
    EXPECT_THROW(Receive(L"file", L"/dev/full"), base::except::Exception_t);
    Receive(L"file", mFolder + L"local/old");
    EXPECT_TRUE(Content(L"local/old") == Content(L"card/file"));
}

TEST_F(MtpObjects, Removing) {
    // "a.txt" and "a0" sort directly before and after the contents of "a", so a range that is too
    // wide would take them along.
    for (const wchar_t* name : {L"card/a/b/file", L"card/a.txt", L"card/a0"}) {
        Put(name);
    }
    Plug("on DeleteObject refuse 0x200F");
    // Folders are listed only on the way to a path, so this brings "b" and "file" into the tree.
    ASSERT_TRUE(Walk(L"a/b/file"));
    EXPECT_THROW(Remove(L"a"), mtp::Exception_t);
    // The empty path means the storage itself, which can't be removed.
    EXPECT_THROW(Remove(L""), mtp::Exception_t);
    EXPECT_EQ(6u, mTree.size());
    Remove(L"a");
    // The storage, "a.txt" and "a0" are left.
    EXPECT_EQ(3u, mTree.size());
    // The file vanishes without the tree knowing; removing it then must still clear its entry.
    plat::fs::Remove(Narrow(mFolder + L"card/a0"));
    Remove(L"a0");
    EXPECT_FALSE(Walk(L"a0"));
    EXPECT_THAT(Names(L"card"), ElementsAre("a.txt"));
}

TEST_F(MtpObjects, NamesThatDifferOnlyInCaseStayApart) {
    for (const char* file : {"a.gpx", "A.gpx", "Only.gpx", "b/x", "b/y", "B/x"}) {
        Put(L"card/" + plat::ReadableWide(file), file);
    }
    Plug();
    // "a.GPX" could mean two files, so it finds none. "B/y" finds none because "B" exists and has
    // no "y", while "B/X" can only mean "B/x".
    const struct {
        const wchar_t* path;
        const char* found;  // null when nothing is
    } cases[] = {{L"a.gpx", "a.gpx"},       {L"A.gpx", "A.gpx"}, {L"a.GPX", nullptr},
                 {L"ONLY.GPX", "Only.gpx"}, {L"b/x", "b/x"},     {L"B/X", "B/x"},
                 {L"B/y", nullptr},         {L"b/Y", "b/y"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(plat::ReadableUtf8(c.path));
        ASSERT_EQ(c.found != nullptr, Walk(c.path));
        if (c.found != nullptr) {
            Receive(c.path, mFolder + L"back");
            EXPECT_EQ(c.found, Content(L"back"));
        }
    }
    // Nothing gives way to a name that only resembles it, not even to one that was there before.
    Send("new", L"a.GPX");
    // In the second round both are gone, and "A.gpx" and "b" must not be taken in their place.
    for (int i = 0; i < 2; ++i) {
        Remove(L"a.gpx");
        Remove(L"B");
    }
    EXPECT_THAT(Names(L"card"), ElementsAre("A.gpx", "Only.gpx", "a.GPX", "b"));
    EXPECT_THAT(Names(L"card/b"), ElementsAre("x", "y"));
    // The key is still marked as shared, so this makes a new file and leaves "A.gpx" alone.
    Send("newer", L"a.gpx");
    EXPECT_EQ("A.gpx", Content(L"card/A.gpx"));
}

TEST_F(MtpObjects, FoldersAreMadeOnceAndOnlyInside) {
    Put(L"card/a/b/file");
    Plug();
    const auto create = [&](const std::wstring& path) {
        mtp::CreateFolder(mDevice->manager, mTree, mStorage, path);
    };
    // "A/B" can only mean the existing "a/b", so just "c" and "d" are made, inside of it.
    create(At(L"A/B/c/d/"));
    EXPECT_TRUE(plat::fs::IsFolder(Narrow(mFolder + L"card/a/b/c/d")));
    mDevice->Transcript();
    create(At(L"a/b/c"));
    EXPECT_THROW(create(mFolder + L"elsewhere"), mtp::Exception_t);
    // A folder that is known and a path outside of the storage are both settled without asking the
    // device.
    EXPECT_EQ("", mDevice->Operations());
}

}  // namespace
