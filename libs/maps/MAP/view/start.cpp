/*
 * Calls the accessors of shared tables, settings and filters once and drops what they return, as
 * only their being set up matters. The object holds nothing, so it need not be kept.
 */
#include "MAP/view/start.h"

#include "MAP/settings/detail_levels.h"
#include "MAP/settings/display_settings.h"
#include "MAP/symbols/image_broadcaster.h"
#include "MAP/types/filters.h"
#include "MAP/types/kinds.h"
#include "MAP/types/z_order.h"
#include "MAP/view/application_options.h"
#include "MPL/filters.h"
#include "measurement/units.h"

namespace map {

RenderingSingletonInitializer_t::RenderingSingletonInitializer_t() {
    ApplicationOptions();
    measurement::Units();
    MapDetailTable();
    DisplaySettings();
    ImageBroadcaster().GetMapImageList();
    MapAreas();
    MapLines();
    MapPoints();
    InitializeFilterTypes();
    // The list is deduced from its functions, so all of them need the same signature; the same
    // goes for the next list.
    for (const auto layers :
         {DefaultAreaZOrderFilters, DefaultLineZOrderFilters, MarineAreaZOrderFilters,
          MarineLineZOrderFilters, FishingAreaZOrderFilters, FishingLineZOrderFilters}) {
        layers();
    }
    for (const auto filter :
         {mpl::BoundingPolyFilter, mpl::CardExtentsFilter, mpl::ClipRegionFilter,
          mpl::AllContourLineFilter, mpl::CityPointFilter, mpl::ExcludePointFilter,
          mpl::ExcludeDepthFilter}) {
        filter();
    }
}

}  // namespace map
