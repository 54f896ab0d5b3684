/*
 * Moves map images to and from a volume as two kinds of device, a card that can do without a
 * description and a unit that follows the one on the volume, and compares the files that are left.
 * The helpers share one path: an image is made in memory, written to a temporary file and sent,
 * and the maps are read back from the volume into the shared database. Both devices work on the
 * same files, whose free room a test can set. Files, room and database last for the whole test, so
 * the order of its steps matters.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "DXH/exception.h"
#include "DXH/kinds/testing.h"
#include "DXH/maps/testing.h"
#include "GLO/exception.h"
#include "MIC/image_databases.h"
#include "MPL/testing.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"
#include "WIN/files/temp_file.h"
#include "support/damaged_input.h"

using dxh::XferDirection_t;
using dxh::testing::Card_t;
using dxh::testing::DataType;
using dxh::testing::Preprogrammed;
using dxh::testing::Unit_t;
using testing::ElementsAre;

namespace {

// The padding follows the finished image, so a test gets a file of an exact size by passing the
// wanted size less that of the bare image.
std::string Image(const std::set<std::uint32_t>& maps, std::size_t padding = 0) {
    return dxh::testing::ImageOf(7, maps) + std::string(padding, 'x');
}

class FileDeviceMaps : public dxh::testing::VolumeFixture_t {
protected:
    FileDeviceMaps() { Put(L"volume/.keep"); }

    Card_t Card() { return Card_t(mFiles); }
    // The description has to be on the volume before the unit is made from the same files. A
    // second call replaces the description of the first.
    Unit_t Unit(const std::string& dataTypes) {
        Put(L"volume/Brelko/BrelkoDevice.xml", dxh::testing::DescriptionFile(dataTypes));
        return Unit_t(mFiles);
    }

    void Send(const dxh::Device_t& device, const std::string& image, const std::wstring& name,
              const dxh::TransferContext_t& context) {
        const win::SmartTempFile_t file(L"img", 0);
        ASSERT_FALSE(plat::fs::WriteFile(Narrow(file.Path()), image));
        device.SendMapImage(file, {}, name, context);
    }
    void Send(const dxh::Device_t& device, const std::string& image, const std::wstring& name) {
        Send(device, image, name, mContext);
    }

    // Receiving replaces what mDb held, so the result tells of this device alone: after a unit
    // gave 1, 2, 3 and 5, a card gives just 5.
    std::vector<std::uint32_t> MapsOn(const dxh::Device_t& device) {
        device.ReceiveSupplementalMaps(mDb, mContext);
        EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
        std::vector<std::uint32_t> ids;
        for (const udb::Map_t& map : mDb.Maps()) {
            ids.push_back(map.MapId());
        }
        return ids;
    }
};

const std::string cOneImage =
    DataType("SupplementalMaps", "IMG", "Brelko", "qmapsupp", "img", "InputOutput");
const std::string cSeveralImages =
    cOneImage + DataType("NMaps", "IMG", "Brelko/Maps", "*", "img", "InputOutput");

std::wstring PartNumberOf(const std::wstring& image) {
    const thr::CancelRequestedFunctor_t nobodyCancels;
    return dsk::Disk_t(new mpl::FileMedia_t(image, true, {}, nobodyCancels), 1).PartNumber();
}

// A database without trails.
void WriteTrails(const std::filesystem::path& path, const std::string& partNumber) {
    // The unnamed stream creates an empty file and closes it at once, so that there is one to open
    // for reading and writing.
    std::ofstream{path};
    mdb::SqlFile_t file(path);
    ASSERT_TRUE(file.Open(unt::sql_mode::gcReadWrite));
    // The part number goes between the quotes as it is, so it must not contain a quote itself.
    const std::string statement =
        "CREATE TABLE brelko_metadata AS SELECT 1 schema_version, 13 database_class, '" +
        partNumber + "' part_number";
    ASSERT_EQ(unt::Status_t::Ok, unt::Query_t(file.DatabaseHandle(), statement.c_str()).Run());
}

// Gives the same answer to all questions, and counts them.
struct Answers_t : tui::MessageBoxIntf_t {
    int Ask(const std::wstring&, std::uint32_t flags) override {
        EXPECT_EQ(flags, tui::gcYesNo | tui::gcWarning | tui::gcSecondButton);
        ++count;
        return answer;
    }

    int answer = tui::No;
    // Runs on through a whole test and is not reset when the answer changes, so the expected
    // numbers are totals.
    int count = 0;
};

}  // namespace

TEST_F(FileDeviceMaps, EachOfSeveralImagesGetsANameOfItsOwn) {
    const Unit_t unit = Unit(cSeveralImages);
    std::uint32_t map = 0;
    // Names that differ only in case count as the same, so the second gets " 2" and the third "
    // 3". Characters that could lead elsewhere become "_", and so does an empty name. Map 1 is in
    // all five images but is listed once when they are read back.
    for (const wchar_t* name : {L"Topo", L"topo", L"Topo", L"../a:b", L""}) {
        Send(unit, Image({1, ++map}), name);
    }
    EXPECT_THAT(Names(L"volume/Brelko/Maps/"),
                ElementsAre(".._a_b.img", "Topo 3.img", "Topo.img", "_.img", "topo 2.img"));
    EXPECT_THAT(MapsOn(unit), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDeviceMaps, AnImageIsReplacedByAWholeOneOnly) {
    constexpr std::uint64_t cRoomBesideOld = 20000;
    const std::string old = Image({1}, 20000 - Image({1}).size());
    const std::wstring path = L"volume/Brelko/qmapsupp.img";
    // The old image takes 20000 bytes and as many are free. 15000 fit beside it, so it can stay
    // until the new one is whole; 30000 fit only once it is gone, so a later cancel leaves no
    // image at all.
    const struct {
        std::size_t size;
        bool staysWhenCancelled;
    } cases[] = {{15000, true}, {30000, false}};
    const Card_t card = Card();
    for (const auto& c : cases) {
        const std::string sent = Image({2}, c.size - Image({2}).size());
        bool isWhole = false;
        // Cancels at the first question, then at the second and so on, until a transfer runs to
        // its end. The limit of 100 keeps a transfer that never ends whole from looping forever.
        for (int question = 0; !isWhole; ++question) {
            SCOPED_TRACE(question);
            Put(path, old);
            mFiles->room = cRoomBesideOld;
            dxh::testing::CancelAt_t cancel;
            cancel.questions = question;
            try {
                Send(card, sent, L"", {cancel, mProgress, mBox});
                isWhole = true;
            } catch (const glo::Terminate_t&) {
                const std::string left = Content(path);
                // A cancel may also come when the new image is already in place. At question 0
                // nothing has been removed yet, so the old image is there for both sizes.
                EXPECT_TRUE(left == sent ||
                            left == (c.staysWhenCancelled || question == 0 ? old : "(missing)"));
            }
            EXPECT_LE(Names(L"volume/Brelko/").size(), 1u) << "nothing is left over";
            ASSERT_LT(question, 100);
        }
        EXPECT_TRUE(Content(path) == sent);
    }
    Put(path, old);
    mFiles->room = cRoomBesideOld;
    // The old image counts as room that can be had: 20000 free and 20000 of its own make the 40 KB
    // of the message. As 60000 exceed that, the old image must not be touched.
    EXPECT_THROW(Send(card, std::string(60000, 'x'), L""), glo::ExitThread_t);
    EXPECT_EQ(mBox.text,
              L"There isn't enough room on the device: 60 KB are needed, 40 KB are free.");
    EXPECT_TRUE(Content(path) == old);
}

TEST_F(FileDeviceMaps, WhatAnInterruptedTransferLeftTakesNoRoom) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct +
                                            mpl::testing::RowOfRegions(1));
    mic::AddMapsInProductToDb(family.Product(), mDb);
    const Card_t card = Card();
    const Unit_t unit = Unit(cSeveralImages);
    const std::pair<const dxh::Device_t&, std::wstring> cases[] = {
        {card, L"volume/Brelko/qmapsupp.img_tmp"}, {unit, L"volume/Brelko/Maps/Topo.img_tmp"}};
    for (const auto& [device, left] : cases) {
        // The leftover has the name of the image with "_tmp" added. With 100 bytes free there is
        // room only if its 100000 bytes are removed first, which building the image has to do.
        Put(left, std::string(100000, 'x'));
        mFiles->room = 100;
        win::SmartTempFile_t image(L"img", 0);
        EXPECT_NO_THROW(device.BuildMapImage(mDb, image, mContext)) << Narrow(mBox.text);
        EXPECT_EQ(Content(left), "(missing)");
    }
}

TEST_F(FileDeviceMaps, TheUserIsAskedAboutMapsThatCameWithTheDevice) {
    Answers_t answers;
    const dxh::TransferContext_t context{mCancel, mProgress, answers};
    const Card_t card = Card();
    const Unit_t unit = Unit(cOneImage);
    const std::string old = Preprogrammed(Image({1}));
    Put(L"volume/Brelko/qmapsupp.img", old);
    mDb.map_insert({1, L"", 7, L"", L""});
    win::SmartTempFile_t image(L"img", 0);
    EXPECT_FALSE(card.SupportsMapXfer(answers));
    EXPECT_THROW(card.BuildMapImage(mDb, image, context), glo::ExitThread_t);
    EXPECT_THROW(unit.BuildMapImage(mDb, image, context), glo::ExitThread_t);
    EXPECT_THROW(Send(unit, Image({2}), L"", context), glo::ExitThread_t);
    // One question for each of the four calls above: a card asks when it is checked and when it
    // builds, a unit when it builds and when it sends. Each No ends the call before the old image
    // changes.
    EXPECT_EQ(answers.count, 4);
    EXPECT_TRUE(Content(L"volume/Brelko/qmapsupp.img") == old);

    answers.answer = tui::Yes;
    Send(unit, Image({2}), L"", context);
    // After a Yes the same transfer asks once more, so the count goes from 4 to 6.
    EXPECT_EQ(answers.count, 6);
    EXPECT_THAT(MapsOn(unit), ElementsAre(2));

    answers.answer = tui::No;
    // Neither an image without the mark of Preprogrammed nor a file that is no image leads to a
    // question, though the answer would be No.
    for (const std::string& harmless : {Image({3}), std::string("no image")}) {
        Put(L"volume/Brelko/qmapsupp.img", harmless);
        Send(unit, Image({4}), L"", context);
    }
    Put(L"volume/Brelko/qmapsupp.img", old);
    // Sending to a card replaces even a preprogrammed image without a question, as a card asks
    // earlier, in the calls above.
    Send(card, Image({5}), L"", context);
    EXPECT_EQ(answers.count, 6);
    EXPECT_THAT(MapsOn(card), ElementsAre(5));
}

TEST_F(FileDeviceMaps, ADamagedImageHidesNoOther) {
    const Unit_t unit = Unit(cSeveralImages + DataType("SystemNMaps", "IMG", "BRELKO/maps",
                                                       "SYSTEM", "img", "OutputFromUnit"));
    EXPECT_THAT(MapsOn(unit), ElementsAre());
    Put(L"volume/Brelko/Maps/a.img", Image({1, 2}));
    Put(L"volume/Brelko/Maps/b.img", "no image");
    Put(L"volume/Brelko/Maps/c.img", plain_image::Write({{{{"A.TRE", "without a list"}}}}));
    Put(L"volume/Brelko/Maps/d.img", Image({2, 3}));
    Put(L"volume/Brelko/Maps/System.img", Image({4}));
    Put(L"volume/Brelko/qmapsupp.img", Image({5}));
    AddWaypoint(L"Old", udb::testing::At(1, 1));
    // Map 2 is in two images and is listed once. The files b and c are passed over, and so is map
    // 4, whose file belongs to the data type that only comes from the unit, although the
    // description writes its folder and name in other case.
    EXPECT_THAT(MapsOn(unit), ElementsAre(1, 2, 3, 5));
    EXPECT_TRUE(mDb.Waypoints().empty());
    EXPECT_THAT(MapsOn(Card()), ElementsAre(5));

    // This damage is reported, although a.img and d.img can still be read. Once a cancel is set,
    // it comes before the damage.
    Put(L"volume/Brelko/qmapsupp.img", plain_image::Write({{{{"KORVENDA.KVX", "damaged"}}}}));
    EXPECT_THROW(unit.ReceiveSupplementalMaps(mDb, mContext), dxh::DeviceException_t);
    mCancel.Set();
    EXPECT_THROW(unit.ReceiveSupplementalMaps(mDb, mContext), glo::Terminate_t);
    EXPECT_TRUE(unit.ReceiveMapNames(mCancel, nullptr).empty());
}

TEST_F(FileDeviceMaps, ACardFollowsTheDeviceThatItIsIn) {
    const auto external = [](std::string dataType, const std::string& path) {
        const std::string name = "DataTypeLocationExtension";
        return dataType.insert(dataType.find("</Location>"),
                               "<Extensions><" + name + " xmlns='http://" +
                                   plat::maker::gcSchemaHost +
                                   "/xmlschemas/BrelkoDeviceExtensions/DataTypeLocation/v1'>"
                                   "<ExternalPath>" +
                                   path + "</ExternalPath></" + name + "></Extensions>");
    };
    // An external path that ends in a file name is taken whole, and one that names a folder gets
    // the usual file name added. "%20" is read as a space and a leading slash is dropped. A path
    // that leads out of the volume is ignored, which leaves the place of the data type.
    const struct {
        std::string dataTypes;
        std::wstring place;
    } cases[] = {
        {cOneImage, L"Brelko/qmapsupp.img"},
        {cSeveralImages, L"Brelko/Maps/*.img"},
        {external(cOneImage, "Maps/Mine.img"), L"Maps/Mine.img"},
        {external(cOneImage, "/Map%20s"), L"Map s/qmapsupp.img"},
        {external(cOneImage, "Maps/"), L"Maps/qmapsupp.img"},
        {external(cOneImage, "../Maps/"), L"Brelko/qmapsupp.img"},
    };
    Card_t card = Card();
    const auto put = [&](const std::string& dataTypes) {
        card.ParentDeviceFile(
            glo::SmartPtr_t<const dxh::BrelkoDeviceFileIntf_t>(&Unit(dataTypes).Description()));
    };
    for (const auto& c : cases) {
        put(c.dataTypes);
        EXPECT_EQ(mFiles->RelativePath(card.LocationForMapXfer(mDb, XferDirection_t::ToDevice)),
                  c.place);
    }
    // With a description that has no data types the card doesn't fall back to the place it uses
    // without one.
    put("");
    EXPECT_THROW(card.LocationForMapXfer(mDb, XferDirection_t::ToDevice),
                 glo::CommunicationsError_t);
    EXPECT_THROW(Unit("").LocationForMapXfer(mDb, XferDirection_t::ToDevice),
                 dxh::CommunicationsError_t);
}

TEST_F(FileDeviceMaps, TrailsGoByThePartNumberOfTheImage) {
    const Card_t card = Card();
    const Unit_t unit =
        Unit(DataType("SupplementalMaps", "IMG", "Maps", "all", "img", "InputOutput") +
             DataType("NamedTrails", "NTRL", "Trails", "any", "sql", "InputToUnit"));
    // The part number is put in capitals and filled with spaces to 12 characters, so the 7 of
    // "../../X" are followed by 5. An empty one becomes zeros. Only the first case gives a usable
    // file name, so the others send no trails.
    const struct {
        std::string partNumber;
        std::wstring ofImage;
        std::vector<std::string> files;
    } cases[] = {
        {"006-t1234-00", L"006-T1234-00", {"006-T1234-00.db"}},
        {"", L"000-00000-00", {}},
        {"../../x", L"../../X     ", {}},
    };
    for (const auto& c : cases) {
        const auto trails = std::make_shared<mpl::testing::MadeFamily_t>(
            "file Trails T.db\n" + mpl::testing::gcProduct + mpl::testing::RowOfRegions(1));
        WriteTrails(trails->bundle / "T.db", c.partNumber);
        mDb.clear();
        mic::AddMapsInProductToDb(trails->Product(), mDb);
        for (const dxh::FileDevice_t* device : {static_cast<const dxh::FileDevice_t*>(&card),
                                                static_cast<const dxh::FileDevice_t*>(&unit)}) {
            win::SmartTempFile_t image(L"img", 0);
            device->BuildMapImage(mDb, image, mContext);
            EXPECT_EQ(PartNumberOf(image.Path()), c.ofImage);
            device->SendAdditionalFiles({trails->ProductId()}, mContext);
            EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
        }
        EXPECT_EQ(Names(L"volume/Brelko/SQL/"), c.files);
        EXPECT_EQ(Names(L"volume/Trails/"), c.files);
        // Without this the file of the first case would still be found in the next ones, which
        // expect none.
        mFiles->RemoveFolderAndContents(L"Brelko/SQL/");
        mFiles->RemoveFolderAndContents(L"Trails/");
    }
}

TEST_F(FileDeviceMaps, DamagedImagesAreReadSafely) {
    const Card_t card = Card();
    const DamageRun_t run{
        .cuts = 50, .mutations = 300, .places = {{0, 512}, {4096, 6144}, {10240, 10400}}};
    ForEachDamaged(
        Image({1, 2, 3}),
        [&](const std::string& image) {
            Put(L"volume/Brelko/qmapsupp.img", image);
            mBox.text.clear();
            udb::Database_t database;
            // A damaged image may be refused with one of the program's own exceptions. Other
            // exceptions leave the lambda and fail the test.
            try {
                card.ReceiveSupplementalMaps(database, mContext);
            } catch (const glo::Exception_t&) {
            }
        },
        run);
}
