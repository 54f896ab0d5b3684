#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "DOC/optional.h"
#include "WIN/encoding.h"
#include "base/files/file_error.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

doc::Info_t Header(unsigned short headerVersion) {
    doc::Info_t info;
    info.magic = 0x01020304;
    info.dataVersion.version.number = 188;
    info.buildInfo = {{205}, L"me", L"May 1", L"noon"};
    info.headerVersion.number = headerVersion;
    if (headerVersion > 100) {
        info.applicationName = doc::AppName_t{L"App"};
    }
    return info;
}

std::string Stored(const doc::Info_t& info) {
    bin::stringstream stream;
    stream << info;
    return stream.str();
}

std::vector<char> Bytes(const std::string& text) {
    return {text.begin(), text.end()};
}

using namespace std::string_literals;

const std::string gcRecords =
    "\x02\0\0\0D\xbc\0"s
    "\x10\0\0\0A\xcd\0me\0May 1\0noon\0"s;

}  // namespace

TEST(Header, IsStoredAsOldReadersKnowIt) {
    EXPECT_EQ(Stored(Header(102)), "\x04\x03\x02\x01\x66\0"s + gcRecords + "App\0"s);
    EXPECT_EQ(Stored(Header(100)), "\x04\x03\x02\x01\x64\0"s + gcRecords);

    for (unsigned short version : {100, 102}) {
        bin::stringstream stream(Bytes(Stored(Header(version)) + "rest"));
        doc::Input_t in(stream, false);
        EXPECT_EQ(Stored(in.Info()), Stored(Header(version)));
        EXPECT_EQ(in.Info().applicationName.IsKnown(), version > 100);
        EXPECT_EQ(stream.RemainingSize(), 4u);
    }
}

TEST(Header, IsTakenWholeOrNotAtAll) {
    const std::string whole = Stored(Header(102));
    for (std::size_t length = 0; length < whole.size(); ++length) {
        SCOPED_TRACE(length);
        bin::stringstream stream(Bytes(whole.substr(0, length)));
        const doc::Input_t in(stream, false);
        EXPECT_TRUE(stream.fail());
        EXPECT_EQ(in.Info().magic, 0u);
        EXPECT_EQ(in.DataVersion(), 0);
    }
    EXPECT_EQ(doc::Input_t(L"/no/such/file", false).Info().magic, 0u);
}

TEST(Header, RefusesOtherRecords) {
    const struct {
        char type;
        const wchar_t* shown;
    } cases[] = {
        {'X', L"X"},
        {'\x07', L"Control Character hex value = 7"},
        {' ', L"Control Character hex value = 20"},
        {'\xe9', L"Control Character hex value = e9"},
    };
    for (const auto& c : cases) {
        bin::record_t record(c.type);
        record << short(188);
        bin::stringstream stream;
        stream << record;
        doc::ApplicationDataVersion_t version;
        try {
            stream >> version;
            ADD_FAILURE() << "accepted " << c.shown;
        } catch (const doc::InvalidRecordTypeException_t& error) {
            EXPECT_EQ(error.Reason(),
                      std::wstring(L"Encountered an invalid record type. \nEncountered Type: ") +
                          c.shown +
                          L"\nExpected Type: D\nDid not read an Application Data Version Record "
                          L"from the Binary Stream.");
        }
    }
}

TEST(Version, ShowsHundredths) {
    EXPECT_EQ(doc::Version_t{188}.String(), L"1.88");
    EXPECT_EQ(doc::Version_t{5}.String(), L"0.05");
    EXPECT_EQ(doc::Version_t{1000}.String(), L"10.00");
}

TEST(Optional, DragsFillersAlongInOldDocuments) {
    for (unsigned short version : {101, 102}) {
        SCOPED_TRACE(version);
        bin::stringstream stream;
        stream.encodingp(win::Utf8Encoding());
        stream.encodingg(win::Utf8Encoding());
        doc::Output_t out(stream, Header(version), {});
        out << glo::Optional_t<double>() << glo::Optional_t<std::wstring>()
            << glo::Optional_t<short>(7) << glo::Optional_t<glo::Time_t>();
        EXPECT_EQ(stream.str(), version == 101
                                    ? std::string(9 + 2, 0) + "\x01\x07\0"s + std::string(5, 0)
                                    : "\0\0\x01\x07\0\0"s);

        doc::Input_t in(stream, Header(version), false, {});
        glo::Optional_t<double> number(1);
        glo::Optional_t<std::wstring> text(L"old");
        glo::Optional_t<short> seven;
        glo::Optional_t<glo::Time_t> time(glo::Time_t(1));
        in >> number >> text >> seven >> time;
        EXPECT_FALSE(stream.fail());
        EXPECT_FALSE(number.IsKnown() || text.IsKnown() || time.IsKnown());
        EXPECT_TRUE(seven.Equal(7));

        in >> seven;  // nothing left
        EXPECT_TRUE(stream.fail());
        EXPECT_TRUE(seven.Equal(7));
    }
}

TEST(Optional, FillsTheFieldsOfARecordToo) {
    struct Record_t {
        glo::Optional_t<int> number;
        void Write(doc::Output_t& out) const { out << number; }
        void Read(doc::Input_t& in) { in >> number; }
    };
    bin::stringstream stream;
    doc::Output_t out(stream, Header(101), {});
    out << glo::Optional_t<Record_t>() << glo::Optional_t<Record_t>(Record_t{7});
    EXPECT_EQ(stream.str(), "\0\0\0\0\0\0\x01\x01\x07\0\0\0"s);
    doc::Input_t in(stream, Header(101), false, {});
    glo::Optional_t<Record_t> first(Record_t{1});
    glo::Optional_t<Record_t> second;
    in >> first >> second;
    EXPECT_FALSE(first.IsKnown());
    EXPECT_TRUE(second.GetValue().number.Equal(7));
}

TEST(Optional, MayBeOfAnUnknownTypeWhereNoFillerIsNeeded) {
    bin::stringstream stream;
    doc::Output_t out(stream, Header(102), {});
    doc::OutputUnknownOptional(out);
    EXPECT_EQ(stream.str(), "\0"s);
    doc::Output_t old(stream, Header(101), {});
    EXPECT_DEATH(doc::OutputUnknownOptional(old), "");
}

TEST(Optional, LeavesOutTimesThatDoNotFit) {
    bin::stringstream stream;
    doc::Output_t out(stream, Header(102), {});
    out << glo::Optional_t<glo::Time_t>(glo::Time_t(0x7fffffffL))
        << glo::Optional_t<glo::Time_t>(glo::Time_t(0x80000000L));
    EXPECT_EQ(stream.str(), "\x01\xff\xff\xff\x7f\0"s);
}

class Saving : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_FALSE(plat::fs::CreateFolders(mFolder));
        ASSERT_FALSE(plat::fs::WriteFile(mPath, "old"));
    }
    void TearDown() override { plat::fs::RemoveAll(mFolder); }

    std::string Content() const {
        std::string content;
        plat::fs::ReadFile(mPath, content);
        return content;
    }
    std::size_t Files() const {
        std::vector<std::string> names;
        plat::fs::List(mFolder, names);
        return names.size();
    }

    const std::string mFolder = plat::fs::Folder(plat::fs::Place::Temporary) + "/saving";
    const std::string mPath = mFolder + "/my.data";
    const std::wstring mWidePath = plat::ReadableWide(mPath);
};

TEST_F(Saving, PutsTheWholeFileInThePlaceOfTheOldOne) {
    doc::Output_t out(Header(102), mWidePath);
    out << 7;
    EXPECT_EQ(out.Folder() + L"my.data", mWidePath);
    EXPECT_EQ(Content(), "old");
    out.Commit();
    EXPECT_EQ(Content(), Stored(Header(102)) + "\x07\0\0\0"s);
    EXPECT_EQ(Files(), 1u);

    doc::Input_t in(mWidePath, true);
    int seven = 0;
    in >> seven;
    EXPECT_EQ(seven, 7);
    EXPECT_EQ(in.Folder(), out.Folder());
}

TEST_F(Saving, ALinkLeadsToTheFolderOfItsFile) {
    const std::string links = mFolder + "/links/";
    ASSERT_FALSE(plat::fs::CreateFolder(links));
    std::filesystem::create_symlink("../my.data", links + "file");
    std::filesystem::create_symlink("../new.data", links + "nothing yet");
    std::filesystem::create_symlink("..", links + "folder");
    const struct {
        std::string path;
        std::string folder;
        std::string linkFolder;
    } cases[] = {{links + "file", mFolder + "/", links},
                 {links + "nothing yet", mFolder + "/", links},
                 {links + "folder/my.data", links + "folder/", ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        doc::Output_t(Header(102), plat::ReadableWide(c.path)).Commit();
        const doc::Input_t in(plat::ReadableWide(c.path), true);
        EXPECT_EQ(plat::ReadableUtf8(in.Folder()), c.folder);
        EXPECT_EQ(plat::ReadableUtf8(in.LinkFolder()), c.linkFolder);
    }
    EXPECT_EQ(Files(), 3u);
}

TEST_F(Saving, RespectsPermissions) {
    plat::fs::SetMode(mPath, 0600);
    doc::Output_t(Header(102), mWidePath).Commit();
    plat::fs::Status status;
    plat::fs::GetStatus(mPath, status);
    EXPECT_EQ(status.mode, 0600u);

    const std::string before = Content();
    plat::fs::SetMode(mPath, 0400);
    EXPECT_THROW(doc::Output_t(Header(102), mWidePath), base::file::Exception_t);
    EXPECT_EQ(Content(), before);
    EXPECT_EQ(Files(), 1u);
}

TEST_F(Saving, LeavesTheOldFileWhenItFails) {
    {
        doc::Output_t out(Header(102), mWidePath);  // and never committed
    }
    {
        doc::Output_t out(Header(102), mWidePath);
        out.Stream().setstate(bin::ios::badbit);  // as a full disk does
        EXPECT_THROW(out.Commit(), base::file::Exception_t);
    }
    EXPECT_EQ(Content(), "old");
    EXPECT_EQ(Files(), 1u);

    const std::wstring folder = plat::ReadableWide(mFolder);
    EXPECT_THROW(doc::Output_t(Header(102), folder), base::file::Exception_t);
    EXPECT_THROW(doc::Output_t(Header(102), folder + L"/none/file"), base::file::Exception_t);
    EXPECT_EQ(Content(), "old");
}
