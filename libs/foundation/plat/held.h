#pragma once

#include <string>
#include <system_error>

namespace plat::fs {

// A file or folder that is held open. So it is known whatever becomes of its path: it may be
// renamed, another one may get its name, or another volume may be mounted over it. Its own volume
// can't be unmounted meanwhile.
class Held {
public:
    explicit Held(const std::string& path);  // follows links, and does not wait at a pipe
    ~Held();
    Held(Held&& other) noexcept;
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;

    std::error_code Error() const { return mError; }  // why it could not be opened

    // Leads to this very file or folder, and to nothing once it is gone. A folder's path can be
    // continued. Where the system has no such paths, it is the one that was given.
    std::string Path() const;
    // Whether the path names what is held. A link to it does not.
    bool IsAt(const std::string& path) const;

    // False when another holder, in this process or another one, has locked it. True also on
    // volumes that know no locks. The lock ends with this object.
    bool Lock() const;

private:
    std::string mGivenPath;
    int mDescriptor;
    std::error_code mError;
};

// Removes a file, unless another holder has locked it: that is `device_or_resource_busy`.
std::error_code RemoveUnlessLocked(const std::string& path);

}  // namespace plat::fs
