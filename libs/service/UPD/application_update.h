#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "UPD/updpc2.h"
#include "base/metadata.h"

// What the update server offers for a program.
namespace upd {

// Asks for what is newer than that version of a program.
updpc2::Request_t Question(const std::wstring& partNumber, const base::system::Version_t& running,
                           const std::wstring& buildType);

// One version that can be downloaded.
struct UpdateFile_t {
    UpdateFile_t() = default;
    UpdateFile_t(const updpc2::Update_t& update);

    bool IsRelease() const { return buildType == L"Release"; }
    updpc2::Update_t Xml() const;

    struct CompareUpdateVersions_t {
        bool operator()(const UpdateFile_t& a, const UpdateFile_t& b) const {
            return a.version < b.version;
        }
    };

    std::optional<std::wstring> additionalInfo;
    base::system::Version_t version;
    std::wstring changeDescriptionFile;  // the release notes themselves, as HTML
    std::uint32_t size = 0;              // in kilobytes
    std::wstring location;               // the file's address
    std::wstring buildType;
};

// The newest file, if it is newer than the version that runs. A release takes releases only, any
// other build betas too.
std::optional<UpdateFile_t> NewestFile(const std::vector<UpdateFile_t>& offered,
                                       const base::system::Version_t& running, bool isRelease);

// The versions that are worth downloading.
class UpdateFilesList_t {
public:
    UpdateFilesList_t() = default;
    explicit UpdateFilesList_t(const xml::Vector_t<updpc2::Update_t>& offered) { Set(offered); }

    // Adds the one that is best for the running program, if any is.
    void Set(const xml::Vector_t<updpc2::Update_t>& offered);
    std::vector<updpc2::Update_t> Xml() const;
    std::uint64_t Size() const { return mSize; }  // of all, in kilobytes

    std::vector<UpdateFile_t> files;

private:
    std::uint64_t mSize = 0;
};

// The answer about one program.
class Update_t {
public:
    // The answer about this program, or about the one with that part number. Throws
    // upd::InvalidResponse_t when the answer is about another.
    explicit Update_t(const updpc2::Response_t& response);
    Update_t(const updpc2::Response_t& response, const std::wstring& partNumber);

    const std::wstring& ProductName() const { return mProductName; }
    const std::wstring& PartNumber() const { return mPartNumber; }
    const base::system::Version_t& Version() const { return mVersion; }  // 0 when nothing is newer
    const UpdateFilesList_t& Updates() const { return mFiles; }
    std::uint64_t ProductUpdatesSize() const { return mFiles.Size(); }  // in kilobytes
    std::wstring ProductUpdatesSizeString() const;                      // "12.3 MB"

    void Write(xml::OStream_t& output) const;

private:
    std::wstring mProductName;
    std::wstring mPartNumber;
    base::system::Version_t mVersion;
    std::optional<std::wstring> mAdditionalInfo;
    UpdateFilesList_t mFiles;
};

}  // namespace upd
