// The records of the user's data, each in a file of its own.
#include "GDI/images/image.h"
#include "UDB/database/database.h"
#include "UDB/doc_info.h"
#include "UDB/geocaches/geocache_visit.h"
#include "UDB/maps/volume.h"
#include "UDB/routes/route.h"
#include "UDB/routes/route_id.h"
#include "UDB/tracks/track.h"
#include "UDB/tracks/track_id.h"
#include "UDB/vehicles/boat.h"
#include "UDB/waypoints/category_names.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"
#include "probe/commands.h"
#include "probe/userdata/record_file.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

constexpr char cNone[] = "none";

// Read and Write give the database the shape of a record, so that RewriteAs can stream it like the
// others.
struct WholeDatabase_t {
    void Read(doc::Input_t& in) {
        database.read(in);
        // Without this the failed state at the end of the file would reach the check after
        // reading, and each good database would be refused as a bad stream.
        in.Stream().clear();  // it reads until there is no more
    }
    void Write(doc::Output_t& out) const { database.write(out); }

    udb::Database_t database;
};

// The arguments are KIND FROM TO [VERSION].
template <typename... Parts>
void RewriteAs(const Arguments_t& arguments, Answer_t& answer) {
    // The lambda gives names to the pack of empty parts made in the call below. They live until
    // that call ends, long enough to be filled and then written.
    const auto rewrite = [&](Parts&&... parts) {
        // All parts are in memory and the source is read to its end before writing begins, so FROM
        // and TO may be the same file.
        doc::Info_t header = ReadRecordFile(arguments[1], parts...);
        if (arguments.size() > 3) {
            // Only the number changes, and the rest of the header goes over as read. Whether
            // records have that version is checked on writing: 189 is refused there.
            header.dataVersion.version.number = NumberOf<unsigned short>(arguments[3]);
        }
        WriteRecordFile(arguments[2], header, answer, parts...);
    };
    rewrite(Parts()...);
}

// The order of the types is the order in the file. Waypoints, routes and tracks have their key
// first, and the other kinds have none.
constexpr struct {
    const char* name;
    void (*rewrite)(const Arguments_t&, Answer_t&);
} cKinds[] = {
    {"waypoint", RewriteAs<udb::WaypointId_t, udb::Waypoint_t>},
    {"route", RewriteAs<udb::RouteId_t, udb::Route_t>},
    {"track", RewriteAs<udb::TrackId_t, udb::Track_t>},
    {"visit", RewriteAs<udb::GeocacheVisit_t>},
    {"boat", RewriteAs<udb::Boat_t>},
    {"map", RewriteAs<udb::Map_t>},
    {"volume", RewriteAs<udb::Volume_t>},
    {"database", RewriteAs<WholeDatabase_t>},
};

void Rewrite(const Arguments_t& arguments, Answer_t& answer) {
    RowOf(cKinds, arguments[0]).rewrite(arguments, answer);
}

std::string LogCountWord(const glo::Optional_t<udb::GeocacheData_t>& geocache) {
    // A geocache without logs gives 0, and a waypoint that is no geocache gives "none".
    return geocache.IsKnown() ? NumberWord(geocache.GetValue().Logs().size()) : cNone;
}

std::string SizeWord(const udb::Thumbnail_t& thumbnail) {
    if (!thumbnail.HasImage()) {
        return cNone;
    }
    return NumberWord(thumbnail.Image().Width()) + "x" + NumberWord(thumbnail.Image().Height());
}

void Waypoint(const Arguments_t& arguments, Answer_t& answer) {
    udb::WaypointId_t key;
    udb::Waypoint_t waypoint;
    // The key stands before the waypoint in the file, so it has to be read first.
    ReadRecordFile(arguments[0], key, waypoint);
    answer.Line(TextWord(key.Name().Str()), WordFrom(key.Type().Type()),
                PositionWord(waypoint.Position()), WordFrom(waypoint.Symbol()),
                TextWord(waypoint.Description()), WordOrNone(waypoint.Altitude()),
                WordOrNone(waypoint.CreationTime()), LogCountWord(waypoint.GeocacheData()),
                SizeWord(waypoint.Thumbnail()));
}

void Photo(const Arguments_t& arguments, Answer_t& answer) {
    const udb::WaypointId_t key(udb::Name_t(L"Photo"), udb::WaypointType_t::Photo);
    udb::Waypoint_t waypoint;
    waypoint.ResetPhotoImage(TextOf(arguments[0]));
    // There is no source file to take a header from, so the photo's waypoint is written with the
    // program's own DatabaseInfo.
    WriteRecordFile(arguments[1], udb::DatabaseInfo(), answer, key, waypoint);
}

void Categories(const Arguments_t& arguments, Answer_t& answer) {
    // An index without a name has nothing to set. No arguments at all is fine and only lists the
    // names.
    if (arguments.size() == 1) {
        throw WrongArguments_t();
    }
    if (!arguments.empty()) {
        udb::WaypointCategoryNames().SetCategoryName(NumberOf<unsigned int>(arguments[0]),
                                                     TextOf(arguments[1]));
    }
    std::vector<std::string> words;
    // Read after the change, so the answer already has the new name in its place. An index past
    // the last name throws before anything is listed.
    for (const std::wstring& name : udb::WaypointCategoryNames().CategoryNames()) {
        words.push_back(TextWord(name));
    }
    answer.Line(words);
}

constexpr Verb_t cVerbs[] = {
    {"data rewrite", "KIND FROM TO [VERSION]",
     "ok, or BYTES when TO is -; KIND is waypoint, route, track, visit, boat, map, volume or "
     "database",
     Rewrite},
    {"data waypoint", "FILE",
     "name, type, POS, symbol, description, altitude, creation time, geocache logs, thumbnail size",
     Waypoint},
    {"data photo", "PHOTO TO", "ok; writes a new waypoint with that photo", Photo},
    {"data categories", "[INDEX] [NAME]", "the 16 names, after setting the one at INDEX",
     Categories},
};

}  // namespace

// The span points at a static table and stays valid after the call.
std::span<const Verb_t> RecordVerbs() {
    return cVerbs;
}

}  // namespace probe
