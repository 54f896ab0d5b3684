#pragma once

#include <string>
#include <vector>

#include "BIN/istream.h"
#include "GLO/smart_ptr.h"
#include "UDB/maps/map.h"
#include "UDB/maps/volume.h"

namespace dsk {
class Disk_t;
class Media_t;
}  // namespace dsk
namespace udb {
class Database_t;
}

// The list of the maps that a device or a map image holds ("KORVENDA.KVX", see MIC/product_list.h).
// Its texts are in the code page of each installed product, and those of other products may be in
// any: they are taken for UTF-8. What isn't valid is read as Windows-1252. Other alphabets then
// have wrong letters, which still tell the maps apart.
namespace dxh {

struct KvxList_t {
    std::vector<udb::Volume_t> volumes;
    std::vector<udb::Map_t> maps;  // in the order of the list
};

// A damaged list, or one without a map or volume, fails the stream and gives no maps. An empty one
// means that there are no maps.
KvxList_t ReadKvxList(bin::istream& in);

// Adds the maps to a database, and labels its volume, without undo. Maps that are there already
// stay as they are. A damaged list changes nothing: it fails the stream, or gives false.
void ReadKvxFile(bin::istream& in, udb::Database_t& database);
bool ReadKvxFile(const std::wstring& path, udb::Database_t& database);

// Copies the list out of a map image to this computer; an image without one copies nothing. Throws
// BadStream_t for a damaged image, and other errors of exception.h when it can't be read.
void ReceiveKvxFile(const glo::SmartPtr_t<dsk::Media_t>& image, const std::wstring& localPath);
void ReceiveKvxFile(const dsk::Disk_t& image, const std::wstring& localPath);

}  // namespace dxh
