/*
 * Checks the default answers of the device base class through a minimal concrete device, and with
 * them some small helpers of the device library. The tests share no state and need no attached
 * device.
 */
#include "DXH/device.h"

#include <gtest/gtest.h>

#include "DXH/description/known_identifiers.h"
#include "DXH/device_record.h"
#include "DXH/files/device_paths.h"
#include "TUI/message_box.h"
#include "WIN/files/folders.h"

namespace {

// Overrides UniqueDeviceId besides the pure virtual methods, because the cache path is made from
// it.
class TestDevice_t : public dxh::Device_t {
public:
    explicit TestDevice_t(const dxh::Capabilities_t& capabilities) : mCapabilities(capabilities) {}
    const std::wstring& DisplayName() const override { return mName; }
    int ModelType() const override { return 0; }
    const dxh::Capabilities_t& Capabilities() const override { return mCapabilities; }
    // The number is above 2147483647, so a conversion to a signed int on the way to the path would
    // show.
    win::UniqueDeviceId_t UniqueDeviceId() const override { return {3900000000u, {}, {}}; }

private:
    std::wstring mName = L"Test";
    dxh::Capabilities_t mCapabilities;
};

TEST(Device, TakesMapsInEitherForm) {
    EXPECT_TRUE(TestDevice_t({1, 7}).SupportsMapXfer(tui::DummyMessageBox()));
    // Both sets hold 7, so it is 1 that makes the difference.
    EXPECT_FALSE(TestDevice_t({2, 7}).SupportsMapXfer(tui::DummyMessageBox()));
    EXPECT_FALSE(TestDevice_t({}).SupportsAny({}));
}

TEST(Device, HasAFolderForWhatCameFromIt) {
    const std::wstring folder = TestDevice_t({}).ReceiveLinkedPhotoLocation(L"Hike");
    EXPECT_EQ(win::AppDataPath(L"DeviceCache") + L"3900000000/LinkedPhotos/Hike/", folder);
}

TEST(XferTypes, AreASet) {
    const dxh::XferTypes_t all(true);
    const dxh::XferTypes_t points(false, true, true, false, false);
    EXPECT_TRUE(all.All());
    EXPECT_TRUE(dxh::XferTypes_t::Difference(all, all).None());
    EXPECT_EQ(points, dxh::XferTypes_t::Intersection(all, points));
    // The flags of points are the second and third, so the first, fourth and fifth remain.
    EXPECT_EQ(dxh::XferTypes_t(true, false, false, true, true),
              dxh::XferTypes_t::Difference(all, points));
}

TEST(DevicePaths, ModelNamesLoseTheirSoftware) {
    // The word is found in either case, and a part in brackets before it goes too. A text without
    // the word stays whole.
    const struct {
        const wchar_t* description;
        const wchar_t* model;
    } cases[] = {
        {L"Model X Software Version 2.10", L"Model X"},
        {L"Model Y (Beta) software", L"Model Y"},
        {L"Software", L""},
        {L"Model Z", L"Model Z"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.model, dxh::CleanupModelDescription(c.description));
    }
}

TEST(DeviceRecord, IsKnownByItsVolumeOrItsUnit) {
    // Path and unit are both set, so the test shows that the kind alone chooses between them.
    dxh::DeviceDb_t record{1, std::wstring(L"/media/CARD/"), 7};
    EXPECT_EQ((win::UniqueDeviceId_t{{}, std::wstring(L"/media/CARD/"), {}}),
              UniqueIdForDeviceDb(record));
    record.kind = 0;
    EXPECT_EQ((win::UniqueDeviceId_t{7u, {}, {}}), UniqueIdForDeviceDb(record));
}

TEST(KnownIdentifiers, HoldsOneRowForEachName) {
    const dxh::KnownIdentifiers_t known = dxh::KnownIdentifiers();
    EXPECT_EQ(27u, known.size());  // two of the 28 kinds share a name
    EXPECT_EQ(std::vector<std::wstring>{L"FIT"}, known.at(L"FIT_TYPE_8"));
    EXPECT_FALSE(known.contains(L"FIT_TYPE_6"));
}

}  // namespace
