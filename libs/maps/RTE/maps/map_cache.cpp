#include "RTE/maps/map_cache.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "RTE/graph/access.h"
#include "RTE/lists/pruning.h"
#include "RTE/records/work_area.h"
#include "UNT/core/subfile.h"

namespace unt {
namespace {

using Cache_t = RTE_map_cache_type;
using Info_t = MDB_rte_map_nod_info_type;
using Map_t = MDB_rte_nod_wa_type;

constexpr std::uint8_t gcAutoCloseCopy =
    rte_map_flag::gcAutoClose | rte_map_flag::gcOwnFiles | Info_t::cIsCopy;

bool AreFilesOpen(const Map_t& map) {
    return MDB_fopen_chk(map.nod_wa.nod_file);
}

bool IsIndex(const Cache_t& cache, std::int16_t index) {
    return index >= 0 && index < cache.map_count;
}

void Count(MDB_rte_stats_type* stats, std::uint32_t MDB_rte_stats_type::*counter) {
    if (stats != nullptr) {
        ++(stats->*counter);
    }
}

Info_t* FindInfo(const Cache_t& cache, const auto& matches) {
    Info_t* info = cache.mru_head;
    while (info != nullptr && !matches(*info)) {
        info = info->next;
    }
    return info;
}

// It need not be in the list yet.
void PutFirst(Cache_t& cache, Info_t& info) {
    if (cache.mru_head == &info) {
        return;
    }
    if (Info_t* const before = FindInfo(cache, [&](const Info_t& i) { return i.next == &info; })) {
        before->next = info.next;
    }
    info.next = std::exchange(cache.mru_head, &info);
}

// What a work area and a record have in common, but for the name.
void CopyIdentity(auto& to, const auto& from) {
    to.user_hndl = from.user_hndl;
    to.map_id = from.map_id;
    to.bounds = from.bounds;
    to.family_id = from.family_id;
    to.series_id = from.series_id;
    to.rsltn = from.rsltn;
    to.flags = from.flags & ~Info_t::cIsCopy;
    to.min_safe_truck_lvl = from.min_safe_truck_lvl;
}

// The open auto-close copy that was used longest ago.
const Info_t* FindVictim(const Cache_t& cache) {
    const Info_t* victim = nullptr;
    for (const Info_t* info = cache.mru_head; info != nullptr; info = info->next) {
        const Map_t* const map = cache.maps[info->cache_idx];
        if (info->flags == gcAutoCloseCopy && map != nullptr && AreFilesOpen(*map)) {
            victim = info;
        }
    }
    return victim;
}

void CloseFiles(Cache_t& cache, Map_t& map) {
    if (AreFilesOpen(map) && cache.open_count > 0) {
        --cache.open_count;
    }
    map.nod_wa.nod_file = map.nod_wa.nod_file2 = {};
}

// The header is known, and is not read again.
Status_t ReopenFiles(Map_t& map) {
    MDB_nod_wa_type& nod = map.nod_wa;
    std::uint32_t base = 0;
    UNT_TRY(mdb_open_db_file(*map.user_hndl, map.map_name, ".NOD", nod.nod_file, base));
    nod.nod_file2 = nod.nod_file;
    return Status_t::Ok;
}

// Takes the work area from the victim; null when there is none.
Map_t* replace_map(Cache_t& cache) {
    const Info_t* const victim = FindVictim(cache);
    if (victim == nullptr) {
        return nullptr;
    }
    Map_t* const map = std::exchange(cache.maps[victim->cache_idx], nullptr);
    CloseFiles(cache, *map);
    return map;
}

// Null when the heap can't spare the memory.
Map_t* CarveCopy(Cache_t& cache, mdb_blk_heap_wa_type& heap) {
    if (cache.copy_space < sizeof(Map_t)) {
        const std::uint64_t missing = sizeof(Map_t) - cache.copy_space;
        if (missing > heap.size || mdb_resize_heap(heap, heap.size - missing) != Status_t::Ok) {
            return nullptr;
        }
        cache.copy_space = sizeof(Map_t);
    }
    cache.copy_space -= sizeof(Map_t);
    ++cache.copy_count;
    return std::construct_at(--cache.copy_top);
}

Map_t* MakeCopy(Cache_t& cache, mdb_blk_heap_wa_type& heap, Map_t& original) {
    Map_t* copy = cache.copy_count < cache.max_open ? CarveCopy(cache, heap) : nullptr;
    if (copy == nullptr) {
        copy = replace_map(cache);
    }
    if (copy != nullptr) {
        *copy = original;
        MDB_init_node_work_area(original.nod_wa);
    }
    return copy;
}

bool DoNodeIdsFit(const MDB_nod_wa_type& nod, std::uint8_t nodeIdBits) {
    const std::uint64_t size = nod.IsFormat2() ? nod.nod2_len : nod.nod1_len;
    return size >> std::min(nod.node_shift + nodeIdBits, 32) == 0;
}

// What differs between a route search and the transit search.
struct Registration_t {
    Cache_t& cache;
    mdb_blk_heap_wa_type& heap;
    std::uint8_t nodeIdBits;

    // `findRecord()` is asked for the memory of a new record, only when nothing else is in the way.
    Status_t Add(Map_t& map, std::int16_t* index, bool copy, const auto& findRecord) const {
        Info_t* info = rte_get_map_cache_info(cache, map.map_id);
        if (info == nullptr || cache.maps[info->cache_idx] == nullptr) {
            if (!DoNodeIdsFit(map.nod_wa, nodeIdBits) || (info == nullptr && !HasFreeIndex())) {
                return Status_t::Failure;
            }
            if (void* const memory = info == nullptr ? findRecord() : nullptr) {
                info = new (memory) Info_t;
            }
            UNT_TRY(info != nullptr ? Enter(map, copy, *info) : Status_t::Full);
        }
        if (index != nullptr) {
            *index = info->cache_idx;
        }
        return Status_t::Ok;
    }

private:
    bool HasFreeIndex() const {
        return cache.map_count < cache.max_maps && cache.map_count < std::ssize(cache.maps);
    }

    Status_t Enter(Map_t& given, bool copy, Info_t& info) const {
        Map_t* const map = copy ? MakeCopy(cache, heap, given) : &given;
        if (map == nullptr) {
            return Status_t::Full;
        }
        map->min_safe_truck_lvl = rte_get_min_safe_truck_route_lvl(*map);
        CopyIdentity(info, *map);
        info.flags |= copy ? Info_t::cIsCopy : 0;
        info.map_name = {};
        map->map_name.copy(info.map_name.data(), info.map_name.size() - 1);
        if (info.cache_idx == gcNoMapIndex) {
            info.cache_idx = cache.map_count++;
        }
        PutFirst(cache, info);
        cache.maps[info.cache_idx] = map;
        return map->IsAutoClose() ? rte_add_auto_close_map(cache, info.cache_idx) : Status_t::Ok;
    }
};

// The victim keeps its work area until the file is known to open.
Map_t* Reopen(Cache_t& cache, Info_t& info) {
    MDB_nod_wa_type nod;
    if (FindVictim(cache) == nullptr ||
        MDB_open_nod_file(nod, info.map_name.data(), *info.user_hndl) != Status_t::Ok) {
        return nullptr;
    }
    Map_t* const map = cache.maps[info.cache_idx] = replace_map(cache);
    CopyIdentity(*map, info);
    map->map_name = info.map_name.data();
    map->nod_wa = std::move(nod);
    map->min_safe_truck_lvl = rte_get_min_safe_truck_route_lvl(*map);
    ++cache.open_count;
    return map;
}

bool Passes(const MDB_rte_type* route, std::uint32_t mapId) {
    const auto isInMap = [&](const MDB_rte_node_id_type& node) { return node.map_id == mapId; };
    return route != nullptr && route->nodes != nullptr &&
           std::ranges::any_of(std::span(route->nodes, route->node_count), isInMap);
}

void DestroyCopies(Cache_t& cache) {
    for (; cache.copy_count > 0; --cache.copy_count) {
        std::ranges::replace(cache.maps, cache.copy_top, nullptr);
        std::destroy_at(cache.copy_top++);
        cache.copy_space += sizeof(Map_t);
    }
}

}  // namespace

Status_t RTE_add_map(RTE_wa_type& search, Map_t& map, std::int16_t* index, bool copy) {
    mdb_blk_heap_wa_type& heap = search.list_mem.heap;
    void* block = nullptr;
    const Status_t status =
        Registration_t{search.map_cache, heap, search.cfg->node_id_bits}.Add(map, index, copy, [&] {
            return block = AllocateBlockByPruning(search, search.fwd, PruningMode_t::KeepAnchors);
        });
    if (block != nullptr && block != search.map_cache.mru_head) {
        mdb_blk_heap_free(heap, block);
    }
    return status;
}

Status_t rte_add_map_with_mem(Cache_t& cache, Map_t& map, std::int16_t* index, bool copy,
                              mdb_blk_heap_wa_type& heap, std::uint8_t nodeIdBits, void* record) {
    return Registration_t{cache, heap, nodeIdBits}.Add(map, index, copy, [&] { return record; });
}

Map_t* RTE_get_map(RTE_wa_type& search, std::int16_t index, bool open) {
    return rte_get_map(search.map_cache, index, open, search.stats);
}

Map_t* rte_get_map(Cache_t& cache, std::int16_t index, bool open, MDB_rte_stats_type* stats) {
    Info_t* const info = rte_get_map_cache_node(cache, index);
    if (info == nullptr) {
        return nullptr;
    }
    PutFirst(cache, *info);
    return rte_open_cache_map(cache, *info, open, stats);
}

Map_t* rte_get_map_by_id(Cache_t& cache, std::uint32_t mapId, bool open,
                         MDB_rte_stats_type* stats) {
    return rte_get_map(cache, RTE_get_map_cache_idx(cache, mapId), open, stats);
}

Map_t* rte_open_cache_map(Cache_t& cache, Info_t& info, bool open, MDB_rte_stats_type* stats) {
    Map_t* const map = cache.maps[info.cache_idx];
    if (map == nullptr) {
        Count(stats, &MDB_rte_stats_type::map_cache_opens);
        return Reopen(cache, info);
    }
    if (open && map->IsAutoClose()) {
        return rte_get_auto_close_map(cache, info.cache_idx, stats);
    }
    Count(stats, &MDB_rte_stats_type::map_cache_hits);
    return map;
}

Map_t* rte_get_auto_close_map(Cache_t& cache, std::int16_t index, MDB_rte_stats_type* stats) {
    Map_t* const map = IsIndex(cache, index) ? cache.maps[index] : nullptr;
    if (map == nullptr) {
        return nullptr;
    }
    if (AreFilesOpen(*map)) {
        Count(stats, &MDB_rte_stats_type::map_cache_hits);
        return map;
    }
    Count(stats, &MDB_rte_stats_type::map_cache_opens);
    return rte_add_auto_close_map(cache, index) == Status_t::Ok ? map : nullptr;
}

Status_t rte_add_auto_close_map(Cache_t& cache, std::int16_t index) {
    if (!IsIndex(cache, index) || cache.maps[index] == nullptr) {
        return Status_t::Failure;
    }
    if (cache.open_count > 0 && cache.open_count >= cache.max_open) {
        const Info_t* const victim = FindVictim(cache);
        if (victim == nullptr) {
            return Status_t::Full;
        }
        CloseFiles(cache, *cache.maps[victim->cache_idx]);
    }
    if (Map_t& map = *cache.maps[index]; !AreFilesOpen(map)) {
        UNT_TRY(ReopenFiles(map));
    }
    ++cache.open_count;
    return Status_t::Ok;
}

std::int16_t RTE_get_map_cache_idx(const Cache_t& cache, std::uint32_t mapId) {
    if (cache.mru_head != nullptr) {
        const Info_t* const info = rte_get_map_cache_info(cache, mapId);
        return info != nullptr ? info->cache_idx : gcNoMapIndex;
    }
    // A cache that has outlived its heap has no records left.
    std::int16_t index = cache.map_count - 1;
    while (index >= 0 && (cache.maps[index] == nullptr || cache.maps[index]->map_id != mapId)) {
        --index;
    }
    return index;
}

Info_t* rte_get_map_cache_info(const Cache_t& cache, std::uint32_t mapId) {
    return FindInfo(cache, [&](const Info_t& info) { return info.map_id == mapId; });
}

Info_t* rte_get_map_cache_node(const Cache_t& cache, std::int16_t index) {
    return FindInfo(cache, [&](const Info_t& info) { return info.cache_idx == index; });
}

void RTE_cleanup_work_area(Cache_t& cache, const MDB_rte_type* route) {
    for (Map_t* const map : cache.maps.first(cache.map_count)) {
        if (map != nullptr && map->IsAutoClose() && !Passes(route, map->map_id)) {
            CloseFiles(cache, *map);
            (void)MDB_close_rte_nod_work_area(*map);
        }
    }
    if (route == nullptr) {
        DestroyCopies(cache);
    }
}

Status_t rte_get_adjacency_for_entry(RTE_wa_type& search, const RTE_list_entry_base_type& entry,
                                     MDB_adj_node_info_type& adj) {
    const unsigned bits = search.cfg->node_id_bits;
    const std::int16_t index = MapIndexOf(entry.node_id, bits);
    if (entry.parent == nullptr || MapIndexOf(entry.parent->node_id, bits) != index) {
        return Status_t::NotFound;
    }
    const Map_t* const map = RTE_get_map(search, index);
    if (map == nullptr) {
        return Status_t::Failure;
    }
    return rte_get_node_adjacency_ex(&search, *map, NodeIndexOf(entry.parent->node_id, bits),
                                     NodeIndexOf(entry.node_id, bits), entry.link_word.link_id,
                                     false, adj);
}

Status_t Rte::GetMapFromRouteWorkAreaById(std::uint32_t mapId, Map_t& map, void* search) {
    RTE_wa_type& wa = *static_cast<RTE_wa_type*>(search);
    const Map_t* const cached = rte_get_map_by_id(wa.map_cache, mapId, true, wa.stats);
    if (cached == nullptr) {
        return Status_t::NotFound;
    }
    map = *cached;
    return Status_t::Ok;
}

}  // namespace unt
