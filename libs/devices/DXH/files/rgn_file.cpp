#include "DXH/files/rgn_file.h"

#include <algorithm>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "GLO/text.h"
#include "base/files/path.h"

namespace dxh {

namespace {

constexpr std::uint32_t cMagic = 0x785A764B;  // "KvZx"
constexpr std::uint16_t cVersion = 100;       // of the file, and of its first record
constexpr char cHeaderRecord = 'D';
constexpr char cRegionRecord = 'R';
constexpr std::uint16_t cBootRegion = 12;  // never for a volume

std::vector<RgnRegion_t> ReadRegions(bin::istream& in, bool (*isNeeded)(const RgnRegion_t&)) {
    ReadRgnHeader(in);
    std::vector<RgnRegion_t> regions;
    for (RgnRegion_t region; ReadRgnRegion(in, region);) {
        if (region.size > in.RemainingSize() && isNeeded(region)) {
            throw BadRegionFile_t(__FILE__, __LINE__);
        }
        regions.push_back(region);
        in.ignore(region.size);
    }
    in.clear();
    return regions;
}

}  // namespace

bool IsUpdateFile(const std::wstring& path) {
    return IsUpdateFile(path, path);
}

bool IsUpdateFile(const std::wstring& path, const std::wstring& originalName) {
    const auto endsIn = [&](const wchar_t* extension) {
        return glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(originalName).extension,
                                       extension);
    };
    if (endsIn(L".rgn") || endsIn(L".bin") || endsIn(L".img")) {
        return endsIn(L".rgn");
    }
    bin::ifstream in(path);
    std::uint32_t magic = 0;
    in >> magic;
    return !in.fail() && magic == cMagic;
}

void ReadRgnHeader(bin::istream& in) {
    std::uint32_t magic = 0;
    in >> magic;
    if (in.fail() || magic != cMagic) {
        throw NoRegionFile_t(__FILE__, __LINE__);
    }
    std::uint16_t fileVersion = 0;
    bin::record_t header('\0');
    std::uint16_t headerVersion = 0;
    in >> fileVersion >> header;
    header >> headerVersion;
    if (in.fail() || header.fail() || fileVersion != cVersion || header.type != cHeaderRecord ||
        headerVersion != cVersion) {
        throw BadRegionFile_t(__FILE__, __LINE__);
    }
}

bool ReadRgnRegion(bin::istream& in, RgnRegion_t& region) {
    std::uint32_t length = 0;
    char type = 0;
    for (in >> length >> type; !in.fail() && type != cRegionRecord; in >> length >> type) {
        in.ignore(length);
    }
    if (in.fail()) {
        return false;
    }
    // The size of the data counts, not the length of the record.
    in >> region.id >> region.delay >> region.size;
    if (in.fail()) {
        throw BadRegionFile_t(__FILE__, __LINE__);
    }
    region.position = static_cast<std::uint64_t>(in.tellg());
    return true;
}

std::vector<RgnRegion_t> ReadWholeRgn(bin::istream& in) {
    return ReadRegions(in, [](const RgnRegion_t&) { return true; });
}

std::vector<RgnRegion_t> ReadRgnForUnit(bin::istream& in) {
    return ReadRegions(in, [](const RgnRegion_t& region) { return region.id != 0; });
}

glo::Optional_t<RgnRegion_t> VolumePayload(const std::vector<RgnRegion_t>& regions) {
    const auto isSystem = [](const RgnRegion_t& r) {
        return r.size > 0 && r.id != 0 && r.id != cBootRegion;
    };
    const auto isUnnumbered = [](const RgnRegion_t& r) { return r.size > 0 && r.id == 0; };
    auto payload = std::ranges::find_if(regions, isSystem);
    if (payload == regions.end()) {
        payload = std::ranges::find_if(regions, isUnnumbered);
    }
    return payload == regions.end() ? glo::Optional_t<RgnRegion_t>() : *payload;
}

}  // namespace dxh
