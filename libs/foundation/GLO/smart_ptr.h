#pragma once

#include <atomic>
#include <utility>

#include "base/except.h"

// Shared ownership by a count in the object itself. Using an empty pointer ends the process.
namespace glo {

class NonCopyable_t {
protected:
    NonCopyable_t() = default;
    ~NonCopyable_t() = default;

public:
    NonCopyable_t(const NonCopyable_t&) = delete;
    NonCopyable_t& operator=(const NonCopyable_t&) = delete;
};

// For objects that stay on one thread. Copying an object copies no references.
class RefCounter_t {
public:
    RefCounter_t() = default;
    RefCounter_t(const RefCounter_t&) {}
    RefCounter_t& operator=(const RefCounter_t&) { return *this; }
    virtual ~RefCounter_t() = 0;

    void AddRef() const { ++mCount; }
    void RemoveRef() const {
        if (--mCount == 0) {
            delete this;
        }
    }

private:
    mutable int mCount = 0;
};

inline RefCounter_t::~RefCounter_t() = default;

// For objects that several threads hold.
class ThreadSafeRefCounter_t {
public:
    ThreadSafeRefCounter_t() = default;
    ThreadSafeRefCounter_t(const ThreadSafeRefCounter_t&) {}
    ThreadSafeRefCounter_t& operator=(const ThreadSafeRefCounter_t&) { return *this; }
    virtual ~ThreadSafeRefCounter_t() = default;

    void AddRef() const { ++mCount; }
    void RemoveRef() const {
        if (--mCount == 0) {
            delete this;
        }
    }

private:
    mutable std::atomic<int> mCount = 0;
};

// Holds an object that derives from RefCounter_t or ThreadSafeRefCounter_t.
template <typename Object>
class SmartPtr_t {
public:
    SmartPtr_t() = default;
    SmartPtr_t(Object* object) { Set(object); }
    SmartPtr_t(const SmartPtr_t& other) { Set(other.mObject); }
    SmartPtr_t(SmartPtr_t&& other) noexcept : mObject(std::exchange(other.mObject, nullptr)) {}
    template <typename Derived>
    SmartPtr_t(const SmartPtr_t<Derived>& other) {
        Set(other.Get());
    }
    ~SmartPtr_t() { Set(nullptr); }

    SmartPtr_t& operator=(const SmartPtr_t& other) {
        Set(other.mObject);
        return *this;
    }
    SmartPtr_t& operator=(SmartPtr_t&& other) noexcept {
        SmartPtr_t taken(std::move(other));
        std::swap(mObject, taken.mObject);
        return *this;
    }

    // Retains the new object before it releases the old one, which may own the new one.
    void Set(Object* object) {
        if (object == mObject) {
            return;
        }
        if (object != nullptr) {
            object->AddRef();
        }
        if (Object* old = std::exchange(mObject, object); old != nullptr) {
            old->RemoveRef();
        }
    }

    Object* Get() const { return mObject; }
    explicit operator bool() const { return mObject != nullptr; }
    Object& operator*() const { return *Checked(); }
    Object* operator->() const { return Checked(); }

    friend bool operator==(const SmartPtr_t& a, const SmartPtr_t& b) {
        return a.mObject == b.mObject;
    }
    friend auto operator<=>(const SmartPtr_t& a, const SmartPtr_t& b) {
        return std::compare_three_way()(a.mObject, b.mObject);
    }

private:
    Object* Checked() const {
        base::Assert(mObject != nullptr);
        return mObject;
    }

    Object* mObject = nullptr;
};

}  // namespace glo
