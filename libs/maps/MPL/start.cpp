/*
 * Connects the library to the rest of the program. Start() adds the bundle strategies to the
 * shared factories and then hands the registry a MapAccess_t to ask about maps. The strategies go
 * in first because RequiresNagMessage() opens its region through MapsDataFactory().
 */
#include "MPL/start.h"

#include <mutex>

#include "MPL/exception.h"
#include "MPL/map/map.h"
#include "MPL/sources/bundle_strategies.h"
#include "MPL/sources/data_factory.h"
#include "MPL/text/custom_draw_types.h"
#include "TDB/map_access.h"
#include "TDB/product/product.h"
#include "plat/process.h"

namespace mpl {
namespace {

class MapAccess_t : public tdb::MapAccess_t {
    bool IsOpen(const Map_t& map) const override { return map.IsOpen(); }
    geo::Box_t Extents(const Map_t& openMap) const override { return openMap.Extents(); }

    bool RequiresNagMessage(const tdb::Product_t& product, std::uint32_t regionId) const override {
        try {
            const MapsDatabase_t region =
                MapsDataFactory().OpenMapsDatabase(product, ContentCategory_t::Maps, regionId, {});
            // FindAllMaps() throws when there are no maps, so front() has one to take. That error,
            // like a failed opening, ends in the answer false.
            const Map_t first(product.Id(), region, region.FindAllMaps().front(), std::wstring());
            return first.RequiresNagMessage();
        } catch (const Exception_t&) {
            return false;
        }
    }

    bool IsCustomDrawn(std::uint16_t familyId) const override {
        return CustomDrawTypesOfFamily(familyId).IsOpen();
    }
};

}  // namespace

void Start() {
    static std::once_flag once;
    std::call_once(once, [] {
        // A map holds up to nine files.
        plat::RaiseOpenFileLimit();
        AddBundleStrategies(MapsDataFactory(), ProductFileFactory());
        // Never deleted, so the registered pointer stays valid even while the program exits.
        static const auto& access = *new MapAccess_t;
        tdb::SetMapAccess(&access);
    });
}

}  // namespace mpl
