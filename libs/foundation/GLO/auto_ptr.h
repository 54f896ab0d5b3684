#pragma once

#include <memory>
#include <utility>

#include "base/except.h"

namespace glo {

// The only owner of an object. Ownership moves on when the pointer is moved or released. Using an
// empty pointer ends the process.
template <typename Object>
class AutoPtr {
public:
    AutoPtr() = default;
    explicit AutoPtr(Object* object) : mObject(object) {}
    AutoPtr(AutoPtr&&) noexcept = default;
    template <typename Derived>
    AutoPtr(AutoPtr<Derived>&& other) : mObject(other.Release()) {}
    template <typename Derived>
    AutoPtr(std::unique_ptr<Derived> object) : mObject(std::move(object)) {}
    AutoPtr& operator=(AutoPtr&&) noexcept = default;

    Object* Get() const { return mObject.get(); }
    Object* Release() { return mObject.release(); }
    void Reset(Object* object = nullptr) { mObject.reset(object); }

    explicit operator bool() const { return mObject != nullptr; }
    Object& operator*() const { return *Checked(); }
    Object* operator->() const { return Checked(); }

private:
    Object* Checked() const {
        base::Assert(mObject != nullptr);
        return mObject.get();
    }

    std::unique_ptr<Object> mObject;
};

}  // namespace glo
