// Disk images. A NAME is the number of a partition, "/", and a path in it.
#include <array>
#include <istream>
#include <streambuf>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "DSK/used_blocks.h"
#include "WIN/files/md5.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

constexpr std::uint64_t gcCacheSize = 8;

glo::SmartPtr_t<dsk::Media_t> HostFile(const std::wstring& path, bool isReadOnly) {
    return new mpl::FileMedia_t(path, isReadOnly, L"", thr::CancelRequestedFunctor_t());
}

dsk::Disk_t OpenToRead(const std::string& word) {
    return {HostFile(TextOf(word), true), gcCacheSize};
}

dsk::Disk_t OpenToChange(const std::string& word) {
    HostFile(TextOf(word), true);  // a missing image is an error, and is not to be created
    return {HostFile(TextOf(word), false), gcCacheSize};
}

// Cuts NAME at its first slash and then at each further one: "0/SUB/A.TXT" gives partition 0,
// folders {"SUB"} and file "A.TXT". A word without a slash is refused, while "0/" passes and
// leaves file empty.
struct Name_t {
    explicit Name_t(const std::string& word) {
        const std::size_t slash = word.find('/');
        if (slash == std::string::npos) {
            throw WrongArguments_t();
        }
        partition = NumberOf<std::uint64_t>(word.substr(0, slash));
        file = TextOf(word.substr(slash + 1));
        // Each round moves the text before the first slash to folders and erases it together with
        // that slash, so what is left when no slash remains is the file's own name.
        for (std::size_t end = 0; (end = file.find(L'/')) != std::wstring::npos;) {
            folders.push_back(file.substr(0, end));
            file.erase(0, end + 1);
        }
    }

    // Walks down from the root directory, one folder at a time. With makesMissing a folder that
    // isn't there is created on the way; without it the walk creates nothing, so reading and
    // removing leave the tree as it was.
    dsk::Directory_t Directory(const dsk::Disk_t& disk, bool makesMissing = false) const {
        dsk::Directory_t directory = disk.GetPartition(partition).RootDirectory();
        for (const std::wstring& folder : folders) {
            directory = makesMissing && !directory.SubDirectoryExists(folder)
                            ? directory.CreateDirectory(folder)
                            : directory.SubDirectory(folder);
        }
        return directory;
    }

    std::uint64_t partition = 0;
    std::vector<std::wstring> folders;
    std::wstring file;
};

// Shows an open file of an image as a standard stream.
class FileStreamBuffer_t : public std::streambuf {
public:
    explicit FileStreamBuffer_t(dsk::File_t& file) : mFile(file) {}

private:
    // The stream calls this when it has used up mChunk. Each call asks for no more than the rest
    // of the file or 64 KiB, so with full reads 150,000 bytes arrive as 65,536, 65,536 and 18,928,
    // and the next call reports the end. to_int_type() keeps a byte of 0xFF from looking like
    // eof().
    int_type underflow() override {
        const std::uint64_t left = mFile.Size() - mFile.CurrentPosition();
        const std::uint64_t count = mFile.Read(mChunk.data(), std::min(left, mChunk.size()));
        setg(mChunk.data(), mChunk.data(), mChunk.data() + count);
        return count == 0 ? traits_type::eof() : traits_type::to_int_type(mChunk[0]);
    }

    // Borrowed: the file must outlive the buffer, and reading through the buffer moves the file's
    // position.
    dsk::File_t& mFile;
    std::array<char, 64 * 1024> mChunk;
};

std::wstring Md5Of(dsk::File_t& file) {
    file.Open(dsk::File_t::ReadMode);
    FileStreamBuffer_t buffer(file);
    std::istream stream(&buffer);
    // The input functions of an istream catch what underflow() throws and set badbit; they rethrow
    // only if badbit is in this mask. Without it a failed read could pass for the end of the file
    // and yield the sum of its first part.
    stream.exceptions(std::ios::badbit);  // lets the errors of the image through
    return win::CreateMD5Sum(stream);
}

// Goes depth first: a folder's line comes before those of its contents, and the prefix grows from
// "0/" to "0/SUB/" with each level. A directory entry with an empty name is neither listed nor
// entered. Every file is read in full for its sum, so the time taken grows with the data in the
// image.
void ListEntries(const dsk::Directory_t& directory, const std::wstring& prefix, Answer_t& answer) {
    for (dsk::File_t& entry : directory) {
        const std::wstring path = prefix + entry.Name();
        if (!entry.IsDirectory()) {
            answer.Line("file", TextWord(path), NumberWord(entry.Size()), TextWord(Md5Of(entry)));
        } else if (!entry.Name().empty()) {
            answer.Line("folder", TextWord(path));
            ListEntries(directory.SubDirectory(entry.Name()), path + L"/", answer);
        }
    }
}

// Sizes the partition from all the sectors that no partition has yet, so the caller must see to it
// that there are some.
void AddUserData(dsk::Disk_t& disk, const std::wstring& label, bool isNotPreprogrammed) {
    const dsk::PartitionParams_t rest(disk.UnpartitionedSectors());
    disk.CreatePartition(label, rest, isNotPreprogrammed).FormatForUserData();
}

// Works in two passes, because the partition and its root directory get their sizes before the
// first file is written: the first pass collects the sizes for UsedBlocks_t, the second copies the
// contents. The host files must not grow in between.
void AddFiles(dsk::Disk_t& disk, const std::wstring& label, std::span<const std::string> paths) {
    std::vector<std::uint64_t> sizes;
    for (const std::string& path : paths) {
        sizes.push_back(fil::File_t(TextOf(path)).Size());
    }
    const dsk::UsedBlocks_t used(sizes);
    dsk::Partition_t& partition =
        disk.CreatePartition(label, {used.TotalBlocks(), used.BlockExponent()}, true);
    partition.Format(used.RootDirectoryBlocks());
    // Lives to the end of the function, so it spans the writing of all the files and is gone
    // before DiskNew commits the disk.
    const dsk::SuspendedFlush_t suspended(partition.RootDirectory());
    for (const std::string& path : paths) {
        dsk::File_t file(base::file::PathComponents_t(TextOf(path)).BaseExtension(),
                         partition.RootDirectory(), dsk::File_t::WriteMode);
        dsk::CopyDskFile(TextOf(path), file);
        file.Truncate();
        file.Close();
    }
}

// Copies in pieces of 256 KiB until a read returns 0, so an empty host file adds nothing. The
// caller has to open the file in AppendMode for the pieces to land behind what it holds.
void Append(const std::wstring& path, dsk::File_t& file) {
    fil::File_t host(path);
    std::vector<char> chunk(256 * 1024);
    while (const std::uint64_t count = host.Read(chunk.data(), chunk.size())) {
        file.Write(chunk.data(), count);
    }
}

void DiskNew(const Arguments_t& arguments, Answer_t& answer) {
    const auto geometry = dsk::LargestGeometryFittingIn(NumberOf<std::uint32_t>(arguments[1]));
    const std::wstring label = TextOf(arguments[2]);
    const auto files = std::span(arguments).subspan(4);
    base::file::Replacement_t replacement(TextOf(arguments[0]));
    {
        // The image is built at the replacement's path, not at IMAGE itself. The block around it
        // destroys the disk before the replacement is committed.
        dsk::Disk_t disk(HostFile(replacement.Path(), false), 1, geometry, false);
        disk.PartNumber(TextOf(arguments[3]));
        if (files.empty()) {
            AddUserData(disk, label, true);
        } else {
            AddFiles(disk, label, files);
        }
        disk.Commit();
    }
    // Not reached if anything above throws, so a half-built image is never committed as IMAGE.
    replacement.Commit();
    answer.Ok();
}

void DiskAdd(const Arguments_t& arguments, Answer_t& answer) {
    dsk::Disk_t disk = OpenToChange(arguments[0]);
    // Read before the disk is changed, and passed on inverted, since AddUserData takes the
    // opposite flag.
    const bool isPreprogrammed = disk.IsPreprogrammed();
    // With no sector unpartitioned, AddUserData would have nothing to build on. It asks for the
    // number again after this step.
    if (disk.UnpartitionedSectors() == 0) {
        disk.PartitionMagic();
    }
    AddUserData(disk, TextOf(arguments[1]), !isPreprogrammed);
    disk.Commit();
    answer.Ok();
}

void DiskPut(const Arguments_t& arguments, Answer_t& answer) {
    const Name_t name(arguments[1]);
    const bool appends = arguments.size() > 3;
    // Checked before the image is opened, so a wrong fourth word changes nothing.
    if (appends && arguments[3] != "append") {
        throw WrongArguments_t();
    }
    dsk::Disk_t disk = OpenToChange(arguments[0]);
    // The word is taken before any look at the host, so a host file called none has to be given as
    // ./none.
    if (arguments[2] == "none") {
        name.Directory(disk).RemoveFile(name.file);
    } else {
        dsk::File_t file(name.file, name.Directory(disk, true),
                         appends ? dsk::File_t::AppendMode : dsk::File_t::WriteMode);
        if (appends) {
            Append(TextOf(arguments[2]), file);
        } else {
            dsk::CopyDskFile(TextOf(arguments[2]), file);
            // The name may already belong to a longer file: when 10 bytes replace 1,000,000, the
            // old rest has to go. Appending needs no such cut.
            file.Truncate();
        }
        file.Close();
    }
    disk.Commit();
    answer.Ok();
}

void DiskGet(const Arguments_t& arguments, Answer_t& answer) {
    const Name_t name(arguments[1]);
    const dsk::Disk_t disk = OpenToRead(arguments[0]);
    dsk::File_t file(name.file, name.Directory(disk), dsk::File_t::ReadMode);
    dsk::CopyDskFile(file, TextOf(arguments[2]));
    answer.Ok();
}

void DiskList(const Arguments_t& arguments, Answer_t& answer) {
    const dsk::Disk_t disk = OpenToRead(arguments[0]);
    answer.Line("image", NumberWord(disk.Size()), NumberWord(disk.UnpartitionedSectors()),
                TextWord(disk.Version()), TextWord(disk.Date()), TextWord(disk.Time()),
                TextWord(disk.PartNumber()), TruthWord(disk.IsDemo()),
                TruthWord(disk.IsPreprogrammed()));
    // Numbers count from 0 and are those that NAME begins with, so a listed path can be handed to
    // `disk get` as it stands.
    for (std::uint64_t number = 0; number < disk.PartitionCount(); ++number) {
        const dsk::Partition_t& partition = disk.GetPartition(number);
        answer.Line("partition", NumberWord(number), TextWord(partition.Label()),
                    NumberWord(partition.UsedSpace()), NumberWord(partition.AvailableSpace()));
        ListEntries(partition.RootDirectory(), std::to_wstring(number) + L"/", answer);
    }
}

void DiskSize(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<std::uint64_t> sizes;
    for (const std::string& word : arguments) {
        sizes.push_back(NumberOf<std::uint64_t>(word));
    }
    const dsk::UsedBlocks_t used(sizes);
    answer.Line(NumberWord(used.TotalBlocks()), NumberWord(used.RootDirectoryBlocks()),
                NumberWord(used.BlockExponent()));
}

constexpr Verb_t cVerbs[] = {
    {"disk new", "IMAGE BYTES LABEL PART [FILE…]",
     "ok; one partition, just for the files or else for user data", DiskNew},
    {"disk add", "IMAGE LABEL", "ok; a further partition for user data", DiskAdd},
    {"disk put", "IMAGE NAME FILE [append]", "ok; NAME is like 0/SUB/A.TXT; FILE none removes it",
     DiskPut},
    {"disk get", "IMAGE NAME FILE", "ok", DiskGet},
    {"disk list", "IMAGE", "a line for the image, each partition, and each file or folder in it",
     DiskList},
    {"disk size", "[BYTES…]", "for such files: all blocks, root directory blocks, block exponent",
     DiskSize},
};

}  // namespace

std::span<const Verb_t> DiskVerbs() {
    return cVerbs;
}

}  // namespace probe
