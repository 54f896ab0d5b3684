/*
 * Gathers an error, the program, the computer and the time into one `ae1::Error_t` when a
 * `ClientError_t` is built, and later only reads from it. The helpers at the top each build one
 * part of that tree, from the attachments up to the whole error. `Xml` writes the tree as a report
 * and `UserDisplayText` as lines for a person; both return an empty text for an empty object,
 * while the other getters go through `Get`, which asserts that there is an error.
 */
#include "ERR/client_error.h"

#include <sstream>

#include "ERR/bf1.h"
#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "WIN/language.h"
#include "WIN/system_info.h"
#include "base/except.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace err {

namespace {

using base::system::AppMetaData_t;

// Returns a single element that holds all the files. Files that are missing or fail to be read are
// skipped, so with none readable the element is there but has no files.
xml::Wildcards_t AttachedFiles(const Attachments_t& attachments) {
    if (attachments.empty()) {
        return {};
    }
    std::vector<bf1::File_t> files;
    for (const auto& [description, path] : attachments) {
        std::string content;
        // `ReadFile` returns false on success, hence the negation.
        if (win::FileExists(path) && !plat::fs::ReadFile(base::file::SystemPath(path), content)) {
            files.push_back({std::vector<std::uint8_t>(content.begin(), content.end()),
                             base::file::PathComponents_t(path).BaseExtension(),
                             description,
                             {}});
        }
    }
    return std::vector<xml::WildcardPtr_t>{new bf1::BinaryFile_t(files, {})};
}

// Stays unknown without text and attachments, so that the report has no such element at all.
xml::Optional_t<ae1::Extra_t> Extra(const std::wstring& text, const Attachments_t& attachments) {
    if (text.empty() && attachments.empty()) {
        return {};
    }
    std::vector<xml::XercesString_t> texts;
    if (!text.empty()) {
        // `WritableText` replaces what XML cannot hold: an escape character becomes U+FFFD.
        texts.push_back(xml::WideToXerces(xml::WritableText(text)));
    }
    return ae1::Extra_t(texts, AttachedFiles(attachments));
}

ae1::Exception_t Exception(const std::wstring& place, unsigned short line, const std::wstring& text,
                           const std::string& subId, const Attachments_t& attachments) {
    // An empty id is left out of the report rather than written as an empty element.
    const xml::Optional_t<ae1::Token_t> optionalId =
        subId.empty() ? xml::Optional_t<ae1::Token_t>() : ae1::Token_t(plat::ReadableWide(subId));
    return {optionalId, {place, line}, {}, {}, Extra(text, attachments)};
}

ae1::Application_t ApplicationNode(const AppMetaData_t& program) {
    const base::system::Version_t& version = program.version;
    return {program.productName,
            {{version.major, version.minor, version.buildMajor, version.buildMinor},
             program.buildType,
             program.buildDate + L", " + program.buildTime,
             program.builder},
            win::AppLanguageId(),
            program.partNumber};
}

// The memory is in kilobytes, so 32 bits reach just below 4 terabytes.
ae1::Computer_t Computer() {
    return {win::OsStr(), win::ProcessorStr(), static_cast<std::uint32_t>(win::RamSizeKilobytes())};
}

ae1::Error_t Error(const ae1::Exception_t& exception, const AppMetaData_t& program) {
    return {exception, ApplicationNode(program), Computer(), glo::Time_t(), {}, {}};
}

// The difference of the local and the UTC clock in hours, with a fraction where needed: 19800
// seconds give "5.5" and -18000 give "-5". The classic locale keeps the decimal point.
std::wstring HoursFromUtc(const glo::Time_t& time) {
    std::wostringstream hours;
    hours.imbue(std::locale::classic());
    hours << static_cast<double>(glo::Time_t(time.Local()).Seconds() - time.Seconds()) / 3600;
    return hours.str();
}

std::wstring ExtraText(const ae1::Extra_t& extra) {
    std::wstring text;
    for (const xml::XercesString_t& piece : extra.Text.Texts()) {
        text += xml::XercesToWide(piece);
    }
    for (const xml::WildcardPtr_t& element : extra.Elements.Elements()) {
        // An error that was passed in ready-made may hold other elements; these are ignored.
        if (const auto* attached = dynamic_cast<const bf1::BinaryFile_t*>(element.Get())) {
            for (const bf1::File_t& file : attached->File) {
                if (file.FileName.IsKnown()) {
                    text += L"\nAttached File: " + file.FileName.GetValue().Value;
                }
            }
        }
    }
    return text;
}

}  // namespace

ClientError_t::ClientError_t(const char* sourceFile, unsigned short line, const std::wstring& text,
                             const std::string& subId, const Attachments_t& attachments)
    : ClientError_t(sourceFile, line, text, base::system::AppMetaData(), subId, attachments) {}

// `err::` is needed because within the class the plain name `Filename` finds the member, which
// takes no arguments.
ClientError_t::ClientError_t(const char* sourceFile, unsigned short line, const std::wstring& text,
                             const AppMetaData_t& program, const std::string& subId,
                             const Attachments_t& attachments)
    : mError(Error(Exception(err::Filename(sourceFile), line, text, subId, attachments), program)) {
}

// The title takes the place of the source file, so `Filename` returns it as it was given, not in
// capitals, and `Linenumber` returns 0.
ClientError_t::ClientError_t(const std::wstring& title, const std::wstring& text,
                             const Attachments_t& attachments)
    : mError(Error(Exception(title, 0, text, {}, attachments), base::system::AppMetaData())) {}

void ClientError_t::Set(const char* sourceFile, unsigned short line, const std::wstring& text,
                        const std::string& subId, const Attachments_t& attachments) {
    // Emptied first, so that a constructor that throws leaves no older error behind to be taken
    // for the new one. The arguments must therefore not refer into the error that this object
    // holds.
    mError.reset();
    *this = ClientError_t(sourceFile, line, text, subId, attachments);
}

const ae1::Error_t& ClientError_t::Get() const {
    base::Assert(mError);
    return *mError;
}

std::string ClientError_t::Xml() const {
    if (!mError) {
        return {};
    }
    xml::OStringStream_t text;
    // The report is a list of errors, here with just one.
    ae1::ErrorReport_t({*mError}).Write(text);
    return text.Str();
}

std::wstring ClientError_t::UserDisplayText() const {
    if (!mError) {
        return {};
    }
    const ae1::Build_t& build = mError->Application.Build;
    const ae1::Computer_t& computer = mError->Computer;
    const glo::Time_t time = mError->Time.Value;
    const bool isRelease = BuildType() == L"Release";
    const base::system::Version_t version = AppVersion();

    std::wstring text = L"\nApp: " + mError->Application.Name.Value;
    text += L"\nAt: " + time.ToStringLocal(glo::Time_t::ShortDate, glo::Time_t::MediumTime) +
            L" (UTC" + HoursFromUtc(time) + L")";
    text += L"\nOS: " + computer.OperatingSystem.Value;
    text += L"\nProcessor: " + computer.Processor.Value + L", RAM: " +
            std::to_wstring(computer.RamSize.Value);
    text += L"\n" + Filename() + L"-" + std::to_wstring(Linenumber()) + L"-" +
            base::system::MajorMinorStringFromVersion(version) + L"." +
            std::to_wstring(version.buildMajor);
    if (isRelease) {
        text += L"." + std::to_wstring(version.buildMinor);
    }
    // Internal builds show when and by whom they were built, alpha builds only when. The other
    // types show neither.
    if (BuildType() == L"Internal") {
        text += L"\n" + build.Time.Value + L"(" + build.Builder.Value + L")";
    } else if (BuildType() == L"Alpha") {
        text += L"\n" + build.Time.Value;
    }
    if (mError->Exception.Extra.IsKnown()) {
        text += L"\n" + ExtraText(mError->Exception.Extra.GetValue());
    }
    return text;
}

std::optional<std::wstring> ClientError_t::Application() const {
    return Get().Application.Name.Value;
}

// Fills in just the version and the build type of an otherwise default description, and leaves the
// format to it, so that reports and the program write versions alike.
std::wstring ClientError_t::FormattedVersion() const {
    base::system::AppMetaData_t program;
    program.version = AppVersion();
    program.buildType = BuildType();
    return program.FormattedVersion();
}

std::wstring ClientError_t::PartNumber() const {
    return Get().Application.PartNumber.Value;
}

base::system::Version_t ClientError_t::AppVersion() const {
    const ae1::Version_t& version = Get().Application.Build.Version;
    return {version.VersionMajor.Value, version.VersionMinor.Value, version.BuildMajor.Value,
            version.BuildMinor.Value};
}

std::wstring ClientError_t::BuildType() const {
    return Get().Application.Build.Type.Value;
}

unsigned short ClientError_t::LanguageID() const {
    return Get().Application.LanguageID.Value;
}

std::wstring ClientError_t::Filename() const {
    return Get().Exception.SourceCodeLocation.SourceFileName.Value;
}

unsigned short ClientError_t::Linenumber() const {
    return Get().Exception.SourceCodeLocation.SourceFileLine.Value;
}

std::optional<std::wstring> ClientError_t::UserDescription() const {
    return upd::TextFrom(Get().UserDescription);
}

void ClientError_t::UserDescription(const std::optional<std::wstring>& description) {
    // Called for its assertion alone, so that an empty object ends the process here instead of
    // being dereferenced below.
    Get();
    // Without a value the description is removed from the report.
    mError->UserDescription = upd::MemberFrom<ae1::Token_t>(description);
}

// Drops the folders, which differ between build machines: "/x/y/Foo_Bar.cpp" gives "FOO_BAR.CPP".
std::wstring Filename(const std::string& sourceFile) {
    return glo::toupperstr(
        base::file::PathComponents_t(plat::ReadableWide(sourceFile)).BaseExtension());
}

}  // namespace err
