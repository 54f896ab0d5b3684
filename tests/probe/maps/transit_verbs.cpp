// Public transport: what a transit file holds.
#include <array>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/queries/departures.h"
#include "RTE/transit/tables/stops.h"
#include "RTE/transit/tables/strands.h"
#include "UNT/core/text/encoding.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"
#include "support/route_request.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

// The file has to be in place before the engine opens the work area, which gets nothing but this
// object. The host is a temporary that is gone after its statement, so the open file must not
// depend on it.
struct TransitFile_t : _MDB_multi_nod_wa_type {
    explicit TransitFile_t(const std::filesystem::path& path) {
        file = FolderHost_t(FolderOf(path)).OpenMapFile(path.filename());
        Check(MDB_open_multimodal_wa(*this));
    }
};

std::string LabelWord(const TransitFile_t& transit, std::uint32_t label) {
    std::array<char, 1024> text{};
    // An absent label is answered before the engine is asked, since Check would turn a failed
    // lookup into an exception.
    if (label == gcNone) {
        return "none";
    }
    Check(MDB_get_multi_lbl(label, transit, text));
    return TextWord(Widened(TextIn(text), gcDefaultCodePage));
}

void ListStrands(const Arguments_t& arguments, Answer_t& answer) {
    const TransitFile_t transit(NarrowTextOf(arguments[0]));
    MDB_multi_link_info_type info;
    // Carries the place in the file from one step to the next, so both getters must receive the
    // same variable.
    std::uint32_t next = 0;
    for (auto step = MDB_get_first_strand; Found(step(transit, next, info));
         step = MDB_get_next_strand) {
        std::vector<std::string> fields{NumberWord(info.strand), NumberWord(info.line.line_type),
                                        LabelWord(transit, info.line.labels[0].label)};
        // The array of stops has a fixed size, and only the first stop_count entries belong to
        // this strand.
        for (const auto& stop : std::span(info.stops).first(info.stop_count)) {
            fields.push_back(NumberWord(stop.number));
        }
        answer.Line(fields);
    }
}

void ShowStop(const Arguments_t& arguments, Answer_t& answer) {
    _MDB_multi_stop_node_type stop;
    // The transit file is a temporary that closes at the end of this statement; what is printed
    // afterwards comes from stop alone.
    Check(RTE_get_stop_info(TransitFile_t(NarrowTextOf(arguments[0])),
                            NumberOf<std::uint32_t>(arguments[1]), stop));
    answer.Line(NumberWord(stop.map_id), PositionWord(scposn_type::cvt(stop.position)),
                NumberWord(FeatureRefOf(stop.point_key)));
}

// Seconds are cut off, not rounded, and hours do not wrap at 24. For 3661 the hours are 1 and the
// minutes 61 % 60 = 1, giving "01:01"; 90000 gives "25:00".
std::string ClockWord(std::uint32_t seconds) {
    const auto two = [](std::uint32_t number) {
        return (number < 10 ? "0" : "") + NumberWord(number);
    };
    return two(seconds / 3600) + ":" + two(seconds / 60 % 60);
}

void ListRides(const Arguments_t& arguments, Answer_t& answer) {
    constexpr struct {
        const char* name;
        bool arrives;
    } cWays[] = {{"depart", false}, {"arrive", true}};

    const TransitFile_t transit(NarrowTextOf(arguments[0]));
    const Moment_t when = MapTimeOf(arguments[3]);
    // The engine wants the minute of the day and the weekday rather than a date, so the moment is
    // split here. The word "arrive" or "depart" decides which end of the ride the time applies to.
    const _RTE_multi_adj_filter filter{
        .mode_mask = gcAllTransitModes,
        .time_of_day = static_cast<std::uint16_t>(MinuteOfDay(when.time)),
        .day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(when.date)),
        .read_segments = true,
        .use_schedules = true,
        .arrive_by = RowOf(cWays, arguments[2]).arrives};
    // Has 255 entries, the most that the 8-bit count can express.
    std::array<_RTE_multimodal_adj_type, 255> rides;
    std::uint8_t count = 0;
    // The result is not needed: Found is called so that errors throw, and with nothing found the
    // count of 0 set above leaves the list empty.
    Found(RTE_get_multimodal_adjs({.multi_wa = &transit}, NumberOf<std::uint32_t>(arguments[1]),
                                  &filter, nullptr, rides, count));
    for (const _RTE_multimodal_adj_type& ride : std::span(rides).first(count)) {
        // A ride without a departure holds gcNone there, which ClockWord would print as if it were
        // a time.
        if (ride.departure != gcNone) {
            answer.Line(NumberWord(ride.target), NumberWord(ride.link), ClockWord(ride.departure),
                        NumberWord(ride.wait), NumberWord(ride.time));
        }
    }
}

// The caller supplies the host because the tile is opened through it and must not outlive it;
// ListLines therefore declares its host before the tile. An id that no map in the folder has
// counts as a wrong argument.
void OpenTile(FolderHost_t& host, std::uint32_t mapId, MDB_work_area_type& tile) {
    const RoutableMaps_t maps(host);
    const auto map = std::ranges::find(
        maps.maps, mapId, [](const MDB_rte_map_info_type& each) { return each.info.map_id; });
    RequireArguments(map != maps.maps.end());
    Check(MDB_open(tile, map->map_name, "", host));
}

void ListLines(const Arguments_t& arguments, Answer_t& answer) {
    const std::filesystem::path folder = NarrowTextOf(arguments[0]);
    FolderHost_t host(folder);
    MDB_work_area_type tile;
    OpenTile(host, NumberOf<std::uint32_t>(arguments[1]), tile);
    const std::vector<std::string> files = host.NamesEndingIn(".MMR");
    // A folder without a transit file gives an empty answer and no error. With several, only the
    // first name is used.
    if (files.empty()) {
        return;
    }

    const TransitFile_t transit(folder / files.front());
    const auto point = NumberOf<std::uint32_t>(arguments[2]);
    // Without a time both queries below receive an empty optional.
    const auto from = arguments.size() > 3 ? std::optional(MapTimeOf(arguments[3])) : std::nullopt;
    std::array<MDB_multi_line_info_type, gcMaxTransitAdjacencies> lines;
    std::array<MDB_multi_departure_type, gcMaxTransitDepartures> departures;
    std::uint8_t count = 0;
    Found(MDB_get_multi_stop_poi_lines(transit, tile, point, lines, count, from));
    // Printed before the next query, because that one writes its own number into the same count.
    for (const MDB_multi_line_info_type& line : std::span(lines).first(count)) {
        answer.Line("line", NumberWord(line.line), LabelWord(transit, line.labels[0].label));
    }
    Found(MDB_get_multi_stop_poi_adj(transit, tile, point, departures, count, from));
    for (const MDB_multi_departure_type& departure : std::span(departures).first(count)) {
        answer.Line("departure", NumberWord(departure.stop), NumberWord(departure.strand),
                    MomentWord(departure.moment));
    }
}

// The bracketed TIME is the only optional argument, and ListLines tests for it by the size of the
// list.
constexpr Verb_t cVerbs[] = {
    {"transit strands", "FILE", "a line a strand: offset, the line's type, its label, stop numbers",
     ListStrands},
    {"transit stop", "FILE NUMBER", "map, position and point", ShowStop},
    {"transit rides", "FILE STOP depart/arrive TIME",
     "a line a ride: the other stop, strand, departure, seconds of wait and of travel", ListRides},
    {"transit lines", "FOLDER MAP POINT [TIME]",
     "of the stop there: `line`, offset, label; then `departure`, next stop, strand, time",
     ListLines},
};

}  // namespace

// This table shares its name with the one for tiles, but each sits in an unnamed namespace, so the
// two do not clash.
std::span<const Verb_t> TransitVerbs() {
    return cVerbs;
}

}  // namespace probe
