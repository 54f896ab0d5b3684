/*
 * Reads, fills and imports map imagery, and reads and tags the position of photos. The download
 * steps work on a JNX file that is opened anew for each command, so the file itself carries the
 * state from one step to the next. An import puts a JNX file or a KML file into a database file,
 * which is created if need be, and lists what arrived. The photo commands place a photo with the
 * help of a track given in the arguments, or write a position into it.
 */
#include "JNX/file.h"
#include "JNX/overlays.h"
#include "KML/imagery.h"
#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "UDB/database/database_file.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "XIF/geotagging.h"
#include "base/string.h"
#include "probe/commands.h"
#include "probe/userdata/record_file.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// The word "none" gives an unknown altitude, which differs from an altitude of 0.
glo::Optional_t<double> AltitudeOf(const std::string& word) {
    return word == "none" ? glo::Optional_t<double>() : RealOf(word);
}

void ListTiles(const jnx::File_t& file, Answer_t& answer) {
    const jnx::Header_t& header = file.Header();
    answer.Line(NumberWord(header.version), NumberWord(header.providerId),
                NumberWord(header.drawOrder), TextWord(file.SupplementalInfo().texts[0]));
    for (const auto& [level, tiles] : file.Tiles()) {
        for (const auto& [id, tile] : tiles) {
            // Not every tile need have download info, so the state can be "none". The data size
            // leaves out the two bytes that open a JPEG: an image of three bytes is listed with 1,
            // while reading the tile gives all three back.
            answer.Line(NumberWord(id), NumberWord(level),
                        tile->info ? WordFrom(tile->info->state) : "none",
                        NumberWord(tile->entry.width), NumberWord(tile->entry.height),
                        NumberWord(tile->entry.dataSize));
        }
    }
}

void ReadImagery(const Arguments_t& arguments, Answer_t& answer) {
    jnx::File_t file;
    file.Read(TextOf(arguments[0]));
    if (arguments.size() == 1) {
        ListTiles(file, answer);
    } else if (const jnx::TilePtr_t tile = file.GetTile(NumberOf<std::uint32_t>(arguments[1]))) {
        std::vector<char> jpeg;
        file.ReadImageData(*tile, jpeg);
        answer.Line(BytesWord(jpeg.data(), jpeg.size()));
    } else {
        answer.Line("none");
    }
}

// The count is of the words after the step's name. All steps share one signature, so those that
// need no ID or image ignore what they are passed.
constexpr struct {
    const char* name;
    std::size_t count;
    void (*run)(jnx::File_t&, std::uint32_t id, const std::wstring& image);
} cSteps[] = {
    {"start", 1, [](auto& file, auto id, auto&) { file.DownloadStarted(id); }},
    {"cancel", 1, [](auto& file, auto id, auto&) { file.DownloadCancelled(id); }},
    {"fail", 1, [](auto& file, auto id, auto&) { file.DownloadFailed(id); }},
    {"complete", 2, [](auto& file, auto id, auto& image) { file.DownloadCompleted(id, image); }},
    {"queue", 0, [](auto& file, auto, auto&) { file.QueueFailedDownloads(); }},
    {"finish", 0, [](auto& file, auto, auto&) { file.AllDownloadsCompleted(); }},
};

void Download(const Arguments_t& arguments, Answer_t& answer) {
    const auto& step = RowOf(cSteps, arguments[1]);
    // Checked before the file is opened, and it also makes sure that the ID read below is there.
    if (arguments.size() != 2 + step.count) {
        throw WrongArguments_t();
    }
    jnx::File_t file;
    file.Read(TextOf(arguments[0]));
    // Without an ID, arguments[2] would lie past the end, hence the 0. The last word is passed as
    // the image for each step; it is one for complete, and otherwise just the ID or the step's
    // name, which the function ignores.
    step.run(file, step.count > 0 ? NumberOf<std::uint32_t>(arguments[2]) : 0,
             TextOf(arguments.back()));
    // Closed before the ok, so the next command in the same run can open the file with this step
    // in it.
    file.CloseFile();
    answer.Ok();
}

void ImportRaster(const std::wstring& path, udb::Database_t& database, Answer_t& answer) {
    const auto key =
        jnx::ImportJnxFile(path, database, jnx::ImportJnxFilePath(path, udb::JnxFilesPath()));
    // No key means that no overlay was added, as when the same file is imported a second time.
    if (!key.IsKnown()) {
        answer.Line("none");
        return;
    }
    // The key has just come from the import into this database, so the lookup is used without a
    // check.
    const udb::JnxOverlayData_t& overlay = database.jovl_find(key.GetValue())->second;
    answer.Line(TextWord(key.GetValue().Name().Str()), NumberWord(overlay.TileCount()),
                NumberWord(overlay.CompletedTileCount()), NumberWord(overlay.FailedTileCount()));
}

void ImportGroundOverlays(const std::wstring& path, udb::Database_t& database, Answer_t& answer) {
    const auto key =
        kml::ImportImagery(path, udb::gcKmlOverlaysFolder, database, win::AppTempPath(), {});
    database.transaction_complete();
    udb::KmlGroundOverlays_t overlays;
    // The import yields one key for the whole KML file; the overlays in it have to be fetched
    // through that. Each then gets a line that starts with the same name.
    database.GovlsFromKovl(database.kovl_find(key)->second, overlays);
    for (const auto& [id, overlay] : overlays) {
        const udb::DegreesBox_t& box = overlay.LatLonBox().GetValue();
        answer.Line(TextWord(key.Name().Str()), WordOrNone(box.north), WordOrNone(box.south),
                    WordOrNone(box.east), WordOrNone(box.west), TextWord(overlay.ImagePath()));
    }
}

void Import(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring path = TextOf(arguments[0]);
    const std::wstring databasePath = TextOf(arguments[1]);
    // The first import into a path starts an empty database, and later ones add to what was saved.
    const auto database = win::FileExists(databasePath) ? udb::OpenDatabase(databasePath)
                                                        : std::make_unique<udb::Database_t>();
    // Lower case, so that "A.JNX" counts as raster as well. Any other ending is taken for KML.
    const bool isRaster = base::string::ToLower(path).ends_with(L".jnx");
    (isRaster ? ImportRaster : ImportGroundOverlays)(path, *database, answer);
    // Reached when the importer returns, even with "none"; if it throws, the file at the path
    // stays as it was.
    udb::SaveDatabase(*database, databasePath);
}

void ReadPhoto(const Arguments_t& arguments, Answer_t& answer) {
    // The photo, then three words a point: 1, 4 or 7 words pass, for zero, one or two points. The
    // loop below can thus read whole groups without running past the end.
    if (arguments.size() % 3 != 1) {
        throw WrongArguments_t();
    }
    udb::Track_t track;
    for (std::size_t at = 1; at < arguments.size(); at += 3) {
        // The command gives time, position, altitude, but a trackpoint takes the position first.
        track.push_back(udb::Trackpoint_t(PositionOf(arguments[at + 1]), TimeOf(arguments[at]),
                                          AltitudeOf(arguments[at + 2])));
    }
    const xif::Image_t photo(TextOf(arguments[0]));
    const auto [position, altitude] = xif::GetPhotoPosition(photo, track);
    answer.Line(position.IsKnown() ? PositionWord(position.GetValue()) : "none",
                WordOrNone(altitude), WordOrNone(photo.TimeCreated()),
                TextWord(photo.Description()));
}

void TagPhoto(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring text = arguments.size() > 3 ? TextOf(arguments[3]) : L"";
    // A photo that cannot be tagged, such as a missing file, answers false instead of an error.
    // Without a text, an empty one is passed on.
    answer.Line(TruthWord(xif::UpdatePhotoExifData(
        PositionOf(arguments[1]), AltitudeOf(arguments[2]), text, TextOf(arguments[0]))));
}

constexpr Verb_t cVerbs[] = {
    {"imagery read", "FILE [ID]", "its header and a line a tile, or the JPEG of one", ReadImagery},
    {"imagery download", "FILE STEP [ID] [IMAGE]",
     "ok after start, cancel, fail, complete, queue or finish", Download},
    {"imagery import", "FILE DATABASE", "the raster overlay, or a line a ground overlay", Import},
    {"photo read", "FILE [TIME] [POS] [ALTITUDE]…", "position, altitude, time taken, description",
     ReadPhoto},
    {"photo tag", "FILE POS ALTITUDE [TEXT]", "whether it was written", TagPhoto},
};

}  // namespace

std::span<const Verb_t> ImageryVerbs() {
    return cVerbs;
}

}  // namespace probe
