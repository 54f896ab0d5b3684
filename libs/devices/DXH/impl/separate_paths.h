#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>

namespace udb {
class Database_t;
}

namespace dxh {

class DeviceXferIntf_t;
struct TransferContext_t;

// Gives files from several folders places in one folder, where they may be named alike: the second
// "IMG_1.JPG" becomes "IMG_1 (2).JPG". The same file gets the same place again.
//
// No file has to make way for another: the records of any database may name it.
class SeparatePaths_t {
public:
    // The places that the database's waypoints and raster overlays name are taken, even if nothing
    // is there yet.
    SeparatePaths_t(const std::wstring& folder, const udb::Database_t& database);

    struct Place_t {
        std::wstring path;
        bool needsFile;  // false when it has the file already, or was given for it before
    };

    // The place for a file of the device in a folder of this computer.
    Place_t ForReceived(const std::wstring& path, const DeviceXferIntf_t& files,
                        const TransferContext_t& context);
    // The place for a file of this computer in a folder of the device. Letters that FAT volumes
    // refuse become "_".
    Place_t ForSent(const std::wstring& localPath, const DeviceXferIntf_t& files,
                    const TransferContext_t& context);
    // The place for a file that will not come: whatever is there may stay.
    std::wstring ForMissing(const std::wstring& file);

    bool IsInFolder(const std::wstring& path) const { return path.starts_with(mFolder); }

private:
    // Whether the file itself is at a place; unknown when nothing is.
    using IsThere_t = std::function<std::optional<bool>(const std::wstring& place, bool isTaken)>;
    Place_t For(const std::wstring& file, const std::wstring& name, const IsThere_t& isThere);
    void Take(const std::wstring& path);

    std::wstring mFolder;
    std::set<std::wstring> mTaken;  // in upper case: many volumes ignore letter case
    std::map<std::wstring, std::wstring> mPlaces;
};

// Copies a file of the device to its place, and gives that. A cancel throws glo::Terminate_t.
std::wstring ReceiveApart(const DeviceXferIntf_t& files, const std::wstring& path,
                          SeparatePaths_t& places, const TransferContext_t& context);

}  // namespace dxh
