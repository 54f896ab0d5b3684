#include "DXH/description/device_file.h"

#include <gtest/gtest.h>

#include "DXH/description/identifiers.h"
#include "DXH/impl/device_file_reader.h"
#include "IOA/product_inventory.h"
#include "XML/error.h"
#include "support/test_folder.h"

namespace {

using dxh::XferDirection_t;

const std::string cHost = std::string("http://") + plat::maker::gcSchemaHost;
const std::string cModel =
    "<Model><PartNumber>006-B0412-00</PartNumber><SoftwareVersion>420</SoftwareVersion>"
    "<Description>Model X</Description></Model><Id>3900000000</Id>";

std::string DataType(const std::string& name, const std::string& identifier,
                     const std::string& location, const std::string& direction) {
    return "<DataType><Name>" + name + "</Name><File><Specification><Identifier>" + identifier +
           "</Identifier></Specification><Location>" + location +
           "<FileExtension>gpx</FileExtension></Location><TransferDirection>" + direction +
           "</TransferDirection></File></DataType>";
}

std::string Update(const std::string& partNumber, const std::string& rest) {
    return "<UpdateFile><PartNumber>" + partNumber +
           "</PartNumber><Version><Major>2</Major><Minor>5</Minor></Version>" + rest +
           "</UpdateFile>";
}

class DeviceFile : public TestFolder_t {
protected:
    glo::SmartPtr_t<dxh::BrelkoDeviceFileIntf_t> Read(int version, const std::string& content) {
        Put(L"BrelkoDevice.xml", "<Device xmlns=\"" + cHost + "/xmlschemas/BrelkoDevice/v" +
                                     std::to_string(version) + "\">" + content + "</Device>");
        return dxh::BrelkoDeviceFileFactory_t()
            .GetDeviceFile(mFolder + L"BrelkoDevice.xml")
            .Release();
    }
    glo::SmartPtr_t<dxh::BrelkoDeviceFileIntf_t> ReadStorage(int version,
                                                             const std::string& content) {
        return Read(version, cModel + "<MassStorageMode>" + content + "</MassStorageMode>");
    }
    glo::SmartPtr_t<dxh::BrelkoDeviceFileIntf_t> ReadExtended(const std::string& extensions) {
        return Read(2, cModel + "<Extensions>" + extensions + "</Extensions>");
    }

    const std::string mGpx = plat::ReadableUtf8(dxh::gcGPX);
};

TEST_F(DeviceFile, TellsWhatTheDeviceCanDo) {
    const std::string tracksTo = DataType("gpsdata", mGpx, "", "inputtounit");
    const std::string own = Update("006-B0412-00", "");
    const struct {
        const char* what;
        int version;
        std::string storage;
        dxh::Capabilities_t capabilities;
    } cases[] = {
        {"version 2",
         2,
         tracksTo + "<DataType><Name>ASR</Name></DataType>" + own,
         {3, 7, 9, 11, 18, 30, 31, 32, 42}},
        {"version 1",
         1,
         tracksTo + "<DataType><Name>ASR</Name></DataType>" + own,
         {3, 7, 9, 11, 18, 30, 31, 32}},
        {"no update of its own", 2, Update("006-D1111-00", ""), {3, 30, 31}},
        {"unknown format", 2, DataType("GPSData", "ODD", "", "InputOutput"), {3, 18, 30, 31}},
        {"old maps",
         2,
         DataType("SupplementalMaps", "IMG-Format1", "", "InputToUnit"),
         {0, 3, 30, 31}},
        {"new maps",
         2,
         DataType("SupplementalMaps", "IMG-Format2", "", "InputOutput"),
         {0, 1, 2, 3, 30, 31}},
        {"photos of both kinds",
         2,
         tracksTo + DataType("GeotaggedPhotos", "JPG", "", "OutputFromUnit"),
         {3, 7, 9, 11, 20, 30, 31}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto file = ReadStorage(c.version, c.storage);
        EXPECT_EQ(c.capabilities, file->Capabilities(dxh::KnownIdentifiers()));
        EXPECT_EQ(c.capabilities, file->Capabilities({}));  // they are known by now
    }
    EXPECT_EQ((dxh::Capabilities_t{3, 31}), Read(2, cModel)->Capabilities({}));
    EXPECT_EQ((dxh::Capabilities_t{3, 31, 32}), Read(1, cModel)->Capabilities({}));
}

TEST_F(DeviceFile, TellsItsSoftware) {
    const auto file = ReadStorage(2, Update("006-D1111-00", "<Description>Voice</Description>"));
    EXPECT_EQ(205u, file->CurrentVersion(L"006-D1111-00"));
    EXPECT_EQ(0u, file->CurrentVersion(L"006-d1111-00"));
    const ioa::ProductInventory_t inventory = file->ProductInventory();
    ASSERT_EQ(1u, inventory.regions.size());
    EXPECT_EQ(L"Voice", inventory.regions[0].description);

    const auto plain = Read(2, cModel);
    EXPECT_EQ(420u, plain->CurrentVersion(L"006-B0412-00"));
    EXPECT_TRUE(plain->ProductInventory().regions.empty());
}

TEST_F(DeviceFile, TellsWhereAnUpdateGoes) {
    const struct {
        const char* what;
        int version;
        std::string update;
        std::wstring location;
    } cases[] = {
        {"folder alone", 2, "<Path>/Brelko/</Path>", L"Brelko/Update.RGN"},
        {"folder alone, as version 1 has it", 1, "<Path>/Brelko/</Path>", L"/Brelko//Update.RGN"},
        {"escaped", 2, "<Path>My%20Voices</Path><FileName>V.RGN</FileName>", L"My Voices/V.RGN"},
        {"neither", 2, "", L"Brelko/Update.RGN"},
        {"outside", 2, "<Path>../..</Path>", L""},
        {"outside, escaped", 1, "<Path>a/%2E%2E/b</Path>", L""},
        {"outside, by its name", 2, "<FileName>..\\..\\autorun</FileName>", L""},
        {"outside, after a damaged escape", 2, "<FileName>%FF/../../autorun</FileName>", L""},
        {"damaged escape", 2, "<Path>Brelko%FF</Path>", L""},
        {"a folder", 2, "<FileName></FileName>", L""},
        {"the description", 2, "<Path>/Brelko/</Path><FileName>brelkodevice.xml</FileName>", L""},
        {"the description, escaped", 1,
         "<Path>/%42relko/./</Path><FileName>BrelkoDevice.xml</FileName>", L""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto file = ReadStorage(c.version, Update("006-B0412-00", c.update));
        EXPECT_EQ(c.location, file->LocationForUpdate(L"006-B0412-00", L"Brelko", L"Update.RGN"));
        EXPECT_EQ(L"", file->LocationForUpdate(L"006-D1111-00", L"Brelko", L"Update.RGN"));
    }
    EXPECT_EQ(L"Brelko/Update.RGN",
              Read(2, cModel)->LocationForUpdate(L"any", L"Brelko", L"Update.RGN"));
}

TEST_F(DeviceFile, FindsUpdatesByTheirPlace) {
    const auto file = ReadStorage(2, Update("006-B0412-00", "<Path>/Brelko%20X</Path>") +
                                         Update("006-D1111-00",
                                                "<Path>/Brelko%20X</Path>"
                                                "<FileName>V.RGN</FileName>"));
    EXPECT_EQ(L"006-D1111-00", file->PartNumberForLocation(L"brelko%20x", L"v.rgn").GetValue());
    EXPECT_EQ(L"/Brelko%20X/V.RGN", file->LocationForPartNumber(L"006-d1111-00").GetValue());
    EXPECT_EQ(L"/Brelko%20X", file->PathForUpdateFilename(L"v.RGN").GetValue());
    EXPECT_FALSE(file->LocationForPartNumber(L"006-B0412-00").IsKnown());
}

TEST_F(DeviceFile, TellsWhereDataGoes) {
    const auto file = ReadStorage(
        2, DataType("GPSData", mGpx, "<Path>/Brelko/GPX/</Path>", "InputOutput") +
               DataType("GPSData", "ADM 1.1 Default", "<BaseName>user</BaseName>", "InputToUnit"));
    using Texts_t = std::vector<std::wstring>;
    const auto to = XferDirection_t::ToDevice;
    EXPECT_EQ(Texts_t{L"Brelko/GPX/Temp.gpx"},
              file->LocationForXfer(L"gpsdata", dxh::gcGPX, L"Brelko", L"Temp", to));
    EXPECT_EQ(Texts_t{L"Brelko/GPX/*.gpx"},
              file->LocationForXfer(L"gpsdata", dxh::gcGPX, L"Brelko", to));
    EXPECT_EQ(Texts_t{L"Brelko/user.gpx"},
              file->LocationForXfer(L"GPSData", Texts_t{L"none", dxh::gcADM, dxh::gcGPX}, L"Brelko",
                                    L"Temp", to));
    EXPECT_EQ(std::set<std::wstring>{L"Brelko/GPX/*.gpx"}, file->AllLocationsForReceiving());
    EXPECT_TRUE(file->SupportsFileFormat(L"GPSData", to, dxh::gcADM));
    EXPECT_FALSE(file->SupportsFileFormat(L"GPSData", XferDirection_t::FromDevice, dxh::gcADM));
}

TEST_F(DeviceFile, IsNoPlaceForData) {
    std::string type =
        DataType("GPSData", mGpx, "<BaseName>BRELKODEVICE</BaseName>", "InputOutput");
    type.replace(type.find(">gpx<"), 5, ">XML<");
    const auto file = ReadStorage(2, type);
    const auto places = [&](XferDirection_t direction) {
        return file->LocationForXfer(L"GPSData", dxh::gcGPX, L"Brelko", L"Temp", direction).size() +
               file->LocationForXfer(L"GPSData", dxh::gcGPX, L"Brelko", direction).size();
    };
    EXPECT_EQ(0u, places(XferDirection_t::ToDevice));
    EXPECT_EQ(2u, places(XferDirection_t::FromDevice));
}

TEST_F(DeviceFile, ToleratesDamagedExtensions) {
    const std::string limits = cHost + "/xmlschemas/BrelkoDeviceExtensions/Limits/v1";
    const auto extension = [&](const std::string& value) {
        return "<LimitExtension xmlns=\"" + limits + "\"><MaxImgFileMbSize>" + value +
               "</MaxImgFileMbSize></LimitExtension>";
    };
    const auto good = ReadExtended("<x:Odd xmlns:x=\"urn:odd\"/>" + extension("5000000000"));
    EXPECT_EQ(5000000000u,
              good->DeviceLimitsExtension().GetValue().MaxImgFileMbSize.GetValue().Value);
    EXPECT_FALSE(good->CustomMapsExtension().IsKnown());

    const auto damaged = ReadExtended(extension("many"));
    EXPECT_EQ(3900000000u, damaged->UnitId());
    EXPECT_FALSE(damaged->DeviceLimitsExtension().IsKnown());
}

TEST_F(DeviceFile, RenamesTheDeviceInItsFileOnly) {
    const auto file = ReadStorage(2, Update("006-B0412-00", ""));
    file->Rename(L"A & B");
    EXPECT_FALSE(file->DisplayName().IsKnown());
    const std::string content = Content(L"BrelkoDevice.xml");
    EXPECT_NE(content.npos, content.find("<DisplayName>A &amp; B</DisplayName>"));
    EXPECT_EQ(content.npos, content.find("schemaLocation"));
}

TEST_F(DeviceFile, RefusesWhatDescribesNoDevice) {
    EXPECT_THROW(Read(2, "<Id>1</Id>"), dxh::InvalidBrelkoDeviceFile_t);
    EXPECT_THROW(Read(3, cModel), dxh::InvalidBrelkoDeviceFile_t);
    const dxh::BrelkoDeviceFileFactory_t factory;
    EXPECT_THROW(factory.GetDeviceFile(mFolder + L"missing"), dxh::InvalidBrelkoDeviceFile_t);
    Put(L"limits.xml",
        "<LimitExtension xmlns=\"" + cHost + "/xmlschemas/BrelkoDeviceExtensions/Limits/v1\"/>");
    try {
        factory.GetDeviceFile(mFolder + L"limits.xml");
        FAIL() << "An extension alone is no device";
    } catch (const dxh::InvalidBrelkoDeviceFile_t& error) {
        EXPECT_EQ(L"Unsupported Schema", error.Reason());
    }
}

TEST_F(DeviceFile, AReaderTakesItsOwnVersionAlone) {
    const std::wstring path = mFolder + L"BrelkoDevice.xml";
    EXPECT_THROW(dxh::BrelkoDeviceFilev1_t{path}, glo::CommunicationsError_t);
    Read(1, cModel);
    EXPECT_EQ(3900000000u, dxh::BrelkoDeviceFilev1_t(path).UnitId());
    EXPECT_THROW(dxh::BrelkoDeviceFilev2_t{path}, glo::CommunicationsError_t);
}

}  // namespace
