/*
 * Chooses which page of the panel describes a feature, and tells beforehand whether there is one.
 * Each kind of feature has a HasProperties() and a DisplayProperties() that look at the same
 * sources in the same order: the class field, then for points a navaid or an extended record, then
 * a clearance, then for areas the land survey. The first source that applies wins. A change to one
 * method of a pair needs the same change in the other, or a result offers properties that do not
 * open.
 */
#include "MAP/results/properties_display.h"

#include "FIL/error.h"
#include "MAP/types/filters.h"
#include "MPL/exception.h"
#include "UNT/tile/label_options.h"

namespace map {
namespace {

using Provider_t = PropertiesDisplayProviderIntf_t;
using unt::ClassKind_t;
using unt::PoiClass_t;

constexpr std::uint32_t cDetailLabels =
    unt::lbl_option::gcTitleCase | unt::lbl_option::gcShieldAsIcon;

constexpr std::uint16_t cContourPoint = 0x13B;  // only a label of its line

// What a class field belongs to.
struct Owner_t {
    // A reference, so an Owner_t must not outlive the call it is made for.
    const std::wstring& name;
    geo::Position_t position;
    // Used only for the page of a danger; the other pages get the name and the position.
    bool isPoint;
    std::uint16_t type;
    std::uint8_t subtype;
};

bool HasPage(const unt::MDB_aux_info_type& field, bool isPoint) {
    switch (field.cls_kind) {
        case ClassKind_t::Depth:
        case ClassKind_t::Height:
            // On a line or an area a depth or height is no reason for a page, so the next source
            // is tried.
            return isPoint;
        case ClassKind_t::RecommendedRoute:
        case ClassKind_t::Light:
        case ClassKind_t::Buoy:
        case ClassKind_t::IsolatedDanger:
        case ClassKind_t::NumberLowBitsFirst:
        case ClassKind_t::ChartId:
        case ClassKind_t::Number:
        case ClassKind_t::PointPhoto:
            return true;
        default:
            return false;
    }
}

void ShowField(Provider_t& provider, const Owner_t& owner, const unt::MDB_aux_info_type& field,
               const mpl::Map_t& map) {
    // Most pages take the same arguments, so a pointer to the method is enough to choose one. Each
    // kind that HasPage() accepts needs a case below, or its page stays blank.
    const auto show = [&](auto page) { (provider.*page)(owner.name, owner.position, field, map); };
    switch (field.cls_kind) {
        case ClassKind_t::Depth:
        case ClassKind_t::Height:
            // HasProperties() refuses these points, but DisplayProperties() does not ask it, so
            // they are stopped here as well.
            return owner.type != cContourPoint ? show(&Provider_t::ShowDepthOrHeight) : void();
        case ClassKind_t::IsolatedDanger:
            // Called directly, since this page takes the type of its owner and no map.
            return provider.ShowDanger(owner.name, owner.position, owner.isPoint, owner.type,
                                       owner.subtype, field);
        case ClassKind_t::RecommendedRoute:
            return show(&Provider_t::ShowRecommendedRoute);
        case ClassKind_t::Light:
            return show(&Provider_t::ShowLight);
        case ClassKind_t::Buoy:
            return show(&Provider_t::ShowBuoy);
        case ClassKind_t::NumberLowBitsFirst:
            return show(&Provider_t::ShowFishingSpot);
        case ClassKind_t::ChartId:
            return show(&Provider_t::ShowChart);
        case ClassKind_t::Number:
            return show(&Provider_t::ShowNotes);
        case ClassKind_t::PointPhoto:
            return show(&Provider_t::ShowPhoto);
        default:
            return;
    }
}

void ShowDetails(Provider_t& provider, const std::wstring& name, const mpl::Point_t& point,
                 const mpl::Map_t& map) {
    const geo::Position_t position = mpl::ToPosition(point.posn);
    // This reads the map, unlike the class field, which comes with the point.
    const unt::MDB_upinfo_tag_type details = map.ExtendedPoint(point, cDetailLabels);
    switch (details.poi_class) {
        case PoiClass_t::Business:
        case PoiClass_t::Navigational:
            return provider.ShowPlace(name, point, details, map);
        case PoiClass_t::Exit:
            return provider.ShowExit(name, position, details, map);
        case PoiClass_t::Type1D:
            // The page gets the number of the point and not the details, which served only to find
            // the class.
            return provider.ShowTideStation(name, position, point.feature_ref, map);
        case PoiClass_t::Type12:
            return provider.ShowMarineServices(name, position, details, map);
        // Other classes have no page, and nothing is shown.
        default:
            return;
    }
}

bool IsSurveyArea(const mpl::Area_t& area) {
    // The filter for survey areas decides by type and subtype, so nothing is read from the map.
    return PublicLandSurveyFilter().has(area.type, area.subtype);
}

template <typename Feature>
void ShowClearance(Provider_t& provider, const std::wstring& name, const Feature& feature,
                   const geo::Position_t& position,
                   bool (mpl::Map_t::*read)(const Feature&, unt::MDB_lcl_clear_info_tag_type&)
                       const,
                   const mpl::Map_t& map) {
    // The three getters have different names, so the caller passes the one for its feature. The
    // record is used only if the getter returns true.
    if (unt::MDB_lcl_clear_info_tag_type clearance; (map.*read)(feature, clearance)) {
        provider.ShowClearance(name, clearance, position);
    }
}

// Shows nothing without a panel, and when the map can't be reached any more.
template <typename Show>
void ShowIfPossible(const glo::SmartPtr_t<Provider_t>& provider, Show show) {
    if (!provider) {
        return;
    }
    try {
        show(*provider);
    } catch (const fil::MediaUnavailable_t&) {
    }
}

}  // namespace

bool PropertiesDisplay_t::HasProperties(const mpl::Point_t& point, const mpl::Map_t& map) const {
    // Comes first, because the class field of such a point may hold a height, which would
    // otherwise count as a page.
    if (point.type == cContourPoint) {
        return false;
    }
    if (HasPage(point.aux, true) || mpl::Map_t::HasLocalNavaid(point)) {
        return true;
    }
    // A clearance counts only without an extended record, as DisplayProperties() tries the record
    // first and then does not look further.
    if (point.poi_ref == unt::gcNone) {
        return mpl::Map_t::HasLocalClearance(point);
    }
    try {
        // Depends on the order of the enumeration: classes before Other count as having a page. A
        // class added there also needs a case in ShowDetails().
        return map.ExtendedPoint(point, cDetailLabels).poi_class < PoiClass_t::Other;
    } catch (const mpl::MdbException_t&) {
        // A record that can't be read counts as no properties, so a list can still be filled.
        return false;
    }
}

bool PropertiesDisplay_t::HasProperties(const mpl::Line_t& line, const mpl::Map_t& /*map*/) const {
    // All that is needed is in the line itself, so the map is not read.
    return HasPage(line.aux, false) || mpl::Map_t::HasLocalClearance(line);
}

bool PropertiesDisplay_t::HasProperties(const mpl::Area_t& area, const mpl::Map_t& /*map*/) const {
    // Being a survey area is enough, even with no field and no clearance.
    return HasPage(area.aux, false) || mpl::Map_t::HasLocalClearance(area) || IsSurveyArea(area);
}

void PropertiesDisplay_t::DisplayProperties(const std::wstring& name, const mpl::Point_t& point,
                                            const mpl::Map_t& map) const {
    // The lambda runs before the call returns, so it may hold references to the arguments.
    ShowIfPossible(mProvider, [&](Provider_t& provider) {
        const geo::Position_t position = mpl::ToPosition(point.posn);
        if (HasPage(point.aux, true)) {
            ShowField(provider, {name, position, true, point.type, point.subtype}, point.aux, map);
        } else if (mpl::Map_t::HasLocalNavaid(point)) {
            provider.ShowNavaid(name, point, map);
        } else if (point.poi_ref != unt::gcNone) {
            ShowDetails(provider, name, point, map);
        } else if (mpl::Map_t::HasLocalClearance(point)) {
            ShowClearance(provider, name, point, position, &mpl::Map_t::GetLocalPointClearance,
                          map);
        } else {
            // A point with none of these still gets a plain page with its type, even if
            // HasProperties() said no. Lines and areas have no such page.
            provider.ShowPoint(name, position, point.type, point.subtype);
        }
    });
}

void PropertiesDisplay_t::DisplayProperties(const std::wstring& name, const mpl::Line_t& line,
                                            const mpl::Map_t& map,
                                            const geo::Position_t& position) const {
    // A line with neither source shows nothing, and the panel is left as it was.
    ShowIfPossible(mProvider, [&](Provider_t& provider) {
        if (HasPage(line.aux, false)) {
            ShowField(provider, {name, position, false, line.shape.type, line.shape.subtype},
                      line.aux, map);
        } else if (mpl::Map_t::HasLocalClearance(line)) {
            ShowClearance(provider, name, line, position, &mpl::Map_t::GetLocalLineClearance, map);
        }
    });
}

void PropertiesDisplay_t::DisplayProperties(const std::wstring& name, const mpl::Area_t& area,
                                            const mpl::Map_t& map,
                                            const geo::Position_t& position) const {
    ShowIfPossible(mProvider, [&](Provider_t& provider) {
        if (HasPage(area.aux, false)) {
            ShowField(provider, {name, position, false, area.type, area.subtype}, area.aux, map);
        } else if (mpl::Map_t::HasLocalClearance(area)) {
            ShowClearance(provider, name, area, position, &mpl::Map_t::GetLocalAreaClearance, map);
        } else if (IsSurveyArea(area)) {
            provider.ShowSurveyArea(name, position, area);
        }
    });
}

void PropertiesDisplay_t::DisplayProperties(const std::wstring& name,
                                            const unt::MDB_nrst_adr_tag_type& address,
                                            const mpl::Map_t& map,
                                            const geo::Position_t& position) const {
    ShowIfPossible(mProvider, [&](Provider_t& provider) {
        // There is nothing to choose, since each address has this one page.
        provider.ShowAddress(name, position, address, map);
    });
}

void PropertiesDisplay_t::DisplayProperties(const std::wstring& name, const std::wstring& text,
                                            const geo::Position_t& position) const {
    // For text that belongs to no feature of a map, so only a name and a place go with it.
    ShowIfPossible(mProvider,
                   [&](Provider_t& provider) { provider.ShowText(name, position, text); });
}

void PropertiesDisplay_t::DisplayYelpProperties(const fnd::YelpResult_t& result) const {
    // Without a panel nothing happens. Unlike the pages above, an exception from the panel reaches
    // the caller.
    if (mProvider) {
        mProvider->ShowYelpResult(result);
    }
}

void PropertiesDisplay_t::HideProperties() {
    if (mProvider) {
        mProvider->Hide();
    }
}

PropertiesDisplay_t& PropertiesDisplay() {
    // One object for all results, made at the first call and never destroyed, so it can still be
    // used while other static objects are being destroyed at exit.
    static PropertiesDisplay_t& display = *new PropertiesDisplay_t;
    return display;
}

}  // namespace map
