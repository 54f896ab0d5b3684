#pragma once

#include "GLO/optional.h"

namespace udb {

// A field that is empty in most records. Those spend no more than a pointer on it, which counts
// when there are a hundred thousand of them.
template <typename Value>
class Rare_t {
public:
    Rare_t() = default;
    Rare_t(const Value& value) { *this = value; }
    Rare_t& operator=(const Value& value) {
        if (value.empty()) {
            mValue.MakeUnknown();
        } else {
            mValue.SetValue(value);
        }
        return *this;
    }

    bool empty() const { return !mValue.IsKnown(); }
    const Value& operator*() const {
        static const Value none;
        return empty() ? none : mValue.GetValue();
    }
    Value& Edit() {
        if (empty()) {
            mValue.SetValue({});
        }
        return mValue.GetValue();
    }

    friend bool operator==(const Rare_t& a, const Rare_t& b) { return *a == *b; }

private:
    glo::OptionalBase_t<glo::HeapStoragePolicy_t<Value>> mValue;
};

}  // namespace udb
