#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "plat/value.h"

namespace plat {

// What belongs to the running program beside its code: information about itself, resource files,
// and texts in several languages.
//
// Resources lie in the folder `resources` beside the program, or where the system keeps them for an
// installed one. The folder that the environment variable PLAT_RESOURCES names is searched first.
// Texts lie in `LANG.lproj/TABLE.strings`, a file of lines `"KEY" = "text";`.
//
// May be used from any thread. Paths are the system's (UTF-8, absolute).
class Bundle {
public:
    static const Bundle& Main();

    // Reads the information list `Info.plist` of the given folders, using the first one found.
    explicit Bundle(std::vector<std::string> resourceFolders);

    // Name under which settings are kept ("CFBundleIdentifier").
    std::string Identifier() const;
    // An entry of the information list, null when there is none.
    const Value* Information(const std::string& key) const;

    // The folder of the program's own resources, without a slash at its end.
    const std::string& ResourceFolder() const { return mFolders.back(); }
    // Path of an existing file or folder below the resource folders ("en.lproj", "a/b.txt").
    std::optional<std::string> Resource(const std::string& relativePath) const;
    // The first file below the resource folders that has this name, in whatever folder.
    std::optional<std::string> FindResource(const std::string& fileName) const;

    // Names of the localisations that there are, as their folders are called ("en", "pt-BR").
    std::vector<std::string> Localisations() const;
    // The localisations that suit the user's languages, best first; "en" when none does.
    std::vector<std::string> PreferredLocalisations() const;

    // The text of a key in a table, in that localisation; nothing when it is missing there.
    std::optional<std::string> Text(const std::string& localisation, const std::string& table,
                                    const std::string& key) const;

private:
    using Table = std::map<std::string, std::string>;
    const Table& TableAt(const std::string& path) const;

    std::vector<std::string> mFolders;
    Value mInformation;
    mutable std::mutex mMutex;
    mutable std::map<std::string, Table> mTables;  // by path; read on first use
};

}  // namespace plat
