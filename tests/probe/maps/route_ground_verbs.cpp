// What the route search stands on, through the engine alone.
#include "RTE/partitions/radius_file.h"
#include "RTE/records/work_area.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "RTE/tuning/heuristic_speed.h"
#include "UNT/road/restrictions/date_time_mods.h"
#include "probe/commands.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"
#include "support/folder_host.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;
using Words_t = std::span<const std::string>;

// The files become the product's SID files, in this order.
FolderHost_t HostOf(Words_t paths) {
    FolderHost_t::Files_t files;
    for (const std::string& path : paths) {
        // The names become S.SID, SS.SID, SSS.SID and so on. They are distinct and also sort in
        // the order of the arguments, because the dot comes before the letter S.
        files.emplace(std::string(files.size() + 1, 'S') + ".SID", FileContent(path));
    }
    return FolderHost_t(std::move(files));
}

void Defaults(const Arguments_t& arguments, Answer_t& answer) {
    const MDB_rte_cfg_type cfg = ConfigOfKind(arguments[0]);
    const Arguments_t named(arguments.begin() + 1, arguments.end());
    // Without names, all settings are listed. The fields hold only the numbers, so the name is put
    // in front of them.
    for (const std::string& name : named.empty() ? RouteSettingNames() : named) {
        std::vector<std::string> fields = RouteSettingWords(cfg, name);
        fields.insert(fields.begin(), name);
        answer.Line(fields);
    }
}

void When(const Arguments_t& arguments, Answer_t& answer) {
    const std::vector<std::string> day = PartsOf(arguments[1], '-');
    // Without a clock, midnight stands in so that the checks below have something to test. It
    // doesn't reach the query, which then gets a null time.
    const std::vector<std::string> clock =
        PartsOf(arguments.size() > 2 ? arguments[2] : "0:0", ':');
    RequireArguments(day.size() == 3 && clock.size() == 2);
    // The argument is written year-month-day, but the date takes month, day and year: 2024-02-29
    // becomes 2, 29, 2024.
    const date_type date{NumberOf<std::uint8_t>(day[1]), NumberOf<std::uint8_t>(day[2]),
                         NumberOf<std::uint16_t>(day[0])};
    const time_type time{NumberOf<std::uint8_t>(clock[0]), NumberOf<std::uint8_t>(clock[1])};
    // The last day depends on the month and the year, so 2023-02-29 is refused where 2024-02-29 is
    // accepted.
    RequireArguments(date.day >= 1 && date.day <= mdb_get_days_in_month(date));
    RequireArguments(time.hours < 24 && time.minutes < 60);

    const Bytes_t bytes = BytesOf(arguments[0]);
    // The engine reads modifiers from a map file, so the bytes are offered as the whole content of
    // one and read from offset 0.
    FolderHost_t host(FolderHost_t::Files_t{{"LIST", std::string(bytes.begin(), bytes.end())}});
    // The query keeps pointers to the date and the time, which have to live until the answer is
    // given.
    const DtmQuery_t query{&date, arguments.size() > 2 ? &time : nullptr};
    answer.Line(TruthWord(Found(mdb_read_time_in_dtm_range(query, host.OpenMapFile("LIST"), 0))));
}

// Builds a single road record by hand and has the engine work out its speed, with the default
// settings.
void Speed(const Arguments_t& arguments, Answer_t& answer) {
    RequireArguments(arguments[2] == "kph" || arguments[2] == "mph");
    MDB_adj_node_info_type adjacency;
    // Class and step are checked against their largest values before they are shifted, so they
    // can't spill into neighbouring bits.
    adjacency.flags = UnsignedOf(arguments[0], gcTopSpeedClass) << adj_flag::gcSpeedClassAt;
    adjacency.access = UnsignedOf(arguments[1], gcClassSpeedStep) << adj_access::gcSpeedStepAt |
                       (arguments[2] == "mph" ? adj_access::gcMph : 0);
    MDB_rte_cfg_type cfg;
    RTE_wa_type wa;
    wa.cfg = &cfg;
    // The tables are filled from the settings that wa points to, and must be ready before speeds
    // are assigned from them. The record is passed on as a list of one.
    rte_fill_speed_tables(wa);
    rte_assign_adj_speeds_from_speed_cat_lmt(wa, {&adjacency, 1});

    std::uint8_t limit = 0;
    // A pair may have no limit, which is told by the status and not by the number. The answer is
    // then "none" rather than 0.
    const bool hasLimit = MDB_get_speed_lmt(adjacency.SpeedPair(), limit) == unt::Status_t::Ok;
    answer.Line(NumberWord(adjacency.speed), hasLimit ? NumberWord(limit) : "none",
                NumberWord(RTE_fuel_get_consumption_rate(wa, adjacency.SpeedPair())));
}

void Estimate(const Arguments_t& arguments, Answer_t& answer) {
    const scposn_type from = PlaceOf(arguments[0]);
    const scposn_type to = PlaceOf(arguments[1]);
    MDB_rte_cfg_type cfg;
    // The settings come after the three fixed arguments. They have to be applied before the
    // heuristic speed is determined, as that call works from them and leaves its result in the
    // same object.
    for (const std::string& setting : Words_t(arguments).subspan(3)) {
        ApplyRouteSetting(setting, cfg);
    }
    mdb_determine_initial_heuristic_speed(cfg, from, to, NumberOf<std::uint64_t>(arguments[2]));
    answer.Line(NumberWord(MDB_estimate_distance(from, to)),
                WordFrom(rte_region_for_position(from)), NumberWord(cfg.heur_speed));
}

void Bound(const Arguments_t& arguments, Answer_t& answer) {
    const Trip_t trip{PlaceOf(arguments[0]), PlaceOf(arguments[1])};
    FolderHost_t host = HostOf(Words_t(arguments).subspan(2));
    MDB_ppd_wa_type ppd;
    // That no file suits the trip is an ordinary answer and not an error, so the verb ends here
    // with "none".
    if (!Found(MDB_ppd_open_work_area(host, trip, ppd))) {
        return answer.Line("none");
    }
    std::uint32_t cost = 0;
    Found(MDB_ppd_get_cost(ppd, ppd.start_partition, ppd.goal_partition, cost));
    // Handles count from 0, so one is added to give the place of the file among the arguments:
    // handle 0 is the first FILE.
    answer.Line(NumberWord(ppd.sid.hndl + 1), ReferenceWord(ppd.start_partition),
                ReferenceWord(ppd.goal_partition), ReferenceWord(cost));
}

void Radii(const Arguments_t& arguments, Answer_t& answer) {
    const scposn_type position = PlaceOf(arguments[1]);
    const auto variant = NumberOf<std::uint8_t>(arguments[2]);
    // The flag can be given as 1 or 0 or as a truth word. TruthOf is asked only when it is neither
    // digit.
    const bool forward = arguments[3] == "1" || (arguments[3] != "0" && TruthOf(arguments[3]));
    // The host gets just the one file, which is why it is opened with handle 0 below.
    FolderHost_t host = HostOf(Words_t(arguments).first(1));
    MDB_rlr_wa_type rlr;
    LevelRadii_t radii;
    Found(MDB_rlr_open_work_area_from_sid(host, 0, rlr));
    // Needs the work area that the call before has opened. The position and the variant choose the
    // radii, and the flag the direction of the search.
    Found(MDB_rlr_get_radii_for_point(rlr, position, variant, SearchDirection_t{forward}, radii));
    std::vector<std::string> fields;
    std::ranges::transform(radii, std::back_inserter(fields), ReferenceWord);
    answer.Line(fields);
}

constexpr Verb_t cVerbs[] = {
    {"route defaults", "KIND [MEMBER…]", "a line a member: its name and numbers", Defaults},
    {"route when", "BYTES DATE [CLOCK]", "whether the list of modifiers is in force", When},
    {"route speed", "CLASS STEP UNIT", "speed, limit, fuel a second", Speed},
    {"route estimate", "FROM TO SIZE [SETTING…]", "metres, region, heuristic speed", Estimate},
    {"route bound", "FROM TO FILE…", "the chosen file, both partitions, the cost", Bound},
    {"route radii", "FILE POS VARIANT FLAG", "the five radii", Radii},
};

}  // namespace

std::span<const Verb_t> RouteGroundVerbs() {
    return cVerbs;
}

}  // namespace probe
