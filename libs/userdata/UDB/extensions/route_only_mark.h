#pragma once

#include "base/extensions.h"

namespace udb {

// True on a waypoint that an export writes only as part of its routes
// (Database_t::wpt_block_redundant_copy). Never stored.
using RouteOnlyMark_t =
    base::containers::ValueExtension_t<bool, base::containers::cBooleanValueGuid>;

}  // namespace udb
