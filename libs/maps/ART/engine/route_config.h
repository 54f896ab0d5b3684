#pragma once

#include <vector>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "UDB/routes/route_preferences_intf.h"
#include "UNT/road/config/config.h"

namespace art {

// The engine's settings for one calculation, which changes them. Without more they are a car's.
struct RouteConfig_t : unt::MDB_rte_cfg_type, glo::NonCopyable_t {
    std::vector<unt::MDB_bbox_type> areas;  // the settings point to them
};

// What the user's preferences mean to the engine. Values that it can't hold become the nearest that
// it can.
glo::AutoPtr<RouteConfig_t> RouteConfig(const udb::RoutePreferencesIntf_t& preferences);

}  // namespace art
