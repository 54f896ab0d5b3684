#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "UNT/core/file.h"
#include "UNT/core/subfile_fields.h"

// A tile is several subfiles of one name: .TRE, .RGN, .LBL and optional others. They lie side by
// side, or all in one .QMP container.
namespace unt {

class HostIntf_t;

// Opens the subfile `extension`, given with its dot. `base` tells where its header lies in `file`.
// A failure leaves nothing open.
Status_t mdb_open_db_file(HostIntf_t& host, const std::string& name, const std::string& extension,
                          File_t& file, std::uint32_t& base);

// A header that begins with its own length. Headers grew over the years, so a reader takes as much
// as it knows, and what a shorter header lacks reads as 0. Those of subfiles begin alike:
//
//      0  u16  length
//      2   10  signature: "BRELKO TRE"
//     12  u16  version
//     14    7  creation: year (u16), month, day, hour, minute, second
class Header_t {
public:
    struct Created_t {
        std::uint16_t year;
        std::uint8_t month, day, hour, minute, second;
    };

    // Every place asked for later must lie within `knownLength`. Failure when the file lacks
    // bytes of the header.
    Status_t Read(const File_t& file, FilePos_t pos, std::size_t knownLength,
                  std::size_t lengthSize = 2);

    // For a header that is as long as it is known, whatever length it states.
    Status_t ReadFixed(const File_t& file, FilePos_t pos, std::size_t length);

    std::uint32_t Length() const { return mLength; }
    bool Reaches(std::size_t length) const { return mLength >= length; }

    bool HasSignature(std::string_view kind) const;  // "TRE"
    std::uint16_t Version() const { return U16(12); }
    Created_t Created() const { return {U16(14), U8(16), U8(17), U8(18), U8(19), U8(20)}; }

    std::uint8_t U8(std::size_t at) const { return mBytes[at]; }
    std::uint16_t U16(std::size_t at) const { return U16At(mBytes, at); }
    std::uint32_t U32(std::size_t at) const { return U32At(mBytes, at); }
    std::int32_t Coordinate(std::size_t at) const { return Coordinate24At(mBytes, at); }

    // Fills an array with the numbers that follow each other from `at` on.
    template <typename Number, std::size_t count>
    void Fill(std::size_t at, std::array<Number, count>& numbers) const {
        for (Number& number : numbers) {
            number = static_cast<Number>(LittleEndian(Bytes_t(mBytes).subspan(at, sizeof number)));
            at += sizeof number;
        }
    }

    // Offset (u32), size (u32) and record size (u16).
    Table_t Table(std::size_t at) const;
    // Offset (u32), size (u32), record size (u16) and flags (u32).
    Table_t TableWithFlags(std::size_t at) const;

private:
    std::uint32_t mLength = 0;
    std::vector<std::uint8_t> mBytes;
};

constexpr std::uint32_t RecordCount(std::uint64_t size, std::uint32_t recordSize) {
    return recordSize == 0 ? 0 : static_cast<std::uint32_t>(size / recordSize);
}

constexpr Table_t TableOf(std::uint32_t offset, std::uint32_t recordSize, std::uint32_t size) {
    return {offset, size, recordSize, RecordCount(size, recordSize)};
}

}  // namespace unt
