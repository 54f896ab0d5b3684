/*
 * Answers questions about a device from its parsed description file. One template serves both
 * versions: Mstor supplies the types of a version, and the code relies on their members having the
 * same names. The object is itself the XML document, and the simple getters read from it through
 * Device() at each call instead of keeping copies. It is made either from a document that the
 * factory has read or from a path, and it remembers the path for renaming. Files are passed around
 * as plain pointers that own nothing.
 */
#pragma once

#include <mutex>

#include "DXH/description/device_file.h"
#include "DXH/description/mstor.h"

namespace dxh {

// Answers from a description file of one version. The document is the parsed file.
template <typename Mstor>
class BrelkoDeviceFile_t : public BrelkoDeviceFileIntf_t, public xml::Document_t {
public:
    // Takes a document that the factory read.
    BrelkoDeviceFile_t(const xml::Document_t& document, const std::wstring& path)
        : Document_t(document), mPath(path) {}
    // Reads a file that must be of this version, with extensions of the caller's beside our own.
    // Throws glo::CommunicationsError_t.
    explicit BrelkoDeviceFile_t(const std::wstring& path, const xml::Namespaces_t& extensions = {});

    // Like the getters below, this goes through Device(), so the document must have the structure
    // of this version.
    std::uint32_t UnitId() const override { return Device().Id.Value; }
    std::wstring PartNumber() const override { return Device().Model.PartNumber.Value; }
    std::wstring ModelDescription() const override { return Device().Model.Description.Value; }
    std::uint16_t ModelVersion() const override { return Device().Model.SoftwareVersion.Value; }
    std::uint16_t CurrentVersion(const std::wstring& partNumber) const override;
    ioa::ProductInventory_t ProductInventory() const override;
    Text_t DisplayName() const override;
    // Renames in the file that this object was made from. RenameIn takes the path from the caller,
    // for a description that is kept somewhere else.
    void Rename(const std::wstring& name) override { RenameIn(mPath, name); }
    void RenameIn(const std::wstring& path, const std::wstring& name) const override;
    const Capabilities_t& Capabilities(const KnownIdentifiers_t& known) const override;
    Texts_t XferIdentifiers(const std::wstring& dataType, XferDirection_t direction) const override;
    bool SupportsFileFormat(const std::wstring& dataType, XferDirection_t direction,
                            const std::wstring& identifier) const override;
    std::wstring LocationForUpdate(const std::wstring& partNumber,
                                   const std::wstring& defaultFolder,
                                   const std::wstring& defaultName) const override;
    Texts_t UpdateFilePartNumbers() const override;
    // This and the three lookups below lead from one property of an update file to another: part
    // number, location or file name. Text_t may be empty, which leaves room for an answer of none.
    Text_t PartNumberForLocation(const std::wstring& folder,
                                 const std::wstring& fileName) const override;
    Text_t LocationForPartNumber(const std::wstring& partNumber) const override;
    Text_t PathForUpdateFilename(const std::wstring& fileName) const override;
    Text_t PartNumberForUpdateFilename(const std::wstring& fileName) const override;
    // The three overloads differ in what the caller brings: one format with a base name, one
    // format without it, or several formats with a base name. The default folder is asked for in
    // each of them.
    Texts_t LocationForXfer(const std::wstring& dataType, const std::wstring& identifier,
                            const std::wstring& defaultFolder, const std::wstring& defaultBaseName,
                            XferDirection_t direction) const override;
    Texts_t LocationForXfer(const std::wstring& dataType, const std::wstring& identifier,
                            const std::wstring& defaultFolder,
                            XferDirection_t direction) const override;
    Texts_t LocationForXfer(const std::wstring& dataType, const Texts_t& identifiers,
                            const std::wstring& defaultFolder, const std::wstring& defaultBaseName,
                            XferDirection_t direction) const override;
    // Here the identifier may be left empty, whereas LocationForXfer takes one or a list.
    Text_t ExternalLocationForXfer(const std::wstring& dataType, const Text_t& identifier,
                                   XferDirection_t direction) const override;
    // A set, so a folder that several data types share appears once, and the order is that of the
    // paths, not of the file.
    std::set<std::wstring> AllLocationsForReceiving() const override;
    Texts_t AllFilesForIdentifier(const std::wstring& identifier,
                                  const std::wstring& defaultFolder) const override;
    Text_t PathForDataType(const std::wstring& dataType,
                           const std::wstring& textToRemove) const override;
    // The three extensions are optional because a description file need not have them.
    // ReadDeviceFile treats a damaged one as unknown, so damage there does not make the whole file
    // invalid.
    glo::Optional_t<mstorcm1::CustomMapsExtension_t> CustomMapsExtension() const override;
    glo::Optional_t<mstordl1::LimitExtension_t> DeviceLimitsExtension() const override;
    glo::Optional_t<mstordx2::DeviceExtension_t> DeviceExtension() const override;
    // Refers to this object itself and not to a copy, so the reference ends with the object.
    const xml::Document_t& XmlDeviceDocument() const override { return *this; }

private:
    using DataType_t = typename Mstor::DataType_t;
    using File_t = typename Mstor::File_t;
    using UpdateFile_t = typename Mstor::UpdateFile_t;
    using Files_t = std::vector<const File_t*>;

    // Views the root element as the device type of this version. It returns a reference, so what
    // is read through it must not be kept longer than this object.
    const typename Mstor::Device_t& Device() const {
        return Root.template Make<typename Mstor::Device_t>();
    }
    // Empty when the file says nothing about the device's storage.
    const std::vector<DataType_t>& DataTypes() const;
    // A reference, like DataTypes above: even an empty answer needs a vector that outlives the
    // call, not a temporary one.
    const std::vector<UpdateFile_t>& UpdateFiles() const;
    // The files of all data types of that name; with an identifier, those of that format alone.
    Files_t Files(const std::wstring& dataType, XferDirection_t direction,
                  const Text_t& identifier = {}) const;

    std::wstring Folder(const glo::Optional_t<xml::string_t>& path,
                        const std::wstring& defaultFolder) const;

    // The path given at construction. Rename hands it to RenameIn, so it has to go on naming the
    // file the document came from.
    std::wstring mPath;
    // Guards mCapabilities, so that threads asking at the same time don't fill it twice. Both are
    // mutable because Capabilities is const. A once_flag can be neither copied nor moved, which
    // holds for the whole object too: pass it by reference or pointer.
    mutable std::once_flag mCapabilitiesAreKnown;
    mutable Capabilities_t mCapabilities;
};

using BrelkoDeviceFilev1_t = BrelkoDeviceFile_t<MSTOR1>;
using BrelkoDeviceFilev2_t = BrelkoDeviceFile_t<MSTOR2>;

// What our bindings know: description files of both versions, and their extensions.
xml::Namespaces_t BaseNamespaces();
xml::Namespaces_t ExtensionNamespaces();
// Damaged extensions count as unknown ones. Throws xml::Exception_t.
void ReadDeviceFile(xml::Document_t& document, const std::wstring& path,
                    const xml::Namespaces_t& extensions);

}  // namespace dxh
