#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>

#include "GLO/exception.h"
#include "GLO/optional.h"
#include "GLO/time.h"
#include "GLO/time_span.h"
#include "WIN/registry_store.h"

// Settings as the libraries use them: a key names a place in the store, a typed value is one
// setting there. Each library declares its settings as members of a class of its own, made once on
// one of the well-known keys and reached through a function `Registry()` of its namespace.
namespace win {

// A setting is missing, unreadable, or there are not that many.
class RegException_t : public glo::Exception_t {
public:
    RegException_t(const char* sourceFile, unsigned short line, const std::wstring& name)
        : Exception_t(sourceFile, line, L"Reg name: '" + name + L"'; ") {}
};

// What is stored is of another kind or width than the setting.
class RegError_t : public RegException_t {
public:
    RegError_t(const char* sourceFile, unsigned short line, const std::wstring& name,
               unsigned int /*size*/)
        : RegException_t(sourceFile, line, name) {}
};

// Constructing a key does not access the store.
class RegKey_t {
public:
    RegKey_t(int root, const std::wstring& path) : mRoot(root), mPath(path) {}
    RegKey_t(const RegKey_t& parent, const std::wstring& name);  // the parent itself without a name
    RegKey_t(const RegKey_t& parent, unsigned int index);

    int Root() const { return mRoot; }
    const std::wstring& Path() const { return mPath; }

    bool ValueExists(const std::wstring& name) const;  // true for a key of that name too
    bool SubKeyExists(const std::wstring& name) const;
    int ValueCount() const;
    int SubKeyCount() const;
    std::wstring ValueName(unsigned int index) const;
    std::wstring SubKeyName(unsigned int index) const;

    // Copies the stored bytes when they fit; throws RegError_t for an entry that is no byte block.
    void GetBinaryValue(const std::wstring& name, void* buffer, unsigned int size) const;
    void SetBinaryValue(const std::wstring& name, const void* bytes, unsigned int size);
    // Makes a sub key with a number for its name, and gives that: the first, from the given one on,
    // that names nothing here, also among what other running programs have stored.
    int AddNumberedSubKey(int first);
    // Takes what other running programs have stored below this key since this one started.
    void Reload();
    void Delete(const std::wstring& name);
    void DeleteSubKey(const std::wstring& name);
    void DeleteSubKey(unsigned int index);

private:
    int mRoot;
    std::wstring mPath;
};

const RegKey_t& CurrentUserKey();
const RegKey_t& LocalMachineKey();
const RegKey_t& BrelkoCurrentUserKey();   // Software\Brelko, outside of CurrentUserKey
const RegKey_t& BrelkoLocalMachineKey();  // Software\Brelko below LocalMachineKey
const RegKey_t& SettingsKey();
const RegKey_t& DataKey();
const RegKey_t& SharedSettingsKey();
const RegKey_t& CommonCurrentUserKey();

bool BrelkoCurrentUserKeyExists();
bool BrelkoLocalMachineKeyExists();
bool AppLocalMachineKeyExists();

// What an administrator has set for everybody: a file with a line `Name = value` for each value of
// BrelkoLocalMachineKey, numbers in decimal, comments behind "#". A value in the user's own store
// takes precedence. The program never writes this file.
std::wstring MachineSettingsPath();
// A value of the machine's settings file as a text. The default is never stored, or it would hide
// the file's value.
std::wstring MachineSetting(const std::wstring& name, const std::wstring& otherwise = {});

// How each type lies in the store: byte blocks of a fixed width, least significant byte first, and
// texts. A block of another width, or one that is no value of the type, is unreadable.
namespace stored {

template <typename Type>
struct Form_t {
    using Block_t = std::conditional_t<std::is_enum_v<Type>, int, Type>;
    static Block_t ToBlock(const Type& value) { return static_cast<Block_t>(value); }
    static bool FromBlock(Block_t block, Type& value) {
        value = static_cast<Type>(block);
        return true;
    }
};

template <>
struct Form_t<bool> {
    using Block_t = std::uint8_t;
    static Block_t ToBlock(bool value) { return value ? 1 : 0; }
    static bool FromBlock(Block_t block, bool& value) {
        value = block == 1;
        return block <= 1;
    }
};

template <>
struct Form_t<glo::Time_t> {
    using Block_t = std::int64_t;
    static Block_t ToBlock(const glo::Time_t& value) { return value.Seconds(); }
    static bool FromBlock(Block_t block, glo::Time_t& value) {
        value = glo::Time_t(block);
        return true;
    }
};

template <>
struct Form_t<glo::TimeSpan_t> {
    using Block_t = double;
    static Block_t ToBlock(const glo::TimeSpan_t& value) { return value.Seconds(); }
    static bool FromBlock(Block_t block, glo::TimeSpan_t& value) {
        value = glo::TimeSpan_t(block);
        return true;
    }
};

template <typename Type>
bool Read(const RegKey_t& key, const std::wstring& name, Type& value) {
    using Block_t = typename Form_t<Type>::Block_t;
    Block_t block{};
    key.GetBinaryValue(name, &block, sizeof block);
    return RegistryUtils::GetRegistryValue(key.Root(), key.Path().c_str(), name.c_str(), nullptr,
                                           0) == sizeof block &&
           Form_t<Type>::FromBlock(block, value);
}
bool Read(const RegKey_t& key, const std::wstring& name, unsigned int& value);
bool Read(const RegKey_t& key, const std::wstring& name, std::wstring& value);

template <typename Type>
void Write(RegKey_t& key, const std::wstring& name, const Type& value) {
    const auto block = Form_t<Type>::ToBlock(value);
    key.SetBinaryValue(name, &block, sizeof block);
}
void Write(RegKey_t& key, const std::wstring& name, const std::wstring& value);

// The setting as an administrator wrote it, if any.
std::optional<std::wstring> MachineText(const RegKey_t& key, const std::wstring& name);
std::optional<std::int64_t> NumberFromText(const std::wstring& text);

template <typename Type>
bool FromText(const std::wstring& text, Type& value) {
    using Block_t = typename Form_t<Type>::Block_t;
    if constexpr (std::is_integral_v<Block_t>) {
        const auto number = NumberFromText(text);
        return number && std::in_range<Block_t>(*number) &&
               Form_t<Type>::FromBlock(static_cast<Block_t>(*number), value);
    } else {
        return false;
    }
}
inline bool FromText(const std::wstring& text, std::wstring& value) {
    value = text;
    return true;
}

}  // namespace stored

// A setting that is only read: once, when the object is made, and again by `Refresh`.
template <typename Type>
class ConstRegValue_t {
public:
    ConstRegValue_t(const RegKey_t& key, const std::wstring& name) : mKey(key), mName(name) {
        try {
            Refresh();
        } catch (const RegException_t&) {  // unreadable counts as missing
        }
    }
    virtual ~ConstRegValue_t() = default;

    // Reads the value again. If it is no longer in the store, the old value is kept.
    void Refresh() const {
        const bool isStored = mKey.ValueExists(mName);
        const auto text = isStored ? std::nullopt : stored::MachineText(mKey, mName);
        if (!isStored && !text) {
            return;
        }
        Type value{};
        if (isStored ? !stored::Read(mKey, mName, value) : !stored::FromText(*text, value)) {
            throw RegError_t(__FILE__, __LINE__, mName, sizeof value);
        }
        mValue.SetValue(value);
    }

    bool HasValue() const { return mValue.IsKnown(); }
    // Throws RegException_t when there is none.
    const Type& Get() const {
        if (!HasValue()) {
            throw RegException_t(__FILE__, __LINE__, L"\\" + mName);
        }
        return mValue.GetValue();
    }
    const std::wstring& Name() const { return mName; }

protected:
    RegKey_t mKey;
    std::wstring mName;
    mutable glo::Optional_t<Type> mValue;
};

enum class Unreadable_t { Throws, CountsAsMissing };

// A setting that is written too. With a default it always has a value: a missing or unreadable one
// is replaced in the store. Without one, an unreadable value throws RegException_t unless told
// otherwise.
template <typename Type>
class RegValue_t : public ConstRegValue_t<Type> {
public:
    RegValue_t(const RegKey_t& key, const std::wstring& name,
               const glo::Optional_t<Type>& otherwise = {},
               Unreadable_t unreadable = Unreadable_t::Throws)
        : ConstRegValue_t<Type>(key, name), mDefault(otherwise) {
        try {
            this->Refresh();
        } catch (const RegException_t&) {
            if (!mDefault.IsKnown() && unreadable == Unreadable_t::Throws) {
                throw;
            }
            this->mValue.MakeUnknown();
        }
        if (!this->HasValue() && mDefault.IsKnown()) {
            const WritingDefaults_t writing;
            SetToDefault();
        }
    }

    void Set(const Type& value) {
        this->mValue.SetValue(value);
        Flush();
    }
    void Flush() {
        if (this->HasValue()) {
            stored::Write(this->mKey, this->mName, this->Get());
        }
    }
    // Without a default the setting is removed.
    void SetToDefault() {
        this->mValue = mDefault;
        if (mDefault.IsKnown()) {
            Flush();
        } else {
            this->mKey.Delete(this->mName);
        }
    }

private:
    glo::Optional_t<Type> mDefault;
};

// The settings of this layer.
class Registry_t {
public:
    explicit Registry_t(const RegKey_t& key);

    RegValue_t<bool> mUseLocalTime;
    RegValue_t<glo::TimeSpan_t> mUserUtcOffset;
    RegValue_t<std::wstring> mUserTimeZoneId;
    RegValue_t<bool> mShowDebug;
    RegValue_t<bool> mShowUsbDebug;
};

Registry_t& Registry();

}  // namespace win
