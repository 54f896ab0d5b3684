/*
 * Writes a database to a document as a row of typed records. Versions before gcOldestRecordVersion
 * go to Export100to143_t as a whole. For the others, write() sends the tables through one
 * RecordWriter_t, which gathers the parts of a record in a buffer and then puts the finished
 * record on the stream. Ground overlay ids and a Route0 key that name nothing stored are logged
 * and left out, and the End record comes last.
 */
#include "BIN/record.h"
#include "DOC/exception.h"
#include "DOC/output.h"
#include "UDB/database/database.h"
#include "UDB/doc_info.h"
#include "UDB/files/side_folders.h"
#include "UDB/impl/record_types.h"
#include "UDB/legacy/database_100to143.h"
#include "WIN/system_info.h"

namespace udb {

namespace {

// Frames the records of a document, with one buffer for all of them.
class RecordWriter_t {
public:
    explicit RecordWriter_t(doc::Output_t& document)
        : mDocument(document), mContent(mRecord, document) {}

    template <typename... Parts>
    void Write(RecordType_t type, const Parts&... parts) {
        mRecord.type = static_cast<char>(type);
        (mContent << ... << parts);
        mDocument.Stream() << mRecord;
        // Without this the next record would begin with the content of this one.
        mRecord.Buffer().clear();
    }

    template <typename Table>
    void WriteAll(RecordType_t type, const Table& table) {
        for (const auto& [key, record] : table) {
            Write(type, key, record);
        }
    }

private:
    doc::Output_t& mDocument;
    // Must be declared before mContent, whose constructor takes it.
    bin::record_t mRecord{'\0'};
    doc::Output_t mContent;
};

void CheckVersionForTracks(const doc::Output_t& out) {
    if (out.DataVersion() < gcFirstVersionWithTrackSegments) {
        throw doc::InvalidVersionException_t(__FILE__, __LINE__, out.Info().dataVersion.version,
                                             {gcFirstVersionWithTrackSegments},
                                             PreviousVersionMessage());
    }
}

// The reader would refuse the whole file for a key that names nothing.
bool IsLeftOut(const auto& key, const auto& table) {
    if (table.contains(key)) {
        return false;
    }
    win::Log(L"Not saved, because it does not exist: " + key.String());
    return true;
}

// Works on its own copy, so the stored overlay keeps the ids that the file leaves out.
KmlOverlayData_t WithoutMissingParts(KmlOverlayData_t overlay, const KmlGroundOverlays_t& stored) {
    std::set<KmlGroundOverlayId_t> ids = overlay.GroundOverlayIds();
    std::erase_if(ids, [&](const KmlGroundOverlayId_t& id) { return IsLeftOut(id, stored); });
    overlay.GroundOverlayIds(std::move(ids));
    return overlay;
}

}  // namespace

doc::Output_t& Database_t::write(doc::Output_t& out) const {
    if (out.DataVersion() < gcOldestRecordVersion) {
        return Export100to143_t(*this).write(out);
    }
    // Checked before the first record is written, and only if there are tracks: a database without
    // them can be saved in the older version too.
    if (!mTracks.empty()) {
        CheckVersionForTracks(out);
    }
    if (!out.Folder().empty()) {
        MakeSideFolders(out);
    }

    RecordWriter_t records(out);
    records.WriteAll(RecordType_t::Waypoint, mWaypoints);
    records.WriteAll(RecordType_t::Route, mRoutes);
    records.WriteAll(RecordType_t::Track, mTracks);
    records.WriteAll(RecordType_t::RasterOverlay, mRasterOverlays);
    records.WriteAll(RecordType_t::GroundOverlay, mGroundOverlays);
    for (const auto& [key, overlay] : mKmlOverlays) {
        records.Write(RecordType_t::KmlOverlay, key, WithoutMissingParts(overlay, mGroundOverlays));
    }
    records.WriteAll(RecordType_t::Visit, mVisits);
    for (const auto& [key, vehicle] : mVehicles) {
        // Vehicles are held by pointer, and each one gives its own record type.
        records.Write(RecordType_t{vehicle->RecordType()}, key, *vehicle);
    }
    if (mRoute0 && !IsLeftOut(mRoute0->key, mRoutes)) {
        records.Write(RecordType_t::Route0, *mRoute0);
    }
    for (const Map_t& map : mMaps) {
        records.Write(RecordType_t::Map, map);
    }
    records.Write(RecordType_t::Volume, mVolume);
    // Older versions get no such record, so the extensions of the database are not saved in them.
    if (out.DataVersion() >= gcFirstVersionWithExtensions) {
        records.Write(RecordType_t::Extensions, mExtensions);
    }
    records.Write(RecordType_t::End, std::string(gcEndOfFile));
    return out;
}

}  // namespace udb
