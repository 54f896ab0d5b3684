#pragma once

#include <type_traits>
#include <utility>

#include "GLO/smart_ptr.h"

namespace glo {

// Gives a variable another value until the end of the scope, however that is left.
template <typename Value>
class TemporaryValue_t : public NonCopyable_t {
public:
    TemporaryValue_t(Value& variable, std::type_identity_t<Value> value)
        : mVariable(variable), mBefore(std::exchange(variable, std::move(value))) {}
    ~TemporaryValue_t() { mVariable = std::move(mBefore); }

private:
    Value& mVariable;
    Value mBefore;
};

}  // namespace glo
