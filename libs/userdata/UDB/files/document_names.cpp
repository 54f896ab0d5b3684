#include "UDB/files/document_names.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <string_view>
#include <tuple>
#include <vector>

#include "BIN/stringstream.h"
#include "UDB/data_folders.h"
#include "UDB/doc_info.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

constexpr std::string_view cSideFileForm = "00000000-0000-0000-0000-000000000000";

bool HasSideFileForm(std::string_view text) {
    const auto fits = [](char character, char form) {
        return form == '-' ? character == '-'
                           : (character >= '0' && character <= '9') ||
                                 (character >= 'A' && character <= 'F');
    };
    return std::ranges::equal(text, cSideFileForm, fits);
}

// Records hold them as plain text.
std::set<std::string> SideFilesIn(std::string_view document) {
    const std::size_t firstDash = cSideFileForm.find('-');
    std::set<std::string> names;
    for (std::size_t dash = document.find('-', firstDash); dash != document.npos;
         dash = document.find('-', dash + 1)) {
        const std::string_view text = document.substr(dash - firstDash, cSideFileForm.size());
        if (HasSideFileForm(text)) {
            names.emplace(text);
        }
    }
    return names;
}

// Records hold paths as plain text, with a zero behind it. The separators are those of the system
// that the document was written on.
std::set<std::string> OwnFilesIn(std::string content) {
    std::ranges::replace(content, '\\', '/');
    const std::string_view document = content;
    // An adventure has folders of the same names, with copies of its own.
    constexpr std::string_view cEndOfAdventure = ".adb/";
    std::set<std::string> names;
    for (const wchar_t* folder : gcOwnFolders) {
        const std::string start = plat::ReadableUtf8(folder) + "/";
        for (std::size_t at = document.find(start); at != document.npos;
             at = document.find(start, at + start.size())) {
            if (!document.substr(0, at).ends_with(cEndOfAdventure)) {
                names.emplace(document.substr(at, document.find('\0', at) - at));
            }
        }
    }
    return names;
}

std::optional<DocumentNames_t> ReadNames(const std::string& path, std::uint64_t size) {
    std::vector<char> start(sizeof DatabaseInfo().magic);
    if (size < start.size()) {
        return DocumentNames_t();
    }
    if (!std::ifstream(path, std::ios::binary).read(start.data(), std::ssize(start))) {
        return std::nullopt;
    }
    bin::stringstream stream(start);
    unsigned int magic = 0;
    stream >> magic;
    std::string content;
    if (magic == DatabaseInfo().magic && plat::fs::ReadFile(path, content)) {
        return std::nullopt;
    }
    return DocumentNames_t{SideFilesIn(content), OwnFilesIn(content)};
}

class KnownFiles_t {
public:
    std::optional<DocumentNames_t> NamesIn(const std::string& path) {
        plat::fs::Status status;
        if (plat::fs::GetStatus(path, status)) {
            const bool isGone = plat::fs::IsMissing(plat::fs::GetStatus(path, status, false));
            return isGone ? std::optional(DocumentNames_t())
                          : std::nullopt;  // a link leads nowhere
        }
        if (status.kind != plat::fs::Kind::File) {
            return DocumentNames_t();
        }
        const State_t state(status.device, status.inode, status.size, status.modified);
        const std::lock_guard lock(mMutex);
        const auto known = mFiles.find(path);
        if (known != mFiles.end() && known->second.first == state) {
            return known->second.second;
        }
        const std::optional<DocumentNames_t> names = ReadNames(path, status.size);
        if (names) {
            mFiles.insert_or_assign(path, std::pair(state, *names));
        }
        return names;
    }

private:
    using State_t = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t, double>;

    std::mutex mMutex;
    std::map<std::string, std::pair<State_t, DocumentNames_t>> mFiles;  // by path
};

}  // namespace

void DocumentNames_t::Add(const DocumentNames_t& other) {
    sideFiles.insert(other.sideFiles.begin(), other.sideFiles.end());
    ownFiles.insert(other.ownFiles.begin(), other.ownFiles.end());
}

bool IsSideFileName(const std::string& name) {
    return HasSideFileForm(name);
}

std::optional<DocumentNames_t> NamesInDocument(const std::string& path) {
    static auto& known = *new KnownFiles_t;
    return known.NamesIn(path);
}

std::optional<DocumentNames_t> NamesInDocumentsOf(const std::string& folder) {
    std::vector<std::string> files;
    if (plat::fs::List(folder, files)) {
        return std::nullopt;
    }
    DocumentNames_t all;
    for (const std::string& file : files) {
        const std::optional<DocumentNames_t> names = NamesInDocument(folder + file);
        if (!names) {
            return std::nullopt;
        }
        all.Add(*names);
    }
    return all;
}

}  // namespace udb
