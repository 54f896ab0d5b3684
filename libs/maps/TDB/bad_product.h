#pragma once

#include "TDB/exception.h"

namespace tdb {

// Tells the user which product is damaged and offers to show it in the file manager. Then shuts the
// program down, with the status 0.
[[noreturn]] void HandleBadProduct(const BadProductInstallation_t& error);

// Shows the bundle that a product folder lies in; without one, the user's "Maps" folder.
void RevealInstallation(const std::wstring& productFolder);

}  // namespace tdb
