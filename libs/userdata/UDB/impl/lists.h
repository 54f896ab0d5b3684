#pragma once

#include <algorithm>

// Edits of a record's lists. The second list is taken by value, since it may be the first.
namespace udb {

template <typename List>
void Append(List& list, List more) {
    list.insert(list.end(), more.begin(), more.end());
}

template <typename List>
void RemoveFirstOfEach(List& list, List unwanted) {
    for (const auto& element : unwanted) {
        if (const auto found = std::ranges::find(list, element); found != list.end()) {
            list.erase(found);
        }
    }
}

template <typename List, typename Element>
void ReplaceFirst(List& list, const Element& old, const Element& replacement) {
    if (const auto found = std::ranges::find(list, old); found != list.end()) {
        *found = replacement;
    }
}

}  // namespace udb
