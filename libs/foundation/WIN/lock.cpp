/*
 * Wraps pthread mutexes and read-write locks in classes, with scoped holders that release them on
 * destruction. Most failures become Error_t; Mutex_t::Lock returns false instead, and
 * CriticalSection_t::Enter turns that into an exception.
 */
#include "WIN/lock.h"

#include "WIN/error.h"

namespace win {

namespace {

// The pthread functions return their error number instead of setting errno, so it is handed on to
// the exception.
void Check(int error) {
    if (error != 0) {
        throw Error_t(__FILE__, __LINE__, error);
    }
}

}  // namespace

Mutex_t::Mutex_t() {
    pthread_mutexattr_t attributes;
    Check(pthread_mutexattr_init(&attributes));
    // The thread that holds the mutex may lock it again and must unlock it as many times.
    Check(pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE));
    Check(pthread_mutex_init(&mMutex, &attributes));
    pthread_mutexattr_destroy(&attributes);
}

Mutex_t::~Mutex_t() {
    // Waits until another thread that still holds the mutex has let go, since destroying a locked
    // one is undefined.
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

ReadWriteMutex_t::ReadWriteMutex_t() {
    pthread_rwlockattr_t attributes;
    Check(pthread_rwlockattr_init(&attributes));
    // A waiting writer holds back new readers. A thread that already reads must therefore not
    // acquire reading again, or both could wait forever.
    Check(pthread_rwlockattr_setkind_np(&attributes, PTHREAD_RWLOCK_PREFER_WRITER_NONRECURSIVE_NP));
    Check(pthread_rwlock_init(&mMutex, &attributes));
    pthread_rwlockattr_destroy(&attributes);
}

ReadWriteMutex_t::~ReadWriteMutex_t() {
    pthread_rwlock_destroy(&mMutex);
}

void ReadWriteMutex_t::AcquireRead() {
    Check(pthread_rwlock_rdlock(&mMutex));
}

void ReadWriteMutex_t::ReleaseRead() {
    Check(pthread_rwlock_unlock(&mMutex));
}

void ReadWriteMutex_t::AcquireWrite() {
    Check(pthread_rwlock_wrlock(&mMutex));
}

void ReadWriteMutex_t::ReleaseWrite() {
    Check(pthread_rwlock_unlock(&mMutex));
}

bool ReadWriteMutex_t::TryAcquireRead() {
    // False covers any error as well as a lock that is taken.
    return pthread_rwlock_tryrdlock(&mMutex) == 0;
}

bool ReadWriteMutex_t::TryAcquireWrite() {
    return pthread_rwlock_trywrlock(&mMutex) == 0;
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

// Not atomic: the read lock has to go first, since waiting for writing while holding it would
// block forever. Another writer may come in between, so what was read before must be read again. A
// holder that already writes is left alone.
void SmartReadWriteMutex_t::Promote() {
    if (mMode == Reading) {
        mMutex->ReleaseRead();
        // If AcquireWrite throws, the destructor finds this mode and releases nothing.
        mMode = cNotHeld;
        mMutex->AcquireWrite();
        mMode = Writing;
    }
}

}  // namespace win

namespace glo {

win::CriticalSection_t& SingletonCriticalSection() {
    // Made at the first call and never deleted, so it is still there for singletons used while the
    // process ends.
    static auto& section = *new win::DummyCriticalSection_t;
    return section;
}

}  // namespace glo
