/*
 * Puts a downloaded update in place of the running program. Open first checks the signature over
 * the bytes of the archive, then has tar print the release file to compare part number and
 * version, and only after that clears old leftovers and unpacks beside the archive. The helpers
 * report failure as false, so the chain in Open stops at the first step that fails. Archive and
 * signature are removed after that in either case, and a program or package is started only if the
 * whole chain held.
 */
#include "UPD/app_installer.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <vector>

#include "GLO/text.h"
#include "UPD/auto_update.h"
#include "WIN/desktop.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/fs.h"
#include "plat/held.h"
#include "plat/process.h"
#include "plat/trash.h"
#include "plat/utf8.h"

namespace upd {

namespace {

using plat::ReadableUtf8;
using plat::ReadableWide;

constexpr std::size_t cSignatureSize = 64;

using Key_t = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

// None for digits that are no key.
Key_t PublicKey(const std::string& digits) {
    // An Ed25519 public key is 32 bytes, hence 64 digits. When the digits cannot be read, the
    // length stays 0 and the result is an empty pointer, which IsSigned treats as a refusal.
    long length = 0;
    const std::unique_ptr<unsigned char, void (*)(unsigned char*)> bytes(
        OPENSSL_hexstr2buf(digits.c_str(), &length), [](unsigned char* b) { OPENSSL_free(b); });
    return {EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes.get(),
                                        static_cast<std::size_t>(length)),
            EVP_PKEY_free};
}

const unsigned char* Bytes(const std::string& text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

bool IsSigned(const std::string& archive, const std::string& key) {
    const Key_t publicKey = PublicKey(key);
    std::string content;
    std::string signature;
    // ReadFile gives something true when it fails, so a missing archive or signature file ends
    // here. The length is checked before OpenSSL sees the signature.
    if (!publicKey || plat::fs::ReadFile(archive, content) ||
        plat::fs::ReadFile(ReadableUtf8(SignatureOf(ReadableWide(archive))), signature) ||
        signature.size() != cSignatureSize) {
        return false;
    }
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(),
                                                                          EVP_MD_CTX_free);
    // No digest is named because Ed25519 does its own hashing and takes the whole message in one
    // call. The results are compared with 1, since OpenSSL can also return negative numbers for
    // errors, which would count as true.
    return EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, publicKey.get()) == 1 &&
           EVP_DigestVerify(context.get(), Bytes(signature), signature.size(), Bytes(content),
                            content.size()) == 1;
}

// What an archive holds, as it says itself. The file is read before anything is unpacked.
bool IsNewVersion(const std::string& archive, int systemMinorVersion) {
    constexpr std::size_t cLongest = 1000;
    std::string text;
    // The text goes to the pipe, so nothing is written to the disk yet. Without "--force-local",
    // tar would take a colon in the path for the name of another machine.
    if (plat::ReadProgram({"tar", "--extract", "--gzip", "--force-local", "--to-stdout", "--file",
                           archive, "release.txt"},
                          text, cLongest)) {
        return false;
    }
    const auto words = glo::StrTokenize(ReadableWide(text), L" \r\n");
    const auto& program = base::system::AppMetaData();
    const auto ours = SystemPartNumbers(program.partNumber, systemMinorVersion);
    // The text must be exactly two words, part number and version. The number may be that of this
    // system or of up to three minor versions before it; the version must be higher, so the one
    // that runs already is refused.
    return words.size() == 2 && std::ranges::find(ours, words[0]) != ours.end() &&
           program.version < base::system::VersionFromString(words[1]);
}

// Paths of the programs and packages in a folder.
std::vector<std::string> Installables(const std::string& folder) {
    std::vector<std::string> names;
    plat::fs::List(folder, names);
    // Open starts the first entry, and sorting makes that choice independent of the order in which
    // the folder is listed.
    std::sort(names.begin(), names.end());
    std::vector<std::string> paths;
    for (const std::string& name : names) {
        const std::wstring kind =
            glo::tolowerstr(base::file::PathComponents_t(ReadableWide(name)).extension);
        if (kind == L".app" || kind == L".mpkg" || kind == L".pkg") {
            paths.push_back(folder + "/" + name);
        }
    }
    return paths;
}

// Programs and packages of earlier updates.
bool MoveAway(const std::vector<std::string>& leftOver) {
    // MoveToTrash gives something true on failure. An empty list passes. A leftover that stayed
    // could sort before the new program and be started in its place.
    return std::all_of(leftOver.begin(), leftOver.end(),
                       [](const std::string& path) { return !plat::MoveToTrash(path); });
}

bool Extract(const std::string& archive, const std::string& folder) {
    int status = 0;
    // Two things can go wrong: tar does not run, or it runs and ends with a status other than 0.
    // With "--no-same-owner" the files belong to the user who unpacks them, even if that is root.
    return !plat::RunProgram({"tar", "--extract", "--gzip", "--force-local", "--no-same-owner",
                              "--file", archive, "--directory", folder},
                             status) &&
           status == 0;
}

bool Start(const std::string& target) {
    const std::string program =
        target + "/bin/" + ReadableUtf8(base::system::AppMetaData().internalName);
    // A folder with the program in it is run directly. Without that program, a folder is refused,
    // and a plain file, such as a package, goes to the desktop.
    if (!plat::fs::Exists(program)) {
        return !plat::fs::IsFolder(target) && win::OpenFile(ReadableWide(target), {}, true);
    }
    std::vector<std::string> command = plat::ProgramArguments();
    command.insert(command.begin(), program);
    constexpr std::chrono::seconds cUntilItRuns(1);
    int status = 0;
    return !plat::RunProgram(command, status, cUntilItRuns) && status == 0;
}

}  // namespace

bool ArchiveInstaller_t::Open(const std::wstring& archivePath) {
    const std::string archive = ReadableUtf8(archivePath);
    const std::string folder = archive.substr(0, archive.rfind('/'));
    // Another run may put its own download in the place of the one that is checked here.
    const plat::fs::Held checked(archive);
    // The order matters: tar reads nothing before the signature holds, and leftovers go before
    // unpacking, or the new program would be moved away with them. The tools open the archive by
    // its path, so the last check confirms that the path still leads to the held file.
    const bool isReady = IsSigned(archive, mKey) && IsNewVersion(archive, mSystemMinorVersion) &&
                         MoveAway(Installables(folder)) && Extract(archive, folder) &&
                         checked.IsAt(archive);
    plat::MoveToTrash(archive);
    plat::fs::Remove(ReadableUtf8(SignatureOf(archivePath)));
    // Listed anew, because the first list held only what lay there before unpacking.
    const std::vector<std::string> targets = Installables(folder);
    return isReady && !targets.empty() && Start(targets.front());
}

}  // namespace upd
