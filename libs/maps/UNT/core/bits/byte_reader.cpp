#include "UNT/core/bits/byte_reader.h"

namespace unt {

namespace {

auto BytesFrom(const File_t& file, FilePos_t& pos) {
    return [&file, &pos](std::uint8_t& byte) {
        UNT_TRY(mdb_fread(file, pos, {&byte, 1}));
        ++pos;
        return Status_t::Ok;
    };
}

}  // namespace

Status_t mdb_fbuf_init(mdb_fbuf_type& reader, const File_t& file, FilePos_t pos) {
    reader = {file, pos};
    return file ? Status_t::Ok : Status_t::Failure;
}

Status_t mdb_fbuf_fetch(mdb_fbuf_type& reader, std::span<std::uint8_t> bytes) {
    UNT_TRY(mdb_fread(reader.file, reader.fbuf_pos, bytes));
    reader.fbuf_pos += bytes.size();
    return Status_t::Ok;
}

Status_t mdb_fbuf_get_var_fld_size(mdb_fbuf_type& reader, std::uint32_t& value) {
    return mdb_get_var_fld_size(reader.file, reader.fbuf_pos, value);
}

Status_t mdb_fbuf_get_var_sz_fld(mdb_fbuf_type& reader, std::uint32_t& value,
                                 std::uint8_t& length) {
    const FilePos_t start = reader.fbuf_pos;
    UNT_TRY(mdb_fbuf_get_var_fld_size(reader, value));
    length = static_cast<std::uint8_t>(reader.fbuf_pos - start);
    return Status_t::Ok;
}

Status_t mdb_fbuf_get_sm_var_sz_fld(mdb_fbuf_type& reader, sm_var_sz_type& header) {
    return mdb_get_sm_var_sz_fld(reader.file, reader.fbuf_pos, header);
}

Status_t mdb_get_var_fld_size(const File_t& file, FilePos_t& pos, std::uint32_t& value) {
    return var_fld_extract(BytesFrom(file, pos), value);
}

Status_t mdb_get_sm_var_sz_fld(const File_t& file, FilePos_t& pos, sm_var_sz_type& header) {
    return sm_var_sz_extract(BytesFrom(file, pos), header);
}

Status_t LoadShared(const File_t& file, FilePos_t pos, std::uint32_t size, SharedBytes_t& bytes) {
    if (!file.Holds(pos, size)) {
        return Status_t::Failure;
    }
    const auto loaded = std::make_shared<std::vector<std::uint8_t>>(size);
    UNT_TRY(mdb_fread(file, pos, *loaded));
    bytes = loaded;
    return Status_t::Ok;
}

Status_t PlaceInSection(std::uint32_t sectionPos, std::uint32_t sectionSize,
                        std::uint32_t reference, std::uint8_t shift, FilePos_t& pos) {
    if (shift >= 32) {
        return Status_t::Failure;
    }
    const FilePos_t offset = FilePos_t{reference} << shift;
    if (offset >= sectionSize) {
        return Status_t::NotFound;
    }
    pos = sectionPos + offset;
    return Status_t::Ok;
}

}  // namespace unt
