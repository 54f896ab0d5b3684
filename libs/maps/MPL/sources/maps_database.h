#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "FIL/file.h"
#include "GEO/box.h"
#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

namespace dsk {
class Directory_t;
}

// A maps database is one set of map files: those of a region, of a base map or of a search index.
// Where they lie is its own affair; all others go through the handle MapsDatabase_t.
namespace mpl {

using Names_t = std::vector<std::wstring>;

// Made with `new` and held by handles. Names are exact, letter case included; lists of them are in
// ascending order.
class MapsDatabaseIntf_t : public glo::ThreadSafeRefCounter_t {
public:
    // Into a disk image, under the same name.
    virtual void CopyFile(const std::wstring& name, const dsk::Directory_t& directory) const = 0;
    // To a file on this computer. Throws win::Error_t rather than replace one.
    virtual void ExtractFile(const std::wstring& name, const std::wstring& target) const = 0;

    virtual bool FileExists(const std::wstring& name) const = 0;
    virtual Names_t FindAllFiles() const = 0;  // that may be copied

    // Names without extension. Throws MapException_t when there is no map.
    virtual Names_t FindAllMaps() const = 0;
    virtual Names_t FindAllDirectories() const = 0;  // search indexes
    virtual Names_t FindAllSort() const = 0;

    // Of the maps that cover the position, the one whose levels suit the resolution best; the
    // first map when none covers it. One thread at a time may ask.
    virtual std::wstring FindBestMap(std::uint32_t productId, const geo::Position_t& position,
                                     std::uint8_t resolution) const = 0;

    virtual glo::AutoPtr<fil::FileIntf_t> OpenFile(const std::wstring& name) const = 0;
    virtual const std::wstring& Path() const = 0;
    virtual bool IsOpen() const = 0;
    virtual bool CompressedMaps() const = 0;  // the subfiles of each map lie in one container

    // What to tell the user when its medium is missing.
    virtual void MediaUnavailableText(const std::wstring& text) = 0;
};

// Copies share the database. An empty handle may only be asked IsOpen().
class MapsDatabase_t {
public:
    MapsDatabase_t() = default;
    explicit MapsDatabase_t(const glo::SmartPtr_t<const MapsDatabaseIntf_t>& database)
        : mDatabase(database) {}

    void CopyFile(const std::wstring& name, const dsk::Directory_t& directory) const {
        mDatabase->CopyFile(name, directory);
    }
    void ExtractFile(const std::wstring& name, const std::wstring& target) const {
        mDatabase->ExtractFile(name, target);
    }
    bool FileExists(const std::wstring& name) const { return mDatabase->FileExists(name); }
    Names_t FindAllFiles() const { return mDatabase->FindAllFiles(); }
    Names_t FindAllMaps() const { return mDatabase->FindAllMaps(); }
    Names_t FindAllDirectories() const { return mDatabase->FindAllDirectories(); }
    Names_t FindAllSort() const { return mDatabase->FindAllSort(); }
    std::wstring FindBestMap(std::uint32_t productId, const geo::Position_t& position,
                             std::uint8_t resolution) const {
        return mDatabase->FindBestMap(productId, position, resolution);
    }
    glo::AutoPtr<fil::FileIntf_t> OpenFile(const std::wstring& name) const {
        return mDatabase->OpenFile(name);
    }
    const std::wstring& Path() const { return mDatabase->Path(); }
    bool IsOpen() const { return mDatabase && mDatabase->IsOpen(); }
    bool CompressedMaps() const { return mDatabase->CompressedMaps(); }
    void MediaUnavailableText(const std::wstring& /*text*/) {}

private:
    glo::SmartPtr_t<const MapsDatabaseIntf_t> mDatabase;
};

// The resolutions that a map has levels for.
struct Resolution_t {
    std::uint8_t minimum = 0;
    std::uint8_t maximum = 0;

    bool operator==(const Resolution_t&) const = default;
};

// The range that holds the resolution, or the more detailed one when both do. When neither does,
// too much detail is better than too little, and after that the nearer range wins.
Resolution_t FindBestResolution(std::uint8_t resolution, const Resolution_t& candidate,
                                const Resolution_t& choice);

// What all databases share: the list of their files, and the choice of a map. A derived class
// names its files while it is built; those that come later are not seen.
class MapsDatabaseImpl_t : public MapsDatabaseIntf_t {
public:
    bool FileExists(const std::wstring& name) const override { return mFiles.contains(name); }
    Names_t FindAllFiles() const override { return {mFiles.begin(), mFiles.end()}; }
    Names_t FindAllMaps() const override;
    Names_t FindAllDirectories() const override { return BaseNames(L".MDR"); }
    Names_t FindAllSort() const override { return BaseNames(L".SRT"); }
    std::wstring FindBestMap(std::uint32_t productId, const geo::Position_t& position,
                             std::uint8_t resolution) const override;
    const std::wstring& Path() const override { return mPath; }
    bool IsOpen() const override { return !mFiles.empty(); }
    bool CompressedMaps() const override { return mByExtension.contains(L".QMP"); }
    void MediaUnavailableText(const std::wstring& /*text*/) override {}

protected:
    explicit MapsDatabaseImpl_t(const std::wstring& path) : mPath(path) {}
    void AddFile(const std::wstring& name);

private:
    struct MapInfo_t {
        std::wstring name;
        geo::Box_t extents{};
        Resolution_t resolution{};
    };

    Names_t BaseNames(const std::wstring& extension) const;
    std::vector<MapInfo_t> MeasureMaps(std::uint32_t productId) const;

    std::wstring mPath;
    std::set<std::wstring> mFiles;
    std::map<std::wstring, std::set<std::wstring>> mByExtension;  // which is in capitals
    mutable std::vector<MapInfo_t> mMaps;                         // all of them, or none yet
};

}  // namespace mpl
