#pragma once

#include <string>

#include "DOC/version.h"
#include "GLO/optional.h"

// The header of a document: what kind it is, how its records are laid out, and who wrote it.
namespace doc {

// The version of what the records hold. Each field of a record exists from a certain version on.
struct ApplicationDataVersion_t {
    Version_t version;
    auto operator<=>(const ApplicationDataVersion_t&) const = default;
};

struct AppBuildInfo_t {
    Version_t applicationVersion;
    std::wstring builder;  // the account that built it
    std::wstring buildDate;
    std::wstring buildTime;
};

struct AppName_t {
    std::wstring name;
};

struct Info_t {
    // The version of the headers written today. Older ones have no name (below 101), and their
    // documents store a filler for every unknown value (up to 101).
    static constexpr unsigned short mcHeaderVersion = 102;

    unsigned int magic = 0;  // the kind of document
    ApplicationDataVersion_t dataVersion;
    AppBuildInfo_t buildInfo;
    glo::Optional_t<AppName_t> applicationName;
    Version_t headerVersion{mcHeaderVersion};
};

// Texts are stored in ASCII. A header from version 101 on must have the name of the application, or
// writing it ends the process.
//
// A header that can't be read whole leaves the value as it was and the stream failed. Reading
// throws InvalidRecordTypeException_t when the stream holds something else.
bin::ostream& operator<<(bin::ostream& out, const ApplicationDataVersion_t& version);
bin::istream& operator>>(bin::istream& in, ApplicationDataVersion_t& version);
bin::ostream& operator<<(bin::ostream& out, const AppBuildInfo_t& buildInfo);
bin::istream& operator>>(bin::istream& in, AppBuildInfo_t& buildInfo);
bin::ostream& operator<<(bin::ostream& out, const Info_t& info);
bin::istream& operator>>(bin::istream& in, Info_t& info);

}  // namespace doc
