/*
 * Translates between the messages of the update server and the plain types of the program, and
 * picks what is worth downloading. Question builds a request. In the other direction, Update_t
 * takes a response, checks which part number it answers and passes the offers to
 * UpdateFilesList_t, which has NewestFile choose at most one of them. Writing turns only this kept
 * data back into a message, so offers that were not chosen do not appear in it.
 */
#include "UPD/application_update.h"

#include "UPD/exception.h"
#include "WIN/files/file_names.h"

namespace upd {

namespace {

updpc2::Version_t VersionElement(const base::system::Version_t& version,
                                 const std::wstring& buildType) {
    return {version.major, version.minor, version.buildMajor, version.buildMinor, buildType};
}

}  // namespace

updpc2::Request_t Question(const std::wstring& partNumber, const base::system::Version_t& running,
                           const std::wstring& buildType) {
    constexpr unsigned short cAnyLanguage = 0;
    return {partNumber, VersionElement(running, buildType), cAnyLanguage};
}

UpdateFile_t::UpdateFile_t(const updpc2::Update_t& update)
    : additionalInfo(TextFrom(update.AdditionalInfo)),
      version{update.Version.VersionMajor.Value, update.Version.VersionMinor.Value,
              update.Version.BuildMajor.Value, update.Version.BuildMinor.Value},
      changeDescriptionFile(update.ChangeDescriptionFile.Value),
      size(update.UpdateFile.Size.Value),
      location(update.UpdateFile.Location.Value),
      buildType(update.Version.BuildType.Value) {}

updpc2::Update_t UpdateFile_t::Xml() const {
    return {MemberFrom<xml::string_t>(additionalInfo),
            VersionElement(version, buildType),
            changeDescriptionFile,
            {location, size}};
}

std::optional<UpdateFile_t> NewestFile(const std::vector<UpdateFile_t>& offered,
                                       const base::system::Version_t& running, bool isRelease) {
    std::optional<UpdateFile_t> newest;
    for (const UpdateFile_t& file : offered) {
        const bool isForUs = file.IsRelease() || (!isRelease && file.buildType == L"Beta");
        if (isForUs && (newest ? newest->version : running) < file.version) {
            newest = file;
        }
    }
    return newest;
}

// Adds to what is there and compares with the running program only, so a second call with the same
// offers lists the file twice and counts its size twice.
void UpdateFilesList_t::Set(const xml::Vector_t<updpc2::Update_t>& offered) {
    const auto& program = base::system::AppMetaData();
    const std::vector<UpdateFile_t> all(offered.begin(), offered.end());
    if (const auto newest = NewestFile(all, program.version, program.IsRelease())) {
        files.push_back(*newest);
        // The sum follows this method alone; changing the public list directly leaves it as it
        // was.
        mSize += newest->size;
    }
}

std::vector<updpc2::Update_t> UpdateFilesList_t::Xml() const {
    std::vector<updpc2::Update_t> updates;
    for (const UpdateFile_t& file : files) {
        updates.push_back(file.Xml());
    }
    return updates;
}

Update_t::Update_t(const updpc2::Response_t& response)
    : Update_t(response, base::system::AppMetaData().partNumber) {}

Update_t::Update_t(const updpc2::Response_t& response, const std::wstring& partNumber)
    : mProductName(base::system::AppMetaData().productName),
      mPartNumber(response.RequestedPartNumber.Value),
      mAdditionalInfo(TextFrom(response.AdditionalInfo)),
      mFiles(response.Update) {
    if (mPartNumber != partNumber) {
        throw InvalidResponse_t(__FILE__, __LINE__, mPartNumber);
    }
    // After construction the list holds one file at most, so the first is the chosen one. Without
    // any, the version keeps its default of 0.
    if (!mFiles.files.empty()) {
        mVersion = mFiles.files.front().version;
    }
}

std::wstring Update_t::ProductUpdatesSizeString() const {
    // The sum is in kilobytes and has 64 bits, so the product does not wrap: 5,000,000 KB are
    // 5,120,000,000 bytes, more than 32 bits can hold.
    return win::FileSizeString(ProductUpdatesSize() * 1024, win::FileSizeSystem);
}

void Update_t::Write(xml::OStream_t& output) const {
    const updpc2::Response_t response(mPartNumber, MemberFrom<xml::string_t>(mAdditionalInfo),
                                      mFiles.Xml());
    updpc2::Responses_t({response}, xml::OptXercesString_t(updpc2::gSchemaLocation)).Write(output);
}

}  // namespace upd
