// A login item is a desktop file in the user's autostart folder.
#include "plat/login_item.h"

#include <filesystem>

#include "plat/fs.h"

namespace plat::login_item {

namespace {

std::string Folder() {
    return fs::Folder(fs::Place::Configuration) + "/autostart";
}

std::string PathOf(const std::string& identifier) {
    return Folder() + "/" + identifier + ".desktop";
}

// The format escapes twice: within the quotes, and then every backslash of the value.
std::string Escaped(char character) {
    switch (character) {
        case '"':
        case '`':
        case '$':
            // Within the quotes a dollar sign needs one backslash, which the value then doubles: $
            // is written as \\$.
            return std::string(R"(\\)") + character;
        case '\\':
            // Doubled by each of the two rules, so one becomes four.
            return R"(\\\\)";
        case '%':
            // A single percent sign would begin a field code, such as %f for a file.
            return "%%";
        case '\n':
            // A real line break would end the entry, and the rest would be read as a line of its
            // own.
            return "\\n";
        case '\r':
            return "\\r";
        case '\t':
            return "\\t";
        default:
            return {character};
    }
}

// Add writes this line and Exists looks for the very same text, so a change here makes entries
// written earlier count as missing.
std::string ExecLine(const std::string& program) {
    std::string line = "Exec=\"";
    for (const char character : program) {
        line += Escaped(character);
    }
    return line + "\"\n";
}

}  // namespace

std::string RunningProgram() {
    std::error_code ignored;
    // Empty when the link cannot be read, which Add then refuses.
    return std::filesystem::read_symlink("/proc/self/exe", ignored).string();
}

std::error_code Add(const std::string& identifier, const std::string& program) {
    if (program.empty()) {
        return std::make_error_code(std::errc::invalid_argument);
    }
    if (const std::error_code error = fs::CreateFolders(Folder())) {
        return error;
    }
    return fs::WriteFile(PathOf(identifier), "[Desktop Entry]\nType=Application\nName=" +
                                                 identifier + "\n" + ExecLine(program));
}

std::error_code Remove(const std::string& identifier, const std::string& program) {
    // An entry that starts another program, or that is switched off, is left in place.
    return Exists(identifier, program) ? fs::Remove(PathOf(identifier))
                                       : std::make_error_code(std::errc::no_such_file_or_directory);
}

bool Exists(const std::string& identifier, const std::string& program) {
    std::string entry;
    // The line breaks on both sides make the whole line match, not just a part of a longer one.
    return !fs::ReadFile(PathOf(identifier), entry) &&
           entry.find("\n" + ExecLine(program)) != std::string::npos &&
           entry.find("\nHidden=true") == std::string::npos;  // switched off in the desktop
}

}  // namespace plat::login_item
