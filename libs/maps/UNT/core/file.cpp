/*
 * Gives page-wise access to an opened fil::FileIntf_t. LoadPage borrows the file's own buffer if
 * it can and otherwise reads into a page held by Source_t. mdb_fread_window joins such pages into
 * one block and moves the position along. Exceptions from the file end here, as a size of zero or
 * an empty page.
 */
#include "UNT/core/file.h"

#include <exception>
#include <utility>
#include <vector>

#include "FIL/file.h"

namespace unt {
namespace {

constexpr std::size_t cOwnPageSize = 4096;

// Positions from gcFilePosLimit on are cut off. A file that cannot tell its size counts as empty.
FilePos_t ReachableSize(const fil::FileIntf_t& file) {
    try {
        return std::min(file.Size(), gcFilePosLimit);
    } catch (const std::exception&) {
        return 0;
    }
}

}  // namespace

struct File_t::Source_t : State_t {
    Source_t(std::unique_ptr<fil::FileIntf_t> opened, std::function<void()> onError)
        : file(std::move(opened)), failed(std::move(onError)) {
        size = ReachableSize(*file);
    }

    Page_t BorrowPage(FilePos_t pos) {
        const unsigned char* bytes = nullptr;
        unsigned int back = 1;  // counts the byte at `pos` too
        file->AbsoluteSeek(pos);
        // Cut at `size`, since the buffer may reach past the limit on positions.
        const std::size_t ahead = std::min<FilePos_t>(file->GetBuffer(bytes, &back), size - pos);
        if (ahead == 0) {
            return {};
        }
        // `back` is clamped so that the page cannot start before the file does. At position 100, a
        // `back` of 21 means 20 earlier bytes, and the page starts at 80.
        const std::size_t before = std::clamp<FilePos_t>(back, 1, pos + 1) - 1;
        return {pos - before, Bytes_t(bytes - before, before + ahead)};
    }

    // For a file that keeps no bytes ready.
    Page_t ReadPage(FilePos_t pos) {
        // Position 5000 lies in the page from 4096, at offset 904. The read must bring more than
        // 904 bytes, or the page would lack the wanted one and is returned empty.
        const FilePos_t start = pos - pos % cOwnPageSize;
        ownPage.resize(std::min<FilePos_t>(cOwnPageSize, size - start));
        const std::uint64_t count = file->ReadAt(start, ownPage.data(), ownPage.size());
        return count > pos - start ? Page_t{start, Bytes_t(ownPage).first(count)} : Page_t{};
    }

    std::unique_ptr<fil::FileIntf_t> file;
    std::function<void()> failed;
    std::vector<std::uint8_t> ownPage;
};

File_t::File_t(std::unique_ptr<fil::FileIntf_t> file, std::function<void()> failed) {
    if (file) {
        mState = std::make_shared<Source_t>(std::move(file), std::move(failed));
    }
}

File_t::Page_t File_t::LoadPage(FilePos_t pos) const {
    if (pos >= Size()) {
        return {};
    }
    auto& source = static_cast<Source_t&>(*mState);
    source.page = {};  // its bytes die now, whatever comes of the read
    try {
        source.page = source.BorrowPage(pos);
        if (source.page.bytes.empty()) {
            source.page = source.ReadPage(pos);
        }
    } catch (const std::exception&) {
        if (source.failed) {
            source.failed();
        }
        return {};
    }
    return source.page;
}

// Fails if the handle was already empty.
Status_t mdb_fclose(File_t& file) {
    return std::exchange(file, {}) ? Status_t::Ok : Status_t::Failure;
}

// Copies page by page and fills what could not be read with zeros. Asking for 10 bytes when 4 are
// left gives a count of 4, six zeros and Ok; asking at the very end fails.
Status_t mdb_fread_window(const File_t& file, FilePos_t pos, std::span<std::uint8_t> bytes,
                          std::size_t& count) {
    count = 0;
    while (count < bytes.size()) {
        const Bytes_t ready = mdb_get_fbuf(file, pos + count);
        if (ready.empty()) {
            break;
        }
        const std::size_t part = std::min(ready.size(), bytes.size() - count);
        std::copy_n(ready.begin(), part, bytes.begin() + count);
        count += part;
        file.MoveTo(pos + count);
    }
    std::ranges::fill(bytes.subspan(count), 0);
    const bool stoppedAtTheEnd = count > 0 && pos + count == file.Size();
    return file && (count == bytes.size() || stoppedAtTheEnd) ? Status_t::Ok : Status_t::Failure;
}

// The end of the file itself is a valid position.
Status_t mdb_fseek(const File_t& file, FilePos_t pos) {
    if (!file || pos > file.Size()) {
        return Status_t::Failure;
    }
    file.MoveTo(pos);
    return Status_t::Ok;
}

}  // namespace unt
