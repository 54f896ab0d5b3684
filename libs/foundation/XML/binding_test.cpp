/*
 * Runs documents through two small bindings: a shopping list whose extensions take elements of
 * other namespaces, and a discount that can stand among them. The fixture's Read parses text with
 * the schemas of both and hands back the root object; Written turns such an object into text
 * again. Several tests chain the two, so that what is written must also be readable and give the
 * same values. One test has its own binding of the list, to keep elements that have no binding.
 */
#include "XML/binding.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <typeinfo>

#include "XML/error.h"
#include "XML/members.h"
#include "base/except.h"

namespace shop1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/Shopping/v1");

struct Unit_t : xml::Pattern_t<L"piece|kg"> {
    using Pattern_t::Pattern_t;
};

struct Item_t : xml::Element_t {
    xml::Attribute_t<xml::unsignedInt_t> Id;
    xml::string_t Name;
    xml::Optional_t<xml::decimal_t> Amount;
    xml::Optional_t<Unit_t> Unit;
    // Objects made from values take them in this order: {9, L"Eggs", 10, L"piece"} sets Id, Name,
    // Amount and Unit.
    XML_MEMBERS(Item_t, Id, Name, Amount, Unit)
};

struct Extensions_t : xml::Element_t {
    xml::Wildcards_t Elements;
    XML_MEMBERS(Extensions_t, Elements)
};

struct List_t : xml::Wildcard_t {
    xml::dateTime_t Time;
    xml::Vector_t<Item_t> Item;
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(List_t, L"List", Time, Item, Extensions)
};

xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<List_t>(gXmlNamespace, schema);
}

}  // namespace shop1

namespace discount1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/Discount/v1");

struct Discount_t : xml::Wildcard_t {
    xml::unsignedByte_t Percent;
    XML_ROOT(Discount_t, L"Discount", Percent)
};

xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<Discount_t>(gXmlNamespace, schema);
}

}  // namespace discount1

namespace {

using testing::HasSubstr;
using testing::Not;

class Binding : public testing::Test {
protected:
    Binding() { setenv("PLAT_RESOURCES", TESTDATA, 1); }

    static xml::WildcardPtr_t Read(const std::string& text) {
        xml::IStringStream_t input(
            text, shop1::Namespaces({.library = L"shop", .file = L"Shoppingv1.xsd"}));
        input.AddNamespaces(discount1::Namespaces({.library = L"shop", .file = L"Discountv1.xsd"}));
        xml::Document_t document;
        document.Read(input);
        // The pointer shares the root, so the object lives on when the document and the stream end
        // with this call.
        return document.Root;
    }

    static std::string Written(const xml::Wildcard_t& root) {
        xml::OStringStream_t output;
        root.Write(output);
        return output.Str();
    }
};

constexpr char cList[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<s:List xmlns:s="http://schemas.brelko.example/xmlschemas/Shopping/v1">
    <s:Time>2019-03-07T16:05:09+02:00</s:Time>
    <s:Item Id="7"><s:Name>Bread</s:Name><s:Amount> 1.5 </s:Amount><s:Unit>kg</s:Unit></s:Item>
    <s:Item Id="8"><s:Name>Salt</s:Name></s:Item>
    <s:Extensions>
        <Discount xmlns="http://schemas.brelko.example/xmlschemas/Discount/v1">
            <Percent>20</Percent>
        </Discount>
        <Unheard xmlns="urn:of"/>
    </s:Extensions>
</s:List>)";

TEST_F(Binding, ReadsChangesAndWritesADocumentOfTwoSchemas) {
    // A copy, because the pointer from Read is gone at the end of this statement and a reference
    // into its object would dangle.
    shop1::List_t list = Read(cList).Make<shop1::List_t>();
    // 16:05:09 at an offset of +02:00 is 14:05:09 in UTC.
    EXPECT_EQ(L"2019-03-07T14:05:09Z", list.Time.Value.StrUtc());
    ASSERT_EQ(2u, list.Item.size());
    EXPECT_EQ(7u, list.Item[0].Id.Value);
    EXPECT_EQ(1.5, list.Item[0].Amount.GetValue().Value);
    EXPECT_EQ(L"kg", list.Item[0].Unit.GetValue().Value);
    EXPECT_FALSE(list.Item[1].Unit.IsKnown());

    list.Item[0].Unit = {};
    list.Item.push_back({9, L"Eggs \U0001F95A", 10, L"piece"});
    const std::string text = Written(list);
    EXPECT_THAT(text, HasSubstr("<s:Item Id=\"7\">"));
    EXPECT_THAT(text, HasSubstr("<s:Name>Eggs \U0001F95A</s:Name>"));
    EXPECT_THAT(text, HasSubstr("Discount"));
    // Has no binding, so Wildcards_t drops it. That is why one extension is left below.
    EXPECT_THAT(text, Not(HasSubstr("Unheard")));
    EXPECT_THAT(text, Not(HasSubstr("schemaLocation")));

    // Named, so that it keeps alive the object that copy refers to.
    const xml::WildcardPtr_t again = Read(text);
    const auto& copy = again.Make<shop1::List_t>();
    EXPECT_EQ(10, copy.Item.at(2).Amount.GetValue().Value);
    const auto& extensions = copy.Extensions.GetValue().Elements.Elements();
    ASSERT_EQ(1u, extensions.size());
    EXPECT_EQ(20, extensions[0].Make<discount1::Discount_t>().Percent.Value);
}

TEST_F(Binding, WritesANameWithAControlCharacter) {
    // One item with neither amount nor unit. XML has no form for \x01, which comes back as U+FFFD,
    // while the tab stays.
    const shop1::List_t list(glo::Time_t(0), {{1, L"a\x01\tb", {}, {}}}, {});
    EXPECT_EQ(L"a\uFFFD\tb", Read(Written(list)).Make<shop1::List_t>().Item.at(0).Name.Value);
}

struct KeptExtensions_t : xml::Element_t {
    xml::KeptWildcards_t Elements;
    XML_MEMBERS(KeptExtensions_t, Elements)
};

constexpr xml::MakerUri_t gXmlNamespace = shop1::gXmlNamespace;

struct KeptList_t : xml::Wildcard_t {
    xml::dateTime_t Time;
    KeptExtensions_t Extensions;
    XML_ROOT(KeptList_t, L"List", Time, Extensions)
};

TEST_F(Binding, KeepsForeignElementsWhereAskedTo) {
    // The fixture's Read would make a shop1::List_t, which drops elements without a binding, so
    // this test reads with its own. The list is returned by value and outlives the document.
    const auto read = [](const std::string& text) {
        xml::IStringStream_t input(
            text, xml::NamespaceWith<KeptList_t>(gXmlNamespace,
                                                 {.library = L"shop", .file = L"Shoppingv1.xsd"}));
        input.AddNamespaces(discount1::Namespaces({.library = L"shop", .file = L"Discountv1.xsd"}));
        xml::Document_t document;
        document.Read(input);
        return document.Root.Make<KeptList_t>();
    };
    const KeptList_t list = read(R"(
        <s:List xmlns:s="http://schemas.brelko.example/xmlschemas/Shopping/v1"
                xmlns:o="urn:of" xmlns:a="urn:attribute" xmlns:v="urn:value">
            <s:Time>2019-03-07T14:05:09Z</s:Time>
            <s:Extensions>
                <o:Unheard a:kind="v:Rare" xml:lang="de"><plain><![CDATA[1 < 2]]></plain></o:Unheard>
                <Discount xmlns="http://schemas.brelko.example/xmlschemas/Discount/v1">
                    <Percent>20</Percent>
                </Discount>
            </s:Extensions>
        </s:List>)");

    // Under a new root, which has a default namespace and none of the old declarations.
    const std::string text = Written(KeptList_t(list.Time, list.Extensions));
    // What the element used from the old root has to come along with it. The prefix v stands only
    // in an attribute's value, yet its declaration is needed too. CDATA comes out as escaped text,
    // and plain, which has no namespace, must undo the new root's default one.
    for (const char* piece :
         {"<o:Unheard", "xmlns:o=\"urn:of\"", "xmlns:a=\"urn:attribute\"", "xmlns:v=\"urn:value\"",
          "a:kind=\"v:Rare\"", "xml:lang=\"de\"", "<plain xmlns=\"\">1 &lt; 2</plain>"}) {
        EXPECT_THAT(text, HasSubstr(piece));
    }
    const KeptList_t again = read(text);
    const auto& elements = again.Extensions.Elements.Elements();
    // Index 1, since Unheard is kept in front of it.
    EXPECT_EQ(20, elements.at(1).Make<discount1::Discount_t>().Percent.Value);
    // From the second writing on, the text no longer changes.
    EXPECT_EQ(Written(again), Written(read(Written(again))));
}

TEST_F(Binding, TellsWhereTheSchemasOfItsElementsLie) {
    const xml::WildcardPtr_t discount(new discount1::Discount_t(5, u"discount.xsd"));
    const shop1::List_t list(glo::Time_t(0), {}, shop1::Extensions_t({{discount}}), u"shop.xsd");
    const std::string text = Written(list);
    // Both locations stand at the root, also that of the nested discount. SchemaLocations_t sorts
    // by namespace, so Discount comes before Shopping although the list is the outer element.
    EXPECT_THAT(text, HasSubstr("xsi:schemaLocation=\""
                                "http://schemas.brelko.example/xmlschemas/Discount/v1 discount.xsd "
                                "http://schemas.brelko.example/xmlschemas/Shopping/v1 shop.xsd\""));
    EXPECT_NO_THROW(Read(text));
}

TEST_F(Binding, RefusesWhatItCannotHold) {
    // The pattern has to match the whole text, and "piece" is only the start of this one.
    EXPECT_THROW(shop1::Unit_t(L"pieces"), base::except::OutOfRange_t);
    EXPECT_THROW(Read(cList).Make<discount1::Discount_t>(), std::bad_cast);

    // Valid, but the binding looks for names that are written as the parent's.
    EXPECT_THROW(Read(R"(<List xmlns="http://schemas.brelko.example/xmlschemas/Shopping/v1"
                               xmlns:s="http://schemas.brelko.example/xmlschemas/Shopping/v1">
                             <s:Time>2019-03-07T14:05:09Z</s:Time>
                         </List>)"),
                 xml::Exception_t);
}

// A file that would otherwise end the stack.
TEST_F(Binding, RefusesExtensionsWithinExtensionsWithoutEnd) {
    std::string text;
    std::string ends;
    for (int depth = 0; depth < 20000; ++depth) {
        text +=
            "<List xmlns='http://schemas.brelko.example/xmlschemas/Shopping/v1'>"
            "<Time>2019-03-07T14:05:09Z</Time><Extensions>";
        ends += "</Extensions></List>";
    }
    // The text is well formed, so the exception is owed to its depth: 20000 lists, each within the
    // extensions of the one before.
    EXPECT_THROW(Read(text + ends), xml::Exception_t);
}

}  // namespace
