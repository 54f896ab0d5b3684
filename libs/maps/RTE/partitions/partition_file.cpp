/*
 * Carries out the steps that both kinds of partition file share. Borrow comes first, since
 * ReadHeader finds the header through `sid`. ReadHeader notes the area, NoteTree where the tree
 * lies, and LoadTree reads that tree and marks the file as open. The partition count must be set
 * by the reader of the kind, as LoadTree fails while it is 0.
 */
#include "RTE/partitions/partition_file.h"

#include <algorithm>

#include "UNT/road/estimates.h"
#include "UNT/tile/regions/walk.h"

namespace unt {

bool PartitionFile_t::Serves(const Trip_t& trip) const {
    const MDB_bbox_type& area = stored_tree.area;
    const auto covers = [&](const Via_t& via) {
        return MDB_bbxs_ovrlp(area, MDB_calc_bbox_around_position(via.posn, via.radius));
    };
    return (family == 0 || trip.family == 0 || family == trip.family) &&
           MDB_pnt_in_bbx(area, trip.start) && (!trip.goal || MDB_pnt_in_bbx(area, *trip.goal)) &&
           std::ranges::all_of(trip.vias, covers);
}

namespace partition_file {

Status_t Borrow(HostIntf_t& host, SidHandle_t handle, PartitionFile_t& file) {
    file.host = &host;
    return MDB_sid_open_wa(host, handle, file.sid);
}

Status_t GiveBack(PartitionFile_t& file) {
    // Without a host nothing was borrowed, so closing a fresh work area is Ok.
    return file.host != nullptr ? MDB_sid_close_wa(*file.host, file.sid) : Status_t::Ok;
}

Status_t ReadHeader(PartitionFile_t& file, std::span<std::uint8_t> header) {
    std::uint32_t length = 0;
    UNT_TRY(mdb_fread_number(file.sid.file, file.sid.body_hdr_ofs, length));
    // The zeros stay wherever the stored header is shorter than the caller's buffer. Of a longer
    // one only the known beginning is read.
    std::ranges::fill(header, 0);
    UNT_TRY(
        mdb_fread_on(file.sid.file, header.first(std::min<std::size_t>(length, header.size()))));
    const auto edge = [&](std::size_t at) { return static_cast<std::int32_t>(U32At(header, at)); };
    file.stored_tree.area = {.north = edge(0), .east = edge(4), .south = edge(8), .west = edge(12)};
    return Status_t::Ok;
}

void NoteTree(PartitionFile_t& file, Bytes_t header, std::size_t at) {
    file.stored_tree.coding = U32At(header, at);
    file.stored_tree.node_count = U32At(header, at + 4);
    file.stored_tree.pos = PlaceAt(file, header, at + 8);
}

FilePos_t PlaceAt(const PartitionFile_t& file, Bytes_t header, std::size_t at) {
    // Offsets in a header count from the header's length field, not from the start of the file.
    return FilePos_t{file.sid.body_hdr_ofs} + U32At(header, at);
}

Status_t LoadTree(PartitionFile_t& file) {
    UNT_TRY(MDB_npt_load_tree(file.sid.file, file.stored_tree, file.tree));
    file.is_open = true;
    return Status_t::Ok;
}

}  // namespace partition_file
}  // namespace unt
