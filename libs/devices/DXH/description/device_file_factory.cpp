#include "DXH/impl/device_file_reader.h"
#include "XML/error.h"

namespace dxh {

namespace {

constexpr wchar_t cLibrary[] = L"dxh";

void Add(xml::Namespaces_t& all, const xml::Namespaces_t& more) {
    all.insert(more.begin(), more.end());
}

void Read(xml::Document_t& document, const std::wstring& path,
          const xml::Namespaces_t& namespaces) {
    xml::IFileStream_t input(path, namespaces);
    document.Read(input);
}

}  // namespace

xml::Namespaces_t BaseNamespaces() {
    xml::Namespaces_t both = MSTOR1::Namespaces({cLibrary, L"MSTOR1/BrelkoDevicev1.xsd"});
    Add(both, MSTOR2::Namespaces({cLibrary, L"MSTOR2/BrelkoDevicev2.xsd"}));
    return both;
}

xml::Namespaces_t ExtensionNamespaces() {
    xml::Namespaces_t all = mstorcm1::Namespaces({cLibrary, L"MSTORCM1/CustomMapsExtension.xsd"});
    Add(all, mstordl1::Namespaces({cLibrary, L"MSTORDL1/LimitExtension.xsd"}));
    Add(all, mstordx1::Namespaces({cLibrary, L"MSTORDX1/BrelkoDeviceExtensionv1.xsd"}));
    Add(all, mstordx2::Namespaces({cLibrary, L"MSTORDX2/BrelkoDeviceExtensionv2.xsd"}));
    Add(all, dtlx1::Namespaces({cLibrary, L"DTLX1/DataTypeLocationExtension1.xsd"}));
    return all;
}

void ReadDeviceFile(xml::Document_t& document, const std::wstring& path,
                    const xml::Namespaces_t& extensions) {
    xml::Namespaces_t all = BaseNamespaces();
    Add(all, extensions);
    try {
        Read(document, path, all);
    } catch (const xml::Exception_t&) {  // perhaps only an extension is damaged
        Read(document, path, BaseNamespaces());
    }
}

glo::AutoPtr<BrelkoDeviceFileIntf_t> BrelkoDeviceFileFactory_t::GetDeviceFile(
    const std::wstring& path) const {
    xml::Document_t document;
    try {
        ReadDeviceFile(document, path, ExtensionNamespaces());
    } catch (const xml::Exception_t& error) {
        throw InvalidBrelkoDeviceFile_t(__FILE__, __LINE__, error.Reason());
    }
    if (dynamic_cast<const MSTOR1::Device_t*>(document.Root.Get()) != nullptr) {
        return std::make_unique<BrelkoDeviceFilev1_t>(document, path);
    }
    if (dynamic_cast<const MSTOR2::Device_t*>(document.Root.Get()) != nullptr) {
        return std::make_unique<BrelkoDeviceFilev2_t>(document, path);
    }
    throw InvalidBrelkoDeviceFile_t(__FILE__, __LINE__, L"Unsupported Schema");
}

}  // namespace dxh
