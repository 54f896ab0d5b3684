/*
 * Checks how files and their dates pass between a volume and the copies on the computer. The two
 * devices here are ordinary DeviceXfer_t folders with one change each: Clock_t tells other dates
 * than the files have, and Meeting_t runs a second transfer in the middle of the first. The sync
 * functions thus work on real files in the test's folder.
 */
#include "DXH/files/device_cache.h"

#include <functional>
#include <utility>

#include "DXH/kinds/testing.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"

namespace {

// A device that has its own idea of when a file was changed.
class Clock_t : public dxh::DeviceXfer_t {
public:
    using Dating_t = long(long seconds);

    Clock_t(const std::wstring& root, Dating_t* dating)
        : DeviceXfer_t(root, L"Clock"), mDating(dating) {}
    // Only the date that is told changes. Setting a date still goes to DeviceXfer_t, so the file
    // on the volume gets the one it was given.
    glo::Time_t ModificationDate(const std::wstring& path) const override {
        return glo::Time_t(mDating(DeviceXfer_t::ModificationDate(path).Seconds()));
    }

private:
    // A plain function pointer, so the lambdas passed in can't capture anything.
    Dating_t* mDating;
};

// While it gives a file, another program comes for it.
class Meeting_t : public dxh::DeviceXfer_t {
public:
    using DeviceXfer_t::DeviceXfer_t;
    void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                     dxh::TransferProgress_t& progress,
                     thr::CancelRequested_t& cancelRequested) const override {
        DeviceXfer_t::ReceiveFile(path, localPath, progress, cancelRequested);
        // Emptied before the call, because the other program comes through this method again and
        // would otherwise call itself without end.
        if (const auto other = std::exchange(otherProgram, nullptr)) {
            other();
        }
    }

    // Mutable because ReceiveFile() is const and has to empty it.
    mutable std::function<void()> otherProgram;
};

class DeviceCache : public dxh::testing::VolumeFixture_t {
protected:
    static long DateOf(const std::wstring& path) {
        return win::FileModificationDate(path).Seconds();
    }
};

}  // namespace

TEST_F(DeviceCache, OnlyOurOwnFilesTakeTheDateOfTheDevice) {
    // Odd on purpose: the FAT case turns it into 1'600'000'000, which must still count as the same
    // date.
    constexpr long cChanged = 1'600'000'001;
    constexpr long cOther = 1'700'000'000;
    const struct {
        const char* what;
        Clock_t::Dating_t* dating;
        long dateInCache;
        bool isSentAgain;  // the user's own file
    } cases[] = {
        {"any date", [](long date) { return date; }, cChanged, false},
        {"FAT", [](long date) { return date - date % 2; }, cChanged, false},
        {"its own date", [](long) { return cOther; }, cOther, true},
    };
    const std::wstring own = mFolder + L"own.jpg";
    // IsFromDevice() accepts the system's folder for caches too, so this file may take the
    // device's date, while own.jpg may not.
    const std::wstring cached = win::ApplicationCachePath(L"DeviceCache") + L"cached.jpg";
    Put(L"own.jpg", "photo");
    win::EnsureValidPath(cached);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Put(L"volume/.keep");
        const Clock_t files(mFolder + L"volume/", c.dating);
        win::CopyFile(own, cached);
        for (const std::wstring& path : {own, cached}) {
            win::SetFileWriteTimeStamp(path, glo::Time_t(cChanged));
            EXPECT_TRUE(dxh::SyncCacheFileToDevice(files, path, L"a.jpg", mContext));
            // The second call copies again only if the dates still differ. With its own date the
            // device tells cOther: the cached file has taken that over, but the user's file has
            // kept cChanged.
            EXPECT_EQ(dxh::SyncCacheFileToDevice(files, path, L"a.jpg", mContext),
                      path == own && c.isSentAgain);
            // The next path must find no file on the device, or its first call might have nothing
            // to copy.
            files.RemoveFile(L"a.jpg");
        }
        EXPECT_EQ(DateOf(own), cChanged);
        EXPECT_EQ(DateOf(cached), c.dateInCache);
    }
}

TEST_F(DeviceCache, ACopyOfAnUndatedFileIsAsOldAsItself) {
    Put(L"volume/a.jpg", "photo");
    // Zero seconds mean that the device tells no date, so the copy keeps the time at which it was
    // written.
    const Clock_t files(mFolder + L"volume/", [](long) { return 0L; });
    const std::wstring copy = mFolder + L"cache/a.jpg";
    EXPECT_TRUE(dxh::SyncDeviceFileToCacheFile(files, L"a.jpg", copy, mCancel, mProgress));
    EXPECT_GT(DateOf(copy), 1'600'000'000);
}

TEST_F(DeviceCache, TwoProgramsCanReceiveTheSameFile) {
    Put(L"volume/a.jpg", "photo");
    const Meeting_t files(mFolder + L"volume/", L"Meeting");
    // Runs once as the outer transfer and once from inside it. Neither finds a copy in the cache
    // when it starts, so both receive the file and return true; the inner one commits first and
    // the outer one then replaces its file.
    const auto receive = [&] {
        const std::wstring copy = mFolder + L"cache/a.jpg";
        EXPECT_TRUE(dxh::SyncDeviceFileToCacheFile(files, L"a.jpg", copy, mCancel, mProgress));
        EXPECT_EQ(Content(L"cache/a.jpg"), "photo");
    };
    files.otherProgram = receive;
    receive();
    // Neither transfer may leave its temporary file behind.
    EXPECT_EQ(Names(L"cache/").size(), 1u);
}
