// What servers say, and what is made of it.
#include <filesystem>

#include "NET/http_file.h"
#include "THR/cancel.h"
#include "UPD/application_update.h"
#include "UPD/downloads.h"
#include "UPD/server_session.h"
#include "UPD/unit_query.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Asks servers and the update code questions and prints what comes back. The http verbs open a
// session for one command, send a request and only then read the status; they share helpers for a
// timeout that may be left out and a status that may be missing. The other verbs turn words into
// the update code's own types and print what it makes of them. Words of the wrong form are refused
// before a request for firmware goes out.
const thr::CancelRequestedFunctor_t cNeverCancelled;

// The index may lie past the last word, since the timeout is optional; the result is then 0. It is
// the second word of one verb and the fourth of the other.
win::Duration_t TimeoutOf(const Arguments_t& arguments, std::size_t index) {
    constexpr win::Duration_t cUsual = 0;
    return index < arguments.size() ? NumberOf<win::Duration_t>(arguments[index]) : cUsual;
}

std::string StatusWord(const net::HttpFileIntf_t& file) {
    unsigned int status = 0;
    return file.QueryInfoStatusCode(status) ? NumberWord(status) : "none";
}

void HttpGet(const Arguments_t& arguments, Answer_t& answer) {
    const win::Duration_t timeout = TimeoutOf(arguments, 1);
    net::ServerSession_t session;
    // The one number serves for both of the file's timeouts.
    net::HttpFile_t file(session.Connection(), timeout, timeout);
    file.OpenURL(TextOf(arguments[0]));
    file.SendRequest(cNeverCancelled);
    answer.Line(StatusWord(file), BytesWord(file.Response()));
}

// A file that is not there counts as 0 bytes. The overload with an error code is used because the
// other one would throw.
std::uintmax_t SizeOf(const std::string& path) {
    std::error_code missing;
    const std::uintmax_t size = std::filesystem::file_size(path, missing);
    return missing ? 0 : size;
}

void HttpDownload(const Arguments_t& arguments, Answer_t& answer) {
    const std::string path = NarrowTextOf(arguments[1]);
    const win::Duration_t timeout = TimeoutOf(arguments, 3);
    // Stays empty without an OFFSET word, which is not the same as an offset of 0.
    std::optional<std::uint64_t> offset;
    if (arguments.size() > 2) {
        offset = NumberOf<std::uint64_t>(arguments[2]);
    }
    net::ServerSession_t session;
    net::BinaryHttpFile_t file(session.Connection(), TextOf(arguments[0]), timeout, timeout);
    file.SendRequest(cNeverCancelled, offset);
    // Has to be measured before ReadFile writes to the path, or the old size would be lost.
    const std::uintmax_t sizeBefore = SizeOf(path);
    file.ReadFile(TextOf(arguments[1]), nullptr, cNeverCancelled);

    const std::string status = StatusWord(file);
    // Status 200 brings the whole file, so all of its bytes are new; with another status the old
    // bytes are taken off. A file that grows from 1000 to 1500 bytes counts 500 with status 206,
    // but 1500 with 200.
    const std::uintmax_t kept = status == "200" ? 0 : sizeBefore;
    answer.Line(status, NumberWord(SizeOf(path) - kept));
}

// A device's version has two digits or more behind the point.
upd::UnitRegion_t RegionOf(const std::string& number, const std::string& version) {
    const std::size_t point = version.find('.');
    // The length from the point on includes the point itself: "7.5" leaves 2 and is refused,
    // "7.50" leaves 3 and gives the numbers 7 and 50.
    if (point == version.npos || version.size() - point < 3) {
        throw WrongArguments_t();
    }
    return {NumberOf<std::uint8_t>(number), NumberOf<std::uint16_t>(version.substr(0, point)),
            NumberOf<std::uint16_t>(version.substr(point + 1))};
}

std::string OptionalWord(const std::optional<std::wstring>& text) {
    return text ? TextWord(*text) : "none";
}

void ServerAsk(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring partNumber = TextOf(arguments[0]);
    if (partNumber.empty()) {
        throw WrongArguments_t();
    }
    upd::UnitProduct_t product({}, {}, partNumber, L"USB");
    // Region 14 is taken when the command names none.
    product.AddRegion(RegionOf(arguments.size() > 2 ? arguments[2] : "14", arguments[1]));
    upd::ServerSession_t session;
    for (const upd::UnitFirmwareUpdate_t& offer : upd::GetFirmwareUpdates(session, {product})) {
        // Each update gets its own line, so the licence, which belongs to the offer, is repeated
        // for every region in it.
        for (const upd::UnitRegionUpdate_t& update : offer.regionUpdates) {
            answer.Line(NumberWord(update.region.Id()), TextWord(update.region.VersionString()),
                        NumberWord(update.size), OptionalWord(update.md5Sum),
                        TextWord(update.location), TextWord(update.description),
                        OptionalWord(update.notes), TextWord(offer.licenseLocation));
        }
    }
}

// "2.3.1.0 Release"
upd::UpdateFile_t ProgramOf(const std::string& word) {
    const std::wstring text = TextOf(word);
    const std::size_t blank = text.find(L' ');
    if (blank == text.npos) {
        throw WrongArguments_t();
    }
    upd::UpdateFile_t program;
    program.version = base::system::VersionFromString(text.substr(0, blank));
    program.buildType = text.substr(blank + 1);
    return program;
}

void ServerNewer(const Arguments_t& arguments, Answer_t& answer) {
    // The first word is the running program and the rest are the offers, so with a single word the
    // list of offers is empty.
    const upd::UpdateFile_t running = ProgramOf(arguments[0]);
    std::vector<upd::UpdateFile_t> offered;
    for (std::size_t i = 1; i < arguments.size(); ++i) {
        offered.push_back(ProgramOf(arguments[i]));
    }
    // Whether the running program is a release goes along with its version, so the choice can
    // depend on both.
    const auto newest = upd::NewestFile(offered, running.version, running.IsRelease());
    answer.Line(newest ? TextWord(base::system::StringFromVersion(newest->version) + L" " +
                                  newest->buildType)
                       : "none");
}

void ServerTime(const Arguments_t& arguments, Answer_t& answer) {
    const auto kilobytes = NumberOf<std::uint64_t>(arguments[0]);
    Arguments_t fields;
    // The slow link comes first, which gives four fields: seconds and text, then seconds and text
    // for the fast one.
    for (const bool isFast : {false, true}) {
        fields.push_back(NumberWord(upd::EstimatedDownloadTime(kilobytes, isFast).Seconds()));
        fields.push_back(TextWord(upd::GetEstimatedDownloadTimeString(kilobytes, isFast)));
    }
    answer.Line(fields);
}

void ServerPart(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(
        TextWord(upd::UnitProduct_t::CreatePartNumber(NumberOf<std::uint16_t>(arguments[0]))));
}

constexpr Verb_t cVerbs[] = {
    {"server ask", "PART VERSION [REGION]",
     "a line an update: region, version, kilobytes, MD5, address, description, notes, licence",
     ServerAsk},
    {"server newer", "RUNNING OFFERED…", "the offered program that is taken, or `none`",
     ServerNewer},
    {"server time", "KILOBYTES", "seconds and text on a slow link, then on a fast one", ServerTime},
    {"server part", "PRODUCT", "part number", ServerPart},
    {"http get", "URL [MS]", "status, body; URL may be a path on the update server", HttpGet},
    {"http download", "URL PATH [OFFSET [MS]]", "status, bytes written", HttpDownload},
};

}  // namespace

std::span<const Verb_t> ServerVerbs() {
    return cVerbs;
}

}  // namespace probe
