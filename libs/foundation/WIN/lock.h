#pragma once

#include <pthread.h>

// Locks. All but the read-write mutex may be taken again by the thread that holds them, and must
// then be given back as often.
namespace win {

class Mutex_t {
public:
    Mutex_t();
    ~Mutex_t();  // waits until no thread holds it
    Mutex_t(const Mutex_t&) = delete;
    Mutex_t& operator=(const Mutex_t&) = delete;

    bool Lock();  // false when the system refuses
    void Unlock();

private:
    pthread_mutex_t mMutex;
};

class SmartMutex_t {
public:
    explicit SmartMutex_t(Mutex_t& mutex);
    ~SmartMutex_t() { mMutex->Unlock(); }
    SmartMutex_t(const SmartMutex_t&) = delete;
    SmartMutex_t& operator=(const SmartMutex_t&) = delete;

private:
    Mutex_t* mMutex;
};

class CriticalSection_t {
public:
    CriticalSection_t() = default;
    virtual ~CriticalSection_t() = default;
    CriticalSection_t(const CriticalSection_t&) = delete;
    CriticalSection_t& operator=(const CriticalSection_t&) = delete;

    virtual void Enter();
    virtual void Leave();

private:
    Mutex_t mMutex;
};

class DummyCriticalSection_t : public CriticalSection_t {
public:
    void Enter() override {}
    void Leave() override {}
};

class SmartCriticalSection_t {
public:
    explicit SmartCriticalSection_t(CriticalSection_t& section) : mSection(&section) {
        mSection->Enter();
    }
    ~SmartCriticalSection_t();
    SmartCriticalSection_t(const SmartCriticalSection_t&) = delete;
    SmartCriticalSection_t& operator=(const SmartCriticalSection_t&) = delete;

private:
    CriticalSection_t* mSection;
};

// Many readers or one writer. While a writer waits, new readers wait too.
class ReadWriteMutex_t {
public:
    ReadWriteMutex_t();
    ~ReadWriteMutex_t();
    ReadWriteMutex_t(const ReadWriteMutex_t&) = delete;
    ReadWriteMutex_t& operator=(const ReadWriteMutex_t&) = delete;

    void AcquireRead();
    void ReleaseRead();
    void AcquireWrite();
    void ReleaseWrite();
    bool TryAcquireRead();
    bool TryAcquireWrite();

private:
    pthread_rwlock_t mMutex;
};

// The constructor takes the lock in the given mode and the destructor releases it. Do not acquire
// the mutex yourself first: it is not recursive.
class SmartReadWriteMutex_t {
public:
    enum Mode_t : int { Reading = 0, Writing = 1 };

    SmartReadWriteMutex_t(ReadWriteMutex_t& mutex, Mode_t mode);
    ~SmartReadWriteMutex_t();
    SmartReadWriteMutex_t(const SmartReadWriteMutex_t&) = delete;
    SmartReadWriteMutex_t& operator=(const SmartReadWriteMutex_t&) = delete;

    // Turns a read lock into a write lock. Not atomic: another writer may run in between, so check
    // again what you have read.
    void Promote();

private:
    static constexpr int cNotHeld = 2;
    ReadWriteMutex_t* mMutex;
    int mMode;
};

}  // namespace win

namespace glo {

// Locks nothing: entering it has no effect. To create a singleton safely, use a function-local
// static, which the language initialises once even when several threads call at the same time.
win::CriticalSection_t& SingletonCriticalSection();

}  // namespace glo
