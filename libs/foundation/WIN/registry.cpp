/*
 * Connects keys and typed settings to the store. A key is only a root number and a path, and its
 * calls pass the path on to the store, which opens it anew each time. The well-known keys are made
 * on first use, one from another, and are never destroyed, so code that runs late in the program
 * can still use them. The functions in `stored` turn entries into values. The administrator's file
 * is read once and answers only for values directly in BrelkoLocalMachineKey.
 */
#include "WIN/registry.h"

#include <charconv>
#include <map>
#include <sstream>

#include "GLO/text.h"
#include "WIN/debug_server.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace win {

namespace {

std::wstring Child(const std::wstring& path, const std::wstring& name) {
    return path + L"\\" + name;
}

using MachineSettings_t = std::map<std::wstring, std::wstring>;

// Splits each line at its first equals sign, so `Name = a=b` gives the value `a=b`. Lines without
// an equals sign, and those whose name starts with #, are skipped. When a name occurs twice, the
// later line wins.
MachineSettings_t ReadMachineSettings() {
    std::string content;
    plat::fs::ReadFile(base::file::SystemPath(MachineSettingsPath()), content);
    std::wistringstream lines(plat::ReadableWide(content));
    MachineSettings_t settings;
    for (std::wstring line; std::getline(lines, line);) {
        const std::size_t equals = line.find(L'=');
        const std::wstring name = glo::TrimWhiteSpace(line.substr(0, equals));
        if (equals != line.npos && !name.starts_with(L'#')) {
            settings[name] = glo::TrimWhiteSpace(line.substr(equals + 1));
        }
    }
    return settings;
}

// Read on first use and kept for the whole run, so a change to the file takes effect at the next
// start.
const MachineSettings_t& MachineSettings() {
    static const auto& settings = *new MachineSettings_t(ReadMachineSettings());
    return settings;
}

// A byte that is no truth value is removed. What is of another kind is left: somebody put it there.
void RemoveImpossible(const RegKey_t& key, RegValue_t<bool>& value) {
    // Without a buffer the call only tells the width: -1 for a missing entry, 0 for one that is no
    // byte block. A single byte 7 gives 1 while the setting has no value, so it is removed; a
    // block of four bytes stays.
    const int size = RegistryUtils::GetRegistryValue(key.Root(), key.Path().c_str(),
                                                     value.Name().c_str(), nullptr, 0);
    if (size == 1 && !value.HasValue()) {
        value.SetToDefault();
    }
}

}  // namespace

RegKey_t::RegKey_t(const RegKey_t& parent, const std::wstring& name)
    : mRoot(parent.mRoot), mPath(name.empty() ? parent.mPath : Child(parent.mPath, name)) {}

// The index is turned into a name at once, so the key keeps its place when sub keys are added or
// deleted later. An index out of range throws RegException_t.
RegKey_t::RegKey_t(const RegKey_t& parent, unsigned int index)
    : mRoot(parent.mRoot), mPath(Child(parent.mPath, parent.SubKeyName(index))) {}

bool RegKey_t::ValueExists(const std::wstring& name) const {
    return RegistryUtils::KeyExists(mRoot, mPath.c_str(), name.c_str());
}

// False for a value of that name, since only a key can be opened as a path.
bool RegKey_t::SubKeyExists(const std::wstring& name) const {
    return RegistryUtils::PathExists(mRoot, Child(mPath, name).c_str());
}

int RegKey_t::ValueCount() const {
    return RegistryUtils::ValueCount(mRoot, mPath.c_str());
}

int RegKey_t::SubKeyCount() const {
    return RegistryUtils::SubKeyCount(mRoot, mPath.c_str());
}

std::wstring RegKey_t::ValueName(unsigned int index) const {
    TXString name;
    if (!RegistryUtils::ValueName(mRoot, mPath.c_str(), static_cast<int>(index), name)) {
        throw RegException_t(__FILE__, __LINE__, mPath);
    }
    return name.GetAsWide();
}

std::wstring RegKey_t::SubKeyName(unsigned int index) const {
    TXString name;
    if (!RegistryUtils::SubKeyName(mRoot, mPath.c_str(), static_cast<int>(index), name)) {
        throw RegException_t(__FILE__, __LINE__, mPath);
    }
    return name.GetAsWide();
}

void RegKey_t::GetBinaryValue(const std::wstring& name, void* buffer, unsigned int size) const {
    const int found = RegistryUtils::GetRegistryValue(mRoot, mPath.c_str(), name.c_str(), buffer,
                                                      static_cast<int>(size));
    // Zero stands for an entry that is no byte block, and for an empty block. A missing entry (-1)
    // or a block larger than the buffer does not throw and leaves the buffer as it was, which is
    // why `stored::Read` compares the width itself.
    if (found == 0) {
        throw RegError_t(__FILE__, __LINE__, name, size);
    }
}

void RegKey_t::SetBinaryValue(const std::wstring& name, const void* bytes, unsigned int size) {
    RegistryUtils::SetRegistryValue(mRoot, mPath.c_str(), name.c_str(), bytes,
                                    static_cast<int>(size));
}

int RegKey_t::AddNumberedSubKey(int first) {
    return MacRegistryStore().AddNumberedKey(TXString(mPath), first);
}

void RegKey_t::Reload() {
    MacRegistryStore().ReloadKey(TXString(mPath));
}

void RegKey_t::Delete(const std::wstring& name) {
    RegistryUtils::RemoveRegistryKeyAndValue(mRoot, mPath.c_str(), name.c_str());
}

void RegKey_t::DeleteSubKey(const std::wstring& name) {
    RegistryUtils::RemoveTerminlNodeOfPath(mRoot, Child(mPath, name).c_str());
}

// Deleting moves the later sub keys down by one, so a loop that deletes by index has to run from
// the last to the first.
void RegKey_t::DeleteSubKey(unsigned int index) {
    DeleteSubKey(SubKeyName(index));
}

const RegKey_t& CurrentUserKey() {
    static const auto& key = *new RegKey_t(1, L"HKEY_CURRENT_USER");
    return key;
}

const RegKey_t& LocalMachineKey() {
    static const auto& key = *new RegKey_t(2, L"HKEY_LOCAL_MACHINE");
    return key;
}

// Takes only the root number of CurrentUserKey and not its path. With the key as parent, the path
// would begin with HKEY_CURRENT_USER and lead to another place in the store.
const RegKey_t& BrelkoCurrentUserKey() {
    static const auto& key = *new RegKey_t(CurrentUserKey().Root(), L"Software\\Brelko");
    return key;
}

const RegKey_t& BrelkoLocalMachineKey() {
    static const auto& key = *new RegKey_t(LocalMachineKey(), L"Software\\Brelko");
    return key;
}

const RegKey_t& SettingsKey() {
    static const auto& key = *new RegKey_t(BrelkoCurrentUserKey(), L"Settings");
    return key;
}

const RegKey_t& DataKey() {
    static const auto& key = *new RegKey_t(BrelkoCurrentUserKey(), L"Data");
    return key;
}

const RegKey_t& SharedSettingsKey() {
    static const auto& key = *new RegKey_t(BrelkoCurrentUserKey(), L"SharedSettings");
    return key;
}

const RegKey_t& CommonCurrentUserKey() {
    static const auto& key = *new RegKey_t(BrelkoCurrentUserKey(), L"Common");
    return key;
}

bool BrelkoCurrentUserKeyExists() {
    return RegistryUtils::PathExists(1, BrelkoCurrentUserKey().Path().c_str());
}

bool BrelkoLocalMachineKeyExists() {
    return !MachineSettings().empty() ||
           RegistryUtils::PathExists(2, BrelkoLocalMachineKey().Path().c_str());
}

// Looks in the store alone, since the settings file can't describe sub keys.
bool AppLocalMachineKeyExists() {
    return BrelkoLocalMachineKey().SubKeyExists(base::system::AppMetaData().internalName);
}

std::wstring MachineSettingsPath() {
    return plat::ReadableWide(plat::fs::MachineFile("brelko.conf"));
}

// The user's store is asked first, then the file, then `otherwise`. Nothing is written, as a
// ConstRegValue_t has no default to store.
std::wstring MachineSetting(const std::wstring& name, const std::wstring& otherwise) {
    const ConstRegValue_t<std::wstring> setting(BrelkoLocalMachineKey(), name);
    return setting.HasValue() ? setting.Get() : otherwise;
}

namespace stored {

// Preferred to the template for this type, so a plain number in the store is accepted as well as a
// block of four bytes.
bool Read(const RegKey_t& key, const std::wstring& name, unsigned int& value) {
    return RegistryUtils::GetRegistryValue(key.Root(), key.Path().c_str(), name.c_str(), value);
}

// Succeeds even for an entry of another kind, which reads as an empty text, so a text setting
// never counts as unreadable.
bool Read(const RegKey_t& key, const std::wstring& name, std::wstring& value) {
    TXString text;  // stays empty for what is no text
    RegistryUtils::GetRegistryValue(key.Root(), key.Path().c_str(), name.c_str(), text);
    value = text.GetAsWide();
    return true;
}

void Write(RegKey_t& key, const std::wstring& name, const std::wstring& value) {
    RegistryUtils::SetRegistryValue(key.Root(), key.Path().c_str(), name.c_str(), TXString(value));
}

std::optional<std::wstring> MachineText(const RegKey_t& key, const std::wstring& name) {
    const auto setting = MachineSettings().find(name);
    const bool answers =
        key.Path() == BrelkoLocalMachineKey().Path() && setting != MachineSettings().end();
    return answers ? std::optional(setting->second) : std::nullopt;
}

// The whole text must be one decimal number that fits 64 bits. `-12` is read; `12ab` stops at the
// `a` and gives nothing, as do an empty text, `+5` and a number that is too large.
std::optional<std::int64_t> NumberFromText(const std::wstring& text) {
    const std::string digits = plat::ReadableUtf8(text);
    const char* const end = digits.data() + digits.size();
    std::int64_t number = 0;
    const auto read = std::from_chars(digits.data(), end, number);
    return read.ec == std::errc() && read.ptr == end ? std::optional(number) : std::nullopt;
}

}  // namespace stored

Registry_t::Registry_t(const RegKey_t& key)
    : mUseLocalTime(key, L"UseLocalTime", true),
      mUserUtcOffset(key, L"UserUtcOffset", glo::TimeSpan_t(0)),
      mUserTimeZoneId(key, L"UserTimeZoneId"),
      // These must never keep the debug log, and with it every exception, from being made.
      mShowDebug(key, L"ShowDebug", {}, Unreadable_t::CountsAsMissing),
      mShowUsbDebug(key, L"ShowUsbDebug", {}, Unreadable_t::CountsAsMissing) {
    // Has to follow the reading of the members, because it takes a setting without a value as the
    // sign of an impossible byte.
    RemoveImpossible(key, mShowDebug);
    RemoveImpossible(key, mShowUsbDebug);
}

Registry_t& Registry() {
    static Registry_t& registry = []() -> Registry_t& {
        const DebugServerStart_t starting;
        return *new Registry_t(SettingsKey());
    }();
    return registry;
}

}  // namespace win
