#include "UPD/auto_update.h"

#include <gmock/gmock.h>
#include <openssl/evp.h>

#include <cstdlib>
#include <deque>
#include <memory>

#include "WIN/files/folders.h"
#include "base/settings.h"
#include "plat/fs.h"
#include "plat/process.h"
#include "plat/utf8.h"
#include "support/machine_settings.h"
#include "support/self_update_user.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string ReadFile(const std::string& path) {
    std::string content = "(missing)";
    plat::fs::ReadFile(path, content);
    return content;
}

// The maker, who packs and signs new versions.
class Maker_t {
public:
    std::string PublicKey() const {
        unsigned char bytes[32];
        std::size_t size = sizeof bytes;
        EVP_PKEY_get_raw_public_key(mKey.get(), bytes, &size);
        std::string digits;
        for (const unsigned char byte : bytes) {
            digits += {"0123456789abcdef"[byte / 16], "0123456789abcdef"[byte % 16]};
        }
        return digits;
    }
    std::string Sign(const std::string& archive) const {
        const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(),
                                                                              EVP_MD_CTX_free);
        std::string signature(64, '\0');
        std::size_t size = signature.size();
        EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, mKey.get());
        EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                       reinterpret_cast<const unsigned char*>(archive.data()), archive.size());
        return signature;
    }
    // A program that writes its arguments into the file "started". `release` is what the archive
    // says of it; an empty one is missing.
    static std::string Archive(const std::string& release = "006-A0123-01\n9.1.0.0\n") {
        const std::string folder = plat::fs::Folder(plat::fs::Place::Home);
        const std::string program = folder + "/New.app/bin/Firmwalder";
        plat::fs::CreateFolders(folder + "/New.app/bin");
        plat::fs::WriteFile(program, "#!/bin/sh\necho \"$@\" >\"$HOME/started\"\n", 0755);
        std::vector<std::string> command = {"tar", "-czf", folder + "/a.tar.gz", "-C", folder};
        if (!release.empty()) {
            plat::fs::WriteFile(folder + "/release.txt", release);
            command.push_back("release.txt");
        }
        command.push_back("New.app");
        int status = 0;
        plat::RunProgram(command, status);
        return ReadFile(folder + "/a.tar.gz");
    }

private:
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> mKey{
        EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"), EVP_PKEY_free};
};

class SelfUpdate : public testing::Test {
protected:
    SelfUpdate() { UseAsUpdateServer(mServer); }

    void Publish(const std::string& archive, const std::string& signature) const {
        mServer.AddFile("new.tar.gz", archive);
        mServer.AddFile("new.tar.gz.sig", signature);
        mServer.Offer(R"({"programs": {"006-A0123-02": [
            {"version": "9.1.0.0", "file": "new.tar.gz", "changes": "<b>News</b>"}]}})");
    }

    // The steps of a check, as soon as there are so many.
    std::vector<std::string> Check(int systemMinorVersion, const std::vector<int>& answers,
                                   std::size_t count) {
        mUser.WillAnswer(answers);
        // Both live as long as the program.
        static auto& installers = *new std::deque<upd::ArchiveInstaller_t>;
        static auto& controllers = *new std::deque<UPDAutoUpdateController>;
        installers.emplace_back(mMaker.PublicKey(), systemMinorVersion);
        controllers.emplace_back(mUser, installers.back(), true, L"Firmwalder").checkForUpdates();
        return mUser.Steps(count);
    }

    static std::string Home() { return plat::fs::Folder(plat::fs::Place::Home); }
    static std::string Downloads() {
        return plat::ReadableUtf8(win::ApplicationCachePath(L"SoftwareUpdates"));
    }

    Maker_t mMaker;
    UpdateServer_t mServer{"updates.example"};
    SelfUpdateUser_t<> mUser;
};

TEST_F(SelfUpdate, AsksNothingWhereThePackageManagerUpdates) {
    EXPECT_THAT(Check(0, {}, 1), ElementsAre("UpdateCheckComplete"));
    EXPECT_THAT(mServer.Requests(), IsEmpty());
}

TEST_F(SelfUpdate, OpensTheNewVersion) {
    const std::string archive = Maker_t::Archive();
    Publish(archive, mMaker.Sign(archive));
    constexpr int cDecline = 1;
    constexpr int cGoOn = 1;
    EXPECT_THAT(Check(2, {cDecline, cGoOn, 0}, 5),
                ElementsAre("offer: <b>News</b>", "Do you want to quit without the update?",
                            "offer: <b>News</b>", "UpdateCheckComplete", "the end"));
    std::string arguments;
    for (const std::string& argument : plat::ProgramArguments()) {
        arguments += (arguments.empty() ? "" : " ") + argument;
    }
    EXPECT_EQ(arguments + "\n", ReadFile(Home() + "/started"));
    EXPECT_FALSE(plat::fs::Exists(Downloads() + "new.tar.gz"));
}

TEST_F(SelfUpdate, RefusesWhatIsNoNewVersionOfThisProgramByItsMaker) {
    const std::string archive = Maker_t::Archive();
    const std::string signature = mMaker.Sign(archive);
    const std::string others[] = {
        Maker_t::Archive(""), Maker_t::Archive("006-A0123-02\n1.0.0.0\n"),  // the one that runs
        Maker_t::Archive("006-A0123-03\n9.1.0.0\n"), Maker_t::Archive("006-A0124-02\n9.1.0.0\n")};
    const struct {
        const char* what;
        std::string archive;
        std::string signature;
    } cases[] = {
        {"signed by another", archive, Maker_t().Sign(archive)},
        {"changed", archive + "x", signature},
        {"signature cut short", archive, signature.substr(0, 63)},
        {"not signed", archive, ""},
        {"silent about itself", others[0], mMaker.Sign(others[0])},
        {"not newer", others[1], mMaker.Sign(others[1])},
        {"for another system", others[2], mMaker.Sign(others[2])},
        {"another program", others[3], mMaker.Sign(others[3])},
    };
    const std::string earlierVersion = Downloads() + "Earlier.app";
    plat::fs::CreateFolders(earlierVersion);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Publish(c.archive, c.signature);
        EXPECT_THAT(Check(2, {0, 0}, 6),
                    ElementsAre("offer: <b>News</b>", "UpdateCheckComplete",
                                "The new version wasn’t installed.", "UpdateCheckCanceled",
                                "UpdateCheckComplete", "the end"));
        EXPECT_FALSE(plat::fs::Exists(Downloads() + "New.app"));
        EXPECT_FALSE(plat::fs::Exists(Home() + "/started"));
        EXPECT_TRUE(plat::fs::Exists(earlierVersion));  // it may be the one that runs
    }
}

// The download of another run arrives between the check and the unpacking.
TEST_F(SelfUpdate, StartsNothingThatHasTakenThePlaceOfTheCheckedArchive) {
    const std::string archive = Maker_t::Archive();
    Publish(archive, mMaker.Sign(archive));
    Maker_t::Archive("006-A0123-01\n9.2.0.0\n");  // nobody signs it
    const std::string path = std::getenv("PATH");
    plat::fs::CreateFolders(Home() + "/bin");
    plat::fs::WriteFile(Home() + "/bin/tar",
                        "#!/bin/sh\nPATH='" + path + "'\ntar \"$@\" && mv -f \"$HOME/a.tar.gz\" '" +
                            Downloads() + "new.tar.gz' 2>/dev/null\nexit 0\n",
                        0755);
    setenv("PATH", (Home() + "/bin:" + path).c_str(), true);
    EXPECT_THAT(Check(2, {0, 0}, 6), testing::Contains("The new version wasn’t installed."));
    setenv("PATH", path.c_str(), true);
    EXPECT_FALSE(plat::fs::Exists(Home() + "/a.tar.gz")) << "it was not put there";
    EXPECT_FALSE(plat::fs::Exists(Home() + "/started"));
}

TEST_F(SelfUpdate, ABrokenDownloadLeavesOnlyWhatAnotherWindowHas) {
    mServer.AddFile("new.tar.gz", "archive");
    mServer.AddFile("new.tar.gz.sig", "signature");
    mServer.Offer(R"({"programs": {"006-A0123-02": [{"version": "9.1.0.0", "file": "new.tar.gz"}]},
                      "trouble": {"/files/new.tar.gz": {"cut": 3}}})");
    const std::string archive = Downloads() + "new.tar.gz";
    for (const bool isThere : {false, true}) {
        if (isThere) {
            plat::fs::WriteFile(archive, "of another window");
        }
        EXPECT_THAT(Check(2, {0, 0}, 3),
                    ElementsAre("offer: ", "The new version couldn’t be downloaded.",
                                "UpdateCheckComplete"));
        EXPECT_EQ(isThere, plat::fs::Exists(archive));
    }
}

TEST_F(SelfUpdate, SaysWhenThereIsNoAnswer) {
    mServer.Offer(
        R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"status": 500, "answer": "?"}}})");
    EXPECT_THAT(Check(2, {0}, 2),
                ElementsAre(testing::HasSubstr("couldn’t find out"), "UpdateCheckComplete"));
}

TEST_F(SelfUpdate, ATestBuildCanFollowTheRulesOfARelease) {
    Publish("archive", "signature");
    constexpr int cLater = 2;
    mUser.WillAnswer({cLater});
    static upd::ArchiveInstaller_t installer(mMaker.PublicKey(), 2);
    static auto& controller = *new UPDAutoUpdateController(UPDAutoUpdateController::Mode_t::Release,
                                                           mUser, installer, true);
    controller.checkForUpdates();
    EXPECT_THAT(mUser.Steps(3), ElementsAre("UpdateCheckComplete", "A new version is ready.",
                                            "UpdateCheckComplete"));
}

struct ReleaseBuild_t {
    ReleaseBuild_t() { base::settings::SetBool("AppTestReleaseBuild", true); }
};
class SelfUpdateOfARelease : private ReleaseBuild_t, public SelfUpdate {};

TEST_F(SelfUpdateOfARelease, SpeaksWhenItHasTheNewVersion) {
    Publish("archive", "signature");
    constexpr int cMoreInformation = 1;
    constexpr int cLater = 2;
    EXPECT_THAT(Check(2, {cMoreInformation, cLater}, 5),
                ElementsAre("UpdateCheckComplete", "A new version is ready.", "<b>News</b>",
                            "A new version is ready.", "UpdateCheckComplete"));
    EXPECT_TRUE(base::settings::GetBool("UpdateDownloadComplete", false));
    EXPECT_EQ("9.1.0.0", base::settings::GetString("UpdateVersion", ""));
    EXPECT_EQ("archive", ReadFile(base::settings::GetString("UpdateDownloadFilename", "")));
}

TEST(SystemPartNumbers, BeginWithTheNewestSystem) {
    EXPECT_THAT(upd::SystemPartNumbers(L"006-A0123-00", 15),
                ElementsAre(L"006-A0123-15", L"006-A0123-14", L"006-A0123-13", L"006-A0123-12"));
    EXPECT_THAT(upd::SystemPartNumbers(L"006-A0123-00", 2),
                ElementsAre(L"006-A0123-02", L"006-A0123-01"));
}

}  // namespace
