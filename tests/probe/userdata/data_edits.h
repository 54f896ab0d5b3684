#pragma once

#include "probe/commands.h"

namespace probe {

// The verb `data do`: one step of changing the user's database.
void EditData(const std::vector<std::string>& arguments, Answer_t& answer);

}  // namespace probe
