#pragma once

#include <memory>
#include <string>

#include "UDB/database/database.h"

// A database as a file of its own. Its records keep their large parts in folders beside it.
namespace udb {

// Gives the database only when the file could be read whole. A file that is missing, damaged or of
// another kind throws BadStream_t, which says so, or an exception of DOC/exception.h:
// doc::InvalidVersionException_t when it is too old or too new. The side files of a current file
// are not read yet.
std::unique_ptr<Database_t> OpenDatabase(const std::wstring& path);
// Reads a file into a database that is there, which keeps what was read before a failure. Undo
// doesn't know of it: into a database in use, a file comes by OpenDatabase() and a merge (merge.h).
void ReadDatabase(const std::wstring& path, Database_t& database);
// Reads from a document that is open already, whose magic number the caller has checked.
void ReadDatabase(doc::Input_t& in, Database_t& database);

// Writes the newest version. Throws base::file::Exception_t, and the old file is then still there,
// with all that it names; or, when only the last step fails (see doc::Output_t::Commit), the new
// one is. It is too after a doc::SavedInPart_t: points, logs or thumbnails from another folder
// could not be read, and no file was there that this one could have replaced. If there is one,
// nothing is saved, and a new name helps.
//
// To save on another thread, keep all others from the database meanwhile, by a lock of your own.
// Don't save a copy instead: each copy writes the side files of new records again. And when two
// programs have one document open, the later save takes the other's edits with it.
//
// A process's first save in a folder also clears it of side files that a save has dropped a month
// ago (files/side_folders.h).
void SaveDatabase(const Database_t& database, const std::wstring& path);

}  // namespace udb
