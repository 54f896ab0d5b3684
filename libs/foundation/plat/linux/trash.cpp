/*
 * Moves a file or folder into the trash in three steps: take a free name by creating its note,
 * fill in the note, then move the thing itself. The note comes first, so two programs that trash
 * things of the same name at once do not get the same place. An error at any step ends the work
 * and is returned.
 */
#include "plat/trash.h"

#include <ctime>

#include "plat/fs.h"
#include "plat/percent.h"

// The desktops share one trash in the user's data folder. Beside each thing in it lies a note of
// where it was.
namespace plat {

namespace {

std::string Escaped(const std::string& path) {
    return PercentEscaped(path,
                          [](char byte) { return byte > ' ' && byte < '\x7F' && byte != '%'; });
}

std::string Now() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    // Room for 19 characters, as in 2031-05-07T09:08:03, and the closing zero.
    char text[20];
    std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%S", &local);
    return text;
}

// Takes a free name by making its note.
std::error_code TakeName(const std::string& notes, std::string& name) {
    const std::string wanted = name;
    for (int number = 2;; ++number) {
        const std::error_code error = fs::CreateFile(notes + name + ".trashinfo", 0600);
        if (error != std::errc::file_exists) {
            return error;
        }
        // Builds on the wanted name, not on the last one tried: a.txt, then a.txt.2, then a.txt.3.
        name = wanted + "." + std::to_string(number);
    }
}

}  // namespace

std::error_code MoveToTrash(const std::string& path) {
    const std::string trash = fs::Folder(fs::Place::Data) + "/Trash/";
    for (const char* folder : {"files", "info"}) {
        if (const std::error_code error = fs::CreateFolders(trash + folder, 0700)) {
            return error;
        }
    }
    std::string name = path.substr(path.rfind('/') + 1);
    if (const std::error_code error = TakeName(trash + "info/", name)) {
        return error;
    }
    const std::string note = trash + "info/" + name + ".trashinfo";
    std::error_code error = fs::WriteFile(
        note, "[Trash Info]\nPath=" + Escaped(path) + "\nDeletionDate=" + Now() + "\n", 0600);
    if (!error) {
        error = fs::Move(path, trash + "files/" + name);
    }
    // A note without its file would keep the name taken, so it goes when writing or moving failed.
    if (error) {
        fs::Remove(note);
    }
    return error;
}

}  // namespace plat
