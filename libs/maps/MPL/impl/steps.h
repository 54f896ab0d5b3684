#pragma once

#include <cstdint>
#include <type_traits>

#include "GLO/auto_ptr.h"
#include "MPL/exception.h"

// The steps of an iteration: the engine fills the item in place, and no item is the end.
namespace mpl::impl {

template <typename Item>
void KeepIfFound(glo::AutoPtr<Item>& item, unt::Status_t status, std::uint32_t mapId) {
    if (!MdbFound(status, mapId)) {
        item.Reset();
    }
}

// Makes the item, or overwrites the one that is there.
template <typename Item>
void Refill(glo::AutoPtr<Item>& item, const std::type_identity_t<Item>& found) {
    if (item) {
        *item = found;
    } else {
        item.Reset(new Item(found));
    }
}

// `fill` is called as Status_t(Item&).
template <typename Item, typename Fill>
glo::AutoPtr<Item> FirstItem(std::uint32_t mapId, Fill fill) {
    glo::AutoPtr<Item> item(new Item());
    KeepIfFound(item, fill(*item), mapId);
    return item;
}

}  // namespace mpl::impl
