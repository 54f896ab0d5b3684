/*
 * Turns the update server's response into the files worth downloading, and back into XML. Update_t
 * hands the offered updates to its UpdateFilesList_t, which drops the unsuitable ones and keeps
 * the best of the rest, then takes its own version from the first file kept.
 */
#include "UPD/application_update.h"

#include <algorithm>

#include "UPD/exception.h"
#include "WIN/file_names.h"

namespace upd {

namespace {

bool IsWorthDownloading(const UpdateFile_t& file) {
    const auto& running = base::system::AppMetaData();
    // Releases suit every installation; builds marked Beta suit only one that is not itself a
    // release.
    const bool isForUs = file.IsRelease() || (!running.IsRelease() && file.buildType == L"Beta");
    // Strictly newer, so the running version is not offered again.
    return isForUs && running.version < file.version;
}

}  // namespace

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
            {version.major, version.minor, version.buildMajor, version.buildMinor, buildType},
            changeDescriptionFile,
            {location, size}};
}

void UpdateFilesList_t::Set(const xml::Vector_t<updpc2::Update_t>& offered) {
    std::vector<UpdateFile_t> worthy;
    for (const updpc2::Update_t& update : offered) {
        const UpdateFile_t file(update);
        if (IsWorthDownloading(file)) {
            worthy.push_back(file);
        }
    }
    // With nothing suitable the list and its size stay as they are.
    if (!worthy.empty()) {
        // One call adds at most one file. From offers 1.1 and 1.3 to a running 1.2, only 1.3 is
        // left; among equal versions the first offered wins.
        files.push_back(*std::max_element(worthy.begin(), worthy.end(),
                                          UpdateFile_t::CompareUpdateVersions_t()));
        mSize += files.back().size;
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
    // A response for another part number is rejected as a whole.
    if (mPartNumber != partNumber) {
        throw InvalidResponse_t(__FILE__, __LINE__, mPartNumber);
    }
    // Without files the version keeps its initial value.
    if (!mFiles.files.empty()) {
        mVersion = mFiles.files.front().version;
    }
}

std::wstring Update_t::ProductUpdatesSizeString() const {
    // Sizes are counted in units of 1024 bytes: 3 becomes 3072 before formatting.
    return win::FileSizeString(ProductUpdatesSize() * 1024, win::FileSizeSystem);
}

void Update_t::Write(xml::OStream_t& output) const {
    // Holds only the files that were kept, not all that the server offered.
    const updpc2::Response_t response(mPartNumber, MemberFrom<xml::string_t>(mAdditionalInfo),
                                      mFiles.Xml());
    updpc2::Responses_t({response}, xml::OptXercesString_t(updpc2::gSchemaLocation)).Write(output);
}

}  // namespace upd
