/*
 * Checks how an update server's answer becomes the records that are shown and kept. Offer builds
 * one region's offer and UpdateWith wraps such offers into an answer about one product; the tests
 * then look at sums, refusals, the tidying of texts and a round trip through XML. Answers are
 * built in memory, and the written document goes through string streams.
 */
#include "UPD/unit_update.h"

#include <gtest/gtest.h>

#include "UPD/exception.h"
#include "base/except.h"

namespace {

using namespace upd;

updunit3::Update_t Offer(const std::wstring& description, std::int8_t region,
                         const xml::Optional_t<updunit3::NonEmptyString_t>& notes = {}) {
    return {description,
            region,
            {},
            {3, 50, L"Beta"},
            notes,
            notes,
            {L"https://h/files/1.rgn", 7, L"00ff"}};
}

// Two products are asked about, so the right one has to be found: 006-B2413-00 belongs to the
// second, with 2413.
UnitFirmwareUpdate_t UpdateWith(const xml::Vector_t<updunit3::Update_t>& offers) {
    const updunit3::Response_t response(L"006-B2413-00", L"https://h/licence", {}, offers);
    return {response, {{L"", L"Other", 1, L"USB"}, {L"", L"Product", 2413, L"USB"}}};
}

TEST(UnitUpdate, SumsUpWhatIsOffered) {
    const UnitFirmwareUpdate_t update = UpdateWith({Offer(L"Maps", 5), Offer(L"System", 14)});
    EXPECT_EQ(L"Product", update.productName);
    EXPECT_EQ(L"3.50", update.version);
    // 7 + 7 kilobytes, one 7 from each offer; that region 14 has the same number is chance.
    EXPECT_EQ(14u, update.totalSize);
    EXPECT_EQ(L"Release", update.regionUpdates.at(0).region.BuildType());

    EXPECT_EQ(L"0.0", UpdateWith({}).version);
    // Region ids arrive as signed bytes: 256 - 56 = 200.
    EXPECT_EQ(200, UpdateWith({Offer(L"Voice", -56)}).regionUpdates.at(0).region.Id());
}

// The lower-case b is the only difference, so part numbers must match in case too.
TEST(UnitUpdate, RefusesAnAnswerAboutAnotherProduct) {
    const updunit3::Response_t response(L"006-B2413-00", L"", {}, {});
    try {
        UnitFirmwareUpdate_t(response, {{L"", L"", L"006-b2413-00", L"USB"}});
        FAIL();
    } catch (const upd::InvalidResponse_t& error) {
        EXPECT_EQ(L"006-B2413-00", error.PartNumber());
    }
}

TEST(UnitUpdate, CleansTexts) {
    const struct {
        const wchar_t* sent;
        const wchar_t* shown;
    } names[] = {
        {L"Voice update (Firmwalder)", L"Voice update "},
        {L"Voice (for Firmwalder) x", L"Voice "},
        {L"A (qcd only) B (region file only)", L"A "},
        {L"Voice (firmwalder)", L"Voice (firmwalder)"},
    };
    // The text is cut at the first such bracket and all after it goes too, but the space before it
    // stays. Case counts, so the last name is left whole.
    for (const auto& name : names) {
        EXPECT_EQ(name.shown, UnitRegionUpdate_t(Offer(name.sent, 14)).description);
    }
    EXPECT_EQ(L"Fixes GPS", UnitRegionUpdate_t(Offer(L"A", 14, L"Fixes%20GPS")).changeDescription);
    EXPECT_EQ(L"50% more", UnitRegionUpdate_t(Offer(L"A", 14, L"50% more")).notes);
    EXPECT_EQ(L"%FF", UnitRegionUpdate_t(Offer(L"A", 14, L"%FF")).notes);  // no UTF-8
    EXPECT_EQ(std::nullopt, UnitRegionUpdate_t(Offer(L"A", 14)).notes);
}

TEST(UnitUpdate, CanBeKeptWithItsFiles) {
    UnitFirmwareUpdate_t update = UpdateWith({Offer(L"System", 14, L"Fixes%20GPS")});
    update.MakeRegionPathsRelative(L"/tmp/updates/");
    EXPECT_EQ(L"/tmp/updates/006-B2413-00.rgn", update.regionUpdates[0].location);

    // Escapes are decoded on the way in and not put back on writing: %20 was sent, a space is read
    // back.
    xml::OStringStream_t output;
    update.Write(output);
    xml::IStringStream_t input(
        output.Str(),
        updunit3::Namespaces({.library = L"upd", .file = L"UPDUNIT3/UnitSoftwareUpdatev3.xsd"}));
    xml::Document_t document;
    document.Read(input);
    const auto& response = document.Root.Make<updunit3::Responses_t>().Response.at(0);
    EXPECT_EQ(L"https://h/licence", response.LicenseLocation.Value);
    EXPECT_EQ(L"Fixes GPS", response.Update.at(0).Notes.GetValue().Value);
    EXPECT_EQ(L"00ff", response.Update.at(0).UpdateFile.MD5Sum.GetValue().Value);

    // Nothing is left of this name once the bracket is cut, and the XML type of a description
    // takes no empty text.
    const UnitRegionUpdate_t nameless(Offer(L"(Firmwalder)", 14));
    EXPECT_THROW(nameless.Xml(), base::except::OutOfRange_t);
}

}  // namespace
