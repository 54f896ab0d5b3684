/*
 * Opens a tile's subfile, whether it is a file of its own or a member of a container, and reads
 * headers into a zero-filled buffer. For a container, the extension picks a slot in the
 * container's header, and the number stored there becomes the base. A `Header_t` must be filled by
 * `Read` or `ReadFixed` before its fields or tables are asked for, since those index the buffer
 * directly.
 */
#include "UNT/core/subfile.h"

#include <algorithm>
#include <optional>

#include "UNT/core/host.h"

namespace unt {
namespace {

// A container's header goes on behind the common part with its flags, and then with the place of
// each member (u32; 0 for none).
constexpr std::size_t cContainerFlagsAt = 21;
constexpr std::uint32_t cUnsupportedContainerFlags = 0b110;

// The first row that an extension begins with counts.
constexpr struct {
    std::string_view beginning;
    std::size_t slot;
} cMemberSlots[] = {{".T", 25}, {".R", 29}, {".L", 33},  {".NO", 41},
                    {".N", 37}, {".D", 45}, {".MA", 49}, {".M", 57}};

std::optional<std::size_t> MemberSlot(std::string extension) {
    for (char& c : extension) {
        c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
    // The order of the rows matters: `.NOD` stops at `.NO` with 41, while `.NET` goes on to `.N`
    // with 37.
    for (const auto& [beginning, slot] : cMemberSlots) {
        if (extension.starts_with(beginning)) {
            return slot;
        }
    }
    return std::nullopt;
}

Status_t FindMember(const File_t& container, const std::string& extension, std::uint32_t& base) {
    Header_t header;
    UNT_TRY(header.Read(container, 0, cContainerFlagsAt + 4));
    const std::optional<std::size_t> slot = MemberSlot(extension);
    // Bit 15 of the version is ignored. `!slot` must come before the dereference, and the length
    // check refuses a slot that begins beyond a shorter header.
    if (Bits(header.Version(), 0, 15) != 1 ||
        (header.U32(cContainerFlagsAt) & cUnsupportedContainerFlags) != 0 || !slot ||
        *slot >= header.Length()) {
        return Status_t::Failure;
    }
    // Read from the file, because the buffer ends after byte 24 and the first slot begins at 25.
    UNT_TRY(mdb_fread_number(container, *slot, base));
    return base != 0 ? Status_t::Ok : Status_t::Failure;
}

}  // namespace

Status_t mdb_open_db_file(HostIntf_t& host, const std::string& name, const std::string& extension,
                          File_t& file, std::uint32_t& base) {
    base = 0;
    bool isContainer = false;
    UNT_TRY(mdb_is_qmp_file(host, isContainer));
    if (!isContainer) {
        return mdb_fopen(host, file, name + extension);
    }
    UNT_TRY(mdb_fopen(host, file, name + ".QMP"));
    const Status_t status = FindMember(file, extension, base);
    if (status != Status_t::Ok) {
        file = {};
    }
    return status;
}

Status_t Header_t::Read(const File_t& file, FilePos_t pos, std::size_t knownLength,
                        std::size_t lengthSize) {
    mLength = 0;
    mBytes.assign(knownLength, 0);
    UNT_TRY(mdb_fread_number(file, pos, mLength, lengthSize));
    // Starts at `pos` again, length field included, so that offsets count from the header's start.
    return mdb_fread(file, pos,
                     std::span(mBytes).first(std::min<std::size_t>(mLength, knownLength)));
}

Status_t Header_t::ReadFixed(const File_t& file, FilePos_t pos, std::size_t length) {
    mLength = length;
    mBytes.assign(length, 0);
    return mdb_fread(file, pos, mBytes);
}

bool Header_t::HasSignature(std::string_view kind) const {
    const std::string signature = "BRELKO " + std::string(kind);
    // The buffer must hold at least 9 bytes plus `kind`, as `std::equal` is given no end for it.
    return std::equal(signature.begin(), signature.end(), mBytes.begin() + 2);
}

Table_t Header_t::Table(std::size_t at) const {
    Table_t table{.ofs = U32(at), .sz = U32(at + 4), .rec_sz = U16(at + 8)};
    table.cnt = RecordCount(table.sz, table.rec_sz);
    return table;
}

Table_t Header_t::TableWithFlags(std::size_t at) const {
    Table_t table = Table(at);
    table.flags = U32(at + 10);
    return table;
}

}  // namespace unt
