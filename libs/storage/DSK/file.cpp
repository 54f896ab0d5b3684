/*
 * Gives each caller its own position and mode on an entry of a directory, whose FileBuffer_t holds
 * the content. Open() finds or creates the entry, binds the object to it and opens it; Close()
 * releases it again. Calls in between reach the buffer through BoundBuffer(), OpenBuffer() or
 * WritableBuffer(), which throw when the object's state doesn't allow the call. Copies into an
 * image first check that the target is writable and has room, then run chunk by chunk from start
 * to start.
 */
#include "DSK/file.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "BIN/fstream.h"
#include "DSK/disk.h"
#include "DSK/impl/directory_impl.h"
#include "DSK/impl/priv_partition.h"
#include "FIL/error.h"

namespace dsk {

namespace {

// Many whole blocks of the usual sizes. The C library splits each write to a host file in two,
// which makes copying in smaller chunks noticeably slower.
constexpr std::uint64_t gcCopyChunkSize = 1024 * 1024;

// Calls `move(chunk, count)` until so many bytes have moved.
template <typename Move>
void InChunks(std::uint64_t size, Move move) {
    const auto chunk = std::make_unique_for_overwrite<char[]>(std::min(size, gcCopyChunkSize));
    // 2,200,001 bytes move as two chunks of 1,048,576 and one of 102,849. For size 0 `move` is not
    // called at all.
    for (std::uint64_t done = 0; done < size; done += gcCopyChunkSize) {
        move(chunk.get(), std::min(size - done, gcCopyChunkSize));
    }
}

void CheckHostFile(const bin::ios& stream, const std::wstring& path) {
    if (stream.fail()) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
}

}  // namespace

File_t::File_t() = default;

File_t::File_t(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode)
    : File_t(name, directory, mode, nullptr) {}

File_t::File_t(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode,
               const glo::SmartPtr_t<Disk_t>& disk)
    : mDisk(disk) {
    Open(name, directory, mode);
}

// Binds to the same entry, but starts at 0 with no window loaded. Sharing mDisk lets the copy
// outlive `reader`.
File_t::File_t(const File_t& reader) : FileIntf_t(), mDisk(reader.mDisk), mBuffer(reader.mBuffer) {
    base::Assert(reader.mIsOpen && reader.mMode == ReadMode);
    Open(ReadMode);
}

File_t::~File_t() {
    try {
        File_t::Close();
    } catch (...) {  // the directory stays changed, and is flushed again by Commit()
    }
}

std::wstring File_t::Make8Dot3(const std::wstring& name) {
    // Without a dot the base is the whole name. "A.TXT" gives 1 and 3; "ABC." gives 3 and 0 and
    // loses its dot. "A.B.C" passes, as "B.C" counts as an extension of 3.
    const std::size_t baseLength = std::min(name.find(L'.'), name.size());
    const std::size_t extensionLength = name.size() - std::min(baseLength + 1, name.size());
    if (baseLength > gcMaxBaseNameLength || extensionLength > gcMaxExtensionLength) {
        throw fil::BadFileName_t(__FILE__, __LINE__, name);
    }
    return extensionLength == 0 ? name.substr(0, baseLength) : name;
}

void File_t::Open(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode) {
    // Looked up before Close(), so a missing name leaves the object on its present file. Close()
    // must still come before the new open: a writer that reopens its own file to read would be in
    // its own way.
    FileBuffer_t* const entry = mode == ReadMode ? directory.Impl().GetFileBuffer(name)
                                                 : &directory.Impl().CreateFileBuffer(name, false);
    if (entry == nullptr) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, name);
    }
    Close();
    mBuffer = entry;
    Open(mode);
}

void File_t::Open(OpenMode_t mode) {
    if (mBuffer == nullptr) {
        throw fil::BadFile_t(__FILE__, __LINE__, std::wstring());
    }
    if (mode != ReadMode && IsDirectory()) {
        throw fil::BadFile_t(__FILE__, __LINE__, Name());
    }
    // The old access goes first, since a writer excludes even itself as a reader. If the new one
    // is then refused, the object stays bound but closed.
    if (std::exchange(mIsOpen, false)) {
        mBuffer->Close();
    }
    mBuffer->Open(mode == ReadMode ? FileBuffer_t::AccessMode_t::Read
                                   : FileBuffer_t::AccessMode_t::Write);
    mIsOpen = true;
    mMode = mode;
    // WriteMode and AppendMode differ in their start only; an appending file may seek back and
    // overwrite.
    mPosition = mode == AppendMode ? Size() : 0;
    // Others may have written since the window was filled.
    mWindowStart.reset();
}

void File_t::Close() {
    // Both members are cleared before the buffer's Close(), which can throw. A second call, such
    // as the destructor's, then does nothing.
    FileBuffer_t* const buffer = std::exchange(mBuffer, nullptr);
    if (std::exchange(mIsOpen, false)) {
        buffer->Close();
    }
}

const std::wstring& File_t::Name() const {
    return BoundBuffer().Name();
}

std::uint64_t File_t::Size() const {
    return BoundBuffer().Size();
}

bool File_t::IsReadOnly() const {
    return BoundBuffer().IsReadOnly();
}

bool File_t::IsDirectory() const {
    return BoundBuffer().IsDirectory();
}

bool File_t::IsStored() const {
    // Asks for the last byte only. An empty file has none, and Size() - 1 would wrap round.
    return Size() == 0 || BoundBuffer().IsStored(Size() - 1);
}

File_t::OpenMode_t File_t::OpenMode() const {
    OpenBuffer();
    return mMode;
}

std::uint64_t File_t::CurrentPosition() const {
    OpenBuffer();
    return mPosition;
}

bool File_t::EndOfFile() const {
    return mPosition >= OpenBuffer().Size();
}

// A position before the start wraps round to one beyond any end.
std::uint64_t File_t::RelativeSeek(std::int64_t distance) {
    return AbsoluteSeek(mPosition + static_cast<std::uint64_t>(distance));
}

std::uint64_t File_t::AbsoluteSeek(std::uint64_t position) {
    // The size itself is a valid position, the one for appending. Nothing beyond it is, so a write
    // can't leave a gap.
    if (position > OpenBuffer().Size()) {
        throw fil::BadFilePosition_t(__FILE__, __LINE__, Name(), position);
    }
    mPosition = position;
    return position;
}

std::uint64_t File_t::Read(void* destination, std::uint64_t count) {
    OpenBuffer().Read(destination, count, mPosition);
    return count;
}

std::uint64_t File_t::ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) {
    AbsoluteSeek(offset);
    return Read(destination, count);
}

void File_t::Write(const void* source, std::uint64_t count) {
    WritableBuffer().Write(source, count, mPosition);
}

void File_t::Truncate() {
    WritableBuffer().Truncate(mPosition);
}

void File_t::CopyFrom(File_t& source) {
    base::Assert(&source != this);
    PrepareToReceive(source.Size());
    File_t reader;
    if (!source.IsOpen()) {
        // Bound by hand, as there is no directory here to look a name up in. `source` itself stays
        // closed, and the destructor of `reader` ends the access, also after an exception.
        reader.mBuffer = source.mBuffer;
        reader.Open(ReadMode);
    }
    File_t& from = source.IsOpen() ? source : reader;
    from.AbsoluteSeek(0);
    InChunks(from.Size(), [&](char* chunk, std::uint64_t count) {
        from.Read(chunk, count);
        Write(chunk, count);
    });
}

unsigned int File_t::GetBuffer(const unsigned char*& bytes, unsigned int* back) {
    bytes = nullptr;
    if (!mIsOpen || mMode != ReadMode || mPosition > Size()) {
        return 0;
    }
    // In a file of 1000 bytes, position 700 gives offset 188, start 512 and length 488. The result
    // is 300, and `back` is 189, as both count the byte at the position.
    const auto offset = static_cast<unsigned int>(mPosition % cWindowSize);
    const std::uint64_t start = mPosition - offset;
    const auto length =
        static_cast<unsigned int>(std::min<std::uint64_t>(cWindowSize, Size() - start));
    // A loaded window stays good while the file is open for reading, since no writer is let in.
    if (mWindowStart != start && !LoadWindow(start, length)) {
        return 0;
    }
    bytes = mWindow.data() + offset;
    if (back != nullptr) {
        *back = offset + 1;
    }
    return length - offset;
}

glo::AutoPtr<fil::FileIntf_t> File_t::CloneForRead() const {
    return glo::AutoPtr<fil::FileIntf_t>(new File_t(*this));
}

FileBuffer_t& File_t::BoundBuffer() const {
    if (mBuffer == nullptr) {
        throw fil::FileNotOpen_t(__FILE__, __LINE__, std::wstring());
    }
    return *mBuffer;
}

FileBuffer_t& File_t::OpenBuffer() const {
    if (!mIsOpen) {
        throw fil::FileNotOpen_t(__FILE__, __LINE__, Name());
    }
    return *mBuffer;
}

FileBuffer_t& File_t::WritableBuffer() const {
    if (!mIsOpen || mMode == ReadMode) {
        throw fil::BadFile_t(__FILE__, __LINE__, Name());
    }
    return *mBuffer;
}

// The old content is not touched for a copy that can't be finished.
void File_t::PrepareToReceive(std::uint64_t size) {
    WritableBuffer().CheckRoomFor(size);
    mPosition = 0;
}

bool File_t::LoadWindow(std::uint64_t start, std::uint64_t length) {
    // A read that breaks off may leave the array half filled, which must not pass for a loaded
    // window.
    mWindowStart.reset();
    try {
        std::uint64_t position = start;
        mBuffer->Read(mWindow.data(), length, position);
    } catch (const fil::MediaUnavailable_t&) {
        throw;
    } catch (const base::except::Exception_t&) {
        // Other read errors become an empty window, but bytes lost in a write must not go
        // unnoticed.
        if (mBuffer->Partition().Storage().HasLostBytes()) {
            throw;
        }
        return false;
    }
    mWindowStart = start;
    return true;
}

void CopyDskFile(const std::wstring& from, File_t& to) {
    // Called for its check alone: a reader is refused before the host file is opened.
    to.WritableBuffer();
    bin::ifstream in(from);
    CheckHostFile(in, from);
    to.PrepareToReceive(in.size());
    InChunks(in.size(), [&](char* chunk, std::uint64_t count) {
        in.BinInput(chunk, count);
        CheckHostFile(in, from);
        to.Write(chunk, count);
    });
}

void CopyDskFile(File_t& from, const std::wstring& to) {
    from.AbsoluteSeek(0);
    bin::ofstream out(to);
    CheckHostFile(out, to);
    InChunks(from.Size(), [&](char* chunk, std::uint64_t count) {
        from.Read(chunk, count);
        CheckHostFile(out.write(chunk, count), to);
    });
    // The last bytes may still wait in the stream's buffer, so a full host disk may show only now.
    out.close();
    CheckHostFile(out, to);
}

}  // namespace dsk
