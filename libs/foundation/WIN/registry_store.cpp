/*
 * Keeps all settings as a tree of nested dictionaries in memory, with a copy in the platform's
 * defaults. A CRegistry holds the store's lock while it walks a path from the root, reads or
 * changes entries there, and reports each change to the store by its full path. When it is
 * destroyed after a change it schedules a save; the timer then writes, and a last write follows at
 * shutdown. RegistryUtils wraps this in one short-lived CRegistry for each operation. The lock is
 * taken again by the thread that holds it, so it has to be recursive.
 */
#include "WIN/registry_store.h"

#include <cstring>
#include <utility>

#include "WIN/debug_server.h"
#include "WIN/files/folders.h"
#include "base/log.h"
#include "base/shutdown.h"
#include "plat/defaults.h"
#include "plat/utf8.h"

namespace win {

namespace {

constexpr char cRootName[] = "RegistryRoot";
constexpr std::chrono::seconds cPatienceAtEnd(10);  // what is not stored then is lost

}  // namespace

MacRegistryStore_t::MacRegistryStore_t()
    : mDefaults(plat::Defaults::Of(plat::ReadableUtf8(MainBundleIdentifier()))) {
    SetHandler(*this);
    const auto stored = mDefaults.Get(cRootName);
    // Anything but a dictionary under this name is ignored, and the tree then starts empty.
    if (stored && stored->As<plat::Value::Dictionary>() != nullptr) {
        mRoot = *stored->As<plat::Value::Dictionary>();
    }
}

// Never throws, since keys call it while they are destroyed. What can't be scheduled is written
// with the next change, or at the end of the program.
void MacRegistryStore_t::Save() {
    try {
        Start(1);
    } catch (const std::exception&) {  // the main loop could not be made
    }
}

// A failure is logged and returned, not thrown. The tree in memory stays as it is, so the program
// goes on with its current values.
bool MacRegistryStore_t::Synchronize(std::chrono::milliseconds patience) {
    const auto error = mDefaults.Store(patience);
    if (error) {
        base::system::Log(
            base::system::LogLevel::Error,
            "The settings could not be stored in " + mDefaults.Path() + ": " + error.message());
    }
    return !error;
}

// Stopped first: a change during the write starts it again.
void MacRegistryStore_t::HandleTimeout() {
    Stop();
    Synchronize();
}

int MacRegistryStore_t::AddNumberedKey(const TXString& parent, int first) {
    plat::Changes::Path place;
    {
        CRegistry key(1);
        key.OpenKeyPath(parent, true);
        place = key.PathInDefaults();
    }
    const int number = mDefaults.AddNumbered(place, first);
    // Makes the new key in the tree as well: parent `Software\Brelko` and number 3 open
    // `Software\Brelko/3`, where both separators count. An empty key is not reported as a change;
    // only values stored in it are.
    CRegistry(1).OpenKeyPath(parent + TXString("/" + std::to_string(number)), true);
    return number;
}

void MacRegistryStore_t::ReloadKey(const TXString& path) {
    mDefaults.Reload();
    CRegistry key(1);
    // Fails when a part of the path is a value, which is then left alone.
    if (!key.OpenKeyPath(path, true)) {
        return;
    }
    // Both are copies that last to the end of the function, so `entry` may point into `root` while
    // the tree is changed.
    const auto [root, names] = std::pair(mDefaults.Get(cRootName), key.PathInDefaults());
    const plat::Value* entry = root ? &*root : nullptr;
    // Skips the first name, which is cRootName itself and has already been looked up.
    for (auto name = names.begin() + 1; name != names.end() && entry != nullptr; ++name) {
        entry = entry->Find(*name);
    }
    const auto* const stored = entry == nullptr ? nullptr : entry->As<plat::Value::Dictionary>();
    // When the defaults have no such key, the key in memory is emptied, so entries that are gone
    // there don't live on here.
    key.Replace(stored == nullptr ? plat::Value::Dictionary() : *stored);
}

void MacRegistryStore_t::HasSet(const plat::Changes::Path& path, const plat::Value& value,
                                bool wasMissing) {
    // Both conditions are needed. A default that replaces an unreadable entry finds something in
    // its place, so it is reported as an ordinary change.
    mDefaults.Change(mWritesDefaults && wasMissing ? plat::Changes::SetDefault(path, value)
                                                   : plat::Changes::Set(path, value));
}

void MacRegistryStore_t::HasRemoved(const plat::Changes::Path& path) {
    mDefaults.Change(plat::Changes::Remove(path));
}

MacRegistryStore_t& MacRegistryStore() {
    static MacRegistryStore_t& store = []() -> MacRegistryStore_t& {
        const DebugServerStart_t starting;
        // Never destroyed, so keys can still reach the store during shutdown. The handler makes
        // the last write, for changes whose timer has not fired yet.
        auto* const created = new MacRegistryStore_t;
        base::system::AtShutdown([created] { created->Synchronize(cPatienceAtEnd); });
        return *created;
    }();
    return store;
}

// Takes the lock before setting the flag, so that no write of another thread is reported as a
// default. The flag is shared and not counted: these objects must not be nested, as the end of the
// inner one would clear it for the outer one.
WritingDefaults_t::WritingDefaults_t() : mLock(MacRegistryStore().Lock()) {
    MacRegistryStore().mWritesDefaults = true;
}

WritingDefaults_t::~WritingDefaults_t() {
    // The lock is a member and is released only after this body, so the flag is cleared while it
    // is still held.
    MacRegistryStore().mWritesDefaults = false;
}

}  // namespace win

namespace {

bool IsKey(const plat::Value& entry) {
    return entry.As<plat::Value::Dictionary>() != nullptr;
}

// Lets callers separate the parts of a path with either kind of slash. Names of single entries
// don't pass through here.
TXString WithSlashes(TXString path) {
    path.Replace("\\", "/");
    return path;
}

TXString FromUtf8(const std::string& text) {
    return TXString(icu::UnicodeString::fromUTF8(text));
}

}  // namespace

// The lock is held for the whole life of the object, which keeps the pointer to the opened key
// valid. Keep such objects short-lived, as other threads wait meanwhile. The root number does not
// choose a tree: OpenKeyPath starts at the same root for each number.
CRegistry::CRegistry(int root) : mLock(win::MacRegistryStore().Lock()), mRoot(root) {}

CRegistry::~CRegistry() {
    // Several changes through one object lead to one call, made while the lock is still held.
    if (mIsModified) {
        win::MacRegistryStore().Save();
    }
}

// May be called again for another path. After a failure no key is open: reads then find nothing,
// and writes and removals return false.
bool CRegistry::OpenKeyPath(const TXString& path, bool create) {
    mKey = nullptr;
    mPath = {win::cRootName};
    return RecursivePathOpener(win::MacRegistryStore().Root(), WithSlashes(path), create);
}

// Takes one name off the path at each step. `Software/Brelko` opens `Software`, then `Brelko` with
// an empty rest, which ends the walk. An empty path opens the key it starts from, and a slash at
// the end makes no difference.
bool CRegistry::RecursivePathOpener(plat::Value::Dictionary& key, const TXString& path,
                                    bool create) {
    if (path.IsEmpty() || path == TXString("/")) {
        mKey = &key;
        return true;
    }
    const int slash = path.Find("/");
    const std::string head = (slash < 0 ? path : path.Left(slash)).GetAsUtf8();
    mPath.push_back(head);
    // Creates only what is missing. A value of that name is not replaced by a key; the walk fails
    // there, and keys made on the way remain.
    if (!key.contains(head) && create) {
        key[head] = plat::Value::Dictionary();
    }
    const auto next = key.find(head);
    auto* subKey = next == key.end() ? nullptr : next->second.As<plat::Value::Dictionary>();
    return subKey != nullptr &&
           RecursivePathOpener(*subKey, slash < 0 ? TXString() : path.Mid(slash + 1), create);
}

// The result points into the tree and is valid only while this object holds the lock and the entry
// is not replaced or removed.
const plat::Value* CRegistry::Find(const TXString& name) const {
    if (mKey == nullptr) {
        return nullptr;
    }
    const auto entry = mKey->find(name.GetAsUtf8());
    return entry == mKey->end() ? nullptr : &entry->second;
}

plat::Changes::Path CRegistry::PathOf(const std::string& name) const {
    plat::Changes::Path path = mPath;
    path.push_back(name);
    return path;
}

bool CRegistry::Read(const TXString& name, TXString& text) const {
    const plat::Value* entry = Find(name);
    const auto* stored = entry == nullptr ? nullptr : entry->As<std::string>();
    if (stored == nullptr) {
        return false;
    }
    text = FromUtf8(*stored);
    return true;
}

bool CRegistry::Read(const TXString& name, int& number) const {
    const plat::Value* entry = Find(name);
    if (entry == nullptr) {
        return false;
    }
    if (const auto* block = entry->As<plat::Value::Data>()) {
        if (block->size() == sizeof number) {
            std::memcpy(&number, block->data(), sizeof number);
            return true;
        }
        return false;
    }
    const bool isNumber = entry->As<std::int64_t>() != nullptr || entry->As<double>() != nullptr ||
                          entry->As<bool>() != nullptr;
    const std::int64_t value = entry->ToInteger();
    if (!isNumber || value != static_cast<int>(value) || entry->ToDouble() != value) {
        return false;
    }
    number = static_cast<int>(value);
    return true;
}

// Returns -1 when there is no entry, 0 when it is no byte block, and otherwise the block's full
// length, copied or not. A block of 8 bytes with a buffer of 4 returns 8 and copies nothing, so
// compare the result with the expected width.
int CRegistry::Read(const TXString& name, void* buffer, int size) const {
    const plat::Value* entry = Find(name);
    if (entry == nullptr) {
        return -1;
    }
    const auto* block = entry->As<plat::Value::Data>();
    if (block == nullptr) {
        return 0;
    }
    const int length = static_cast<int>(block->size());
    if (buffer != nullptr && size >= length && length > 0) {
        std::memcpy(buffer, block->data(), length);
    }
    return length;
}

bool CRegistry::Store(const TXString& name, plat::Value value) {
    if (mKey == nullptr) {
        return false;
    }
    // The flag is true when the name was new. The entry is passed on from the tree, since `value`
    // has been moved from. A key of the same name is replaced with all that lies below it.
    const auto [entry, wasMissing] = mKey->insert_or_assign(name.GetAsUtf8(), std::move(value));
    win::MacRegistryStore().HasSet(PathOf(entry->first), entry->second, wasMissing);
    mIsModified = true;
    return true;
}

bool CRegistry::Write(const TXString& name, const TXString& text) {
    return Store(name, text.GetAsUtf8());
}

// Stored as a byte block, not as a number of the defaults; reading an int understands both.
bool CRegistry::Write(const TXString& name, int number) {
    return Write(name, &number, sizeof number);
}

bool CRegistry::Write(const TXString& name, const void* bytes, int size) {
    const auto* first = static_cast<const std::uint8_t*>(bytes);
    // The size is checked first, so no range is built from a negative one.
    return size >= 0 && Store(name, plat::Value::Data(first, first + size));
}

// Also reports a name that is not in the tree, and returns true for it. A key goes with everything
// below it.
bool CRegistry::Remove(const TXString& name) {
    if (mKey == nullptr) {
        return false;
    }
    mKey->erase(name.GetAsUtf8());
    win::MacRegistryStore().HasRemoved(PathOf(name.GetAsUtf8()));
    mIsModified = true;
    return true;
}

// `a\b\` becomes `a/b`, so `b` is removed from `a`. A name without a slash has no parent here and
// gives false; `/a` removes `a` from the root.
bool CRegistry::RemoveTerminalNodeOfPath(const TXString& path) {
    TXString trimmed = WithSlashes(path);
    trimmed.TrimRight("/");
    const int slash = trimmed.ReverseFind("/");
    return slash >= 0 && OpenKeyPath(trimmed.Left(slash), false) && Remove(trimmed.Mid(slash + 1));
}

int CRegistry::Count(bool keys) const {
    int count = 0;
    if (mKey != nullptr) {
        for (const auto& [name, entry] : *mKey) {
            count += IsKey(entry) == keys ? 1 : 0;
        }
    }
    return count;
}

bool CRegistry::Name(bool keys, int index, TXString& name) const {
    if (mKey == nullptr) {
        return false;
    }
    for (const auto& [entryName, entry] : *mKey) {
        // The index counts down only at entries of the wanted kind, because the kind is tested
        // first. With value a, key b and value c, value 1 is c: a lowers the index to 0 and b is
        // passed over.
        if (IsKey(entry) == keys && index-- == 0) {
            name = FromUtf8(entryName);
            return true;
        }
    }
    return false;
}

namespace RegistryUtils {

namespace {

// Opens the key for one operation.
class PrepRegistry {
public:
    PrepRegistry(int root, const wchar_t* path, bool create) : mRegistry(root) {
        mIsOpen = mRegistry.OpenKeyPath(path, create);
    }
    explicit operator bool() const { return mIsOpen; }
    // May be used even when the key did not open: the CRegistry then answers as if the entry were
    // missing.
    CRegistry* operator->() { return &mRegistry; }

private:
    CRegistry mRegistry;
    bool mIsOpen;
};

}  // namespace

bool PathExists(int root, const wchar_t* path) {
    return static_cast<bool>(PrepRegistry(root, path, false));
}

bool KeyExists(int root, const wchar_t* path, const wchar_t* name) {
    return GetRegistryValue(root, path, name, nullptr, 0) != -1;
}

int GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, void* buffer, int size) {
    // The temporary lives to the end of the statement, so the lock is held until the bytes are
    // copied.
    return PrepRegistry(root, path, false)->Read(name, buffer, size);
}

bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, TXString& text) {
    return PrepRegistry(root, path, false)->Read(name, text);
}

bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, std::string& text) {
    TXString found;
    if (!GetRegistryValue(root, path, name, found)) {
        return false;
    }
    text = found.GetAsChars();
    return true;
}

// Goes through an int, so it takes a block of four bytes or a number, and any value but 0 is true.
bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, bool& value) {
    int number = 0;
    if (!GetRegistryValue(root, path, name, number)) {
        return false;
    }
    value = number != 0;
    return true;
}

bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, int& value) {
    return PrepRegistry(root, path, false)->Read(name, value);
}

bool GetRegistryValue(int root, const wchar_t* path, const wchar_t* name, unsigned int& value) {
    int number = 0;
    if (!GetRegistryValue(root, path, name, number)) {
        return false;
    }
    // Reverses the cast made when writing: 4294967295 is stored as -1 and comes back unchanged.
    value = static_cast<unsigned int>(number);
    return true;
}

void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const TXString& text) {
    // Creates the keys of the path that are missing. If a value stands in the way, nothing is
    // written.
    PrepRegistry(root, path, true)->Write(name, text);
}

void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const std::string& text) {
    SetRegistryValue(root, path, name, TXString(text));
}

void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, unsigned int value) {
    PrepRegistry(root, path, true)->Write(name, static_cast<int>(value));
}

void SetRegistryValue(int root, const wchar_t* path, const wchar_t* name, const void* bytes,
                      int size) {
    PrepRegistry(root, path, true)->Write(name, bytes, size);
}

void RemoveRegistryKeyAndValue(int root, const wchar_t* path, const wchar_t* name) {
    // Opens without creating, so removing from a missing key does not make that key.
    PrepRegistry(root, path, false)->Remove(name);
}

bool RemoveTerminlNodeOfPath(int root, const wchar_t* path) {
    // Needs no opened path, since the method opens the parent itself.
    return CRegistry(root).RemoveTerminalNodeOfPath(path);
}

int ValueCount(int root, const wchar_t* path) {
    // A key that does not exist counts as empty and gives 0.
    return PrepRegistry(root, path, false)->ValueCount();
}

int SubKeyCount(int root, const wchar_t* path) {
    return PrepRegistry(root, path, false)->SubKeyCount();
}

bool ValueName(int root, const wchar_t* path, int index, TXString& name) {
    return PrepRegistry(root, path, false)->ValueName(index, name);
}

bool SubKeyName(int root, const wchar_t* path, int index, TXString& name) {
    return PrepRegistry(root, path, false)->SubKeyName(index, name);
}

}  // namespace RegistryUtils
