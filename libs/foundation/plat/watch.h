#pragma once

#include <memory>
#include <string>
#include <system_error>
#include <vector>

namespace plat::fs {

// What happened to an entry of a watched folder, or to the folder itself.
struct Change {
    enum class Kind { Modified, Created, Removed, Moved };  // moved: away from the path, or to it
    Kind kind;
    std::string path;
};

// Sees what happens to the entries of folders; not to those of the folders in them.
class Watcher {
public:
    enum class Whose {
        Everybodys,
        OfOthers  // not what this process does; not every file system can tell
    };
    static std::unique_ptr<Watcher> Make(Whose whose);

    virtual ~Watcher() = default;
    // Adding a folder again changes nothing.
    virtual std::error_code Add(const std::string& folder) = 0;
    virtual int Descriptor() const = 0;  // readable when there are changes
    virtual std::vector<Change> Take() = 0;
};

// Follows a file or folder when it is renamed or moved.
class Trace {
public:
    explicit Trace(const std::string& path);
    ~Trace();
    Trace(Trace&& other) noexcept;
    Trace& operator=(Trace&& other) noexcept;

    std::string Path() const;  // "" when it is gone, or was never there

private:
    int mDescriptor;
};

}  // namespace plat::fs
