#include <gtest/gtest.h>

#include "UPD/updpc2.h"
#include "UPD/updunit3.h"
#include "XML/error.h"
#include "base/except.h"
#include "plat/maker.h"

namespace {

const std::string cHost = std::string("http://") + plat::maker::gcSchemaHost;

template <typename Root>
std::string Written(const Root& root) {
    xml::OStringStream_t output;
    root.Write(output);
    return output.Str();
}

template <typename Root>
Root Read(const std::string& text, const xml::Namespaces_t& namespaces) {
    xml::IStringStream_t input(text, namespaces);
    xml::Document_t document;
    document.Read(input);
    return document.Root.Make<Root>();
}

updunit3::Requests_t ReadUnitRequest(const std::string& children) {
    return Read<updunit3::Requests_t>(
        "<u:Requests xmlns:u='" + cHost + "/xmlschemas/UnitSoftwareUpdate/v3'><u:Request>" +
            children + "</u:Request></u:Requests>",
        updunit3::Namespaces({.library = L"upd", .file = L"UPDUNIT3/UnitSoftwareUpdatev3.xsd"}));
}

TEST(UpdateDocuments, TakeOnlyAllowedTexts) {
    EXPECT_EQ(L"006-B2413-00", updunit3::PartNumber_t(L"006-B2413-00").Value);
    for (const wchar_t* text : {L"006-b2413-00", L"006-B241-00", L"006-B24130-00", L""}) {
        EXPECT_THROW(updunit3::PartNumber_t{text}, base::except::OutOfRange_t);
    }
    EXPECT_EQ(L"USB", updunit3::TransferType_t(L"USB").Value);
    EXPECT_THROW(updunit3::TransferType_t(L"usb"), base::except::OutOfRange_t);
    EXPECT_EQ(L"Beta", updpc2::BuildType_t(L"Beta").Value);
    EXPECT_THROW(updpc2::BuildType_t(L"RC"), base::except::OutOfRange_t);
    EXPECT_EQ(L" \n", updunit3::NonEmptyString_t(L" \n").Value);
    EXPECT_THROW(updunit3::NonEmptyString_t(L""), base::except::OutOfRange_t);
}

TEST(UpdateDocuments, AskAboutPrograms) {
    const updpc2::Requests_t requests({{L"006-A0123-00", {2, 3, 1, 0, L"Release"}, 0}});
    EXPECT_EQ(R"(<?xml version="1.0" encoding="UTF-8" standalone="no" ?>
<Requests xmlns=")" +
                  cHost + R"(/xmlschemas/PcSoftwareUpdate/v2">

  <Request>
    <PartNumber>006-A0123-00</PartNumber>
    <Version>
      <VersionMajor>2</VersionMajor>
      <VersionMinor>3</VersionMinor>
      <BuildMajor>1</BuildMajor>
      <BuildMinor>0</BuildMinor>
      <BuildType>Release</BuildType>
    </Version>
    <LanguageID>0</LanguageID>
  </Request>

</Requests>
)",
              Written(requests));
}

TEST(UpdateDocuments, AreCheckedWhenRead) {
    const std::string part = "<u:PartNumber>006-B2413-00</u:PartNumber>";
    const std::string type = "<u:TransferType>USB</u:TransferType>";
    const std::string later = "<l:Later xmlns:l='urn:later'/>";
    const auto region = [](const std::string& id) {
        return "<u:Region><u:RegionId>" + id +
               "</u:RegionId><u:Version><u:VersionMajor>3</u:VersionMajor><u:VersionMinor>40"
               "</u:VersionMinor><u:BuildType>Beta</u:BuildType></u:Version></u:Region>";
    };
    const struct {
        const char* what;
        std::string children;
        bool isValid;
    } cases[] = {
        {"no region", part + type, true},
        {"two regions", part + type + region("14") + region("-56"), true},
        {"an element of a later version", part + type + later, true},
        {"region as a whole byte", part + type + region("200"), false},
        {"wrong order", type + part, false},
        {"no transfer type", part, false},
        {"lower-case part number", "<u:PartNumber>006-b2413-00</u:PartNumber>" + type, false},
        {"an unknown element", part + type + "<u:Later/>", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        if (c.isValid) {
            EXPECT_NO_THROW(ReadUnitRequest(c.children));
        } else {
            EXPECT_THROW(ReadUnitRequest(c.children), xml::Exception_t);
        }
    }
    const auto requests = ReadUnitRequest(part + type + region("14") + region("-56"));
    EXPECT_EQ(200, static_cast<std::uint8_t>(requests.Request[0].Region[1].RegionId.Value));
    EXPECT_EQ(L"Beta", requests.Request[0].Region[1].Version.BuildType.Value);
}

}  // namespace
