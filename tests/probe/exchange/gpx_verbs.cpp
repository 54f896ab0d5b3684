/*
 * Converts the user's data between GPX and database files, choosing each format by the ending of
 * the path. The source is copied into the user data of a library, because trip extensions are
 * worked out from a library's travel days. With a route, trip and day given, one such day is added
 * first. The extensions go into a GPX file but are not passed on when a database file is saved.
 */
#include "LBF/database.h"
#include "LBF/trip_extensions.h"
#include "UDB/database/merge.h"
#include "probe/commands.h"
#include "probe/exchange/data_files.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Mode_t = gpxex::WriteExtensionMode_t;

Mode_t ModeOf(const std::string& word) {
    // The word is the mode's number, not its name.
    return static_cast<Mode_t>(UnsignedOf(word, static_cast<int>(Mode_t::Newer)));
}

void Convert(const Arguments_t& arguments, Answer_t& answer) {
    // Route, trip and day come together or not at all, so four or five words are refused.
    RequireArguments(arguments.size() <= 3 || arguments.size() == 6);
    const Mode_t mode = arguments.size() > 2 ? ModeOf(arguments[2]) : Mode_t::Both;
    lbf::Database_t library;
    if (arguments.size() == 6) {
        // The order differs from the command's: "Tour Alps 3" is route, trip, day, while the
        // travel day takes the trip Alps and day 3 first and the route Tour in its list.
        library.TravelDays()[1] = {TextOf(arguments[4]),
                                   NumberOf<std::uint32_t>(arguments[5]),
                                   std::nullopt,
                                   {{udb::Name_t(TextOf(arguments[3])), false}}};
    }
    udb::Database_t& database = library.UserData();
    udb::CopyDbIntoDestination(*DatabaseOf(arguments[0]), database, true);

    if (IsGpxFile(arguments[1])) {
        gpxex::RouteExtensions_t trips;
        lbf::GetTripExtensions(library, trips);
        gpxex::WriteDocument(TextOf(arguments[1]), database, thr::CancelRequestedFunctor_t(), {},
                             std::move(trips), {}, mode, true, true);
    } else {
        udb::SaveDatabase(database, TextOf(arguments[1]));
    }
    answer.Line(NumberWord(database.Waypoints().size()), NumberWord(database.Routes().size()),
                NumberWord(database.Tracks().size()));
}

constexpr Verb_t cVerbs[] = {
    {"gpx convert", "IN OUT [MODE] [ROUTE] [TRIP] [DAY]", "counts of waypoints, routes, tracks",
     Convert},
};

}  // namespace

std::span<const Verb_t> GpxVerbs() {
    return cVerbs;
}

}  // namespace probe
