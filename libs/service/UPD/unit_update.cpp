/*
 * Converts the server's answer about a device into plain update records, and those back into the
 * same kind of document. Building a UnitFirmwareUpdate_t finds the product by part number and
 * makes a UnitRegionUpdate_t of each update, cleaning its texts and adding up the sizes. The
 * locations can then be exchanged for local file names, and Write puts out the records as they
 * stand at that moment.
 */
#include "UPD/unit_update.h"

#include <algorithm>
#include <stdexcept>

#include "NET/url.h"
#include "UPD/exception.h"
#include "WIN/files/file_names.h"
#include "base/files/path.h"

namespace upd {

namespace {

// A text that is no good escape text was perhaps none at all.
std::optional<std::wstring> Decoded(const std::optional<std::wstring>& text) {
    // A missing text stays missing. One that the decoder rejects with std::range_error is returned
    // as it came, so it does not spoil the whole answer.
    try {
        return text ? std::optional(net::UriDecodeParam(*text)) : std::nullopt;
    } catch (const std::range_error&) {
        return text;
    }
}

// Names end with a remark for whoever fills the server.
std::wstring WithoutRemarks(std::wstring name) {
    for (const wchar_t* remark :
         {L"(Firmwalder)", L"(for Firmwalder)", L"(region file only)", L"(qcd only)"}) {
        // Cuts at the remark and drops what follows it as well; without a match, find gives npos
        // and substr keeps everything. "Unit (qcd only) x" becomes "Unit ", with the blank left at
        // the end.
        name = name.substr(0, name.find(remark));
    }
    return name;
}

// The reference points into products, so it lives no longer than that list. The first product with
// the number is taken, and a number that none of them has throws.
const UnitProduct_t& ProductOf(const std::wstring& partNumber,
                               const std::vector<UnitProduct_t>& products) {
    for (const UnitProduct_t& product : products) {
        if (product.PartNumber() == partNumber) {
            return product;
        }
    }
    throw InvalidResponse_t(__FILE__, __LINE__, partNumber);
}

}  // namespace

// The cast undoes the signed byte of the document: -56 becomes region 200 again.
UnitRegionUpdate_t::UnitRegionUpdate_t(const updunit3::Update_t& update)
    : region(static_cast<std::uint8_t>(update.RequestedRegionId.Value),
             update.Version.VersionMajor.Value, update.Version.VersionMinor.Value),
      additionalInfo(TextFrom(update.AdditionalInfo)),
      changeDescription(Decoded(TextFrom(update.ChangeDescription))),
      notes(Decoded(TextFrom(update.Notes))),
      size(update.UpdateFile.Size.Value),
      md5Sum(TextFrom(update.UpdateFile.MD5Sum)),
      location(update.UpdateFile.Location.Value),
      description(WithoutRemarks(update.Description.Value)) {}

// Writes the texts as they were cleaned on reading: the description without its remarks, the notes
// and the change description decoded.
updunit3::Update_t UnitRegionUpdate_t::Xml() const {
    return {description,
            static_cast<std::int8_t>(region.Id()),
            MemberFrom<xml::string_t>(additionalInfo),
            region.CreateVersion(),
            MemberFrom<updunit3::NonEmptyString_t>(changeDescription),
            MemberFrom<updunit3::NonEmptyString_t>(notes),
            {location, size, MemberFrom<xml::string_t>(md5Sum)}};
}

UnitFirmwareUpdate_t::UnitFirmwareUpdate_t(const updunit3::Response_t& response,
                                           const std::vector<UnitProduct_t>& products)
    : productName(ProductOf(response.RequestedPartNumber.Value, products).ProductName()),
      partNumber(response.RequestedPartNumber.Value),
      licenseLocation(response.LicenseLocation.Value),
      additionalInfo(TextFrom(response.AdditionalInfo)) {
    for (const updunit3::Update_t& update : response.Update) {
        const UnitRegionUpdate_t& added = regionUpdates.emplace_back(update);
        totalSize += added.size;
        // The system software gives the version of the whole update; other regions just add to the
        // size. If several updates have that id, the last one counts.
        if (added.region.Id() == gcSystemRegion) {
            version = added.region.VersionString();
        }
    }
}

std::wstring UnitFirmwareUpdate_t::ProductUpdatesSizeString() const {
    // The total is in kilobytes and the formatter gets bytes: 2 becomes 2048.
    return win::FileSizeString(totalSize * 1024, win::FileSizeSystem);
}

void UnitFirmwareUpdate_t::MakeRegionPathsRelative(const std::wstring& basePath) {
    for (UnitRegionUpdate_t& update : regionUpdates) {
        std::wstring host, folder, file;
        net::CrackUrl(update.location, host, folder, file);
        // The parts are joined without a separator, so basePath must bring its own at the end. Of
        // the URL only the file's extension survives; whoever still needs the address has to read
        // it before this call.
        update.location = basePath + partNumber + base::file::PathComponents_t(file).extension;
    }
}

void UnitFirmwareUpdate_t::Write(xml::OStream_t& output) const {
    xml::Vector_t<updunit3::Update_t> updates;
    for (const UnitRegionUpdate_t& update : regionUpdates) {
        updates.push_back(update.Xml());
    }
    const updunit3::Response_t response(partNumber, licenseLocation,
                                        MemberFrom<xml::string_t>(additionalInfo), updates);
    // The response is wrapped as a list of one, as Responses is the root that an answer has.
    // Product name, version and total size are not written; the constructor derives them again
    // from the response and the products.
    updunit3::Responses_t({response}, xml::OptXercesString_t(updunit3::gSchemaLocation))
        .Write(output);
}

}  // namespace upd
