#include "WIN/lock.h"

#include "WIN/error.h"

namespace win {

namespace {

void Check(int error) {
    if (error != 0) {
        throw Error_t(__FILE__, __LINE__, error);
    }
}

}  // namespace

Mutex_t::Mutex_t() {
    pthread_mutexattr_t attributes;
    Check(pthread_mutexattr_init(&attributes));
    Check(pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE));
    Check(pthread_mutex_init(&mMutex, &attributes));
    pthread_mutexattr_destroy(&attributes);
}

Mutex_t::~Mutex_t() {
    pthread_mutex_lock(&mMutex);
    pthread_mutex_unlock(&mMutex);
    pthread_mutex_destroy(&mMutex);
}

bool Mutex_t::Lock() {
    return pthread_mutex_lock(&mMutex) == 0;
}

void Mutex_t::Unlock() {
    pthread_mutex_unlock(&mMutex);
}

SmartMutex_t::SmartMutex_t(Mutex_t& mutex) : mMutex(&mutex) {
    base::Assert(mMutex->Lock());
}

void CriticalSection_t::Enter() {
    if (!mMutex.Lock()) {
        throw Error_t(__FILE__, __LINE__);
    }
}

void CriticalSection_t::Leave() {
    mMutex.Unlock();
}

SmartCriticalSection_t::~SmartCriticalSection_t() {
    try {
        mSection->Leave();
    } catch (...) {  // a destructor cannot say more
    }
}

SmartReadWriteMutex_t::SmartReadWriteMutex_t(ReadWriteMutex_t& mutex, Mode_t mode)
    : mMutex(&mutex), mMode(mode) {
    if (mode == Reading) {
        mMutex->AcquireRead();
    } else {
        mMutex->AcquireWrite();
    }
}

SmartReadWriteMutex_t::~SmartReadWriteMutex_t() {
    try {
        if (mMode == Reading) {
            mMutex->ReleaseRead();
        } else if (mMode == Writing) {
            mMutex->ReleaseWrite();
        }
    } catch (...) {
    }
}

void SmartReadWriteMutex_t::Promote() {
    if (mMode == Reading) {
        mMutex->ReleaseRead();
        mMode = cNotHeld;
        mMutex->AcquireWrite();
        mMode = Writing;
    }
}

}  // namespace win

namespace glo {

win::CriticalSection_t& SingletonCriticalSection() {
    static auto& section = *new win::DummyCriticalSection_t;
    return section;
}

}  // namespace glo
