// The operations of FileDevice_t that move photos, overlays and adventures.
#include "DXH/exception.h"
#include "DXH/files/adventure_files.h"
#include "DXH/files/overlay_files.h"
#include "DXH/files/photo_files.h"
#include "DXH/impl/text.h"
#include "DXH/kinds/file_device.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"

namespace dxh {

namespace {

// Comes last in each receive that reports progress. If the transfer throws, neither the
// transaction is completed nor the end reported.
void FinishReceiving(udb::Database_t& database, const TransferContext_t& context) {
    database.transaction_complete();
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

}  // namespace

// Sends the first waypoint of the database and ignores the others. An empty database is no error:
// nothing is sent and the end is reported.
void FileDevice_t::SendGeotaggedPhoto(udb::Database_t& database, const std::wstring& path,
                                      const TransferContext_t& context) const {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    const auto first = database.wpt_begin();
    if (first != database.wpt_end()) {
        const std::wstring photo = first->second.PhotoPath();
        const bool isPhoto = first->first.Type() == udb::WaypointType_t::Photo && !photo.empty();
        // Looked at before HasPhoto, so that a photo whose file has gone is an error that names
        // the path. Waypoints of another type, or without a path, don't get this error.
        if (isPhoto && !win::FileExists(photo)) {
            throw CommunicationsError_t(__FILE__, __LINE__, Text("IDS_DXH_137", photo));
        }
        if (!isPhoto || !first->second.HasPhoto()) {
            return;
        }
        SendPhotoFile(*mFiles, photo, path, context);
    }
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

void FileDevice_t::ReceiveGeotaggedPhoto(udb::Database_t& database, const std::wstring& from,
                                         const std::wstring& to,
                                         const TransferContext_t& context) const {
    ReceiveGeotaggedPhotoFile(*mFiles, database, from, to, context);
    FinishReceiving(database, context);
}

void FileDevice_t::SendKmlOverlay(udb::Database_t& database, const std::wstring& path,
                                  const TransferContext_t& context) const {
    const auto first = database.kovl_begin();
    if (first != database.kovl_end()) {
        // The key goes along with the data, so an overlay that was renamed in the database is sent
        // under its present name. Only the first overlay is sent.
        SendKmlOverlayFile(*mFiles, first->first, first->second, path, context);
    }
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

void FileDevice_t::ReceiveKmlOverlay(udb::Database_t& database, const std::wstring& from,
                                     const std::wstring& to,
                                     const TransferContext_t& context) const {
    ReceiveKmlOverlayFile(*mFiles, database, from, to, context);
    FinishReceiving(database, context);
}

void FileDevice_t::SendJnxOverlay(udb::Database_t& database, const std::wstring& path,
                                  const TransferContext_t& context) const {
    const auto first = database.jovl_begin();
    if (first != database.jovl_end()) {
        // Unlike a KML overlay, this one is sent from its data alone, without the key.
        SendJnxOverlayFile(*mFiles, first->second, path, context);
    }
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

void FileDevice_t::ReceiveJnxOverlay(udb::Database_t& database, const std::wstring& from,
                                     const std::wstring& to,
                                     const TransferContext_t& context) const {
    ReceiveJnxOverlayFile(*mFiles, database, from, to, context);
    FinishReceiving(database, context);
}

// There is no transfer context here, just the cancel request, so the transaction is completed
// without FinishReceiving and no progress is reported.
void FileDevice_t::ReceiveMapJnxOverlay(udb::Database_t& database,
                                        thr::CancelRequested_t& cancelRequested,
                                        const std::wstring& path) const {
    ReceiveMapJnxOverlayFile(*mFiles, database, path, cancelRequested);
    // Reached only if the receive didn't throw, as in FinishReceiving.
    database.transaction_complete();
}

void FileDevice_t::SendAdventure(const adv::Adventure_t& adventure, const std::wstring& path,
                                 const TransferContext_t& context) const {
    // Nothing is added here, neither a phase before nor an end after, so progress and errors are
    // those of SendAdvFile.
    SendAdvFile(*mFiles, adventure, path, context);
}

}  // namespace dxh
