/*
 * Turns the texts of schema types into values and back. ReadText gathers a node's text in the form
 * that the TextToData methods take, and DataToText gives the form that MakeElement and
 * WriteAttribute put into a tree. Dates and durations are cut up from the front by TakeUntil and
 * TakeField, which shorten a view as they go, so the order of those calls is part of the parsing.
 * The views point into a local wide copy of the text, which has to outlive them. Number parsing
 * reports no error, while Base64 and the explicit checks throw.
 */
#include "XML/values.h"

#include <cmath>
#include <cstdlib>
#include <iomanip>
#include <locale>
#include <sstream>
#include <string_view>
#include <type_traits>
#include <xercesc/dom/DOM.hpp>

#include "GLO/base64.h"
#include "GLO/text.h"
#include "XML/error.h"
#include "base/except.h"

namespace xml {

namespace {

// Reads as far as the text looks like a number and ignores the rest: "05+02:00" gives 5. A text
// that doesn't begin with a number gives 0. The classic locale keeps the point as decimal sign
// whatever the program's locale is.
template <typename Number>
Number ReadNumber(std::wstring_view text) {
    std::wistringstream in{std::wstring(text)};
    in.imbue(std::locale::classic());
    Number number{};
    in >> number;
    return number;
}

bool HoldsText(const xercesc::DOMNode& node) {
    const auto type = node.getNodeType();
    return type == xercesc::DOMNode::TEXT_NODE || type == xercesc::DOMNode::CDATA_SECTION_NODE ||
           type == xercesc::DOMNode::ENTITY_REFERENCE_NODE;
}

// Blanks in a CDATA section don't count as layout, since someone marked them as text.
bool IsLayout(const xercesc::DOMNode* node) {
    return node->getNodeType() == xercesc::DOMNode::TEXT_NODE &&
           std::u16string_view(node->getNodeValue()).find_first_not_of(u" \t\r\n") ==
               std::u16string_view::npos;
}

// The text of all children. Blanks alone before the first piece or behind the last only put a CDATA
// section on a line of its own, and are no part of the value.
XercesString_t JoinedText(const xercesc::DOMNode& parent) {
    Nodes_t pieces;
    for (const auto* child = parent.getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        if (HoldsText(*child)) {
            pieces.push_back(child);
        }
    }
    // One piece always stays, so a value that is nothing but blanks is kept.
    while (pieces.size() > 1 && IsLayout(pieces.back())) {
        pieces.pop_back();
    }
    XercesString_t text;
    for (const xercesc::DOMNode* piece : pieces) {
        // Skips blanks only while nothing has been collected. For a line break, a CDATA section
        // "ab" and another line break, the last piece is already gone, the first is skipped here,
        // and "ab" remains. Blanks between two pieces stay.
        if (!text.empty() || piece == pieces.back() || !IsLayout(piece)) {
            text += piece->getTextContent();
        }
    }
    return text;
}

std::string Fixed(double number, int digits) {
    std::ostringstream out;
    out.imbue(std::locale::classic());
    out << std::fixed << std::setprecision(digits) << number;
    return out.str();
}

// Widens byte by byte, which is right for ASCII only.
XercesString_t FromAscii(std::string_view text) {
    return XercesString_t(text.begin(), text.end());
}

// Takes the text up to the mark off the front, and the mark; all of it when there is no such mark.
std::wstring_view TakeUntil(std::wstring_view& text, wchar_t mark) {
    const std::wstring_view taken = text.substr(0, text.find(mark));
    // Without the mark there is nothing behind the taken text to remove, and the minimum keeps the
    // view from running past its end.
    text.remove_prefix(std::min(taken.size() + 1, text.size()));
    return taken;
}

// The number before the letter, 0 when the letter is missing.
double TakeField(std::wstring_view& text, wchar_t letter) {
    // The text stays as it is when the letter is missing, so the next field can still be taken
    // from it.
    return text.find(letter) == text.npos ? 0 : ReadNumber<double>(TakeUntil(text, letter));
}

// What a text such as "05+02:00" says behind the seconds, in seconds east of Greenwich.
long ZoneOffset(std::wstring_view seconds) {
    const auto sign = seconds.find_first_of(L"Z+-");
    if (sign == seconds.npos || seconds[sign] == L'Z') {
        return 0;
    }
    std::wstring_view zone = seconds.substr(sign + 1);
    const long hours = ReadNumber<unsigned short>(TakeUntil(zone, L':'));
    const long minutes = ReadNumber<unsigned short>(zone);
    // "05+02:00" gives 7200 and "05-05:30" gives -19800. A text without a zone counts as UTC.
    return (hours * 60 + minutes) * 60 * (seconds[sign] == L'-' ? -1 : 1);
}

// The six bits that a character of Base64 stands for.
std::uint32_t SixBits(XMLCh character) {
    static constexpr std::u16string_view cAlphabet =
        u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    const auto value = cAlphabet.find(character);
    if (value == cAlphabet.npos) {
        throw Exception_t(__FILE__, __LINE__, L"");
    }
    return static_cast<std::uint32_t>(value);
}

}  // namespace

void stringConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    data = XercesToWide(text);
}

XercesString_t stringConverter_t::DataToText(const Data_t& data) {
    // A zero character is replaced before the conversion, which would otherwise end the text
    // there: "a", zero, "b" keeps its "b".
    return WideToXerces(WritableText(data));
}

void booleanConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    data = text == u"true" || text == u"1";
}

XercesString_t booleanConverter_t::DataToText(const Data_t& data) {
    return data ? u"true" : u"false";
}

template <typename Number>
void NumberConverter_t<Number>::TextToData(const XercesString_t& text, Data_t& data) {
    // Streams take a byte for a character.
    using Wider_t = std::conditional_t<std::is_signed_v<Number>, short, unsigned short>;
    using Read_t = std::conditional_t<sizeof(Number) == 1, Wider_t, Number>;
    // Reading through the wider type makes "65" the number 65 and not the character "6".
    data = static_cast<Number>(ReadNumber<Read_t>(XercesToWide(text)));
}

template <typename Number>
XercesString_t NumberConverter_t<Number>::DataToText(const Data_t& data) {
    // Seven places after the point, never an exponent, so anything nearer to zero than half of the
    // last place is written as 0.0000000. The 8-bit types are promoted to int and come out as
    // digits.
    return FromAscii(std::is_floating_point_v<Number> ? Fixed(data, 7) : std::to_string(data));
}

// The bodies are in this file, so a further number type needs its own line here.
template struct NumberConverter_t<std::int8_t>;
template struct NumberConverter_t<std::uint8_t>;
template struct NumberConverter_t<std::uint16_t>;
template struct NumberConverter_t<std::uint32_t>;
template struct NumberConverter_t<std::uint64_t>;
template struct NumberConverter_t<float>;
template struct NumberConverter_t<double>;

void positiveIntegerConverter_t::CheckData(const Data_t& data) {
    if (data == 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"");
    }
}

void dateTimeConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    const std::wstring wide = XercesToWide(text);
    std::wstring_view rest = wide;
    const auto year = ReadNumber<unsigned short>(TakeUntil(rest, L'-'));
    const auto month = ReadNumber<unsigned short>(TakeUntil(rest, L'-'));
    const auto day = ReadNumber<unsigned short>(TakeUntil(rest, L'T'));
    const auto hour = ReadNumber<unsigned short>(TakeUntil(rest, L':'));
    const auto minute = ReadNumber<unsigned short>(TakeUntil(rest, L':'));
    // Reading stops at a fraction or a zone, so "09.75Z" gives 9. The view itself isn't shortened,
    // and ZoneOffset below still finds the zone in it.
    const auto second = ReadNumber<unsigned short>(rest);
    const long utc =
        glo::Time_t(year, month, day, hour, minute, second).Seconds() - ZoneOffset(rest);
    // A moment before zero seconds becomes a default Time_t.
    data = utc < 0 ? glo::Time_t() : glo::Time_t(utc);
}

XercesString_t dateTimeConverter_t::DataToText(const Data_t& data) {
    return WideToXerces(data.StrUtc());
}

void durationConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    const std::wstring wide = XercesToWide(text);
    std::wstring_view time = wide;
    const bool isNegative = TakeUntil(time, L'P').find(L'-') != std::wstring_view::npos;
    // Split at the T first, because M means months before it and minutes behind it. For
    // "-P1DT2H30M" the date is "1D" and the time "2H30M", which makes 26.5 hours, or -95400
    // seconds.
    std::wstring_view date = TakeUntil(time, L'T');
    // Years and months have no fixed length and add nothing to the span. They are taken off so
    // that the number of days stands at the front.
    TakeField(date, L'Y');
    TakeField(date, L'M');
    const double days = TakeField(date, L'D');
    const double hours = TakeField(time, L'H');
    const double minutes = TakeField(time, L'M');
    const double seconds = TakeField(time, L'S') + ((days * 24 + hours) * 60 + minutes) * 60;
    data = glo::TimeSpan_t(isNegative ? -seconds : seconds);
}

XercesString_t durationConverter_t::DataToText(const Data_t& data) {
    // Writes seconds alone, with the sign before the P: -90.5 becomes "-PT90.500S".
    return FromAscii((data.Seconds() < 0 ? "-PT" : "PT") + Fixed(std::abs(data.Seconds()), 3) +
                     "S");
}

void hexBinaryConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    data.clear();
    const std::wstring digits = XercesToWide(text);
    // "01ff" gives the bytes 1 and 255. A digit left over at the end makes a byte by itself.
    for (std::size_t position = 0; position < digits.size(); position += 2) {
        const std::wstring pair = digits.substr(position, 2);
        data.push_back(static_cast<std::uint8_t>(std::wcstoul(pair.c_str(), nullptr, 16)));
    }
}

XercesString_t hexBinaryConverter_t::DataToText(const Data_t& data) {
    constexpr char16_t cDigits[] = u"0123456789abcdef";
    XercesString_t text;
    for (const std::uint8_t byte : data) {
        text += cDigits[byte >> 4];
        text += cDigits[byte & 15];
    }
    return text;
}

void base64BinaryConverter_t::TextToData(const XercesString_t& text, Data_t& data) {
    data.clear();
    std::uint32_t group = 0;  // four characters make three bytes
    int count = 0;
    int padding = 0;
    for (const XMLCh character : text) {
        if (character == u' ' || (character >= u'\t' && character <= u'\r')) {
            continue;
        }
        const std::uint32_t bits = character == u'=' ? 0 : SixBits(character);
        padding += character == u'=' ? 1 : 0;
        // Earlier groups aren't cleared. Four shifts move their bits above the lowest 24, and the
        // cast to a byte cuts them off.
        group = group << 6 | (padding == 0 ? bits : 0);
        if (++count == 4) {
            // Each padding sign takes away one byte: "TWE=" gives the two bytes 77 and 97, "Ma".
            for (int byte = 0; byte < 3 - padding; ++byte) {
                data.push_back(static_cast<std::uint8_t>(group >> (16 - 8 * byte)));
            }
            count = padding = 0;
        }
    }
    // A group that isn't full is an error, so padding can't be left out. The data then holds the
    // bytes decoded so far.
    if (count != 0) {
        throw Exception_t(__FILE__, __LINE__, L"");
    }
}

XercesString_t base64BinaryConverter_t::DataToText(const Data_t& data) {
    std::string lines;
    glo::Base64EncodeRaw(data, lines, true);
    XercesString_t text;
    // TextToData skips both characters of the line end, so the lines don't disturb reading back.
    for (const char character : lines) {
        text += character == '\n' ? u"\r\n" : XercesString_t(1, character);
    }
    return text;
}

std::optional<XercesString_t> SchemaBuiltInBase_t::ReadText(const xercesc::DOMNode* node) {
    base::Assert(node != nullptr);
    const xercesc::DOMNode* child = node->getFirstChild();
    // No child at all means no value, which the caller can tell from an empty text.
    if (child == nullptr) {
        return std::nullopt;
    }
    // Only the first child is checked; JoinedText passes over elements that come later.
    if (child->getNodeType() == xercesc::DOMNode::ELEMENT_NODE) {
        throw Exception_t(__FILE__, __LINE__,
                          XercesToWide(node->getNodeName()) + L" does not begin with text");
    }
    return JoinedText(*node);
}

DomElement_t SchemaBuiltInBase_t::MakeElement(const DomElement_t& parent, const std::wstring& name,
                                              const XercesString_t& text) {
    DomElement_t element = MakeChild(parent, name);
    // The text node has to come from the parent's own document, as a DOM tree takes no nodes of
    // another. An empty text gets a node too.
    element.AppendChild(DomDocument_t(parent).CreateTextNode(text));
    return element;
}

void SchemaBuiltInBase_t::WriteAttribute(DomElement_t& element, const std::wstring& name,
                                         const XercesString_t& text) {
    element.SetAttribute(WideToXerces(name), text);
    // The prefix needs its declaration for the document to be readable, and on the root it serves
    // all elements below.
    if (name.starts_with(L"xsi:")) {
        DomElement_t root = DomDocument_t(element).RootElement();
        DeclareSchemaInstance(root);
    }
}

std::string NString(const string_t& value, unsigned int encoding) {
    return glo::string(value.Value, encoding);
}

void CheckPattern(const std::wstring& text, const std::wstring& pattern) {
    if (!MatchesPattern(text, pattern)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"");
    }
}

}  // namespace xml
