/*
 * Drives the controller against an emulated device and judges it both by its results and by the
 * transcript of what the device was sent. A script sets how the device behaves: which interfaces
 * it has, which storages, and which requests stall or are refused. The work happens inside Run,
 * through the one controller of the program, so a test that needs a fresh session calls
 * DeviceRemoved and lets the next use of the key open the device again.
 */
#include "MTP/devices/controller.h"

#include <gmock/gmock.h>

#include "FIL/error.h"
#include "MTP/exception.h"
#include "MTP/reading/readers.h"
#include "support/emulated_mtp_device.h"
#include "support/varied_bytes.h"

namespace {

using mtp::Controller;

constexpr wchar_t cKey[] = L"1-2.3#3A91";

// Overlapping matches count too, since the search goes on one character after the last match:
// "aaa" holds "aa" twice.
int Count(const std::string& text, const std::string& part) {
    int count = 0;
    for (auto at = text.find(part); at != text.npos; at = text.find(part, at + 1)) {
        ++count;
    }
    return count;
}

// The one file in the root of the one storage.
mtp::ObjectRef_t OnlyFile() {
    std::list<mtp::Object_t> storages;
    Controller().GetStorages(cKey, storages);
    mtp::FileSystemMap_t tree;
    EXPECT_TRUE(Controller().ScanFileSystem(cKey, storages.front(), tree));
    // The session of the tree goes into the reference, which is why it turns stale once the device
    // has been closed and opened again.
    return {cKey, tree.ChildrenOf(storages.front()).at(0).objectId, tree.session};
}

TEST(MtpController, FindsDevicesByTheNameOfAnInterface) {
    const std::pair<const char*, bool> cases[] = {{"interface mtp", true},
                                                  {"second-interface", true},
                                                  {"interface MTP1", false},
                                                  {"interface ''", false},
                                                  {"broken-descriptor", false}};
    for (const auto& [script, isFound] : cases) {
        SCOPED_TRACE(script);
        EmulatedMtpDevice_t(script).Run([isFound = isFound] {
            const mtp::Drives_t found = {{cKey, L"Summit 7"}};
            EXPECT_EQ(isFound ? found : mtp::Drives_t(), Controller().GetMtpDrives());
            // The place is right and the serial number is not. The key is compared as a whole, so
            // this must not open the device that is there.
            EXPECT_FALSE(Controller().IsBrelkoMtpDevice(L"1-2.3#another"));
            EXPECT_EQ(isFound, Controller().IsBrelkoMtpDevice(cKey));
        });
    }
}

TEST(MtpController, OpensAndClosesASession) {
    const struct {
        // The last word of `closing` follows the session: "session 7" ends with 07000000, while
        // "session 0" costs one more reset and ends with 01000000.
        const char* script;
        const char* closing;  // empty: it does not open
        int resets;
    } cases[] = {
        {"", "02000000 01000000", 1},
        {"session 7", "02000000 07000000", 1},
        {"session 0", "02000000 01000000", 2},
        {"on OpenSession stall", "02000000 01000000", 2},
        {"always OpenSession refuse 0x2002", "", 2},
        {"busy", "", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        EmulatedMtpDevice_t device(c.script);
        device.Run([&] {
            EXPECT_EQ(*c.closing != '\0', Controller().IsBrelkoMtpDevice(cKey));
            Controller().DeviceRemoved(cKey);
            // The bool counts as 1 or 0, so exactly one closing command is expected. Where
            // `closing` is empty, the text searched for is only "0100 0310 ", which then must not
            // occur at all.
            EXPECT_EQ(*c.closing != '\0',
                      Count(device.Transcript(), std::string("0100 0310 ") + c.closing));
            // Closing resets a device whose interface was claimed, which accounts for the single
            // reset of the plain case. A busy interface is never claimed, hence 0.
            EXPECT_EQ(c.resets, Count(device.Transcript(), "reset\n"));
        });
    }
}

TEST(MtpController, AClosedDeviceDoesNotPretend) {
    EmulatedMtpDevice_t("busy").Run([] {
        mtp::FileSystemMap_t tree;
        EXPECT_THROW(Controller().BytesAvailable(cKey, L"1"), mtp::Exception_t);
        EXPECT_THROW(Controller().ReceiveFile({cKey, L"1"}, 0, L"/dev/null"), mtp::Exception_t);
        // In an open session, RemoveFromDevice passes silently over a path that the tree lacks, so
        // this exception can only come from the closed device.
        EXPECT_THROW(Controller().RemoveObject(cKey, tree, L"/a"), mtp::Exception_t);
        EXPECT_THROW(Controller().CreateFolder(cKey, tree, {}, L"/a"), mtp::Exception_t);
        EXPECT_FALSE(Controller().ScanFileSystem(cKey, {}, tree));
    });
}

TEST(MtpController, ReadsInPagesAndKeepsNoneThatFailed) {
    EmulatedMtpDevice_t device("storage 1 4 card Card\non GetPartialObject stall 2");
    const std::string content = VariedBytes(5000);
    device.Put("card/file", content);
    device.Run([&] {
        mtp::CachedReadFile_t file(OnlyFile(), L"/file");
        std::string read(10000, '\0');
        EXPECT_THROW(file.Read(read.data(), read.size()), fil::MediaUnavailable_t);
        // The failed read must have left the position at the start: this one asks for 10000 bytes
        // and gets all 5000.
        read.resize(file.Read(read.data(), read.size()));
        EXPECT_TRUE(read == content);
        EXPECT_EQ(500u, file.ReadAt(4500, read.data(), 1000));
        EXPECT_EQ(3, Count(device.Transcript(), "> GetPartialObject"));

        mtp::CardMedia_t medium(OnlyFile(), L"name");
        medium.Seek(4488);
        // From 4488 to the end there are 5000 - 4488 = 512 bytes, one fewer than asked for.
        EXPECT_EQ(512u, medium.Read(read.data(), 513));
        EXPECT_EQ(content.substr(4488), read.substr(0, 512));

        // In the next session its handle may name another file.
        const auto clone = file.CloneForRead();
        Controller().DeviceRemoved(cKey);
        const mtp::ObjectRef_t again = OnlyFile();
        EXPECT_THROW(clone->Read(read.data(), 1), fil::MediaUnavailable_t);
        // One request more than before, and the card medium has read in between: the stale clone
        // fails without asking the device.
        EXPECT_EQ(4, Count(device.Transcript(), "> GetPartialObject"));

        device.Tell("on GetObjectInfo refuse 0x2002\nsize 0xFFFFFFFF");
        EXPECT_THROW(mtp::CachedReadFile_t(again, L"/refused"), fil::MediaUnavailable_t);
        EXPECT_THROW(mtp::CachedReadFile_t(again, L"/huge"), fil::MediaUnavailable_t);
    });
}

}  // namespace
