// The user's data to and from devices that show their files.
#include "DXH/finding/drives.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "GLO/exception.h"
#include "LBF/database.h"
#include "TUI/message_box.h"
#include "UDB/database/merge.h"
#include "UDB/database/route_profiles.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"
#include "probe/exchange/data_files.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Device_t = glo::SmartPtr_t<dxh::Device_t>;

// `mtp:ID`, or a folder that stands for a volume.
Device_t DeviceAt(const std::string& place) {
    constexpr std::string_view cMtp = "mtp:";
    if (place.starts_with(cMtp)) {
        return MtpStorageAt(place.substr(cMtp.size()));
    }
    const std::wstring folder = FolderOf(place);
    const std::wstring description = dxh::BrelkoDeviceFilePath(folder);
    if (plat::fs::Exists(base::file::SystemPath(description))) {
        return new dxh::BrelkoMassStorage_t(folder, description, dxh::BrelkoDeviceFileFactory_t());
    }
    return new dxh::RemovableMedia_t(folder,
                                     base::file::PathComponents_t(folder).LastPathComponent());
}

// A list such as `waypoints,tracks`.
dxh::XferTypes_t KindsOf(const std::string& word) {
    dxh::XferTypes_t types(false);
    for (const std::string& kind : PartsOf(word, ',')) {
        RequireArguments(kind == "waypoints" || kind == "routes" || kind == "tracks");
        if (kind == "waypoints") {
            types.Waypoints(true);
        } else if (kind == "routes") {
            types.Routes(true);
        } else {
            types.Tracks(true);
        }
    }
    return types;
}

class KeptMessages_t : public tui::ConsoleMessageBox_t {
public:
    int Ask(const std::wstring& question, std::uint32_t flags) override {
        text += question;
        return ConsoleMessageBox_t::Ask(question, flags);
    }

    std::wstring text;
};

// Calls the transfer with what it needs from its caller.
template <typename Transfer>
void Run(Transfer transfer) {
    thr::CancelRequestedFunctor_t nobodyCancels;
    dxh::TransferProgress_t progress;
    KeptMessages_t box;
    try {
        transfer(dxh::TransferContext_t{nobodyCancels, progress, box});
    } catch (const glo::ExitThread_t&) {
        throw EndedWithMessage_t{box.text};
    }
}

std::unique_ptr<udb::Database_t> SourceOf(const std::string& word) {
    auto database = DatabaseOf(word);
    udb::UpdateRoutesToDesiredCalculationMode(*database);
    return database;
}

void SaveTarget(const udb::Database_t& database, const std::string& word) {
    if (IsGpxFile(word)) {
        gpxex::WriteDocument(TextOf(word), database, thr::CancelRequestedFunctor_t(),
                             gpxex::WriteExtensionMode_t::Both, true, true);
    } else {
        udb::SaveDatabase(database, TextOf(word));
    }
}

void Export(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::XferTypes_t types = KindsOf(arguments[2]);
    const auto source = SourceOf(arguments[1]);
    const Device_t device = DeviceAt(arguments[0]);
    Run([&](const dxh::TransferContext_t& context) {
        if (arguments.size() == 3) {
            device->SendDatabase(*source, types, context);
            return;
        }
        lbf::Database_t library;
        udb::CopyDbIntoDestination(*source, library.UserData(), true);
        device->SendDatabase(library, types, TextOf(arguments[3]), context);
    });
    answer.Ok();
}

void Import(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::XferTypes_t types = KindsOf(arguments[2]);
    const Device_t device = DeviceAt(arguments[0]);
    lbf::Database_t library;
    udb::Database_t& database = library.UserData();
    Run([&](const dxh::TransferContext_t& context) {
        if (arguments.size() == 3) {
            device->ReceiveDatabase(database, types, context);
        } else {
            device->ReceiveDatabase(library, types, TextOf(arguments[3]), context);
        }
    });
    SaveTarget(database, arguments[1]);
    answer.Line(NumberWord(database.Waypoints().size()), NumberWord(database.Routes().size()),
                NumberWord(database.Tracks().size()));
}

constexpr Verb_t cVerbs[] = {
    {"device export", "PLACE SOURCE KINDS [PATH]",
     "ok; PLACE is a folder or mtp:ID, KINDS a list such as waypoints,tracks. With PATH on the "
     "device it sends a library",
     Export},
    {"device import", "PLACE TARGET KINDS [PATH]",
     "counts of waypoints, routes, tracks; writes TARGET anew", Import},
};

}  // namespace

std::span<const Verb_t> TransferVerbs() {
    return cVerbs;
}

}  // namespace probe
