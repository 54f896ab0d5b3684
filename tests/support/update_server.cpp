/*
 * Runs a Python update server as a child process and shares one folder under HOME with it. The
 * constructor empties the folder, starts the server and waits for the ports and the process number
 * that it prints. After that, offers and files are put into the folder, the log of requests is
 * read back from it, and the destructor ends the server by its number.
 */
#include "support/update_server.h"

#include <signal.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>

UpdateServer_t::UpdateServer_t(const std::string& host)
    : mFolder(std::string(getenv("HOME")) + "/update-server") {
    std::filesystem::remove_all(mFolder);  // left by the test before
    std::filesystem::create_directories(mFolder + "/files");
    const std::string command = "exec python3 -S '" UPDATE_SERVER "' '" + mFolder + "'" +
                                (host.empty() ? "" : " --https " + host);
    mOutput = popen(command.c_str(), "r");
    int securePort = 0;
    const int found = host.empty()
                          ? fscanf(mOutput, "{\"http\": %d, \"process\": %d}", &mPort, &mProcess)
                          : fscanf(mOutput, "{\"http\": %d, \"https\": %d, \"process\": %d}",
                                   &mPort, &securePort, &mProcess);
    if (found != (host.empty() ? 2 : 3)) {  // a process of 0 would stand for this one's group
        throw std::runtime_error("the update server did not start");
    }
    if (!host.empty()) {
        setenv("SSL_CERT_FILE", (mFolder + "/certificate.pem").c_str(), 1);
        setenv("NET_CONNECT_TO", (host + ":443:127.0.0.1:" + std::to_string(securePort)).c_str(),
               1);
    }
}

UpdateServer_t::~UpdateServer_t() {
    kill(mProcess, SIGTERM);
    // Waits for the server to end, which is why the signal has to come first.
    pclose(mOutput);
}

void UpdateServer_t::Offer(const std::string& json) const {
    std::ofstream(mFolder + "/offers.json") << json;
}

void UpdateServer_t::AddFile(const std::string& name, const std::string& content) const {
    std::ofstream(mFolder + "/files/" + name, std::ios::binary) << content;
}

std::vector<std::string> UpdateServer_t::Requests() const {
    // Without a log the loop ends at once, and the list is empty.
    std::ifstream file(mFolder + "/requests.jsonl");
    std::vector<std::string> requests;
    for (std::string line; std::getline(file, line);) {
        requests.push_back(line);
    }
    return requests;
}
