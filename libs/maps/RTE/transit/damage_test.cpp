// All readers of transit files, and of the accesses in routing maps, over damaged files and through
// small buffers.
#include <array>
#include <sstream>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/queries/departures.h"
#include "RTE/transit/queries/entrances.h"
#include "RTE/transit/tables/stops.h"
#include "RTE/transit/tables/strands.h"
#include "UNT/road/graph/testing.h"
#include "support/damaged_input.h"

namespace unt::testing {
namespace {

// Strand 12 has a timetable and strand 13 only a duration, so that rides of both sorts are read.
// Survey_t opens the files by the names given here, and the tests look up node A and the company's
// second label, so a change here must be carried over there.
const std::string cPlaces = R"(
    tile T id=7 format=2
    level 0
    region
    node A 0,0 height0=7
    node B 1000,0
    road 6 A 300,9 B
    stop X 10,10 label=WEST
    stop Y 990,10
    entrance X 20,5 attributes=0x1FF
    entrance Y 980,5 side=0
    transit CITY.MMR mask=0x55
    company C label=CO second=LTD
    system S label=SYS company=C
    service 12 type=3 label=A,B extra=C triplet=1,2,3 company=C system=S
    service 13
    strand 12 X Y both-ways minutes=7 from=06:00 every=10 count=5 at=07:00,07:30,09:00
    strand 13 X Y seconds=400
    walk X Y)";

// Everything that the files say of the places that the sound ones have.
class Survey_t {
public:
    // Runs the whole survey at once. `pageSize` goes to the host and sets how the files are
    // buffered. When one of them cannot be opened the survey ends there, and the answers hold just
    // the notes made so far.
    Survey_t(const NamedFiles_t& files, std::uint32_t node, unsigned pageSize)
        : mHost(files, pageSize) {
        // The file must be set before the tables are opened on it. The tile comes before the
        // routing map, which is opened from it.
        mTables.file = mHost.OpenMapFile("CITY.MMR");
        if (!Note(MDB_open_multimodal_wa(mTables)) || !Note(MDB_open(mTile, "T", "", mHost)) ||
            !Note(MDB_open_rte_nod_work_area(mTile, mMap))) {
            return;
        }
        VisitStrands();
        VisitMoves(node);
        for (const std::uint32_t number : {1, 2}) {
            MDB_multi_node_info_type place;
            for (const bool isAccess : {false, true}) {
                if (Note(MDB_get_multi_node_info(mTile, number, 7, mTables, place, isAccess))) {
                    mAnswers << place.feature_ref << ' ' << place.label_ref << ' '
                             << place.attribute;
                }
            }
            // The read with isAccess set comes last in the loop above, so when it succeeds, its
            // feature is the one looked up here.
            if (Note(MDB_get_multi_stop_for_poi(mTile, place.feature_ref, mTables, place))) {
                mAnswers << place.number;
            }
            VisitPoint(place.feature_ref);
        }
    }

    std::string Answers() const { return mAnswers.str(); }

private:
    // Only Failure leaves a word in the answers. NotFound and Full leave a space like Ok, since a
    // sound file may give them too, but they return false, so the caller does not use the result.
    bool Note(Status_t status) {
        mAnswers << (status == Status_t::Failure ? " failed " : " ");
        return status == Status_t::Ok;
    }

    void VisitLabels(const TransitLabels_t& labels) {
        for (const TransitLabel_t& label : labels) {
            std::array<char, 20> text;
            // A slot without a label is passed over before Note(), as it is not a failed read.
            if (label.label != gcNone && Note(MDB_get_multi_lbl(label.label, mTables, text))) {
                mAnswers << text.data();
            }
        }
    }

    void VisitStrands() {
        MDB_multi_link_info_type info;
        std::uint32_t next = 0;
        // `next` carries the position from one strand to the following one. The NotFound behind
        // the last strand ends the loop and is noted as a mere space.
        for (Status_t status = MDB_get_first_strand(mTables, next, info); Note(status);
             status = MDB_get_next_strand(mTables, next, info)) {
            mAnswers << info.strand << ' ' << info.stop_count << ' ' << info.stops[0].number;
            VisitLabels(info.line.labels);
            MDB_multi_company_info_type company;
            MDB_multi_system_info_type system;
            if (Note(MDB_get_multi_company_info(info.line.company, mTables, company))) {
                VisitLabels(company.more_labels);
            }
            if (Note(MDB_get_multi_system_info(info.line.system, mTables, system))) {
                VisitLabels(system.labels);
            }
        }
    }

    void VisitMoves(std::uint32_t nodeId) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = nodeId};
        // The outcome is noted but does not end the visit, so the readers below also have to cope
        // with a node that could not be read.
        Note(MDB_get_node_info(mMap, block, node));
        const _RTE_multi_adj_wa_type places{
            .multi_wa = &mTables, .map = &mMap, .block = &block, .node = &node};
        const _RTE_multi_adj_cost_type costs{
            .entry_strand = 0, .transfer_minutes = 3, .speeds = SpeedsOf({})};
        // Four readers in two directions make eight passes, each with a fresh filter, so that a
        // reader's answers do not depend on the flag set for the one before.
        for (const auto reader :
             {&_RTE_multi_adj_filter::read_segments, &_RTE_multi_adj_filter::read_node_accesses,
              &_RTE_multi_adj_filter::read_entrances, &_RTE_multi_adj_filter::read_access_stop}) {
            for (const bool arrivesBy : {false, true}) {
                _RTE_multi_adj_filter filter{.mode_mask = gcAllTransitModes,
                                             .time_of_day = 400,
                                             .day_of_week = 1,
                                             .use_schedules = true,
                                             .arrive_by = arrivesBy};
                filter.*reader = true;
                VisitMoves(places, filter, costs);
            }
        }
        date_type date{1, 1, 2027};
        time_type time{6, 0, 0};
        Note(RTE_get_multi_adj_next_time(mTables, date, time, 1));
        _RTE_multimodal_adj_type stop;
        std::uint32_t metres = 0;
        Note(RTE_get_nearest_stop(places, {}, stop, metres));
        std::array<MDB_adj_node_info_type, 2> entrances;
        std::uint8_t count = 0;
        Note(MDB_get_multi_node_entrances(mMap, nodeId, entrances, count));
        // The plus signs turn small integers into int. Without it, `count` would be written as a
        // character.
        mAnswers << +time.minutes << ' ' << stop.target << ' ' << metres << ' ' << +count;
    }

    void VisitPoint(std::uint32_t featureRef) {
        const Moment_t from{{1, 1, 2027}, {6, 5, 0}};
        std::array<MDB_multi_departure_type, 4> departures;
        std::array<MDB_multi_line_info_type, 2> lines;
        std::uint8_t count = 0;
        Note(MDB_get_multi_stop_poi_adj(mTables, mTile, featureRef, departures, count, from));
        // first() requires that the count fits the array. A reader must therefore keep to the room
        // it was given even when the file claims more.
        for (const MDB_multi_departure_type& departure : std::span(departures).first(count)) {
            mAnswers << departure.strand << '@' << +departure.moment.time.minutes;
        }
        Note(MDB_get_multi_stop_poi_lines(mTables, mTile, featureRef, lines, count));
        for (const MDB_multi_line_info_type& line : std::span(lines).first(count)) {
            VisitLabels(line.labels);
        }
    }

    void VisitMoves(const _RTE_multi_adj_wa_type& places, const _RTE_multi_adj_filter& filter,
                    const _RTE_multi_adj_cost_type& costs) {
        std::array<_RTE_multimodal_adj_type, 3> adjs;
        std::uint8_t count = 0;
        // The count is used whatever the status, since moves found before a failure or a full room
        // are still handed over.
        Note(RTE_get_multimodal_adjs(places, 1, &filter, &costs, adjs, count));
        for (const _RTE_multimodal_adj_type& adj : std::span(adjs).first(count)) {
            mAnswers << adj.target << '/' << adj.link << '/' << adj.time << '/' << adj.wait << ' ';
        }
    }

    // Declared before the tables, the tile and the map, and so destroyed after them, because they
    // are opened on its files.
    FolderHost_t mHost;
    _MDB_multi_nod_wa_type mTables;
    MDB_work_area_type mTile;
    MDB_rte_nod_wa_type mMap;
    std::ostringstream mAnswers;
};

TEST(TransitFiles, AreReadAlikeThroughAnyBuffer) {
    map_writer::Ids_t ids;
    const NamedFiles_t files = map_writer::MakeFiles(cPlaces, &ids);
    const std::uint32_t node = ids.at("T").nodes.at("A");
    const std::string whole = Survey_t(files, node, 4096).Answers();
    // Without these two checks, surveys that all broke off at the same place would agree and the
    // test would pass. The second label of the company is reached only through a strand and its
    // company, so finding it shows that the survey got that far.
    EXPECT_EQ(whole.npos, whole.find("failed")) << whole;
    EXPECT_NE(whole.npos, whole.find("LTD")) << whole;
    // Pages of 1 and 3 bytes make values of several bytes straddle a page border, which must not
    // change any answer.
    for (const unsigned page : {1, 3, 512}) {
        EXPECT_EQ(whole, Survey_t(files, node, page).Answers());
    }
}

TEST(TransitFiles, MayBeDamaged) {
    map_writer::Ids_t ids;
    const NamedFiles_t sound = map_writer::MakeFiles(cPlaces, &ids);
    const std::uint32_t node = ids.at("T").nodes.at("A");
    for (const char* const name : {"CITY.MMR", "T.NOD"}) {
        SCOPED_TRACE(name);
        // One file is damaged at a time while the other stays sound, so that reading gets as far
        // as the damaged part.
        ForEachDamaged(sound.at(name), [&](const std::string& damaged) {
            NamedFiles_t files = sound;
            files[name] = damaged;
            // The answers are dropped on purpose: damaged data may yield anything, as long as the
            // survey comes to an end without a crash.
            Survey_t(files, node, 512).Answers();
        });
    }
}

}  // namespace
}  // namespace unt::testing
