/*
 * Tests the tree classes without bindings: names and prefixes, roots taken from other documents,
 * encodings, patterns and files. Small documents come from a string through Reader_t or are built
 * by hand. Trees taken from a reader are used only while it is alive.
 */
#include "XML/document.h"

#include <gtest/gtest.h>

#include <xercesc/dom/DOM.hpp>

#include "WIN/encoding.h"
#include "XML/error.h"
#include "XML/reader.h"
#include "XML/writer.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

TEST(Document, FindsChildrenByThePrefixOfTheirParent) {
    xml::IStringStream_t input(
        "<p:a xmlns:p='urn:p' xmlns:q='urn:p' p:x='1'><q:b/><b/><p:b>1</p:b><p:b>2</p:b></p:a>");
    const xml::Reader_t reader(input.InputSource(), xml::SchemaList_t());
    const auto* root = reader.Node().Get();
    const xml::Nodes_t found = xml::FindElementsByName(root, L"b");
    // Of the four children, q:b and b do not count: their prefix is not the parent's, though q
    // stands for the same namespace.
    ASSERT_EQ(2u, found.size());
    EXPECT_EQ(found.front(), xml::FindElementByName(root, L"b"));
    EXPECT_EQ(u"1", xml::XercesString_t(found.front()->getTextContent()));
    EXPECT_EQ(nullptr, xml::FindElementByName(root, L"c"));
    EXPECT_NE(nullptr, xml::FindAttributeByName(root, L"p:x"));
    EXPECT_EQ(nullptr, xml::FindAttributeByName(root, L"x"));
}

TEST(Document, TakesItsRootFromAnotherOne) {
    const xml::DomDocument_t source(u"urn:p", u"p", u"a");
    // Not appended to the source, yet owned by it; ReplaceRoot copies it all the same.
    xml::DomElement_t child = xml::MakeChild(source.RootElement(), L"b");
    child.SetAttribute(u"x", u"1");
    child.AppendChild(source.CreateTextNode(u"text"));

    xml::DomDocument_t document;
    // The first pass starts with no document, the second replaces an existing root. The child
    // comes last, so the checks below find its attribute and text.
    for (const xml::DomElement_t& root : {source.RootElement(), child}) {
        document.ReplaceRoot(root.Get());
        EXPECT_EQ(root.NodeName(), document.RootElement().NodeName());
        EXPECT_EQ(u"urn:p", document.RootElement().Namespace().GetValue());
    }
    EXPECT_EQ(L"1", document.RootElement().GetAttributeWithName(L"x"));
    EXPECT_EQ(u"text", xml::XercesString_t(document.RootElement().Get()->getTextContent()));
    EXPECT_THROW(document.CreateElement({}, u"a b"), xml::DomException_t);
}

TEST(Document, TellsTheEncodingOfItsDeclaration) {
    const struct {
        const char* declaration;
        glo::Optional_t<unsigned int> encoding;
    } cases[] = {
        {"<?xml version='1.0' encoding='UTF-8'?>", win::Utf8Encoding()},
        {"<?xml version='1.0' encoding='ISO-8859-1'?>", *win::EncodingFromCodePage(1252)},
        {"<?xml version='1.0' encoding='utf-8'?>", {}},
        {"<?xml version='1.0'?>", {}},
        {"", {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.declaration);
        xml::IStringStream_t input(std::string(c.declaration) + "<a/>");
        EXPECT_EQ(c.encoding, xml::Reader_t(input.InputSource(), xml::SchemaList_t()).Encoding());
    }
}

TEST(Document, PatternsMatchWholeTexts) {
    EXPECT_TRUE(xml::MatchesPattern(L"abc", L"[a-c]{3}"));
    EXPECT_FALSE(xml::MatchesPattern(L"ab", L"a"));
    EXPECT_THROW(xml::MatchesPattern(L"a", L"("), xml::Exception_t);
}

TEST(Document, ReplacesAFileOnlyWhenAllOfItCanBeWritten) {
    const std::string path = plat::fs::Folder(plat::fs::Place::Temporary) + "/document.xml";
    const auto write = [&](const char16_t* text) {
        const xml::DomDocument_t document({}, {}, u"a");
        document.RootElement().AppendChild(document.CreateTextNode(text));
        // Destroyed when the lambda is left, so the first stream is gone before the second write
        // begins.
        xml::OFileStream_t output(base::string::StrToWStr(path));
        xml::Writer_t().Write(output, document);
    };
    write(u"<first>");
    // The failing write must leave the first file as it was, which the check of its content shows.
    EXPECT_THROW(write(u"XML has no form for \x01"), xml::Exception_t);
    std::string content;
    // ReadFile answers false on success, as the content below shows.
    EXPECT_FALSE(plat::fs::ReadFile(path, content));
    EXPECT_EQ(
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\" ?>\n<a>&lt;first&gt;</a>\n",
        content);
}

}  // namespace
