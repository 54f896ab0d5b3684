/*
 * Reads, searches and writes the index that tells in which product and region a map lies.
 * MapIndex() finds the family and hands out a shared index, which Load() fills through
 * MapIndex_t::Open() when it is first needed. The lookups rely on the sorted order that Open()
 * sets up and insert() keeps.
 */
#include "MPL/family/map_index.h"

#include <algorithm>
#include <mutex>

#include "BIN/fstream.h"
#include "FIL/error.h"
#include "MPL/impl/products.h"
#include "MPL/impl/reason.h"
#include "MPL/sources/maps_database_bundle.h"
#include "TDB/exception.h"
#include "TDB/product/family.h"
#include "TDB/product/stored_id.h"
#include "WIN/files/file_operations.h"
#include "base/files/file_error.h"
#include "base/files/replacement.h"

namespace mpl {
namespace {

using impl::Reason;

constexpr std::uint32_t cCookie = 0x7864694D;  // "Midx"
constexpr std::uint16_t cVersion = 100;
constexpr std::uint32_t cRecordSize = 12;

[[noreturn]] void Refuse(const tdb::Family_t& family, const std::wstring& reason) {
    throw tdb::BadProductInstallation_t(__FILE__, __LINE__, family.Name(), reason);
}

void ReadHeader(bin::ifstream& in, const tdb::Family_t& family) {
    const std::wstring& path = *family.IdxFile();
    if (!in.isopen()) {
        try {
            // Called for its exceptions alone. Anything but FileNotFound_t passes on to the caller
            // in place of the refusal below.
            OpenBundleFile(path);  // tells when it is descriptors that are missing
        } catch (const fil::FileNotFound_t&) {
        }
        Refuse(family, Reason("Failed to open index file: ", path, "\n"));
    }
    // Zeroes fail both checks below, so a field that was not read is not taken for a good one.
    // Version and count are read only to get past them to the first record at byte 14.
    std::uint32_t cookie = 0, recordSize = 0, count = 0;
    std::uint16_t version = 0;
    in >> cookie >> version >> recordSize >> count;
    if (cookie != cCookie) {
        Refuse(family, Reason("Invalid cookie (", cookie, ") in index file: ", path, "\n"));
    }
    if (recordSize < cRecordSize) {
        Refuse(family, Reason("Invalid record size in map index file: ", path, "\n"));
    }
}

std::shared_ptr<const MapIndex_t> Load(const tdb::Family_t& family) {
    const auto index = std::make_shared<MapIndex_t>();
    // Open() would throw for a family without the file; here that gives an empty index.
    if (family.IdxFile() && win::FileExists(*family.IdxFile())) {
        index->Open(family);
    }
    return index;
}

}  // namespace

void MapIndex_t::Open(const tdb::Family_t& family) {
    // Comes before anything that can throw, so a refused file leaves the index empty and not with
    // its old entries.
    Close();
    if (!family.IdxFile()) {
        Refuse(family, L"TDB Family with unknown index file");
    }
    bin::ifstream in(*family.IdxFile());
    ReadHeader(in, family);
    std::uint32_t mapId = 0;
    // Ends at the first incomplete record: 26 bytes after the header give two records, and the
    // last 2 bytes are ignored.
    for (ProductMap_t place; !(in >> mapId >> place.productId >> place.regionId).fail();) {
        if (place.productId != tdb::gcNoMapProductId) {
            mEntries.push_back({mapId, {tdb::CorrectedProductId(place.productId), place.regionId}});
        }
    }
    // Entries with the same map id and region keep their order in the file.
    std::stable_sort(mEntries.begin(), mEntries.end());
}

MapIndex_t::const_iterator MapIndex_t::find(std::uint32_t mapId) const {
    // With the ids 5, 7, 7, 8 a search for 7 gives the first 7. One for 6 lands there too, so the
    // id has to be compared.
    const auto found = std::ranges::lower_bound(mEntries, mapId, {}, &Entry_t::first);
    return found != end() && found->first == mapId ? found : end();
}

MapIndex_t::const_iterator MapIndex_t::find_by_mapped(const_iterator first, const_iterator last,
                                                      const ProductMap_t& place) const {
    // Gives `last` when the place is not in the range, which need not be end().
    return std::ranges::find(first, last, place, &Entry_t::second);
}

void MapIndex_t::insert(const Entry_t& entry) {
    // Goes behind its equals and replaces none of them.
    mEntries.insert(std::upper_bound(mEntries.begin(), mEntries.end(), entry), entry);
}

void MapIndex_t::WriteMdxFile(const std::wstring& path) const {
    // The header has 32 bits for the count.
    if (!std::in_range<std::uint32_t>(mEntries.size())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    base::file::Replacement_t replacement(path);
    bin::ofstream out(replacement.Path());
    out << cCookie << cVersion << cRecordSize << static_cast<std::uint32_t>(mEntries.size());
    for (const auto& [mapId, place] : mEntries) {
        out << mapId << place.productId << place.regionId;
    }
    const bool isWritten = !out.fail();
    // Closing may still write buffered bytes, so the stream is checked before and after it. Only
    // then does Commit() put the new file in place of the old.
    out.close();
    if (!isWritten || out.fail()) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
    replacement.Commit();
}

std::shared_ptr<const MapIndex_t> MapIndex(std::uint16_t familyId) {
    static auto& mutex = *new std::mutex;
    static auto& loaded = *new impl::OfFamilies_t<std::shared_ptr<const MapIndex_t>>;
    if (familyId == 0) {
        return std::make_shared<MapIndex_t>();
    }
    const tdb::Family_t* family = impl::FamilyIfAny(familyId);
    if (family == nullptr) {
        throw tdb::Exception_t(__FILE__, __LINE__, Reason("Looking for Family ID: ", familyId));
    }
    // Held while the file is read, so threads that ask together load it once. Those with an older
    // pointer keep their index alive themselves.
    const std::scoped_lock lock(mutex);
    return loaded.Get(*family, Load);
}

}  // namespace mpl
