/*
 * Runs glo::TransformXmlFile on small documents in a test folder and checks what it writes or
 * throws. The tests create their inputs with Put, wrap stylesheet rules with Sheet, pass the sheet
 * as a file URL and read the result back with Content. They cover parameter values, the file that
 * an exception names, entities that point to other files, and the overload that rewrites a
 * document in place.
 */
#include "GLO/xslt.h"

#include "GLO/uri.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

using Xslt = TestFolder_t;

std::string Sheet(const std::string& content) {
    return R"(<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">)" +
           content + "</xsl:stylesheet>";
}

TEST_F(Xslt, TextsArriveUnchanged) {
    Put(L"in.xml", "<a/>");
    Put(L"sheet.xsl", Sheet(R"(<xsl:output method="text"/><xsl:param name="p"/>
        <xsl:template match="/">p=<xsl:value-of select="$p"/></xsl:template>)"));
    const std::wstring sheet = glo::FileUrl(mFolder + L"sheet.xsl");
    // The values mix both kinds of quotes, markup characters and a letter outside ASCII. A value
    // that was evaluated as an XPath expression would show: 1+1 would arrive as 2.
    for (const wchar_t* text :
         {L"", L"1+1", L"it's", L"\"x\"", L"it's \"1+1\" <&> \u00E4", L"'\""}) {
        // The output is a path and not a URL: decoding %41 would give the name an A, and Content
        // would not find the file.
        glo::TransformXmlFile(mFolder + L"in.xml", mFolder + L"100%41 a.txt", sheet,
                              {{L"p", text}});
        EXPECT_EQ("p=" + Narrow(text), Content(L"100%41 a.txt"));
    }
}

TEST_F(Xslt, FailuresNameTheirFile) {
    Put(L"in.xml", "<a/>");
    Put(L"good.xsl", Sheet(""));
    // A template needs a match or a name, so this sheet is well-formed XML that does not compile.
    Put(L"bad.xsl", Sheet("<xsl:template/>"));
    const std::wstring folder = glo::FileUrl(mFolder);
    const auto failure = [&](const wchar_t* sheet, const wchar_t* to) -> std::wstring {
        try {
            glo::TransformXmlFile(mFolder + L"in.xml", mFolder + to, folder + sheet, {});
        } catch (const glo::XsltException_t& error) {
            return error.Reason();
        }
        return L"none";
    };
    // A sheet that does not compile is reported with the path of the input document, an output
    // that can't be written with its own path.
    EXPECT_EQ(mFolder + L"in.xml", failure(L"bad.xsl", L"out.xml"));
    EXPECT_EQ(mFolder + L"missing/out.xml", failure(L"good.xsl", L"missing/out.xml"));
    // This type is not caught in the lambda, so it passes through to the test.
    EXPECT_THROW(failure(L"missing.xsl", L"out.xml"), base::file::Exception_t);
}

// Both decoders of Japanese know escapes to another character set. After a new line, ours is back
// to ASCII and that of the XSLT processor is not: to it, a text ends where ours sees an instruction
// begin, and what stands in that is a declaration.
std::string SeenByTheProcessorOnly(const std::string& declaration) {
    // In ISO-2022-JP, ESC $ B selects a two-byte Japanese set and ESC ( B selects ASCII again.
    const std::string kanji = "\x1B$B\n", ascii = "\x1B(B ";
    return "<!ENTITY x \"" + kanji + "\"><?px" + ascii + "\">" + declaration + "<?r " + kanji +
           "?><?qa" + ascii + "?>";
}

TEST_F(Xslt, NoOtherFilesGetIntoTheResult) {
    Put(L"secret", "s3cret");
    Put(L"secret.dtd", "<!ENTITY e SYSTEM 'secret'>");
    Put(L"sheet.xsl", Sheet(R"(<xsl:output method="text"/>)"));
    const std::wstring sheet = glo::FileUrl(mFolder + L"sheet.xsl");
    for (const char* entity :
         {"<!ENTITY e SYSTEM 'secret'>", "<!ENTITY % all SYSTEM 'secret.dtd'> %all;"}) {
        // The entity is declared directly or by way of an external parameter entity. Both lead to
        // the same file.
        Put(L"in.xml", "<!DOCTYPE a [" + std::string(entity) + "]><a>&e;</a>");
        EXPECT_THROW(glo::TransformXmlFile(mFolder + L"in.xml", mFolder + L"out", sheet, {}),
                     glo::XsltException_t);
    }
    // The first document uses nothing from its DTD. In the second, the first declaration of an
    // entity is the one that counts in XML, so "b" shows that the earlier one for e had no effect.
    const std::pair<std::string, const char*> documents[] = {
        {"<!DOCTYPE a SYSTEM 'secret.dtd'><a>b</a>", "b"},
        {"<?xml version='1.0' encoding='ISO-2022-JP'?><!DOCTYPE a [" +
             SeenByTheProcessorOnly("<!ENTITY e SYSTEM 'secret'>") + "<!ENTITY e 'b'>]><a>&e;</a>",
         "b"},
    };
    for (const auto& [document, result] : documents) {
        Put(L"in.xml", document);
        glo::TransformXmlFile(mFolder + L"in.xml", mFolder + L"out", sheet, {});
        EXPECT_EQ(result, Content(L"out"));
    }
}

TEST_F(Xslt, ReplacesAFileOrLeavesItAlone) {
    Put(L"resources/good.xsl", Sheet(R"(<xsl:template match="/"><b/></xsl:template>)"));
    Put(L"resources/bad.xsl", Sheet("<xsl:template/>"));
    Put(L"a.xml", "<a/>");
    setenv("PLAT_RESOURCES", Narrow(mFolder + L"resources").c_str(), 1);
    // The failing run comes first, while a.xml still has its old content, so that a change to it
    // would be noticed.
    EXPECT_THROW(glo::TransformXmlFile(mFolder + L"a.xml", {L"glo", L"bad.xsl"}),
                 glo::XsltException_t);
    EXPECT_EQ("<a/>", Content(L"a.xml"));
    glo::TransformXmlFile(mFolder + L"a.xml", {L"glo", L"good.xsl"});
    EXPECT_EQ("<?xml version=\"1.0\"?>\n<b/>\n", Content(L"a.xml"));
}

}  // namespace
