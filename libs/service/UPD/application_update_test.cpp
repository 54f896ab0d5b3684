/*
 * Checks which offer is chosen, how the list keeps count and what is written. The first test hands
 * its offers straight to NewestFile; the others build whole responses under the part number of the
 * running program or a foreign one, and the last reads the written XML back in.
 */
#include "UPD/application_update.h"

#include <gtest/gtest.h>

#include "UPD/exception.h"

namespace {

using namespace upd;

// Offers differ in their version only; each has a size of 7 KB.
updpc2::Update_t Offer(const updpc2::Version_t& version) {
    return {{}, version, L"<h1>New</h1>", {L"https://h/files/a.zip", 7}};
}

TEST(ApplicationUpdate, TakesTheNewestFileThatIsMeantForUs) {
    const std::vector<UpdateFile_t> offered = {
        Offer({2, 3, 0, 0, L"Release"}), Offer({2, 4, 0, 0, L"Beta"}),
        Offer({2, 3, 1, 0, L"Release"}), Offer({9, 0, 0, 0, L"Internal"}),
        Offer({9, 0, 0, 0, L"Alpha"})};
    // The parts of a version are compared as numbers, so 2.10 is above 2.4 and the last row takes
    // nothing. The two offers of 9.0 are neither releases nor betas and lose in every row.
    const struct {
        base::system::Version_t running;
        bool isRelease;
        base::system::Version_t taken;  // 0 for none
    } cases[] = {
        {{2, 3, 0, 0}, true, {2, 3, 1, 0}},
        {{2, 3, 0, 0}, false, {2, 4, 0, 0}},
        {{2, 3, 1, 0}, true, {}},
        {{2, 10, 0, 0}, false, {}},
    };
    for (const auto& c : cases) {
        const auto newest = NewestFile(offered, c.running, c.isRelease);
        EXPECT_EQ(c.taken, newest ? newest->version : base::system::Version_t());
    }
}

TEST(ApplicationUpdate, HoldsOneFileForEachOffer) {
    // Version 99 has to be above that of the running program, or the offer would be dropped and
    // the list stay empty.
    const updpc2::Response_t response(base::system::AppMetaData().partNumber, L"info",
                                      {Offer({99, 3, 1, 0, L"Release"})});
    const Update_t update(response);
    EXPECT_EQ(99, update.Version().major);
    EXPECT_EQ(7u, update.ProductUpdatesSize());
    EXPECT_EQ(L"<h1>New</h1>", update.Updates().files.at(0).changeDescriptionFile);

    UpdateFilesList_t files(response.Update);
    // The constructor has already added the file, so this adds it again: two entries, and 7 + 7 =
    // 14 KB.
    files.Set(response.Update);
    EXPECT_EQ(2u, files.files.size());
    EXPECT_EQ(14u, files.Size());

    // The response names this program's part number while another was asked for.
    EXPECT_THROW(Update_t(response, L"006-A0124-00"), InvalidResponse_t);
    EXPECT_EQ(0, Update_t({L"006-A0124-00", {}, {}}, L"006-A0124-00").Version().major);
}

TEST(ApplicationUpdate, WritesItselfAsAResponse) {
    const updpc2::Response_t response(base::system::AppMetaData().partNumber, L"info",
                                      {Offer({99, 3, 1, 0, L"Release"})});
    xml::OStringStream_t output;
    Update_t(response).Write(output);
    xml::IStringStream_t input(
        output.Str(),
        updpc2::Namespaces({.library = L"upd", .file = L"UPDPC2/PcSoftwareUpdatev2.xsd"}));
    xml::Document_t document;
    document.Read(input);
    const auto& written = document.Root.Make<updpc2::Responses_t>().Response.at(0);
    EXPECT_EQ(L"info", written.AdditionalInfo.GetValue().Value);
    EXPECT_EQ(L"https://h/files/a.zip", written.Update.at(0).UpdateFile.Location.Value);
}

}  // namespace
