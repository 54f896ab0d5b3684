#include "DSK/impl/directory_record.h"

#include <algorithm>
#include <tuple>

#include "BIN/memstream.h"
#include "DSK/impl/layout.h"
#include "DSK/impl/padded_text.h"
#include "DSK/impl/storage.h"
#include "FIL/error.h"
#include "plat/utf8.h"

namespace dsk {

namespace {

constexpr std::uint8_t gcBlank = 0;
constexpr std::uint8_t gcUsed = 1;
constexpr std::uint8_t gcDirectoryFlag = 0x01;
constexpr std::uint8_t gcReadOnlyFlag = 0x02;
constexpr std::size_t gcBlockListOffset = 32;
constexpr std::uint16_t gcNoBlock = 0xFFFF;

std::string ReadUpToBlank(bin::istream& in, std::size_t length) {
    const std::string field = ReadField(in, length);
    return field.substr(0, field.find(' '));
}

std::string ReadName(bin::istream& in) {
    const std::string base = ReadUpToBlank(in, gcMaxBaseNameLength);
    const std::string extension = ReadUpToBlank(in, gcMaxExtensionLength);
    return extension.empty() ? base : base + '.' + extension;
}

std::wstring WideName(const std::string& name) {
    if (std::ranges::any_of(name, [](unsigned char byte) { return byte > '\x7F'; })) {
        throw fil::BadFileName_t(__FILE__, __LINE__, plat::ReadableWide(name));
    }
    return {name.begin(), name.end()};
}

void WriteName(bin::ostream& out, const std::wstring& name) {
    const std::string ascii(name.begin(), name.end());
    const std::size_t dot = ascii.find('.');
    WriteField(out, ascii.substr(0, dot), gcMaxBaseNameLength);
    WriteField(out, dot == std::string::npos ? "" : ascii.substr(dot + 1), gcMaxExtensionLength);
}

}  // namespace

DirectoryRecord_t::DirectoryRecord_t(const FileDescription_t& file, std::uint8_t sequence)
    : mSequence(sequence) {
    mPart.name = file.name;
    if (sequence == 0) {
        mPart.isDirectory = file.isDirectory;
        mPart.isReadOnly = file.isReadOnly;
        mPart.size = file.size;
    }
    const std::uint64_t first = sequence * gcBlocksPerRecord;
    base::Assert(first <= file.blocks.size() && file.size <= gcMaxFileSize);
    const std::uint64_t end =
        std::min<std::uint64_t>(first + gcBlocksPerRecord, file.blocks.size());
    mPart.blocks.assign(file.blocks.begin() + first, file.blocks.begin() + end);
}

void DirectoryRecord_t::AppendBlockList(std::vector<std::uint16_t>& blocks) const {
    blocks.insert(blocks.end(), mPart.blocks.begin(), mPart.blocks.end());
}

bool DirectoryRecord_t::operator<(const DirectoryRecord_t& other) const {
    if (IsBlank() || other.IsBlank()) {
        return !IsBlank();
    }
    return std::tie(Name(), mSequence) < std::tie(other.Name(), other.mSequence);
}

//   0  u8         0 when blank
//   1  8+3 bytes  name and extension
//  12  u32        size
//  16  u8, u8     flags, sequence number
//  32  240 x u16  blocks, up to the first 0xFFFF
DirectoryRecord_t DirectoryRecord_t::Read(bin::istream& in) {
    Sector_t bytes{};
    in.BinInput(bytes.data(), bytes.size());
    bin::imemstream fields(bytes.data(), bytes.size());
    if (fields.get() == gcBlank) {
        return {};
    }
    DirectoryRecord_t record;
    const std::string name = ReadName(fields);
    std::uint32_t size = 0;
    std::uint8_t flags = 0;
    fields >> size >> flags >> record.mSequence;
    fields.seekg(gcBlockListOffset);
    for (std::uint16_t block = 0; !(fields >> block).fail() && block != gcNoBlock;) {
        record.mPart.blocks.push_back(block);
    }
    if (record.IsBlank()) {
        return {};
    }
    record.mPart.name = WideName(name);
    record.mPart.isDirectory = (flags & gcDirectoryFlag) != 0;
    record.mPart.isReadOnly = (flags & gcReadOnlyFlag) != 0;
    record.mPart.size = size;
    return record;
}

void DirectoryRecord_t::Write(bin::ostream& out) const {
    Sector_t bytes;
    bytes.fill(gcNoData);
    bin::omemstream fields(bytes.data());
    fields << (IsBlank() ? gcBlank : gcUsed);
    if (!IsBlank()) {
        const auto flags = static_cast<std::uint8_t>((mPart.isDirectory ? gcDirectoryFlag : 0) |
                                                     (mPart.isReadOnly ? gcReadOnlyFlag : 0));
        WriteName(fields, Name());
        fields << static_cast<std::uint32_t>(mPart.size) << flags << mSequence;
        fields.seekp(gcBlockListOffset);
        for (const std::uint16_t block : mPart.blocks) {
            fields << block;
        }
    }
    out.write(bytes.data(), bytes.size());
}

std::uint8_t DirRecordsNeeded(const FileDescription_t& file) {
    if (file.blocks.size() > gcMaxFileBlocks) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"a file has too many blocks");
    }
    return static_cast<std::uint8_t>(RecordsForBlocks(file.blocks.size()));
}

}  // namespace dsk
