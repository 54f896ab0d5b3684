#pragma once

#include <cstddef>
#include <string>

// Leaves a report when the program crashes, for its next start to find.
namespace plat::crash {

// Names the text that a report shows as what happened just before. The buffer must stay for the
// rest of the process and always hold a zero byte.
void SetBreadcrumbs(const char* buffer);

// From now on a crash writes program and version, its signal, its stack and the breadcrumbs to a new file in the report
// folder, and then ends the process as it would have ended without. File names begin with the
// application's name, so that the next start can tell its own. Only an overflow of the stack of
// another thread than the caller's leaves no report.
void Install(const std::string& applicationName, const std::string& version);

// Where reports lie, whether or not there are any. Without a slash at the end.
std::string ReportFolder();

}  // namespace plat::crash
