/*
 * Checks the product directory and the code around it: reading product files, telling listeners,
 * filtering, selection, reminders, stored settings and the grouping of names. Tests of the
 * Directory fixture write product files into a test folder or make products in memory. They then
 * use either a directory of their own, which starts empty of other tests' products, or the shared
 * one of the process. Small fakes stand in for listeners, filters, the map access and the desktop,
 * and some of them have to be taken back before they go out of scope.
 */
#include "TDB/product_dir.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "GEO/polyline.h"
#include "GLO/text.h"
#include "TDB/bad_product.h"
#include "TDB/bundles/installed_products.h"
#include "TDB/installed_maps.h"
#include "TDB/map_access.h"
#include "TDB/product_selection.h"
#include "TDB/registry.h"
#include "TDB/utilities.h"
#include "WIN/desktop.h"
#include "WIN/files/folders.h"
#include "base/shutdown.h"
#include "support/product_files.h"
#include "support/test_folder.h"

// The registry only passes it on.
class mpl::Map_t {};

namespace {

using namespace product_files;
using namespace std::chrono_literals;
using namespace tdb;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

// Writes the calls of the directory and of the selection into one string, so a single comparison
// checks their kind, number and order. onUpdate lets a test act from inside the call.
struct Listener_t : ProductDirListener_t, ProductSelectionListener_t {
    void ProductDirUpdate() override {
        heard += "update ";
        onUpdate();
    }
    void ProductRemoved(const std::uint32_t& id) override { heard += std::to_string(id) + " "; }
    void ProductUpdate() override { heard += "selected "; }

    std::string heard;
    std::function<void()> onUpdate = [] {};
};

struct OnlyOdd_t : ProductFilterIntf_t {
    bool IsAllowed(const Product_t& product) override { return product.Id() % 2 == 1; }
};

// Acts as the process's map access for as long as it exists, so a test decides by its place in the
// code from when on maps can be asked. Its box spans latitudes 10 to 20, whose middle, 15, turns
// up in the test of projection angles.
struct Maps_t : MapAccess_t {
    Maps_t() { SetMapAccess(this); }
    ~Maps_t() override { SetMapAccess(nullptr); }
    bool IsOpen(const mpl::Map_t&) const override { return true; }
    geo::Box_t Extents(const mpl::Map_t&) const override {
        return {geo::Position_t::FromDegrees(20, 1), geo::Position_t::FromDegrees(10, 0)};
    }
    bool RequiresNagMessage(const Product_t&, std::uint32_t id) const override { return id == 3; }
};

// Reaches a product's settings without going through Registry(), to plant values or to look at the
// stored bytes.
win::RegKey_t SettingsOf(std::uint32_t id) {
    return {win::SettingsKey(), L"Products/" + std::to_wstring(id)};
}

// Tests that use the directory of the process give their products ids of their own.
class Directory : public TestFolder_t {
protected:
    // Lets a directory without any files be built. The switch belongs to the process, so setting
    // it here also undoes the test that turns it off.
    Directory() { ProductDir_t::AllowNoMap(true); }

    // Installing an id again replaces both its file and its description. The id in the file's
    // content may differ from the one given here.
    ProductInfo_t& Install(std::uint32_t id, const std::string& file) {
        const std::wstring name = std::to_wstring(id) + L".tdb";
        Put(name, file);
        return mInfos[id] = {.tdbFile = mFolder + name, .productFolder = mFolder};
    }
    static Family_t Family(std::uint16_t id) {
        return {id,
                L"Family",
                InstallType_t::Card,
                FileSystemType_t::Device,
                {},
                Family_t::ExtraFiles_t{{L"Trails", L"t"}}};
    }

    ProductInfos_t mInfos;
};

// Goes through the three outcomes of the id check. Described 3 with 2 in the file is the accepted
// swap, and the product is found under 2. A second file that also says 2 is a duplicate. Described
// 2 with 4 in the file is a mismatch.
TEST_F(Directory, ChecksTheIdsOfFiles) {
    const auto build = [&] { ProductDir_t({}, mInfos); };
    Install(3, Product(2, "swapped"));
    EXPECT_TRUE(ProductDir_t({}, mInfos).HasProduct(2));
    Install(2, Product(2, "twice"));
    EXPECT_THAT(build, ThrowsMessage<BadProductInstallation_t>(HasSubstr("Duplicate product ID")));
    Install(2, Product(4, "other"));
    EXPECT_THAT(build, ThrowsMessage<BadProductInstallation_t>(HasSubstr("Mis-matched")));
}

TEST_F(Directory, TellsOfChangesAndKeepsWhatItHandedOut) {
    ProductDir_t directory({}, {});
    Listener_t listener;
    directory.AddListener(&listener);
    // The third call repeats a taken id, so these give two updates, not three.
    for (const std::uint32_t id : {65537, 65538, 65537}) {
        directory.AddProduct(Family(1), Product_t(id));
    }
    const Product_t& product = directory.FindProduct(65538);
    const Family_t& family = directory.FindFamily(1);
    glo::AutoPtr<ProductFilterIntf_t> filter(new OnlyOdd_t);
    // The filter refuses 65538, and the third update, which has no id before it, comes from the
    // no-map product: its removal is announced as an update alone. Removing 65538 takes family 1
    // along, although 65537 stays.
    directory.ApplyFilter(filter);
    // Even, so the filter refuses it. Neither the product nor its family is entered, and
    // FindFamily(1) below still fails.
    directory.AddProduct(Family(1), Product_t(65540));
    EXPECT_THROW(directory.FindFamily(1), ProductDir_t::ProductNotFound_t);
    // This was the last product. Listeners hear that it goes, but the exception comes before the
    // update, so the expected string ends with the id.
    EXPECT_THROW(directory.RemoveProduct(65537), NoProductsInstalled_t);
    EXPECT_EQ("update update update 65538 update 65537 ", listener.heard);
    // Both references were taken before the removals and must still be readable. A product made
    // from a bare id is named "No Map".
    EXPECT_EQ(L"No Map Family", product.Name() + L" " + family.Name());
}

TEST_F(Directory, WithoutMapsTellsWhereItLooked) {
    ProductDir_t::AllowNoMap(false);
    // One of the searched folders is enough to show that the message lists them.
    const std::string folder = plat::ReadableUtf8(*win::UsersAppSupportPath(gcMapsFolder));
    EXPECT_THAT([] { ProductDir_t({}, {}); },
                ThrowsMessage<NoProductsInstalled_t>(HasSubstr(folder)));
}

// Checks two promises of RemoveListener. A listener removed from within a call to another one must
// not be called in that same round. A removal from a second thread must wait until a running call
// to that listener has ended.
TEST_F(Directory, NeverCallsAListenerThatWasRemoved) {
    ProductDir_t directory({}, {});
    Listener_t listeners[2];
    std::promise<void> called;
    std::atomic<bool> hasReturned = false;
    listeners[0].onUpdate = [&] {
        directory.RemoveListener(&listeners[1]);
        // From here on the main thread tries to remove this listener. The pause gives it time to
        // return too early, which would leave hasReturned false at the check.
        called.set_value();
        std::this_thread::sleep_for(50ms);
        // Also shows that the directory can be read from within a call, and that the product is
        // there before the update is told.
        hasReturned = directory.HasProduct(1);
    };
    directory.AddListener(&listeners[0]);
    directory.AddListener(&listeners[1]);
    // Declared after all that it uses, so it is joined before any of that is destroyed.
    const std::jthread worker([&] { directory.AddProduct({}, Product_t(1)); });
    called.get_future().wait();
    directory.RemoveListener(&listeners[0]);
    EXPECT_TRUE(hasReturned);
    EXPECT_EQ("", listeners[1].heard);
}

// A worker adds product 2 and is held up inside the old filter while the main thread sets a new
// one that refuses 2. ApplyFilter has to wait for the whole addition and then remove the product.
// If the two could overlap, 2 might enter the table after the new filter had looked through it.
TEST_F(Directory, ANewFilterSeesAProductThatIsJustBeingAdded) {
    struct Slow_t : ProductFilterIntf_t {
        explicit Slow_t(std::promise<void>& asked) : asked(asked) {}
        bool IsAllowed(const Product_t& product) override {
            if (product.Id() == 2) {
                // A promise can be set just once. The slow filter is asked about product 2 a
                // single time, by the worker's AddProduct.
                asked.set_value();
                std::this_thread::sleep_for(50ms);
            }
            return true;
        }
        std::promise<void>& asked;
    };
    ProductDir_t directory({}, {});
    // Its id is odd, so one product remains under the second filter and RemoveProduct does not
    // throw.
    directory.AddProduct({}, Product_t(1));
    std::promise<void> asked;
    glo::AutoPtr<ProductFilterIntf_t> filter(new Slow_t(asked));
    directory.ApplyFilter(filter);

    std::thread worker([&] { directory.AddProduct({}, Product_t(2)); });
    asked.get_future().wait();
    // ApplyFilter released the pointer, so the same variable can take the next filter.
    filter.Reset(new OnlyOdd_t);
    directory.ApplyFilter(filter);
    worker.join();
    EXPECT_FALSE(directory.HasProduct(2));
}

// Finds most under the thread sanitizer.
TEST_F(Directory, ServesSeveralThreads) {
    const mpl::Map_t map;
    ProductSelection_t selection;
    // Each thread has a family of its own. Two threads never add the same id, and removing a
    // product, which takes its family along, does not disturb the others.
    const auto plugCardsIn = [&](std::uint16_t family) {
        for (std::uint16_t number = 1; number <= 100; ++number) {
            const std::uint32_t id = MakeProductId(family, number);
            Listener_t listener;
            ProductDir().AddListener(&listener);
            ProductDir().AddProduct(Family(family), Product_t(id));
            selection.CurrentProduct(id);
            // The selection is shared, so this may be a product that another thread has just
            // chosen. The check therefore uses a value that is the same for all of them.
            EXPECT_EQ(35, selection.CurrentProduct().ProjectionAngle(map));
            EXPECT_TRUE(InstalledMaps().Contain(id, 1) && IndexedProducts().IsFullyIndexed(id));
            EXPECT_THAT(GetProductsString(), HasSubstr(L"Map Id: " + std::to_wstring(id)));
            ProductDir().RemoveProduct(id);
            // Has to come before the listener goes out of scope. Afterwards nobody writes to
            // `heard`, so it can be read without a lock.
            ProductDir().RemoveListener(&listener);
            // The listener also hears of the other threads' products, so the test looks for its
            // own id rather than for the whole text.
            EXPECT_THAT(listener.heard, HasSubstr(std::to_string(id)));
        }
    };
    std::vector<std::jthread> threads;
    for (const std::uint16_t family : {101, 102, 103, 104}) {
        threads.emplace_back(plugCardsIn, family);
    }
}

TEST_F(Directory, FindsTheBaseMapThatCameWithTheProgram) {
    using enum win::LocationType_t;
    const std::vector locations(BundleLocations().begin(), BundleLocations().end());
    // Stops the test here if there are fewer, since the lines below index up to 2.
    ASSERT_GE(locations.size(), 3u);
    EXPECT_EQ(std::pair(AppResources, win::AppResourcesPath()), locations[0]);
    EXPECT_EQ(std::pair(UserAppSupport, *win::UsersAppSupportPath(L"Maps")), locations[1]);
    EXPECT_EQ(LocalAppSupport, locations[2].first);

    const auto add = [&](std::uint32_t id, InstallType_t type, const std::wstring& baseMap) {
        ProductInfo_t& info = Install(id, Product(id, ""));
        info.installType = type;
        info.baseMapFolder = baseMap;
        ProductDir().AddProduct({}, ReadProduct(info));
    };
    // The resource path is put in capitals, so it has to be recognised whatever its case.
    const std::wstring shipped = glo::toupperstr(win::AppResourcesPath()) + L"a.qmap/base/";
    // Product 51 is of the right type but its base map lies elsewhere. Product 52 lies below the
    // shipped folder, but one level deeper and with another type. Neither counts, so the search
    // fails until 53 comes.
    add(51, InstallType_t::Bundle, mFolder);
    add(52, InstallType_t::Legacy, shipped + L"other/");
    EXPECT_THROW(BundleLocations().DefaultApplicationProduct(), ProductDir_t::ProductNotFound_t);
    add(53, InstallType_t::Bundle, shipped);
    EXPECT_EQ(shipped, BundleLocations().DefaultApplicationProduct());
}

// The ids run from 61 to 64. Version 410 is the highest and belongs to 62 and 64; their names are
// equal, so the lower id comes first and wins.
TEST_F(Directory, GivesTheFirstOfTheNewestVersion) {
    std::uint32_t id = 60;
    for (const std::uint16_t version : {300, 410, 350, 410}) {
        ProductDir().AddProduct({}, Product_t(Product_t::CardValues_t{
                                        .name = L"Lakes v1", .id = ++id, .version = {version}}));
    }
    VersionedProducts_t products;
    ProductDir().GetVersionedProducts(products);
    EXPECT_EQ(62u, products.at(L"Lakes").LatestVersionProduct().Id());
}

// All three have version 100, so the date in the name decides: 62 has June 2024, 61 May 2024 and
// 63 December 2023.
TEST_F(Directory, GivesTheNewestDateOfOneVersion) {
    std::uint32_t id = 60;
    for (const wchar_t* name : {L"Lakes 2024-05-12", L"Lakes 2024-06-12", L"Lakes 2023-12-30"}) {
        ProductDir().AddProduct(
            {}, Product_t(Product_t::CardValues_t{.name = name, .id = ++id, .version = {100}}));
    }
    VersionedProducts_t products;
    ProductDir().GetVersionedProducts(products);
    EXPECT_EQ(62u, products.at(L"Lakes").LatestVersionProduct().Id());
}

TEST_F(Directory, RemindsOfTheNewestOfAGroupWhenItIsDue) {
    constexpr long cDay = 86400;
    const long now = glo::Time_t().Seconds();
    // The regions 1 and 2 are groups, of which one is empty.
    const std::string groups = Record('B', U32(1) + U32(0) + Box(2, 2, 1, 1) + Text("All")) +
                               Record('B', U32(2) + U32(1) + Box(2, 2, 1, 1) + Text("None"));
    // `group` puts products together for the reminder, `days` is the age of the file, and `region`
    // is the leaf that the map access is asked about.
    const auto install = [&](std::uint32_t id, int version, int group, int days, int region) {
        const auto& info =
            Install(id, Product(id, "", version, RestWith(0, group)) + groups + Leaf(region, 1));
        // The age is taken from the time of the file's last change, so the test sets that back.
        plat::fs::SetModified(Narrow(info.tdbFile), now - days * cDay);
    };
    install(11, 100, 1, 366, 3);
    install(12, 120, 1, 366, 3);
    install(13, 120, 1, 366, 3);
    // 364 days is not yet due while 366 is, which puts the limit between them.
    install(14, 100, 2, 364, 3);
    install(15, 100, 3, 366, 4);  // its map does not ask
    const auto due = [&] {
        std::vector<std::uint32_t> ids;
        ProductDir_t({}, mInfos).GetProductsToNag(ids);
        return ids;
    };
    // Without a map access no product is due.
    EXPECT_THAT(due(), ElementsAre());
    const Maps_t maps;
    // Products 11, 12 and 13 share group 1. Version 120 beats 100, and of the two with 120 the
    // first, 12, is taken. Product 14 is too recent, and the map access says no to region 4 of
    // product 15.
    EXPECT_THAT(due(), ElementsAre(12));

    Registry().SetProductNagDate(12);
    // Product 12 has just been reminded of, so any product that is due must be 14. A reminder 31
    // days ago makes it due although its file is 364 days old. A date in the far future does not,
    // and is read back below as about now.
    for (const long reminded : {now - 31 * cDay, std::numeric_limits<long>::max()}) {
        SettingsOf(14).SetBinaryValue(L"UpdateQuery", &reminded, sizeof reminded);
        EXPECT_EQ(reminded < now ? 1u : 0u, due().size());
    }
    EXPECT_NEAR(now, Registry().GetProductNagDate(14)->Seconds(), 200);
}

// Regions 42 and 43 cover the same square at the start of the line and 44 lies away from it. Files
// exist for 42 and 44, so just 42 is both installed and on the line.
TEST_F(Directory, FindsInstalledRegionsAlongALine) {
    constexpr std::uint32_t cId = 0x90001;
    ProductInfo_t& info =
        Install(cId, Product(cId, "Part") + Leaf(42, 0, Box(1, 1, 0, 0)) +
                         Leaf(43, 0, Box(1, 1, 0, 0)) + Leaf(44, 0, Box(9, 1, 8, 0)));
    info.isPartiallyInstalled = true;
    // Leading zeros and capitals in a file name must not hide the region.
    Put(L"0042.IMG");
    Put(L"44.img");
    const Product_t product = ReadProduct(info);
    ProductDir().AddProduct(Family(9), product);

    geo::Polyline_t line;
    for (const auto& [latitude, longitude] : {std::pair(0, 0), {0, 9}, {9, 9}}) {
        line.push_back(geo::Position_t::FromDegrees(latitude, longitude));
    }
    // Two old entries show how the functions treat the list: the first one overwrites from the
    // front and leaves the second 99, while GetRegions appends 42 and 44.
    std::vector<std::uint32_t> ids = {99, 99};
    GetIntersectingRegions(line, product, ids);
    GetRegions(product, ids);
    EXPECT_THAT(ids, ElementsAre(42, 99, 42, 44));

    ProductDir().RemoveProduct(cId);
    // The new file is not noticed at once: the next call still gives 42 and 44. After the product
    // has been added again, 43 appears too.
    Put(L"43.img");
    ids.clear();
    GetRegions(product, ids);  // whoever is at work goes on
    ProductDir().AddProduct(Family(9), product);
    GetRegions(product, ids);
    EXPECT_THAT(ids, ElementsAre(42, 44, 42, 43, 44));

    // The id 0x90001 is number 1 of family 9, so the answers about trails and the file system come
    // from the family added above.
    EXPECT_TRUE(SupportsNamedTrails(cId) && IndexedProducts().IsFullyIndexed(cId));
    EXPECT_EQ(FileSystemType_t::Device, product.FileSystemType());
    EXPECT_THAT(
        [&] { product.RegionDir()->Region(7); },
        ThrowsMessage<RegionDir_t::RegionNotFound_t>(HasSubstr("Name: Part\nRegion ID: 7")));
    // The same question is asked twice on purpose: for an unknown product the first call throws
    // and the second answers false.
    EXPECT_THROW(InstalledMaps().Contain(cId + 1, 1), ProductDir_t::ProductNotFound_t);
    EXPECT_FALSE(InstalledMaps().Contain(cId + 1, 1));
}

TEST_F(Directory, TheSelectionOutlivesItsProduct) {
    ProductSelection_t selection;
    Listener_t listener;
    selection.AddListener(&listener);
    EXPECT_THROW(selection.CurrentProduct(), NoProductSelected_t);
    ProductDir().AddProduct({}, Product_t(21));
    selection.CurrentProduct(21);
    ProductDir().RemoveProduct(21);
    // Choosing the product that is already selected is no change. It does not fail, though the
    // directory no longer has the product, and the listener hears nothing more.
    selection.CurrentProduct(21);
    // A failed choice leaves the selection at 21.
    EXPECT_THROW(selection.CurrentProduct(22), ProductDir_t::ProductNotFound_t);
    EXPECT_EQ(21u, selection.CurrentProduct().Id());
    EXPECT_EQ("selected ", listener.heard);
}

TEST_F(Directory, ProjectsAtTheMiddleOfAProduct) {
    const mpl::Map_t map;
    const auto product = [&](const std::string& regions) {
        return ReadProduct(Install(31, Product(31, "") + regions));
    };
    // Latitudes 50 to 60 give 52.5 here, but their middle, 55, at the longitudes of the next line,
    // so the longitude matters too.
    EXPECT_NEAR(52.5, product(Leaf(1, 0, Box(60, -100, 50, -120))).ProjectionAngle(map), 1e-6);
    EXPECT_NEAR(55, product(Leaf(1, 0, Box(60, 20, 50, 10))).ProjectionAngle(map), 1e-6);
    // The middle would be 22.5, yet the angle is 35, the same as for a product without regions.
    EXPECT_EQ(35, product(Leaf(1, 0, Box(45, 1, 0, 0))).ProjectionAngle(map));
    EXPECT_EQ(35, product("").ProjectionAngle(map));
    const Maps_t maps;
    const Product_t asked = product("");
    // With a map access, a product without regions takes the middle of the map's extents, 10 to
    // 20.
    EXPECT_NEAR(15, asked.ProjectionAngle(map), 1e-6);
    asked.UserProjectionAngle(89);
    // The angle was already worked out for this object and stays. The copy below works it out anew
    // and then takes the user's 89.
    EXPECT_NEAR(15, asked.ProjectionAngle(map), 1e-6);
    EXPECT_EQ(89, Product_t(asked).ProjectionAngle(map));
    asked.UserProjectionAngle(90);
    // 90 is out of range and leaves the user's angle unknown.
    EXPECT_FALSE(asked.UserProjectionAngle().IsKnown());
}

TEST_F(Directory, RevealsTheBundleOfADamagedProduct) {
    struct Desktop_t : win::Desktop_t {
        explicit Desktop_t(std::wstring& shown) : shown(shown) {}
        bool Reveal(const std::wstring& item, const std::wstring&) override {
            shown = item;
            return true;
        }
        std::wstring& shown;
    };
    std::wstring shown;
    win::SetDesktop(std::make_unique<Desktop_t>(shown));
    const std::wstring maps = *win::UsersAppSupportPath(L"Maps");
    // The path is cut after the folder that ends in .qmap, however deep the rest goes. The second
    // case shows the same for a folder outside the usual place.
    RevealInstallation(maps + L"/a.qmap/deep/er/");
    EXPECT_EQ(maps + L"/a.qmap", shown);
    RevealInstallation(mFolder + L"b.qmap/product/");
    EXPECT_EQ(mFolder + L"b.qmap", shown);
    // The fake refers to `shown`, so it has to go before that variable does.
    win::SetDesktop(nullptr);
}

// EXPECT_EXIT runs the alert in a child process and compares what that writes to stderr. The three
// texts there prove the order: the question, the revealed bundle, then the shutdown handlers, all
// before an exit with code 0.
TEST_F(Directory, TheAlertsSecondButtonRevealsBeforeTheProgramEnds) {
    struct Desktop_t : win::Desktop_t {
        std::size_t Ask(const win::Question_t& question) override {
            std::fprintf(stderr, "%ls, ", question.buttons.at(1).c_str());
            // Buttons are counted from 0, so this presses the second one, whose label was just
            // printed.
            return 1;
        }
        bool Reveal(const std::wstring& item, const std::wstring&) override {
            return std::fprintf(stderr, "%ls, ", item.c_str()) > 0;
        }
    };
    const auto alert = [] {
        win::SetDesktop(std::make_unique<Desktop_t>());
        base::system::AtShutdown([] { std::fputs("shut down", stderr); });
        HandleBadProduct({__FILE__, __LINE__, L"Name", L"reason", L"/a.qmap/product/"});
    };
    EXPECT_EXIT(alert(), testing::ExitedWithCode(0), "Show in Folder, /a.qmap, shut down");
}

// A translated file is found although its name is written with a small letter. Where there is
// none, the path comes back as it was given.
TEST_F(Directory, FindsATranslatedNotice) {
    Put(L"Lang/ENU/read.txt");
    EXPECT_EQ(mFolder + L"Lang/ENU/read.txt", FindNoticeFile(mFolder + L"Read.txt"));
    EXPECT_EQ(mFolder + L"other.txt", FindNoticeFile(mFolder + L"other.txt"));
}

TEST(ProductSettings, KeepAViewAndDistrustIt) {
    EXPECT_FALSE(Registry().ProductView(41));
    EXPECT_TRUE(Registry().ShowBandwidthWarning(41));
    Registry().SetBandwidthWarningMessage(41, false);
    // Turning off one warning must leave the other on.
    EXPECT_TRUE(!Registry().ShowBandwidthWarning(41) && Registry().ShowProductRestrictions(41));

    Registry().ProductView(41, {1000, -2000}, 2.5, 361);
    std::string stored(16, '\0');
    SettingsOf(41).GetBinaryValue(L"MRUCenter", stored.data(), stored.size());
    // Compares the raw bytes, because a changed layout would still read back what it wrote itself
    // but not what is already stored.
    EXPECT_EQ(FromHex("0000000000409fc00000000000408f40"), stored);
    const ProductView_t view = Registry().ProductView(41).value();
    // The angle 361 is out of range and reads back as 0, while centre and scale are kept.
    EXPECT_TRUE(view.center == geo::Position_t(1000, -2000) && view.scale == 2.5 &&
                view.angle == 0);

    SettingsOf(41).SetBinaryValue(L"MRUCenter", std::string(16, '\xFF').data(), 16);
    // A spoilt centre does not make the view disappear, but its scale is 0 instead of the stored
    // 2.5.
    EXPECT_EQ(0, Registry().ProductView(41)->scale);
}

TEST(ProductSettings, RememberTheLastProduct) {
    EXPECT_EQ(1u, Registry().MRUProduct());
    // The highest bit is set, so the value must pass through the registry without being cut or
    // rejected as negative. The check uses a new Registry_t, so it cannot be served from a value
    // kept in the first object.
    Registry().MRUProduct(0x80070001);
    EXPECT_EQ(0x80070001u, Registry_t().MRUProduct());
}

TEST(ProductNames, AreGroupedWithoutTheirVersions) {
    VersionedProducts_t products;
    std::uint16_t id = 0;
    for (const wchar_t* name :
         {L"Topo v3 NT", L"Topo  v4", L"Europe NT 2012.10", L"Vista v. 2 ", L"2012 Roads",
          L"Alpha vX 1999 v2", L"Norway 1:50000 North", L"Norway 1:50000 South v2",
          L"Norway 1:50000 2024 North", L"Norway v2 1:25000 North", L"Lakes v3 Part 1",
          L"Lakes v3 Part 2", L"Lakes v4 (4.10) Part 2", L"Chart 4101", L"Chart 4102",
          L"Trail_2024_North", L"Trail_2024_South", L"Trail_2025_North"}) {
        // The id is also the version and the place in the list, so the last name of a group is its
        // latest: "Topo v3 NT" is 1, "Topo  v4" is 2, and the group "Topo" gives 2.
        ++id;
        AddProductToVersionedProducts(
            Product_t(Product_t::CardValues_t{.name = name, .id = id, .version = {id}}), products);
    }
    using testing::Key;
    EXPECT_THAT(products, ElementsAre(Key(L" Roads"), Key(L"Alpha vX 1999"), Key(L"Chart 4101"),
                                      Key(L"Chart 4102"), Key(L"Europe NT"), Key(L"Lakes Part 1"),
                                      Key(L"Lakes Part 2"), Key(L"Norway 1:25000 North"),
                                      Key(L"Norway 1:50000 North"), Key(L"Norway 1:50000 South"),
                                      Key(L"Topo"), Key(L"Trail_ North"), Key(L"Trail_ South"),
                                      Key(L"Vista v. 2 ")));
    EXPECT_EQ(2u, products.at(L"Topo").LatestVersionProductIdForUnitId(0));
    EXPECT_EQ(13u, products.at(L"Lakes Part 2").LatestVersionProductIdForUnitId(0));
    EXPECT_EQ(9u, products.at(L"Norway 1:50000 North").LatestVersionProductIdForUnitId(0));

    // Spaces and dots are alike, case does not count and the years may differ. A second name with
    // fewer parts does not match, nor do names that consist of separators alone, even when they
    // are equal.
    EXPECT_TRUE(NameMatch(L"Europe 2012.10", L"Europe.2012 1"));
    EXPECT_TRUE(NameMatch(L"UR 2012", L"Urbiscope 2015"));
    EXPECT_FALSE(NameMatch(L"Europe 2012.10", L"Europe 2012"));
    EXPECT_FALSE(NameMatch(L" .", L" ."));
}

TEST(ProductNames, AreGroupedWithoutWholeDates) {
    const struct {
        const wchar_t* name;
        const wchar_t* ofEditions;
    } cases[] = {{L"Cycle Map 2024-05-12", L"Cycle Map"},
                 {L"Cycle Map 20240612", L"Cycle Map"},
                 {L"Cycle Map v2 2024.06.12 North", L"Cycle Map North"},
                 {L"Cycle Map v2024.10.12", L"Cycle Map"},
                 {L"Cycle Map v2024-10-12 North", L"Cycle Map North"},
                 {L"Cycle Map 2024.10.12 Leg v", L"Cycle Map Leg v"},
                 {L"Cycle Map v2024.10.12b", L"Cycle Map v0b"},
                 {L"Cycle Map 2024-06", L"Cycle Map 06"},
                 {L"Cycle Map 2024-06/12", L"Cycle Map 06 12"},
                 {L"Chart 120240512", L"Chart 120240512"},
                 {L"Chart 202405121", L"Chart 202405121"},
                 {L"Chart 20245112", L"Chart 20245112"},
                 {L"Chart 20240500", L"Chart 20240500"},
                 {L"2024-05-12", L"2024-05-12"},
                 {L"World 1:20000000", L"World 1:20000000"}};
    // A date goes only when it is whole and possible: 20240612 is dropped, but 20245112 has month
    // 51, 20240500 has day 0, and 120240512 has a digit too many. A name that is nothing but a
    // date stays, and so does the scale 1:20000000.
    for (const auto& [name, ofEditions] : cases) {
        EXPECT_EQ(ofEditions, NameOfEditions(Product_t(Product_t::CardValues_t{.name = name})));
    }
}

}  // namespace
