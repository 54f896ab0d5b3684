// Maps to and from a unit on USB, which may be rude.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "DXH/kinds/usb_gps.h"
#include "DXH/testing.h"
#include "IOL/exception.h"
#include "UDB/database/testing.h"
#include "WIN/files/temp_file.h"
#include "support/emulated_unit.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr char cLinkName[] = "1-2.3";

// The context is built from the members above it. Members are initialised in the order of their
// declaration, so it has to stay last.
struct Transfer_t {
    thr::CancelRequestedFunctor_t cancelRequested;
    dxh::TransferProgress_t progress;
    dxh::testing::KeptMessages_t box;
    const dxh::TransferContext_t context{cancelRequested, progress, box};
};

// An entry of the unit's list, for its script.
std::string ListedMap(int id, const std::string& name) {
    // The blank at the end lets several entries be joined behind one "maplist".
    return "4c 2200 u32:7 u32:" + std::to_string(id) + " \"Trails\" \"" + name +
           "\" \"Land\" u32:42 u32:0 ";
}

// Sends an image of 30000 bytes.
void SendImage(Transfer_t& transfer) {
    // The temporary file has to outlive the call that sends it. The stream below is closed at the
    // end of its statement, so all 30000 bytes are written before sending begins.
    const win::SmartTempFile_t image(L"img", 0);
    std::ofstream(std::filesystem::path(image.Path())) << std::string(30000, 'x');
    dxh::UsbGps_t(cLinkName).SendMapImage(image, udb::Database_t(), {}, transfer.context);
}

TEST(UsbMaps, AreReadFromTheUnitsList) {
    const std::string askBeforeReplacing =
        "on 20.10 u16:63\n send 20.95 u16:10 u16:9 u32:5000 u8:4\n";
    // Id 4 is listed twice, and the first entry wins: "South" stays and "Again" is dropped. An
    // empty list is a valid answer, while an entry that breaks off after its first number is an
    // error. "damaged" is a mark for that case and not a map name.
    const struct {
        std::string script;
        std::string names;
    } cases[] = {
        {"maplist " + ListedMap(4, "South") + ListedMap(3, "North") + ListedMap(4, "Again"),
         "North,South"},
        {"", ""},
        {"maplist 4c 2200 u32:7", "damaged"},
    };
    for (const auto& c : cases) {
        EmulatedUnit_t(askBeforeReplacing + c.script).Run([&] {
            Transfer_t transfer;
            udb::Database_t maps;
            // "Old" is in none of the expected results, so receiving has to replace what the
            // database held, even when the unit lists nothing.
            maps.map_insert({1, L"Old", 7, L"", L""});
            const auto receive = [&] {
                dxh::UsbGps_t(cLinkName).ReceiveSupplementalMaps(maps, transfer.context);
            };
            if (c.names == "damaged") {
                EXPECT_THROW(receive(), glo::Exception_t);
                return;
            }
            receive();
            EXPECT_EQ(udb::testing::NamesIn(maps.Maps()), c.names);
            EXPECT_EQ(transfer.progress.Phase(), thr::TransferPhase_t::End);
            EXPECT_EQ(transfer.box.text, L"");
        });
    }
}

TEST(UsbMaps, AreSentWhateverTheUnitDoesNext) {
    // In the second script the first rule takes up two data packets, so the freeze falls on the
    // third, in the middle of the image.
    for (const char* const rudeness : {
             "on 20.45\n vanish\n wait 50\n return",              // restarts without a pause
             "on 20.36 times 2\non 20.36 times 1\n freeze 3500",  // stops to write its memory
         }) {
        EmulatedUnit_t unit(rudeness);
        unit.Run([&] {
            Transfer_t transfer;
            SendImage(transfer);
            EXPECT_EQ(transfer.progress.Phase(), thr::TransferPhase_t::End);
            EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.45 0a00\n"));
        });
    }
}

TEST(UsbMaps, AreNoLongerSentOnceTheUnitRefusesThem) {
    // The unit takes two data packets and answers the next with a refusal.
    EmulatedUnit_t unit("on 20.36 times 2\non 20.36\n send 20.74 u16:1");
    unit.Run([&] {
        Transfer_t transfer;
        EXPECT_THROW(SendImage(transfer), iol::Abort_t);
        EXPECT_NE(transfer.progress.Phase(), thr::TransferPhase_t::End);
        // Even after the refusal the region is closed with 20.45 and the link released, and no
        // more data follows.
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.45 0a00\nreleased\n"));
    });
}

}  // namespace
