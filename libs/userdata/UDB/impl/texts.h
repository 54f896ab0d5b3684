/*
 * Defines a compile-time text table that is constructed with the name udb.
 */
#pragma once

#include "base/resource.h"

namespace udb {

inline constexpr base::string::TextTable_t Text("udb");

}  // namespace udb
