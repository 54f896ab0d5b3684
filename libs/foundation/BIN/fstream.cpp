/*
 * Binary file streams for reading, for writing and for both at once. Each passes its work on to
 * mReader, mWriter or both, which keep the positions in mFile, while impl::OpenFile and
 * impl::CloseFile handle the file together with the stream's state. Opening first closes what was
 * open before, then starts the reader or writer at a position. A missing file in ifstream or an
 * unknown mode in fstream shows as badbit, not as an exception.
 */
#include "BIN/fstream.h"

#include <optional>

#include "base/files/path.h"
#include "plat/fs.h"

namespace bin {

namespace {

using Mode_t = fil::FileIntf_t::OpenFor_t;

// Finds the file mode for a combination of stream flags, or nothing if the table lacks it, as for
// in | trunc. The match must be exact, except that ate and binary are masked out first: in | out |
// ate is looked up as in | out and gives OpenForReadWrite. For ate, fstream::open sets the
// position itself.
std::optional<Mode_t> FileMode(std::ios_base::openmode mode) {
    using std::ios_base;
    static const struct {
        ios_base::openmode mode;
        Mode_t fileMode;
    } cModes[] = {
        {ios_base::in, Mode_t::OpenForRead},
        {ios_base::out, Mode_t::OpenForWrite},
        {ios_base::out | ios_base::trunc, Mode_t::OpenForWrite},
        {ios_base::out | ios_base::app, Mode_t::OpenForAppend},
        {ios_base::in | ios_base::out, Mode_t::OpenForReadWrite},
        {ios_base::in | ios_base::out | ios_base::trunc, Mode_t::OpenForReadWriteNew},
        {ios_base::in | ios_base::out | ios_base::app, Mode_t::OpenForReadAppend},
    };
    for (const auto& known : cModes) {
        if (known.mode == (mode & ~(ios_base::ate | ios_base::binary))) {
            return known.fileMode;
        }
    }
    return std::nullopt;
}

}  // namespace

ifstream::ifstream(const std::wstring& path, ShareMode_t share) {
    open(path, share);
}

void ifstream::open(const std::wstring& path, ShareMode_t share) {
    close();
    // Often no error to the caller, so it must not get into the debug log as an exception would.
    if (!plat::fs::Exists(base::file::SystemPath(path))) {
        setstate(badbit);
        return;
    }
    // The reader starts only on a file that was opened.
    if (impl::OpenFile(mFile, *this, path, fil::FileIntf_t::OpenForRead, share)) {
        mReader.Start(0);
    }
}

void ifstream::close() {
    impl::CloseFile(mFile, *this);
}

istream& ifstream::ignore(std::uint64_t count) {
    mReader.Skip(count);
    return *this;
}

// Reads a string just as StringInput does and drops it, so the position ends up where a real read
// would leave it.
istream& ifstream::ignore_string() {
    std::string skipped;
    mReader.ReadString(skipped);
    return *this;
}

int ifstream::peek() {
    return mReader.Peek();
}

istream& ifstream::seekg(std::uint64_t position) {
    mReader.Seek(position);
    return *this;
}

std::int64_t ifstream::tellg() {
    return mReader.Tell();
}

void ifstream::BinInput(void* destination, std::uint64_t count) {
    // Asking for zero bytes counts as a failure here and doesn't reach the reader, whereas
    // fstream::BinInput passes any count on.
    if (count == 0) {
        setstate(failbit);
    } else {
        mReader.Read(destination, count);
    }
}

std::uint64_t ifstream::RemainingSize() {
    return mReader.Remaining();
}

void ifstream::StringInput(std::string& text) {
    mReader.ReadString(text);
}

ofstream::ofstream(const std::wstring& path, ShareMode_t share) {
    open(path, share);
}

void ofstream::open(const std::wstring& path, ShareMode_t share) {
    close();
    // Comes after close(), so that error bits from the earlier file, or from closing it, don't
    // stick to the new one.
    clear();
    impl::OpenFile(mFile, *this, path, fil::FileIntf_t::OpenForWrite, share);
    mWriter.Start(0);
}

void ofstream::close() {
    impl::CloseFile(mFile, *this);
}

ostream& ofstream::seekp(std::uint64_t position) {
    mWriter.Seek(position);
    return *this;
}

std::int64_t ofstream::tellp() {
    return mWriter.Tell();
}

void ofstream::BinOutput(const void* source, std::uint64_t count) {
    mWriter.Write(source, count);
}

ostream& ofstream::seekp(std::int64_t offset, std::ios_base::seekdir direction) {
    mWriter.Seek(offset, direction);
    return *this;
}

// Adds `count` bytes at the end of the file and goes back to where writing stood. In a file of 100
// bytes with the position at 10, expand(20, 0) fills bytes 100 to 119 and returns to 10. The
// position must be taken before the seek to the end, which overwrites it.
ostream& ofstream::expand(std::uint64_t count, unsigned char byte) {
    const std::int64_t position = tellp();
    return seekp(0, std::ios_base::end).fill(static_cast<char>(byte), count).seekp(position);
}

fstream::fstream(const std::wstring& path, std::ios_base::openmode mode, ShareMode_t share) {
    open(path, mode, share);
}

void fstream::open(const std::wstring& path, std::ios_base::openmode mode, ShareMode_t share) {
    close();
    clear();
    const auto fileMode = FileMode(mode);
    // No file is opened for such a mode, and the earlier one is already closed by now.
    if (!fileMode) {
        setstate(badbit);
        return;
    }
    if (impl::OpenFile(mFile, *this, path, *fileMode, share)) {
        // Reader and writer begin at the same place: with ate at the end, so at 100 in a file of
        // 100 bytes, else at 0.
        const std::uint64_t position = (mode & std::ios_base::ate) != 0 ? mFile.Size() : 0;
        mReader.Start(position);
        mWriter.Start(position);
    }
}

void fstream::close() {
    impl::CloseFile(mFile, *this);
}

istream& fstream::ignore(std::uint64_t count) {
    mReader.Skip(count);
    return *this;
}

istream& fstream::ignore_string() {
    std::string skipped;
    mReader.ReadString(skipped);
    return *this;
}

int fstream::peek() {
    return mReader.Peek();
}

// Moves only the reader, as seekp moves only the writer. A std::fstream has one joint position for
// both, so code that comes from there must set each one it uses.
istream& fstream::seekg(std::uint64_t position) {
    mReader.Seek(position);
    return *this;
}

std::int64_t fstream::tellg() {
    return mReader.Tell();
}

void fstream::BinInput(void* destination, std::uint64_t count) {
    mReader.Read(destination, count);
}

std::uint64_t fstream::RemainingSize() {
    return mReader.Remaining();
}

void fstream::StringInput(std::string& text) {
    mReader.ReadString(text);
}

ostream& fstream::seekp(std::uint64_t position) {
    mWriter.Seek(position);
    return *this;
}

std::int64_t fstream::tellp() {
    return mWriter.Tell();
}

void fstream::BinOutput(const void* source, std::uint64_t count) {
    mWriter.Write(source, count);
    // The reader works on the same file, so it must hear of each write, or it could go on with
    // what it knew of the file before. The call follows the write, when the new bytes have been
    // handed over.
    mReader.FileChanged();
}

ostream& fstream::seekp(std::int64_t offset, std::ios_base::seekdir direction) {
    mWriter.Seek(offset, direction);
    return *this;
}

istream& fstream::seekg(std::int64_t offset, std::ios_base::seekdir direction) {
    mReader.Seek(offset, direction);
    return *this;
}

// Works as ofstream::expand does. The seeks go to the writer, so the reading position is not
// restored here.
ostream& fstream::expand(std::uint64_t count, unsigned char byte) {
    const std::int64_t position = tellp();
    return seekp(0, std::ios_base::end).fill(static_cast<char>(byte), count).seekp(position);
}

}  // namespace bin
