/*
 * Turns the user's waypoints of a database into a FIT file of location messages. UdbFitWriter_t
 * sends a file id, a creator and an import message, then one location for each user waypoint, all
 * through one FitWriter_t. That class encodes into a stream at the path of a replacement, and the
 * target path gets the new content only when Complete() commits it. Whether the stream is open is
 * the state that its methods go by.
 */
#include "FITEX/writer.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "FITEX/symbols.h"
#include "UDB/database/database.h"
#include "base/chrono.h"
#include "base/files/file.h"
#include "base/files/file_error.h"
#include "base/files/file_operations.h"

namespace fitex {

namespace {

// What the file says of itself and of the program that wrote it.
constexpr std::uint8_t cLocationsFile = 8;
constexpr std::uint16_t cManufacturer = 1;
constexpr std::uint16_t cProduct = 12345;
constexpr std::uint32_t cSerialNumber = 12345;
constexpr std::uint16_t cSoftwareVersion = 1;
constexpr std::uint8_t cLocationsFollow = 1;
constexpr std::uint8_t cNoWaypoints = 2;

// FIT reserves this value of a 16-bit field for "no value", so the indexes of waypoints end at
// 65534.
constexpr std::uint16_t cInvalidIndex = 0xFFFF;

// FIT wants the file id to be the first message, so this runs before anything else is appended.
void WriteFileIdMessages(FitWriter_t& writer) {
    fit::Mesg id(fit::MesgNum_t::FileId);
    id.SetFieldENUMValue(fit::file_id::Type, cLocationsFile);
    id.SetFieldUINT16Value(fit::file_id::Manufacturer, cManufacturer);
    id.SetFieldUINT16Value(fit::file_id::Product, cProduct);
    id.SetFieldUINT32ZValue(fit::file_id::SerialNumber, cSerialNumber);
    writer.AppendMessage(id);

    fit::Mesg creator(fit::MesgNum_t::FileCreator);
    creator.SetFieldUINT16Value(fit::file_creator::SoftwareVersion, cSoftwareVersion);
    writer.AppendMessage(creator);
}

void WriteFileImportMessage(FitWriter_t& writer, std::uint8_t content) {
    fit::Mesg message(fit::MesgNum_t::FileImport);
    message.SetFieldENUMValue(fit::file_import::Content, content);
    writer.AppendMessage(message);
}

// None for a time that devices can't count.
std::optional<std::uint32_t> StampOf(const udb::Waypoint_t::Time_t& time) {
    if (!time.IsKnown()) {
        return std::nullopt;
    }
    // Truncated() gives nothing for a number that doesn't fit. The count starts at 631065600: that
    // second becomes stamp 0, and the second before it has no stamp.
    return fit::Truncated<std::uint32_t>(
        base::chrono::StandardToGpsEpoch(static_cast<double>(time.GetValue().Seconds())));
}

// Fields are written in the order in which they are set here, and the byte test depends on it.
// What is unknown is left out, so locations can differ in their fields.
fit::LocationMesg LocationOf(std::uint16_t index, const udb::WaypointId_t& key,
                             const udb::Waypoint_t& waypoint) {
    namespace location = fit::location;
    fit::LocationMesg message;
    message.SetFieldUINT16Value(fit::MessageIndex, index);
    message.SetFieldSTRINGValue(location::Name, key.Name().Str());
    message.SetFieldSINT32Value(location::PositionLat, waypoint.Position().Lat());
    // The last semicircle before 180° is the invalid value, and would lose the whole place.
    message.SetFieldSINT32Value(
        location::PositionLong,
        std::min(waypoint.Position().Lon(), std::numeric_limits<std::int32_t>::max() - 1));
    message.SetFieldSTRINGValue(location::Description, waypoint.Description());
    if (const auto stamp = StampOf(waypoint.CreationTime())) {
        message.SetFieldUINT32Value(fit::Timestamp, *stamp);
    }
    // Several numbers can stand for one symbol, but the map holds just the one to write. A symbol
    // without a number leaves the field out.
    if (const auto symbol = SymbolImageMap().find(waypoint.Symbol());
        symbol != SymbolImageMap().end()) {
        message.SetFieldUINT16Value(location::Symbol, symbol->second);
    }
    if (waypoint.Altitude().IsKnown()) {
        message.SetFieldFLOAT32Value(location::Altitude, waypoint.Altitude().GetValue());
    }
    return message;
}

}  // namespace

FitWriter_t::FitWriter_t(const std::wstring& path, bool overwrites) : mPath(path) {
    if (!overwrites && base::file::Exists(path)) {
        return;
    }
    try {
        mReplacement.emplace(path);
    } catch (const base::file::Exception_t&) {  // the first message reports it
        return;
    }
    // The stream writes to the replacement's path, so the old file keeps its content until
    // Commit().
    base::file::OpenFileStream(mStream, mReplacement->Path(),
                               std::ios::out | std::ios::binary | std::ios::trunc);
    mEncoder.Open(mStream);
}

FitWriter_t::~FitWriter_t() {
    // The count is compared with that at construction, not with zero: a writer made while another
    // exception is unwinding still completes, but one that is itself being unwound doesn't commit
    // half a file. After Complete() the stream is closed, and nothing is left to do.
    if (IsOpen() && std::uncaught_exceptions() == mExceptionsAtStart) {
        try {
            Complete();
        } catch (...) {  // whoever wants to know calls it
        }
    }
}

void FitWriter_t::AppendMessage(const fit::Mesg& message) {
    CheckIsOpen();
    mEncoder.Write(message);
}

void FitWriter_t::Complete() {
    CheckIsOpen();
    const bool isWritten = mEncoder.Close();
    // Closing flushes what the stream still buffers, so a full disk may show only now. That is why
    // fail() is asked afterwards, and why Commit() comes last.
    mStream.close();
    if (!isWritten || mStream.fail()) {
        throw base::file::Exception_t(__FILE__, __LINE__, L"File not completed", mPath);
    }
    mReplacement->Commit();
}

void FitWriter_t::CheckIsOpen() const {
    if (!IsOpen()) {
        throw base::file::Exception_t(__FILE__, __LINE__, L"File not open", mPath);
    }
}

void UdbFitWriter_t::Write(const udb::Database_t& database, std::wstring path, bool flag) const {
    WriteLocationMessages(database, std::move(path), flag);
}

void UdbFitWriter_t::WriteLocationMessages(const udb::Database_t& database, std::wstring path,
                                           bool /*flag*/) const {
    FitWriter_t writer(path, true);
    WriteFileIdMessages(writer);
    WriteFileImportMessage(writer, database.Waypoints().empty() ? cNoWaypoints : cLocationsFollow);
    std::uint16_t index = 0;
    for (const auto& [key, waypoint] : database.Waypoints()) {
        if (!key.Type().IsUser()) {
            continue;
        }
        // Checked before the index is used: 65,535 waypoints take 0 to 65534, and the next one
        // throws. The exception unwinds through the writer, which then commits nothing.
        if (index == cInvalidIndex) {
            throw base::file::Exception_t(__FILE__, __LINE__, L"Too many waypoints", path);
        }
        writer.AppendMessage(LocationOf(index++, key, waypoint));
    }
    // Called here rather than left to the destructor, which would swallow a failure.
    writer.Complete();
}

}  // namespace fitex
