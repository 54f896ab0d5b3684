#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <system_error>

#include "plat/changes.h"
#include "plat/value.h"

namespace plat {

// The settings of one application: named values in one XML property list.
//
// The file is read when the object is made, and by `Reload`. A change is stored at once: the file
// is read again under a lock that other processes honour too, only what was changed is changed
// there, and the whole is written beside and renamed. So what others have stored survives, and a
// reader never sees half a file. The file belongs to the user alone (mode 0600).
//
// What can't be stored, also because another process holds the lock for more than a second, is
// stored with the next change. This process sees it all the same. At its end no other change comes:
// so give the last `Store` more time.
//
// May be used from any thread.
class Defaults {
public:
    // The one object for an application's identifier. Its file is the identifier and ".plist" in
    // the user's configuration folder.
    static Defaults& Of(const std::string& identifier);
    static Defaults& Standard();  // of `Bundle::Main().Identifier()`

    // Throws std::system_error when the system lacks memory or descriptors to read the file.
    explicit Defaults(std::string path);

    const std::string& Path() const { return mPath; }

    std::optional<Value> Get(const std::string& name) const;

    // Sets or, given nothing, removes an entry. An error leaves the old file.
    std::error_code Set(const std::string& name, std::optional<Value> value);

    // Changes entries, or what is inside them, without writing the file: Store() does that, once
    // for many changes.
    void Change(const Changes& changes);
    // Writes the changes that are not stored yet.
    std::error_code Store(std::chrono::milliseconds patience = std::chrono::seconds(1));

    // Stores an empty dictionary with a number for its name in the one at that place, and gives the
    // number: the first, from the given one on, that nobody has stored anything under.
    int AddNumbered(const Changes::Path& place, int first);

    // Takes what others have stored since. Without a sound file all stays as it is.
    void Reload();

private:
    using Step = std::function<void(Value::Dictionary&)>;
    std::error_code StoreWith(const Step& lastStep, std::chrono::milliseconds patience);
    std::error_code Write(const Changes& changes, const Step& lastStep,
                          std::chrono::milliseconds patience, Value::Dictionary& entries) const;

    std::string mPath;
    std::mutex mWriting;         // taken before the other one
    mutable std::mutex mMutex;   // for what follows; never held while the disk works
    Value::Dictionary mEntries;  // with the changes that are not stored yet
    Changes mUnstored;
};

}  // namespace plat
