/*
 * Checks files in images held in memory: who may open them together, where they end, which blocks
 * they use, and how windows, streams and copies behave. Tests that look at the bytes of the medium
 * commit first, because content may still wait in the disk's cache. The last test does random work
 * on an image and on plain strings side by side and compares the two after each commit.
 */
#include "DSK/file.h"

#include "DSK/impl/directory_impl.h"
#include "DSK/impl/file_buffer_stream.h"
#include "DSK/impl/priv_partition.h"
#include "DSK/impl/test_disk.h"
#include "support/test_folder.h"

namespace dsk::test {
namespace {

TEST(File, HasSeveralReadersOrOneWriter) {
    NewImage_t image;
    EXPECT_THROW(Get(image.root, L"A"), fil::FileNotFound_t);
    File_t file(L"A", image.root, File_t::WriteMode);
    Write(file, "abc");
    EXPECT_THROW(Get(image.root, L"A"), fil::FileIsOpen_t);
    EXPECT_THROW(Put(image.root, L"A", "x"), fil::FileIsOpen_t);

    file.Open(File_t::ReadMode);
    file.AbsoluteSeek(2);
    const glo::AutoPtr<fil::FileIntf_t> clone = file.CloneForRead();
    // The clone starts at 0, although `file` stands at 2.
    EXPECT_EQ(0u, clone->CurrentPosition());
    EXPECT_THROW(Write(file, "x"), fil::BadFile_t);
    EXPECT_THROW(file.Truncate(), fil::BadFile_t);
    file.Close();
    EXPECT_THROW(file.Size(), fil::FileNotOpen_t);
    // Close() has also unbound the object, so a mode alone no longer says which file to open.
    EXPECT_THROW(file.Open(File_t::ReadMode), fil::BadFile_t);
    // The clone still reads, so writing and removing are refused until it is closed too.
    EXPECT_THROW(Put(image.root, L"A", "x"), fil::FileIsOpen_t);
    EXPECT_THROW(image.root.RemoveFile(L"A"), fil::FileIsOpen_t);

    clone->Close();
    Put(image.root, L"A", "x");
    // Opening for writing cuts nothing: "x" replaces only the first of the three bytes.
    EXPECT_EQ("xbc", Get(image.root, L"A"));
}

TEST(File, KeepsItsDiskAlive) {
    glo::SmartPtr_t<Disk_t> disk(
        new Disk_t(MemoryMedia_t::ReadOnly(plain_image::Write({{.files = {{"A", "a"}}}})), 1));
    File_t file(L"A", disk->GetPartition(0).RootDirectory(), File_t::ReadMode, disk);
    // From here on the file's own reference has to keep the disk alive.
    disk.Set(nullptr);
    char byte = 0;
    file.Read(&byte, 1);
    EXPECT_EQ('a', byte);
}

TEST(File, GoesNoFurtherThanItsEnd) {
    NewImage_t image;
    Put(image.root, L"A", "0123456789");
    File_t file(L"A", image.root, File_t::ReadMode);
    char bytes[8] = {};
    EXPECT_EQ(4u, file.ReadAt(6, bytes, 4));
    EXPECT_TRUE(file.EndOfFile());
    // The read ended at 10, so -3 leads to 7, the position that each failure below must leave
    // alone.
    EXPECT_EQ(7u, file.RelativeSeek(-3));

    EXPECT_THROW(file.Read(bytes, 4), fil::BadFilePosition_t);
    // 7 plus 2^64 - 1 wraps round to 6, so a check of the sum alone would let this read pass.
    EXPECT_THROW(file.Read(bytes, ~std::uint64_t{0}), fil::BadFilePosition_t);
    EXPECT_THROW(file.RelativeSeek(-8), fil::BadFilePosition_t);
    EXPECT_THROW(file.AbsoluteSeek(11), fil::BadFilePosition_t);
    EXPECT_STREQ("6789", bytes);
    EXPECT_EQ(7u, file.CurrentPosition());
}

TEST(File, ErasesWhatItGivesUpAndTakesTheLowestFreeBlock) {
    NewImage_t image;
    const std::string bytes = Noise(1500);
    Put(image.root, L"A", bytes);
    // The 1500 bytes of A fill blocks 16 to 18, so B gets 19.
    Put(image.root, L"B", "b");
    File_t file(L"A", image.root, File_t::WriteMode);
    file.AbsoluteSeek(600);
    file.Truncate();
    file.Close();
    image.disk.Commit();
    // The 936 erased bytes are the 424 behind the new end in block 17 and the 512 of block 18,
    // which is given up.
    EXPECT_EQ(bytes.substr(0, 600) + std::string(936, '\xff'),
              image.media->bytes.substr(16 * 512, 1536));

    // 513 bytes need two blocks: the free 18, then 20, as B still has 19.
    Put(image.root, L"C", std::string(513, 'c'));
    image.disk.Commit();
    EXPECT_EQ('c', image.media->bytes.at(18 * 512));
    EXPECT_EQ('c', image.media->bytes.at(20 * 512));
}

TEST(File, GrowsToWhatItsRecordsCanListAndNoFurther) {
    // The root takes 300 of the 65,535 blocks, which leaves 65,235. After the 61,200 of A there
    // are 4,035, one fewer than B asks for below.
    NewImage_t image(65'535, 300);
    File_t file(L"A", image.root, File_t::WriteMode);
    Write(file, std::string(61'200 * 512 - 1, 'a'));
    // The last block has room for one byte, so two would need block 61,201. That is refused
    // although blocks are free, and neither byte is taken: the single "z" still fits.
    EXPECT_THROW(Write(file, "bc"), DiskFull_t);
    Write(file, "z");
    EXPECT_THROW(Put(image.root, L"B", std::string(4036 * 512, 'b')), DiskFull_t);
    EXPECT_EQ(4035u * 512, image.partition.AvailableSpace());
    EXPECT_TRUE(image.Stored().at("A").ends_with("az"));
}

TEST(File, ShowsAWindowThatCountsBothWays) {
    NewImage_t image;
    const std::string content = Noise(1000);
    Put(image.root, L"A", content);
    File_t file(L"A", image.root, File_t::ReadMode);
    const unsigned char* bytes = nullptr;
    // 511 and 512 lie on the two sides of a window border. The second window ends with the file
    // after 488 bytes, so 999 sees 1 byte forwards and 488 backwards.
    const struct {
        unsigned int position, forwards, backwards;
    } cases[] = {{700, 300, 189}, {511, 1, 512}, {512, 488, 1}, {0, 512, 1}, {999, 1, 488}};
    for (const auto& c : cases) {
        unsigned int backwards = 0;
        file.AbsoluteSeek(c.position);
        ASSERT_EQ(c.forwards, file.GetBuffer(bytes, &backwards));
        ASSERT_EQ(c.backwards, backwards);
        // Both counts include the byte at the position, hence the 1. For 700 this compares 189 - 1
        // + 300 = 488 bytes, from 512 on.
        EXPECT_EQ(content.substr(c.position + 1 - backwards, backwards - 1 + c.forwards),
                  std::string(bytes + 1 - backwards, bytes + c.forwards));
        EXPECT_EQ(c.position, file.CurrentPosition());
    }

    // The loop ended in the window at 512, so position 0 has to be loaded anew and meets the
    // errors set below.
    file.AbsoluteSeek(0);
    image.media->beforeRead = [] { throw fil::MediaUnavailable_t(__FILE__, __LINE__, L""); };
    EXPECT_THROW(file.GetBuffer(bytes), fil::MediaUnavailable_t);
    image.media->beforeRead = [] { throw glo::Timeout_t(__FILE__, __LINE__); };
    EXPECT_EQ(0u, file.GetBuffer(bytes));
    EXPECT_EQ(nullptr, bytes);
    image.media->beforeRead = [] {};
    EXPECT_EQ(512u, file.GetBuffer(bytes));

    file.Open(File_t::WriteMode);
    EXPECT_EQ(0u, file.GetBuffer(bytes));
}

using FileCopy = TestFolder_t;

TEST_F(FileCopy, ToAndFromTheHostLeavesALongerTail) {
    NewImage_t image(5000, 40);
    const std::string content = Noise(2'200'001);  // several chunks
    Put(L"large", content);
    Put(L"small", "abc");
    Put(L"too large", Noise(5000 * 512, 2));
    File_t file(L"A", image.root, File_t::AppendMode);
    CopyDskFile(mFolder + L"large", file);
    // Overwrites the first 3 bytes, since a copy starts at 0 even in AppendMode. The two failed
    // copies after it must change nothing.
    CopyDskFile(mFolder + L"small", file);
    EXPECT_THROW(CopyDskFile(mFolder + L"too large", file), DiskFull_t);
    EXPECT_THROW(CopyDskFile(mFolder + L"missing", file), base::file::Exception_t);

    file.Open(File_t::ReadMode);
    CopyDskFile(file, mFolder + L"out");
    EXPECT_TRUE("abc" + content.substr(3) == Content(L"out"));
    EXPECT_THROW(CopyDskFile(mFolder + L"small", file), fil::BadFile_t);
    EXPECT_THROW(CopyDskFile(file, mFolder + L"missing/out"), base::file::Exception_t);
    file.Open(L"B", image.root, File_t::WriteMode);
    // Short enough to stay in the host stream's buffer, so the full device shows only when the
    // copy closes the stream.
    Write(file, "waits in a buffer until the close");
    EXPECT_THROW(CopyDskFile(file, L"/dev/full"), base::file::Exception_t);
}

TEST(FileStreams, KeepTheirOwnPositionAndEnd) {
    Disk_t disk(MemoryMedia_t::Writable(), 1, {4, 16, 16}, false);
    auto& partition = static_cast<PrivPartition_t&>(disk.CreatePartition(L"", {100, 0}, true));
    const auto root = DirectoryImpl_t::MakeRoot(partition, 10, false);
    FileBuffer_t& buffer = root->CreateFileBuffer(L"A", false);
    OFileBufStream_t out(buffer, 0);
    // The stream may exist before its buffer is open, but has no position until then.
    EXPECT_EQ(-1, out.tellp());
    buffer.Open(FileBuffer_t::AccessMode_t::Write);
    out << std::string("one") << std::string("two") << std::uint16_t{0x6261};
    // Each string is stored with a closing zero byte, so this is 4 + 4 + 2. The number goes low
    // byte first, as "ab".
    EXPECT_EQ(10, out.tellp());
    EXPECT_TRUE(out.seekp(11).fail());

    IFileBufStream_t in(buffer, 0);
    std::string text;
    in.ignore_string() >> text;
    EXPECT_EQ("two", text);
    EXPECT_EQ('a', in.peek());
    // No zero byte follows "ab". The end of the file closes the string instead, which sets eof but
    // is no failure.
    EXPECT_TRUE((in >> text).eof() && !in.fail());
    EXPECT_EQ("ab", text);
    EXPECT_TRUE((in >> text).fail());
    EXPECT_EQ(-1, in.tellg());

    IFileBufStream_t nearEnd(buffer, 7);
    std::uint32_t number = 5;
    // Only 3 bytes are left behind 7, too few for the number, which must keep its old value.
    EXPECT_TRUE((nearEnd >> number).fail());
    EXPECT_EQ(5u, number);
    nearEnd.clear();
    EXPECT_EQ(10, nearEnd.ignore(100).tellg());
}

// Writes, cuts, removes and reads at random, in an image and in plain strings.
class RandomWork_t {
public:
    explicit RandomWork_t(unsigned seed) : mRandom(seed) {}

    void Step(Directory_t directory) {
        const char letter = static_cast<char>('A' + Below(3));
        const std::wstring name(1, letter);
        const bool isBelow = Below(2) == 0;
        if (isBelow) {
            directory = directory.SubDirectoryExists(L"SUB") ? directory.SubDirectory(L"SUB")
                                                             : directory.CreateDirectory(L"SUB");
        }
        std::string& content = expected[std::string(isBelow ? "SUB/" : "") + letter];
        if (Below(8) == 0) {
            // The name may not exist at this point, and removing it must then do no harm.
            directory.RemoveFile(name);
            content.clear();
        } else {
            File_t file(name, directory, File_t::WriteMode);
            for (int i = 0; i < 4; ++i) {
                Change(file, content);
                Check(file, content);
            }
        }
        // Empty files don't survive a reopening of the image, so the model forgets them too.
        std::erase_if(expected, [](const auto& file) { return file.second.empty(); });
    }

    Files_t expected;

private:
    std::size_t Below(std::size_t limit) { return mRandom() % limit; }
    std::size_t Length() { return Below(Below(4) == 0 ? 150'000 : 3000); }

    void Change(File_t& file, std::string& content) {
        const std::size_t position = file.AbsoluteSeek(Below(content.size() + 1));
        if (Below(6) == 0) {
            file.Truncate();
            content.resize(position);
        } else {
            const std::string bytes = Noise(Length(), mRandom());
            Write(file, bytes);
            // replace() stops at the end of the string, so like Write() it overwrites what is
            // there and appends the rest.
            content.replace(position, bytes.size(), bytes);
        }
    }

    void Check(File_t& file, const std::string& content) {
        const std::size_t position = Below(content.size() + 1);
        // substr() shortens the length at the end of the content, so the read below never passes
        // the end of the file.
        const std::string wanted = content.substr(position, Length());
        std::string bytes(wanted.size(), '\0');
        file.ReadAt(position, bytes.data(), bytes.size());
        ASSERT_TRUE(wanted == bytes);
    }

    std::mt19937 mRandom;
};

TEST(File, HoldsWhatWasWrittenWhateverTheBlocksTheCacheAndTheKey) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        // The remainders by 3 and by 2 pair each exponent with both keys, twice in twelve seeds.
        // The counts shrink as the exponent grows: 8192, 2048 and 64 blocks, with 128, 32 and 1
        // for the root.
        const unsigned exponent = std::array{0, 2, 7}[seed % 3];
        const unsigned char key = seed % 2 == 0 ? 0 : 0xA5;
        const auto media = MemoryMedia_t::Writable(
            plain_image::WithKey(plain_image::Write({{.blockExponent = exponent,
                                                      .blocks = 8192u >> exponent,
                                                      .rootBlocks = 128u >> exponent}}),
                                 key));
        RandomWork_t work(seed);
        // Each round opens what the one before committed, with another cache size, so `expected`
        // must hold across reopenings as well.
        for (const std::uint64_t cacheSize : {1, 500, 3}) {
            Disk_t disk(media, cacheSize);
            for (int step = 0; step < 15; ++step) {
                work.Step(disk.GetPartition(0).RootDirectory());
            }
            disk.Commit();
            ASSERT_TRUE(work.expected ==
                        plain_image::Read(plain_image::WithKey(media->bytes, key))[0].files);
        }
    }
}

}  // namespace
}  // namespace dsk::test
