/*
 * Serves a device whose description file can't be used: it offers only the software update, finds
 * map and update folders by fixed paths, and throws where the description would be needed. The
 * part number is searched for separately in the raw text, before any parsing.
 */
#include "DXH/kinds/invalid_xml_device.h"

#include "DXH/exception.h"
#include "DXH/files/device_paths.h"
#include "FIL/file.h"
#include "GLO/text.h"
#include "IOA/product_inventory.h"
#include "WIN/encoding.h"

namespace dxh {

namespace {

constexpr wchar_t cUpdateFile[] = L"QUPDATE.QCD";
constexpr wchar_t cFolder[] = L"Brelko";
constexpr wchar_t cSystemFolder[] = L".System";
constexpr std::size_t cSearchedSize = 2048;
// The tags of Model take 7 + 8 characters, those of PartNumber 12 + 13, and a number such as
// 006-B2413-00 takes 12, which makes 52.
constexpr std::size_t cSmallestSize = 52;  // of both elements and a part number

// What stands between the tags, empty without them.
std::string Content(const std::string& text, const std::string& element) {
    // The tag must match exactly, so an element with attributes isn't found.
    const std::string startTag = "<" + element + ">";
    const std::size_t start = text.find(startTag);
    if (start == text.npos) {
        return {};
    }
    const std::size_t end = text.find("</" + element + ">", start);
    return end == text.npos ? std::string()
                            : text.substr(start + startTag.size(), end - start - startTag.size());
}

}  // namespace

const Capabilities_t& InvalidXmlDevice_t::Capabilities() const {
    static const Capabilities_t capabilities{Capability_t::SoftwareUpdate};
    return capabilities;
}

std::uint32_t InvalidXmlDevice_t::ReceiveUnitId() const {
    throw Exception_t(__FILE__, __LINE__, L"The description file of the device is damaged");
}

ioa::ProductInventory_t InvalidXmlDevice_t::ReceiveProductInventory() const {
    throw Exception_t(__FILE__, __LINE__, L"The description file of the device is damaged");
}

std::vector<std::wstring> InvalidXmlDevice_t::MapLocations() const {
    return FindAbsolutePaths(
        *mFiles, {MapsIn(gcSupplementalMapsPath), MapsIn(gcSupplementalMapsAltPath),
                  MapsIn(gcSupplementalMapsAlt2Path), MapsIn(gcSupplementalSystemMapsPath)});
}

std::wstring InvalidXmlDevice_t::LocationForUpdate() const {
    // Gives .System/QUPDATE.QCD where that folder exists, otherwise Brelko/QUPDATE.QCD.
    const std::wstring folder = mFiles->DirectoryExists(cSystemFolder) ? cSystemFolder : cFolder;
    return mFiles->HostPath(folder + L"/" + cUpdateFile);
}

std::wstring PartNumberFromInvalidXml(const std::wstring& descriptionPath) {
    std::string text(cSearchedSize, '\0');
    try {
        fil::File_t file(descriptionPath);
        // Cut to what was read, so the size check below sees the real length of a short file.
        text.resize(file.Read(text.data(), text.size()));
    } catch (const base::except::Exception_t&) {
        return {};
    }
    if (text.size() < cSmallestSize) {
        return {};
    }
    // Without a zero byte find returns npos, the largest value, and min keeps the whole text.
    text.resize(std::min(text.find('\0'), text.size()));
    return glo::TrimWhiteSpace(
        glo::wstring(Content(Content(text, "Model"), "PartNumber"), win::AsciiEncoding()));
}

}  // namespace dxh
