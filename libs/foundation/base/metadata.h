#pragma once

#include <string>

namespace base::system {

// A version of a program or of a device's software: four numbers, the most significant first.
struct Version_t {
    unsigned short major = 0;
    unsigned short minor = 0;
    unsigned short buildMajor = 0;
    unsigned short buildMinor = 0;

    bool LessThan(const Version_t& other) const { return *this < other; }
    auto operator<=>(const Version_t&) const = default;
};

std::wstring StringFromVersion(const Version_t& version);            // "2.3.1.0"
std::wstring MajorMinorStringFromVersion(const Version_t& version);  // "2.3"
std::wstring DeviceStringFromVersion(const Version_t& version);      // "2.03", as devices show it

// Parts without a number, or with one above 65535, are dropped and later ones move up. Missing ones
// are 0; there is no error.
Version_t VersionFromString(const std::string& text);
Version_t VersionFromString(const std::wstring& text);

// The maker's part number for a product id: "006-B2413-00".
std::wstring DevicePartNumber(unsigned short productId);

// Name, version and build of the running program.
struct AppMetaData_t {
    std::wstring productName;
    std::wstring internalName;
    Version_t version;
    std::wstring partNumber;  // under which the update server knows it
    std::wstring buildDate;
    std::wstring buildTime;
    std::wstring builder;    // the account that built it
    std::wstring buildType;  // "Internal", "Alpha", "Beta" or "Release"
    std::wstring copyright;
    std::wstring resourcePrefix;

    std::wstring FormattedVersion() const;  // "2.3.1", or "2.3.1.0 Beta" before the release
    bool IsBeta() const { return buildType == L"Beta"; }
    // Whether the build is of a release type, and made by one of the accounts that build releases.
    bool IsRelease() const;
    static bool IsReleaseBuildType(const std::wstring& buildType);
};

const AppMetaData_t& AppMetaData();

}  // namespace base::system
