#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "GEO/line.h"
#include "GLO/found_items.h"
#include "GLO/optional.h"
#include "MPL/host.h"
#include "MPL/map/features.h"
#include "MPL/map/places.h"
#include "UNT/core/work_area.h"
#include "UNT/nearest/points.h"
#include "UNT/road/links/link_header.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/side/marine/lights.h"
#include "UNT/tile/details/point_details.h"
#include "UNT/tile/exits.h"
#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/text_entities.h"
#include "WIN/encoding.h"

namespace unt {
struct MDB_nrst_adr_tag_type;
struct MDB_nrst_adrs_type;
struct MDB_nrst_xinfo_type;
struct MDB_rte_aseg_info_tag_type;
struct mdb_link_pnt_info_tag_type;
}  // namespace unt

namespace mpl {

// The engine's state of one open map, which all copies of a Map_t share.
struct MapWorkArea_t : unt::MDB_work_area_type, glo::RefCounter_t, glo::NonCopyable_t {};

using TextEntityWorkspace_t = unt::MDB_txt_unpck_ws_type;

// One open map: a tile, a base map or a chart.
//
//     for (Line_t& line : map.FindLines({unt::gcFullResolution, box})) {
//         Show(line.shape.points, map.GetLabelAndId(line, unt::lbl_option::gcTitleCase).first);
//     }
//
// A copy is cheap, and opens no file. Copies share the search state (resolution, boxes, filters),
// which is why even a const map lets it be set; each has its own cache of labels. A map and all its
// copies serve one thread at a time.
//
// What the engine can't read throws MdbException_t. Asking a map that is not open is a mistake of
// the caller, except where it says otherwise.
class Map_t {
public:
    template <typename Item, typename State, typename Criteria>
    using Found_t = glo::FoundItems_t<Map_t, Item, State, Criteria>;
    using LabelAndId_t = std::pair<std::wstring, std::uint32_t>;

    // Opening (map.cpp). Names have no extension. The sort order comes from a file of the database
    // (none for an empty name), or is one that is open already. After a failure the map is closed.

    Map_t() = default;
    Map_t(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
          const std::wstring& sortName);
    Map_t(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
          const unt::MDB_srt_wa_tag_type& sortOrder);
    Map_t(const Map_t& other);
    Map_t& operator=(const Map_t& other);

    void Open(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
              const std::wstring& sortName);
    void Open(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
              const unt::MDB_srt_wa_tag_type& sortOrder);
    void Close();  // the files stay open while a copy has them
    bool IsOpen() const { return static_cast<bool>(mWorkArea); }

    // Properties (map.cpp).

    std::uint32_t ProductId() const { return mProductId; }  // also when it is closed
    unsigned int Locale() const { return mEncoding; }       // the last Encoding(); ASCII at first
    std::uint32_t Id() const { return WorkArea().map_id; }
    std::wstring Name() const;
    unsigned int Encoding() const;  // of its texts; see WIN/encoding.h
    const unt::MDB_map_info_tag_type& Info() const;
    geo::Box_t Extents() const { return ToBox(WorkArea().map_bbox); }

    std::uint16_t Series() const { return Metadata().series; }
    bool IsBaseMap() const;
    bool IsCombinable() const { return Metadata().isCombinable; }
    std::uint8_t ScaleResolution() const { return Metadata().scaleResolution; }  // 0: not stated
    bool IsPartial() const;
    unsigned int BackgroundType() const;  // 0, 1 or 2
    bool AddrNumberIsAfterStreet() const;
    bool PostalCodeIsBeforeCity() const;
    bool RequiresNagMessage() const;  // it asks for a reminder to update
    bool IsRouteable() const;

    // The levels that have features of their own, the most detailed first.
    std::vector<std::uint8_t> CountingLevels() const;
    // The bits of a coordinate at the coarsest level that has features of its own; 0 without any.
    std::uint8_t MinResolution() const;
    // The bits of a coordinate at the most detailed level that has features of its own; 0 without
    // any.
    std::uint8_t MaxResolution() const;

    unt::MDB_work_area_type& WorkArea() const { return *mWorkArea; }
    unt::MDB_srt_wa_tag_type& SortWorkArea() const { return WorkArea().srt_wa; }
    MDB_user_hndl_type_struct* UserHandle() const { return mUserHandle.Get(); }  // null if closed
    MapsDatabase_t& Database() const { return mUserHandle->database; }

    // The search state (search.cpp); SearchCriteria_t puts it back. Setting it on a closed map does
    // nothing.

    std::uint8_t Resolution() const;
    void Resolution(std::uint8_t resolution) const;  // chooses the level that serves it

    // A new search box ends the exclusion. A circle stands for the box around it.
    geo::Box_t BoundingBox() const { return ToBox(WorkArea().srch_bbox); }
    void BoundingBox(const geo::Box_t& box) const;
    void SearchCircle(const geo::Circle_t& circle) const;
    // What lies wholly inside is passed over.
    glo::Optional_t<geo::Box_t> ExclusionaryBoundingBox() const;
    void ExclusionaryBoundingBox(const glo::Optional_t<geo::Box_t>& box) const;
    void ExclusionarySearchCircle(const glo::Optional_t<geo::Circle_t>& circle) const;

    const Filter_t& AreaTypes() const { return WorkArea().area_fltr; }
    const Filter_t& LineTypes() const { return WorkArea().line_fltr; }
    const Filter_t& PointTypes() const { return WorkArea().pnt_fltr; }
    void ValidAreaTypes(const Filter_t& types) const;
    void ValidLineTypes(const Filter_t& types) const;
    void ValidPointTypes(const Filter_t& types) const;
    void ValidAreaType(std::uint16_t onlyType) const;

    Criteria_t AreaCriteria() const { return {Resolution(), BoundingBox(), AreaTypes()}; }
    Criteria_t LineCriteria() const { return {Resolution(), BoundingBox(), LineTypes()}; }
    Criteria_t PointCriteria() const { return {Resolution(), BoundingBox(), PointTypes()}; }

    void SetSearchProgressCallback(unt::SearchProgress_t callback, void* data) const;

    // Whether the map lists a type that passes the filter, at the current level.
    bool HaveAreaData() const;
    bool HaveLineData() const;
    bool HavePointData() const;

    // Iterations (search.cpp). Each makes its first step at once, and must not outlive this object.
    // Those over features leave their criteria in the search state, and only one of them at a time
    // can run on a map and its copies.

    Found_t<Area_t, int, Criteria_t> FindAreas(const Criteria_t& criteria) const;
    Found_t<Line_t, int, Criteria_t> FindLines(const Criteria_t& criteria) const;
    Found_t<Point_t, int, Criteria_t> FindPoints(const Criteria_t& criteria) const;

    Found_t<unt::MDB_light_flash_type, unt::MDB_light_flash_sws_type, unt::MDB_aux_info_type>
    FindLightFlashes(const unt::MDB_aux_info_type& light) const;
    Found_t<unt::MDB_light_sctr_type, unt::MDB_light_sctr_sws_type, unt::MDB_aux_info_type>
    FindLightSectors(const unt::MDB_aux_info_type& light) const;
    Found_t<TextEntity_t, TextEntityWorkspace_t, std::uint32_t> FindTextEntities(
        std::uint32_t id) const;
    // The services of one exit.
    Found_t<unt::MDB_ex_srvc_type, ServiceSearch_t, std::uint32_t> FindServices(
        std::uint32_t firstService) const;

    // Labels (labels.cpp), of at most 150 characters. The options are those of unt::lbl_option.

    std::wstring GetLabel(std::uint32_t labelId, std::uint32_t options) const;
    // The label's abbreviation, or else all of it in title case.
    std::wstring GetLabelAbbrOrText(std::uint32_t labelId) const;
    std::vector<std::wstring> Copyrights() const;  // each begins with "©"

    // What a feature is called. That may be found in its link or its details, and the id of the
    // label with it: an area or a line that can be changed keeps the id, which saves the next look.
    std::wstring GetLabel(unt::mdb_ual_type_tag& area, std::uint32_t options) const;
    std::wstring GetLabel(const unt::mdb_ual_type_tag& area, std::uint32_t options) const;
    LabelAndId_t GetLabelAndId(unt::MDB_uline_type& line, std::uint32_t options) const;
    LabelAndId_t GetLabelAndId(const unt::MDB_uline_type& line, std::uint32_t options) const;
    std::wstring GetLabel(const unt::MDB_nrst_line_type& line, std::uint32_t options) const;
    std::wstring GetLabel(const unt::MDB_upnt_type& point, std::uint32_t options) const;
    LabelAndId_t GetLabelAndId(const unt::MDB_upnt_type& point, std::uint32_t options) const;

    // Features by their numbers, and what they hold (records.cpp).

    Area_t Area(std::uint32_t number) const;
    Line_t Line(std::uint32_t number) const;
    Point_t Point(std::uint32_t number) const;
    unt::MDB_ex_rd_type ExitRoad(std::int32_t number) const;

    // False when the feature lacks the field, or it can't be read.
    bool GetLocalPointSymbol(const Point_t& point, std::uint32_t& symbol) const;
    bool GetLocalAreaFillStyle(const Area_t& area, std::uint8_t& fill) const;
    // Puts the line's local colour and style, which it must have, into its class field.
    bool LineStyleOverride(Line_t& line) const;
    static bool HasLocalNavaid(const Point_t& point);

    static bool HasLocalClearance(const Area_t& area);
    static bool HasLocalClearance(const Line_t& line);
    static bool HasLocalClearance(const Point_t& point);
    bool GetLocalAreaClearance(const Area_t& area, unt::MDB_lcl_clear_info_tag_type& info) const;
    bool GetLocalLineClearance(const Line_t& line, unt::MDB_lcl_clear_info_tag_type& info) const;
    bool GetLocalPointClearance(const Point_t& point, unt::MDB_lcl_clear_info_tag_type& info) const;

    static bool HasLocalHeightDepth(const Area_t& area);
    static bool HasLocalHeightDepth(const Line_t& line);
    unt::MDB_lcl_hgtdepth_type GetLocalHeightDepth(const Area_t& area) const;
    unt::MDB_lcl_hgtdepth_type GetLocalHeightDepth(const Line_t& line) const;

    // Points of interest (details.cpp).

    // The address has the house number where the map's country puts it. Throws for a point that
    // has no details.
    unt::MDB_upinfo_tag_type ExtendedPoint(const Point_t& point, std::uint32_t labelOptions) const;
    std::vector<EntryPoint_t> GetEntryPoints(const Point_t& point) const;
    std::uint32_t BrandId(const unt::MDB_upnt_type& point) const;  // unt::gcNone without one
    // Photos that can't be read are left out.
    std::vector<std::uint32_t> GetExtendedInfoPhotoIndices(
        const unt::MDB_upinfo_tag_type& details) const;
    // False, and no bytes, when the photo is missing or cut short.
    bool GetPhotoData(std::uint32_t index, std::vector<std::uint8_t>& bytes) const;

    // Addresses and places (places.cpp). Each kind of place counts from 1.

    // With the number where the map's country puts it.
    std::wstring MakeAddress(std::int32_t houseNumber, std::uint8_t format,
                             const std::wstring& street) const;
    // Leaves as it is what the map does not tell. `details` must have converted texts, and tell
    // nothing unless they are those of a business. States and countries come abbreviated.
    void LocationInfo(const unt::MDB_upinfo_tag_type& details, std::wstring& street,
                      std::wstring& city, std::wstring& state, std::wstring& postalCode,
                      std::wstring& country, std::wstring& phone) const;
    void LocationInfo(const unt::MDB_nrst_adr_tag_type& address, std::wstring& city,
                      std::wstring& state, std::wstring& postalCode, std::wstring& country) const;

    bool HasCityTable() const { return CityCount() != 0; }
    std::uint32_t CityCount() const { return WorkArea().city.cnt; }
    unt::MDB_ucity_type GetCityInfo(std::uint32_t number) const;  // no labels for unt::gcNone
    Found_t<FoundMdbCity_t, MdbCitySearch_t, MdbCityCriteria_t> FindCities(
        const MdbCityCriteria_t& criteria) const;

    std::wstring PostalCode(std::uint32_t number) const;
    // Empty when it can't be read.
    std::wstring EuroPostalCode(std::uint32_t finderRecord, std::uint16_t subEntry,
                                geo::Position_t* position = nullptr) const;

    std::uint32_t StateCount() const { return WorkArea().region.cnt; }
    std::uint32_t CountryCount() const { return WorkArea().cntry.cnt; }
    std::uint32_t GetStateLabelId(std::uint32_t number) const;
    std::uint32_t GetCountryLabelId(std::uint32_t number) const;
    // GetLabelAbbrOrText() when the options ask for the second part and nothing else.
    std::wstring StateName(std::uint32_t labelId, std::uint32_t options) const;
    std::wstring CountryName(std::uint32_t labelId, std::uint32_t options) const {
        return StateName(labelId, options);
    }

    bool HasJpnAddressTable() const { return WorkArea().prefecture.sz != 0; }
    bool HasJpnAddressAlternateSearch() const;  // then places are typed as they are displayed
    unt::MDB_unpacked_prefecture_type GetJpnPrefectureInfo(std::uint32_t number) const;
    unt::MDB_unpacked_prefecture_city_type GetJpnCityInfo(std::uint32_t number) const;
    unt::MDB_unpacked_housing_area_type GetJpnHousingAreaInfo(std::uint32_t number) const;
    std::vector<FoundMdbJpnAddress_t> FindJpnAddresses(
        const MdbJpnAddressCriteria_t& criteria) const;
    Found_t<FoundMdbJpnPrefecture_t, MdbJpnPrefectureSearch_t, MdbJpnPrefectureCriteria_t>
    FindJpnPrefectures(const MdbJpnPrefectureCriteria_t& criteria) const;
    Found_t<FoundMdbJpnCity_t, MdbJpnCitySearch_t, MdbJpnCityCriteria_t> FindJpnCities(
        const MdbJpnCityCriteria_t& criteria) const;
    Found_t<FoundMdbJpnHousingArea_t, MdbJpnHousingAreaSearch_t, MdbJpnHousingAreaCriteria_t>
    FindJpnHousingAreas(const MdbJpnHousingAreaCriteria_t& criteria) const;

    // Heights and depths in metres (heights.cpp), from the class field, a local field, or at last
    // the feature's label. NaN when there is none or it can't be read; they throw nothing.

    double GetAreaHeight(const Area_t& area) const;
    double GetAreaDepth(const Area_t& area) const;
    double GetLineHeight(const Line_t& line, const std::wstring& label) const;
    double GetLineDepth(const Line_t& line, const std::wstring& label) const;
    double GetPointHeight(const Point_t& point, const std::wstring& label) const;
    double GetPointDepth(const Point_t& point, const std::wstring& label) const;

    // The height of the ground (elevation.cpp).

    bool HaveDemData() const { return MDB_fopen_chk(WorkArea().dem_wa.dem_file); }  // a raster
    bool HaveElevationData() const;  // contour lines or spot heights
    // Chooses the raster of the level whose coordinates have so many bits.
    void InitializeDem(std::uint8_t resolution) const;
    // In metres, at the current resolution; NaN when unknown.
    double GetDemElevation(const geo::Position_t& position) const;
    // Widens the range, in 1/256 metre, by that of the rasters. `reset` forgets it first.
    void GetDemElevationRange(glo::Optional_t<int>& minimum, glo::Optional_t<int>& maximum,
                              bool reset) const;

    // What lies nearest (nearest.cpp), within the search state. False when nothing does, or the
    // map is closed. The headers in UNT/nearest explain the results.

    bool GetNrstArea(const geo::Position_t& position, unt::mdb_ual_type_tag& area) const;
    // `line` and `nearest` get the best of `count` candidates.
    bool GetNrstLines(const geo::Position_t& position, unt::MDB_uline_type& line,
                      unt::MDB_nrst_linfo_type& nearest, std::uint16_t count) const;
    bool GetNrstLines(const geo::Position_t& position, unt::MDB_uline_type& line,
                      unt::MDB_nrst_linfo_type& nearest, std::uint16_t count,
                      unt::MDB_nrst_adrs_type& address) const;
    // As many as `results` has room for, the best first. Slots that are left over have no
    // reference.
    using LineResults_t = std::vector<unt::MDB_nrst_linfo_type>;
    bool GetNrstLines(const geo::Position_t& position, LineResults_t& results) const;
    bool GetNrstAddressInfo(unt::MDB_uline_type line, const unt::MDB_nrst_linfo_type& nearest,
                            unt::MDB_nrst_adrs_type& address) const;
    // With cSecondPass added to `mostLines`, the roads are also sought at the most detailed level.
    static constexpr std::uint16_t cSecondPass = 0x8000;
    bool GetNrstXLines(const geo::Position_t& position, unt::MDB_uline_type& baseLine,
                       unt::MDB_uline_type& otherLine, unt::MDB_nrst_xinfo_type& crossing,
                       std::uint16_t mostLines) const;
    // The nearest segment of the link that `nearest` names.
    bool XrefLine(const geo::Position_t& position, unt::MDB_uline_type& line,
                  unt::MDB_nrst_linfo_type& nearest) const;

    // As many as `results` has room for, whose names contain `name`; `point` gets the best.
    using PointResults_t = std::vector<unt::MDB_nrst_pinfo_type>;
    using RoutePoints_t = std::vector<unt::MDB_rte_pnt_info_type>;
    bool GetNrstPoints(const geo::Position_t& position, unt::MDB_upnt_type& point,
                       PointResults_t& results, const std::wstring& name) const;
    // Within the radius of `route`, and not as near to `excluded`.
    bool GetNrstPointsAlongRoute(const RoutePoints_t& route, const RoutePoints_t& excluded,
                                 const geo::Position_t& position, const geo::Semidiff_t& radius,
                                 unt::MDB_upnt_type& point, PointResults_t& results,
                                 const std::wstring& name) const;

    // The areas that contain a position; an iteration like FindAreas().
    Found_t<Area_t, scposn_type, NrstCriteria_t> FindNrstAreas(
        const NrstCriteria_t& criteria) const;

    // Road links (roads.cpp); Link_t reads a whole one. Ids may come from a stored route, so one
    // that the map does not have throws MdbException_t.

    void GetLnkHdr(std::uint32_t linkId, bool reverse, unt::MDB_ulnk_hdr_type& header) const;
    // The lines that draw a link, at the level that was current when the header was read.
    Found_t<unt::MDB_uline_type, unt::MDB_ulnk_hdr_type, unt::MDB_ulnk_hdr_type> FindLinkLines(
        const unt::MDB_ulnk_hdr_type& header) const;
    std::uint16_t GetLinkLineIndex(unt::MDB_ulnk_hdr_type header, std::uint32_t lineNumber) const;
    // Where a node lies on a link: on which line and point, or at which segment point.
    unt::MDB_rte_aseg_info_tag_type GetNodeSegpoint(std::uint32_t linkId,
                                                    std::uint32_t nodeId) const;
    std::uint16_t GetNodeSegpointIdx(std::uint32_t linkId, std::uint32_t nodeId) const;
    // The point of a link that is nearest to a position.
    void GetLinkPoint(std::uint32_t linkId, const scposn_type& position,
                      unt::mdb_link_pnt_info_tag_type& point) const;
    // The three texts on the next exit sign ahead. The heading is in degrees.
    bool GetNextExit(const unt::MDB_nrst_linfo_type& road, const geo::Position_t& position,
                     double heading, std::wstring& first, std::wstring& second, std::wstring& third,
                     bool& isRamp) const;

private:
    // What the work area does not keep of the map's header.
    struct Metadata_t {
        bool isCombinable = false;
        std::uint8_t series = 0;
        std::uint8_t scaleResolution = 0;
    };
    // Label id, options, and what else the text follows from (labels.cpp).
    using CacheKey_t = std::tuple<std::uint32_t, std::uint32_t, std::array<std::uint32_t, 3>>;

    void OpenFiles(std::uint32_t productId, const MapsDatabase_t& database,
                   const std::wstring& mapName, const std::optional<std::wstring>& sortName);
    const Metadata_t& Metadata() const;

    template <typename Record>
    std::wstring CachedLabel(Record& record, std::uint32_t options) const;

    // The steps of the iterations.
    template <typename Item>
    using Item_t = glo::AutoPtr<Item>;
    void Apply(const Criteria_t& criteria, Filter_t& filterOfKind) const;
    Item_t<Area_t> GetFirstArea(int&, const Criteria_t& criteria) const;
    void GetNextArea(Item_t<Area_t>& area, int&) const;
    Item_t<Line_t> GetFirstLine(int&, const Criteria_t& criteria) const;
    void GetNextLine(Item_t<Line_t>& line, int&) const;
    Item_t<Point_t> GetFirstPoint(int&, const Criteria_t& criteria) const;
    void GetNextPoint(Item_t<Point_t>& point, int&) const;
    Item_t<unt::MDB_light_flash_type> GetFirstLightFlash(unt::MDB_light_flash_sws_type& state,
                                                         const unt::MDB_aux_info_type& light) const;
    void GetNextLightFlash(Item_t<unt::MDB_light_flash_type>& flash,
                           unt::MDB_light_flash_sws_type& state) const;
    Item_t<unt::MDB_light_sctr_type> GetFirstLightSector(unt::MDB_light_sctr_sws_type& state,
                                                         const unt::MDB_aux_info_type& light) const;
    void GetNextLightSector(Item_t<unt::MDB_light_sctr_type>& sector,
                            unt::MDB_light_sctr_sws_type& state) const;
    Item_t<TextEntity_t> GetFirstTextEntity(TextEntityWorkspace_t& state,
                                            const std::uint32_t& id) const;
    void GetNextTextEntity(Item_t<TextEntity_t>& entity, TextEntityWorkspace_t& state) const;
    Item_t<unt::MDB_ex_srvc_type> GetFirstService(ServiceSearch_t& state,
                                                  const std::uint32_t& firstService) const;
    void GetNextService(Item_t<unt::MDB_ex_srvc_type>& service, ServiceSearch_t& state) const;
    Item_t<Area_t> GetFirstNrstArea(scposn_type& position, const NrstCriteria_t& criteria) const;
    void GetNextNrstArea(Item_t<Area_t>& area, scposn_type& position) const;
    Item_t<unt::MDB_uline_type> GetFirstLinkLine(unt::MDB_ulnk_hdr_type& state,
                                                 const unt::MDB_ulnk_hdr_type& header) const;
    void GetNextLinkLine(Item_t<unt::MDB_uline_type>& line, unt::MDB_ulnk_hdr_type& state) const;
    Item_t<FoundMdbCity_t> FindFirstCity(MdbCitySearch_t& search,
                                         const MdbCityCriteria_t& criteria) const;
    void FindNextCity(Item_t<FoundMdbCity_t>& city, MdbCitySearch_t& search) const;
    Item_t<FoundMdbJpnPrefecture_t> FindFirstJpnPrefecture(
        MdbJpnPrefectureSearch_t& search, const MdbJpnPrefectureCriteria_t& criteria) const;
    void FindNextJpnPrefecture(Item_t<FoundMdbJpnPrefecture_t>& place,
                               MdbJpnPrefectureSearch_t& search) const;
    Item_t<FoundMdbJpnCity_t> FindFirstJpnCity(MdbJpnCitySearch_t& search,
                                               const MdbJpnCityCriteria_t& criteria) const;
    void FindNextJpnCity(Item_t<FoundMdbJpnCity_t>& place, MdbJpnCitySearch_t& search) const;
    Item_t<FoundMdbJpnHousingArea_t> FindFirstJpnHousingArea(
        MdbJpnHousingAreaSearch_t& search, const MdbJpnHousingAreaCriteria_t& criteria) const;
    void FindNextJpnHousingArea(Item_t<FoundMdbJpnHousingArea_t>& place,
                                MdbJpnHousingAreaSearch_t& search) const;

    std::uint32_t mProductId = 0;
    unsigned int mEncoding = win::gcEncodingAscii;
    glo::SmartPtr_t<MDB_user_hndl_type_struct> mUserHandle;  // which the work area points to
    glo::SmartPtr_t<MapWorkArea_t> mWorkArea;

    // Read when first asked for.
    mutable std::optional<Metadata_t> mMetadata;
    mutable std::optional<unt::MDB_map_info_tag_type> mInfo;
    mutable std::map<CacheKey_t, std::wstring> mLabels;
};

}  // namespace mpl
