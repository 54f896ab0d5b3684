/*
 * Supplies the document headers for the versions of the format, recognises files by their magic
 * number and words the messages about versions. The four info functions build on MakeInfo and
 * differ in the versions they pass. Each info object and message is made at the first call and
 * never deleted, so a reference to it stays valid until the program ends.
 */
#include "UDB/doc_info.h"

#include "BIN/fstream.h"
#include "WIN/resource.h"
#include "base/except.h"
#include "base/metadata.h"

namespace udb {

namespace {

// 'P' is the lowest byte, so the letters come in this order in a file that stores the low byte
// first.
constexpr unsigned int cMagic = 'P' | 'x' << 8 | 'R' << 16 | 'v' << 24;  // "PxRv"

constexpr unsigned short cPresentVersion = 188;
constexpr unsigned short cVersionOfMapLists = 105;
constexpr unsigned short cHeaderVersionOfMapLists = 100;
// What people call the versions 1, 2 and 3 of the format.
constexpr unsigned short cFirstPublicVersion = 107;
constexpr unsigned short cPreviousPublicVersion = 108;
constexpr unsigned short cLastPublicVersion = 109;

doc::Info_t MakeInfo(unsigned short dataVersion,
                     unsigned short headerVersion = doc::Info_t::mcHeaderVersion) {
    const base::system::AppMetaData_t& application = base::system::AppMetaData();
    // Version 2.16 becomes 216, so the minor version has to stay below 100.
    const auto version =
        static_cast<unsigned short>(application.version.major * 100 + application.version.minor);
    return {
        .magic = cMagic,
        .dataVersion = {{dataVersion}},
        .buildInfo = {{version}, application.builder, application.buildDate, application.buildTime},
        .applicationName = doc::AppName_t{application.productName},
        .headerVersion = {headerVersion}};
}

}  // namespace

const doc::Info_t& DatabaseInfo() {
    static const auto& info = *new doc::Info_t(MakeInfo(cPresentVersion));
    return info;
}

const doc::Info_t& DocInfo() {
    static const auto& info = *new doc::Info_t(MakeInfo(cLastPublicVersion));
    return info;
}

const doc::Info_t& PreviousInfo() {
    static const auto& info = *new doc::Info_t(MakeInfo(cPreviousPublicVersion));
    return info;
}

const doc::Info_t& KvxInfo() {
    static const auto& info =
        *new doc::Info_t(MakeInfo(cVersionOfMapLists, cHeaderVersionOfMapLists));
    return info;
}

bool IsKvxOrUdbFile(const std::wstring& path) {
    bin::ifstream file(path);
    // 0 differs from cMagic, so a read that leaves this untouched gives false.
    unsigned int magic = 0;
    file >> magic;
    return magic == cMagic;
}

std::wstring ExternalUdbVersion(const doc::Info_t& info) {
    const unsigned short version = info.dataVersion.version.number;
    if (info.magic != cMagic || version < cFirstPublicVersion || version > cLastPublicVersion) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    // 107 gives 1, 108 gives 2 and 109 gives 3. The present version 188 is refused above, so
    // DatabaseInfo() must not be passed.
    return std::to_wstring(version - cFirstPublicVersion + 1);
}

const std::wstring& PreviousVersionMessage() {
    static const auto& message =
        *new std::wstring(win::ResourceString(L"udb", L"IDS_UDB_408", __FILE__, __LINE__));
    return message;
}

const std::wstring& FutureVersionMessage() {
    // DocInfo() has version 109, so the text is given the number 3.
    static const auto& message = *new std::wstring(win::ResourceString(
        L"udb", L"IDS_UDB_409", __FILE__, __LINE__, ExternalUdbVersion(DocInfo())));
    return message;
}

}  // namespace udb
