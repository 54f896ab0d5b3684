#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "BIN/istream.h"

// The list of the maps that a device or a map image holds ("KORVENDA.KVX").
namespace dxh {

struct KvxVolume_t {
    std::wstring label;
    bool flag = false;
};

struct KvxMap_t {
    std::uint32_t productId = 0;
    std::uint32_t mapId = 0;
    std::wstring productName;
    std::wstring name;
    std::wstring regionName;
    std::vector<std::uint32_t> numbers;
};

struct KvxList_t {
    std::vector<KvxVolume_t> volumes;
    std::vector<KvxMap_t> maps;
};

// The encoding (WIN/encoding.h) of the texts of a map product.
using ProductEncoding_t = std::function<unsigned int(std::uint32_t productId)>;

// False for a damaged list; no map of it is kept then. An empty one means that there are no maps.
bool ReadKvx(bin::istream& in, const ProductEncoding_t& encodingOf, KvxList_t& list);
// Uses the system encoding for all products.
bool ReadKvx(bin::istream& in, KvxList_t& list);

}  // namespace dxh
