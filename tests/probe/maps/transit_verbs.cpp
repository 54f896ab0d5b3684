// Public transport: what a transit file holds.
#include <array>

#include "UNT/core/text/encoding.h"
#include "UNT/transit/moves/adjacencies.h"
#include "UNT/transit/tables/stops.h"
#include "UNT/transit/tables/strands.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

struct TransitFile_t : _MDB_multi_nod_wa_type {
    explicit TransitFile_t(const std::string& word) {
        const std::filesystem::path path = NarrowTextOf(word);
        file = FolderHost_t(FolderOf(path)).OpenMapFile(path.filename());
        Check(MDB_open_multimodal_wa(*this));
    }
};

std::string LabelWord(const TransitFile_t& transit, std::uint32_t label) {
    std::array<char, 1024> text{};
    if (label == gcNone) {
        return "none";
    }
    Check(MDB_get_multi_lbl(label, transit, text));
    return TextWord(Widened(TextIn(text), gcDefaultCodePage));
}

void ListStrands(const Arguments_t& arguments, Answer_t& answer) {
    const TransitFile_t transit(arguments[0]);
    MDB_multi_link_info_type info;
    std::uint32_t next = 0;
    for (auto step = MDB_get_first_strand; Found(step(transit, next, info));
         step = MDB_get_next_strand) {
        std::vector<std::string> fields{NumberWord(info.strand), NumberWord(info.line.line_type),
                                        LabelWord(transit, info.line.labels[0].label)};
        for (const auto& stop : std::span(info.stops).first(info.stop_count)) {
            fields.push_back(NumberWord(stop.number));
        }
        answer.Line(fields);
    }
}

void ShowStop(const Arguments_t& arguments, Answer_t& answer) {
    _MDB_multi_stop_node_type stop;
    Check(RTE_get_stop_info(TransitFile_t(arguments[0]), NumberOf<std::uint32_t>(arguments[1]),
                            stop));
    answer.Line(NumberWord(stop.map_id), PositionWord(scposn_type::cvt(stop.position)),
                NumberWord(FeatureRefOf(stop.point_key)));
}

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

    const TransitFile_t transit(arguments[0]);
    const MapTime_t when = MapTimeOf(arguments[3]);
    const _RTE_multi_adj_filter filter{
        .mode_mask = 0xFFFF,
        .time_of_day = static_cast<std::uint16_t>(MinuteOfDay(when.time)),
        .day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(when.date)),
        .read_segments = true,
        .use_schedules = true,
        .arrive_by = RowOf(cWays, arguments[2]).arrives};
    std::array<_RTE_multimodal_adj_type, 255> rides;
    std::uint8_t count = 0;
    Found(RTE_get_multimodal_adjs({.multi_wa = &transit}, NumberOf<std::uint32_t>(arguments[1]),
                                  &filter, nullptr, rides, count));
    for (const _RTE_multimodal_adj_type& ride : std::span(rides).first(count)) {
        // Without costs, nothing else that leads to a stop has a time.
        if (ride.kind == TransitPlace_t::Stop && ride.time != 0) {
            answer.Line(NumberWord(ride.target), NumberWord(ride.link), ClockWord(ride.departure),
                        NumberWord(ride.wait), NumberWord(ride.time));
        }
    }
}

constexpr Verb_t cVerbs[] = {
    {"transit strands", "FILE", "a line a strand: offset, the line's type, its label, stop numbers",
     ListStrands},
    {"transit stop", "FILE NUMBER", "map, position and point", ShowStop},
    {"transit rides", "FILE STOP depart/arrive TIME",
     "a line a ride: the other stop, strand, departure, seconds of wait and of travel", ListRides},
};

}  // namespace

std::span<const Verb_t> TransitVerbs() {
    return cVerbs;
}

}  // namespace probe
