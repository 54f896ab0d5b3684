/*
 * Finds a program's resources in an ordered list of folders and reads its information list and its
 * translated texts from them. The constructor fixes the folders and reads the information once;
 * text tables are parsed when first asked for and then kept. Lookups go through the folders in
 * order, so an earlier one wins. Choosing languages matches the user's locales against the
 * localisation folders that exist. The cache of tables is the only state that changes later, and a
 * mutex guards it.
 */
#include "plat/bundle.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "plat/fs.h"
#include "plat/locale.h"
#include "plat/property_list.h"

namespace plat {

namespace {

constexpr std::string_view cLocalisationEnding = ".lproj";

// Gives one or two folders. The program's own is last, where ResourceFolder() takes it from, and
// is added even when it doesn't exist, so the list is never empty.
std::vector<std::string> MainResourceFolders() {
    std::vector<std::string> folders;
    // A variable that is set but empty counts as unset.
    if (const char* extra = std::getenv("PLAT_RESOURCES"); extra != nullptr && *extra != '\0') {
        folders.emplace_back(extra);
    }
    const std::string program = fs::Folder(fs::Place::Program);
    // Beside the program, beside the folder of the tests, and where a package puts them.
    for (const char* place : {"/resources", "/../resources", "/../share/firmwalder"}) {
        if (fs::IsFolder(program + place)) {
            folders.push_back(program + place);
            return folders;
        }
    }
    folders.push_back(program + "/resources");
    return folders;
}

// Reads a table of texts: `"KEY" = "text";`, with comments as in C. What follows a fault is lost.
class TableReader {
public:
    // Keeps a view only, so the text must outlive the reader.
    explicit TableReader(std::string_view text) : mRest(text) {}

    // The end of the text shows as a missing key and ends the loop like a fault does; the entries
    // read before stay.
    std::map<std::string, std::string> Read() {
        std::map<std::string, std::string> table;
        for (;;) {
            const auto key = Quoted();
            if (!key || !Take('=')) {
                return table;
            }
            const auto text = Quoted();
            if (!text || !Take(';')) {
                return table;
            }
            // A key that comes again takes the later text.
            table[*key] = *text;
        }
    }

private:
    void SkipBlanksAndComments() {
        for (;;) {
            // remove_prefix must not go beyond the end, so a search that finds nothing is cut to
            // the length.
            mRest.remove_prefix(std::min(mRest.find_first_not_of(" \t\r\n"), mRest.size()));
            if (mRest.starts_with("//")) {
                mRest.remove_prefix(std::min(mRest.find('\n'), mRest.size()));
            } else if (mRest.starts_with("/*")) {
                const auto end = mRest.find("*/", 2);
                mRest.remove_prefix(end == mRest.npos ? mRest.size() : end + 2);
            } else {
                return;
            }
        }
    }

    // Blanks and comments are gone even when the expected character is missing, but that other
    // character stays unread.
    bool Take(char expected) {
        SkipBlanksAndComments();
        if (!mRest.starts_with(expected)) {
            return false;
        }
        mRest.remove_prefix(1);
        return true;
    }

    // Only the opening quote goes through Take; the rest is read character by character, so blanks
    // and "//" inside a text are kept. A text without a closing quote gives nothing.
    std::optional<std::string> Quoted() {
        if (!Take('"')) {
            return std::nullopt;
        }
        std::string text;
        while (!mRest.empty()) {
            char next = mRest.front();
            mRest.remove_prefix(1);
            if (next == '"') {
                return text;
            }
            if (next == '\\' && !mRest.empty()) {
                next = mRest.front();
                mRest.remove_prefix(1);
                // Any other escaped character stands for itself, which covers the quote and the
                // backslash.
                next = next == 'n' ? '\n' : next == 't' ? '\t' : next == 'r' ? '\r' : next;
            }
            text += next;
        }
        return std::nullopt;
    }

    std::string_view mRest;
};

// The names under which a locale's texts may lie, the closest first.
std::vector<std::string> LocalisationNames(const std::string& locale) {
    // "pt_BR" gives "pt_BR", "pt-BR", "pt"; "zh_TW" gives "zh_TW", "zh-TW", "zh-Hant", "zh".
    const auto separator = std::min(locale.find('_'), locale.size());
    const std::string language = locale.substr(0, separator);
    // Without a "_" the separator is the length, and substr would throw for a start one beyond it.
    const std::string country = locale.substr(std::min(separator + 1, locale.size()));
    std::vector<std::string> names{locale, language + "-" + country};
    if (language == "zh") {
        const bool traditional = country == "TW" || country == "HK" || country == "MO";
        names.push_back(traditional ? "zh-Hant" : "zh-Hans");
    }
    names.push_back(language);
    if (language == "no" || language == "nn") {
        names.push_back("nb");
    }
    return names;
}

}  // namespace

const Bundle& Bundle::Main() {
    // Never deleted, so it can still be used while other static objects are destroyed. The first
    // call makes it, even when several threads arrive together.
    static const auto& bundle = *new Bundle(MainResourceFolders());
    return bundle;
}

Bundle::Bundle(std::vector<std::string> resourceFolders) : mFolders(std::move(resourceFolders)) {
    const auto path = Resource("Info.plist");
    std::string content;
    // ReadFile gives a true value on failure. A list that can't be read or parsed leaves the
    // information at its default, and later folders are not tried.
    if (path && !fs::ReadFile(*path, content)) {
        mInformation = ReadPropertyList(content).value_or(Value());
    }
}

std::string Bundle::Identifier() const {
    const Value* identifier = Information("CFBundleIdentifier");
    return identifier == nullptr ? "example.brelko.unnamed" : identifier->ToText();
}

const Value* Bundle::Information(const std::string& key) const {
    return mInformation.Find(key);
}

std::optional<std::string> Bundle::Resource(const std::string& relativePath) const {
    for (const std::string& folder : mFolders) {
        const std::string path = folder + "/" + relativePath;
        if (fs::Exists(path)) {
            return path;
        }
    }
    return std::nullopt;
}

std::optional<std::string> Bundle::FindResource(const std::string& fileName) const {
    std::vector<std::string> folders = mFolders;
    // Goes breadth first: the resource folders themselves come before what lies in them, so
    // "schema.xsd" at the top beats "a/schema.xsd". The index stays good when push_back moves the
    // elements.
    for (std::size_t i = 0; i < folders.size(); ++i) {  // grows while it is walked
        const std::string path = folders[i] + "/" + fileName;
        if (fs::Exists(path)) {
            return path;
        }
        std::vector<std::string> names;
        fs::List(folders[i], names);
        // Sorting makes the result independent of the order in which the file system lists names.
        std::sort(names.begin(), names.end());
        for (const std::string& name : names) {
            fs::Status status;
            const std::string below = folders[i] + "/" + name;
            if (!fs::GetStatus(below, status, false) && status.kind == fs::Kind::Folder) {
                folders.push_back(below);
            }
        }
    }
    return std::nullopt;
}

std::vector<std::string> Bundle::Localisations() const {
    std::vector<std::string> localisations;
    for (const std::string& folder : mFolders) {
        std::vector<std::string> names;
        fs::List(folder, names);
        for (const std::string& name : names) {
            if (name.ends_with(cLocalisationEnding)) {
                localisations.push_back(name.substr(0, name.size() - cLocalisationEnding.size()));
            }
        }
    }
    // unique removes only neighbours that are equal, and PreferredLocalisations searches the
    // result by halves; both need the order.
    std::sort(localisations.begin(), localisations.end());
    localisations.erase(std::unique(localisations.begin(), localisations.end()),
                        localisations.end());
    return localisations;
}

std::vector<std::string> Bundle::PreferredLocalisations() const {
    const std::vector<std::string> available = Localisations();
    std::vector<std::string> preferred;
    // Each locale adds at most one name, its closest that exists and isn't in the list yet. With
    // only "de" there, "de_AT" adds it and a following "de_DE" adds nothing.
    for (const std::string& locale : UserLanguages()) {
        for (const std::string& name : LocalisationNames(locale)) {
            const bool isNew =
                std::find(preferred.begin(), preferred.end(), name) == preferred.end();
            if (isNew && std::binary_search(available.begin(), available.end(), name)) {
                preferred.push_back(name);
                break;
            }
        }
    }
    return preferred.empty() ? std::vector<std::string>{"en"} : preferred;
}

std::optional<std::string> Bundle::Text(const std::string& localisation, const std::string& table,
                                        const std::string& key) const {
    // The search falls through key by key, so an earlier folder can replace single texts and leave
    // the others to a later one.
    for (const std::string& folder : mFolders) {
        std::string path = folder + "/" + localisation;
        path.append(cLocalisationEnding).append("/").append(table).append(".strings");
        const Table& texts = TableAt(path);
        if (const auto text = texts.find(key); text != texts.end()) {
            return text->second;
        }
    }
    return std::nullopt;
}

const Bundle::Table& Bundle::TableAt(const std::string& path) const {
    const std::scoped_lock lock(mMutex);
    // The empty table is entered before reading, so a file that can't be read is remembered as
    // empty and not tried again. The reference outlives the lock: map entries don't move, and none
    // is erased or changed once filled.
    const auto [table, isNew] = mTables.try_emplace(path);
    std::string content;
    if (isNew && !fs::ReadFile(path, content)) {
        table->second = TableReader(content).Read();
    }
    return table->second;
}

}  // namespace plat
