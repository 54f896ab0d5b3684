/*
 * Opens, reads and saves a database as a document with side files in folders beside it. Reading
 * checks the versions first, then fills the database and lists the files that its records name in
 * the workspace's own folders. Saving writes everything to an output that takes the old file's
 * place at Commit(). What can't be undone, such as marking dropped side files and deleting
 * discarded ones, waits until the commit has succeeded.
 */
#include "UDB/database/database_file.h"

#include <algorithm>
#include <ctime>
#include <mutex>
#include <set>

#include "DOC/exception.h"
#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/data_folders.h"
#include "UDB/database/files_in_use.h"
#include "UDB/doc_info.h"
#include "UDB/exception.h"
#include "UDB/files/known_documents.h"
#include "UDB/files/side_folders.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// Without a folder a document would count as one in memory, and have no side files.
std::wstring WithFolder(const std::wstring& path) {
    // "data" becomes "./data", while "/a/data" stays as it is.
    return path.find(L'/') == std::wstring::npos ? L"./" + path : path;
}

// What the records name in the workspace's own folders, relative to it.
std::set<std::string> OwnFilesIn(const Database_t& database) {
    const std::wstring workspace = win::AppWorkspace();
    std::set<std::string> files;
    for (const std::wstring& path : PathsIn(database)) {
        const bool isOwn = std::ranges::any_of(gcOwnFolders, [&](const wchar_t* folder) {
            // The closing slash keeps out a folder whose name merely begins the same way.
            return path.starts_with(workspace + folder + L"/");
        });
        if (isOwn) {
            files.insert(plat::ReadableUtf8(path.substr(workspace.size())));
        }
    }
    return files;
}

// Of this process.
bool IsFirstSaveIn(const std::wstring& folder) {
    // Neither object is ever destroyed, so a thread that still saves while the process ends finds
    // them intact.
    static auto& mutex = *new std::mutex;
    static auto& folders = *new std::set<std::wstring>;
    const std::lock_guard lock(mutex);
    return folders.insert(folder).second;
}

// A file that is missing must not pass for a damaged one.
std::wstring WhyUnread(const std::wstring& path) {
    std::string content;
    const std::error_code error = plat::fs::ReadFile(base::file::SystemPath(path), content, 0);
    // No byte is wanted, only the error. A file that is too large for the limit of 0 could be
    // opened, so it counts as readable.
    const bool canBeRead = !error || error == std::errc::file_too_large;
    return canBeRead ? L"No database, or a damaged one" : plat::ReadableWide(error.message());
}

void RefuseNewer(doc::Version_t received, doc::Version_t newest) {
    if (received > newest) {
        throw doc::InvalidVersionException_t(__FILE__, __LINE__, received, newest,
                                             FutureVersionMessage());
    }
}

}  // namespace

std::unique_ptr<Database_t> OpenDatabase(const std::wstring& path) {
    auto database = std::make_unique<Database_t>();
    ReadDatabase(path, *database);
    return database;
}

void ReadDatabase(const std::wstring& path, Database_t& database) {
    try {
        if (!IsKvxOrUdbFile(path)) {
            throw BadStream_t(__FILE__, __LINE__);
        }
        doc::Input_t in(WithFolder(path), false);
        ReadDatabase(in, database);
    } catch (BadStream_t& error) {
        error.AppendToWhat(WhyUnread(path) + L"\nPath: " + path + L"\n");
        throw;
    }
}

void ReadDatabase(doc::Input_t& in, Database_t& database) {
    // Both checks come before the first record is read, so a document that is too new leaves the
    // database as it was.
    RefuseNewer(in.Info().headerVersion, DatabaseInfo().headerVersion);
    RefuseNewer(in.Info().dataVersion.version, DatabaseInfo().dataVersion.version);
    if (!in.Folder().empty()) {
        NoteDocumentFolder(in.Folder());
    }
    database.read(in);
    // Ends the transaction, so that what was just read doesn't count as a change.
    database.transaction_complete();
    const std::set<std::string> files = OwnFilesIn(database);
    if (!in.Folder().empty() && !files.empty()) {
        ListDocumentFolder(in.Folder(), files, false);
    }
}

void SaveDatabase(const Database_t& database, const std::wstring& givenPath) {
    const std::wstring path = WithFolder(givenPath);
    doc::Output_t out(DatabaseInfo(), path);
    const DroppedSideFiles_t dropped(path, out.Folder());
    database.write(out);
    NoteDocumentFolder(out.Folder());
    const std::set<std::string> files = OwnFilesIn(database);
    if (!files.empty()) {
        ListDocumentFolder(out.Folder(), files, false);
    }
    // One time serves for marking and clearing, so what this save drops has no age yet when the
    // folder is cleared.
    const auto now = static_cast<double>(std::time(nullptr));
    // The function holds references to locals of this one, which is sound because Commit() runs
    // before they go. Unlike the listing above, this one also passes on an empty set.
    out.AfterCommit([&] {
        dropped.Mark(now);
        ListDocumentFolder(out.Folder(), files, true);
    });
    out.Commit();
    // Asked after the commit, so a save that fails doesn't use up the folder's first time.
    if (IsFirstSaveIn(out.Folder())) {
        ClearSideFolders(out.Folder(), now);
    }
    // Until the commit the old file may still need these, so an exception above must skip this
    // line.
    database.DeleteDiscardedFiles();
}

}  // namespace udb
