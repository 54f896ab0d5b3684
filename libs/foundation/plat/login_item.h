#pragma once

#include <string>
#include <system_error>

// Programs that the desktop starts when the user logs in. `identifier` names the entry, and
// `program` is an absolute path; an entry that starts another program counts as absent.
namespace plat::login_item {

std::string RunningProgram();  // empty where it can't be found out

std::error_code Add(const std::string& identifier, const std::string& program);
std::error_code Remove(const std::string& identifier, const std::string& program);
bool Exists(const std::string& identifier, const std::string& program);

}  // namespace plat::login_item
