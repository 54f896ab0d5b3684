/*
 * Runs whole documents through `WritePlainCopy` by way of real files in a test folder, and
 * compares the bytes of the copy or expects an exception. The cases cover escaping, entities,
 * default attributes, encodings and damaged input, then files that can't be read or written, and
 * last the limit on expanded text.
 */
#include "XML/plain_copy.h"

#include <gmock/gmock.h>

#include "XML/error.h"
#include "support/test_folder.h"

namespace {

class PlainCopy : public TestFolder_t {
protected:
    std::string CopyOf(const std::string& document) const {
        Put(L"in.xml", document);
        Put(L"out.xml");
        xml::WritePlainCopy(mFolder + L"in.xml", mFolder + L"out.xml");
        return Content(L"out.xml");
    }
};

TEST_F(PlainCopy, HasTheSameContentWithoutADocumentType) {
    // A null copy means that the document must be refused. In the entity cases `&#38;lt;` becomes
    // `&lt;` when e is declared and a plain `<` where it is used, which the copy must escape
    // again.
    const struct {
        const char* document;
        const char* copy;
    } cases[] = {
        {"<?xml version='1.0'?><a><b/> <![CDATA[<&]]>&#13;]]&gt;</a>",
         "<a><b></b> &lt;&amp;&#xD;]]&gt;</a>"},
        {"<a b='&quot;&lt;&#10;&#9;&amp;' c=\"'\"/>",
         "<a b=\"&quot;&lt;&#xA;&#x9;&amp;\" c=\"'\"></a>"},
        {"<!DOCTYPE a [<!ENTITY e 'x &#38;lt; <i>y</i>'><!ENTITY f '&e;!'>]><a b='&g;'>&f;</a>",
         nullptr},  // g is no entity
        {"<!DOCTYPE a [<!ENTITY e 'x &#38;lt; <i>y</i>'><!ENTITY f '&e;!'>]><a>&f;</a>",
         "<a>x &lt; <i>y</i>!</a>"},
        {"<!DOCTYPE a [<!ATTLIST a b CDATA 'c'>]><a/>", "<a b=\"c\"></a>"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE4</a>", "<a>\xC3\xA4</a>"},
        {"<!-- x --><?p q?><a/>", "<!-- x --><?p q?><a></a>"},
        {"<a><p:b q:c='d'/></a>", "<a><p:b q:c=\"d\"></p:b></a>"},
        {"<a><b></a>", nullptr},
        {"<a/> rest", nullptr},
        {"", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.document);
        if (c.copy != nullptr) {
            EXPECT_EQ(c.copy, CopyOf(c.document));
        } else {
            EXPECT_THROW(CopyOf(c.document), xml::Exception_t);
        }
    }
    EXPECT_THROW(xml::WritePlainCopy(mFolder + L"none", mFolder + L"out.xml"), xml::Exception_t);
    Put(L"in.xml", "<a/>");
    // This device opens like a file but refuses the data, so the error shows only when the buffer
    // is flushed on closing.
    EXPECT_THROW(xml::WritePlainCopy(mFolder + L"in.xml", L"/dev/full"), xml::Exception_t);
}

// 300 references to 100,000 characters make 30,000,000, while a file of about 101,000 bytes may
// give 10,000,000. Text and attribute values are counted in different places, so each has its own
// document.
TEST_F(PlainCopy, EntitiesDoNotFillTheDisk) {
    std::string references;
    for (int i = 0; i < 300; ++i) {
        references += "&e;";
    }
    const std::string start = "<!DOCTYPE a [<!ENTITY e '" + std::string(100'000, 'x') + "'>]>";
    EXPECT_THROW(CopyOf(start + "<a>" + references + "</a>"), xml::Exception_t);
    EXPECT_THROW(CopyOf(start + "<a b='" + references + "'/>"), xml::Exception_t);
    EXPECT_LE(Content(L"out.xml").size(), 10'000'000u);
}

}  // namespace
