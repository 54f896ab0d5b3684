#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <system_error>

#include "plat/value.h"

namespace plat {

// The settings of one application: named values in one XML property list.
//
// The file is read once, when the object is made. A change is stored at once: the file is read
// again under a lock that other processes honour too, only the changed entries are replaced, and
// the whole is written beside and renamed. So entries of others survive, and a reader never sees
// half a file. The file belongs to the user alone (mode 0600).
//
// May be used from any thread.
class Defaults {
public:
    // The one object for an application's identifier. Its file is the identifier and ".plist" in
    // the user's configuration folder.
    static Defaults& Of(const std::string& identifier);
    static Defaults& Standard();  // of `Bundle::Main().Identifier()`

    explicit Defaults(std::string path);

    const std::string& Path() const { return mPath; }

    std::optional<Value> Get(const std::string& name) const;

    // Sets or, given nothing, removes an entry. An error leaves the old file; the new value is seen
    // by this process all the same.
    std::error_code Set(const std::string& name, std::optional<Value> value);

private:
    std::string mPath;
    mutable std::mutex mMutex;
    Value::Dictionary mEntries;
};

}  // namespace plat
