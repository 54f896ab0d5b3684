/*
 * Checks the reader from outside: which documents it accepts, what it says about those it refuses,
 * and what it leaves behind. Most tests go through Complaint, which calls TextOf and turns a
 * ParseException_t into its reason; any other exception passes through and fails the test.
 * PartsOfADocument covers reading with callbacks, where parts leave the tree as soon as they are
 * handed over. Tests that use schemas set PLAT_RESOURCES first. Later tests share one process with
 * the parser library, so they also check that it can stop, start again and be used by several
 * threads.
 */
#include "XML/reader.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>
#include <xercesc/dom/DOM.hpp>

#include "THR/cancel.h"
#include "XML/error.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/property_list.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

constexpr char cShopping[] = "http://schemas.brelko.example/xmlschemas/Shopping/v1";

// The name holds a letter outside ASCII, so the conversion of the path is tested along the way.
// Each call writes to the same path, so a file is good only until the next call.
std::wstring FileWith(const std::string& text) {
    const std::string path = plat::fs::Folder(plat::fs::Place::Temporary) + "/dokumänt.xml";
    EXPECT_FALSE(plat::fs::WriteFile(path, text));
    return base::string::StrToWStr(path);
}

// Stands for any host that a document may name.
class Host_t {
public:
    // The port stays 0, which lets the system choose a free one; getsockname then tells which it
    // was. The socket doesn't block, so that WasAsked can return at once when nobody has
    // connected.
    Host_t() : mSocket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* generic = reinterpret_cast<sockaddr*>(&address);
        EXPECT_EQ(0, bind(mSocket, generic, size));
        EXPECT_EQ(0, listen(mSocket, 5));
        EXPECT_EQ(0, getsockname(mSocket, generic, &size));
        mUrl = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/file";
    }
    ~Host_t() { close(mSocket); }

    const std::string& Url() const { return mUrl; }
    // The system completes connections up to the backlog by itself, so one made earlier is still
    // waiting here even though nothing accepted it at the time.
    bool WasAsked() const { return accept(mSocket, nullptr, nullptr) >= 0; }

private:
    int mSocket;
    std::string mUrl;
};

std::string TextOf(const std::string& document, const xml::SchemaList_t& schemas = {}) {
    xml::IStringStream_t input(document);
    const xml::Reader_t reader(input.InputSource(), schemas);
    return base::string::WStrToStr(xml::XercesToWide(reader.Node().Get()->getTextContent()));
}

// What is wrong with it, "" when it can be read.
std::string Complaint(const std::string& document, const xml::SchemaList_t& schemas = {}) {
    try {
        TextOf(document, schemas);
        return "";
    } catch (const xml::ParseException_t& error) {
        return base::string::WStrToStr(error.Reason());
    }
}

TEST(Reader, ChecksAgainstTheSchemasGivenAndTellsThePlace) {
    setenv("PLAT_RESOURCES", TESTDATA, 1);
    const xml::SchemaList_t schemas = {
        {xml::WideToXerces(base::string::StrToWStr(cShopping)), {L"shop", L"Shoppingv1.xsd"}}};
    const std::string start = std::string("<List xmlns='") + cShopping + "'>";
    EXPECT_EQ("", Complaint(start + "<Time>2019-03-07T14:05:09Z</Time></List>", schemas));
    EXPECT_THAT(Complaint(start + "\n<Time>soon</Time></List>", schemas),
                StartsWith("Error: \nFile Path: String Stream, line: 2, char: "));
    // Without the namespace, List isn't the element that the schema declares. The next check gives
    // no schemas, so there only the missing end tag is wrong, and that is a fatal error.
    EXPECT_THAT(Complaint("<List/>", schemas), HasSubstr("List"));
    EXPECT_THAT(Complaint("<List>"), StartsWith("Fatal Error: \nFile Path: String Stream, line: "));
}

TEST(Reader, ConnectsToNoAddressThatADocumentNames) {
    const Host_t host;
    const std::string& url = host.Url();
    const std::string instance = "xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' ";
    // Five ways to name an outside file: the external DTD, a parameter entity, a general entity
    // used in the content, and the two schema location attributes.
    const std::string documents[] = {
        "<!DOCTYPE a SYSTEM '" + url + "'><a/>",
        "<!DOCTYPE a [<!ENTITY % e SYSTEM '" + url + "'> %e;]><a/>",
        "<!DOCTYPE a [<!ELEMENT a ANY><!ENTITY e SYSTEM '" + url + "'>]><a>&e;</a>",
        "<a " + instance + "xsi:noNamespaceSchemaLocation='" + url + "'/>",
        "<a xmlns='urn:a' " + instance + "xsi:schemaLocation='urn:a " + url + "'/>",
    };
    setenv("PLAT_RESOURCES", TESTDATA, 1);
    for (const std::string& document : documents) {
        SCOPED_TRACE(document);
        // The answer doesn't matter, as a document may be read or refused. What counts is that no
        // connection was made by the time WasAsked looks.
        Complaint(document);
        // Now with a schema list, for a namespace that none of the documents uses.
        Complaint(document, {{u"urn:b", {L"shop", L"Discountv1.xsd"}}});
        xml::IsXmlFile(FileWith(document));
        EXPECT_FALSE(host.WasAsked());
    }
}

// Each entity is four of the one before.
std::string Entities(const std::string& declaration, const std::string& reference) {
    // The first entity is one blank. The last, number 19, stands for 4^19 blanks, about 275
    // billion, from a declaration of a few kilobytes.
    std::string entities = "<!ENTITY " + declaration + "0 ' '>";
    for (int i = 1; i < 20; ++i) {
        const std::string last = reference + std::to_string(i - 1) + ";";
        entities +=
            "<!ENTITY " + declaration + std::to_string(i) + " '" + last + last + last + last + "'>";
    }
    return entities;
}

TEST(Reader, GivesUpOnDocumentsWithoutEnd) {
    const std::string start = "<!DOCTYPE a [<!ELEMENT a ANY>";
    const std::string entities = Entities("e", "&e");
    // Here the expansion comes behind the root's start tag, so this document isn't put to
    // IsXmlFile. In the three below it comes in that tag or before it, where IsXmlFile meets it
    // too.
    EXPECT_NE("", Complaint(start + entities + "]><a>&e19;</a>"));
    // The references stand in an attribute's value, in an attribute's default and in the DTD
    // itself. The last needs &#37; for the percent sign, because a parameter entity may not be
    // referred to inside a declaration of the internal subset; the sign appears when the entity is
    // declared, and the reference is followed only on use.
    const std::string documents[] = {
        start + "<!ATTLIST a b CDATA ''>" + entities + "]><a b='&e19;'/>",
        start + entities + "<!ATTLIST a b CDATA '&e19;'>]><a/>",
        start + Entities("% e", "&#37;e") + "%e19;]><a/>",
    };
    for (const std::string& document : documents) {
        SCOPED_TRACE(document);
        EXPECT_NE("", Complaint(document));
        EXPECT_FALSE(xml::IsXmlFile(FileWith(document)));
    }

    std::string deep;
    // A million open tags have to end in a ParseException_t, the one thing Complaint catches, and
    // not in an exhausted stack.
    for (int depth = 0; depth < 1'000'000; ++depth) {
        deep += "<a>";
    }
    EXPECT_NE("", Complaint(deep));

    std::string wide = "<a";
    // The names all differ and the element is closed, so the document is well-formed and only its
    // size can be the reason to refuse it.
    for (int i = 0; i < 100'000; ++i) {
        wide += " a" + std::to_string(i) + "=''";
    }
    EXPECT_NE("", Complaint(wide + "/>"));

    std::string rules = "<!DOCTYPE a [<!ELEMENT a (b";
    for (int i = 0; i < 100'000; ++i) {
        rules += ",b";
    }
    EXPECT_NE("", Complaint(rules + ")>]><a/>"));
}

// Reads a list whose Item parts, and the Name parts within them, go to a callback. The notes are
// kept in a member, so a test can still look at them after Read has thrown.
class PartsOfADocument : public testing::Test {
protected:
    PartsOfADocument() { setenv("PLAT_RESOURCES", TESTDATA, 1); }

    // Notes each part with its attribute and texts, and gives the text of what remains.
    std::string Read(const std::string& items) {
        const auto note = [this](const xercesc::DOMElement& part) {
            mParts.push_back(Narrow(part.getLocalName()) + Narrow(part.getAttribute(u"Id")) + ":" +
                             Narrow(part.getTextContent()));
            // Asks for the cancel from inside a callback, while the reader is in the middle of the
            // document.
            if (mParts.back() == "Name:stop") {
                mCancelled.Set();
            }
        };
        // List has no callback of its own and only leads to Item. A part is found by its path from
        // the root, so an Item elsewhere isn't one.
        const xml::Part_t list{u"List", {}, {{u"Item", note, {{u"Name", note}}}}};
        const std::string document = std::string("<List xmlns='") + cShopping +
                                     "'><Time>2019-03-07T14:05:09Z</Time>" + items + "</List>";
        xml::IStringStream_t input(document);
        const xml::Reader_t reader(
            input.InputSource(),
            {{xml::WideToXerces(base::string::StrToWStr(cShopping)), {L"shop", L"Shoppingv1.xsd"}}},
            list, mCancelled);
        return Narrow(reader.Node().Get()->getTextContent());
    }
    static std::string Narrow(const XMLCh* text) {
        return base::string::WStrToStr(xml::XercesToWide(text));
    }

    thr::CancelRequestedFunctor_t mCancelled;
    std::vector<std::string> mParts;
};

TEST_F(PartsOfADocument, AreHandedOverOneByOne) {
    // This Item lies under Extensions and not directly under List. It is therefore not noted, and
    // its text is still in the tree at the end.
    const std::string elsewhere = "<Item Id='3'><Name>other</Name></Item>";
    EXPECT_EQ("2019-03-07T14:05:09Zother",
              Read("<Item Id='1'><Name>Bread</Name><Amount>2</Amount></Item>"
                   "<Item Id='2'><Name/></Item><Extensions>" +
                   elsewhere + "</Extensions>"));
    // Inner parts come first. Item 1 gives "2" and not "Bread2", since its Name had left the tree
    // by then.
    EXPECT_THAT(mParts, testing::ElementsAre("Name:Bread", "Item1:2", "Name:", "Item2:"));
}

TEST_F(PartsOfADocument, MayBeMoreThanOneTreeHolds) {
    std::string items;
    std::vector<std::string> parts;
    // The names grow from 0 to 9990 characters, about five million in all. Each Item is noted with
    // an empty text, because its Name has already gone.
    for (int id = 0; id < 1000; ++id) {
        const std::string name(id * 10, 'x');
        items += "<Item Id='" + std::to_string(id) + "'><Name>" + name + "</Name></Item>";
        parts.push_back("Name:" + name);
        parts.push_back("Item" + std::to_string(id) + ":");
    }
    Read(items);
    EXPECT_EQ(parts, mParts);
}

TEST_F(PartsOfADocument, EndWithAnErrorOrACancel) {
    const std::string good = "<Item Id='1'><Name>a</Name></Item>";
    // A missing Id, a bad Amount, a text cut off and an element out of place. The good Item is
    // handed over before the error is met, so a callback may have run for a document that turns
    // out to be invalid; nothing of the faulty rest reaches it.
    for (const char* rest :
         {"<Item><Name>b</Name></Item>", "<Item Id='2'><Amount>x</Amount></Item>",
          "<Item Id='2'><Name>b", "<Time/>"}) {
        SCOPED_TRACE(rest);
        mParts.clear();
        EXPECT_THROW(Read(good + rest), xml::ParseException_t);
        EXPECT_THAT(mParts, testing::ElementsAre("Name:a", "Item1:"));
    }
    mParts.clear();
    // The cancel takes effect before the Item is complete, so the Item isn't noted, and it comes
    // as an exception of another type than a parse error.
    EXPECT_THROW(Read("<Item Id='1'><Name>stop</Name><Amount>1</Amount></Item>"), glo::Terminate_t);
    EXPECT_THAT(mParts, testing::ElementsAre("Name:stop"));
}

TEST(Reader, TellsTheNamespaceOfARootWithoutReadingOn) {
    const struct {
        const char* document;
        bool isXml;
        const char16_t* rootNamespace;
    } cases[] = {
        {"<?xml version='1.0'?><!-- x --><p:a xmlns:p='urn:p'/>", true, u"urn:p"},
        {"<a xmlns='urn:a'><b> broken from here", true, u"urn:a"},
        {"<a/>", true, nullptr},
        {"just text", false, nullptr},
        {"", false, nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.document);
        xml::OptXercesString_t rootNamespace;
        EXPECT_EQ(c.isXml, xml::IsXmlFile(FileWith(c.document), rootNamespace));
        // An element without a namespace gives none, which differs from an empty one. A file that
        // isn't XML leaves none as well.
        EXPECT_EQ(xml::OptXercesString_t(c.rootNamespace), rootNamespace);
    }
    EXPECT_FALSE(xml::IsXmlFile(L"/no/such/file"));
}

// The parser library stops after the first of these, and starts anew.
TEST(Reader, ReadsOnAfterALargeDocument) {
    const std::string text(8'000'000, 'x');
    EXPECT_EQ(text, TextOf("<a>" + text + "</a>"));
    EXPECT_EQ("x", TextOf("<a>x</a>"));
}

TEST(Reader, ReadsManyDocumentsOneAfterTheOther) {
    xml::IStringStream_t first("<a>0</a>");
    xml::Reader_t reader(first.InputSource(), xml::Namespaces_t());
    for (int i = 1; i < 300; ++i) {
        // The stream ends with each round while the reader lives on. The text has to be that of
        // the latest document alone, with nothing left from those before.
        xml::IStringStream_t next("<a><b/>" + std::to_string(i) + "</a>");
        reader.Read(next.InputSource(), {});
        EXPECT_EQ(std::to_wstring(i), xml::XercesToWide(reader.Node().Get()->getTextContent()));
    }
}

// The long texts make the parser library stop whenever nobody else holds it.
TEST(Reader, WorksOnSeveralThreadsAtOnce) {
    const std::string longText(3'000'000, 'x');
    // Declared after the long text, which the threads use by reference: the vector is destroyed
    // first, and a jthread joins when it is destroyed.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 3; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 2; ++round) {
                EXPECT_EQ("x", TextOf("<a>x</a>"));
                EXPECT_EQ(longText, TextOf("<a>" + longText + "</a>"));
            }
        });
    }
}

// Both use the parser library, which has its memory from us then.
TEST(Reader, LeavesSettingsAlone) {
    const xml::Lib_t hold;
    const plat::Value value(plat::Value::Data{1, 2, 3});
    EXPECT_EQ(value, plat::ReadPropertyList(plat::WritePropertyList(value)));
}

TEST(Reader, LetsGoOfItsDocumentOnReset) {
    xml::IStringStream_t input("<a>b</a>");
    // Lives longer than the reader, so the last check reads the document after the reader has both
    // let go of it and ended.
    xml::DomDocument_t kept;
    {
        xml::Reader_t reader(input.InputSource(), xml::Namespaces_t());
        kept.Reset(reader.Document()->Get());
        reader.Reset();
        EXPECT_FALSE(reader.Document()->IsInitialized());
    }
    EXPECT_EQ(std::u16string(u"b"), kept.Get()->getDocumentElement()->getTextContent());
}

}  // namespace
