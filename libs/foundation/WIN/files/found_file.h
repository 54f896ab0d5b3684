#pragma once

#include <cstdint>
#include <string>

#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "GLO/time.h"
#include "base/files/found_file.h"

namespace win {

// Walks through the entries of a folder whose names match a pattern:
//
//     for (FoundFile_t found(folder + L"*.gpx"); found.IsValid(); ++found) {
//         Import(folder + found.Name());
//     }
//
// "*" stands for any characters, "?" for one, and letter case does not matter; an entry spelled
// exactly like the pattern comes first. So a path without wildcards finds the name under which the
// volume keeps that entry. Hidden entries are found too, "." and ".." never.
//
// The folder is read once, when the walk begins. A missing one, or none that matches, is no error.
// What is asked about an entry follows links.
class FoundFile_t : public glo::NonCopyable_t {
public:
    FoundFile_t() = default;
    explicit FoundFile_t(const std::wstring& path) { Open(path); }
    virtual ~FoundFile_t() = default;

    void Open(const std::wstring& path);
    void Close() { mFound.Close(); }

    // Whether there is a current entry. Without one, asking about it gives nothing or ends the
    // process.
    bool IsValid() const { return mFound.IsValid(); }
    bool IsReady() const { return mFound.IsReady(); }
    FoundFile_t& operator++();

    std::wstring Name() const { return mFound.Name(); }
    bool IsDirectory() const { return mFound.IsDirectory(); }
    std::uint64_t Size() const;  // 0 when it cannot be read, like the times
    glo::Time_t ModificationDate() const;
    glo::Optional_t<glo::Time_t> CreationDate() const;  // always known

private:
    base::file::FoundFile_t mFound;
};

// FoundFile_t under the name that code written for platform strings uses.
class MacFoundFile_t : public FoundFile_t {
public:
    using FoundFile_t::FoundFile_t;
    std::wstring NSName() const { return Name(); }
};

}  // namespace win
