/*
 * Lists the entries of a zip archive through minizip when it is opened, then unpacks single ones
 * on request. The constructor walks the directory once and keeps each entry's place in it, so that
 * a later read can jump straight there. Read and Extract differ only in where the blocks go: both
 * run through Unpack, which draws on one allowance of bytes for the whole object. They share one
 * handle with one current entry, so calls must not overlap.
 */
#include "ZIP/archive.h"

#include <unzip.h>

#include "FIL/file.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace zip {

namespace {

constexpr unsigned int cBlockSize = 64 * 1024;

}  // namespace

Archive_t::Archive_t(const std::wstring& path, std::uint64_t limit)
    : mPath(path),
      mBytesLeft(limit),
      mZip(unzOpen64(base::file::SystemPath(path).c_str()), unzClose) {
    unz_global_info64 info;
    Require(mZip && unzGetGlobalInfo64(mZip.get(), &info) == UNZ_OK);
    for (std::uint64_t number = 0; number < info.number_entry; ++number) {
        Require((number == 0 ? unzGoToFirstFile : unzGoToNextFile)(mZip.get()) == UNZ_OK);
        mEntries.push_back(CurrentEntry());
    }
}

std::string Archive_t::Read(const Entry_t& entry) {
    std::string content;
    Unpack(entry, [&](std::string_view block) { content += block; });
    return content;
}

void Archive_t::Extract(const Entry_t& entry, const std::wstring& path) {
    fil::File_t file(path, fil::File_t::OpenForWrite);
    Unpack(entry, [&](std::string_view block) { file.Write(block.data(), block.size()); });
    file.Close();
}

Archive_t::Entry_t Archive_t::CurrentEntry() const {
    unz_file_info64 info;
    const auto describe = [&](char* name, std::size_t size) {
        Require(unzGetCurrentFileInfo64(mZip.get(), &info, name, size, nullptr, 0, nullptr, 0) ==
                UNZ_OK);
    };
    // The first call has no buffer and only learns the length of the name. The second fills a
    // string of just that length.
    describe(nullptr, 0);
    std::string name(info.size_filename, '\0');
    describe(name.data(), name.size());
    unz64_file_pos place;
    Require(unzGetFilePos64(mZip.get(), &place) == UNZ_OK);
    return {plat::ReadableWide(name), info.uncompressed_size, place.pos_in_zip_directory,
            place.num_of_file};
}

// The library stops at the stated size. Data that go on beyond it fail the checksum.
void Archive_t::Unpack(const Entry_t& entry, const std::function<void(std::string_view)>& take) {
    // The stated size is charged before any data is unpacked, and again each time the same entry
    // is read. Comparing first keeps the subtraction from wrapping below zero.
    Require(entry.size <= mBytesLeft);
    mBytesLeft -= entry.size;
    const unz64_file_pos place{entry.placeInDirectory, entry.number};
    Require(unzGoToFilePos64(mZip.get(), &place) == UNZ_OK &&
            unzOpenCurrentFile(mZip.get()) == UNZ_OK);
    std::string block(cBlockSize, '\0');
    for (std::uint64_t left = entry.size; left > 0;) {
        const int count = unzReadCurrentFile(mZip.get(), block.data(), cBlockSize);
        // A count of 0 means that the data ended before the stated size, and a negative one is an
        // error. Without this check the loop might not end, or `left` might wrap.
        Require(count > 0 && static_cast<std::uint64_t>(count) <= left);
        take(std::string_view(block).substr(0, count));
        left -= count;
    }
    // minizip reports a wrong checksum only here, once the entry was read to its end. `take` has
    // had all the blocks by then.
    Require(unzCloseCurrentFile(mZip.get()) == UNZ_OK);
}

void Archive_t::Require(bool holds) const {
    if (!holds) {
        throw InvalidArchiveException_t(__FILE__, __LINE__, L"Invalid archive", mPath);
    }
}

}  // namespace zip
