#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

#include "base/except.h"

// A value that may be unknown. An unknown one sorts before every known one, and two unknown ones
// are equal. Asking an unknown one for its value ends the process: ask `IsKnown` first.
//
// It converts to and from std::optional. Use it where an interface is given with it, and
// std::optional everywhere else.
namespace glo {

class Time_t;

// Keeps the value in place, with a flag that tells whether it is known.
template <typename Type>
class InternalStoragePolicy_t {
public:
    using Value_t = Type;
    bool IsKnown() const { return mIsKnown; }
    void SetValue(const Type& value) {
        mValue = value;
        mIsKnown = true;
    }
    void MakeUnknown() { mIsKnown = false; }

protected:
    const Type& Stored() const { return mValue; }

private:
    Type mValue{};
    bool mIsKnown = false;
};

// Keeps the value in place; "not a number" stands for unknown.
template <typename Type>
class FloatingPointStoragePolicy_t {
public:
    using Value_t = Type;
    bool IsKnown() const { return !std::isnan(mValue); }
    void SetValue(Type value) { mValue = value; }
    void MakeUnknown() { mValue = std::numeric_limits<Type>::quiet_NaN(); }

protected:
    const Type& Stored() const { return mValue; }

private:
    Type mValue = std::numeric_limits<Type>::quiet_NaN();
};

// Keeps the value on the heap, so that an unknown one costs a pointer.
template <typename Type>
class HeapStoragePolicy_t {
public:
    using Value_t = Type;
    HeapStoragePolicy_t() = default;
    HeapStoragePolicy_t(const HeapStoragePolicy_t& other)
        : mValue(other.mValue ? std::make_unique<Type>(*other.mValue) : nullptr) {}
    HeapStoragePolicy_t(HeapStoragePolicy_t&&) noexcept = default;
    HeapStoragePolicy_t& operator=(HeapStoragePolicy_t other) noexcept {
        mValue = std::move(other.mValue);
        return *this;
    }
    bool IsKnown() const { return mValue != nullptr; }
    void SetValue(const Type& value) {
        if (mValue) {
            *mValue = value;
        } else {
            mValue = std::make_unique<Type>(value);
        }
    }
    void MakeUnknown() { mValue.reset(); }

protected:
    const Type& Stored() const { return *mValue; }

private:
    std::unique_ptr<Type> mValue;
};

template <typename Type>
inline constexpr bool gcIsStoredInternally =
    std::is_same_v<Type, bool> || std::is_same_v<Type, unsigned char> ||
    std::is_same_v<Type, short> || std::is_same_v<Type, unsigned short> ||
    std::is_same_v<Type, int> || std::is_same_v<Type, unsigned int> ||
    std::is_same_v<Type, long long> || std::is_same_v<Type, unsigned long long> ||
    std::is_same_v<Type, std::string> || std::is_same_v<Type, std::wstring> ||
    std::is_same_v<Type, Time_t>;

template <typename Type>
using StoragePolicy_t =
    std::conditional_t<std::is_floating_point_v<Type>, FloatingPointStoragePolicy_t<Type>,
                       std::conditional_t<gcIsStoredInternally<Type>, InternalStoragePolicy_t<Type>,
                                          HeapStoragePolicy_t<Type>>>;

template <typename Policy>
class OptionalBase_t : public Policy {
public:
    using Value_t = typename Policy::Value_t;

    const Value_t& GetValue() const {
        base::Assert(this->IsKnown());
        return this->Stored();
    }
    Value_t& GetValue() { return const_cast<Value_t&>(std::as_const(*this).GetValue()); }

    bool Equal(const OptionalBase_t& other) const {
        return this->IsKnown() && other.IsKnown() ? GetValue() == other.GetValue()
                                                  : this->IsKnown() == other.IsKnown();
    }
    bool Equal(const Value_t& value) const { return this->IsKnown() && GetValue() == value; }

    bool LessThan(const OptionalBase_t& other) const {
        return this->IsKnown() && other.IsKnown() ? GetValue() < other.GetValue()
                                                  : !this->IsKnown() && other.IsKnown();
    }
    bool LessThan(const Value_t& value) const { return !this->IsKnown() || GetValue() < value; }
    bool GreaterThan(const Value_t& value) const { return this->IsKnown() && value < GetValue(); }
};

template <typename Type>
class Optional_t : public OptionalBase_t<StoragePolicy_t<Type>> {
public:
    Optional_t() = default;
    Optional_t(const Type& value) { this->SetValue(value); }
    Optional_t(std::nullopt_t) {}
    // A template, so that what converts to both `Type` and its optional is not ambiguous.
    template <std::same_as<Type> Same>
    Optional_t(const std::optional<Same>& value) {
        if (value) {
            this->SetValue(*value);
        }
    }

    operator std::optional<Type>() const {
        return this->IsKnown() ? std::optional<Type>(this->GetValue()) : std::nullopt;
    }

    // The standard's own comparisons would find two unknown values different.
    template <typename Other>
    friend bool operator==(const Optional_t& a, const std::optional<Other>& b) {
        return b ? a.Equal(*b) : !a.IsKnown();
    }
    template <typename Other>
    friend bool operator==(const std::optional<Other>& a, const Optional_t& b) {
        return b == a;
    }
    template <typename Other>
    friend bool operator!=(const Optional_t& a, const std::optional<Other>& b) {
        return !(a == b);
    }
    template <typename Other>
    friend bool operator!=(const std::optional<Other>& a, const Optional_t& b) {
        return !(b == a);
    }

    friend bool operator==(const Optional_t& a, const Optional_t& b) { return a.Equal(b); }
    friend bool operator<(const Optional_t& a, const Optional_t& b) { return a.LessThan(b); }
};

}  // namespace glo
