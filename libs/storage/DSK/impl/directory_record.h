#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "DSK/impl/file_buffer.h"

namespace dsk {

// 512 bytes of a directory: the name of a file and up to 240 of its blocks. A larger file has
// several records, of which only the first holds size and flags. One without blocks is blank.
class DirectoryRecord_t {
public:
    DirectoryRecord_t() = default;
    DirectoryRecord_t(const FileDescription_t& file, std::uint8_t sequence);

    bool IsBlank() const { return mPart.blocks.empty(); }
    const std::wstring& Name() const { return mPart.name; }
    std::uint8_t Sequence() const { return mSequence; }

    // The file as far as its first record tells, and what each further record adds to it.
    const FileDescription_t& Description() const { return mPart; }
    void AppendBlockList(std::vector<std::uint16_t>& blocks) const;

    // The order of a directory: by name, then by sequence number; blank records last.
    bool operator<(const DirectoryRecord_t& other) const;

    // Throws fil::BadFileName_t for a name that is not ASCII.
    static DirectoryRecord_t Read(bin::istream& in);
    void Write(bin::ostream& out) const;

private:
    FileDescription_t mPart;
    std::uint8_t mSequence = 0;
};

// Throws base::except::OutOfRange_t for a file of more blocks than 255 records list.
std::uint8_t DirRecordsNeeded(const FileDescription_t& file);

}  // namespace dsk
