#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "ERR/ae1.h"
#include "base/metadata.h"

namespace err {

// Files that go with a report: a description, which may be empty, and a path. What cannot be read
// is left out.
using Attachments_t = std::vector<std::pair<std::wstring, std::wstring>>;

// One error, with what the maker wants to know about the program, the computer and the time.
//
// An object may be empty until `Set`. Asking an empty one for anything but its texts ends the
// process. A program whose build type or part number is invalid throws base::except::OutOfRange_t.
class ClientError_t {
public:
    ClientError_t() = default;
    // An error at a place in the code, as __FILE__ and __LINE__ give it.
    ClientError_t(const char* sourceFile, unsigned short line, const std::wstring& text,
                  const std::string& subId = {}, const Attachments_t& attachments = {});
    // An error at a place in the code of another program, or of another build of this one.
    ClientError_t(const char* sourceFile, unsigned short line, const std::wstring& text,
                  const base::system::AppMetaData_t& program, const std::string& subId = {},
                  const Attachments_t& attachments = {});
    // An error that is known by a title.
    ClientError_t(const std::wstring& title, const std::wstring& text,
                  const Attachments_t& attachments);
    explicit ClientError_t(const ae1::Error_t& error) : mError(error) {}

    void Set(const char* sourceFile, unsigned short line, const std::wstring& text,
             const std::string& subId, const Attachments_t& attachments);
    const ae1::Error_t& Get() const;

    std::string Xml() const;               // a whole report, or ""
    std::wstring UserDisplayText() const;  // for a dialog, or ""

    std::optional<std::wstring> Application() const;
    std::wstring FormattedVersion() const;  // "2.3.1", or "2.3.1.0 Beta" before the release
    std::wstring PartNumber() const;
    base::system::Version_t AppVersion() const;
    std::wstring BuildType() const;
    unsigned short LanguageID() const;
    std::wstring Filename() const;
    unsigned short Linenumber() const;
    std::optional<std::wstring> UserDescription() const;
    void UserDescription(const std::optional<std::wstring>& description);

private:
    std::optional<ae1::Error_t> mError;
};

// The name of a source file as reports show it: "FOO_BAR.CPP".
std::wstring Filename(const std::string& sourceFile);

}  // namespace err
