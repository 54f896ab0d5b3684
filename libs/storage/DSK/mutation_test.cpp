// Opening, listing, reading and writing over cut and mutated images.
#include "DSK/impl/test_disk.h"
#include "support/damaged_input.h"

namespace dsk::test {
namespace {

// Swallows only base::except::Exception_t and what derives from it; anything else gets through and
// fails the test. A throwing step ends there, so steps that must not depend on each other need a
// Try each.
template <typename Step>
void Try(Step step) {
    try {
        step();
    } catch (const base::except::Exception_t&) {  // a proper answer to a damaged image
    }
}

// Goes depth first. An exception from a damaged record ends the whole walk, up to the caller's
// Try; only the last read is caught here.
void ReadEverything(const Directory_t& directory) {
    for (File_t& entry : directory) {
        if (entry.IsDirectory() && !entry.Name().empty()) {
            ReadEverything(directory.SubDirectory(entry.Name()));
        }
        entry.Open(File_t::ReadMode);
        const unsigned char* bytes = nullptr;
        entry.AbsoluteSeek(entry.Size() / 2);
        entry.GetBuffer(bytes);
        // The size comes from a damaged image and may be huge, so the buffer stops at 100,000
        // bytes.
        std::string content(std::min<std::uint64_t>(entry.Size(), 100'000), '\0');
        Try([&] { entry.ReadAt(0, content.data(), content.size()); });
    }
}

// The steps have a Try each, so that a refused one doesn't keep the next from running. Commit has
// none here, and throws to the caller.
void ChangeEverything(Disk_t& disk) {
    Try([&] {
        Directory_t root = disk.GetPartition(0).RootDirectory();
        Try([&] { Put(root, L"A", Noise(600), File_t::AppendMode); });
        Try([&] { File_t(L"B", root, File_t::AppendMode).Truncate(); });
        Try([&] { root.SubDirectory(L"SUB").RemoveFile(L"C"); });
        Try([&] { root.RemoveDirectory(L"SUB"); });
        Try([&] { Put(root.CreateDirectory(L"NEW"), L"D", "dee"); });
    });
    Try([&] { disk.GetPartition(1).FormatForUserData(); });
    Try([&] { disk.PartitionMagic(); });
    Try([&] { disk.CreatePartition(disk.Label(), {20, 0}, true).Format(9); });
    disk.Commit();
}

// The image may refuse the change. If it takes it, the next reader must find it.
void ExpectAReplacedFileIsStored(const std::string& image, const std::wstring& folder,
                                 const std::wstring& name) {
    const auto directoryOf = [&](const Disk_t& disk) {
        const Directory_t root = disk.GetPartition(0).RootDirectory();
        return folder.empty() ? root : root.SubDirectory(folder);
    };
    const auto media = MemoryMedia_t::Writable(image);
    const std::string content = Noise(1500, 2);
    Try([&] {
        Disk_t disk(media, 2);
        File_t file(name, directoryOf(disk), File_t::WriteMode);
        Write(file, content);
        file.Truncate();
        disk.Commit();
        // Reached only when the commit went through. From then on an exception is a failure, which
        // the surrounding Try would swallow without EXPECT_NO_THROW. A second disk on the same
        // medium reads what was stored.
        EXPECT_NO_THROW(EXPECT_TRUE(content == Get(directoryOf(Disk_t(media, 2)), name)));
    });
}

TEST(DamagedImage, NeverBringsTheLibraryDown) {
    const Files_t files = {{"A", Noise(1500)}, {"B", "bee"}, {"SUB/C", "sea"}};
    const std::string sound =
        plain_image::Write({{.files = files, .blocks = 26, .rootBlocks = 13},
                            {.files = files, .blockExponent = 1, .blocks = 70, .rootBlocks = 6}});
    DamageRun_t run{.mutations = 2500, .places = {{0, 131}, {446, 512}}};
    run.places.push_back({26 * 512 + 64, 26 * 512 + 101});  // the second boot record
    // The second partition begins at sector 26, so sectors 34 to 37 are its sectors 8 to 11.
    for (const std::size_t sector : {8, 9, 10, 11, 12, 18, 34, 35, 36, 37}) {
        run.places.push_back({sector * 512, sector * 512 + 44});  // a record, to its sixth block
    }
    // The four parts each make a medium from the same bytes, so that they start from the same
    // damage.
    const auto use = [](const std::string& bytes) {
        Try([&] {
            const Disk_t disk(MemoryMedia_t::ReadOnly(bytes), 2);
            disk.Date();
            disk.IsPreprogrammed();
            for (std::uint64_t number = 0; number < disk.PartitionCount(); ++number) {
                ReadEverything(disk.GetPartition(number).RootDirectory());
            }
        });
        Try([&] {
            Disk_t disk(MemoryMedia_t::Writable(bytes), 2);
            ChangeEverything(disk);
        });
        ExpectAReplacedFileIsStored(bytes, L"", L"A");
        ExpectAReplacedFileIsStored(bytes, L"SUB", L"C");
    };
    ForEachDamaged(sound, use, run);
}

}  // namespace
}  // namespace dsk::test
