// The operations of BrelkoXmlDevice_t that move waypoints, routes and tracks.
#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/exception.h"
#include "DXH/impl/text.h"
#include "DXH/kinds/brelko_xml_device.h"
#include "FITEX/writer.h"
#include "GLO/blackbox.h"
#include "GLO/text.h"
#include "GPXEX/gpx_file.h"
#include "WIN/debug_server.h"
#include "XML/error.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

constexpr wchar_t cFolder[] = L"Brelko";
constexpr wchar_t cName[] = L"Temp";

[[noreturn]] void ThrowUnknownFormats() {
    throw glo::CommunicationsError_t(__FILE__, __LINE__,
                                     L"Device does not support any known file formats");
}

// The reason may quote the user's data, so it goes into this log alone.
[[noreturn]] void RefuseGpxFile(const std::wstring& path, const std::wstring& device,
                                const std::wstring& reason) {
    win::DebugServer_t log(L"GPXErrorLog", win::DefaultDebugToOn());
    log.PrintStr((L"Parsing File: " + path + L" on " + device + L"\n" + reason + L"\n").c_str());
    throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
}

}  // namespace

std::optional<std::wstring> BrelkoXmlDevice_t::UserDataLocation(const wchar_t* format,
                                                                XferDirection_t direction) const {
    if (!Description().SupportsFileFormat(gcGPSData, direction, format)) {
        return std::nullopt;
    }
    return LocationForXfer(gcGPSData, format, cFolder, cName, direction);
}

void BrelkoXmlDevice_t::SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                                     const TransferContext_t& context) const {
    if (!HoldsUserData(types)) {
        return;
    }
    for (const wchar_t* format : {gcADM, gcGPX}) {
        if (const auto path = UserDataLocation(format, XferDirection_t::ToDevice)) {
            if (!path->empty()) {
                SendDatabaseFile(database, types, *path, context);
            }
            return;
        }
    }
    ThrowUnknownFormats();
}

void BrelkoXmlDevice_t::ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                                        const TransferContext_t& context) const {
    if (!HoldsUserData(types)) {
        return;
    }
    const auto adm = UserDataLocation(gcADM, XferDirection_t::FromDevice);
    const auto gpx = UserDataLocation(gcGPX, XferDirection_t::FromDevice);
    if (!adm && !gpx) {
        ThrowUnknownFormats();
    }
    const std::wstring path = LatestUserData(adm.value_or(L""), gpx.value_or(L""));
    if (!path.empty()) {
        ReceiveDatabaseFile(database, types, path, context);
    }
}

void BrelkoXmlDevice_t::WriteOtherFormat(const OutgoingData_t& data, const std::wstring& path,
                                         const std::wstring& localPath) const {
    const std::wstring extension = base::file::PathComponents_t(path).extension;
    if (!glo::WNoCaseEqualTo_t()(extension, L".fit")) {
        glo::Blackbox().Add("SendDatabase failed due to unknown path extension. Extension: " +
                            plat::ReadableUtf8(extension));
        glo::Blackbox().Add("\nFile: " + plat::ReadableUtf8(path));
        throw Exception_t(__FILE__, __LINE__, L"No user data can be written as " + extension);
    }
    fitex::UdbFitWriter_t().Write(data.records, localPath, true);
}

void BrelkoXmlDevice_t::FinishSending(const std::wstring& path, bool isNew,
                                      const thr::CancelRequested_t& cancelRequested) const {
    if (!cancelRequested()) {
        EnsureFileIsMarkedUnread(path);
    } else if (isNew) {  // an older file is still there, or can't be had back
        try {
            RemoveFile(path);
        } catch (const base::except::Exception_t&) {
        }
    }
}

void BrelkoXmlDevice_t::ReadGuarded(const std::wstring& path,
                                    const std::function<void()>& read) const {
    try {
        read();
    } catch (const gpxex::InvalidGpxFile_t& error) {
        RefuseGpxFile(path, DisplayName(), error.Reason());
    } catch (const xml::Exception_t& error) {
        RefuseGpxFile(path, DisplayName(), error.Reason());
    }
}

std::wstring BrelkoXmlDevice_t::MessageFor(const glo::CommunicationsError_t& error) const {
    if (dynamic_cast<const FileNotFound_t*>(&error) != nullptr) {
        return Text("IDS_DXH_132");
    }
    const bool isOfFile = dynamic_cast<const CommunicationsError_t*>(&error) != nullptr;
    return Text("IDS_DXH_133") + (isOfFile ? error.Reason() : std::wstring());
}

}  // namespace dxh
