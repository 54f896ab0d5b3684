// The open directories: one for each thread and each family that it has asked for.

#include <map>
#include <mutex>
#include <thread>

#include "MPL/factory/mdr_maps.h"
#include "MPL/impl/products.h"
#include "MPL/impl/reason.h"
#include "MPL/search/map_directory.h"
#include "TDB/product_dir.h"
#include "THR/cancel.h"
#include "WIN/files/file_operations.h"

namespace mpl {
namespace {

using Directory_t = std::shared_ptr<const MapDirectory_t>;

MapsDatabase_t DatabaseOf(const tdb::Family_t& family) {
    return MapsDataFactory().OpenMdrDatabase(family, thr::CancelRequestedFunctor_t());
}

Directory_t OpenDirectory(const tdb::Family_t& family) {
    const MapsDatabase_t database = DatabaseOf(family);
    const Names_t names = database.FindAllDirectories();
    if (names.empty()) {
        throw MapException_t(__FILE__, __LINE__,
                             impl::Reason("No map directory files found.\nFamily: ", family.Id(),
                                          "\nMdr file name: ", *family.MdrFolder(), "\n"));
    }
    return std::make_shared<MapDirectory_t>(family.Id(), database, names.front());
}

// One table for all threads, since any of them may remove a product.
class DirectoryTable_t : tdb::ProductDirListener_t {
public:
    DirectoryTable_t() { tdb::ProductDir().AddListener(this); }

    // Null when the calling thread has none. One that was opened just while its product went is of
    // a family that the product directory has retired, and does not count.
    Directory_t Find(const tdb::Family_t& family) {
        const std::scoped_lock lock(mMutex);
        const auto found = mEntries.find({family.Id(), std::this_thread::get_id()});
        return found != mEntries.end() && found->second.family == &family ? found->second.directory
                                                                          : nullptr;
    }

    void Keep(const tdb::Family_t& family, const Directory_t& directory) {
        const std::scoped_lock lock(mMutex);
        mEntries[{family.Id(), std::this_thread::get_id()}] = {&family, directory};
    }

    void ForgetThread() {
        const std::scoped_lock lock(mMutex);
        std::erase_if(mEntries, [](const auto& entry) {
            return entry.first.second == std::this_thread::get_id();
        });
    }

private:
    struct Entry_t {
        const tdb::Family_t* family = nullptr;
        Directory_t directory;
    };

    void ProductDirUpdate() override {}

    void ProductRemoved(const std::uint32_t& productId) override {
        const std::scoped_lock lock(mMutex);
        std::erase_if(mEntries, [&](const auto& entry) {
            return entry.first.first == tdb::FamilyIdOf(productId);
        });
    }

    std::mutex mMutex;
    std::map<std::pair<std::uint16_t, std::thread::id>, Entry_t> mEntries;
};

DirectoryTable_t& DirectoryTable() {
    static auto& table = *new DirectoryTable_t;
    return table;
}

// What one thread has in the table, which goes with it.
class ThreadsDirectories_t {
public:
    ~ThreadsDirectories_t() { mTable.ForgetThread(); }

    Directory_t Get(const tdb::Family_t& family) {
        if (Directory_t known = mTable.Find(family)) {
            return known;
        }
        Directory_t opened = OpenDirectory(family);
        mTable.Keep(family, opened);
        if (!mEverOpened.insert(family.Id()).second) {
            MdrMapCacheShutdown();  // its maps may be those of the products that were there before
        }
        return opened;
    }

private:
    DirectoryTable_t& mTable = DirectoryTable();
    std::set<std::uint16_t> mEverOpened;
};

}  // namespace

Directory_t MapDirectory(std::uint16_t familyId) {
    try {
        const tdb::Family_t* family = familyId != 0 ? impl::FamilyIfAny(familyId) : nullptr;
        if (family != nullptr && family->MdrFolder()) {
            thread_local ThreadsDirectories_t directories;
            return directories.Get(*family);
        }
    } catch (const OutOfResources_t&) {
        throw;
    } catch (...) {
        // A search in the closed directory tells the user; all else works without an index.
    }
    thread_local const Directory_t closed = std::make_shared<MapDirectory_t>();
    return closed;
}

Directory_t MapDirectoryOfProduct(std::uint32_t productId) {
    return MapDirectory(tdb::FamilyIdOf(productId));
}

bool MapDirectorySearchSupported(std::uint32_t productId) {
    const tdb::Family_t* family = impl::FamilyIfAny(tdb::FamilyIdOf(productId));
    return family != nullptr && family->MdrFolder() && family->IdxFile() &&
           !DatabaseOf(*family).FindAllDirectories().empty() && win::FileExists(*family->IdxFile());
}

}  // namespace mpl
