#pragma once

#include "GLO/optional.h"

// Sums and extremes of values that may be unknown. An unknown value changes nothing, and the first
// known one is taken as it is.
namespace udb {

template <typename Sum, typename Value>
void Add(glo::Optional_t<Sum>& sum, const glo::Optional_t<Value>& value) {
    if (value.IsKnown()) {
        sum.SetValue(sum.IsKnown() ? sum.GetValue() + value.GetValue() : value.GetValue());
    }
}

template <typename Value>
void KeepLeast(glo::Optional_t<Value>& least, const glo::Optional_t<Value>& value) {
    if (value.IsKnown() && (!least.IsKnown() || value.GetValue() < least.GetValue())) {
        least = value;
    }
}

template <typename Value>
void KeepMost(glo::Optional_t<Value>& most, const glo::Optional_t<Value>& value) {
    if (value.IsKnown() && (!most.IsKnown() || value.GetValue() > most.GetValue())) {
        most = value;
    }
}

}  // namespace udb
