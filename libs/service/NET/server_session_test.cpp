/*
 * Checks that `DownloadBinaryFile` stores a file whole, and that it throws for three other
 * addresses and for a server whose certificate is no longer trusted.
 */
#include "NET/server_session.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "NET/exception.h"
#include "plat/utf8.h"
#include "support/update_server.h"

namespace {

using namespace net;

TEST(ServerSession, DownloadsOverHttpsFromATrustedServerOnly) {
    const UpdateServer_t server("updates.example");
    server.AddFile("a", "0123456789");
    const std::string path = std::string(std::getenv("HOME")) + "/download";
    const auto download = [&](const wchar_t* serverPath) {
        // Port 80 shows that the download uses HTTPS whatever the session's port.
        ServerSession_t session(L"updates.example", 80);
        session.DownloadBinaryFile(serverPath, plat::ReadableWide(path));
    };

    download(L"/files/a");
    std::string content;
    std::getline(std::ifstream(path), content);
    EXPECT_EQ("0123456789", content);

    for (const wchar_t* serverPath : {L"/files/b", L"/files/a?cut=4", L"/files/a?answer="}) {
        EXPECT_THROW(download(serverPath), HttpCommError_t);
    }
    // This comes last, since each new transfer reads the variable again and the downloads above
    // need it.
    unsetenv("SSL_CERT_FILE");
    EXPECT_THROW(download(L"/files/a"), HttpCommError_t);
    unsetenv("NET_CONNECT_TO");
}

}  // namespace
