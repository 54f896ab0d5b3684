/*
 * Checks how the converters and value types read text, which form they write back and when they
 * refuse a value. Most conversions run through Rewritten, which takes plain text, so a table can
 * list many cases without building documents. The last test parses small documents and reads their
 * root element as string_t, which covers the joining of text and CDATA pieces.
 */
#include "XML/values.h"

#include <gtest/gtest.h>

#include <ctime>
#include <xercesc/dom/DOM.hpp>

#include "XML/error.h"
#include "XML/reader.h"
#include "base/except.h"

namespace {

// The text that a value is written as after it was read from another.
template <typename Converter>
std::u16string Rewritten(const std::u16string& text) {
    typename Converter::Data_t data{};
    Converter::TextToData(text, data);
    return Converter::DataToText(data);
}

TEST(Values, AreReadLeniantlyAndWrittenInOneForm) {
    // The zoned times show the direction of the shift: 23:30 at -05:30 is behind UTC, so 5:30 is
    // added and the result is 05:00 of the next day. P1DT2H3M4.5S is 86400 + 7200 + 180 + 4.5 =
    // 93784.5 seconds. In Base64, 76 characters fill a line, which gets its line break even when
    // nothing follows.
    const struct {
        // A plain function pointer lets the instances of Rewritten for different converters share
        // one table.
        std::u16string (*rewrite)(const std::u16string& text);
        std::u16string text;
        std::u16string written;
    } cases[] = {
        {Rewritten<xml::stringConverter_t>, u"\xD83D\xDE00", u"\xD83D\xDE00"},
        {Rewritten<xml::booleanConverter_t>, u"1", u"true"},
        {Rewritten<xml::booleanConverter_t>, u"TRUE", u"false"},
        {Rewritten<xml::byteConverter_t>, u"-1", u"-1"},
        {Rewritten<xml::unsignedByteConverter_t>, u"300", u"44"},
        {Rewritten<xml::unsignedIntConverter_t>, u" 4294967295", u"4294967295"},
        {Rewritten<xml::unsignedIntConverter_t>, u"4294967296", u"4294967295"},
        {Rewritten<xml::unsignedIntConverter_t>, u"none", u"0"},
        {Rewritten<xml::decimalConverter_t>, u"1.5", u"1.5000000"},
        {Rewritten<xml::floatConverter_t>, u"-.25", u"-0.2500000"},
        {Rewritten<xml::dateTimeConverter_t>, u"2019-03-07T14:05:09", u"2019-03-07T14:05:09Z"},
        {Rewritten<xml::dateTimeConverter_t>, u"2019-03-07T00:30:00.75+01:00",
         u"2019-03-06T23:30:00Z"},
        {Rewritten<xml::dateTimeConverter_t>, u"2019-12-31T23:30:00-05:30",
         u"2020-01-01T05:00:00Z"},
        {Rewritten<xml::durationConverter_t>, u"P1DT2H3M4.5S", u"PT93784.500S"},
        {Rewritten<xml::durationConverter_t>, u"-PT30S", u"-PT30.000S"},
        {Rewritten<xml::durationConverter_t>, u"P1Y2M", u"PT0.000S"},
        {Rewritten<xml::hexBinaryConverter_t>, u"0aFF", u"0aff"},
        {Rewritten<xml::hexBinaryConverter_t>, u"abc", u"ab0c"},
        {Rewritten<xml::base64BinaryConverter_t>, u"YW\r\nJj", u"YWJj"},
        {Rewritten<xml::base64BinaryConverter_t>, u"/w==/w==", u"//8="},
        {Rewritten<xml::base64BinaryConverter_t>, std::u16string(76, u'A'),
         std::u16string(76, u'A') + u"\r\n"},
        {Rewritten<xml::base64BinaryConverter_t>, std::u16string(80, u'A'),
         std::u16string(76, u'A') + u"\r\nAAAA"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.written, c.rewrite(c.text));
    }
}

TEST(Values, RefuseWhatIsNoBase64) {
    // In turn: a last group of three characters without padding, a character outside the alphabet,
    // and a single character left over after a full group.
    for (const char16_t* text : {u"YWJ", u"YW*j", u"YWJjY"}) {
        EXPECT_THROW(Rewritten<xml::base64BinaryConverter_t>(text), xml::Exception_t);
    }
}

// Files hold such times for "unknown".
TEST(Values, ATimeBefore1970InItsZoneIsNow) {
    // Starts at 0 so that a value left untouched fails the check. 00:30 at +01:00 lies 1800
    // seconds before 1970 in UTC. The tolerance of 5 seconds allows for the clock moving on
    // between the conversion and the comparison.
    glo::Time_t time(0);
    xml::dateTimeConverter_t::TextToData(u"1970-01-01T00:30:00+01:00", time);
    EXPECT_NEAR(std::time(nullptr), time.Seconds(), 5);
}

TEST(Values, AreCheckedWhenAProgramMakesThem) {
    EXPECT_THROW(xml::positiveInteger_t(0u), base::except::OutOfRange_t);
    // Three of the four digits would match, but the expression has to cover the whole text.
    EXPECT_THROW(xml::Pattern_t<L"[0-9]{3}">(L"1234"), base::except::OutOfRange_t);
    EXPECT_EQ(L"123", xml::Pattern_t<L"[0-9]{3}">(L"123").Value);
}

TEST(Values, AreJoinedFromTheirPieces) {
    // Blanks that stand alone before the first or after the last CDATA section vanish, while the
    // one between two sections stays, as do blanks in a piece that holds other text.
    const struct {
        const char* document;
        const wchar_t* value;
    } cases[] = {
        {"<a> b </a>", L" b "},
        {"<a> </a>", L" "},
        {"<a>\n  <![CDATA[ <b> ]]>\n</a>", L" <b> "},
        {"<a>\n  <![CDATA[]]>\n</a>", L""},
        {"<a><![CDATA[b]]> <![CDATA[c]]></a>", L"b c"},
        {"<a> b <![CDATA[&]]> c </a>", L" b & c "},
        {"<!DOCTYPE a [<!ELEMENT a ANY><!ENTITY e 'c'>]><a>b&e;d</a>", L"bcd"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.document);
        xml::IStringStream_t input(c.document);
        const xml::Reader_t reader(input.InputSource(), xml::Namespaces_t());
        EXPECT_EQ(c.value, xml::string_t(reader.Node().Get(), input).Value);
    }
}

}  // namespace
