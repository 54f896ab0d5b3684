#pragma once

#include <string>

#include "MTP/objects/object.h"

// The names of a file while it replaces another one. MTP can't do that in one step, and a cable may
// be pulled at any moment, so each name tells how far the file has come:
//
//     a.gpx.unfinished-6c1f40      Some of it has arrived. Nothing takes this for data.
//     a.gpx.complete-6c1f40.gpx    All of it has arrived. Without an "a.gpx" beside it, it is that.
//     a.gpx                        The old one is gone.
//
// Nobody types the first two, so they are ours.
namespace mtp {

std::wstring UnfinishedName(const std::wstring& name);
std::wstring CompleteName(const std::wstring& name);
bool IsUnfinishedName(const std::wstring& name);
// The "a.gpx" of a complete file; empty for any other name.
std::wstring NameOfComplete(const std::wstring& name);

inline bool IsArrivingName(const std::wstring& name) {
    return IsUnfinishedName(name) || !NameOfComplete(name).empty();
}

// Whether the file that a complete one replaces still lies in their folder. One that is spelled
// otherwise may be another file.
bool IsOldFileThere(const FileSystemMap_t& tree, const Object_t& folder,
                    const std::wstring& completeName);

// False for a name so long that a device could refuse or cut the other two.
bool HasArrivingNames(const std::wstring& name);

}  // namespace mtp
