// Texts in the user's language, in code pages, and in the escapes of mails and addresses.
#include "GLO/base64.h"
#include "GLO/text.h"
#include "GLO/uri.h"
#include "NET/url.h"
#include "WIN/encoding.h"
#include "WIN/tx_string.h"
#include "XML/values.h"
#include "base/resource.h"
#include "base/string.h"
#include "plat/utf8.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Turns a code page number into the encoding that the win functions take, and rejects a page they
// do not know. The word "utf8" is not a number, so callers have to deal with it first.
unsigned int EncodingOf(const std::string& page) {
    const auto encoding = win::EncodingFromCodePage(NumberOf<unsigned int>(page));
    if (!encoding) {
        throw WrongArguments_t();
    }
    return *encoding;
}

// Only the chosen side of the condition is evaluated, so EncodingOf never sees "utf8". When
// EncodedText has no result, the answer is an empty row of bytes.
void CodePageWrite(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring text = TextOf(arguments[1]);
    answer.Line(BytesWord(arguments[0] == "utf8"
                              ? base::string::WStrToStr(text)
                              : win::EncodedText(text, EncodingOf(arguments[0])).value_or("")));
}

void CodePageRead(const Arguments_t& arguments, Answer_t& answer) {
    const Bytes_t bytes = BytesOf(arguments[1]);
    // Copied by iterators, so the length comes from the bytes themselves and a zero among them
    // does not end the text.
    const std::string text(bytes.begin(), bytes.end());
    answer.Line(TextWord(arguments[0] == "utf8"
                             ? base::string::StrToWStr(text)
                             : win::DecodedText(text, EncodingOf(arguments[0])).value_or(L"")));
}

void TextUpper(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(glo::toupperstr(TextOf(arguments[0]))));
}

void TextLower(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(glo::tolowerstr(TextOf(arguments[0]))));
}

void TextTrim(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(glo::TrimWhiteSpace(TextOf(arguments[0]))));
}

// Only the sign of the result is used, not its size.
void TextCompare(const Arguments_t& arguments, Answer_t& answer) {
    const int order = glo::CompareNoCase(TextOf(arguments[0]), TextOf(arguments[1]));
    answer.Line(order < 0 ? "less" : order > 0 ? "greater" : "equal");
}

// All pieces go into a single line as its fields. When there are no pieces, the word "none" takes
// their place, so that the line still has a field.
void TextSplit(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<std::string> words;
    for (const auto& piece : base::string::Split(TextOf(arguments[0]), TextOf(arguments[1]))) {
        words.push_back(TextWord(piece));
    }
    answer.Line(words.empty() ? std::vector<std::string>{"none"} : words);
}

// The text with the words from the given one on in its places.
std::string Filled(std::wstring text, const Arguments_t& arguments, std::size_t first) {
    // The replacements start at first, which skips the verb's own arguments: 1 for a text given
    // directly, 2 after a table and a key. "{0}-{1}" with a and b becomes "a-b".
    std::vector<std::wstring> replacements;
    for (std::size_t i = first; i < arguments.size(); ++i) {
        replacements.push_back(TextOf(arguments[i]));
    }
    // Without replacements the text is left as it is, and places such as {0} stay visible in the
    // answer.
    if (!replacements.empty()) {
        base::string::Replace(text, replacements, __FILE__, __LINE__);
    }
    return TextWord(text);
}

void TextFill(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(Filled(TextOf(arguments[0]), arguments, 1));
}

// Fetches the text by table and key and then fills it in the same way as TextFill, with the
// arguments from the third on.
void TextLookup(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring text = base::string::GetWResource(
        NarrowTextOf(arguments[0]), NarrowTextOf(arguments[1]), __FILE__, __LINE__);
    answer.Line(Filled(text, arguments, 2));
}

void TextNumber(const Arguments_t& arguments, Answer_t& answer) {
    TXString text;
    text.SetFrom(NumberOf<double>(arguments[0]));
    answer.Line(TextWord(text.GetAsWide()));
}

// One signature for all the forms, so that the verbs can pick a row by name and call it without
// knowing which it is. The read functions fill data and return whether the text was valid.
struct Base64Form_t {
    const char* name;
    void (*write)(const Bytes_t& data, std::string& text, const std::string& name);
    bool (*read)(const std::string& text, Bytes_t& data);
};

// The name counts only for the framed form; the lambdas of the other two ignore it. The xml form
// goes through the strings of Xerces, so its text is converted on the way in and out.
constexpr Base64Form_t cBase64Forms[] = {
    {"raw",
     [](const Bytes_t& data, std::string& text, const std::string&) {
         glo::Base64EncodeRaw(data, text, false);
     },
     glo::Base64DecodeRaw},
    {"framed", glo::Base64Encode, glo::Base64Decode},
    {"xml",
     [](const Bytes_t& data, std::string& text, const std::string&) {
         text =
             plat::ReadableUtf8(xml::XercesToWide(xml::base64BinaryConverter_t::DataToText(data)));
     },
     [](const std::string& text, Bytes_t& data) {
         xml::base64BinaryConverter_t::TextToData(xml::WideToXerces(plat::ReadableWide(text)),
                                                  data);
         return true;  // it throws for anything else
     }},
};

// Both directions work on wide texts. Pairing them in one row lets UriWrite and UriRead find
// matching functions under the same name.
struct UriForm_t {
    const char* name;
    std::wstring (*write)(const std::wstring& text);
    std::wstring (*read)(const std::wstring& text);
};

// UrlEncodeString and UrlDecodeString serve two rows: "form" calls them with narrow text and
// widens the result, while "url" takes their wide overloads, which the pointer types in UriForm_t
// select.
constexpr UriForm_t cUriForms[] = {
    {"whole", glo::EncodeUri, glo::DecodeUri},
    {"param", base::network::UriEncodeParam, base::network::UriDecodeParam},
    {"form",
     [](const std::wstring& text) {
         return plat::ReadableWide(net::UrlEncodeString(base::string::WStrToStr(text)));
     },
     [](const std::wstring& text) {
         return plat::ReadableWide(net::UrlDecodeString(base::string::WStrToStr(text)));
     }},
    {"url", net::UrlEncodeString, net::UrlDecodeString},
};

// Without a third argument the name is empty. An unknown form is left to RowOf, which does the
// lookup for the URI verbs too.
void Base64Write(const Arguments_t& arguments, Answer_t& answer) {
    std::string text;
    RowOf(cBase64Forms, arguments[0])
        .write(BytesOf(arguments[1]), text, arguments.size() > 2 ? NarrowTextOf(arguments[2]) : "");
    answer.Line(TextWord(text));
}

void Base64Read(const Arguments_t& arguments, Answer_t& answer) {
    Bytes_t data;
    // Decoded before the answer is put together, because read fills data and the order of
    // evaluation inside the call of Line is not fixed. The bytes are answered even when the text
    // was not valid, with whatever read left in data.
    const bool isValid = RowOf(cBase64Forms, arguments[0]).read(NarrowTextOf(arguments[1]), data);
    answer.Line(BytesWord(data), TruthWord(isValid));
}

void UriWrite(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(RowOf(cUriForms, arguments[0]).write(TextOf(arguments[1]))));
}

void UriRead(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(RowOf(cUriForms, arguments[0]).read(TextOf(arguments[1]))));
}

constexpr Verb_t cVerbs[] = {
    {"codepage write", "PAGE TEXT", "bytes; PAGE is a Windows number, or utf8", CodePageWrite},
    {"codepage read", "PAGE BYTES", "text", CodePageRead},
    {"text upper", "TEXT", "the text in upper case", TextUpper},
    {"text lower", "TEXT", "the text in lower case", TextLower},
    {"text trim", "TEXT", "the text without blanks at its ends", TextTrim},
    {"text compare", "A B", "less, equal or greater in the user's language", TextCompare},
    {"text split", "TEXT SEPARATORS", "the pieces, as fields", TextSplit},
    {"text fill", "TEXT ARG…", "the text with {0}, {1} … filled", TextFill},
    {"text lookup", "TABLE KEY [ARG…]", "the text in the user's language, filled", TextLookup},
    {"text number", "NUMBER", "the number as settings texts hold it", TextNumber},
    {"base64 write", "FORM BYTES [NAME]", "text; FORM: raw, framed, xml", Base64Write},
    {"base64 read", "FORM TEXT", "bytes; whether all was valid", Base64Read},
    {"uri write", "FORM TEXT",
     "text; FORM: whole (address), param (query value), form (posted field), url", UriWrite},
    {"uri read", "FORM TEXT", "text", UriRead},
};

}  // namespace

std::span<const Verb_t> TextVerbs() {
    return cVerbs;
}

}  // namespace probe
