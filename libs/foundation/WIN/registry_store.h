#pragma once

#include <chrono>

#include "WIN/lock.h"
#include "WIN/timer.h"
#include "WIN/tx_string.h"
#include "plat/changes.h"

namespace plat {
class Defaults;
}

// The settings of all libraries: one tree of keys (dictionaries) and values (texts and byte
// blocks), held in memory and loaded once from the program's defaults. Each change is written back
// there shortly after, and only the changes: what another running program stores stays, though it
// is seen only after the next start, or once its key is reloaded.
//
// Paths of keys join names by "\" or "/". The numbers of the two roots, 1 for the current user and
// 2 for the local machine, address the same tree. Names are told apart by case.
namespace win {

class MacRegistryStore_t : public CallbackTimer_t, public TimerEventIntf_t {
public:
    MacRegistryStore_t();

    // Schedules a write on the main loop. Several calls before then cause one write.
    void Save();
    // Writes what was changed and is not written yet. A failure is reported to the log, and gives
    // false; the next write tries again. Waits that long for another program that writes.
    bool Synchronize(std::chrono::milliseconds patience = std::chrono::seconds(1));
    void HandleTimeout() override;

    // Makes a key with a number for its name, and gives that: the first, from the given one on,
    // that names nothing in the parent key, neither here nor in what other programs have stored.
    int AddNumberedKey(const TXString& parent, int first);

    // Reads a key again, with all below it.
    void ReloadKey(const TXString& path);

    // Whoever uses the tree holds the lock, and tells of each change.
    CriticalSection_t& Lock() const { return mLock; }
    plat::Value::Dictionary& Root() { return mRoot; }
    void HasSet(const plat::Changes::Path& path, const plat::Value& value, bool wasMissing);
    void HasRemoved(const plat::Changes::Path& path);

private:
    friend class WritingDefaults_t;

    plat::Defaults& mDefaults;  // those that MainBundleIdentifier() named at the start
    mutable CriticalSection_t mLock;
    plat::Value::Dictionary mRoot;
    bool mWritesDefaults = false;
};

MacRegistryStore_t& MacRegistryStore();

// While it lives, what this thread writes to missing entries are defaults: they give way to what
// another program may have stored there since this one started. Holds the store's lock.
class WritingDefaults_t {
public:
    WritingDefaults_t();
    ~WritingDefaults_t();
    WritingDefaults_t(const WritingDefaults_t&) = delete;
    WritingDefaults_t& operator=(const WritingDefaults_t&) = delete;

private:
    SmartCriticalSection_t mLock;
};

}  // namespace win

// Reads and writes the entries of one key at a time. It holds the store's lock, so keep it only for
// one operation or a few.
class CRegistry {
public:
    explicit CRegistry(int root);
    ~CRegistry();
    CRegistry(const CRegistry&) = delete;
    CRegistry& operator=(const CRegistry&) = delete;

    // False, with no key open, when the path does not exist or leads through a value.
    bool OpenKeyPath(const TXString& path, bool create);
    void CloseKeyPath() { mKey = nullptr; }
    const plat::Changes::Path& PathInDefaults() const { return mPath; }

    bool Read(const TXString& name, TXString& text) const;
    bool Read(const TXString& name, int& number) const;
    // Gives the stored length, -1 when there is no such entry and 0 when it is no byte block. The
    // bytes are copied only when they fit.
    int Read(const TXString& name, void* buffer, int size) const;

    bool Write(const TXString& name, const TXString& text);
    bool Write(const TXString& name, int number);
    bool Write(const TXString& name, const void* bytes, int size);

    bool Remove(const TXString& name);  // a value, or a key with all that it holds
    bool RemoveTerminalNodeOfPath(const TXString& path);
    // All that the open key holds, as it is stored already.
    void Replace(plat::Value::Dictionary entries) { *mKey = std::move(entries); }

    int ValueCount() const { return Count(false); }
    int SubKeyCount() const { return Count(true); }
    bool ValueName(int index, TXString& name) const { return Name(false, index, name); }
    bool SubKeyName(int index, TXString& name) const { return Name(true, index, name); }

private:
    bool RecursivePathOpener(plat::Value::Dictionary& key, const TXString& path, bool create);
    plat::Changes::Path PathOf(const std::string& name) const;
    const plat::Value* Find(const TXString& name) const;
    bool Store(const TXString& name, plat::Value value);
    int Count(bool keys) const;
    bool Name(bool keys, int index, TXString& name) const;

    win::SmartCriticalSection_t mLock;
    int mRoot;
    plat::Value::Dictionary* mKey = nullptr;
    plat::Changes::Path mPath;  // of that key
    bool mIsModified = false;
};

// One call for one operation: opens the key, does its work, and asks for a save when it changed
// anything. Reading leaves its target alone when there is nothing of that kind.
namespace RegistryUtils {

bool PathExists(int root, const wchar_t* path);
bool KeyExists(int root, const wchar_t* path, const wchar_t* name);

int GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, void* buffer, int size);
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, TXString& text);
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, std::string& text);
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, bool& value);
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, int& value);
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, unsigned int& value);

void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const TXString& text);
void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const std::string& text);
void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, unsigned int value);
void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const void* bytes,
                      int size);

void RemoveRegistryKeyAndValue(int root, const wchar_t* path, const wchar_t* name);
bool RemoveTerminlNodeOfPath(int root, const wchar_t* path);

int ValueCount(int root, const wchar_t* path);
int SubKeyCount(int root, const wchar_t* path);
bool ValueName(int root, const wchar_t* path, int index, TXString& name);
bool SubKeyName(int root, const wchar_t* path, int index, TXString& name);

}  // namespace RegistryUtils
