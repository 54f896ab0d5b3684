/*
 * Turns partitions with their files into the bytes of a disk image and back. Write() lays the
 * partitions end to end from sector 0 and puts the header and the partition table into space that
 * the first one leaves free. Read() takes them apart again and is strict: it encodes what it has
 * understood anew with the writer's own functions and throws if the bytes differ. A change to the
 * format therefore has to fit both directions.
 */
#include "support/plain_image.h"

#include <algorithm>
#include <cstdint>
#include <set>
#include <stdexcept>

namespace plain_image {

namespace {

constexpr std::size_t gcSector = 512;
constexpr std::size_t gcFirstRecord = 8 * gcSector;
// A record has 32 bytes of fields and two for each block number: 32 + 240 * 2 = 512, one sector.
constexpr std::size_t gcPerRecord = 240;
constexpr std::size_t gcTable = 446;
constexpr unsigned gcSectorsPerTrack = 16, gcHeads = 16, gcCylinders = 32;

using Blocks_t = std::vector<unsigned>;

std::string Little(std::uint64_t number, int width) {
    std::string bytes;
    for (int i = 0; i < width; ++i) {
        bytes += static_cast<char>(number >> 8 * i);
    }
    return bytes;
}

std::size_t NumberAt(const std::string& bytes, std::size_t offset, int width) {
    std::size_t number = 0;
    for (int i = width - 1; i >= 0; --i) {
        number = number << 8 | static_cast<unsigned char>(bytes.at(offset + i));
    }
    return number;
}

std::string Padded(std::string text, std::size_t length, char filler = ' ') {
    // This also cuts: a longer name, label or table loses its end.
    text.resize(length, filler);
    return text;
}

std::string Trimmed(std::string text) {
    // For a text of blanks alone the search gives npos, and npos + 1 is 0, so everything goes.
    return text.erase(text.find_last_not_of(' ') + 1);
}

void Put(std::string& bytes, std::size_t offset, const std::string& part) {
    // Grows the bytes if need be but never shortens them. A gap before the part is filled with
    // 0xFF.
    bytes.resize(std::max(bytes.size(), offset + part.size()), '\xff');
    bytes.replace(offset, part.size(), part);
}

void Expect(bool holds, const std::string& what) {
    if (!holds) {
        throw std::runtime_error("expected of an image: " + what);
    }
}

// Gives head, sector from 1 and cylinder, a byte each; bits 8 and 9 of the cylinder go on top of
// the sector's byte. With 16 sectors and 16 heads, sector 1000 is in cylinder 3 with 232 left:
// head 14, sector 9.
std::string Position(std::size_t sector, std::size_t perTrack, std::size_t heads) {
    const std::size_t cylinder = sector / (perTrack * heads), rest = sector % (perTrack * heads);
    return Little(rest / perTrack, 1) + Little(rest % perTrack + 1 + cylinder / 256 * 64, 1) +
           Little(cylinder % 256, 1);
}

std::string TableEntry(std::size_t first, std::size_t sectors, std::size_t perTrack,
                       std::size_t heads) {
    return '\0' + Position(first, perTrack, heads) + '\0' +
           Position(first + sectors - 1, perTrack, heads) + Little(first, 4) + Little(sectors, 4);
}

std::string BlankRecord() {
    return Padded(std::string(1, '\0'), gcSector, '\xff');
}

std::string Records(const std::string& name, std::size_t size, unsigned flags,
                    const Blocks_t& blocks) {
    const std::size_t dot = std::min(name.find('.'), name.size());
    // The added blank keeps substr() within the text if there is no dot: for a name of six letters
    // it starts at 7, the very end, and the extension is empty.
    const std::string fields =
        Padded(name.substr(0, dot), 8) + Padded((name + ' ').substr(dot + 1), 3);
    std::string records;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        // A file of 241 blocks gets a second record with number 1. Size and flags stand in the
        // first one, and zeros in the others.
        if (i % gcPerRecord == 0) {
            records += '\1' + fields + Little(i == 0 ? size : 0, 4) +
                       Little(i == 0 ? flags : 0, 1) + Little(i / gcPerRecord, 1) +
                       std::string(14, '\xff');
        }
        records += Little(blocks[i], 2);
    }
    return Padded(records, (records.size() + gcSector - 1) / gcSector * gcSector, '\xff');
}

// Keeps a reference to the partition, which must outlive it. Bytes() is for one call, since the
// blocks taken add up in `mTaken`.
class PartitionWriter_t {
public:
    explicit PartitionWriter_t(const Partition_t& partition) : mPartition(partition) {}

    std::string Bytes() {
        Blocks_t rootBlocks;
        while (rootBlocks.size() < mPartition.rootBlocks) {
            rootBlocks.push_back(rootBlocks.size());
        }
        const std::size_t rootSize = rootBlocks.size() * mBlockSize;
        // The root directory lists itself, as the entry without a name, ahead of the files.
        // StoreAll() puts their contents into `mBytes` on the way, and the root goes to the front
        // once its records are known. Blocks behind the last one used aren't written, so the
        // result can be shorter than the partition.
        std::string root = Padded(std::string(64, '\0') + BootRecord(), gcFirstRecord, '\0') +
                           Records("", rootSize, 1, rootBlocks) + StoreAll(mPartition.files);
        Expect(root.size() <= rootSize, "room in the root directory");
        while (root.size() < rootSize) {
            root += BlankRecord();
        }
        Put(mBytes, 0, root);
        return mBytes;
    }

private:
    // Goes to byte 64 of the partition. PartitionReader_t finds the fields by fixed offsets, such
    // as 73 and 101 for the two parts of the label, so a changed width here moves them.
    std::string BootRecord() const {
        const std::string label = Padded(mPartition.label, 50);
        return "\10BRELKO" + Little(0, 2) + label.substr(0, 20) + Little(gcHeads, 2) +
               Little(gcSectorsPerTrack, 2) + Little(9, 1) + Little(mPartition.blockExponent, 1) +
               Little(mPartition.blocks, 2) + label.substr(20);
    }

    // These two store contents and give the records for them.
    std::string StoreAll(const Files_t& files) {
        std::map<std::string, Files_t> entries;  // a file is one whose path goes no further
        for (const auto& [path, content] : files) {
            const std::size_t slash = path.find('/');
            // `A/B` becomes the entry `B` below `A`, and a plain `C` the entry without a name
            // below `C`.
            entries[path.substr(0, slash)][slash == path.npos ? "" : path.substr(slash + 1)] =
                content;
        }
        std::string records;
        for (const auto& [name, below] : entries) {
            // The contents of a folder are the records of what is in it, so these have to be
            // stored before the folder itself.
            records +=
                below.contains("") ? Store(name, below.at(""), 0) : Store(name, StoreAll(below), 1);
        }
        return records;
    }

    std::string Store(const std::string& name, const std::string& content, unsigned flags) {
        Blocks_t blocks;
        for (std::size_t done = 0; done < content.size(); done += mBlockSize, ++mTaken) {
            // One check serves both directions. With 100 blocks and 4 for the root, files take 4,
            // 5 and so on or 99, 98 and so on, and either way 96 of them fit.
            Expect(mPartition.rootBlocks + mTaken < mPartition.blocks, "room for the files");
            blocks.push_back(mPartition.backwards ? mPartition.blocks - 1 - mTaken
                                                  : mPartition.rootBlocks + mTaken);
            Put(mBytes, blocks.back() * mBlockSize,
                Padded(content.substr(done, mBlockSize), mBlockSize, '\xff'));
        }
        return Records(name, content.size(), flags, blocks);
    }

    const Partition_t& mPartition;
    // Needs `mPartition`, which is declared before it and so is set first.
    const std::size_t mBlockSize = gcSector << mPartition.blockExponent;
    std::string mBytes;
    unsigned mTaken = 0;
};

class PartitionReader_t {
public:
    explicit PartitionReader_t(std::string bytes) : mBytes(std::move(bytes)) {}

    Partition_t Partition() {
        Expect(mBytes.substr(64, 7) == "\10BRELKO" && mBytes.at(97) == 9, "a boot record");
        mPartition.label = Trimmed(mBytes.substr(73, 20) + mBytes.substr(101, 30));
        mPartition.blockExponent = NumberAt(mBytes, 98, 1);
        mPartition.blocks = NumberAt(mBytes, 99, 2);
        // The size in the root's own record, the first one. The block size has to be known by now.
        const std::size_t rootSize = NumberAt(mBytes, gcFirstRecord + 12, 4);
        mPartition.rootBlocks = rootSize / BlockSize();
        const std::string root = mBytes.substr(0, rootSize);
        // Fails for a part of a block as well as for a root that goes beyond the stored bytes,
        // where substr() gives less.
        Expect(root.size() == mPartition.rootBlocks * BlockSize(), "a root of whole blocks");
        ReadDirectory(root.substr(gcFirstRecord), "");
        Expect(mRootByItsRecords == root, "a root directory that lists itself");
        return mPartition;
    }

private:
    struct Entry_t {
        std::size_t size = 0;
        unsigned flags = 0;
        Blocks_t blocks;
    };

    std::size_t BlockSize() const { return gcSector << mPartition.blockExponent; }

    // Collects the records by name, reads what they stand for, folders by recursion, and encodes
    // them again. The comparison at the end catches what AddRecord() doesn't look at, such as the
    // numbers of records and their order by name. Blank records may stand anywhere.
    void ReadDirectory(const std::string& records, const std::string& folder) {
        std::map<std::string, Entry_t> entries;
        std::string used;
        for (std::size_t at = 0; at < records.size(); at += gcSector) {
            if (const std::string record = records.substr(at, gcSector); record != BlankRecord()) {
                AddRecord(record, entries);
                used += record;
            }
        }
        std::string expected;
        for (const auto& [name, entry] : entries) {
            expected += Records(name, entry.size, entry.flags, entry.blocks);
            if (name.empty()) {
                mRootByItsRecords = Content(entry);
            } else if (entry.flags & 1) {
                ReadDirectory(Content(entry), folder + name + "/");
            } else {
                mPartition.files[folder + name] = Content(entry);
            }
        }
        Expect(used == expected, "well-formed records in their order, in /" + folder);
    }

    static void AddRecord(const std::string& record, std::map<std::string, Entry_t>& entries) {
        const std::string extension = Trimmed(record.substr(9, 3));
        Entry_t& entry =
            entries[Trimmed(record.substr(1, 8)) + (extension.empty() ? "" : "." + extension)];
        // No blocks yet means the first record of this name, the one with size and flags. Later
        // ones just add blocks.
        if (entry.blocks.empty()) {
            entry.size = NumberAt(record, 12, 4);
            entry.flags = NumberAt(record, 16, 1);
        }
        for (std::size_t at = 32; at < gcSector && NumberAt(record, at, 2) != 0xFFFF; at += 2) {
            entry.blocks.push_back(NumberAt(record, at, 2));
        }
    }

    std::string Content(const Entry_t& entry) {
        std::string content;
        for (const unsigned block : entry.blocks) {
            // `mUsed` covers the whole partition, the root's blocks included, so two files can't
            // share a block.
            Expect(block < mPartition.blocks && mUsed.insert(block).second, "a block of its own");
            Expect((block + 1) * BlockSize() <= mBytes.size(), "a stored block");
            content.append(mBytes, block * BlockSize(), BlockSize());
        }
        // Catches too few blocks as well, since the unsigned difference then wraps to a huge
        // number. With blocks of 1024, a size of 1500 needs two: 2048 - 1500 = 548 passes, but
        // three leave 1572.
        Expect(content.size() - entry.size < BlockSize(), "as many blocks as the size needs");
        return content.substr(0, entry.size);
    }

    const std::string mBytes;
    Partition_t mPartition;
    std::set<unsigned> mUsed;
    std::string mRootByItsRecords;
};

}  // namespace

std::string Write(const std::vector<Partition_t>& partitions) {
    std::string image, table;
    std::size_t first = 0;
    for (const Partition_t& partition : partitions) {
        const std::size_t sectors = partition.blocks << partition.blockExponent;
        Put(image, first * gcSector, PartitionWriter_t(partition).Bytes());
        table += TableEntry(first, sectors, gcSectorsPerTrack, gcHeads);
        first += sectors;
    }
    // From here on the header goes over the first partition, so it has to come after the loop. It
    // keeps to the zeros there: the fields end at byte 64, where the boot record starts, and the
    // table lies behind that record.
    Put(image, 8, {1, 5, 3, 126, 0, 0, 1, 0});
    Put(image, 16,
        "DSKIMG" + Little(gcSector, 2) + Little(gcSectorsPerTrack, 2) + Little(gcHeads, 2) +
            Little(gcCylinders, 2));
    Put(image, 48,
        "\x10\xd4\x40\x10\x04\x41\x0d\x04\x41" + Little(2026, 2) + std::string{3, 5, 9, 7, 30});
    Put(image, gcTable, Padded(table, 64, '\0') + "\x55\xaa");
    return image;
}

std::vector<Partition_t> Read(const std::string& image) {
    Expect(image.substr(16, 6) == "DSKIMG" && image.substr(510, 2) == "\x55\xaa", "a header");
    std::vector<Partition_t> partitions;
    std::size_t first = 0;
    // The table has room for four entries, from 446 to 510, and ends early at one without sectors.
    for (std::size_t at = gcTable; at < 510 && NumberAt(image, at + 12, 4) != 0; at += 16) {
        const std::size_t sectors = NumberAt(image, at + 12, 4);
        // `first` is where the partition before ended, so gaps and overlaps fail here. The
        // geometry comes from the image's own header.
        Expect(image.substr(at, 16) ==
                   TableEntry(first, sectors, NumberAt(image, 24, 2), NumberAt(image, 26, 2)),
               "a partition behind the one before");
        const Partition_t& partition = partitions.emplace_back(
            PartitionReader_t(image.substr(first * gcSector, sectors * gcSector)).Partition());
        // The size stands both in the table and in the boot record: 100 blocks with exponent 2
        // must be 400 sectors.
        Expect(partition.blocks << partition.blockExponent == sectors, "one size of a partition");
        first += sectors;
    }
    return partitions;
}

// The same key applied a second time gives the image back.
std::string WithKey(std::string image, unsigned char key) {
    for (char& byte : image) {
        byte = static_cast<char>(byte ^ key);
    }
    return image;
}

}  // namespace plain_image
