// Tracks. Under A300 they have no headers.
#include <map>
#include <utility>

#include "IOX/channel.h"
#include "IOX/impl/text.h"
#include "IOX/protocols.h"
#include "IOX/records/track_records.h"
#include "IOX/records/type_factory.h"
#include "IOX/transfers/utilities.h"

namespace iox {

// One transfer makes these two record objects once and reuses them: receiving decodes every packet
// into them, and sending fills them anew before each packet. A null `header` is what SendTracks
// goes by to leave the headers out of both the count and the packets.
struct Channel_t::TrackTypes_t {
    std::unique_ptr<TrackHeader_t> header;  // null under A300
    std::unique_ptr<TrackPoint_t> point;
};

namespace {

// Appends the record's point, after `saveSegment` has emptied the track if it begins another.
template <typename Save>
void AddPoint(const TrackPoint_t& record, udb::Track_t& track, Save saveSegment) {
    udb::Trackpoint_t point;
    bool isNewSegment = false;
    bool hasPosition = true;
    try {
        // Decoding comes first because the record itself tells whether a new segment begins, and
        // that decides what happens to the points gathered so far.
        record.ProduceUdbTrackPoint(point, isNewSegment);
    } catch (const TrackPositionUnknown_t& unknown) {
        // A point without a position can still begin a segment, so the flag is taken from the
        // exception. With P1, P2, an unknown point that begins a segment, and P3, the first two
        // are saved together and P3 opens the next segment.
        hasPosition = false;
        isNewSegment = unknown.IsNewSegment();
    }
    // Saving must come before the push_back below, or the first point of the new segment would end
    // up in the old one.
    if (isNewSegment) {
        saveSegment();
    }
    if (hasPosition) {
        track.push_back(point);
    }
}

// One segment of the track log.
void SaveTrack(udb::Track_t& track, int& counter, udb::Database_t& database) {
    // An empty track uses up no number, so a new segment flag on the very first point leaves no
    // gap.
    if (!track.empty()) {
        const udb::TrackId_t log(udb::Name_t(Text("IDS_UDB_477")), udb::TrackType_t::User);
        udb::TrackId_t key;
        do {
            // The caller keeps the counter over all segments of a transfer, so the search goes on
            // where it stopped. If numbers 1 and 2 are taken, the first segment gets 3 and the
            // next search begins at 4.
            key = udb::NumberedTrkKey(log, ++counter);
        } while (database.Tracks().contains(key));
        database.trk_insert(key, track);
        track = {};
    }
}

// Makes tracks of the records that arrive under A301 and A302.
class TrackCollector_t {
public:
    TrackCollector_t(const ioa::Protocol_t& transfer, udb::Database_t& database,
                     const thr::CancelRequested_t& cancelRequested)
        : mTransfer(transfer), mDatabase(database), mCancelRequested(cancelRequested) {}

    void Begin(const TrackHeader_t& header) {
        // Must stay first: the points still held belong to the previous header, and the next lines
        // overwrite the ident and the key they are stored under.
        SaveSegment();
        header.ProduceUdbTrack(mIdent, mKey, mTrack);
        mKey.Name(NameFromUnit(mIdent));
    }

    void Add(const TrackPoint_t& point) {
        try {
            AddPoint(point, mTrack, [this] { SaveSegment(); });
        } catch (const InvalidUserData_t&) {
            // Thrown again with the ident, so that the error tells which track holds the invalid
            // data.
            throw InvalidUserData_t(__FILE__, __LINE__, InvalidUserData_t::DataType_t::Track,
                                    mIdent);
        }
    }

    void Finish() {
        // No header follows the last track, so its points are stored here.
        SaveSegment();
        for (auto& [ident, key, track] : mBadTracks) {
            ThrowIfCancelled();
            // The search begins again at the plain name. Taken keys are skipped, so this costs
            // only time. This overload has no list of failures, so a second failure leaves Finish
            // as an exception.
            std::uint32_t counter = 0;
            SaveTrack3XX(mTransfer, key, counter, track, mDatabase);
        }
    }

    void ThrowIfCancelled() const {
        if (mCancelRequested()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
    }

private:
    void SaveSegment() {
        if (!mTrack.empty()) {
            ThrowIfCancelled();
            // A new name enters the map with 0, which stands for the name without a number. If two
            // headers both say "Walk", the first track is stored as "Walk" and leaves the counter
            // at 1, and the second becomes "Walk 001".
            SaveTrack3XX(mTransfer, mIdent, mKey, mCounters[mKey], mTrack, mDatabase, mBadTracks);
            mTrack.clear();  // it keeps what the header told
        }
    }

    ioa::Protocol_t mTransfer;
    udb::Database_t& mDatabase;
    // Held by reference like the database, so both must outlive the collector.
    const thr::CancelRequested_t& mCancelRequested;
    std::string mIdent;
    udb::TrackId_t mKey;
    udb::Track_t mTrack;
    // The next number to try for each name. A unit may give all its tracks the same one, and the
    // search for a free number would otherwise start anew at every header.
    std::map<udb::TrackId_t, std::uint32_t> mCounters;
    std::vector<BadTrack_t> mBadTracks;
};

}  // namespace

void Channel_t::GetTracks(udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    // The first transfer that the unit has wins, in the order A300, A301, A302. A unit with none
    // of them leaves the database as it is, without an error.
    if (Has(gcA300)) {
        ReceiveA300(database, progress);
    } else if (Has(gcA301) || Has(gcA302)) {
        ReceiveA301Or302(Has(gcA301) ? gcA301 : gcA302, database, progress);
    }
}

void Channel_t::SendTracks(const udb::Database_t& database, TransferProgress_t& progress) {
    CheckCommandProtocol();
    // A302 serves only for receiving. A unit that has neither A300 nor A301 is sent nothing.
    const ioa::Protocol_t transfer = Has(gcA300) ? gcA300 : gcA301;
    if (!Has(transfer) || database.Tracks().empty()) {
        return;
    }
    const TrackTypes_t records = MakeTrackTypes(transfer);
    // The count must match the packets sent below. Two tracks of 3 and 5 points make 10 with
    // headers under A301, but 8 under A300.
    std::size_t count = records.header ? database.Tracks().size() : 0;
    for (const auto& [key, track] : database.Tracks()) {
        track.LazyLoadSegments();  // what a damaged side file leaves is what counts
        count += track.size();
    }
    Send(Command_t::Tracks, count, progress, [&] {
        for (const auto& [key, track] : database.Tracks()) {
            if (records.header) {
                records.header->AcceptUdbTrack(key, track);
                SendPacket(*records.header);
                progress.Increment(1);
            }
            SendTrackPoints(track, *records.point, progress);
        }
    });
}

Channel_t::TrackTypes_t Channel_t::MakeTrackTypes(const ioa::Protocol_t& transfer) const {
    if (transfer == gcA300) {
        // The position of the data type depends on the transfer: under A300 the point is number 0,
        // otherwise the header is 0 and the point 1.
        return {nullptr, MakeTrackPoint(DataType(transfer, 0))};
    }
    return {MakeTrackHeader(DataType(transfer, 0)), MakeTrackPoint(DataType(transfer, 1))};
}

void Channel_t::ReceiveA300(udb::Database_t& database, TransferProgress_t& progress) {
    const TrackTypes_t records = MakeTrackTypes(gcA300);
    udb::Track_t track;
    int counter = 0;
    const auto saveSegment = [&] { SaveTrack(track, counter, database); };
    const auto take = [&](auto...) {
        try {
            AddPoint(*records.point, track, saveSegment);
        } catch (const InvalidUserData_t&) {
            throw InvalidUserData_t(__FILE__, __LINE__, InvalidUserData_t::DataType_t::TrackLog);
        }
    };
    // The last segment has no later point that would cause it to be saved, so `saveSegment` is
    // also handed to Receive.
    Receive(Command_t::Tracks, progress, {records.point.get()}, take, saveSegment);
}

void Channel_t::ReceiveA301Or302(const ioa::Protocol_t& transfer, udb::Database_t& database,
                                 TransferProgress_t& progress) {
    const TrackTypes_t records = MakeTrackTypes(transfer);
    TrackCollector_t collector(transfer, database, Link().mCancelRequested);
    const auto take = [&](const iol::Packet_t* record, Packets_t& expected) {
        collector.ThrowIfCancelled();
        // Comparing addresses tells which of the two record objects the packet was decoded into.
        if (record == records.header.get()) {
            collector.Begin(*records.header);
            // Until the first header has come, only a header is expected, so no point can arrive
            // without a track. From then on, either may follow.
            expected = {records.header.get(), records.point.get()};
        } else {
            collector.Add(*records.point);
        }
    };
    Receive(Command_t::Tracks, progress, {records.header.get()}, take, [&] { collector.Finish(); });
}

// The unit gets the track as one segment.
void Channel_t::SendTrackPoints(const udb::Track_t& track, TrackPoint_t& record,
                                TransferProgress_t& progress) {
    bool isFirst = true;
    for (const udb::Trackpoint_t& point : track) {
        // `exchange` returns the old value, so three points are sent with true, false, false.
        record.AcceptUdbTrackPoint(point, std::exchange(isFirst, false));
        SendPacket(record);
        progress.Increment(1);
    }
}

}  // namespace iox
