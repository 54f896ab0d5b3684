#pragma once

#include <cstdint>
#include <vector>

#include "BIN/istream.h"
#include "DXH/exception.h"
#include "GLO/optional.h"

// Update files ("Update.RGN"): the software of a device, in pieces for its regions of memory.
//
//     bin::ifstream in(path);
//     for (const dxh::RgnRegion_t& region : dxh::ReadWholeRgn(in)) {
//         in.seekg(region.position);
//         Send(region, in);
//     }
namespace dxh {

// The file is damaged or cut short.
class BadRegionFile_t : public glo::CommunicationsError_t {
public:
    BadRegionFile_t(const char* sourceFile, unsigned short line)
        : CommunicationsError_t(sourceFile, line, std::wstring()) {}
};

// The file is no update file at all.
class NoRegionFile_t : public BadRegionFile_t {
public:
    using BadRegionFile_t::BadRegionFile_t;
};

struct RgnRegion_t {
    std::uint16_t id = 0;        // 0 is never sent over USB
    std::uint32_t delay = 0;     // milliseconds to wait when the region has been handled
    std::uint32_t size = 0;      // bytes
    std::uint64_t position = 0;  // of the first one in the file
};

// Whether it is an update file, by its ending or, unless it ends in ".bin" or ".img", by its first
// bytes: a file that was renamed must not reach a device as one piece.
bool IsUpdateFile(const std::wstring& path);
// Whether the copy of a file that had another name, such as a download, is an update file.
bool IsUpdateFile(const std::wstring& path, const std::wstring& originalName);

// Reads the header, which comes first. Throws BadRegionFile_t.
void ReadRgnHeader(bin::istream& in);
// Finds the next region, and leaves the stream at its first byte. The caller takes all its bytes or
// skips them. False at the end. Throws BadRegionFile_t.
bool ReadRgnRegion(bin::istream& in, RgnRegion_t& region);

// All regions of a file, from its start. Throws BadRegionFile_t unless every byte of them is there:
// a device that got only a part of its software may never start again.
std::vector<RgnRegion_t> ReadWholeRgn(bin::istream& in);
// All regions for a unit on USB, which never gets region 0: that may be cut short.
std::vector<RgnRegion_t> ReadRgnForUnit(bin::istream& in);

// What a device with a volume gets as its update file: the first region with data that is neither 0
// nor 12, or else the first region 0 with data.
glo::Optional_t<RgnRegion_t> VolumePayload(const std::vector<RgnRegion_t>& regions);

}  // namespace dxh
