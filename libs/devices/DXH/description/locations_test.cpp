#include "DXH/description/locations.h"

#include <gtest/gtest.h>

#include "DXH/description/identifiers.h"
#include "DXH/description/model_type.h"
#include "support/test_folder.h"

namespace {

class Locations : public TestFolder_t {
protected:
    using Paths_t = std::vector<std::wstring>;
    Paths_t Find(const std::wstring& dataType, const std::wstring& fileType,
                 dxh::XferDirection_t direction) {
        Paths_t found{L"cleared"};
        mLocations.LocationsForXfer(dataType, fileType, L"", L"New", direction, found);
        return found;
    }
    const dxh::DeviceXfer_t mFiles{mFolder, L"Card"};
    const dxh::RemovableMediaLocations_t mLocations{mFiles};
};

TEST_F(Locations, PlainVolumesHaveAFixedLayout) {
    const struct {
        const wchar_t* dataType;
        const wchar_t* fileType;
        const wchar_t* place;
    } cases[] = {
        {L"GPSData", dxh::gcGPX, L"Brelko/GPX/userdata.gpx"},
        {L"gpsdata", dxh::gcGPX, L""},
        {L"GPSData", dxh::gcKML, L""},
        {L"FIT_TYPE_4", dxh::gcFIT, L"Brelko/Activities/New.fit"},
        {L"FIT_TYPE_8", dxh::gcFIT, L"Brelko/Locations/Locations.fit"},
        {L"CustomPOI", dxh::gcQPI, L"Brelko/POI/New.qpi"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.place, mLocations.LocationForXfer(c.dataType, c.fileType, L"", L"New",
                                                      dxh::XferDirection_t::ToDevice));
    }
}

TEST_F(Locations, PhotosAreLookedForInBothPlaces) {
    const auto to = dxh::XferDirection_t::ToDevice;
    const auto from = dxh::XferDirection_t::FromDevice;
    EXPECT_EQ(Paths_t{L"DCIM/New.jpg"}, Find(L"GeotaggedPhotos", dxh::gcJPG, from));
    EXPECT_EQ(Paths_t{L"Brelko/JPEG/New.jpg"}, Find(L"GeotaggedPhotos", dxh::gcJPG, to));
    Put(L"DCIM/100/a.JPG");
    Put(L"Brelko/JPEG/b.jpg");
    EXPECT_EQ((Paths_t{L"DCIM/100/a.JPG", L"Brelko/JPEG/b.jpg"}),
              Find(L"GeotaggedPhotos", dxh::gcJPG, from));
    EXPECT_EQ(Paths_t{}, Find(L"CustomPOI", dxh::gcQPI, to));
}

TEST(ModelType, IsToldByTheWordsInItsNames) {
    const struct {
        const wchar_t* name;
        const wchar_t* description;
        int type;
    } cases[] = {
        {L"My MONTÉE PLUS", L"", 5}, {L"Anna", L"montee 3", 4}, {L"Wayfare 205", L"", 2},
        {L"Wayfare 20", L"", 8},     {L"Wayfare 60", L"", 9},   {L"Wayfare", L"", 2},
        {L"Anna", L"Model X", 0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.type, dxh::ModelTypeOf(c.name, c.description));
    }
}

}  // namespace
