/*
 * Makes and recognises the two marked names that a file bears while it replaces another one. A
 * complete name is recognised by taking it apart and building it again, so both directions stay in
 * agreement.
 */
#include "MTP/objects/arriving_file.h"

#include "MTP/data/data_stream.h"
#include "base/files/path.h"

namespace mtp {

namespace {

constexpr std::wstring_view cUnfinished = L".unfinished-6c1f40";
constexpr std::wstring_view cComplete = L".complete-6c1f40";
constexpr std::size_t cLongestName = 255;  // bytes, on the file systems of many devices

}  // namespace

std::wstring UnfinishedName(const std::wstring& name) {
    return name + std::wstring(cUnfinished);
}

std::wstring CompleteName(const std::wstring& name) {
    return name + std::wstring(cComplete) + base::file::PathComponents_t(name).extension;
}

bool IsUnfinishedName(const std::wstring& name) {
    // The mark alone is no name of a file, hence the comparison of the sizes.
    return name.size() > cUnfinished.size() && name.ends_with(cUnfinished);
}

std::wstring NameOfComplete(const std::wstring& name) {
    const std::size_t mark = name.rfind(cComplete);
    const std::wstring own = mark == name.npos ? std::wstring() : name.substr(0, mark);
    // The extension has to agree: "a.gpx.complete-6c1f40.txt" gives nothing, because "a.gpx" would
    // end in ".gpx".
    return !own.empty() && CompleteName(own) == name ? own : std::wstring();
}

bool IsOldFileThere(const FileSystemMap_t& tree, const Object_t& folder,
                    const std::wstring& completeName) {
    const std::wstring name = NameOfComplete(completeName);
    const Object_t* const old = name.empty() ? nullptr : tree.FindIn(folder, name);
    return old != nullptr && old->name == name;  // the exact spelling is found first
}

bool HasArrivingNames(const std::wstring& name) {
    for (const std::wstring& arriving : {UnfinishedName(name), CompleteName(name)}) {
        // The marks count: 236 bytes that end in ".gpx" grow by 16 + 4 to 256 and are refused.
        if (!FitsMtpString(arriving) || base::file::SystemPath(arriving).size() > cLongestName) {
            return false;
        }
    }
    return true;
}

}  // namespace mtp
