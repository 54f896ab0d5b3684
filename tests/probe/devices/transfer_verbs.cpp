// The user's data to and from devices that show their files.
#include <algorithm>

#include "ADV/adventure.h"
#include "DXH/description/file_location.h"
#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/exception.h"
#include "DXH/files/adventure_files.h"
#include "DXH/kinds/brelko_xml_device.h"
#include "LBF/database.h"
#include "UDB/database/merge.h"
#include "base/files/path.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"
#include "probe/devices/kept_messages.h"
#include "probe/exchange/data_files.h"
#include "probe/userdata/record_keys.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Device_t = glo::SmartPtr_t<dxh::Device_t>;

// A list such as `waypoints,tracks`.
dxh::XferTypes_t KindsOf(const std::string& word) {
    // The set starts with nothing chosen and each word adds one kind, so order and repeats make no
    // difference: `tracks,waypoints,tracks` gives the same set as `waypoints,tracks`.
    dxh::XferTypes_t types(false);
    for (const std::string& kind : PartsOf(word, ',')) {
        // Words are held to these three here, which is why the last branch below can take tracks
        // without a test of its own.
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

// Calls the transfer with what it needs from its caller.
template <typename Transfer>
void Run(Transfer transfer) {
    // These three live only as long as this call, so the transfer must be done with its context by
    // the time it returns.
    thr::CancelRequestedFunctor_t nobodyCancels;
    dxh::TransferProgress_t progress;
    KeptMessages_t box;
    // Callers read what the transfer filled in as soon as Run returns, so they rely on the
    // callback having finished inside Watch.
    box.Watch([&] { transfer(dxh::TransferContext_t{nobodyCancels, progress, box}); });
}

// The file word alone decides the format: a name that IsGpxFile accepts is written as GPX,
// anything else as a database.
void SaveTarget(const udb::Database_t& database, const std::string& word) {
    if (IsGpxFile(word)) {
        gpxex::WriteDocument(TextOf(word), database, thr::CancelRequestedFunctor_t(),
                             gpxex::WriteExtensionMode_t::Both, true, true);
    } else {
        udb::SaveDatabase(database, TextOf(word));
    }
}

// The kinds are parsed and the source is opened before the device is looked up, so a misspelt kind
// ends the command before a device is involved.
void ExportRecords(const Arguments_t& arguments) {
    const dxh::XferTypes_t types = KindsOf(arguments[2]);
    const auto source = DatabaseOf(arguments[1]);
    const Device_t device = TransferDeviceAt(arguments[0]);
    Run([&](const dxh::TransferContext_t& context) {
        // Three words mean that no PATH was given, and the device itself picks where the data
        // goes.
        if (arguments.size() == 3) {
            device->SendDatabase(*source, types, context);
            return;
        }
        // The form of SendDatabase that takes a path wants a library, so the records are first
        // copied into the user data of a fresh one.
        lbf::Database_t library;
        udb::CopyDbIntoDestination(*source, library.UserData(), true);
        device->SendDatabase(library, types, TextOf(arguments[3]), context);
    });
}

// The first photo or overlay of a database.
template <auto send>
void SendFirst(const dxh::Device_t& device, const std::string& source, const std::wstring& path,
               const dxh::TransferContext_t& context) {
    (device.*send)(*DatabaseOf(source), path, context);
}

// The path stays unnamed because links take none; the parameter is there only so that the function
// fits the pointer type in cExports.
void SendLinks(const dxh::Device_t& device, const std::string& source, const std::wstring&,
               const dxh::TransferContext_t& context) {
    // Casting the pointer gives null for another kind of device instead of throwing std::bad_cast,
    // so the command can answer with a message of its own.
    if (dynamic_cast<const dxh::BrelkoXmlDevice_t*>(&device) == nullptr) {
        throw dxh::Exception_t(__FILE__, __LINE__,
                               L"A plain volume has no place for linked photos");
    }
    device.SendLinkedPhotos(*DatabaseOf(source), context);
}

// Asks where a JPEG sent to the device would go and keeps only the folder. SendAdventure appends
// the file name straight to the result, so the folder has to end with its separator.
std::wstring PhotoFolderOf(const dxh::Device_t& device) {
    const std::wstring place = device.GetFileLocationIntf().LocationForXfer(
        dxh::gcGeotaggedPhotos, dxh::gcJPG, L"Brelko/JPEG", L"*", dxh::XferDirection_t::ToDevice);
    if (place.empty()) {
        throw dxh::Exception_t(__FILE__, __LINE__, L"The device has no place for photos");
    }
    return base::file::PathComponents_t(place).directory;
}

// With its photos, which a device names after their waypoints.
void SendAdventure(const dxh::Device_t& device, const std::string& source, const std::wstring& path,
                   const dxh::TransferContext_t& context) {
    const adv::Adventure_t adventure(TextOf(source));
    for (const auto& [key, waypoint] : adventure.Database().Waypoints()) {
        if (key.Type() == udb::WaypointType_t::Photo) {
            // A photo is sent only if it is the first waypoint of its database, so each photo
            // waypoint gets a database to itself.
            udb::Database_t alone;
            alone.wpt_insert(key, waypoint);
            // A photo waypoint named Summit goes to Summit.jpg in the photo folder.
            device.SendGeotaggedPhoto(alone, PhotoFolderOf(device) + key.Name().Str() + L".jpg",
                                      context);
        }
    }
    // The photos go first, so an exception from one of them ends the command before the adventure
    // itself is sent.
    device.SendAdventure(adventure, path, context);
}

// Export looks WHAT up by name in this table. A row with takesPath needs a fourth word, PATH, and
// a row without it must not get one. The common signature lets one call serve each row.
constexpr struct {
    const char* name;
    bool takesPath;
    void (*send)(const dxh::Device_t& device, const std::string& source, const std::wstring& path,
                 const dxh::TransferContext_t& context);
} cExports[] = {
    {"photo", true, SendFirst<&dxh::Device_t::SendGeotaggedPhoto>},
    {"kml", true, SendFirst<&dxh::Device_t::SendKmlOverlay>},
    {"jnx", true, SendFirst<&dxh::Device_t::SendJnxOverlay>},
    {"links", false, SendLinks},
    {"adventure", true, SendAdventure},
};

void Export(const Arguments_t& arguments, Answer_t& answer) {
    // The projection yields a plain character pointer, but comparing it with a std::string
    // compares the text and not the address.
    const auto what = std::ranges::find(cExports, arguments[2], [](auto& row) { return row.name; });
    // A word that is not in the table is taken as a list of kinds, so a slip such as `foto` is
    // caught later by the check in KindsOf.
    if (what == std::end(cExports)) {
        ExportRecords(arguments);
    } else {
        // Both sides must agree: `photo` needs four words in all, while `links` is refused when
        // there are four.
        RequireArguments(what->takesPath == (arguments.size() == 4));
        const Device_t device = TransferDeviceAt(arguments[0]);
        Run([&](const dxh::TransferContext_t& context) {
            // The last word is PATH when there are four. For `links` it is the word `links`
            // itself, which SendLinks ignores.
            what->send(*device, arguments[1], TextOf(arguments.back()), context);
        });
    }
    answer.Ok();
}

using Files_t = std::map<udb::TrackId_t, std::wstring>;

// Both members are template arguments, so each use becomes a plain function that fits the table.
// The second member supplies the location that the first one wants besides the path. The map of
// files is left as it is, since only fitness fills it.
template <auto receive, auto cacheFolder>
void ReceiveOne(const dxh::Device_t& device, const std::wstring& path, udb::Database_t& database,
                Files_t&, const dxh::TransferContext_t& context) {
    (device.*receive)(database, path, (device.*cacheFolder)({}), context);
}

// Takes no path, but besides the database it fills the map that tells which file each track came
// from. Import turns that map into lines of the answer.
void ReceiveFitness(const dxh::Device_t& device, const std::wstring&, udb::Database_t& database,
                    Files_t& files, const dxh::TransferContext_t& context) {
    device.ReceiveFitnessDatabase(database, files, {false, true, false, false, true}, context);
}

// The counterpart of cExports for Import, with the same meaning of takesPath. The functions fill a
// database and a map instead of reading a source.
constexpr struct {
    const char* name;
    bool takesPath;
    void (*receive)(const dxh::Device_t& device, const std::wstring& path,
                    udb::Database_t& database, Files_t& files,
                    const dxh::TransferContext_t& context);
} cImports[] = {
    {"photo", true,
     ReceiveOne<&dxh::Device_t::ReceiveGeotaggedPhoto,
                &dxh::Device_t::ReceiveGeoTaggedPhotoLocation>},
    {"kml", true,
     ReceiveOne<&dxh::Device_t::ReceiveKmlOverlay, &dxh::Device_t::ReceiveKmlOverlayLocation>},
    {"jnx", true,
     ReceiveOne<&dxh::Device_t::ReceiveJnxOverlay, &dxh::Device_t::ReceiveJnxOverlayLocation>},
    {"fitness", false, ReceiveFitness},
};

// The order waypoints, routes, tracks is part of the answer's format; Import appends its count of
// overlays after these three.
std::vector<std::string> Counts(const udb::Database_t& database) {
    return {NumberWord(database.Waypoints().size()), NumberWord(database.Routes().size()),
            NumberWord(database.Tracks().size())};
}

void ImportRecords(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::XferTypes_t types = KindsOf(arguments[2]);
    const Device_t device = TransferDeviceAt(arguments[0]);
    lbf::Database_t library;
    // This refers to the user data inside the library. Whether the device fills the database or
    // the whole library below, the records to save and count are therefore found here.
    udb::Database_t& database = library.UserData();
    Run([&](const dxh::TransferContext_t& context) {
        if (arguments.size() == 3) {
            device->ReceiveDatabase(database, types, context);
        } else {
            device->ReceiveDatabase(library, types, TextOf(arguments[3]), context);
        }
    });
    // Comes after the transfer, so if Run throws, TARGET is not written.
    SaveTarget(database, arguments[1]);
    answer.Line(Counts(database));
}

void Import(const Arguments_t& arguments, Answer_t& answer) {
    const auto what = std::ranges::find(cImports, arguments[2], [](auto& row) { return row.name; });
    // As in Export, a word outside the table is taken as a list of kinds, and that path gives its
    // own shorter answer without overlays.
    if (what == std::end(cImports)) {
        ImportRecords(arguments, answer);
        return;
    }
    RequireArguments(what->takesPath == (arguments.size() == 4));
    const Device_t device = TransferDeviceAt(arguments[0]);
    udb::Database_t database;
    Files_t files;
    Run([&](const dxh::TransferContext_t& context) {
        // For `fitness` the last word is `fitness` itself, handed over as a path that
        // ReceiveFitness does not use.
        what->receive(*device, TextOf(arguments.back()), database, files, context);
    });
    SaveTarget(database, arguments[1]);
    std::vector<std::string> counts = Counts(database);
    // Overlays are kept in two collections, and the fourth number is their sum: one KML overlay
    // and no raster overlay gives 1.
    counts.push_back(NumberWord(database.KmlOverlays().size() + database.RasterOverlays().size()));
    answer.Line(counts);
    // The map is filled only by `fitness`, so the other imports add no lines here. The lines
    // follow the order of the track ids, which are the keys of the map.
    for (const auto& [track, path] : files) {
        answer.Line(TextWord(track.Name().Str()), TextWord(path));
    }
}

void Adventures(const Arguments_t& arguments, Answer_t& answer) {
    dxh::Adventures_t adventures;
    // The device is a temporary that lives until the end of this statement, which is long enough
    // for the search through its file interface.
    dxh::DiscoverAdventures(TransferDeviceAt(arguments[0])->GetFileXferIntf(), adventures);
    for (const auto& adventure : adventures) {
        std::vector<std::string> line{TextWord(adventure->Id()), TextWord(adventure->Title())};
        // Walks the adventure's own order of waypoints and keeps the photos. An adventure without
        // photos still gets its line, with just id and title.
        for (const adv::WaypointOrderItem_t& item : adventure->WaypointOrder()) {
            if (item.mWptId.Type() == udb::WaypointType_t::Photo) {
                line.push_back(NameWord(item.mWptId));
            }
        }
        answer.Line(line);
    }
}

constexpr Verb_t cVerbs[] = {
    {"device export", "PLACE SOURCE WHAT [PATH]",
     "ok; PLACE is a folder or mtp:ID, WHAT a list such as waypoints,tracks. With PATH on the "
     "device it sends a library. Or WHAT is photo, kml, jnx or adventure, with PATH, or links. "
     "Only the first overlay is sent, and a photo only if it is the first waypoint",
     Export},
    {"device import", "PLACE TARGET WHAT [PATH]",
     "counts of waypoints, routes, tracks; writes TARGET anew. After photo, kml or jnx, with PATH, "
     "or fitness also that of overlays, and a line a track with its file",
     Import},
    {"device adventures", "PLACE", "a line an adventure: id, title, its photos in their order",
     Adventures},
};

}  // namespace

// The table has static storage, so the span stays valid for the whole run and nothing is copied.
std::span<const Verb_t> TransferVerbs() {
    return cVerbs;
}

}  // namespace probe
