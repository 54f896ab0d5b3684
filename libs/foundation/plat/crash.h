#pragma once

#include <cstddef>
#include <memory>
#include <string>

// Leaves a report when the program crashes, for its next start to find.
namespace plat::crash {

// Names the text that a report shows as what happened just before. The buffer must stay for the
// rest of the process and always hold a zero byte.
void SetBreadcrumbs(const char* buffer);

// From now on a crash writes program and version, its signal, its stack and the breadcrumbs to a
// new file in the report folder, and then ends the process as it would have ended without. File
// names begin with the application's name, so that the next start can tell its own.
void Install(const std::string& applicationName, const std::string& version);

// Room in which the report is written when the thread that made this has used up its own stack.
// The caller of `Install` has one, and so has each thread of plat::StartThread.
class SpareStack {
public:
    SpareStack();
    ~SpareStack();
    SpareStack(const SpareStack&) = delete;
    SpareStack& operator=(const SpareStack&) = delete;

private:
    std::unique_ptr<char[]> mRoom;  // none when the thread had some already
};

// Where reports lie, whether or not there are any. Without a slash at the end.
std::string ReportFolder();

}  // namespace plat::crash
