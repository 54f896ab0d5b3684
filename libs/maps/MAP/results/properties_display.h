/*
 * Stands between the code that finds features on a map and the view that shows their data. A
 * caller asks PropertiesDisplay_t whether a point, line or area has anything to tell, and then has
 * it displayed. Each display ends in at most one call on the panel, with the data which that page
 * needs passed as arguments. The view implements the panel interface and must hand it over through
 * Provider() before a display can have an effect. PropertiesDisplay() gives an object for shared
 * use.
 */
#pragma once

#include <cstdint>
#include <string>

#include "GEO/position.h"
#include "GLO/smart_ptr.h"
#include "MPL/map/map.h"
#include "UNT/nearest/address/nearest_address.h"

namespace fnd {
// A declaration is enough here, since results only pass through by reference. Whoever makes or
// reads one needs the full class.
class YelpResult_t;
}

namespace map {

// The panel in which the view shows what a map tells of a feature: a page for each kind of data.
class PropertiesDisplayProviderIntf_t : public virtual glo::RefCounter_t {
public:
    virtual void ShowAddress(const std::wstring& name, const geo::Position_t& position,
                             const unt::MDB_nrst_adr_tag_type& address, const mpl::Map_t& map) = 0;

    // Points of interest.
    virtual void ShowPlace(const std::wstring& name, const mpl::Point_t& point,
                           const unt::MDB_upinfo_tag_type& details, const mpl::Map_t& map) = 0;
    // A point with exit data comes here and not to ShowPlace(), though both pages take the same
    // type of details.
    virtual void ShowExit(const std::wstring& name, const geo::Position_t& position,
                          const unt::MDB_upinfo_tag_type& details, const mpl::Map_t& map) = 0;
    // Takes the same details as ShowPlace(), but a position in place of the point itself.
    virtual void ShowMarineServices(const std::wstring& name, const geo::Position_t& position,
                                    const unt::MDB_upinfo_tag_type& details,
                                    const mpl::Map_t& map) = 0;
    // Gets the number of the feature in place of its details.
    virtual void ShowTideStation(const std::wstring& name, const geo::Position_t& position,
                                 std::uint32_t featureNumber, const mpl::Map_t& map) = 0;

    // Features with a class field (UNT/tile/extended/class_fields.h), by its kind.
    virtual void ShowRecommendedRoute(const std::wstring& name, const geo::Position_t& position,
                                      const unt::MDB_aux_info_type& field,
                                      const mpl::Map_t& map) = 0;
    // Serves two kinds of class field, Depth and Height. A point with either kind gets this page,
    // a line gets none.
    virtual void ShowDepthOrHeight(const std::wstring& name, const geo::Position_t& position,
                                   const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    // Lines come here as well as points, hence isPoint. Type and subtype are passed because the
    // feature itself is not.
    virtual void ShowDanger(const std::wstring& name, const geo::Position_t& position, bool isPoint,
                            std::uint16_t type, std::uint8_t subtype,
                            const unt::MDB_aux_info_type& field) = 0;
    virtual void ShowLight(const std::wstring& name, const geo::Position_t& position,
                           const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    virtual void ShowBuoy(const std::wstring& name, const geo::Position_t& position,
                          const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    virtual void ShowFishingSpot(const std::wstring& name, const geo::Position_t& position,
                                 const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    // Reached from points and lines with a field of kind Number, and from areas such as 0x87.1
    // with class 05.
    virtual void ShowNotes(const std::wstring& name, const geo::Position_t& position,
                           const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    virtual void ShowChart(const std::wstring& name, const geo::Position_t& position,
                           const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;
    virtual void ShowPhoto(const std::wstring& name, const geo::Position_t& position,
                           const unt::MDB_aux_info_type& field, const mpl::Map_t& map) = 0;

    virtual void ShowNavaid(const std::wstring& name, const mpl::Point_t& point,
                            const mpl::Map_t& map) = 0;
    // Points, lines and areas can all lead here, so it takes a position and no feature.
    virtual void ShowClearance(const std::wstring& name,
                               const unt::MDB_lcl_clear_info_tag_type& clearance,
                               const geo::Position_t& position) = 0;
    virtual void ShowSurveyArea(const std::wstring& name, const geo::Position_t& position,
                                const mpl::Area_t& area) = 0;
    // The fallback for a point without a better page. HasProperties() answers false for such a
    // point, for example a 0x2A that has nothing but a label.
    virtual void ShowPoint(const std::wstring& name, const geo::Position_t& position,
                           std::uint16_t type, std::uint8_t subtype) = 0;
    // May throw fil::MediaUnavailable_t, which DisplayProperties() does not let out to its caller.
    virtual void ShowText(const std::wstring& name, const geo::Position_t& position,
                          const std::wstring& text) = 0;
    virtual void ShowYelpResult(const fnd::YelpResult_t& result) = 0;
    virtual void Hide() = 0;
};

// Chooses the page for a feature. Until the view has set its panel, the displays do nothing; nor do
// those of features when the map's medium is gone. For the main thread.
class PropertiesDisplay_t {
public:
    virtual ~PropertiesDisplay_t() = default;

    // Replaces the former panel without hiding it first. The smart pointer keeps the new one alive
    // while it is held here.
    void Provider(const glo::SmartPtr_t<PropertiesDisplayProviderIntf_t>& provider) {
        mProvider = provider;
    }

    // Whether there is anything to show.
    bool HasProperties(const mpl::Point_t& point, const mpl::Map_t& map) const;
    bool HasProperties(const mpl::Line_t& line, const mpl::Map_t& map) const;
    bool HasProperties(const mpl::Area_t& area, const mpl::Map_t& map) const;

    // Needs no position, unlike the displays of lines and areas, because a point brings its own.
    void DisplayProperties(const std::wstring& name, const mpl::Point_t& point,
                           const mpl::Map_t& map) const;
    // A line has no single position, so the caller names the one to show.
    void DisplayProperties(const std::wstring& name, const mpl::Line_t& line, const mpl::Map_t& map,
                           const geo::Position_t& position) const;
    void DisplayProperties(const std::wstring& name, const mpl::Area_t& area, const mpl::Map_t& map,
                           const geo::Position_t& position) const;
    void DisplayProperties(const std::wstring& name, const unt::MDB_nrst_adr_tag_type& address,
                           const mpl::Map_t& map, const geo::Position_t& position) const;
    void DisplayProperties(const std::wstring& name, const std::wstring& text,
                           const geo::Position_t& position) const;
    void DisplayYelpProperties(const fnd::YelpResult_t& result) const;
    // Virtual, so that a derived class can replace it. It may be called before there is a panel.
    virtual void HideProperties();

private:
    // Empty until Provider() is called, so it must be checked before each use.
    glo::SmartPtr_t<PropertiesDisplayProviderIntf_t> mProvider;
};

// It lives until the process ends.
PropertiesDisplay_t& PropertiesDisplay();

}  // namespace map
