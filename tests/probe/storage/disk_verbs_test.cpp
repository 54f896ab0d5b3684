// Disk images in host files, each step by a process of its own.
#include <gmock/gmock.h>

#include <cstdio>
#include <filesystem>

#include "support/plain_image.h"
#include "support/test_folder.h"

namespace {

using namespace std::string_literals;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class DiskVerbs : public TestFolder_t {
protected:
    DiskVerbs() {
        Put(L"F", std::string(1'000'000, 'a'));
        Put(L"TEN", "1234567890");
    }

    // What `probe disk …` answers in the test's folder, after the shell has run `before`.
    std::string Disk(const std::string& arguments, const std::string& before = {}) const {
        const auto probe =
            std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../probe";
        // Nothing is put between `before` and the program, so `before` can be an assignment that
        // holds for the probe alone, or whole commands if it ends in a semicolon.
        const std::string command =
            "cd " + Narrow(mFolder) + "; " + before + " " + probe.string() + " disk " + arguments;
        std::FILE* const output = popen(command.c_str(), "r");
        std::string answer;
        // An int, because a char could not tell a byte of 0xFF from EOF.
        for (int byte = 0; (byte = std::fgetc(output)) != EOF;) {
            answer += byte == '\t' ? '|' : static_cast<char>(byte);
        }
        pclose(output);
        return answer;
    }

    void ApplyKey(const std::wstring& name) const {
        Put(name, plain_image::WithKey(Content(name), 0x5A));
    }
};

TEST_F(DiskVerbs, MakeAnImageOfMaps) {
    EXPECT_EQ("9|9|0\n", Disk("size"));
    // An exponent of 6 means blocks of 512 × 64 = 32,768 bytes. Each file fills 3052 of them, and
    // 3 × 3052 plus 1 for the root directory is 9157.
    EXPECT_EQ("9157|1|6\n", Disk("size 100000000 100000000 100000000"));

    // A longer file is in the way at first, so the size checked below also shows that nothing of
    // it survives.
    Put(L"a.img", std::string(2'000'000, 'x'));
    ASSERT_EQ("ok\n", Disk("new a.img 1049088 Trip 000-00000-00 F"));
    const std::string image = Content(L"a.img");
    // 4608 bytes, 5 directory entries of 512 and the 1,000,000 of F make 1,007,168, which rounds
    // up to 1968 sectors of 512.
    EXPECT_EQ(1'007'616u, image.size());
    EXPECT_EQ("\x00\x02\x04\x00\x01\x00\x00\x02"s, image.substr(22, 8));
    EXPECT_EQ("\x10\xd4\x40\x10\x04\x41\x0d\x04\x41", image.substr(48, 9));
    EXPECT_EQ("\x00\x00\x01\x00\x00\x00\x44\xeb\x00\x00\x00\x00\xb0\x07\x00\x00"s,
              image.substr(446, 16));
    for (char sequence = 0; sequence < 5; ++sequence) {
        // The octal escape ends before the F: this is a byte of 1, the letter F and ten spaces.
        EXPECT_EQ("\1F          ", image.substr(4608 + sequence * 512, 12));
        EXPECT_EQ(sequence, image[4608 + sequence * 512 + 17]);
    }

    const std::string list = Disk("list a.img");
    // Of the 2048 sectors the partition takes 1968, which leaves 80.
    EXPECT_THAT(list, StartsWith("image|2048|80|0.00|"));
    EXPECT_THAT(list, EndsWith("|000-00000-00|false|false\npartition|0|Trip|1007616|0\n"
                               "file|0/F|1000000|7707d6ae4e027c70eea2a935c2296f21\n"));
    ApplyKey(L"a.img");
    EXPECT_EQ(list, Disk("list a.img"));
    EXPECT_EQ("ok\n", Disk("get a.img 0/F out"));
    EXPECT_TRUE(Content(L"F") == Content(L"out"));
}

TEST_F(DiskVerbs, ChangeUserDataUnderAKey) {
    ASSERT_EQ("ok\n", Disk("new a.img 4000000 Trip 000-00000-00"));
    ApplyKey(L"a.img");
    for (const char* step :
         {"put a.img 0/A F", "put a.img 0/A TEN", "put a.img 0/A TEN append", "put a.img 0/B TEN",
          "put a.img 0/B none", "add a.img More", "put a.img 1/SUB/B.TXT TEN"}) {
        EXPECT_EQ("ok\n", Disk(step)) << step;
    }
    // DiskPut throws before it commits, so 0/A must still have the 20 bytes of the two earlier
    // puts.
    EXPECT_THAT(Disk("put a.img 0/A F"), StartsWith("error|dsk::DiskFull_t"));
    EXPECT_THAT(Disk("list a.img"), HasSubstr("\nfile|0/A|20|"));
    EXPECT_THAT(Disk("list a.img"), HasSubstr("\nfolder|1/SUB\nfile|1/SUB/B.TXT|10|"));

    ApplyKey(L"a.img");
    const auto stored = plain_image::Read(Content(L"a.img"));
    EXPECT_EQ((plain_image::Files_t{{"A", "12345678901234567890"}}), stored.at(0).files);
    EXPECT_EQ((plain_image::Files_t{{"SUB/B.TXT", "1234567890"}}), stored.at(1).files);
}

TEST_F(DiskVerbs, KnowPreprogrammedProductsFromTheResource) {
    Disk("new a.img 4000000 Trip 006-d1234-00");
    Put(L"own/preprogrammed.txt", "006-D1234-00\n");
    EXPECT_THAT(Disk("list a.img"), HasSubstr("|006-D1234-00|false|false\n"));
    EXPECT_EQ("ok\n", Disk("add a.img More", "PLAT_RESOURCES=$PWD/own"));
    // This list runs without the variable, so the answer must come from what `add` stored in the
    // image.
    EXPECT_THAT(Disk("list a.img"), HasSubstr("|006-D1234-00|false|true\n"));
}

TEST_F(DiskVerbs, ReportAHostDiskThatRunsFull) {
    // An ignored XFSZ stays ignored in the probe, so a write past the limit fails with an error it
    // can report instead of killing it.
    const std::string limit = "trap '' XFSZ; ulimit -f 8;";
    EXPECT_THAT(Disk("new a.img 1049088 Trip 000-00000-00 F", limit), StartsWith("error|"));
    Disk("new a.img 1049088 Trip 000-00000-00");
    EXPECT_THAT(Disk("put a.img 0/A TEN", limit), StartsWith("error|"));
}

}  // namespace
