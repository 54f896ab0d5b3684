// What the largest transfers cost on our side: a route and a track of so many points, over a link
// that takes no time.
#include <benchmark/benchmark.h>

#include "IOX/channel.h"
#include "UDB/database/database.h"
#include "support/keep_pages.h"
#include "support/scripted_link.h"

namespace {

using Sending_t = void (iox::Channel_t::*)(const udb::Database_t&, iox::TransferProgress_t&);
using Receiving_t = void (iox::Channel_t::*)(udb::Database_t&, iox::TransferProgress_t&);

// Has finished its handshake.
struct Unit_t {
    // Queues the unit's answers before the channel is constructed, and returns the link so that
    // the call can stand in the channel's initializer.
    static ScriptedLink_t& Introduced(ScriptedLink_t& link) {
        ioa::Protocols_t protocols;
        // The order counts: the data types follow their transfer, and MakeTrackTypes takes the
        // first of A301 as the header and the second as the point.
        protocols.entries = {{'A', 10},  {'A', 200}, {'D', 201}, {'D', 110},
                             {'A', 301}, {'D', 312}, {'D', 302}};
        link.Says(FrameOf(255, short{1}, short{100}, std::string("Model X")));
        link.Says(protocols.ProduceFrame());
        return link;
    }

    // Must be declared before the channel, since members are initialized in this order and the
    // channel's initializer uses the link.
    ScriptedLink_t link;
    iox::Channel_t channel{Introduced(link)};
    iox::TransferProgress_t progress;
};

// The waypoints of the route differ only behind the 50 bytes that are sent of a name.
udb::Database_t DatabaseWith(int pointCount) {
    udb::Database_t database(udb::Name_t(), 20);
    udb::Route_t route;
    udb::Track_t track;
    for (int i = 0; i < pointCount; ++i) {
        // The first value starts over after every 100 points while the second keeps growing, so no
        // two points coincide: number 250 lies at (50000, 250000).
        const geo::Position_t position(i % 100 * 1000, i * 1000);
        const udb::WaypointId_t key(udb::Name_t(std::wstring(50, L'A') + std::to_wstring(i)),
                                    udb::WaypointType_t::MapPoint);
        database.wpt_insert(key, udb::Waypoint_t(position));
        route.push_back({key, {}}, {}, false);
        track.push_back(udb::Trackpoint_t(position));
    }
    database.rte_insert_noAutoname({udb::Name_t(L"Long"), false}, route);
    database.trk_insert({udb::Name_t(L"Long"), udb::TrackType_t::User}, track);
    return database;
}

void Send(benchmark::State& state, Sending_t send) {
    // Built outside the loop and so not timed, unlike the set-up of the unit inside it.
    const udb::Database_t database = DatabaseWith(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        Unit_t unit;
        (unit.channel.*send)(database, unit.progress);
    }
}

// The points of a route along one road may all have the same name.
void GiveAllTheSameName(std::vector<iol::Frame_t>& records) {
    constexpr unsigned short cRoutePoint = 30;
    constexpr std::size_t cName = 62;
    for (iol::Frame_t& record : records) {
        if (record.Id() == cRoutePoint) {
            // Overwrites 50 bytes with as many, so the record keeps its length and the fields
            // behind the name stay where they are. Frames with another id, such as those of a
            // track, pass unchanged.
            record = Frame(cRoutePoint, BytesOf(record).replace(cName, 50, 50, 'A'));
        }
    }
}

void Receive(benchmark::State& state, Sending_t send, Receiving_t receive) {
    Unit_t source;
    // Drops what the channel sent while being set up, so that only the frames of the transfer are
    // played back below.
    source.link.sent.clear();
    (source.channel.*send)(DatabaseWith(static_cast<int>(state.range(0))), source.progress);
    GiveAllTheSameName(source.link.sent);
    for (auto _ : state) {
        Unit_t unit;
        unit.link.Answers(10, source.link.sent);
        // A new database for each pass, or the names stored by the previous one would be taken.
        udb::Database_t database(udb::Name_t(), 20);
        (unit.channel.*receive)(database, unit.progress);
    }
}

void Sizes(benchmark::internal::Benchmark* run) {
    // The sizes differ by a factor of ten, so work that grows with the square of the count shows
    // up as about a hundredfold time. Each repetition makes a single pass.
    run->Setup(KeepPages)->Arg(6'500)->Arg(65'000)->Iterations(1)->Repetitions(5);
    run->Unit(benchmark::kMillisecond);
}

using iox::Channel_t;
BENCHMARK_CAPTURE(Send, Route, &Channel_t::SendRoutes)->Apply(Sizes);
BENCHMARK_CAPTURE(Send, Track, &Channel_t::SendTracks)->Apply(Sizes);
BENCHMARK_CAPTURE(Receive, Route, &Channel_t::SendRoutes, &Channel_t::GetRoutes)->Apply(Sizes);
BENCHMARK_CAPTURE(Receive, Track, &Channel_t::SendTracks, &Channel_t::GetTracks)->Apply(Sizes);

}  // namespace
