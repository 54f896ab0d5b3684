#pragma once

#include <cstdio>
#include <string>
#include <vector>

// The update server for the time of a test. tests/README.md tells what it can do.
class UpdateServer_t {
public:
    // With a host, it also speaks HTTPS as that one, and this process will find and trust it.
    explicit UpdateServer_t(const std::string& host = {});
    ~UpdateServer_t();
    UpdateServer_t(const UpdateServer_t&) = delete;
    UpdateServer_t& operator=(const UpdateServer_t&) = delete;

    int Port() const { return mPort; }  // for plain HTTP
    void Offer(const std::string& json) const;
    void AddFile(const std::string& name, const std::string& content) const;
    // A line of JSON for each request that came: method, path, headers, body and the client's port.
    std::vector<std::string> Requests() const;

private:
    std::string mFolder;
    std::FILE* mOutput;
    int mPort = 0;
    int mProcess = 0;
};
