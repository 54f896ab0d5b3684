#pragma once

#include <span>

#include "MPL/factory/map_factory.h"
#include "probe/words.h"

namespace udb {
class Database_t;
}

// Installed products and feature types, as the verbs about maps name them.
namespace probe {

// The thread's factory, on the product and with its base map open.
inline mpl::MapFactory_t FactoryOf(const std::string& product, const geo::Position_t& around = {}) {
    return mpl::MapFactory(NumberOf<std::uint32_t>(product), around);
}

// `inclusive` or `exclusive`, and a field TYPE:MASK for each type.
inline std::vector<std::string> FilterWords(const mpl::Filter_t& filter) {
    std::vector<std::string> words = {filter.exclusive() ? "exclusive" : "inclusive"};
    for (const mpl::FilterElement_t& element : filter) {
        words.push_back(NumberWord(element.type) + ":" + HexWord(element.subtypes, 8));
    }
    return words;
}

// Adds maps of installed products by words such as `PRODUCT` and `PRODUCT:REGION,REGION`.
void AddMaps(std::span<const std::string> words, udb::Database_t& maps);

}  // namespace probe
