#pragma once

#include <map>
#include <memory>

#include "GLO/smart_ptr.h"
#include "WIN/lock.h"
#include "WIN/thread_id.h"

namespace thr {

// One object for each thread, made by its default constructor when that thread first asks. It stays
// after the thread has ended, until it is deleted here.
template <typename Type>
class ThreadLocalCache_t : public glo::NonCopyable_t {
public:
    ~ThreadLocalCache_t() { Clear(); }

    Type& GetInstance() const {
        const win::SmartCriticalSection_t lock(mLock);
        std::unique_ptr<Type>& instance = mInstances[win::GetThreadId()];
        if (!instance) {
            instance = std::make_unique<Type>();
        }
        return *instance;
    }

    // False when the instance does not belong to this cache.
    bool DeleteInstance(const Type* instance) {
        const win::SmartCriticalSection_t lock(mLock);
        return std::erase_if(mInstances, [&](const auto& entry) {
                   return entry.second.get() == instance;
               }) != 0;
    }

    // Deletes the instances of all threads; none may still be in use.
    void Clear() {
        const win::SmartCriticalSection_t lock(mLock);
        mInstances.clear();
    }

private:
    mutable win::CriticalSection_t mLock;
    mutable std::map<unsigned int, std::unique_ptr<Type>> mInstances;  // by thread id
};

}  // namespace thr
