#include "DSK/impl/directory_impl.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <utility>

#include "BIN/memstream.h"
#include "DSK/error.h"
#include "DSK/impl/directory_record.h"
#include "DSK/impl/file_buffer_stream.h"
#include "DSK/impl/priv_partition.h"
#include "FIL/error.h"

namespace dsk {

namespace {

constexpr unsigned int gcMaxDepth = 100;

std::vector<std::uint16_t> FirstBlocks(std::uint64_t count) {
    std::vector<std::uint16_t> blocks(count);
    std::iota(blocks.begin(), blocks.end(), 0);
    return blocks;
}

// Other names would be read back as something else.
bool IsStorableName(const std::wstring& name) {
    return !name.empty() && std::ranges::all_of(name, [](wchar_t character) {
        return character > L' ' && character <= L'~';
    });
}

// Keeps the file of a directory open for a while. Closing such a file flushes nothing.
class OpenRecords_t : public glo::NonCopyable_t {
public:
    OpenRecords_t(FileBuffer_t& buffer, FileBuffer_t::AccessMode_t mode) : mBuffer(buffer) {
        mBuffer.Open(mode);
    }
    ~OpenRecords_t() { mBuffer.Close(); }

private:
    FileBuffer_t& mBuffer;
};

// Joins the records of each file.
std::vector<FileDescription_t> FilesOf(const std::set<DirectoryRecord_t>& records) {
    std::vector<FileDescription_t> files;
    unsigned int nextSequence = 0;
    for (const DirectoryRecord_t& record : records) {
        if (record.Sequence() == 0) {
            files.push_back(record.Description());
        } else if (record.Sequence() == nextSequence && record.Name() == files.back().name) {
            record.AppendBlockList(files.back().blocks);
        } else {
            throw BadStream_t(__FILE__, __LINE__, L"a record of a file is missing");
        }
        nextSequence = record.Sequence() + 1u;
    }
    return files;
}

// The records of the root directory for itself come first. They can be read before its blocks are
// known, because those are the first of the partition.
std::set<DirectoryRecord_t> ReadOwnRecordsOfRoot(PrivPartition_t& partition) {
    const BootRecord_t& boot = partition.BootRecord();
    std::set<DirectoryRecord_t> records;
    std::uint64_t end = boot.Sectors();
    for (std::uint64_t sector = boot.directoryStartSector; sector < end; ++sector) {
        Sector_t bytes;
        partition.Cache().Read(sector * gcSectorSize, bytes);
        bin::imemstream in(bytes.data(), bytes.size());
        DirectoryRecord_t record = DirectoryRecord_t::Read(in);
        if (record.IsBlank() || !record.Name().empty()) {
            break;
        }
        if (record.Sequence() != records.size()) {
            throw BadStream_t(__FILE__, __LINE__, L"the root directory's records are out of order");
        }
        records.insert(std::move(record));
        end = std::min(end, records.begin()->Description().size / gcSectorSize);
    }
    return records;
}

FileDescription_t ReadRootDescription(PrivPartition_t& partition) {
    const std::set<DirectoryRecord_t> records = ReadOwnRecordsOfRoot(partition);
    const std::uint64_t startSector = partition.BootRecord().directoryStartSector;
    if (records.empty() || startSector == 0 ||
        records.begin()->Description().size / gcSectorSize <= startSector) {
        throw BadStream_t(__FILE__, __LINE__, L"the root directory lacks its own record");
    }
    FileDescription_t root = FilesOf(records).front();
    if (root.blocks != FirstBlocks(root.blocks.size())) {
        throw BadStream_t(__FILE__, __LINE__, L"the root directory is not on the first blocks");
    }
    root.isDirectory = true;
    return root;
}

// Of two records with the same name and sequence number, the first one counts.
std::set<DirectoryRecord_t> ReadRecords(FileBuffer_t& directory, std::uint64_t position) {
    const std::uint64_t blockSize = directory.Partition().BootRecord().BlockSize();
    const OpenRecords_t open(directory, FileBuffer_t::AccessMode_t::Read);
    IFileBufStream_t in(directory, position);
    std::set<DirectoryRecord_t> records;
    while (in.RemainingSize() > 0) {
        position = static_cast<std::uint64_t>(in.tellg());
        if (!directory.IsStored(position)) {  // a damaged size may promise gigabytes of nothing
            in.ignore(blockSize - position % blockSize);
        } else if (DirectoryRecord_t record = DirectoryRecord_t::Read(in); !record.IsBlank()) {
            records.insert(records.end(), std::move(record));
        }
    }
    return records;
}

}  // namespace

std::unique_ptr<DirectoryImpl_t> DirectoryImpl_t::ReadRoot(PrivPartition_t& partition) {
    std::unique_ptr<DirectoryImpl_t> root(
        new DirectoryImpl_t(partition, ReadRootDescription(partition)));
    root->Read();
    return root;
}

std::unique_ptr<DirectoryImpl_t> DirectoryImpl_t::MakeRoot(PrivPartition_t& partition,
                                                           std::uint64_t blockCount,
                                                           bool isReadOnly) {
    std::unique_ptr<DirectoryImpl_t> root(
        new DirectoryImpl_t(partition, {.name = {},
                                        .isDirectory = true,
                                        .isReadOnly = isReadOnly,
                                        .size = blockCount * partition.BootRecord().BlockSize(),
                                        .blocks = FirstBlocks(blockCount)}));
    root->MarkChanged();
    return root;
}

std::unique_ptr<DirectoryImpl_t> DirectoryImpl_t::CopyRoot(PrivPartition_t& partition,
                                                           const DirectoryImpl_t& other) {
    std::unique_ptr<DirectoryImpl_t> root(
        new DirectoryImpl_t(partition, other.mBuffer->Description()));
    for (const auto& [name, entry] : other.mFiles) {
        root->AddStoredEntry(entry->Description());
    }
    return root;
}

FileBuffer_t* DirectoryImpl_t::GetFileBuffer(const std::wstring& name) const {
    const auto found = mFiles.find(File_t::Make8Dot3(name));
    return found == mFiles.end() ? nullptr : found->second.get();
}

DirectoryImpl_t* DirectoryImpl_t::GetSubDirectory(const std::wstring& name) const {
    const auto found = mSubDirectories.find(File_t::Make8Dot3(name));
    return found == mSubDirectories.end() ? nullptr : found->second.get();
}

FileBuffer_t& DirectoryImpl_t::CreateFileBuffer(const std::wstring& name, bool isDirectory) {
    const std::wstring shortName = File_t::Make8Dot3(name);
    if (!IsStorableName(shortName)) {
        throw fil::BadFileName_t(__FILE__, __LINE__, name);
    }
    if (FileBuffer_t* existing = GetFileBuffer(shortName)) {
        return *existing;
    }
    CheckChangeable();
    FileBuffer_t& entry = AddEntry({.name = shortName, .isDirectory = isDirectory, .blocks = {}});
    MarkChanged();
    try {
        Flush();
    } catch (...) {  // left here, an entry without room would fail every later flush too
        mFiles.erase(shortName);
        throw;
    }
    return entry;
}

DirectoryImpl_t& DirectoryImpl_t::CreateDirectory(const std::wstring& name) {
    const FileBuffer_t* existing = GetFileBuffer(name);
    if ((existing != nullptr && existing != mBuffer) || mDepth == gcMaxDepth) {
        throw fil::BadFile_t(__FILE__, __LINE__, File_t::Make8Dot3(name));
    }
    return AddSubDirectory(CreateFileBuffer(name, /*isDirectory=*/true));
}

void DirectoryImpl_t::Remove(FileBuffer_t& entry) {
    CheckChangeable();
    if (!IsRoot()) {
        Parent()->CheckChangeable();  // it stores the size of this directory
    }
    entry.CheckClosed();
    entry.Truncate(0);
    const std::wstring name = entry.Name();
    mSubDirectories.erase(name);
    mFiles.erase(name);
    MarkChanged();
    Flush();
}

void DirectoryImpl_t::CheckChangeable() const {
    mPartition.Storage().CheckWritable();
    if (!IsRoot() && mBuffer->IsReadOnly()) {
        throw fil::BadFile_t(__FILE__, __LINE__, Name());
    }
}

void DirectoryImpl_t::CheckAllClosed() const {
    for (const auto& [name, entry] : mFiles) {
        entry->CheckClosed();
    }
    for (const auto& [name, directory] : mSubDirectories) {
        directory->CheckAllClosed();
    }
}

void DirectoryImpl_t::Flush() {
    if (mIsSuspended) {
        return;
    }
    WriteIfChanged();
    if (!IsRoot() && mBuffer->TakeChanged()) {
        Parent()->Flush();
    }
}

void DirectoryImpl_t::FlushTree() {
    for (const auto& [name, directory] : mSubDirectories) {
        directory->FlushTree();
    }
    WriteIfChanged();
}

DirectoryImpl_t::DirectoryImpl_t(PrivPartition_t& partition, FileDescription_t root)
    : mPartition(partition), mDepth(0), mBuffer(&AddEntry(std::move(root))) {}

DirectoryImpl_t::DirectoryImpl_t(FileBuffer_t& buffer, unsigned int depth)
    : mPartition(buffer.Partition()), mDepth(depth), mBuffer(&buffer) {}

std::uint64_t DirectoryImpl_t::FirstRecordPosition() const {
    return IsRoot() ? mPartition.BootRecord().directoryStartSector * gcSectorSize : 0;
}

void DirectoryImpl_t::Read() {
    if (mDepth > gcMaxDepth) {
        throw BadStream_t(__FILE__, __LINE__, L"directories are nested too deep");
    }
    if (mBuffer->Size() % gcRecordSize != 0) {
        throw fil::BadFile_t(__FILE__, __LINE__, Name());
    }
    for (FileDescription_t& file : FilesOf(ReadRecords(*mBuffer, FirstRecordPosition()))) {
        AddStoredEntry(std::move(file));
    }
}

void DirectoryImpl_t::AddStoredEntry(FileDescription_t file) {
    file.name = File_t::Make8Dot3(file.name);
    if (file.name.empty() && !IsRoot()) {
        throw BadStream_t(__FILE__, __LINE__, L"a file has no name");
    }
    if (mFiles.contains(file.name)) {  // the root itself, or "A." beside "A"
        return;
    }
    FileBuffer_t& entry = AddEntry(std::move(file));
    if (entry.IsDirectory()) {
        AddSubDirectory(entry).Read();
    }
}

FileBuffer_t& DirectoryImpl_t::AddEntry(FileDescription_t file) {
    auto entry = std::make_unique<FileBuffer_t>(std::move(file), *this, mPartition);
    const std::wstring& name = entry->Name();
    return *mFiles.emplace(name, std::move(entry)).first->second;
}

DirectoryImpl_t& DirectoryImpl_t::AddSubDirectory(FileBuffer_t& entry) {
    std::unique_ptr<DirectoryImpl_t> directory(new DirectoryImpl_t(entry, mDepth + 1));
    return *mSubDirectories.emplace(entry.Name(), std::move(directory)).first->second;
}

// Records are in the order of their names, so a new one shifts all behind it. Nothing is written
// before there is room for the last of them.
void DirectoryImpl_t::WriteIfChanged() {
    if (mIsChanged) {
        MakeRoom();
        WriteRecords();
        mIsChanged = false;
    }
}

std::uint64_t DirectoryImpl_t::CountRecords() const {
    std::uint64_t count = 0;
    for (const auto& [name, entry] : mFiles) {
        count += entry.get() == mBuffer ? 0 : DirRecordsNeeded(entry->Description());
    }
    return count;
}

void DirectoryImpl_t::MakeRoom() {
    CheckChangeable();
    if (IsRoot()) {
        MakeRoomInRoot();
    } else {
        MakeRoomInSubDirectory();
    }
}

void DirectoryImpl_t::MakeRoomInRoot() {
    const BootRecord_t& boot = mPartition.BootRecord();
    const std::uint64_t blockCount =
        std::max(mBuffer->BlockCount(),
                 RootBlocksFor(boot.directoryStartSector + CountRecords(), boot.SectorsPerBlock()));
    const std::uint64_t size = blockCount * boot.BlockSize();
    mBuffer->CheckRoomFor(size);
    for (std::uint64_t block = mBuffer->BlockCount(); block < blockCount; ++block) {
        if (mPartition.BlockIsAllocated(static_cast<std::uint16_t>(block))) {
            throw RootDirFull_t(__FILE__, __LINE__);
        }
    }
    mBuffer->Grow(size);  // takes the lowest free blocks, which are those
    mBuffer->SetSize(size);
}

// The parent has to store the new size, and perhaps a further record for the new blocks.
void DirectoryImpl_t::MakeRoomInSubDirectory() {
    const std::uint64_t size = CountRecords() * gcRecordSize;
    const std::uint64_t blocksBefore = mBuffer->BlockCount();
    if (size == mBuffer->Size()) {
        return;
    }
    mBuffer->Grow(size);
    try {
        Parent()->MakeRoom();
    } catch (...) {
        mBuffer->UndoGrowth(blocksBefore);
        throw;
    }
}

void DirectoryImpl_t::WriteRecords() {
    const OpenRecords_t open(*mBuffer, FileBuffer_t::AccessMode_t::Write);
    OFileBufStream_t out(*mBuffer, FirstRecordPosition());
    for (const auto& [name, entry] : mFiles) {
        const std::uint8_t count = DirRecordsNeeded(entry->Description());
        for (std::uint8_t sequence = 0; sequence < count; ++sequence) {
            DirectoryRecord_t(entry->Description(), sequence).Write(out);
        }
    }
    if (!IsRoot()) {
        mBuffer->Truncate(static_cast<std::uint64_t>(out.tellp()));
    }
    while (std::cmp_less(out.tellp(), mBuffer->Size())) {
        DirectoryRecord_t().Write(out);
    }
}

}  // namespace dsk
