#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ZIP/exception.h"

namespace zip {

// Reads a zip archive from outside. Whatever is wrong with it is InvalidArchiveException_t.
class Archive_t {
public:
    struct Entry_t {
        std::wstring name;  // as stored: it may be absolute, or lead anywhere
        std::uint64_t size = 0;

        std::uint64_t placeInDirectory = 0;
        std::uint64_t number = 0;
    };

    // All that is unpacked from it may come to `limit` bytes.
    Archive_t(const std::wstring& path, std::uint64_t limit);

    const std::vector<Entry_t>& Entries() const { return mEntries; }  // in the stored order

    // An entry must come to the size and the checksum that it states.
    std::string Read(const Entry_t& entry);
    void Extract(const Entry_t& entry, const std::wstring& path);  // also throws what files do

private:
    Entry_t CurrentEntry() const;
    void Unpack(const Entry_t& entry, const std::function<void(std::string_view)>& take);
    void Require(bool holds) const;

    std::wstring mPath;
    std::uint64_t mBytesLeft;
    std::unique_ptr<void, int (*)(void*)> mZip;
    std::vector<Entry_t> mEntries;
};

}  // namespace zip
