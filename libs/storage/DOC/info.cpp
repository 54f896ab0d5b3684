#include "DOC/info.h"

#include <utility>

#include "BIN/record.h"
#include "DOC/exception.h"
#include "WIN/encoding.h"

namespace doc {

namespace {

constexpr unsigned short cFirstVersionWithName = 101;

// Reads a record that must be of the type that it was made with. When that fails the record fails
// too, so that its fields can be read regardless.
void ReadRecord(bin::istream& in, bin::record_t& record, const std::wstring& messageIfOther) {
    const char expected = record.type;
    in >> record;
    if (in.fail()) {
        record.setstate(bin::ios::failbit);
    } else if (record.type != expected) {
        throw InvalidRecordTypeException_t(__FILE__, __LINE__, record.type, expected,
                                           messageIfOther);
    }
}

// Takes the value over from a record that could be read.
template <typename Value>
bin::istream& Take(bin::istream& in, const bin::record_t& record, const Value& read, Value& value) {
    if (record.fail()) {
        in.setstate(bin::ios::failbit);
    } else {
        value = read;
    }
    return in;
}

}  // namespace

bin::ostream& operator<<(bin::ostream& out, const ApplicationDataVersion_t& version) {
    bin::record_t record('D');
    record << version.version;
    return out << record;
}

bin::istream& operator>>(bin::istream& in, ApplicationDataVersion_t& version) {
    bin::record_t record('D');
    ReadRecord(in, record,
               L"Did not read an Application Data Version Record from the Binary Stream.");
    ApplicationDataVersion_t read;
    record >> read.version;
    return Take(in, record, read, version);
}

bin::ostream& operator<<(bin::ostream& out, const AppBuildInfo_t& buildInfo) {
    bin::record_t record('A');
    record.encodingp(win::AsciiEncoding());
    record << buildInfo.applicationVersion << buildInfo.builder << buildInfo.buildDate
           << buildInfo.buildTime;
    return out << record;
}

bin::istream& operator>>(bin::istream& in, AppBuildInfo_t& buildInfo) {
    bin::record_t record('A');
    ReadRecord(in, record, L"Did not read an Application Version Record from the Binary Stream.");
    record.encodingg(win::AsciiEncoding());
    AppBuildInfo_t read;
    record >> read.applicationVersion >> read.builder >> read.buildDate >> read.buildTime;
    return Take(in, record, read, buildInfo);
}

bin::ostream& operator<<(bin::ostream& out, const Info_t& info) {
    out << info.magic << info.headerVersion << info.dataVersion << info.buildInfo;
    if (info.headerVersion.number >= cFirstVersionWithName) {
        out.encodingp(win::AsciiEncoding());
        out << info.applicationName.GetValue().name;
    }
    return out;
}

bin::istream& operator>>(bin::istream& in, Info_t& info) {
    Info_t read;
    in >> read.magic >> read.headerVersion >> read.dataVersion >> read.buildInfo;
    if (!in.fail() && read.headerVersion.number >= cFirstVersionWithName) {
        AppName_t application;
        in.encodingg(win::AsciiEncoding());
        in >> application.name;
        read.applicationName = application;
    }
    if (!in.fail()) {
        info = std::move(read);
    }
    return in;
}

}  // namespace doc
