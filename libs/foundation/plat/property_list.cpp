/*
 * Turns XML property lists into values and back. Reading lets the Xerces parser build a document,
 * and then ValueOf descends through its elements; whatever doesn't fit throws NotAPropertyList,
 * which ReadPropertyList turns into an empty result. Writing needs no document: AppendValue
 * descends through the value and appends text to one string. Both directions count the depth from
 * 0 at the outermost value and share one limit, and both hold a ParserLibrary all the while, as
 * they use the library's memory manager and its Base64 code.
 */
#include "plat/property_list.h"

#include <charconv>
#include <chrono>
#include <cstdio>
#include <memory>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/XercesDOMParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/Base64.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/TransService.hpp>

#include "plat/markup.h"
#include "plat/utf8.h"

namespace plat {

namespace {

namespace xc = xercesc;

constexpr int cDeepest = 100;  // no settings nest like that; a damaged file must not end the stack

// Keeps the parser library running for as long as it lives. The lock is taken before Initialize,
// and released only after Terminate, since members go after the destructor's body: the two calls
// must not run on several threads at once. Declare it before all objects of the library, so that
// they are gone when it ends.
class ParserLibrary {
public:
    ParserLibrary() : mLock(ParserLibraryMutex()) { xc::XMLPlatformUtils::Initialize(); }
    ~ParserLibrary() { xc::XMLPlatformUtils::Terminate(); }

private:
    std::scoped_lock<std::recursive_mutex> mLock;
};

// Thrown from any depth of the descent, and caught in ReadPropertyList.
struct NotAPropertyList {};

// From the parser library's memory manager, which need not be the one that it starts with.
struct Deallocate {
    void operator()(XMLByte* block) const {
        xc::XMLPlatformUtils::fgMemoryManager->deallocate(block);
    }
};
using Bytes = std::unique_ptr<XMLByte, Deallocate>;

std::string Utf8(const XMLCh* text) {
    const xc::TranscodeToStr converted(text, "UTF-8");
    // The converted text belongs to `converted` and goes with it, hence the copy.
    return std::string(reinterpret_cast<const char*>(converted.str()), converted.length());
}

std::string TextOf(const xc::DOMElement& element) {
    return Utf8(element.getTextContent());
}

// Nothing when the number is beyond the type.
template <typename Number>
std::optional<Number> NumberOf(const xc::DOMElement& element) {
    const std::string text = TextOf(element);
    // from_chars accepts no plus sign, so it is skipped. Nor does it accept leading white space or
    // an empty text: these end the reading of the whole list.
    const char* const start = text.data() + (text.starts_with('+') ? 1 : 0);
    Number number{};
    const auto end = std::from_chars(start, text.data() + text.size(), number);
    if (end.ec == std::errc::invalid_argument) {
        throw NotAPropertyList();
    }
    return end.ec == std::errc() ? std::optional(number) : std::nullopt;
}

// Others may store larger numbers than ours. One of them must not cost all that the file holds.
Value IntegerOf(const xc::DOMElement& element) {
    const auto number = NumberOf<std::int64_t>(element);
    // 9223372036854775808 is one more than the type holds, and becomes a double. A number that is
    // beyond even that becomes 0.
    return number ? Value(*number) : Value(NumberOf<double>(element).value_or(0));
}

// Gives seconds since 1970, in UTC: "1970-01-02T01:00:05Z" is 86400 + 3600 + 5 = 90005. A text in
// which one of the six numbers is missing is refused.
Value::Date DateOf(const xc::DOMElement& element) {
    int year = 0;
    unsigned month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (std::sscanf(TextOf(element).c_str(), "%d-%u-%uT%u:%u:%uZ", &year, &month, &day, &hour,
                    &minute, &second) != 6) {
        throw NotAPropertyList();
    }
    using namespace std::chrono;
    const sys_days date =
        std::chrono::year(year) / std::chrono::month(month) / std::chrono::day(day);
    return {seconds(date.time_since_epoch()).count() + hour * 3600 + minute * 60 + second};
}

Value::Data DataOf(const xc::DOMElement& element) {
    const std::string text = TextOf(element);
    // An element without content is valid and means no bytes, so it is settled here. After that, a
    // null result of the decoder means damaged text.
    if (text.find_first_not_of(" \t\r\n") == text.npos) {
        return {};
    }
    XMLSize_t length = 0;
    // The buffer comes from the memory manager that is passed here, and `Bytes` gives it back to
    // the same one.
    const Bytes bytes(xc::Base64::decode(reinterpret_cast<const XMLByte*>(text.c_str()), &length,
                                         xc::XMLPlatformUtils::fgMemoryManager));
    if (!bytes) {
        throw NotAPropertyList();
    }
    return Value::Data(bytes.get(), bytes.get() + length);
}

Value ValueOf(const xc::DOMElement& element, int depth);

Value::Array ArrayOf(const xc::DOMElement& element, int depth) {
    Value::Array list;
    // Steps from element to element, and so passes over the white space and comments between them.
    for (auto* item = element.getFirstElementChild(); item != nullptr;
         item = item->getNextElementSibling()) {
        list.push_back(ValueOf(*item, depth + 1));
    }
    return list;
}

// Keys and values alternate as siblings, so each round takes two elements. A key without a value,
// or a value without its key, makes the whole list invalid. When a key comes twice, the later
// value stays.
Value::Dictionary DictionaryOf(const xc::DOMElement& element, int depth) {
    Value::Dictionary dictionary;
    for (auto* key = element.getFirstElementChild(); key != nullptr;) {
        const auto* value = key->getNextElementSibling();
        if (Utf8(key->getTagName()) != "key" || value == nullptr) {
            throw NotAPropertyList();
        }
        dictionary[TextOf(*key)] = ValueOf(*value, depth + 1);
        key = value->getNextElementSibling();
    }
    return dictionary;
}

// The tag's name decides the type, and an unknown one makes the whole list invalid. A list at
// depth 100 can still be read when it is empty, but its items would be at 101 and are refused.
Value ValueOf(const xc::DOMElement& element, int depth) {
    if (depth > cDeepest) {
        throw NotAPropertyList();
    }
    const std::string kind = Utf8(element.getTagName());
    if (kind == "string") {
        return TextOf(element);
    }
    if (kind == "true" || kind == "false") {
        return kind == "true";
    }
    if (kind == "integer") {
        return IntegerOf(element);
    }
    if (kind == "real") {
        return NumberOf<double>(element).value_or(0);
    }
    if (kind == "date") {
        return DateOf(element);
    }
    if (kind == "data") {
        return DataOf(element);
    }
    if (kind == "array") {
        return ArrayOf(element, depth);
    }
    if (kind == "dict") {
        return DictionaryOf(element, depth);
    }
    throw NotAPropertyList();
}

// U+FFFE, U+FFFF and the control characters but three have no form in XML.
bool IsAllowed(std::string_view character) {
    if (character.size() == 1) {
        return static_cast<unsigned char>(character[0]) >= 0x20 || character == "\t" ||
               character == "\n";
    }
    return !character.empty() && character != "\xEF\xBF\xBE" && character != "\xEF\xBF\xBF";
}

// What XML cannot hold is left out: one such character would make the whole file unreadable.
void AppendEscaped(std::string& xml, std::string_view text) {
    while (!text.empty()) {
        const std::size_t length = CharacterLength(text);
        // Looking at the first byte is enough, since the characters with a markup are single bytes
        // in UTF-8, and the bytes of longer characters match none of them.
        const std::string_view markup = MarkupFor(text.front());
        if (!markup.empty()) {
            xml += markup;
        } else if (IsAllowed(text.substr(0, length))) {
            xml += text.substr(0, length);
        }
        // For a length of 0 the piece above was empty, and IsAllowed refused it. One byte is
        // dropped then, or the loop would never end.
        text.remove_prefix(length == 0 ? 1 : length);
    }
}

// Only the text is escaped, so `kind` has to be a plain tag name. The indentation is up to the
// caller.
void AppendElement(std::string& xml, const char* kind, std::string_view text) {
    xml.append("<").append(kind).append(">");
    AppendEscaped(xml, text);
    xml.append("</").append(kind).append(">\n");
}

std::string DateText(Value::Date date) {
    using namespace std::chrono;
    const sys_seconds time{seconds(date.seconds)};
    // Rounds down, also before 1970: -1 second belongs to the day -1, which leaves 86399 seconds
    // for the clock and gives "1969-12-31T23:59:59Z". Rounding towards zero would make the time of
    // day negative.
    const auto midnight = floor<days>(time);
    const year_month_day day(midnight);
    const hh_mm_ss clock(time - midnight);
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", int(day.year()),
                  unsigned(day.month()), unsigned(day.day()), int(clock.hours().count()),
                  int(clock.minutes().count()), int(clock.seconds().count()));
    return text;
}

std::string Base64Text(const Value::Data& data) {
    // Gives an empty element, which DataOf reads as no bytes again.
    if (data.empty()) {
        return {};
    }
    XMLSize_t length = 0;
    const Bytes text(xc::Base64::encode(data.data(), data.size(), &length,
                                        xc::XMLPlatformUtils::fgMemoryManager));
    return std::string(reinterpret_cast<const char*>(text.get()), length);
}

void AppendValue(std::string& xml, const Value& value, int depth);

// Lists and dictionaries that are nested too deeply to be read again are written empty.
void AppendArray(std::string& xml, const Value::Array& list, int depth) {
    // Items would be at depth 101, where ValueOf gives up on the whole file. Simple values at
    // depth 100 are still written and read.
    if (depth == cDeepest) {
        xml += "<array/>\n";
        return;
    }
    xml += "<array>\n";
    for (const Value& item : list) {
        AppendValue(xml, item, depth + 1);
    }
    // AppendValue has indented the opening tag already; the closing one stands on a line of its
    // own and needs its tabs here.
    xml += std::string(depth, '\t') + "</array>\n";
}

void AppendDictionary(std::string& xml, const Value::Dictionary& dictionary, int depth) {
    if (depth == cDeepest) {
        xml += "<dict/>\n";
        return;
    }
    xml += "<dict>\n";
    for (const auto& [name, entry] : dictionary) {
        // The key stands as deep as its value, which AppendValue indents by itself.
        xml += std::string(depth + 1, '\t');
        AppendElement(xml, "key", name);
        AppendValue(xml, entry, depth + 1);
    }
    xml += std::string(depth, '\t') + "</dict>\n";
}

void AppendValue(std::string& xml, const Value& value, int depth) {
    xml += std::string(depth, '\t');
    if (const auto* truth = value.As<bool>()) {
        xml += *truth ? "<true/>\n" : "<false/>\n";
    } else if (value.As<std::int64_t>() != nullptr) {
        AppendElement(xml, "integer", value.ToText());
    } else if (value.As<double>() != nullptr) {
        AppendElement(xml, "real", value.ToText());
    } else if (const auto* date = value.As<Value::Date>()) {
        AppendElement(xml, "date", DateText(*date));
    } else if (const auto* data = value.As<Value::Data>()) {
        AppendElement(xml, "data", Base64Text(*data));
    } else if (const auto* list = value.As<Value::Array>()) {
        AppendArray(xml, *list, depth);
    } else if (const auto* dictionary = value.As<Value::Dictionary>()) {
        AppendDictionary(xml, *dictionary, depth);
    } else {
        // Strings come here, and so does whatever matches none of the types above: it is written
        // as its text, and will be read as a string.
        AppendElement(xml, "string", value.ToText());
    }
}

}  // namespace

// One mutex for whoever uses the parser library in this process. It is recursive, so a thread that
// holds it can still read and write property lists, and it is never destroyed, so that works until
// the very end of the program.
std::recursive_mutex& ParserLibraryMutex() {
    static auto& mutex = *new std::recursive_mutex;
    return mutex;
}

std::optional<Value> ReadPropertyList(std::string_view xml) {
    const ParserLibrary library;
    try {
        xc::SecurityManager limits;
        // Entities may contain others, so that a short text can grow enormously. Beyond 100
        // expansions the parse fails.
        limits.setEntityExpansionLimit(100);
        xc::HandlerBase throwing;  // ends the parse with an exception at a fatal error
        xc::XercesDOMParser parser;
        parser.setValidationScheme(xc::XercesDOMParser::Val_Never);
        // Property lists usually name a document type by its address. With this and the next
        // setting the parser fetches neither that nor other outside entities, so reading needs no
        // network and opens no files.
        parser.setLoadExternalDTD(false);
        parser.setDisableDefaultEntityResolution(true);
        parser.setSecurityManager(&limits);
        parser.setErrorHandler(&throwing);
        // The source only refers to the bytes of `xml`, without a copy. "settings" is just a name
        // for it, not a file.
        const xc::MemBufInputSource source(reinterpret_cast<const XMLByte*>(xml.data()), xml.size(),
                                           "settings");
        parser.parse(source);
        const auto* document = parser.getDocument();
        const auto* root = document == nullptr ? nullptr : document->getDocumentElement();
        // Another kind of XML, or a list without a value in it, gives nothing. Of several values
        // only the first is read.
        if (root == nullptr || Utf8(root->getTagName()) != "plist" ||
            root->getFirstElementChild() == nullptr) {
            return std::nullopt;
        }
        // The document belongs to the parser and goes with it, so the result is built as a value
        // of its own before that.
        return ValueOf(*root->getFirstElementChild(), 0);
    } catch (const NotAPropertyList&) {
    } catch (const xc::SAXException&) {
    } catch (const xc::XMLException&) {
    } catch (const xc::DOMException&) {
    }
    return std::nullopt;
}

std::string WritePropertyList(const Value& value) {
    const ParserLibrary library;
    std::string xml =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<plist version=\"1.0\">\n";
    // The outermost value has depth 0, so it stands without indentation, as ValueOf also counts
    // it.
    AppendValue(xml, value, 0);
    return xml + "</plist>\n";
}

}  // namespace plat
