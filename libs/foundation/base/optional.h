#pragma once

#include <optional>
#include <type_traits>

namespace base::containers {

// Refers to an object that may be absent.
template <typename Value>
class optional_reference {
public:
    optional_reference() = default;
    optional_reference(const Value& value) : mValue(&value) {}
    explicit operator bool() const { return mValue != nullptr; }
    bool has_value() const { return mValue != nullptr; }
    const Value& operator*() const { return *mValue; }
    const Value* operator->() const { return mValue; }
    friend bool operator==(const optional_reference& a, const Value& b) { return a && *a == b; }

private:
    const Value* mValue = nullptr;
};

// The standard optional, or for `const Value&` one that only refers to the value.
template <typename Value>
using optional =
    std::conditional_t<std::is_reference_v<Value>, optional_reference<std::remove_cvref_t<Value>>,
                       std::optional<std::remove_cvref_t<Value>>>;

}  // namespace base::containers
