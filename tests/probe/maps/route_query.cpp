/*
 * Builds a route request out of a command's setting words. The folder, `base=` and `kind=` are
 * taken first, wherever they stand, because the maps and the configuration must exist before
 * anything can change them; the other words are then applied from left to right, so a later one
 * overrides an earlier one. The configuration holds pointers to the avoided areas and the
 * departure kept in this object, so the query must outlive each calculation made with its request.
 */
#include "probe/maps/route_query.h"

#include "GEO/box.h"
#include "probe/maps/route_settings.h"

namespace probe {
namespace {

using namespace unt;

// What follows the key in the last setting that begins with it.
std::string ValueOf(std::span<const std::string> settings, const std::string& key,
                    std::string value = {}) {
    // There is no early exit, so the last match wins: `kind=car kind=walk` yields `walk`. Without
    // a match the caller's default comes back.
    for (const std::string& setting : settings) {
        value = setting.starts_with(key) ? setting.substr(key.size()) : value;
    }
    return value;
}

MDB_rte_shape_point_type ViaOf(const std::string& word) {
    constexpr std::uint32_t cLargestRadius = 10'000'000;
    const std::vector<std::string> parts = PartsOf(word, '/');
    RequireArguments(parts.size() == 1 || parts.size() == 2);
    // `PLACE/250` gives a radius of 250 metres, converted to semicircles below; without a slash
    // the radius is 0.
    const std::int32_t metres = parts.size() == 2 ? UnsignedOf(parts[1], cLargestRadius) : 0;
    return {PlaceOf(parts[0]), metres * gcSemicirclesPerMetre};
}

}  // namespace

RouteQuery_t::RouteQuery_t(const std::string& folderWord, std::span<const std::string> settings,
                           std::uint32_t usualRadius)
    : host(std::filesystem::path(NarrowTextOf(folderWord))),
      maps(host, ValueOf(settings, "base=")),
      request(maps) {
    // This replaces the whole configuration, so it has to come before the loop, or it would wipe
    // out what the other settings had changed.
    request.config = ConfigOfKind(ValueOf(settings, "kind=", "car"));
    request.start_info.max_dist = usualRadius;
    for (const std::string& setting : settings) {
        Apply(setting);
    }
}

void RouteQuery_t::Apply(const std::string& setting) {
    const std::string key = setting.substr(0, setting.find('='));
    // A word without `=` is all key. For `plain` the start would be 6, past its 5 characters, and
    // `substr` would throw; the minimum makes it 5 and the value empty.
    const std::string value = setting.substr(std::min(key.size() + 1, setting.size()));
    MDB_rte_cfg_type& cfg = request.config;
    if (setting == "plain") {
        MakePlain(cfg);
    } else if (setting == "exact") {
        MakeExact(cfg);
    } else if (key == "size") {
        request.SetBufferSize(NumberOf<std::uint32_t>(value));
    } else if (key == "radius") {
        request.start_info.max_dist = NumberOf<std::uint32_t>(value);
    } else if (key == "via") {
        mVias.push_back(ViaOf(value));
        request.via_points = mVias;
    } else if (key == "avoid") {
        mAvoided.push_back(MDB_bbox_type::cvt(BoxOf(value)));
        // Adding an area may move the vector's storage, so the pointer is renewed each time along
        // with the count.
        cfg.avoid_areas = mAvoided.data();
        cfg.avoid_area_count = mAvoided.size();
    } else if (key == "date") {
        mDeparture = MapTimeOf(value);
        cfg.undated_restrictions = false;
        cfg.depart_date = &mDeparture.date;
        cfg.depart_time = &mDeparture.time;
    } else if (key != "kind" && key != "base") {
        ApplyRouteSetting(setting, cfg);
    }
}

}  // namespace probe
