#pragma once

#include <exception>
#include <memory>
#include <utility>

namespace base::memory {

class bad_chk_unique_ptr : public std::exception {
public:
    const char* what() const noexcept override { return "base::memory::bad_chk_unique_ptr"; }
};

// The only owner of an object. Making one from a null pointer, and using one that was moved from,
// throws bad_chk_unique_ptr.
template <typename Object>
class chk_unique_ptr {
public:
    explicit chk_unique_ptr(std::unique_ptr<Object> object) : mObject(std::move(object)) {
        Checked();
    }
    explicit chk_unique_ptr(Object* object) : chk_unique_ptr(std::unique_ptr<Object>(object)) {}

    Object* get() const { return Checked(); }
    Object& operator*() const { return *Checked(); }
    Object* operator->() const { return Checked(); }

private:
    Object* Checked() const {
        if (!mObject) {
            throw bad_chk_unique_ptr();
        }
        return mObject.get();
    }

    std::unique_ptr<Object> mObject;
};

}  // namespace base::memory
