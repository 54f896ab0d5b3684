#include "DXH/files/kvx_file.h"

#include <map>

#include "BIN/record.h"
#include "WIN/encoding.h"

namespace dxh {

namespace {

constexpr std::size_t cLongestLabel = 50;

KvxVolume_t ReadVolume(bin::istream& in) {
    in.encodingg(win::SystemEncoding());
    KvxVolume_t volume;
    in >> volume.label >> volume.flag;
    volume.label.resize(std::min(volume.label.size(), cLongestLabel));
    return volume;
}

// The list of numbers ends with a 0, or with the record.
KvxMap_t ReadMap(bin::istream& in, const ProductEncoding_t& encodingOf) {
    KvxMap_t map;
    in >> map.productId >> map.mapId;
    in.encodingg(encodingOf(map.productId));
    in >> map.productName >> map.name >> map.regionName;
    while (!in.fail() && in.RemainingSize() > 0) {
        std::uint32_t number = 0;
        in >> number;
        if (number == 0) {
            break;
        }
        map.numbers.push_back(number);
    }
    return map;
}

// False when the record's fields are damaged.
bool Take(bin::oldrecord_t& record, const ProductEncoding_t& encodingOf, KvxList_t& list) {
    if (record.type == 'V') {
        list.volumes.push_back(ReadVolume(record));
    } else if (record.type == 'L') {
        list.maps.push_back(ReadMap(record, encodingOf));
    }
    return !record.fail();
}

// A list has thousands of maps of a few products.
ProductEncoding_t AskingOnceForEach(const ProductEncoding_t& encodingOf) {
    return [encodingOf, known = std::map<std::uint32_t, unsigned int>()](std::uint32_t id) mutable {
        if (!known.contains(id)) {
            known[id] = encodingOf(id);
        }
        return known[id];
    };
}

}  // namespace

bool ReadKvx(bin::istream& in, const ProductEncoding_t& encodingOf, KvxList_t& list) {
    const ProductEncoding_t remembered = AskingOnceForEach(encodingOf);
    const bool isEmpty = in.RemainingSize() == 0;
    bool isGood = true;
    while (isGood && in.RemainingSize() > 0) {
        bin::oldrecord_t record('\0');
        in >> record;
        isGood = !in.fail() && Take(record, remembered, list);
    }
    const bool holdsAnything = !list.volumes.empty() || !list.maps.empty();
    if (isGood && (holdsAnything || isEmpty)) {
        return true;
    }
    list.maps.clear();
    return false;
}

bool ReadKvx(bin::istream& in, KvxList_t& list) {
    return ReadKvx(
        in, [](std::uint32_t) { return win::SystemEncoding(); }, list);
}

}  // namespace dxh
