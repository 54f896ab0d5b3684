/*
 * Finds the files that documents refer to by searching their bytes, without reading them as
 * records. The public functions ask one shared KnownFiles_t, which checks the state of a file and
 * searches it again only when that has changed. ReadNames() goes through the file in overlapping
 * pieces and passes each to the two searches. Results carry areAll, which is false when something
 * could not be read, so that a caller can tell "not named" from "not known".
 */
#include "UDB/files/document_names.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "BIN/stringstream.h"
#include "UDB/data_folders.h"
#include "UDB/doc_info.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

constexpr std::string_view cSideFileForm = "00000000-0000-0000-0000-000000000000";

// Digits must be 0 to 9 or capital A to F, and dashes must stand where the form has them. Texts of
// another length don't fit either, as std::ranges::equal compares the sizes first.
bool HasSideFileForm(std::string_view text) {
    const auto fits = [](char character, char form) {
        return form == '-' ? character == '-'
                           : (character >= '0' && character <= '9') ||
                                 (character >= 'A' && character <= 'F');
    };
    return std::ranges::equal(text, cSideFileForm, fits);
}

// Records hold both kinds of names as plain text, and paths with a zero behind it.

void AddSideFiles(std::string_view text, std::set<std::string>& names) {
    const std::size_t firstDash = cSideFileForm.find('-');
    // Dashes are rare, so they guide the search. The first one in a name has 8 characters before
    // it: a dash at 20 makes the 36 characters from 12 on a candidate. Starting at 8 keeps the
    // subtraction from going below zero.
    for (std::size_t dash = text.find('-', firstDash); dash != text.npos;
         dash = text.find('-', dash + 1)) {
        const std::string_view name = text.substr(dash - firstDash, cSideFileForm.size());
        // Near the end of the text the candidate is shorter, and is refused for that.
        if (HasSideFileForm(name)) {
            names.emplace(name);
        }
    }
}

// An adventure has folders of the same names, with copies of its own.
constexpr std::string_view cEndOfAdventure = ".adb/";

// Looks at what stands behind the length of that.
void AddOwnFiles(std::string_view text, std::set<std::string>& names) {
    for (const wchar_t* folder : gcOwnFolders) {
        const std::string start = plat::ReadableUtf8(folder) + "/";
        for (std::size_t at = text.find(start, cEndOfAdventure.size()); at != text.npos;
             at = text.find(start, at + start.size())) {
            const std::size_t end = text.find('\0', at);
            // Without a zero the path runs past this piece; the next one, which repeats the end of
            // this, has it whole.
            if (end != text.npos && !text.substr(0, at).ends_with(cEndOfAdventure)) {
                names.emplace(text.substr(at, end - at));
            }
        }
    }
}

DocumentNames_t UnknownNames() {
    return {{}, {}, false};
}

// Leaves the file behind the magic number, where ReadNames() goes on. Of a file that is too short
// the missing bytes stay zero, so it doesn't match.
bool IsDocument(std::ifstream& file) {
    std::vector<char> start(sizeof DatabaseInfo().magic);
    file.read(start.data(), std::ssize(start));
    bin::stringstream stream(start);
    unsigned int magic = 0;
    stream >> magic;
    return magic == DatabaseInfo().magic;
}

// Piece by piece, since a document may be large. Each begins with the end of the one before, so
// that every name is whole in one of them.
DocumentNames_t ReadNames(const std::string& path) {
    constexpr std::size_t cPiece = std::size_t{1} << 18;
    constexpr std::size_t cLongestName = std::size_t{1} << 13;
    std::ifstream file(path, std::ios::binary);
    if (!file) {
        return UnknownNames();
    }
    DocumentNames_t names;
    // Zeros stand in for the piece before the first, so that every round has the same layout.
    std::string text(cLongestName, '\0');
    const bool isDocument = IsDocument(file);
    while (isDocument && file) {
        // Keeps the last 8192 bytes and puts new ones behind them. With 300,000 bytes to read, the
        // first round takes 262,144 and the second 37,856, which makes a text of 46,048.
        text.erase(0, text.size() - cLongestName);
        text.resize(cLongestName + cPiece);
        file.read(text.data() + cLongestName, cPiece);
        // The last read is usually short. Without this cut, the filler behind it would be searched
        // as well.
        text.resize(cLongestName + static_cast<std::size_t>(file.gcount()));
        // The separators are those of the system that the document was written on.
        for (std::size_t at = text.find('\\'); at != text.npos; at = text.find('\\', at)) {
            text[at] = '/';
        }
        AddSideFiles(text, names.sideFiles);
        AddOwnFiles(text, names.ownFiles);
    }
    // The end of the file is no error, but after a failed read the names found so far may not be
    // all.
    return file.bad() ? UnknownNames() : names;
}

using SharedNames_t = std::shared_ptr<const DocumentNames_t>;

class KnownFiles_t {
public:
    SharedNames_t NamesIn(const std::string& path) {
        plat::fs::Status status;
        // An error means that the status is not to be had. The second question is about the path
        // itself: if nothing is there, no names are lost, but a link whose target is missing might
        // lead to a document at another time.
        if (plat::fs::GetStatus(path, status)) {
            const bool isGone = plat::fs::IsMissing(plat::fs::GetStatus(path, status, false));
            return Shared(isGone ? DocumentNames_t() : UnknownNames());  // a link leads nowhere
        }
        // Folders and pipes are never opened.
        if (status.kind != plat::fs::Kind::File) {
            return Shared({});
        }
        // Taken before reading. If the file is changed meanwhile, the names are filed under the
        // old state, and the next call reads it again.
        const State_t state(status.device, status.inode, status.size, status.modified);
        // Held while reading too, so threads that ask for the same file at once have it read only
        // once.
        const std::lock_guard lock(mMutex);
        const auto known = mFiles.find(path);
        if (known != mFiles.end() && known->second.first == state) {
            return known->second.second;
        }
        const SharedNames_t names = Shared(ReadNames(path));
        // An incomplete result is not kept, so the next call tries again.
        if (names->areAll) {
            mFiles.insert_or_assign(path, std::pair(state, names));
        }
        return names;
    }

private:
    using State_t = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t, double>;

    static SharedNames_t Shared(DocumentNames_t names) {
        return std::make_shared<const DocumentNames_t>(std::move(names));
    }

    std::mutex mMutex;
    std::map<std::string, std::pair<State_t, SharedNames_t>> mFiles;  // by path
};

KnownFiles_t& KnownFiles() {
    // Never destroyed, so threads that still run while the program ends can go on using it.
    static auto& known = *new KnownFiles_t;
    return known;
}

}  // namespace

void DocumentNames_t::Add(const DocumentNames_t& other) {
    // One unreadable document is enough to make the whole collection uncertain.
    areAll &= other.areAll;
    sideFiles.insert(other.sideFiles.begin(), other.sideFiles.end());
    ownFiles.insert(other.ownFiles.begin(), other.ownFiles.end());
}

bool IsSideFileName(const std::string& name) {
    return HasSideFileForm(name);
}

DocumentNames_t NamesInDocument(const std::string& path) {
    return *KnownFiles().NamesIn(path);
}

DocumentNames_t NamesInDocumentsOf(const std::string& folder) {
    std::vector<std::string> files;
    // List() gives an error, which is true when the folder could not be read.
    if (plat::fs::List(folder, files)) {
        return UnknownNames();
    }
    DocumentNames_t all;
    for (const std::string& file : files) {
        // The names are joined without a separator, so the folder must end in "/".
        all.Add(*KnownFiles().NamesIn(folder + file));
    }
    return all;
}

bool IsNamedInDocumentsOf(const std::string& folder, const std::string& sideFile) {
    std::vector<std::string> files;
    plat::fs::List(folder, files);
    // Stops at the first document that has the name, and leaves the others unread.
    return std::ranges::any_of(files, [&](const std::string& file) {
        return KnownFiles().NamesIn(folder + file)->sideFiles.contains(sideFile);
    });
}

}  // namespace udb
