#include "DSK/impl/preprogrammed.h"

#include <charconv>
#include <locale>
#include <sstream>

#include "DSK/impl/first_sector.h"
#include "GLO/text.h"
#include "base/files/path.h"
#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dsk {

namespace {

constexpr char gcBlanks[] = " \t\r";

// Without the resource, no product is known.
std::string ReadResource() {
    std::string list;
    if (const auto path = plat::Bundle::Main().Resource("preprogrammed.txt")) {
        plat::fs::ReadFile(*path, list);
    }
    return list;
}

// 0 for a name that begins with no number of 16 bits.
std::uint16_t FamilyOf(const std::wstring& name) {
    const std::string ascii = plat::ReadableUtf8(name);
    std::uint16_t family = 0;
    std::from_chars(ascii.data(), ascii.data() + ascii.size(), family);
    return family;
}

}  // namespace

const PreprogrammedProducts_t& PreprogrammedProducts_t::Known() {
    static const auto& known = *new PreprogrammedProducts_t(ReadResource());
    return known;
}

PreprogrammedProducts_t::PreprogrammedProducts_t(const std::string& list) {
    std::istringstream lines(list);
    for (std::string line; std::getline(lines, line);) {
        line = line.substr(0, line.find('#'));
        line.erase(line.find_last_not_of(gcBlanks) + 1);
        if (!line.empty()) {
            AddLine(line.substr(line.find_first_not_of(gcBlanks)));
        }
    }
}

bool PreprogrammedProducts_t::IsProductPath(const std::wstring& path) {
    const std::wstring name = base::file::PathComponents_t(path).BaseExtension();
    const glo::WNoCaseEqualTo_t equal;
    return equal(name, L"QMAPPROM.IMG") || equal(name, L"QMAPPROM1.IMG");
}

bool PreprogrammedProducts_t::HasPartNumber(const std::wstring& partNumber) const {
    return mPartNumbers.contains(partNumber);
}

bool PreprogrammedProducts_t::HasRootDirectory(const Directory_t& root) const {
    for (const File_t& entry : root) {
        if (const std::wstring& name = entry.Name(); name.find(L".MDR") != std::wstring::npos) {
            return !name.starts_with(L'.') && mFamilies.contains({FamilyOf(name), root.NumFiles()});
        }
    }
    return false;
}

void PreprogrammedProducts_t::AddLine(const std::string& line) {
    std::istringstream fields(line);
    fields.imbue(std::locale::classic());
    std::uint16_t family = 0;
    std::uint32_t entryCount = 0;
    if (fields >> family && fields.get() == ' ' && fields >> entryCount && fields.eof()) {
        mFamilies.emplace(family, entryCount);
    } else {
        mPartNumbers.insert(StorablePartNumber(plat::ReadableWide(line)));
    }
}

}  // namespace dsk
