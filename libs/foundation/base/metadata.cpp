/*
 * Gathers the program's names, version and origin from the main bundle, compile-time macros and
 * build constants, and turns versions into text and back. The first call of AppMetaData() runs
 * ReadMetaData(), which has ReadVersion() split the version text; later calls share that object,
 * so a setting changed afterwards has no effect on it. IsRelease() needs two things to agree: the
 * build type and the account that built the program.
 */
#include "base/metadata.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <optional>

#include "base/except.h"
#include "base/settings.h"
#include "base/string.h"
#include "plat/bundle.h"
#include "plat/maker.h"
#include "plat/utf8.h"

namespace base::system {

namespace {

// A missing key gives an empty text, so a bundle without it still yields data.
std::string Information(const char* key) {
    const plat::Value* value = plat::Bundle::Main().Information(key);
    return value == nullptr ? std::string() : value->ToText();
}

std::wstring WideInformation(const char* key) {
    return plat::ReadableWide(Information(key));
}

// As a stream reads an unsigned number: blanks are skipped, a minus sign wraps it.
std::optional<unsigned short> LeadingNumber(const std::string& part) {
    // With nothing but blanks the search gives npos; min() makes that the end of the text, a
    // position compare() accepts, while one beyond it would throw.
    const std::size_t start = std::min(part.find_first_not_of(" \t\n\v\f\r"), part.size());
    const bool isNegative = part.compare(start, 1, "-") == 0;
    const bool hasSign = isNegative || part.compare(start, 1, "+") == 0;
    unsigned short number = 0;
    // from_chars skips no blanks and takes no plus sign, nor a minus for an unsigned type, so both
    // are passed over by hand. It stops at the first other character: "3 Beta" gives 3.
    const auto end =
        std::from_chars(part.data() + start + (hasSign ? 1 : 0), part.data() + part.size(), number);
    // Either there is no digit, or the number is above 65535.
    if (end.ec != std::errc()) {
        return std::nullopt;
    }
    // "-1" becomes 65535: the negation is done in int and then cut to 16 bits.
    return isNegative ? static_cast<unsigned short>(-number) : number;
}

// "2.3.1", and behind a blank the type of the build when it is no release.
void ReadVersion(const std::string& text, AppMetaData_t& data) {
    unsigned short* const numbers[] = {&data.version.major, &data.version.minor,
                                       &data.version.buildMajor, &data.version.buildMinor};
    std::size_t start = 0;
    for (unsigned short* number : numbers) {
        // After the last number `start` is one past the end. "2.3.1" has 5 characters and `start`
        // goes 0, 2, 4, 6, so the fourth number keeps the value it had.
        if (start <= text.size()) {
            *number = static_cast<unsigned short>(std::atoi(text.c_str() + start));
            start = std::min(text.find('.', start), text.size()) + 1;
        }
    }
    const std::size_t blank = text.find(' ');
    // An empty text has no blank either and so counts as a release.
    if (blank == text.npos) {
        data.buildType = L"Release";
        return;
    }
    // The type ends at the next blank. Without one find() gives npos, and substr() cuts the huge
    // count at the end of the text.
    const std::string type = text.substr(blank + 1, text.find(' ', blank + 1) - blank - 1);
    if (type != "Internal" && type != "Alpha" && type != "Beta") {
        // Leaves through the first call of AppMetaData(); its static object is then not yet made,
        // so the next call reads everything again.
        throw except::Assert_t(__FILE__, __LINE__);
    }
    data.buildType = plat::ReadableWide(type);
}

AppMetaData_t ReadMetaData() {
    AppMetaData_t data;
    data.productName = WideInformation("CFBundleName");
    data.internalName = WideInformation("CFBundleExecutable");
    ReadVersion(Information("CFBundleShortVersionString"), data);
    data.partNumber = WideInformation("BrelkoPartNumber");
    // Date and time are those of compiling this source, so a build that reuses its object file
    // keeps the older ones.
    data.buildDate = plat::ReadableWide(__DATE__);
    data.buildTime = plat::ReadableWide(__TIME__);
    data.builder = plat::ReadableWide(plat::maker::gcBuildAccount);
    data.copyright = WideInformation("NSHumanReadableCopyright");
    // This entry is a dictionary of its own, so the prefix takes two lookups, and either may find
    // nothing.
    const plat::Value* environment = plat::Bundle::Main().Information("LSEnvironment");
    const plat::Value* prefix =
        environment == nullptr ? nullptr : environment->Find("ResourcePrefix");
    data.resourcePrefix = prefix == nullptr ? L"" : plat::ReadableWide(prefix->ToText());
    // Comes last to override what was read above, and sets both values because IsRelease() tests
    // both.
    if (settings::GetBool("AppTestReleaseBuild", false)) {  // lets a test build act as a release
        data.builder = plat::ReadableWide(plat::maker::gcReleaseAccounts[0]);
        data.buildType = L"Release";
    }
    return data;
}

std::wstring Joined(std::initializer_list<unsigned short> numbers) {
    std::wstring text;
    for (const unsigned short number : numbers) {
        text += (text.empty() ? L"" : L".") + std::to_wstring(number);
    }
    return text;
}

}  // namespace

std::wstring StringFromVersion(const Version_t& version) {
    return Joined({version.major, version.minor, version.buildMajor, version.buildMinor});
}

std::wstring MajorMinorStringFromVersion(const Version_t& version) {
    return Joined({version.major, version.minor});
}

// The minor number gets at least two digits: 2 and 5 give "2.05", 2 and 10 give "2.10".
std::wstring DeviceStringFromVersion(const Version_t& version) {
    return std::to_wstring(version.major) + (version.minor < 10 ? L".0" : L".") +
           std::to_wstring(version.minor);
}

Version_t VersionFromString(const std::string& text) {
    unsigned short numbers[4] = {};
    std::size_t count = 0;
    for (const std::string& part : string::Split(text, ".")) {
        const auto number = LeadingNumber(part);
        // A part without a number is skipped and takes no place: "1.x.3" gives 1, 3, 0, 0. Numbers
        // after the fourth are dropped.
        if (number && count < std::size(numbers)) {
            numbers[count++] = *number;
        }
    }
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

Version_t VersionFromString(const std::wstring& text) {
    return VersionFromString(string::WStrToStr(text));
}

std::wstring DevicePartNumber(unsigned short productId) {
    const std::wstring digits = std::to_wstring(productId);
    // The comparison comes first because the sizes are unsigned: for five digits 4 - 5 would wrap
    // to a huge count. Product 25 gets two zeros, "006-B0025-00".
    const std::size_t zeros = digits.size() < 4 ? 4 - digits.size() : 0;
    return L"006-B" + std::wstring(zeros, L'0') + digits + L"-00";
}

std::wstring AppMetaData_t::FormattedVersion() const {
    return buildType == L"Release" ? Joined({version.major, version.minor, version.buildMajor})
                                   : StringFromVersion(version) + L" " + buildType;
}

bool AppMetaData_t::IsRelease() const {
    const auto isBuilder = [this](const char* account) {
        return string::NoCaseEqual(builder, plat::ReadableWide(account));
    };
    return IsReleaseBuildType(buildType) &&
           std::any_of(std::begin(plat::maker::gcReleaseAccounts),
                       std::end(plat::maker::gcReleaseAccounts), isBuilder);
}

bool AppMetaData_t::IsReleaseBuildType(const std::wstring& buildType) {
    return string::NoCaseEqual(buildType, std::wstring(L"Release"));
}

const AppMetaData_t& AppMetaData() {
    // Made once even if threads call together, and never deleted, so the reference stays valid
    // until the process ends.
    static const auto& data = *new AppMetaData_t(ReadMetaData());
    return data;
}

}  // namespace base::system
