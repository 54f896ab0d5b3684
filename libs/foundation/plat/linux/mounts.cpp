/*
 * Finds the volume that a path lies on and gives it a name and an id. The kernel's mount table is
 * read anew at each call and its lines become Mount values. The path picks one of them by the
 * longest folder, and its device is then looked up among the links below /dev/disk.
 */
#include "plat/linux/mounts.h"

#include <stdlib.h>

#include <filesystem>
#include <sstream>

#include "plat/fs.h"

namespace plat {

namespace {

// Turns what stands behind a mark, digits of that base, into the character that it stands for.
std::string Unescaped(const std::string& text, const std::string& mark, int digits, int base) {
    std::string result = text;
    // The search goes on behind the new character, so a backslash that was itself written as
    // "\134" does not start another code. With three octal digits, "My\040Stick" becomes "My
    // Stick", as 040 is 32, a space.
    for (auto at = result.find(mark); at != result.npos; at = result.find(mark, at + 1)) {
        const std::string code = result.substr(at + mark.size(), digits);
        result.replace(at, mark.size() + digits, 1,
                       static_cast<char>(strtol(code.c_str(), nullptr, base)));
    }
    return result;
}

std::string FromMountInfo(const std::string& word) {
    return Unescaped(word, "\\", 3, 8);
}

std::string Canonical(const std::string& path) {
    std::error_code error;
    // The weak form also takes a path whose last parts do not exist yet.
    const auto canonical = std::filesystem::weakly_canonical(path, error);
    return error ? path : canonical.string();
}

bool LiesIn(const std::string& path, const std::string& folder) {
    // The added slash keeps "/media/ab" from counting as lying in "/media/a".
    return folder == "/" || path == folder || path.starts_with(folder + "/");
}

// The system has links to each device, named after the label of its volume and after its id.
std::string LinkTo(const std::string& device, const std::string& folder) {
    std::vector<std::string> names;
    fs::List(folder, names);
    for (const std::string& name : names) {
        // Both sides are resolved, since the device may be given as a link too.
        if (Canonical(folder + "/" + name) == Canonical(device)) {
            return Unescaped(name, "\\x", 2, 16);
        }
    }
    return {};
}

Mount HolderOf(const std::string& path) {
    const std::string canonical = Canonical(path);
    Mount holder;
    for (const Mount& mount : Mounts()) {
        // The longest folder wins: for "/home/a", "/home" beats "/". With equal lengths the later
        // mount wins, as it covers the earlier one. If nothing fits, the Mount stays empty.
        if (LiesIn(canonical, mount.folder) && mount.folder.size() >= holder.folder.size()) {
            holder = mount;
        }
    }
    return holder;
}

}  // namespace

std::string Label(const std::string& device) {
    return LinkTo(device, "/dev/disk/by-label");
}

std::vector<Mount> Mounts() {
    const char* replacement = getenv("PLAT_MOUNTINFO");
    std::string content;
    fs::ReadFile(replacement == nullptr ? "/proc/self/mountinfo" : replacement, content);
    std::vector<Mount> mounts;
    std::istringstream lines(content);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string skipped, number, root, folder, fileSystem, source;
        // Codes are resolved after the split into words, or a space in a folder's name would break
        // the line apart. A line without "-" or without a source adds no mount.
        words >> skipped >> skipped >> number >> root >> folder;
        while (words >> skipped && skipped != "-") {  // options, a varying number of them
        }
        if (words >> fileSystem >> source) {
            mounts.push_back({number, FromMountInfo(root), FromMountInfo(folder),
                              FromMountInfo(source), fileSystem});
        }
    }
    return mounts;
}

namespace fs {

std::string VolumeName(const std::string& path) {
    const Mount holder = HolderOf(path);
    const std::string label = Label(holder.source);
    // Without a label, "/media/Stick" gives "Stick", while "/" gives "".
    return label.empty() ? holder.folder.substr(holder.folder.rfind('/') + 1) : label;
}

std::string VolumeId(const std::string& path) {
    const std::string source = HolderOf(path).source;
    const std::string id = LinkTo(source, "/dev/disk/by-uuid");
    // What has no link by id, such as a network share, is known by its source.
    return id.empty() ? source : id;
}

}  // namespace fs
}  // namespace plat
