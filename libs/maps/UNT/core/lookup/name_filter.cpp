#include "UNT/core/lookup/name_filter.h"

namespace unt {

namespace {

unsigned IndexBits(const NameFilter_t& filter) {
    constexpr unsigned cDefaultBits = 23;
    const unsigned width = Bits(filter.width, 0, 5);
    return width == 0 ? cDefaultBits : width + 1;
}

}  // namespace

// The hash known as djb2.
std::uint32_t MDB_blm_get_hash_code(std::string_view text) {
    std::uint32_t hash = 5381;
    for (const std::uint8_t byte : text) {
        hash = hash * 33 + byte;
    }
    return hash;
}

Status_t MDB_blm_open_filter(MDB_blm_filters_type& filters, const File_t& file, unsigned kind) {
    if (kind >= filters.size()) {
        return Status_t::Failure;
    }
    NameFilter_t& filter = filters[kind];
    if (filter.size == 0) {
        return Status_t::NotFound;
    }
    return filter.bytes ? Status_t::Ok : LoadShared(file, filter.ofs, filter.size, filter.bytes);
}

void MDB_blm_close_filter(MDB_blm_filters_type& filters, unsigned kind) {
    if (kind < filters.size()) {
        filters[kind].bytes = nullptr;
    }
}

std::uint8_t MDB_blm_lookup_hash_code(const MDB_blm_filters_type& filters, const File_t& file,
                                      std::uint32_t hash, unsigned kind) {
    if (kind >= filters.size()) {
        return 0;
    }
    const NameFilter_t& filter = filters[kind];
    const std::uint32_t entry = Bits(hash, 0, IndexBits(filter));
    const FilePos_t at = entry / 2;
    if (at >= filter.size) {
        return 0;
    }
    std::uint8_t byte = 0;
    if (filter.bytes && at < filter.bytes->size()) {
        byte = (*filter.bytes)[at];
    } else if (mdb_fread_number(file, filter.ofs + at, byte) != Status_t::Ok) {
        return 0;
    }
    return entry % 2 == 0 ? byte >> 4 : byte;
}

}  // namespace unt
