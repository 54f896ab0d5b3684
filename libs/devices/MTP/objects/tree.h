#pragma once

#include <cstdint>
#include <string>

#include "MTP/objects/object.h"
#include "MTP/transport/transaction_manager.h"

// Fills the tree of a storage. Each object costs a transaction, so a folder is listed only when a
// path leads through it, and only once. A listing that fails throws glo::CommunicationsError_t and
// leaves the folder unlisted.
//
// A single object that is gone, forbidden or described wrongly is left out. One that the device
// fails to describe for another reason is asked for again at each use of its folder. Until then it
// could have any name, so a path that is not found in that folder throws too.
//
// A complete file that has lost its old one (arriving_file.h) gets its name when its folder is
// listed. Where the device refuses, as on a protected card, only the tree calls it so.
namespace mtp {

// Sets the id, name, format and parent id. False when the device refuses; `response` tells why.
bool GetMtpObject(TransactionManager_t& manager, std::uint32_t handle, Object_t& object,
                  std::uint16_t* response = nullptr);

// Adds the storage and lists its root. On an internal storage with a description file it also adds
// what the maker hides there, and copies that file into the mirror. False, before any transaction,
// when the storage's name is no name.
bool ScanFileSystem(TransactionManager_t& manager, const Object_t& storage, FileSystemMap_t& tree);

// Lists the folders along a path, the last step included. True when the whole path is there. Throws
// OutdatedTree_t rather than list a folder whose handle has come to stand for another object.
bool ScanFileSystemAt(TransactionManager_t& manager, const Object_t& storage,
                      const std::wstring& path, FileSystemMap_t& tree);

// Whether the numbers along a path inside the storage still stand for what was listed, as far as
// the tree knows the path. When a card was out of the device, they may have come to stand for
// others, also if it is the same one.
bool IsPathAsListed(TransactionManager_t& manager, const Object_t& storage,
                    const std::wstring& path, FileSystemMap_t& tree);

}  // namespace mtp
