#pragma once

#include <cstdint>
#include <vector>

#include "GLO/optional.h"
#include "THR/stack.h"

// How records and their lists travel to another thread. Popping goes in the reverse order.
namespace udb {

template <typename Record>
concept TravellingRecord_t = requires(Record& record, thr::Stack_t& stack) {
    record.Push(stack);
    record.Pop(stack);
};

template <TravellingRecord_t Record>
thr::Stack_t& operator<<(thr::Stack_t& stack, const Record& record) {
    record.Push(stack);
    return stack;
}

template <TravellingRecord_t Record>
thr::Stack_t& operator>>(thr::Stack_t& stack, Record& record) {
    record.Pop(stack);
    return stack;
}

// The elements from last to first, then their count.
template <typename Element>
thr::Stack_t& operator<<(thr::Stack_t& stack, const std::vector<Element>& elements) {
    for (auto element = elements.rbegin(); element != elements.rend(); ++element) {
        stack << *element;
    }
    return stack << std::uint64_t{elements.size()};
}

template <typename Element>
thr::Stack_t& operator>>(thr::Stack_t& stack, std::vector<Element>& elements) {
    elements.clear();
    std::uint64_t count = 0;
    for (stack >> count; count > 0; --count) {
        stack >> elements.emplace_back();
    }
    return stack;
}

// The value if it is known, then a byte that tells.
template <typename Value>
thr::Stack_t& operator<<(thr::Stack_t& stack, const glo::Optional_t<Value>& optional) {
    if (optional.IsKnown()) {
        stack << optional.GetValue();
    }
    return stack << optional.IsKnown();
}

template <typename Value>
thr::Stack_t& operator>>(thr::Stack_t& stack, glo::Optional_t<Value>& optional) {
    bool isKnown = false;
    stack >> isKnown;
    optional.MakeUnknown();
    if (isKnown) {
        Value value{};
        stack >> value;
        optional.SetValue(value);
    }
    return stack;
}

}  // namespace udb
