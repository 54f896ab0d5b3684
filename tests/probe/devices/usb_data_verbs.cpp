// The user's data, to and from the first unit on USB.
#include <optional>

#include "DXH/kinds/usb_gps.h"
#include "DXH/transfer/left_out.h"
#include "DXH/transfer/xfer_types.h"
#include "IOX/channel.h"
#include "TDB/product_dir.h"
#include "TUI/message_box.h"
#include "TUI/progress_dialog.h"
#include "UDB/database/database_file.h"
#include "UDB/waypoints/category_names.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Counts the calls of Increment and throws in the one that cancelAt names, before that step is
// passed on. With cancel:2 the first step goes through and the second ends the transfer.
class CancellingProgress_t : public dxh::TransferProgress_t {
public:
    void Increment(std::uint32_t count) override {
        // An empty optional equals no number, so without cancel:N this never throws. The counter
        // is raised before the comparison, so N counts from 1.
        if (++mIncrements == cancelAt) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        dxh::TransferProgress_t::Increment(count);
    }

    std::optional<unsigned int> cancelAt;

private:
    unsigned int mIncrements = 0;
};

// Receiving the category names asks for a dialog, and this one ignores what it is told. The
// overrides are private because they are called only through the interface.
class UnseenDialog_t : public tui::ProgressDlgIntf_t {
    void SetItemText(int, const std::wstring&) override {}
    void SetPercent(unsigned int) override {}
    void SetTitle(const std::wstring&) override {}
    void Begin() override {}
    void Mark() override {}
    void End() override {}
};

// As the words KIND and cancel:N ask for it.
struct Transfer_t {
    explicit Transfer_t(std::span<const std::string> words = {}) {
        for (const std::string& word : words) {
            Take(word);
        }
        // Tested after all words are taken, so `cancel:3` alone still means everything except
        // maps. Maps have to be asked for by name.
        if (types.None()) {
            types.All(true);
            types.Maps(false);
        }
    }

    void Take(const std::string& word) {
        constexpr std::string_view cCancel = "cancel:";
        if (word == "waypoints") {
            // This one word sets two flags, while the words for routes and tracks set one each.
            types.Waypoints(true);
            types.ProxWaypoints(true);
        } else if (word == "routes") {
            types.Routes(true);
        } else if (word == "tracks") {
            types.Tracks(true);
        } else if (word == "maps") {
            // The permission is given by a static call and not kept in this object, so it is not
            // tied to this one transfer.
            tdb::ProductDir_t::AllowMapInstallation(true);
            types.Maps(true);
        } else if (word.starts_with(cCancel)) {
            // The prefix is cut off by its length of 7, so cancel:12 leaves 12.
            progress.cancelAt = NumberOf<unsigned int>(word.substr(cCancel.size()));
        } else {
            throw WrongArguments_t();
        }
    }

    void ReceiveInto(udb::Database_t& database) {
        dxh::UsbGps_t(FirstUnit()).ReceiveDatabase(database, types, context);
    }

    dxh::XferTypes_t types{false};
    thr::CancelRequestedFunctor_t cancelRequested;
    CancellingProgress_t progress;
    tui::ConsoleMessageBox_t box;
    // Must stay the last member: members are initialised in the order of their declaration, and
    // this one is built from three of those above.
    const dxh::TransferContext_t context{cancelRequested, progress, box};
};

void UsbWaypoints(const Arguments_t&, Answer_t& answer) {
    udb::Database_t database;
    Transfer_t transfer;
    // The link is declared before the channel that uses it, so it is also destroyed after it.
    const auto link = dxh::UsbGps_t(FirstUnit()).GetLink(transfer.cancelRequested);
    iox::Channel_t channel(*link);
    channel.GetAllWaypoints(database, transfer.progress);
    for (const auto& [key, waypoint] : database.Waypoints()) {
        answer.Line(TextWord(key.Name().Str()), PositionWord(waypoint.Position()));
    }
    // Asks the same channel, after the waypoints have come in, what was left out. An empty text
    // means that there is nothing to tell.
    const std::wstring leftOut =
        dxh::LeftOutOfReceiving({false, true, true, false, false}, channel);
    if (!leftOut.empty()) {
        transfer.box.Ask(leftOut, tui::gcWarning);
    }
}

void UsbReceive(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t database;
    // Skips PATH, so that only the KIND and cancel words reach Transfer_t.
    Transfer_t transfer(std::span{arguments}.subspan(1));
    transfer.ReceiveInto(database);
    // Comes after the transfer, so a cancel or a broken link leaves no file behind.
    udb::SaveDatabase(database, TextOf(arguments[0]));
    answer.Ok();
}

void UsbSend(const Arguments_t& arguments, Answer_t& answer) {
    Transfer_t transfer(std::span{arguments}.subspan(1));
    // Opened before the unit is looked for, so a database that cannot be read ends the command
    // without any traffic.
    const auto database = udb::OpenDatabase(TextOf(arguments[0]));
    dxh::UsbGps_t(FirstUnit()).SendDatabase(*database, transfer.types, transfer.context);
    answer.Ok();
}

void UsbCategories(const Arguments_t&, Answer_t& answer) {
    Transfer_t transfer;
    UnseenDialog_t dialog;
    dxh::UsbGps_t(FirstUnit())
        .ReceiveWaypointCategoryNames(dialog, transfer.box, transfer.cancelRequested);
    std::vector<std::string> names;
    // The names are not returned by the call above but read from the program's own list, so `usb
    // categories` also changes what later commands in the same run see there.
    for (const std::wstring& name : udb::WaypointCategoryNames().CategoryNames()) {
        names.push_back(TextWord(name));
    }
    answer.Line(names);
}

void UsbMapList(const Arguments_t& arguments, Answer_t& answer) {
    Transfer_t transfer;
    const auto link = dxh::UsbGps_t(FirstUnit()).GetLink(transfer.cancelRequested);
    // The channel is a temporary, but the link has a name and outlives it. The channel writes the
    // list to PATH itself.
    iox::Channel_t(*link).GetMaps(TextOf(arguments[0]), transfer.progress);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"usb waypoints", "", "name and position of each waypoint of the first unit", UsbWaypoints},
    {"usb receive", "PATH [KIND…]",
     "ok; saves a database. KIND: waypoints, routes, tracks, maps, or cancel:N for a cancel at "
     "step N",
     UsbReceive},
    {"usb send", "PATH [KIND…]", "ok; sends that database", UsbSend},
    {"usb categories", "", "the 16 names, after those of the unit were received", UsbCategories},
    {"usb maplist", "PATH", "ok; copies the unit's list of maps", UsbMapList},
};

}  // namespace

// Refers to a static table, so the span may be kept for the whole run.
std::span<const Verb_t> UsbDataVerbs() {
    return cVerbs;
}

}  // namespace probe
