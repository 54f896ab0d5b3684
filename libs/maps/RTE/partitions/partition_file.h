#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "RTE/partitions/tree.h"
#include "RTE/records/vias.h"
#include "UNT/core/lookup/sid_file.h"

// What cost files and radius files share. Each is a SID file of the product that covers an area,
// and has a tree of partitions.
namespace unt {

// What a file must cover to serve a search.
struct Trip_t {
    scposn_type start{};
    std::optional<scposn_type> goal{};
    std::span<const Via_t> vias{};  // of one with a radius, a part is enough
    std::uint16_t family = 0;       // of the maps; 0 goes with any, here and in a file
};

// The file is borrowed from the host, which must outlive this. It is given back only by the closing
// function of the work area.
struct PartitionFile_t {
    bool is_open = false;  // with its tree loaded
    HostIntf_t* host = nullptr;
    MDB_sid_wa_type sid;

    std::uint16_t family = 0;
    StoredTree_t stored_tree;
    PartitionTree_t tree;

    bool Serves(const Trip_t& trip) const;
};

// For the readers of the two kinds.
namespace partition_file {

Status_t Borrow(HostIntf_t& host, SidHandle_t handle, PartitionFile_t& file);
Status_t GiveBack(PartitionFile_t& file);

// Reads the header of the file's kind, which begins with the area. What a short one lacks is 0.
Status_t ReadHeader(PartitionFile_t& file, std::span<std::uint8_t> header);
// Takes the tree's coding, its node count and its offset from that place of the header.
void NoteTree(PartitionFile_t& file, Bytes_t header, std::size_t at);
// The place in the file that the offset at that place of the header stands for.
FilePos_t PlaceAt(const PartitionFile_t& file, Bytes_t header, std::size_t at);

Status_t LoadTree(PartitionFile_t& file);

}  // namespace partition_file
}  // namespace unt
