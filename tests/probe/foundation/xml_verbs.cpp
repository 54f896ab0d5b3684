// XML documents, and the values in them.
#include <memory>
#include <xercesc/dom/DOM.hpp>

#include "XML/reader.h"
#include "XML/values.h"
#include "XML/writer.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// A document is given by its path, or as it is.
std::unique_ptr<xml::IStream_t> Input(const std::string& word) {
    // The first character decides: "<a/>" is parsed from memory, while "a.xml" is opened as a
    // file. An empty word does not start with '<' and so counts as a path.
    if (word.starts_with('<')) {
        return std::make_unique<xml::IStringStream_t>(NarrowTextOf(word));
    }
    return std::make_unique<xml::IFileStream_t>(TextOf(word));
}

void XmlRoot(const Arguments_t& arguments, Answer_t& answer) {
    // The root may have no namespace, which is an answer of its own and not an error, so the
    // optional is tested before its value is taken.
    const xml::OptXercesString_t rootNamespace = xml::RootNamespace(TextOf(arguments[0]));
    answer.Line(rootNamespace.IsKnown() ? TextWord(xml::XercesToWide(rootNamespace.GetValue()))
                                        : "none");
}

void XmlText(const Arguments_t& arguments, Answer_t& answer) {
    // The input is a named local declared before the reader, so it is destroyed after it; the
    // reader works on a source that belongs to this input.
    const auto input = Input(arguments[0]);
    const xml::Reader_t reader(input->InputSource(), xml::SchemaList_t());
    answer.Line(TextWord(xml::XercesToWide(reader.Node().Get()->getTextContent())));
}

void XmlValidate(const Arguments_t& arguments, Answer_t& answer) {
    // Each schema below gets a pointer into one of these strings. That is why all words are stored
    // first and the pointers taken in a second loop: a push_back that makes the vector grow can
    // move short strings and leave earlier pointers dangling. The vector also has to outlive the
    // reader.
    std::vector<std::wstring> files;
    for (std::size_t i = 1; i < arguments.size(); ++i) {
        files.push_back(TextOf(arguments[i]));
    }
    xml::SchemaList_t schemas;
    for (const std::wstring& pair : files) {
        // The last sign is the one that splits. For "urn:a=b=c.xsd" it is at index 7, which gives
        // the namespace "urn:a=b" and the file "c.xsd". It follows that a file name cannot hold
        // the sign.
        const std::size_t sign = pair.rfind(L'=');  // a namespace may hold some itself
        if (sign == pair.npos) {
            throw WrongArguments_t();
        }
        schemas.emplace_back(xml::WideToXerces(pair.substr(0, sign)),
                             xml::Schema_t{.library = L"probe", .file = pair.c_str() + sign + 1});
    }
    const auto input = Input(arguments[0]);
    // Building the reader is the whole check: it reads the document against the schemas and is not
    // used afterwards. The answer "ok" is reached only if the constructor throws nothing.
    const xml::Reader_t reader(input->InputSource(), schemas);
    answer.Ok();
}

void XmlWrite(const Arguments_t& arguments, Answer_t& answer) {
    // The text node is created by the same document that it is appended to, because a DOM node
    // belongs to the document that made it and another one would reject it.
    const xml::DomDocument_t document({}, {}, xml::WideToXerces(TextOf(arguments[1])));
    document.RootElement().AppendChild(
        document.CreateTextNode(xml::WideToXerces(TextOf(arguments[2]))));
    // The output is opened after the document is complete, so a failure while building it leaves
    // the target file as it was.
    xml::OFileStream_t output(TextOf(arguments[0]));
    xml::Writer_t().Write(output, document);
    answer.Ok();
}

// For bytes this plain function and the template below match equally well, and the language then
// prefers the plain one. Binary values are thus answered as byte words and the other values
// through WordFrom.
std::string ValueWord(const Bytes_t& bytes) {
    return BytesWord(bytes);
}
template <typename Value>
std::string ValueWord(const Value& value) {
    return WordFrom(value);
}

// Reads the element as the type, and writes the value as one.
template <typename Type>
void ShowValue(const xml::DomElement_t& element, Answer_t& answer) {
    const Type value(element.Get(), xml::IStringStream_t(""));
    // The value is written into a second document, so the text in the answer is what
    // AttachNodeTree produced and not the text that was read. A value whose written form differs
    // from its input shows up as a difference between the two.
    const xml::DomDocument_t copy({}, {}, u"copy");
    xml::DomElement_t root = copy.RootElement();
    value.AttachNodeTree(root, L"value");
    answer.Line(ValueWord(value.Value), TextWord(xml::XercesToWide(root.Get()->getTextContent())));
}

// Each row pairs a type's name with its own instantiation of ShowValue. As the type appears only
// inside the function, rows for different types share one pointer type and fit in one array.
struct XmlType_t {
    const char* name;
    void (*show)(const xml::DomElement_t& element, Answer_t& answer);
};

// A further type needs just a row, provided that it can be built from a node, has a Value member
// that ValueWord accepts, and offers AttachNodeTree.
constexpr XmlType_t cXmlTypes[] = {
    {"string", ShowValue<xml::string_t>},
    {"boolean", ShowValue<xml::boolean_t>},
    {"byte", ShowValue<xml::byte_t>},
    {"unsignedByte", ShowValue<xml::unsignedByte_t>},
    {"unsignedShort", ShowValue<xml::unsignedShort_t>},
    {"unsignedInt", ShowValue<xml::unsignedInt_t>},
    {"positiveInteger", ShowValue<xml::positiveInteger_t>},
    {"unsignedLong", ShowValue<xml::unsignedLong_t>},
    {"float", ShowValue<xml::float_t>},
    {"decimal", ShowValue<xml::decimal_t>},
    {"dateTime", ShowValue<xml::dateTime_t>},
    {"duration", ShowValue<xml::duration_t>},
    {"hexBinary", ShowValue<xml::hexBinary_t>},
    {"base64Binary", ShowValue<xml::base64Binary_t>},
};

void XmlValue(const Arguments_t& arguments, Answer_t& answer) {
    const xml::DomDocument_t document({}, {}, u"value");
    xml::DomElement_t element = document.RootElement();
    // An empty text adds no text node, so the type is then read from an element without children
    // and not from one that holds an empty node.
    if (const std::wstring text = TextOf(arguments[1]); !text.empty()) {
        element.AppendChild(document.CreateTextNode(xml::WideToXerces(text)));
    }
    // The row is found by name, and its function both reads the element and writes the answer.
    RowOf(cXmlTypes, arguments[0]).show(element, answer);
}

constexpr Verb_t cVerbs[] = {
    {"xml root", "PATH", "the root's namespace, reading no further", XmlRoot},
    {"xml text", "DOC", "text of the root after a full read", XmlText},
    {"xml validate", "DOC [NAMESPACE=SCHEMA…]", "ok; SCHEMA is a resource", XmlValidate},
    {"xml write", "PATH NAME TEXT", "ok; a document of one element", XmlWrite},
    {"xml value", "TYPE TEXT", "the value read as that type; the text it is written as", XmlValue},
};

}  // namespace

std::span<const Verb_t> XmlVerbs() {
    return cVerbs;
}

}  // namespace probe
