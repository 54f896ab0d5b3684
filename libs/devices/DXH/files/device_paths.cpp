/*
 * Turns what a device tells about itself into usable names, and maps JNX versions to their
 * identifiers.
 */
#include "DXH/files/device_paths.h"

#include "DXH/description/identifiers.h"
#include "GLO/text.h"
#include "base/files/path.h"

namespace dxh {

std::map<int, std::wstring> JnxVersionTable() {
    return {{3, gcJNX}, {4, gcJNX4}};
}

std::wstring FileNameFor(const std::wstring& partNumber) {
    const std::wstring name = glo::TrimWhiteSpace(partNumber);
    // Two dots are refused anywhere, even in "a..b"; the empty result means that there is no
    // usable name.
    const bool isOneName = base::file::IsSafeComponent(name) && name.find(L"..") == name.npos;
    return isOneName ? name : std::wstring();
}

std::wstring CleanupModelDescription(const std::wstring& description) {
    std::wstring model = description;
    // Each round cuts what the last one left: "Model X Software (Beta)" ends before "Software" and
    // becomes "Model X". A word that isn't found in either spelling gives npos, which keeps the
    // whole text.
    for (const auto& [word, lowerCaseWord] :
         {std::pair{L"Software", L"software"}, {L"Beta", L"beta"}, {L"(", L"("}}) {
        const std::size_t end = model.find(word);
        model = model.substr(0, end != std::wstring::npos ? end : model.find(lowerCaseWord));
    }
    return glo::TrimWhiteSpace(model);
}

}  // namespace dxh
