/*
 * Parses the list of maps from a stream of typed records, merges it into a database and fetches it
 * out of a map image. ReadKvxList passes the records one by one to ListReader_t and judges the
 * list as a whole. ReadKvxFile touches the database only after that, so damage at the end of a
 * list can't leave half of it behind. Both forms of ReceiveKvxFile end in CopyList.
 */
#include "DXH/files/kvx_file.h"

#include <map>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "DSK/disk.h"
#include "DXH/exception.h"
#include "DXH/impl/reading_image.h"
#include "IOX/records/texts.h"
#include "MIC/product_list.h"
#include "TDB/utilities.h"
#include "UDB/database/database.h"
#include "WIN/encoding.h"

namespace dxh {

namespace {

std::wstring ReadText(bin::istream& in, unsigned int encoding) {
    std::string text;
    in >> text;
    return iox::TextFromUnit(text, encoding);
}

udb::Volume_t ReadVolume(bin::istream& in) {
    // A volume record names no product, so its label is read with the encoding of the system.
    const std::wstring label = ReadText(in, win::SystemEncoding());
    bool isAutoLabel = false;
    in >> isAutoLabel;
    udb::Volume_t volume(label);
    volume.IsAutoLabel(isAutoLabel);
    return volume;
}

// The list of numbers ends with a 0, or with the record.
std::vector<std::uint32_t> ReadNumbers(bin::istream& in) {
    // For example, the bytes 2A 00 00 00 00 00 00 00 give {42}: the second number is the 0 that
    // ends the list.
    std::vector<std::uint32_t> numbers;
    while (!in.fail() && in.RemainingSize() > 0) {
        std::uint32_t number = 0;
        in >> number;
        if (number == 0) {
            break;
        }
        numbers.push_back(number);
    }
    return numbers;
}

class ListReader_t {
public:
    KvxList_t list;

    // False when the record's fields are damaged.
    bool Take(bin::oldrecord_t& record) {
        // Records of other types are passed over and don't count as damage.
        if (record.type == 'V') {
            list.volumes.push_back(ReadVolume(record));
        } else if (record.type == 'L') {
            list.maps.push_back(ReadMap(record));
        }
        return !record.fail();
    }

private:
    udb::Map_t ReadMap(bin::istream& in) {
        std::uint32_t productId = 0;
        std::uint32_t mapId = 0;
        in >> productId >> mapId;
        // The product id stands first in the record because it decides how the three texts after
        // it are decoded.
        const unsigned int encoding = EncodingOf(productId);
        const std::wstring productName = ReadText(in, encoding);
        const std::wstring name = ReadText(in, encoding);
        const std::wstring regionName = ReadText(in, encoding);
        // The record has the product's name before the map's; the constructor takes them the other
        // way round.
        udb::Map_t map(mapId, name, productId, productName, regionName);
        map.ExtraNumbers(ReadNumbers(in));
        return map;
    }

    // A list has thousands of maps of a few products.
    unsigned int EncodingOf(std::uint32_t productId) {
        const auto known = mEncodings.find(productId);
        return known != mEncodings.end()
                   ? known->second
                   : mEncodings.emplace(productId, tdb::ProductEncoding(productId)).first->second;
    }

    std::map<std::uint32_t, unsigned int> mEncodings;
};

// Copies nothing of a list that claims to be longer than the whole image, or lies behind its end.
void CopyList(const dsk::Disk_t& image, const std::wstring& localPath) {
    const dsk::Directory_t root = image.GetPartition(0).RootDirectory();
    const dsk::DirIterator_t list = root.FindFile(mic::gcProductListName);
    if (list == root.end()) {
        return;
    }
    // This is checked before the copy starts, so a damaged entry creates no local file.
    if (list->Size() > image.Media()->Size() || !list->IsStored()) {
        throw BadStream_t(__FILE__, __LINE__);
    }
    list->Open(dsk::File_t::ReadMode);
    dsk::CopyDskFile(*list, localPath);
}

}  // namespace

KvxList_t ReadKvxList(bin::istream& in) {
    ListReader_t reader;
    // Asked before the loop, as nothing remains after a good list either. It tells an empty list,
    // which is valid, from one with nothing but unknown records, which is not.
    const bool isEmpty = in.RemainingSize() == 0;
    bool isGood = !in.fail();
    while (isGood && in.RemainingSize() > 0) {
        bin::oldrecord_t record('\0');
        in >> record;
        isGood = !in.fail() && reader.Take(record);
    }
    const bool holdsAnything = !reader.list.volumes.empty() || !reader.list.maps.empty();
    if (!isGood || (!holdsAnything && !isEmpty)) {
        // Callers learn of the damage from the stream's state; maps read before the damaged record
        // are dropped.
        in.setstate(bin::ios::badbit);
        reader.list.maps.clear();
    }
    // A member of a local object isn't moved by a plain return, so the move is spelled out.
    return std::move(reader.list);
}

void ReadKvxFile(bin::istream& in, udb::Database_t& database) {
    const KvxList_t list = ReadKvxList(in);
    if (in.fail()) {
        return;
    }
    // Must come before the journal is taken away: it puts the journal back when the function ends.
    const udb::Database_t::Saver_t saver(database);
    database.record_to(nullptr);
    for (const udb::Volume_t& volume : list.volumes) {
        database.vol_update(volume);
    }
    for (const udb::Map_t& map : list.maps) {
        // This also takes care of a map that is in the list twice: the second one is ignored.
        if (!database.Maps().contains(map)) {
            database.map_insert(map);
        }
    }
}

bool ReadKvxFile(const std::wstring& path, udb::Database_t& database) {
    // A file that can't be opened fails the stream from the start, which ends in false and an
    // unchanged database.
    bin::ifstream in(path);
    ReadKvxFile(in, database);
    return !in.fail();
}

void ReceiveKvxFile(const dsk::Disk_t& image, const std::wstring& localPath) {
    ReadingImage([&] { CopyList(image, localPath); });
}

void ReceiveKvxFile(const glo::SmartPtr_t<dsk::Media_t>& image, const std::wstring& localPath) {
    ReadingImage([&] { CopyList(dsk::Disk_t(image, gcCachedImageBlocks), localPath); });
}

}  // namespace dxh
