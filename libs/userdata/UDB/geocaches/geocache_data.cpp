/*
 * Stores geocache records in a fixed order of fields, with an older layout for versions before
 * 146. Logs and travel bugs take one of two ways: into the stream itself when it has no folder,
 * else into a side file. After such a read the lists stay empty until a getter, an addition,
 * Duplicate or a write to memory loads them. Both ways share one section format, so a change to it
 * affects side files and documents alike.
 */
#include "UDB/geocaches/geocache_data.h"

#include <algorithm>
#include <iterator>

#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "UDB/doc_info.h"
#include "UDB/files/side_folders.h"
#include "UDB/geocaches/rating.h"
#include "UDB/impl/stored_form.h"

namespace udb {

namespace {

// It brought four ratings as numbers and the tags, and did away with groups of logs.
constexpr unsigned short cFirstVersionWithStashfield = 146;

bool IsBeforeStashfield(const doc::Document_t& document) {
    return document.DataVersion() < cFirstVersionWithStashfield;
}

// A text that RatingOf doesn't know fails the whole stream and leaves the rating as it was.
void ReadRatingText(doc::Input_t& in, float& rating) {
    std::wstring text;
    in >> text;
    if (const auto number = in.Failed() ? std::nullopt : RatingOf(text)) {
        rating = *number;
    } else {
        in.Fail();
    }
}

// Old documents hold a list of such lists.
template <typename Element>
std::vector<Element> ReadGroups(doc::Input_t& in) {
    // From version 146 on no count is stored, and the one turn reads the only list. Before that, a
    // count of 2 with lists of 3 and 1 elements gives a single list of 4, in their order.
    unsigned int groups = 1;
    if (IsBeforeStashfield(in)) {
        in >> groups;
    }
    std::vector<Element> elements;
    // The check for failure also ends the loop early when a damaged count is huge.
    for (; groups > 0 && !in.Failed(); --groups) {
        std::vector<Element> group;
        in >> group;
        std::ranges::move(group, std::back_inserter(elements));
    }
    return elements;
}

template <typename Element>
void WriteAsOneGroup(doc::Output_t& out, const std::vector<Element>& elements) {
    if (IsBeforeStashfield(out)) {
        // The count is written for an empty list too, since ReadGroups expects it. It must be
        // unsigned, the type that is read back.
        out << 1u;
    }
    out << elements;
}

}  // namespace

void GeocacheData_t::Person_t::Read(doc::Input_t& in) {
    in >> id >> name;
}

void GeocacheData_t::Person_t::Write(doc::Output_t& out) const {
    out << id << name;
}

void GeocacheData_t::Text_t::Read(doc::Input_t& in) {
    in >> text >> encoded;
}

void GeocacheData_t::Text_t::Write(doc::Output_t& out) const {
    out << text << encoded;
}

void GeocacheData_t::Description_t::Read(doc::Input_t& in) {
    in >> text >> isHtml;
}

void GeocacheData_t::Description_t::Write(doc::Output_t& out) const {
    out << text << isHtml;
}

// Here the name comes before the id, unlike in Person_t. All are plain texts, so a swap on one
// side would mix them up without any failure.
void GeocacheData_t::TravelBug_t::Read(doc::Input_t& in) {
    in >> name >> id >> referenceCode;
}

void GeocacheData_t::TravelBug_t::Write(doc::Output_t& out) const {
    out << name << id << referenceCode;
}

void GeocacheData_t::Log_t::Read(doc::Input_t& in) {
    in >> date >> type >> finders >> texts >> positions >> id;
}

void GeocacheData_t::Log_t::Write(doc::Output_t& out) const {
    out << date << type << finders << texts << positions << id;
}

const std::vector<GeocacheData_t::Log_t>& GeocacheData_t::Logs() const {
    LoadLogsOnce();
    return mLogs;
}

const std::vector<GeocacheData_t::TravelBug_t>& GeocacheData_t::TravelBugs() const {
    LoadLogsOnce();
    return mTravelBugs;
}

void GeocacheData_t::AddLog(const Log_t& log) {
    // Loading must come first. With a new log in the list HoldsLogs() would be true, and the logs
    // in the file would never be fetched.
    LoadLogsOnce();
    mLogsFile.Renew();
    mLogs.push_back(log);
}

void GeocacheData_t::AddTravelBug(const TravelBug_t& travelBug) {
    LoadLogsOnce();
    mLogsFile.Renew();
    mTravelBugs.push_back(travelBug);
}

void GeocacheData_t::LazyLoadLogs() const {
    // The result tells mLogsFile whether the file could be read. Exceptions other than the one
    // caught here pass through to the caller.
    const auto read = [this](const std::wstring& path) {
        try {
            doc::Input_t in(path, false);  // its own version decides its layout
            ReadLogsSection(in);
            return !in.Failed();
        } catch (const doc::InvalidRecordTypeException_t&) {  // it doesn't begin with a header
            return false;
        }
    };
    mLogsFile.Load(L"A geocache has no logs.", read);
}

void GeocacheData_t::Duplicate() {
    LoadLogsOnce();
    // When nothing could be loaded, the record keeps its reference to the file, which may only be
    // missing for now.
    if (HoldsLogs()) {
        mLogsFile.Renew();
    }
}

void GeocacheData_t::Read(doc::Input_t& in) {
    UseUtf8(in);
    // Reading into a new record gives fields that an old document lacks, such as tags, their
    // defaults instead of what this record held before.
    GeocacheData_t read;
    in >> read.name >> read.placedBy >> read.owners >> read.type >> read.container;
    read.ReadRatings(in);
    in >> read.country >> read.state >> read.shortDescriptions >> read.longDescriptions;
    in >> read.hints >> read.cacheId >> read.available >> read.archived >> read.isStashfield;
    read.ReadLogs(in);
    if (!IsBeforeStashfield(in)) {
        in >> read.tags;
    }
    in.Deliver(std::move(read), *this);
}

void GeocacheData_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << name << placedBy << owners << type << container;
    WriteRatings(out);
    out << country << state << shortDescriptions << longDescriptions;
    out << hints << cacheId << available << archived << isStashfield;
    WriteLogs(out);
    if (!IsBeforeStashfield(out)) {
        out << tags;
    }
}

void GeocacheData_t::LoadLogsOnce() const {
    // Lists that hold something are not loaded again, so added logs are not overwritten by those
    // of the file.
    if (!HoldsLogs()) {
        LazyLoadLogs();
    }
}

void GeocacheData_t::ReadRatings(doc::Input_t& in) {
    if (IsBeforeStashfield(in)) {
        ReadRatingText(in, difficulty);
        ReadRatingText(in, terrain);
    } else {
        in >> difficulty >> terrain >> awesomeness >> sizeRating;
    }
}

void GeocacheData_t::WriteRatings(doc::Output_t& out) const {
    if (IsBeforeStashfield(out)) {
        out << RatingText(difficulty) << RatingText(terrain);
    } else {
        out << difficulty << terrain << awesomeness << sizeRating;
    }
}

void GeocacheData_t::ReadLogs(doc::Input_t& in) {
    if (in.Folder().empty()) {
        ReadLogsSection(in);
    } else {
        mLogsFile.Read(in, LogsFolder(in.Folder()));
    }
}

void GeocacheData_t::WriteLogs(doc::Output_t& out) const {
    if (out.Folder().empty()) {
        LoadLogsOnce();
        WriteLogsSection(out);
        return;
    }
    mLogsFile.Write(out, LogsFolder(out.Folder()), [this] { return LogsForFile(); });
}

std::optional<std::string> GeocacheData_t::LogsForFile() const {
    // Empty lists may just not be loaded yet. Giving no content, instead of an empty section,
    // keeps that apart from logs that are there to be written.
    if (!HoldsLogs()) {
        return std::nullopt;
    }
    bin::stringstream stream;
    // The file gets its version from DatabaseInfo(), not from the document being written, and
    // LazyLoadLogs() later reads it by that version.
    doc::Output_t file(DatabaseInfo(), stream);
    WriteLogsSection(file);
    return stream.str();
}

void GeocacheData_t::ReadLogsSection(doc::Input_t& in) const {
    UseUtf8(in);
    auto logs = ReadGroups<Log_t>(in);
    auto travelBugs = ReadGroups<TravelBug_t>(in);
    // Both lists are replaced together or not at all: a failure among the travel bugs also
    // discards the logs just read.
    if (!in.Failed()) {
        mLogs = std::move(logs);
        mTravelBugs = std::move(travelBugs);
    }
}

void GeocacheData_t::WriteLogsSection(doc::Output_t& out) const {
    UseUtf8(out);
    WriteAsOneGroup(out, mLogs);
    WriteAsOneGroup(out, mTravelBugs);
}

}  // namespace udb
